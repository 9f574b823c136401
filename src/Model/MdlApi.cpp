// Not built yet.
#include "Model/MdlInt.h"

HModel ModelCreate(const ModelFileName&, const Vec3&, uint32_t, const ModelSlotTextures&)
{
    return nullptr;
}

HModel ModelCreateSkeleton(const ModelFileName&, const Vec3&, uint32_t, const ModelSlotTextures&)
{
    return nullptr;
}

void ModelCombineParts(HModel, std::span<const char16_t* const>, std::span<uint32_t>)
{
}

void ModelCombinePartIds(HModel, std::span<const FileId>, std::span<uint32_t>)
{
}

MdlInstance* MdlGetInstance(HModel)
{
    return nullptr;
}

bool ModelIsLoaded(HModel)
{
    return false;
}

bool ModelIsPosed(HModel)
{
    return false;
}

const char16_t* ModelGetFileName(HModel)
{
    return u"";
}

uint32_t ModelGetSkeletonFlags(HModel)
{
    return 0;
}

uint32_t ModelGetFileFlags(HModel)
{
    return 0;
}

float ModelGetDefaultScale(HModel)
{
    return 1;
}

ModelLocationId ModelGetLinkLocation(HModel)
{
    return MODEL_LOCATION_NONE;
}

ModelCylinder ModelGetBoundingCylinder(HModel, uint32_t)
{
    return MODEL_DEFAULT_CYLINDER;
}

std::optional<ModelFocus> ModelGetFocusPoint(HModel)
{
    return std::nullopt;
}

void ModelEnumLinkLocations(HModel, std::vector<ModelLocationId>&)
{
}

void ModelQueryLinkLocation(HModel, ModelLocationId, std::vector<Vec3>&, std::vector<Vec3>*)
{
}

bool ModelLink(HModel, ModelLocationId, HModel, uint32_t)
{
    return false;
}

void ModelUnlink(HModel, ModelLocationId, HModel)
{
}

void ModelSetOpacity(HModel, uint8_t)
{
}

void ModelSetRenderGroup(HModel, uint32_t)
{
}

ModelSlotTexture ModelGetTexture(HModel, uint32_t)
{
    return {};
}

void ModelSetTexture(HModel, uint32_t, HGrTexture)
{
}

void ModelRestoreTexture(HModel, uint32_t)
{
}

void ModelEffectAdd(HModel, uint32_t)
{
}

void ModelEffectRemove(HModel, uint32_t)
{
}

void ModelSetEffectColor(HModel, uint32_t, const GrVector4&)
{
}

void ModelSetImpostorDistance(HModel, float)
{
}

void ModelEnumSequenceSounds(HModel, uint32_t, std::vector<const char16_t*>&)
{
}

void ModelSetCacheHold(bool)
{
}

void ModelCacheRelease()
{
}

std::optional<float> ModelQueryCollisionHeight(HModel, const Vec3&, uint32_t, float)
{
    return std::nullopt;
}

bool ModelBuildCollisionPatch(HModel, const Vec3&, uint32_t, float, ModelCollisionPatch&)
{
    return false;
}

uint32_t ModelIntersectRay(HModel, const Vec3&, const Vec3&, float, float&)
{
    return 0;
}

HFile ModelOpenCollisionData(const ModelFileName&, FileError*)
{
    return nullptr;
}

ModelFileInfo ModelReadFileInfo(HFile)
{
    return {};
}

std::vector<ModelObstacle> ModelReadObstacleShapes(HFile)
{
    return {};
}
