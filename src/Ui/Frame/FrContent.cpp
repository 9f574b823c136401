#include "Base/rtl/Log.h"
#include "Graphics/Core/GrModel.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Frame/FrMesh.h"

#include <bit>

namespace
{
constexpr uint32_t ALL_LAYERS = 0xFFFFFFFF;

using Queue = List<FrFrame, &FrContentPart::byBuild>;
Queue s_queue;

// Models can be added to these only.
struct
{
    FrFrame* frame = nullptr;
    uint32_t layers = 0;
} s_build;
}

// --- Adding ---

namespace
{
// Null when the frame has ended.
Array<Owned<HGrModel>>* FindLayer(FrameId frame, uint32_t layer)
{
    const bool isBuilt =
        s_build.frame && s_build.frame->id == frame && layer < FR_LAYERS && s_build.layers >> layer & 1;
    return FrIsValid(frame) && ED_CHECK(isBuilt) ? &s_build.frame->layers[layer] : nullptr;
}

HGrModel Add(FrameId frame, uint32_t layer, Owned<HGrModel> model)
{
    Array<Owned<HGrModel>>* models = FindLayer(frame, layer);
    if (!models || !model)
        return nullptr;
    FrFadeOnAdded(*s_build.frame, layer, model.get());
    return models->Add(std::move(model)).get();
}

Rect Snapped(const Rect& rect)
{
    return {FrSnapToPixel(rect.x0), FrSnapToPixel(rect.y0), FrSnapToPixel(rect.x1), FrSnapToPixel(rect.y1)};
}

bool IsSound(const FrTexture& texture)
{
    return texture.name && std::has_single_bit(texture.size.width) && std::has_single_bit(texture.size.height);
}
}

HGrModel FrContentAddModel(FrameId frame, HGrMaterial material, const Rect& rect, uint32_t layer, const Rect& texture)
{
    const Rect snapped = Snapped(rect);
    return Add(frame, layer, FrModelQuad(snapped, material, FrMeshToPixelMiddles(texture, snapped, FrGetPixelSize())));
}

void FrContentAddModels(FrameId frame, std::span<const HGrModel> models, uint32_t layer)
{
    for (const HGrModel model : models)
        if (ED_CHECK(model))
            Add(frame, layer, Owned<HGrModel>(HandleDuplicate(model)));
}

HGrModel FrContentAddImageListCell(FrameId frame, HFrameImageList list, uint32_t cell, const Rect& rect, uint32_t layer)
{
    const FrImageCell shown = FrImageListGetCell(list, cell);
    if (!shown.material)
        return nullptr;
    const Rect snapped = Snapped(rect);
    return Add(frame, layer,
               FrModelQuad(snapped, shown.material.get(), FrMeshToLastPixel(shown.texture, snapped, FrGetPixelSize())));
}

HGrModel FrContentAddRect(FrameId frame, const Rect& rect, uint32_t argb, uint32_t layer, uint32_t pattern)
{
    return Add(frame, layer, FrModelOutline(Snapped(rect), argb, pattern));
}

HGrModel FrContentAddTexture(FrameId frame, const FrTexture& texture, const Rect& rect, const ImgRect& texels,
                             uint32_t layer)
{
    const Rect snapped = Snapped(rect);
    if (!ED_CHECK(IsSound(texture)) || snapped.x0 == snapped.x1 || snapped.y0 == snapped.y1)
        return nullptr;
    return Add(frame, layer, FrModelTextureQuad(snapped, texture, texels));
}

HGrModel FrContentAddTextureSliced(FrameId frame, const FrTexture& texture, const Rect& rect, const Rect& borders,
                                   uint32_t layer)
{
    return ED_CHECK(IsSound(texture)) ? Add(frame, layer, FrModelNineSlice(Snapped(rect), texture, borders)) : nullptr;
}

HGrModel FrContentAddTextureFramed(FrameId frame, const FrTexture& texture, const Rect& rect, uint32_t layer)
{
    const float width = static_cast<float>(texture.size.width) / 3,
                height = static_cast<float>(texture.size.height) / 3;
    return FrContentAddTextureSliced(frame, texture, rect, {width, height, width, height}, layer);
}

// The layout finds the pixels by itself: a text gets just the room that it was measured to need.
FrContentText FrContentAddText(FrameId frame, const FrTextLayoutRequest& text, uint32_t layer)
{
    Array<Owned<HGrModel>>* models = FindLayer(frame, layer);
    if (!models)
        return {};
    const size_t first = models->Count();
    const FrTextLayoutOut layout = FrTextLayout(frame, text, models);
    const std::span<const Owned<HGrModel>> lines(models->begin() + first, models->end());
    for (const Owned<HGrModel>& line : lines)
        FrFadeOnAdded(*s_build.frame, layer, line.get());
    return {layout, lines};
}

HGrModel FrSendPaint(FrameId frame, uint32_t part, const Rect& rect, uint32_t layer, uint32_t value)
{
    return FrSendMessage(frame, FrPaintMsg{part, value, rect, layer, nullptr}).model;
}

// --- Building ---

namespace
{
void MarkDirty(FrFrame& frame, uint32_t mask)
{
    frame.dirtyLayers |= mask;
    if (!frame.hasEnded && !frame.byBuild.IsLinked())
        s_queue.Append(frame);
}

void InvalidateTree(FrFrame& frame)
{
    for (FrFrame& child : frame.children)
        InvalidateTree(child);
    MarkDirty(frame, ALL_LAYERS);
}

void Release(FrFrame& frame, uint32_t mask)
{
    for (uint32_t layer = 0; layer < FR_LAYERS; ++layer)
        if (mask >> layer & 1)
            while (!frame.layers[layer].IsEmpty())
                FrCacheRelease(frame.layers[layer].Pop());
}

void Build(FrFrame& frame)
{
    const Rect outer = FrRectFrom(FrCornerOf(frame.client), frame.outer);
    const FrArea client = FrAreaOf(frame.client);
    if (!FrIsSeen(frame) || outer.x0 >= outer.x1 || outer.y0 >= outer.y1)
        return Release(frame, ALL_LAYERS);     // stays dirty, and comes back when it is shown or gets a size

    const uint32_t mask = std::exchange(frame.dirtyLayers, 0);
    Release(frame, mask);
    s_build = {&frame, mask};
    if (mask & 1)
    {
        FrFadeBuildBackdrop(frame);
        FrSendMessage(frame.id, FrPaintMsg{0, 0, outer, 0, nullptr});
    }
    const FrZones zones = FrNcZonesOfFrame(frame);
    FrSendMessage(frame.id, FrBuildMsg{mask, {0, 0, client.width, client.height}, outer, zones.active, zones.hovered});
    s_build = {};
    if (frame.hasEnded)
        return;
    FrContentPlaceLayers(frame, mask);
    if (frame.dirtyLayers)
        LogPrintOnce(LOG_INFO, __FILE__, __LINE__, "Frame: Cyclical model invalidation detected (layers:%u)",
                     frame.dirtyLayers);
}
}

void FrInvalidate(FrameId frame)
{
    FrInvalidateMask(frame, ALL_LAYERS);
}

void FrInvalidateMask(FrameId id, uint32_t mask)
{
    FrFrame* frame = FrFind(id);
    if (frame && ED_CHECK(mask))
        MarkDirty(*frame, mask);
}

void FrContentOnCreate(FrFrame& frame)
{
    MarkDirty(frame, ALL_LAYERS);
}

void FrContentOnState(FrFrame& frame, uint32_t changed)
{
    if (changed & FR_STATE_UNSEEN)
        InvalidateTree(frame);
}

void FrContentOnGone(FrFrame& frame)
{
    frame.byBuild.Unlink();
    Release(frame, ALL_LAYERS);
}

// What is invalidated meanwhile waits for the next picture, unless its turn is still to come.
void FrContentUpdate(float seconds)
{
    const FrHold hold;
    FrCacheOnShown();
    Queue dirty = std::move(s_queue);
    while (FrFrame* frame = dirty.PopFirst())
        Build(*frame);
    FrFadeUpdate(seconds);
}

void FrContentPlaceLayers(FrFrame& frame, uint32_t mask)
{
    FrCacheClearCommands();     // they hold the rectangles
    for (const FrLayerGroup& group : FR_LAYER_GROUPS)
    {
        bool isReady = false;
        for (uint32_t layer = group.first; layer < group.end; ++layer)
        {
            if (!(mask >> layer & 1) || frame.layers[layer].IsEmpty())
                continue;
            if (!std::exchange(isReady, true))
                group.isInside ? FrBeginDrawClient(frame) : FrBeginDrawClip(frame);
            for (const Owned<HGrModel>& model : frame.layers[layer])
                GrModelBindCurrentView(model.get());
        }
    }
}
