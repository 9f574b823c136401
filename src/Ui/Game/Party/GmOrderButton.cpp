#include "Ui/Game/Party/GmOrderButton.h"

#include "AgentView/AvApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Agent/GmAgent.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
constexpr FrRow<GmOrderButton> ROWS[] = {
    FrOn<FrBuildMsg, &GmOrderButton::Build>,  FrOn<FrPressMsg, &GmOrderButton::Press>,
    FrOn<FrHoverMsg, &GmOrderButton::Redraw>, FrOn<FrEnableMsg, &GmOrderButton::Redraw>,
    FrOn<GmAgentMsg, &GmFollower::Follow>,
};
}

constinit const FrRows GmOrderButton::SHARED = ROWS;

void GmOrderButton::Build(const FrBuildMsg& in)
{
    constexpr uint32_t SIGN_LAYER = 0, LIGHT_LAYER = 5;
    constexpr float SIDE = 32;
    const Rect rect = RectAround({(in.rect.x0 + in.rect.x1) / 2, (in.rect.y0 + in.rect.y1) / 2}, SIDE / 2);
    if (in.Has(SIGN_LAYER))
    {
        const Sign sign = GetSign();
        UiArtAdd(Frame(), sign.art, rect, SIGN_LAYER, sign.cell);
    }
    if (in.Has(LIGHT_LAYER) && FrIsHovered(Frame()))
        UiArtAdd(Frame(), ART_BUTTON_GLOW, rect, LIGHT_LAYER);
}

void GmOrderButton::Press(const FrPressMsg& in)
{
    if (in.button == OsMouseButton::LEFT && Agent() != AgentId{})
        Order();
}

void GmOrderButton::Refresh()
{
    if (const CodedText tip = GetTip())
        UiTipSetText(Frame(), tip);
    else
        FrTipClear(Frame());
    Redraw();
}

CodedText GmOrderDescribeTarget(CodedText name, AgentId target)
{
    if (target != AgentId{})
        return {TEXT_HERO_FORGET_TARGET, Str1(name), Str2(GmAgentGetName(target))};
    if (const AgentId chosen = AvSelectGetActive(); GmIsFoe(chosen))
        return {TEXT_HERO_ATTACK_TARGET, Str1(name), Str2(GmAgentGetName(chosen))};
    return {TEXT_HERO_NEEDS_TARGET, Str1(name)};
}
