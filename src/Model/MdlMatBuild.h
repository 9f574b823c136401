// Makes the materials of a set: from what a geometry says of each, the textures of an instance and its effects.
#pragma once

#include "Model/MdlInt.h"

// What stands where nothing else does. Made when the first one is needed.
struct ModelMaterialDefaults
{
    Owned<HGrTexture> clear;
    Owned<HGrTexture> white;
    Owned<HGrTexture> missing;            // for a texture that isn't there
    Owned<HGrMaterial> withoutEffect;     // for an effect that lacks the material
    Owned<HGrMaterial> plain;             // takes the part's colour as it is
    Owned<HGrMaterial> depth;             // draws nothing but that, before all that is translucent
    Owned<HGrMaterial> depthTwoSided;
};
const ModelMaterialDefaults& ModelMaterialDefaultsGet();

// Every slot gets its material. The key of the set is filled in.
void ModelMaterialSetFill(const MdlInstance& instance, ModelMaterialSet& set);
