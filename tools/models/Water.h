// Water of models: surfaces whose texture runs along them.
#pragma once

#include "ModelFile.h"

// The material of calm water, and the one that takes its place while a model fades. Both take the same textures.
constexpr FileId WATER_SURFACE{429986}, FADED_WATER_SURFACE{429992};
constexpr uint32_t WATER_SURFACE_TEXTURES = 2;

// One for each of the model's waters.
std::vector<Mesh> MakeWaterMeshes(const Description& model);

// With their materials; whatever else has one is in the content already. What lies has one that is a file for all models.
void AddWaters(const Description& model, const std::vector<Mesh>& meshes, FileContentOf& content);

// How the textures move: a section of a compact skeleton chunk.
std::vector<uint8_t> MakeWaveTracks(const Description& model);

bool SaveWaterTextures(const Palette& palette, const Output& output);
