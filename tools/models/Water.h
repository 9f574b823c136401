// Water of models: surfaces whose texture runs along them.
#pragma once

#include "ModelFile.h"

// The material of calm water, and those that take its place while a model fades, and where only its alpha is drawn. All of
// them take the same textures.
constexpr FileId WATER_SURFACE{429986}, WATER_SURFACE_FADED{429992}, WATER_SURFACE_ALPHA{429994};
constexpr uint32_t WATER_SURFACE_TEXTURES = 2;

// One for each of the model's waters.
std::vector<Mesh> MakeWaterMeshes(const Description& model);

// With their materials; whatever else has one is in the content already. What lies has one that is a file for all models.
void AddWaters(const Description& model, const std::vector<Mesh>& meshes, FileContentOf& content);

// How the textures move: a section of a compact skeleton chunk.
std::vector<uint8_t> MakeWaveTracks(const Description& model);

bool SaveWaterTextures(const Palette& palette, const Output& output);
