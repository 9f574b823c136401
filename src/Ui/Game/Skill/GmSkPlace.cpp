#include "Ui/Game/Skill/GmSkPlace.h"

#include "Client/Character/ChCli.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkCard.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/GameControls/UiControls.h"

#include <cmath>

namespace
{
enum : uint32_t
{
    TITLE,
    LEARNED,
    CARD,
    NO_ROOM,
    LATER,
    EQUIP,
    CANCEL,
    BORDER,
    NEW_SKILL,     // below the slot that is chosen
    SLOTS
};
constexpr uint32_t NO_SLOT = UINT32_MAX;

// --- One of the own skills ---

class PlaceIcon : public CtlInstance
{
public:
    void Create() { FrTipSetPlacement(Frame(), FR_TIP_TOP | FR_TIP_RIGHT, FR_TIP_BOTTOM | FR_TIP_LEFT, {-4, -4}); }
    void SetSkill(const GmSkImageSkillMsg& in)
    {
        if (in.skill == SkillId{})
            FrTipClear(Frame());
        else
            FrTipSet(Frame(), &GmTipSkillProc, GmTipSkillParam{.skill = in.skill, .agent = CharCliPlayerGetAgent()});
    }
    void Hover(const FrHoverMsg& in)
    {
        FrSetDrawOrder(Frame(), in.isOver);
        FrInvalidate(Frame());
    }
    void Build(FrBuildMsg& in)
    {
        constexpr float LARGER = 0.1f;
        if (FrIsHovered(Frame()))
            in.rect = UiArtGrow(in.rect, LARGER * (in.rect.x1 - in.rect.x0));
    }
};
constexpr FrRow<PlaceIcon> ICON_ROWS[] = {
    FrOn<FrCreateMsg, &PlaceIcon::Create>,
    FrOn<GmSkImageSkillMsg, &PlaceIcon::SetSkill>,
    FrOn<FrHoverMsg, &PlaceIcon::Hover>,
    FrOn<FrBuildMsg, &PlaceIcon::Build>,
};
constinit const FrClass ICON = {.rows = ICON_ROWS, .base = &GmCtlSkImageProc};

// --- The window ---

class SkPlace : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Fill()
    {
        const AgentId own = CharCliPlayerGetAgent();
        for (uint32_t slot = 0; own != AgentId{} && slot < SKILL_BAR_SLOTS; ++slot)
            FrSendMessage(Child(SLOTS + slot), GmSkImageSkillMsg{CharCliSkillBarGetSlot(own, slot).skill});
    }
    void HearBar(const SkillBarChanged& in)
    {
        if (in.agent == CharCliPlayerGetAgent())
            Fill();
    }

    void ChooseSlot(const FrNotifyMsg& in);
    void Equip()
    {
        Answer(m_slot);
        FrDestroy(Frame());
    }
    void Cancel() { FrClose(Frame()); }
    void Decline() { Answer(NO_SLOT); }
    void SetOutdated() { m_isAnswered = true; }

private:
    void Answer(uint32_t slot)
    {
        if (!std::exchange(m_isAnswered, true))
            CharCliSkillPlaceAnswer(slot);
    }

    uint32_t m_slot = NO_SLOT;
    bool m_isAnswered = false;
};

void SkPlace::Create(const FrCreateMsg& in)
{
    const auto& offer = in.Get<SkillTested>();
    const bool isNew = !offer.isKnown;
    const SkillId skill = IdNumber(offer.skill) < SKILL_COUNT ? offer.skill : SkillId{};
    const auto name = Str1(ConstSkillGet(skill).name);
    FrHandlerPush(Frame(), &CtlDefProc);
    const FrChild children[] = {
        {TITLE, u"TxtTitle", &UiCtlListLabelProc, 0, TEXT_NEW_SKILL_TITLE},
        {LEARNED, u"TxtLearned", &CtlTextProc},
        {CARD, u"SkillInfo", &GmCtlSkCardProc},
        {NO_ROOM, u"TxtNoRoom", &CtlTextProc, 0,
         isNew ? TextId(TEXT_SKILL_BAR_IS_FULL) : TextId(TEXT_REPLACE_WHICH_SKILL)},
        {EQUIP, u"BtnEquip", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_ENTER,
         isNew ? TextId(TEXT_EQUIP) : TextId(TEXT_REPLACE)},
        {CANCEL, u"BtnCancel", &UiCtlBtnProc, CTL_BTN_ART, isNew ? TextId(TEXT_LATER) : TextId(TEXT_CANCEL)},
        {BORDER, u"IconBorder", &UiCtlFrameArtProc},
        {SLOTS, u"SkillIcon1", &ICON},
        {SLOTS + 1, u"SkillIcon2", &ICON},
        {SLOTS + 2, u"SkillIcon3", &ICON},
        {SLOTS + 3, u"SkillIcon4", &ICON},
        {SLOTS + 4, u"SkillIcon5", &ICON},
        {SLOTS + 5, u"SkillIcon6", &ICON},
        {SLOTS + 6, u"SkillIcon7", &ICON},
        {SLOTS + 7, u"SkillIcon8", &ICON},
    };
    FrCreateChildren(Frame(), children);
    if (isNew)
        FrCreate(Frame(),
                 {.id = LATER, .proc = &CtlTextProc, .parameter = TEXT_LATER_IS_POSSIBLE, .name = u"TxtLater"});
    FrFormApply(Frame(), isNew ? u"GmSkillPlace-NotOwned" : u"GmSkillPlace");

    CtlTextSetText(Child(LEARNED),
                   isNew ? CodedText{TEXT_SKILL_LEARNED, name} : CodedText{TEXT_SKILL_IS_AVAILABLE, name});
    FrHandlerPush(Child(CARD), &UiCtlFrameArtProc, UI_CTL_FRAME_ART_RAISED);
    FrSendMessage(Child(CARD), GmAgentMsg{CharCliPlayerGetAgent()});
    FrSendMessage(Child(CARD), GmSkCardSkillMsg{skill});
    FrIgnoreMouse(Child(BORDER));
    FrSetDrawOrder(Child(BORDER), -1);
    FrEnable(Child(EQUIP), false);
    const FrameId image = FrCreate(Frame(), {.id = NEW_SKILL, .proc = &GmCtlSkImageProc, .style = FR_STYLE_HIDDEN});
    FrIgnoreMouse(image);
    FrSendMessage(image, GmSkImageSkillMsg{skill});
    Fill();
}

void SkPlace::ChooseSlot(const FrNotifyMsg& in)
{
    constexpr float GAP = 2;
    const uint32_t slot = in.child - SLOTS;
    if (!in.As<FrPressedNote>() || slot >= SKILL_BAR_SLOTS || slot == m_slot)
        return;
    FrSendMessage(Child(SLOTS + m_slot), GmSkImageChosenMsg{false});
    FrSendMessage(in.frame, GmSkImageChosenMsg{true});
    m_slot = slot;
    const FrMetrics icon = FrGetMetrics(in.frame);
    const float y = icon.position.y + icon.size.height + GAP;
    FrSetPlacement(Child(NEW_SKILL), {icon.position.x, y, icon.position.x + icon.size.width, y + icon.size.height});
    FrShow(Child(NEW_SKILL), true);
    FrEnable(Child(EQUIP), true);
}

constexpr FrRow<SkPlace> ROWS[] = {
    FrOn<FrCreateMsg, &SkPlace::Create>,
    FrOn<FrNotifyMsg, &SkPlace::ChooseSlot>,
    FrFrom<EQUIP, CtlClicked, &SkPlace::Equip>,
    FrFrom<CANCEL, CtlClicked, &SkPlace::Cancel>,
    FrOn<FrCloseMsg, &SkPlace::Decline>,
    FrOn<FrDestroyMsg, &SkPlace::Decline>,
    FrOn<GmSkPlaceOutdatedMsg, &SkPlace::SetOutdated>,
    FrHear<SkillBarChanged, &SkPlace::HearBar>,
};
}

constinit const FrClass GmSkPlaceProc = {.rows = ROWS};
