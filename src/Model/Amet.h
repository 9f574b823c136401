// Effect tables: what lies over a model, or replaces its materials, while effects are active on it.
//
// A table has an entry for each combination of effects that may be active together. It is checked whole when it is loaded.
// Whoever uses entries holds the table.
#pragma once

#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMath.h"
#include "Model/MdlData.h"

// What takes the place of a material that is a file of its own.
struct ModelEffectSubst
{
    struct Texture
    {
        HGrTexture texture = nullptr;     // null: one of the material's own
        uint32_t ownTexture = 0;
    };
    struct Constant
    {
        GrMatConst constant;
        GrVector4 value;
    };

    std::u16string material;     // empty: the effect has none for it
    std::vector<Texture> textures;
    std::vector<Constant> constants;
    std::vector<uint32_t> parameters;     // those of the material's own constants that still change
};

struct ModelEffect
{
    uint32_t word;     // the ids of the effects, the greatest in the lowest byte
    bool tints;
    bool projects;
    std::vector<GrMatLayer> layers;                // over those of a material; a null texture is white
    std::vector<ModelEffectSubst> substitutes;     // for each of the table's materials
};

struct ModelEffectTable
{
    bool namesIds = false;     // of files in the archive; else names go from the folder of all art
    std::u16string artRoot;
    std::vector<std::u16string> materials;     // that effects replace
    std::vector<ModelEffect> effects;
    std::vector<Owned<HGrTexture>> textures;
    std::vector<Owned<HGrTexture>> colors;
};

// Null for what is damaged.
std::shared_ptr<const ModelEffectTable> AmetRead(std::span<const uint8_t> bytes);

// The table for a geometry; null when there is none.
std::shared_ptr<const ModelEffectTable> ModelEffectsGetTable(const MdlGeometryContent& geometry);

const ModelEffect* ModelEffectsFindEntry(const ModelEffectTable* table, uint32_t word);

// What the effect has for a material that a model's file names. Null, and a line in the log, without any.
const ModelEffectSubst* ModelEffectsFindSubst(const ModelEffectTable& table, const ModelEffect& effect,
                                              const std::u16string& material, const FileRef& model);
