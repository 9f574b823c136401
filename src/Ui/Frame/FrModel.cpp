// Not built yet.
#include "Ui/Frame/FrInt.h"

Owned<HGrModel> FrModelQuad(const Rect&, HGrMaterial, const Rect&)
{
    return {};
}

Owned<HGrModel> FrModelTextureQuad(const Rect&, const FrTexture&, const ImgRect&)
{
    return {};
}

Owned<HGrModel> FrModelNineSlice(const Rect&, const FrTexture&, const Rect&)
{
    return {};
}

Owned<HGrModel> FrModelOutline(const Rect&, uint32_t, uint32_t)
{
    return {};
}

Owned<HGrMaterial> FrModelTextureMaterial(const FrTexture&)
{
    return {};
}

void FrModelFlushTextureCache()
{
}
