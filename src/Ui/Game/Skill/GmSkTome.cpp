#include "Ui/Game/Skill/GmSkTome.h"

#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AccountEvents.h"
#include "Events/ItemEvents.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkList.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    LEARN,
    CANCEL,
    LIST,
    HELP
};
constexpr FrChild CHILDREN[] = {
    {LEARN, nullptr, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_LEARN},
    {CANCEL, nullptr, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_CANCEL},
    {LIST, nullptr, &GmCtlSkListProc},
    {HELP, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED, TEXT_LEARN_HELP},
};

class SkTome : public GmPlain
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& tome = in.Get<SkillTomeShown>();
        m_item = tome.item;
        m_profession = tome.profession < PROFESSION_UNKNOWN ? tome.profession : PROFESSION_NONE;
        m_isElite = tome.isElite;
        FrCreateChildren(Frame(), CHILDREN);
        const FrameId list = Child(LIST);
        FrSendMessage(list, GmAgentMsg{CharCliPlayerGetAgent()});
        FrSendMessage(list, GmSkListKindMsg{GmSkListKind::TOME});
        const auto profession = Str1(GmSkGetProfessionName(m_profession));
        FrSendMessage(list, GmSkListCaptionMsg{m_isElite ? CodedText{TEXT_ELITE_SKILLS_OF_PROFESSION, profession}
                                                         : CodedText{TEXT_SKILLS_OF_PROFESSION_2, profession}});
        Update();
    }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr MarginsConstraints BUTTON = {MARGINS_WIDTH, 100};
        constexpr uint32_t CORNER = MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH;
        FrRoom all = in;
        Margins buttons(all), room(all);
        const float gap = FrGetFontHeight(Frame()) / 2;
        const Rect cancel = buttons.Place(Child(CANCEL), CORNER, BUTTON);
        buttons.Inset(MARGINS_RIGHT, gap);
        buttons.Place(Child(LEARN), CORNER, BUTTON);
        room.Inset(MARGINS_BOTTOM, cancel.y1 - cancel.y0 + gap);
        room.Place(Child(HELP), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, gap);
        room.Place(Child(LIST), MARGINS_FILL);
    }

    // --- What can be learnt ---
    void Fill();
    void Update()
    {
        const GmSkListGetChosenMsg chosen = FrSendMessage(Child(LIST), GmSkListGetChosenMsg{});
        FrEnable(Child(LEARN), chosen.skill != SkillId{} && !(chosen.flags & GM_SK_ENTRY_DIMMED));
    }
    void ChangeProfessions(const ProfessionsChanged& in)
    {
        if (in.agent == CharCliPlayerGetAgent() && in.primary != m_profession && in.secondary != m_profession)
            Close();
    }
    void Leave(const ItemLeft& in)
    {
        if (in.item != m_item)
            return;
        m_hasLeft = true;
        Later();
    }
    void Refresh() override
    {
        if (m_hasLeft && !ItCliItemIsPlaced(m_item))     // else it was only moved
            Close();
        else
            Fill();
    }

    // --- The player ---
    void Learn()
    {
        const SkillId skill = FrSendMessage(Child(LIST), GmSkListGetChosenMsg{}).skill;
        if (skill != SkillId{})
            ItCliRequestTomeUse(m_item, skill);
        Close();
    }
    void Close() { FrDestroy(Frame()); }

private:
    ItemId m_item{};
    ProfessionId m_profession{};
    bool m_isElite = false, m_hasLeft = false;
};

// What the account has unlocked, of the tome's profession and kind. Known skills are there, too.
void SkTome::Fill()
{
    const SkillId chosen = FrSendMessage(Child(LIST), GmSkListGetChosenMsg{}).skill;
    FrSendMessage(Child(LIST), GmSkListClearMsg{});
    const BitSet& unlocked = AcctCliGetSkillUnlocks();
    for (uint32_t number = 1; number < SKILL_COUNT; ++number)
    {
        const ConstSkill& skill = ConstSkillGet(SkillId{number});
        if (!unlocked.Test(number) || skill.profession != m_profession ||
            ((skill.flags & SKILL_ELITE) != 0) != m_isElite || !(MsCliGetStoryChapters() >> skill.campaign & 1))
            continue;
        const bool isKnown = CharCliKnownSkillGetCount(skill.id) != 0;
        FrSendMessage(Child(LIST), GmSkListAddMsg{{skill.id, isKnown ? GM_SK_ENTRY_KNOWN : 0u}});
    }
    FrSendMessage(Child(LIST), GmSkListChooseMsg{{chosen}});
}

constexpr FrRow<SkTome> ROWS[] = {
    FrOn<FrCreateMsg, &SkTome::Create>,
    FrOn<FrLayoutMsg, &SkTome::Arrange>,
    FrFrom<LEARN, CtlClicked, &SkTome::Learn>,
    FrFrom<CANCEL, CtlClicked, &SkTome::Close>,
    FrFrom<LIST, GmSkListChosen, &SkTome::Update>,
    // what can be learnt
    FrHear<SkillLearnt, &SkTome::Later>,
    FrHear<SkillForgotten, &SkTome::Later>,
    FrHear<KnownSkillsReplaced, &SkTome::Later>,
    FrHear<SkillUnlocked, &SkTome::Later>,
    FrHear<UnlockedSkillsReplaced, &SkTome::Later>,
    // the tome is of no use any more
    FrHear<ProfessionsChanged, &SkTome::ChangeProfessions>,
    FrHear<ItemLeft, &SkTome::Leave>,
};
}

constinit const FrClass GmSkTomeProc = {.rows = ROWS};
