#include "Ui/Game/Skill/GmSkCapture.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstChapter.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkList.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    CAPTURE,
    DECLINE,
    AGENTS,
    LIST,
    TITLE,
    HELP
};
constexpr FrChild CHILDREN[] = {
    {CAPTURE, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER, TEXT_CAPTURE},
    {DECLINE, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER, TEXT_NOT_NOW},
    {AGENTS, nullptr, &CtlFrameListProc, FR_STYLE_ARRANGED},
    {LIST, nullptr, &GmCtlSkListProc},
    {TITLE, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED, TEXT_CAPTURE_WHICH_SKILL},
    {HELP, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED},
};

class SkCapture : public GmLate
{
public:
    void Create(const FrCreateMsg& in);
    void Arrange(const FrLayoutMsg& in);

    void Learn(const SkillLearnt& in)
    {
        if (!FrSendMessage(Child(LIST), GmSkListCountMsg{in.skill}).copies)
            return;
        FrSendMessage(Child(LIST), GmSkListRemoveMsg{{in.skill}});
        FrSendMessage(Child(LIST), GmSkListAddMsg{{in.skill, GM_SK_ENTRY_KNOWN}});
        Later();
    }
    void Refresh() override;

    void Capture()
    {
        if (const SkillId skill = FrSendMessage(Child(LIST), GmSkListGetChosenMsg{}).skill; skill != SkillId{})
        {
            CharCliSkillCaptureChoose(skill);
            m_isAnswered = true;
        }
        FrDestroy(Frame());
    }
    void Decline() { FrDestroy(Frame()); }
    void Expire()     // nobody waits for an answer any more
    {
        m_isAnswered = true;
        FrDestroy(Frame());
    }
    void End()
    {
        if (!std::exchange(m_isAnswered, true))
            CharCliSkillCaptureCancel();
    }

private:
    bool m_isAnswered = false;
};

void SkCapture::Create(const FrCreateMsg& in)
{
    const auto& offer = in.Get<SkillCaptureOffered>();
    const AgentId own = CharCliPlayerGetAgent();
    FrCreateChildren(Frame(), CHILDREN);
    FrSetFont(Child(TITLE), TXT_HEADER_2);
    constexpr size_t MOST_NAMED = 8;     // of those who had the skills: all stand below each other
    for (const uint32_t agent : offer.listB.first(std::min(offer.listB.size(), MOST_NAMED)))
        CtlFrameListAddItem(Child(AGENTS), {.id = agent,
                                            .proc = &CtlTextProc,
                                            .style = CTL_TEXT_SINGLE_LINE,
                                            .parameter = CharCliAgentGetName(AgentId{agent})});

    const FrameId list = Child(LIST);
    const auto primary = Str1(GmSkGetProfessionName(CharCliAgentGetPrimary(own)));
    const ProfessionId second = CharCliAgentGetSecondary(own);
    FrSendMessage(list, GmAgentMsg{own});
    FrSendMessage(list, GmSkListKindMsg{GmSkListKind::CAPTURE});
    FrSendMessage(list, GmSkListCaptionMsg{
                            second != PROFESSION_NONE && second < PROFESSION_UNKNOWN
                                ? CodedText{TEXT_SKILLS_OF_PROFESSIONS, primary, Str2(GmSkGetProfessionName(second))}
                                : CodedText{TEXT_SKILLS_OF_PROFESSION, primary}});
    FrShow(Child(TITLE), !offer.listA.empty());
    SkillId firstNew{};
    bool isAnyKnown = false;
    for (const uint32_t number : offer.listA)
    {
        const SkillId skill{number};
        const bool isKnown = CharCliKnownSkillGetCount(skill) != 0;
        isAnyKnown |= isKnown;
        if (!isKnown && firstNew == SkillId{})
            firstNew = skill;
        FrSendMessage(list, GmSkListAddMsg{{skill, isKnown ? GM_SK_ENTRY_KNOWN : 0u}});
    }
    if (isAnyKnown && firstNew != SkillId{})     // else the list would begin with one that can't be captured
        FrSendMessage(list, GmSkListChooseMsg{{firstNew}});
    CtlTextMlSetText(Child(HELP), offer.listA.empty()     ? TEXT_NO_SKILL_TO_CAPTURE
                                  : firstNew != SkillId{} ? TEXT_LEARN_WHICH_SKILL
                                                          : TEXT_ALL_SKILLS_KNOWN);
    Refresh();
}

void SkCapture::Arrange(const FrLayoutMsg& in)
{
    constexpr MarginsConstraints BUTTON = {MARGINS_WIDTH, 132};
    constexpr uint32_t CORNER = MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH,
                       ACROSS = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr float INDENT = 20;
    const float gap = FrGetFontHeight(Frame()) / 2;
    FrRoom all = in;
    Margins buttons(all), room(all);
    const Rect decline = buttons.Place(Child(DECLINE), CORNER, BUTTON);
    buttons.Inset(MARGINS_RIGHT, gap);
    buttons.Place(Child(CAPTURE), CORNER, BUTTON);
    room.Inset(MARGINS_BOTTOM, decline.y1 - decline.y0 + gap);
    if (FrIsShown(Child(TITLE)))
        room.Place(Child(TITLE), ACROSS);
    room.Place(Child(HELP), ACROSS);
    room.Inset(MARGINS_TOP, gap);
    room.Inset(MARGINS_LEFT, INDENT);
    room.Place(Child(AGENTS), ACROSS);
    room.Inset(MARGINS_LEFT, -INDENT);
    room.Inset(MARGINS_TOP, gap);
    room.Place(Child(LIST), MARGINS_FILL);
}

// A chapter that the account lacks is named in the button's tip.
void SkCapture::Refresh()
{
    const GmSkListGetChosenMsg chosen = FrSendMessage(Child(LIST), GmSkListGetChosenMsg{});
    const bool isNew = chosen.skill != SkillId{} && !(chosen.flags & GM_SK_ENTRY_DIMMED);
    const ConstSkill& skill = ConstSkillGet(chosen.skill);
    const bool hasChapter = MsCliGetStoryChapters() >> skill.campaign & 1;
    FrEnable(Child(CAPTURE), isNew && hasChapter);
    if (isNew && !hasChapter)
        UiTipSetText(Child(CAPTURE), {TEXT_SKILL_NEEDS, Str1(skill.name), Str2(ConstChapterGetName(skill.campaign))});
    else
        FrTipClear(Child(CAPTURE));
}

constexpr FrRow<SkCapture> ROWS[] = {
    FrOn<FrCreateMsg, &SkCapture::Create>,
    FrOn<FrDestroyMsg, &SkCapture::End>,
    FrOn<FrLayoutMsg, &SkCapture::Arrange>,
    FrFrom<CAPTURE, CtlClicked, &SkCapture::Capture>,
    FrFrom<DECLINE, CtlClicked, &SkCapture::Decline>,
    FrFrom<LIST, GmSkListChosen, &SkCapture::Refresh>,
    FrHear<SkillLearnt, &SkCapture::Learn>,
    FrHear<SkillCaptureEnded, &SkCapture::Expire>,
};
}

constinit const FrClass GmSkCaptureProc = {.rows = ROWS};
