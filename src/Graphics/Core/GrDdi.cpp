#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Core/grint.h"

const DdiCallbacks DDI_CALLBACKS = {
    .materialGetTextures = DdiMaterialGetTextures,
    .materialGetPass = DdiMaterialGetPass,
    .materialGetChunk = DdiMaterialGetChunk,
    .materialGetProgram = DdiMaterialGetProgram,
    .materialGetProgram2 = DdiMaterialGetProgram2,
    .materialIsDataBased = DdiMaterialIsDataBased,
    .constantDefine = [](const char* name, uint32_t registerCount)
    { return IdNumber(GrMatConstDefine(name, registerCount)); },
    .constantGetName = [](uint32_t constant) { return GrMatConstGetName(GrMatConst{constant}); },

    .deviceGetConstants = DdiDeviceGetConstants,
    .deviceGetSetting = DdiDeviceGetSetting,
    .deviceGetBank = DdiDeviceGetBank,
    .deviceGetWindowMode = DdiDeviceGetWindowMode,
    .deviceGetWindowTitle = DdiDeviceGetWindowTitle,
    .deviceSetSetting = DdiDeviceSetSetting,
    .deviceSelectBank = DdiDeviceSelectBank,
    .deviceNotifyReset = DdiDeviceNotifyReset,
    .idMarkResident = GrIdMarkResident,
    .idExists = GrIdExists,

    .dynamicGetVertexFormat = DdiDynamicGetVertexFormat,
    .dynamicGetIndexCount = DdiDynamicGetIndexCount,
    .dynamicGetVertexCount = DdiDynamicGetVertexCount,
    .dynamicOutputVertices = DdiDynasetOutputVertices,
    .fvfPlaneDistances = DdiFvfPlaneDistances,
    .convertFvf = DdiConvertFvf,
    .geosetGetIndices = DdiGeosetGetIndices,
    .geosetGetVertices = DdiGeosetGetVertices,

    .modelGetId = DdiModelGetId,
    .viewGetMatrices = DdiViewGetMatrices,
    .modelGetDepthPlanes = DdiModelGetDepthPlanes,
    .modelGetTransforms = DdiModelGetTransforms,
    .modelGetTransforms4x4 = DdiModelGetTransforms4x4,
    .modelGetTransforms3x4 = DdiModelGetTransforms3x4,
    .modelGetBumpMatrices = DdiModelGetBumpMatrices,
    .modelGetTextureTransforms = DdiModelGetTextureTransforms,

    .textureReleaseSource = DdiTextureReleaseSource,
    .textureBlt = DdiTextureBlt,
    .textureBltRect = DdiTextureBltRect,
    .textureCubeBlt = DdiTextureCubeBlt,
    .textureGetInfo = DdiTextureGetInfo,
    .textureGetDeviceFormat = DdiTextureGetDeviceFormat,
    .textureGetKind = DdiTextureGetKind,
    .textureExists = DdiTextureExists,

    .perfAddCounter = GrPerfAddCounter,
    .perfGraphGetData = DdiPerfGraphGetData,
    .perfGraphSetToggles = DdiPerfGraphSetToggles,
};
