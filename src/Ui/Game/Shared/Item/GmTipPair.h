// A name above its description, as tips and choices show things.
#pragma once

#include "Ui/Frame/Frame.h"

// Two children of a frame, which take no mouse input.
class GmTipPair
{
public:
    explicit GmTipPair(uint32_t description = 0, uint32_t title = 1) : m_description(description), m_title(title) {}

    void Create(FrameId frame) const;
    void SetTexts(FrameId frame, CodedText title, CodedText description) const;     // either may be none

    // Below what the frame has placed already, and no wider than tips are.
    void Place(FrameId frame, Margins& room) const;

private:
    uint32_t m_description, m_title;     // the children's ids
};
constexpr float GM_TIP_WIDTH = 400;     // at most
