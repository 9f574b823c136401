// Not built yet.
#include "Ui/Frame/FrInt.h"

Owned<HFrameImageList> FrImageListCreate(const FrImageLayer&, ImgSize)
{
    return {};
}

Owned<HFrameImageList> FrImageListCreateNamed(const FrImageLayer&, ImgSize, ImgSize, const char16_t*, uint32_t)
{
    return {};
}

void FrImageListAddPage(HFrameImageList, const FrImageLayer&)
{
}

void FrImageListSetMaterial(HFrameImageList, uint32_t, uint32_t)
{
}

ImgSize FrImageListGetCellSize(HFrameImageList)
{
    return {};
}

uint32_t FrImageListAllocCell(HFrameImageList)
{
    return 0;
}

void FrImageListFreeCell(HFrameImageList, uint32_t)
{
}

void FrImageListBlitTexture(HFrameImageList, uint32_t, HGrTexture, ImgPoint, uint32_t, uint32_t)
{
}

void FrImageListBlitRect(HFrameImageList, uint32_t, ImgPoint, HGrTexture, const ImgRect&, uint32_t, uint32_t)
{
}

void FrImageListCopyCell(HFrameImageList, uint32_t, HFrameImageList, uint32_t, uint32_t)
{
}

FrImageCell FrImageListGetCell(HFrameImageList, uint32_t)
{
    return {};
}

FrImageTexture FrImageListGetCellTexture(HFrameImageList, uint32_t)
{
    return {};
}
