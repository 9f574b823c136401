// Water of models: surfaces whose texture runs along them.
#pragma once

#include "ModelFile.h"

// One for each of the model's waters.
std::vector<Mesh> MakeWaterMeshes(const Description& model);

// With their materials; whatever else has one is in the content already. What lies has one that is a file for all models.
void AddWaters(const Description& model, const std::vector<Mesh>& meshes, FileContentOf& content);

// How the textures move: a section of a compact skeleton chunk.
std::vector<uint8_t> MakeWaveTracks(const Description& model);

bool SaveWaterTextures(const Palette& palette, const Output& output);
