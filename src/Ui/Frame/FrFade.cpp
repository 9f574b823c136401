#include "Base/rtl/Math.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Ui/Frame/FrInt.h"

using Fades = List<FrFrame, &FrFadePart::byFade>;

// --- Alpha ---

namespace
{
uint8_t ToByte(float alpha)
{
    return static_cast<uint8_t>(MathRoundToInt(alpha * 255));
}

// To the frame and all that fades with it. Its classes may do anything meanwhile.
void Apply(FrFrame& frame, float effective)
{
    const uint8_t alpha = ToByte(effective);
    if ((alpha == 0) != ((frame.state & FR_STATE_TRANSPARENT) != 0))
        FrStateChange(frame, alpha ? 0 : uint32_t{FR_STATE_TRANSPARENT}, alpha ? uint32_t{FR_STATE_TRANSPARENT} : 0);
    if (frame.state & FR_STATE_OWN_ALPHA)
        FrSendMessage(frame.id, FrAlphaMsg{effective});
    else
        for (const Array<Owned<HGrModel>>& layer : frame.layers)
            for (const Owned<HGrModel>& model : layer)
                GrModelSetFade(model.get(), alpha);
    if (frame.hasEnded)
        return;
    for (FrFrame& child : FrWalk(frame.children))
        if (!(child.style & FR_STYLE_WINDOW))
            Apply(child, effective * child.alpha);
}

bool IsAlpha(float value)
{
    return value >= 0 && value <= 1;
}

// As if the fade had brought the frame to its present alpha.
void FindElapsed(FrFrame& frame)
{
    FrFadePart::Fade& fade = frame.fade;
    const bool isOver = fade.seconds <= 0 || fade.start == fade.end;
    fade.elapsed = isOver ? fade.seconds : fade.seconds * (frame.alpha - fade.start) / (fade.end - fade.start);
}
}

float FrAlphaEffective(const FrFrame& frame)
{
    float alpha = frame.alpha;
    for (const FrFrame* at = &frame; at->parent && !(at->style & FR_STYLE_WINDOW); at = at->parent)
        alpha *= at->parent->alpha;
    return alpha;
}

void FrSetAlpha(FrameId id, float alpha)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (!frame || !ED_CHECK(IsAlpha(alpha)) || frame->alpha == alpha)
        return;
    frame->alpha = alpha;
    FindElapsed(*frame);
    Apply(*frame, FrAlphaEffective(*frame));
}

float FrGetAlpha(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    return frame ? frame->alpha : 0;
}

void FrSetOwnAlpha(FrameId id, bool isOwn)
{
    const FrHold hold;
    if (FrFrame* frame = FrFind(id))
        FrStateChange(*frame, isOwn ? uint32_t{FR_STATE_OWN_ALPHA} : 0, isOwn ? 0 : uint32_t{FR_STATE_OWN_ALPHA});
}

// --- Fades ---

namespace
{
Fades s_fades;
Fades s_ending;     // destroyed before the next picture

void Step(FrFrame& frame, float seconds)
{
    FrFadePart::Fade& fade = frame.fade;
    fade.elapsed += seconds;
    const float part = fade.seconds > 0 ? std::min(fade.elapsed / fade.seconds, 1.0f) : 1;
    frame.alpha = std::clamp(fade.start + part * (fade.end - fade.start), 0.0f, 1.0f);
    Apply(frame, FrAlphaEffective(frame));
    if (frame.hasEnded || fade.elapsed < fade.seconds)
        return;

    frame.byFade.Unlink();
    if (fade.flags & FR_FADE_DESTROY)
        s_ending.Append(frame);
    if (fade.flags & FR_FADE_FOCUS)
        FrSetKeyFocus(frame.id);
}
}

void FrFade(FrameId id, uint32_t flags, float start, float end, float seconds)
{
    FrFrame* frame = FrFind(id);
    if (!frame || !ED_CHECK(IsAlpha(start) && IsAlpha(end) && seconds >= 0))
        return;
    if (flags & FR_FADE_JUMP)
        frame->alpha = start;
    frame->fade = {flags, start, end, seconds, 0};
    FindElapsed(*frame);
    frame->byFade.Unlink();
    s_fades.Append(*frame);
}

// --- The caret ---

namespace
{
constexpr float BLINK_SECONDS = 0.5f;

struct
{
    FrameId frame{};     // with the key focus
    bool isVisible = false;
    float elapsed = 0;     // since it changed
} s_caret;

void ShowCaret(const FrFrame& frame, bool isVisible)
{
    for (const Owned<HGrModel>& model : frame.layers[FR_LAYER_CARET])
        GrModelShow(model.get(), isVisible);
}

void Blink(float seconds)
{
    s_caret.elapsed += seconds;
    if (s_caret.elapsed <= BLINK_SECONDS)
        return;
    s_caret.elapsed = 0;
    s_caret.isVisible = !s_caret.isVisible;
    if (const FrFrame* frame = FrFind(s_caret.frame))
        ShowCaret(*frame, s_caret.isVisible);
}
}

void FrFadeOnState(FrFrame& frame, uint32_t changed)
{
    if (!(changed & FR_STATE_FOCUSED))
        return;
    const bool isFocused = frame.state & FR_STATE_FOCUSED;
    ShowCaret(frame, isFocused);
    if (isFocused)
        s_caret = {frame.id, true, 0};
    else if (s_caret.frame == frame.id)
        s_caret = {};
}

void FrFadeOnAdded(const FrFrame& frame, uint32_t layer, HGrModel model)
{
    if (!(frame.state & FR_STATE_OWN_ALPHA))
        GrModelSetFade(model, ToByte(FrAlphaEffective(frame)));
    if (layer == FR_LAYER_CARET)
        GrModelShow(model, s_caret.isVisible && s_caret.frame == frame.id);
}

// --- Backdrops of modal frames ---

namespace
{
constexpr float BACKDROP_SECONDS = 0.25f, BACKDROP_ALPHA = 0.2f;
constexpr uint32_t BACKDROP_SORT_ORDER = 10;     // before other things that shine through

List<FrBackdrop, &FrBackdrop::byFade> s_backdrops;     // that still become darker
Owned<HGrMaterial> s_backdropMaterial;

void Dim(const FrBackdrop& backdrop)
{
    const float missing = std::max(1 - backdrop.elapsed / BACKDROP_SECONDS, 0.0f);
    if (backdrop.model)
        GrModelSetAlpha(backdrop.model.get(), ToByte(BACKDROP_ALPHA - BACKDROP_ALPHA * missing * missing));
}

HGrMaterial GetBackdropMaterial()
{
    if (!s_backdropMaterial)
    {
        const Owned<HGrTexture> black(GrBuildColorTexture(0xFF000000));
        const GrMatLayer layer = {black.get(), GR_OP_BLEND, GR_LAYER_FADES, 0, 0};
        s_backdropMaterial.reset(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY, BACKDROP_SORT_ORDER));
    }
    return s_backdropMaterial.get();
}
}

void FrFadeOnReady(FrFrame& frame)
{
    if (!(frame.style & FR_STYLE_MODAL))
        return;
    frame.backdrop = std::make_unique<FrBackdrop>();
    s_backdrops.Append(*frame.backdrop);
}

void FrFadeBuildBackdrop(FrFrame& frame)
{
    if (!frame.backdrop)
        return;
    const FrFrame& root = *FrGetRoot();
    Owned<HGrModel>& model = frame.backdrop->model;
    if (model)
        FrCacheRelease(std::move(model));
    model = FrModelQuad(FrRectFrom(FrCornerOf(root.client), root.outer), GetBackdropMaterial());
    FrBeginDrawClient(root);
    GrModelBindCurrentView(model.get());
    Dim(*frame.backdrop);
}

HGrModel FrGetBackdrop(const FrFrame& frame)
{
    return frame.backdrop ? frame.backdrop->model.get() : nullptr;
}

// --- What the others tell ---

void FrFadeOnGone(FrFrame& frame)
{
    frame.byFade.Unlink();
    if (frame.backdrop && frame.backdrop->model)
        FrCacheRelease(std::move(frame.backdrop->model));
    frame.backdrop.reset();
    if (s_caret.frame == frame.id)
        s_caret = {};
    if (!frame.parent)
        s_backdropMaterial.reset();
}

void FrFadeUpdate(float seconds)
{
    for (FrFrame& frame : FrWalk(s_ending))
        FrDestroy(frame.id);
    Blink(seconds);
    for (FrFrame& frame : FrWalk(s_fades))
        Step(frame, seconds);
    for (FrBackdrop& backdrop : s_backdrops)
    {
        backdrop.elapsed += seconds;
        Dim(backdrop);
        if (backdrop.elapsed >= BACKDROP_SECONDS)
            backdrop.byFade.Unlink();
    }
}
