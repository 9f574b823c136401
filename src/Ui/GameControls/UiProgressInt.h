// What the looks of progress bars share.
#pragma once

#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiCtlProgress.h"

constexpr uint32_t UI_PROGRESS_FILL_LAYER = 4, UI_PROGRESS_OVERLAY_LAYER = 5;
constexpr uint32_t UI_PROGRESS_FILL_LAYERS = 1 << UI_PROGRESS_FILL_LAYER | 1 << UI_PROGRESS_OVERLAY_LAYER;

// From 0 at the start to 1 when no time is left.
float UiProgressEase(float left, float duration);

// A colour that changes softly.
class UiProgressColor
{
public:
    uint32_t Now() const;
    void Start(uint32_t argb);
    void Advance(float seconds) { m_left = std::max(m_left - seconds, 0.0f); }
    bool IsStill() const { return m_left <= 0; }

private:
    uint32_t m_from = 0xFFFFFFFF, m_to = 0xFFFFFFFF;
    float m_left = 0;     // in seconds
};

// The place for a bar: it is drawn lying there, and turned when it is tall.
class UiProgressCanvas
{
public:
    UiProgressCanvas(FrameId frame, const Rect& place, bool isPale = false);

    // Whatever is drawn on it otherwise passes through here.
    HGrModel Finish(HGrModel model) const;

    HGrModel AddArt(UiArt art, const Rect& beyond, uint32_t layer) const;     // which reaches out so far

    struct Text
    {
        const char16_t* text;
        uint32_t effects;
        uint32_t layer;
        float beyond = 0;     // the ends of the bar, where it may go on
    };
    FrContentText AddText(const Text& text) const;
    bool HasRoomForText() const;

    // How fast the value rises, or falls when the count is below 0: arrows outwards from the middle, where they leave room
    // for a text.
    void AddArrows(int32_t count, float textWidth, uint32_t layer) const;

    const Rect rect;

private:
    FrameId m_frame;
    bool m_isTall, m_isPale;
};

// What fills a bar: a picture that slides along it. Between two of its columns the full part ends; the first and the last
// column go on for as long as the bar does.
struct UiProgressShape
{
    float width;
    float start, end;     // those columns
};
constexpr UiProgressShape UI_PROGRESS_MISSION_SHAPE = {16, 6, 5};

constexpr uint32_t UI_PROGRESS_FILL_FLAGS =
    GR_LAYER_TRANSFORM | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V | GR_LAYER_PART_COLOR | GR_LAYER_FADES;
Owned<HGrMaterial> UiProgressMakeMaterial(const UiArt& art);

class UiProgressFill
{
public:
    HGrModel Draw(FrameId frame, const UiProgressCanvas& canvas, HGrMaterial material, const UiProgressShape& shape,
                  uint32_t layer, float part);
    void Forget() { m_model.reset(); }
    HGrModel Model() const { return m_model.get(); }

    void Move(float part) const;     // the picture, so that nothing must be drawn anew

private:
    Owned<HGrModel> m_model;
    Rect m_bar{};
    UiProgressShape m_shape{};
};

class UiProgressSkin : public CtlInstance
{
public:
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {in.width, FrGetFontHeight(Frame()) + 2};
        return FrFlow::STOP;
    }

protected:
    uint32_t GetMaximum() const { return FrSendMessage(Frame(), CtlProgressGetMaximumMsg{}).maximum; }
    float GetPart() const
    {
        return CtlProgressFraction(FrSendMessage(Frame(), CtlProgressGetValueMsg{}).value, GetMaximum());
    }
};
