// How cards lie, move and are found, without anything that is drawn: a path that curves away from the viewer, cards that
// stand up as they are dealt, and glide along it.
#pragma once

#include "Base/rtl/Math.h"
#include "Graphics/Core/GrMath.h"
#include "Ui/Screens/Character/UiCardSelect.h"

#include <optional>
#include <vector>

// --- The path; ways along it run from 0 at the left to 1 ---

struct UiCardPlace
{
    Vec3 position;
    Vec3 tangent;
};

class UiCardPath
{
public:
    UiCardPath(const UiCardSelectParams& params, float aspect);

    UiCardPlace At(float way) const;

    static constexpr float EYE = -1.3032f;                  // its depth; it looks at the origin
    float FieldOfView() const { return m_fieldOfView; }     // in radians, across

private:
    float m_fieldOfView;
    std::vector<Vec3> m_points;
};

// --- The cards on it ---

enum UiCardFlags : uint32_t
{
    UI_CARD_DEALT = 0x1,     // or being dealt
    UI_CARD_ENABLED = 0x2,
    UI_CARD_LIT = 0x4,     // under the mouse, or chosen
    UI_CARD_SEEN = 0x8
};
struct UiCardMotion
{
    uint32_t flags = 0;
    SmoothValue deal{0.2f, 0, 1, 0};     // 0 lies flat, 1 stands
    SmoothValue scale{0.1f, 1, 1, 0};
};

class UiCardRow
{
public:
    explicit UiCardRow(const UiCardSelectParams& params) : m_params(params) {}

    std::vector<UiCardMotion> cards;
    int32_t chosen = -1;

    float Way(uint32_t card) const;
    bool IsOnPath(uint32_t card) const;

    // --- Each frame. `mouse` is where it is across the frame, from -1 to 1; nothing when it is elsewhere. ---
    uint32_t Deal(float seconds);     // how many cards have just been taken up
    void Scroll(float seconds, std::optional<float> mouse);
    void RestartDeal();

    void ScrollToChosen();

    // The next card that can be chosen, forward or back; -1: none.
    int32_t FindNext(bool isForward) const;

    // Where the card stands, without its scale.
    GrMatrix Place(const UiCardPath& path, uint32_t card) const;

    // The first card that a ray meets; -1: none.
    int32_t Pick(const UiCardPath& path, const Vec3& origin, const Vec3& direction) const;
    Rect Face() const;     // of a card: its picture

private:
    void Clamp();
    float Step() const { return 1 / (static_cast<float>(m_params.positions) - 1); }

    UiCardSelectParams m_params;
    SmoothValue m_scroll{0.5f, 0, 0, 0};
    uint32_t m_frames = 0;     // since the deal was ordered; the first ones may last long
    float m_seconds = 0;
};
