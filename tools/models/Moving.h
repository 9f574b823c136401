// What moves by itself: cloth that hangs from an edge, and particles.
#pragma once

#include "ModelFile.h"

// Sections of a compact geometry chunk. Each drape and emitter has a material, in their order.
std::vector<uint8_t> MakeClothSection(std::span<const Drape> drapes, uint32_t firstMaterial);
std::vector<uint8_t> MakeEmitterSection(const Description& model, uint32_t firstMaterial);

// How particles change while they live: the sections of a compact skeleton chunk for colours and sizes.
std::vector<uint8_t> MakeParticleTracks(const Description& model);

// The material of an emitter, with the one of the two textures that all models share.
FileMaterial MakeEmitterMaterial(const Emitter& emitter, size_t index, std::vector<FileId>& textures);
bool SaveParticleTextures(const Output& output);

Picture PaintDrape(const Drape& drape);
