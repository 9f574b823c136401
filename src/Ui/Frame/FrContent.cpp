// Not built yet.
#include "Ui/Frame/FrInt.h"

HGrModel FrContentAddModel(FrameId, HGrMaterial, const Rect&, uint32_t, const Rect&)
{
    return nullptr;
}

void FrContentAddModels(FrameId, std::span<const HGrModel>, uint32_t)
{
}

HGrModel FrContentAddImageListCell(FrameId, HFrameImageList, uint32_t, const Rect&, uint32_t)
{
    return nullptr;
}

HGrModel FrContentAddRect(FrameId, const Rect&, uint32_t, uint32_t, uint32_t)
{
    return nullptr;
}

HGrModel FrContentAddTexture(FrameId, const FrTexture&, const Rect&, const ImgRect&, uint32_t)
{
    return nullptr;
}

HGrModel FrContentAddTextureSliced(FrameId, const FrTexture&, const Rect&, const Rect&, uint32_t)
{
    return nullptr;
}

HGrModel FrContentAddTextureFramed(FrameId, const FrTexture&, const Rect&, uint32_t)
{
    return nullptr;
}

FrContentText FrContentAddText(FrameId, const FrTextLayoutRequest&, uint32_t)
{
    return {};
}

void FrInvalidate(FrameId)
{
}

void FrInvalidateMask(FrameId, uint32_t)
{
}

HGrModel FrSendPaint(FrameId, uint32_t, const Rect&, uint32_t, uint32_t)
{
    return nullptr;
}

void FrContentOnCreate(FrFrame&)
{
}

void FrContentOnState(FrFrame&, uint32_t)
{
}

void FrContentOnGone(FrFrame&)
{
}

void FrContentUpdate(float)
{
}

void FrContentPlaceLayers(FrFrame&, uint32_t)
{
}
