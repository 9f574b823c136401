// What moves or shines by itself: cloth that hangs from an edge, particles, lightning, streaks and pictures.
#pragma once

#include "ModelFile.h"

// Adds a sheet to a section of cloth; the bones of the pushes are those of the model.
struct ClothWriter
{
    std::vector<uint8_t> records;
    uint32_t count = 0;

    void Add(const Sheet& sheet, uint32_t material, std::span<const Push> pushes, Vec2 uvStart = {},
             Vec2 uvScale = {1, 1});
    std::vector<uint8_t> Finish() const;     // nothing without any
};
Sheet MakeDrapeSheet(const Drape& drape);

// Sections of a compact geometry chunk; nothing for models that have none. Lightning takes the first material of its model.
std::vector<uint8_t> MakeLightningSection(const Description& model);
std::vector<uint8_t> MakeEmitterSection(const Description& model, uint32_t firstMaterial);
std::vector<uint8_t> MakeStreakSection(const Description& model, uint32_t material);

// How particles, bolts and streaks change while they live: sections of a compact skeleton chunk.
std::vector<uint8_t> MakeColorTracks(const Description& model);
std::vector<uint8_t> MakeScaleTracks(const Description& model);

// The material of an emitter, of lightning or of streaks, with one of the textures that all models share.
FileMaterial MakeEmitterMaterial(const Description& model, size_t index, std::vector<FileId>& textures);
FileMaterial MakeBoltMaterial(const Description& model, std::vector<FileId>& textures);
FileMaterial MakeStreakMaterial(std::vector<FileId>& textures);

// The model's pictures, and their materials; whatever else has one is in the content already.
std::vector<Mesh> MakeGlowMeshes(const Description& model);
std::vector<float> LightCourseOf(const Description& model, uint32_t bone);     // nothing when it never changes
void AddGlows(const Description& model, const std::vector<Mesh>& meshes, FileContentOf& content);

bool SaveSharedTextures(const Output& output);

Picture PaintDrape(const Drape& drape);
