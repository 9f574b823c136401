// What a frame shows: models in ten layers.
//
// A frame adds them while it handles FrPaintMsg or FrBuildMsg, and only to the layers that are being built. They stay
// until the layer is invalidated. Those of one layer are drawn in any order. Rectangles are in the frame's client area and
// move to the nearest pixels.
//
// The models that these functions answer belong to the layer. Who wants to move or recolour one later keeps a duplicate
// of the handle. Their colours and alphas stay their own: the frame's alpha comes besides.
#pragma once

#include "Ui/Frame/FrImgList.h"
#include "Ui/Frame/FrText.h"

constexpr uint32_t FR_LAYERS = 10;
constexpr uint32_t FR_LAYER_TEXT = 6;
constexpr uint32_t FR_LAYER_CARET = 7;     // blinks, and is seen only with the key focus

HGrModel FrContentAddModel(FrameId frame, HGrMaterial material, const Rect& rect, uint32_t layer,
                           const Rect& texture = FR_WHOLE_TEXTURE);
void FrContentAddModels(FrameId frame, std::span<const HGrModel> models, uint32_t layer);     // shared with the caller
HGrModel FrContentAddImageListCell(FrameId frame, HFrameImageList list, uint32_t cell, const Rect& rect,
                                   uint32_t layer);
HGrModel FrContentAddRect(FrameId frame, const Rect& rect, uint32_t argb, uint32_t layer,
                          uint32_t pattern = 0xFFFFFFFF);

HGrModel FrContentAddTexture(FrameId frame, const FrTexture& texture, const Rect& rect, const ImgRect& texels,
                             uint32_t layer);
HGrModel FrContentAddTextureSliced(FrameId frame, const FrTexture& texture, const Rect& rect, const Rect& borders,
                                   uint32_t layer);
HGrModel FrContentAddTextureFramed(FrameId frame, const FrTexture& texture, const Rect& rect, uint32_t layer);

struct FrContentText
{
    FrTextLayoutOut layout;
    std::span<const Owned<HGrModel>> models;     // one for each line; the span lasts until the layer gets others
};
FrContentText FrContentAddText(FrameId frame, const FrTextLayoutRequest& text, uint32_t layer = FR_LAYER_TEXT);

// Has layers built again before the next picture; the mask has a bit for each.
void FrInvalidate(FrameId frame);
void FrInvalidateMask(FrameId frame, uint32_t mask);

// Asks the frame's classes to paint a part of a control into a layer. Null when none of them did.
HGrModel FrSendPaint(FrameId frame, uint32_t part, const Rect& rect, uint32_t layer, uint32_t value = 0);
