// Places children one after the other, each in the room that the others left.
//
//     void Arrange(FrRoom& in)     // for FrLayoutMsg and FrMeasureMsg
//     {
//         Margins room(in);
//         room.Inset(MARGINS_LEFT | MARGINS_RIGHT, 4);
//         room.Place(Child(ICON), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_WIDTH);
//         room.Place(Child(TEXT), MARGINS_FILL);
//     }
//
// While the frame is measured, the same steps add up what the children need. They run again when a child that they place
// needs another size, or ends.
#pragma once

#include "Ui/Frame/FrMsg.h"

enum MarginsFlags : uint32_t
{
    MARGINS_BOTTOM = 0x1,
    MARGINS_CENTRE = 0x2,     // in each direction that nothing else tells
    MARGINS_LEFT = 0x4,
    MARGINS_RIGHT = 0x8,
    MARGINS_TOP = 0x10,
    MARGINS_FILL_WIDTH = 0x20,
    MARGINS_FILL_HEIGHT = 0x40,
    MARGINS_FILL = 0x60,
    MARGINS_CUT_WIDTH = 0x80,     // those that come next get the room beside it
    MARGINS_CUT_HEIGHT = 0x100
};

// What a child's size is held to.
enum MarginsLimitFlags : uint32_t
{
    MARGINS_WIDTH = 0x1,
    MARGINS_MOST_WIDTH = 0x2,
    MARGINS_LEAST_WIDTH = 0x4,
    MARGINS_HEIGHT = 0x8,
    MARGINS_MOST_HEIGHT = 0x10,
    MARGINS_LEAST_HEIGHT = 0x20
};
struct MarginsConstraints
{
    uint32_t flags = 0;
    float width = 0, height = 0;
};

class Margins
{
public:
    explicit Margins(FrRoom& room);

    // Answers the child's rectangle.
    Rect Place(FrameId child, uint32_t flags, const MarginsConstraints& constraints = {});
    void Inset(uint32_t sides, float amount);

    const Rect& Free() const { return m_free; }

private:
    FrRoom& m_room;
    Rect m_free;
    FrArea m_taken;     // by insets and by children that were cut off
};
