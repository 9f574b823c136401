// Image lists: cells of one size, for icons, bullets and marks.
//
// Pictures are copied into cells, and content shows them (FrContentAddImageListCell). The cells of a sheet share its
// texture and its material. A cell can have a second layer, which the material lays over the first.
#pragma once

#include "Graphics/Image/ImgFmt.h"
#include "Ui/Frame/FrModel.h"

using HFrameImageList = HandleTo<class FrImageList>*;

struct FrImageLayer
{
    ImgPixelFormat format;
    GrLayerOp operation = GR_OP_BLEND;
    uint32_t flags = GR_LAYER_FADES;     // GrLayerFlags; these let it fade with its frame
};

Owned<HFrameImageList> FrImageListCreate(const FrImageLayer& layer, ImgSize cell);

// A finished sheet with cells in rows. Those before the first free one hold its pictures.
Owned<HFrameImageList> FrImageListCreateNamed(const FrImageLayer& layer, ImgSize cell, ImgSize page,
                                              const char16_t* file, uint32_t firstFree);

void FrImageListAddPage(HFrameImageList list, const FrImageLayer& second);

// For materials that are still to be made: GrMaterialCreateFlags besides those of overlays, and the sort order.
void FrImageListSetMaterial(HFrameImageList list, uint32_t flags, uint32_t sortOrder);

ImgSize FrImageListGetCellSize(HFrameImageList list);

uint32_t FrImageListAllocCell(HFrameImageList list);
void FrImageListFreeCell(HFrameImageList list, uint32_t cell);

// --- Drawing into cells ---

enum FrImageDraw : uint32_t
{
    FR_IMAGE_OVER = 1,      // blended over what is there
    FR_IMAGE_SECOND = 2     // into the second layer
};
void FrImageListBlitTexture(HFrameImageList list, uint32_t cell, HGrTexture from, ImgPoint at = {}, uint32_t draw = 0,
                            uint32_t fromLevel = 0);
void FrImageListBlitRect(HFrameImageList list, uint32_t cell, ImgPoint offset, HGrTexture from, const ImgRect& rect,
                         uint32_t draw = 0, uint32_t fromLevel = 0);
void FrImageListCopyCell(HFrameImageList list, uint32_t cell, HFrameImageList from, uint32_t fromCell,
                         uint32_t draw = 0);

// --- Showing them ---

struct FrImageCell
{
    Owned<HGrMaterial> material;
    Rect texture;     // the cell's part, in texture coordinates
};
FrImageCell FrImageListGetCell(HFrameImageList list, uint32_t cell);

// A copy of the cell alone, with both layers in one.
struct FrImageTexture
{
    Owned<HGrTexture> texture;
    Rect rect;     // the part that the cell fills, in texture coordinates
};
FrImageTexture FrImageListGetCellTexture(HFrameImageList list, uint32_t cell);
