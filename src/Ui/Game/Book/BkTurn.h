// How the pages of a book turn under the mouse. The book lies open, 512 wide: the turning edge goes from 512 to 0 forward,
// and back the other way.
#pragma once

#include "Base/rtl/Math.h"

constexpr float BK_WIDTH = 512, BK_HEIGHT = 450;

enum class BkDirection : uint8_t
{
    BACK,
    FORWARD,
    NONE
};

// How dark the fold of the turning page is: at both ends of its way it lies flat.
float BkFoldAlpha(float edge);

class BkTurn
{
public:
    enum Sound : uint32_t
    {
        FALLS,
        TURNS,
        RIFFLES
    };

    void SetCount(uint32_t pages);     // with the cover; what it shows stays within them
    void GoTo(uint32_t page, bool isAtOnce);
    void JumpTo(uint32_t page);     // riffles the last few pages only

    void Grab(Vec2 point, uint32_t now);     // in milliseconds
    void Drag(Vec2 point);
    void Release(Vec2 point, uint32_t now);
    void Update(float seconds);

    int32_t Current() const { return m_current; }
    int32_t TurningTo() const { return m_turningTo; }     // -1: nothing turns
    float Edge() const { return m_edge.current; }
    BkDirection Direction() const { return m_direction; }
    bool IsStill() const;

    void (*play)(Sound sound) = nullptr;

private:
    enum class Zone : uint8_t
    {
        LOWER_LEFT,
        LOWER_RIGHT,
        UPPER_LEFT,
        UPPER_RIGHT,
        LEFT,
        RIGHT,
        NONE
    };
    static Zone FindZone(Vec2 point);
    static bool IsForward(Zone zone) { return uint8_t(zone) & 1; }

    void Begin(BkDirection direction, bool keepsEdge = false);
    void Play(Sound sound) const
    {
        if (play)
            play(sound);
    }

    SmoothValue m_edge{0.15f};
    bool m_soundsEachPage = false;
    BkDirection m_direction = BkDirection::NONE;
    Zone m_grabbed = Zone::NONE;
    uint32_t m_grabTime = 0;
    int32_t m_count = 0, m_current = 0, m_target = 0, m_turningTo = -1;
};
