// Small geosets, materials and models for tests.
#pragma once

#include "TestDevice.h"

#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrMatInt.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

// A triangle of side 2 around the origin.
inline Owned<HGrGeoset> MakeTriangle()
{
    const float vertices[3][6] = {{-1, -1, 0, 0, 0, 1}, {1, -1, 0, 0, 0, 1}, {0, 1, 0, 0, 0, 1}};
    const uint16_t indices[] = {0, 1, 2};
    return Owned<HGrGeoset>(GrGeosetCreate(3, GR_FVF_POSITION | GR_FVF_NORMAL, vertices, 3, indices));
}

// One that draws as the information says, and has no stages.
inline Owned<HGrMaterial> MakeMaterial(const GrMaterialDrawInfo& info)
{
    auto* material = new CIGrMaterial;
    material->drawInfo = info;
    return Owned<HGrMaterial>(HandleCreate(material, "HGrMaterial", GR_KEY_MATERIAL));
}

inline Owned<HGrModel> MakeModel(const Owned<HGrGeoset>& geoset, const Owned<HGrMaterial>& material)
{
    HGrGeoset geosets[] = {geoset.get()};
    HGrMaterial materials[] = {material.get()};
    return Owned<HGrModel>(GrModelCreate(geosets, materials));
}

// Puts a model into the world and binds it to the camera.
inline void PlaceModel(const Owned<HGrModel>& model, const Vec3& place)
{
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrTransTranslate(GR_TRANS_MODEL, place);
    GrModelSetTransform(model.get(), 0);
    GrModelBindCurrentView(model.get());
}

// A camera at the origin that looks along z.
inline void LookAlongZ(float distance = 1000)
{
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 1.5f, distance);
}
