#include "Ui/Game/Shared/Window/GmChild.h"

#include <array>

namespace
{
constexpr uint32_t CHILDREN = uint32_t(GmChild::FIRST_START_BUTTON) + GM_START_ENTRIES;

struct State
{
    FrameId view{};
    std::array<uint8_t, CHILDREN> hidden{};     // a bit for each reason
};
State s_state;
}

FrameId GmViewGetFrame()
{
    return FrIsValid(s_state.view) ? s_state.view : FrameId{};
}

void GmViewSetFrame(FrameId view)
{
    s_state = {view};
}

FrameId GmViewFind(GmChild child)
{
    return FrGetChild(GmViewGetFrame(), uint32_t(child));
}

void GmViewShow(GmChild child, bool isShown, GmHiddenBy reason)
{
    if (!ED_CHECK(uint32_t(child) < CHILDREN))
        return;
    const auto bit = static_cast<uint8_t>(1 << uint32_t(reason));
    uint8_t& hidden = s_state.hidden[uint32_t(child)];
    hidden = static_cast<uint8_t>(isShown ? hidden & ~bit : hidden | bit);
    FrShow(GmViewFind(child), !hidden);
}

void GmViewShowFrom(GmChild first, bool isShown, GmHiddenBy reason)
{
    for (uint32_t child = uint32_t(first); child < CHILDREN; ++child)
        GmViewShow(GmChild(child), isShown, reason);
}

bool GmViewIsHidden(GmChild child, GmHiddenBy reason)
{
    return ED_CHECK(uint32_t(child) < CHILDREN) && s_state.hidden[uint32_t(child)] >> uint32_t(reason) & 1;
}

bool GmViewIsHidden(GmChild child)
{
    return ED_CHECK(uint32_t(child) < CHILDREN) && s_state.hidden[uint32_t(child)];
}
