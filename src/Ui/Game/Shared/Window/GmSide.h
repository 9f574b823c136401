// In which part of the screen, or of its parent, a window stands: art and tips turn toward the middle.
//
// Art is drawn for the lower left part, and mirrored for the others.
#pragma once

#include "Ui/Frame/FrMsg.h"

struct GmSide
{
    bool isLeft = true, isLower = true;
    bool isTall = false;     // higher than wide

    GmSide() = default;
    GmSide(const Rect& rect, FrArea around);
    explicit GmSide(const FrPlacedMsg& in) : GmSide(in.rect, in.parent) {}
    bool operator==(const GmSide&) const = default;

    // What is drawn into it is mirrored as well.
    Rect Mirror(const Rect& rect) const;

    // For bars: grown by the margins (left, bottom, right, top), and mirrored only away from the edge along which they lie.
    Rect Around(const Rect& rect, const Rect& margins) const;

    // Where the tip of the window, or of something in it, opens.
    void SetTip(FrameId frame, float distance = 0) const;     // beside tall windows, else over or below them
    void SetTipBeside(FrameId frame, float distance = 0) const;
    void SetTipAtCorner(FrameId frame) const;
};

// On the screen, for those who aren't the view's own children.
GmSide GmSideOnScreen(FrameId frame);
