#include "Ui/Game/Skill/GmDeckSkills.h"

#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AccountEvents.h"
#include "Events/PrefEvents.h"
#include "Events/WindowEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstSealedDeck.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTitle.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmCtlSkList.h"
#include "Ui/Game/Shared/Skill/GmSkBar.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlTextShy.h"

#include <algorithm>

namespace
{
// --- Switches between list and words ---

constexpr float TAB_END = 5;     // reaches below its frame

class DeckTab : public CtlInstance
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({}); }
    void Measure(FrMeasureMsg& in) { in.needed = {64, 12}; }
    FrFlow Paint(FrPaintMsg& in)
    {
        if (in.part != 0)
            return FrFlow::GO_ON;
        const uint32_t cell = (CtlBtnIsChecked(Frame()) ? 2 : 0) + (FrIsHovered(Frame()) ? 1 : 0);
        Rect rect = in.rect;
        rect.y0 -= TAB_END;
        in.model = UiArtAdd(Frame(), ART_SKILL_TABS, rect, in.layer, cell);
        return FrFlow::STOP;
    }
};
constexpr FrRow<DeckTab> TAB_ROWS[] = {
    FrOn<FrMarginsMsg, &DeckTab::GetMargins>,
    FrAfter<FrMeasureMsg, &DeckTab::Measure>,
    FrOn<FrPaintMsg, &DeckTab::Paint>,
};
constinit const FrClass TAB_PROC = {
    .rows = TAB_ROWS, .base = &UiCtlBtnProc, .style = CTL_BTN_CHECK | CTL_BTN_ON_PRESS | CTL_BTN_ART};

// --- The skills of the bar in words ---

class DeckDetail : public GmFollower
{
public:
    void Create()
    {
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        {
            FrIgnoreMouse(FrCreate(Frame(), {.id = slot, .proc = &GmCtlSkImageProc}));
            FrCreate(Frame(), {.id = TEXTS + slot, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
        }
        Refresh();
    }
    void Refresh() override
    {
        const TextId empty = MsCliHasFixedSkills() ? TextId(TEXT_SLOT_IS_EMPTY_2) : TextId(TEXT_SLOT_IS_EMPTY);
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        {
            const SkillId skill = Agent() == AgentId{} ? SkillId{} : CharCliSkillBarGetSlot(Agent(), slot).skill;
            FrSendMessage(Child(slot), GmSkImageAgentMsg{Agent()});
            FrSendMessage(Child(slot), GmSkImageSkillMsg{skill});
            const CodedText text =
                skill == SkillId{}
                    ? CodedText(empty)
                    : CodedText{TEXT_SLOT_WITH_SKILL, Str1({TEXT_COLOR_LABEL, Str1(ConstSkillGet(skill).name)}),
                                Str2(GmSkDescribeFor(skill, Agent()))};
            CtlTextMlSetText(Child(TEXTS + slot), {TEXT_COLOR_DETAIL, Str1(text)});
        }
    }
    void Arrange(FrRoom& in)
    {
        const float line = FrGetFontHeight(Frame()), side = 3 * line + 4, left = side + line / 4;
        float top = in.height;
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        {
            const float width = std::max(in.width - left, 0.0f);
            const float height = std::max(FrMeasure(Child(TEXTS + slot), {width, 0}).height, side);
            if (!in.isMeasured)
            {
                FrSetPlacement(Child(slot), {0, top - side, side, top});
                FrSetPlacement(Child(TEXTS + slot), {left, top - height, left + width, top});
            }
            top -= height + line;
        }
        in.needed = {in.width, in.height - top};
    }
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_CONCISE_SKILL_TEXT)
            Refresh();
    }
    void Leave() { PrSetFlag(PR_FLAG_DECK_LIST_MODE, true); }     // by a link
    void Hear(const FrNotifyMsg& in)
    {
        if (in.As<CtlLinkClicked>())
            Leave();
    }

private:
    static constexpr uint32_t TEXTS = SKILL_BAR_SLOTS;
};
constexpr FrRow<DeckDetail> DETAIL_ROWS[] = {
    FrOn<FrCreateMsg, &DeckDetail::Create>,
    FrOn<FrLayoutMsg, &DeckDetail::Arrange>,
    FrOn<FrMeasureMsg, &DeckDetail::Arrange>,
    FrOn<FrNotifyMsg, &DeckDetail::Hear>,
    // what the texts depend on
    GmAbout<AttributeChanged, &DeckDetail::Later>,
    GmAbout<SkillBarChanged, &DeckDetail::Later>,
    FrHear<TitleChanged, &DeckDetail::Later>,
    FrHear<FlagChanged, &DeckDetail::ChangeFlag>,
};
constinit const FrClass DETAIL_PROC = {.rows = DETAIL_ROWS};

// --- Both ---

enum : uint32_t
{
    TAB,
    DETAIL,
    BAR,
    LIST,
    EMPTY,
    LOCKED
};

// On some maps each skill has a form of its own, and is listed as that.
SkillId FindForm(SkillId id)
{
    const ConstSkill& skill = ConstSkillGet(id);
    const bool isMatch = MsCliGetMapFlags() & MISSION_HAS_MATCHES || MsCliGetMapKind() == MISSION_GUILD_HALL;
    return isMatch && skill.related != SKILL_NONE && !(skill.flags & SKILL_FOR_MATCHES) ? skill.related : id;
}

struct SealedPool
{
    uint32_t seed = 0, size = 0;
    bool showsAll = false;
};

class DeckSkills : public GmFollower
{
public:
    void Create();
    void Refresh() override;
    void Arrange(const FrLayoutMsg& in);

    // --- What there is to choose from ---
    void Fill();
    template <typename Event>
    void FillOwn(const Event&)
    {
        if (IsOwn())
            Later();
    }
    template <typename Event>
    void FillHero(const Event&)
    {
        if (CharCliHeroFindByAgent(Agent()))
            Later();
    }
    void ChangeBar()
    {
        if (MsCliHasFixedSkills())
            Later();
    }
    void SetSeed(const SealedDeckSet& in)
    {
        m_pool = {in.seed, SEALED_DECK_FULL_SIZE};
        Later();
    }
    void SetPool(const SealedDeckChosen& in)
    {
        m_pool = {in.seed, in.count, in.value != 0};
        Later();
    }

    // --- How it is shown ---
    void SwitchMode() { PrSetFlag(PR_FLAG_DECK_LIST_MODE, !PrGetFlag(PR_FLAG_DECK_LIST_MODE)); }
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_DECK_LIST_MODE)
            ShowMode();
    }
    void KeepChoice(const GmSkListChosen& in)
    {
        if (uint32_t* kept = FindKept(); kept && in.skill != SkillId{})
            *kept = IdNumber(in.skill);
    }

    // --- Skills are dragged onto the bar ---
    void TellSize(GmSkDragSizeNote& in) const { in.size = FrSendMessage(Child(BAR), GmSkBarCellMsg{}).size; }
    void TellDrag(GmSkDragNote& in) const { in.isAllowed = MsCliGetInstanceKind() == InstanceKind::TOWN; }

private:
    bool IsOwn() const { return Agent() != AgentId{} && Agent() == CharCliPlayerGetAgent(); }
    void Add(SkillId skill, uint32_t copies = 1)
    {
        for (uint32_t copy = 0; copy < copies; ++copy)
            FrSendMessage(Child(LIST), GmSkListAddMsg{{FindForm(skill)}});
    }
    void AddSealed();
    void AddKnown();
    void AddUnlocked();
    uint32_t* FindKept() const;     // the skill that was chosen last for the agent
    void ShowMode();
    FrameId AddNotice(uint32_t child, const FrClass* proc, TextId text);

    SealedPool m_pool;
};

FrameId DeckSkills::AddNotice(uint32_t child, const FrClass* proc, TextId text)
{
    const FrameId notice = FrCreate(
        Frame(),
        {.id = child, .proc = proc, .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE | FR_STYLE_LAYS_OUT, .parameter = text});
    FrHandlerPush(notice, &UiCtlTipProc);
    FrSetDrawOrder(notice, 1);
    FrIgnoreMouse(notice);
    return notice;
}

void DeckSkills::Create()
{
    FrSetDrawOrder(FrCreate(Frame(), {.id = TAB, .proc = &TAB_PROC}), 1);
    FrCreate(
        Frame(),
        {.id = DETAIL, .proc = &UiCtlViewProc, .style = CTL_VIEW_BAR_RIGHT, .parameter = CtlViewContent{&DETAIL_PROC}});
    FrCreate(Frame(), {.id = BAR, .proc = &GmSkBarProc, .style = GM_SK_BAR_ROW | GM_SK_BAR_TIPS});
    FrCreate(Frame(), {.id = LIST, .proc = &GmCtlSkListProc, .style = GM_SK_LIST_COMPACT});
    FrSendMessage(Child(LIST), GmSkListKindMsg{GmSkListKind::DECK_BUILDER});
    if (ConstSealedDeckIsSealedMap(MsCliGetMapId()))
        m_pool = {PrGetNumber(PR_NUMBER_SEALED_SEED), PrGetNumber(PR_NUMBER_SEALED_COUNT)};
    if (m_pool.seed)
        CommCliShowText(CHAT_GAME, TEXT_NEW_SEALED_DECK);
    if (MsCliGetInstanceKind() != InstanceKind::TOWN)
    {
        const TextId reason = MsCliHasFixedSkills() ? TextId(TEXT_SKILLS_NOT_HERE) : TextId(TEXT_SKILLS_ONLY_IN_TOWNS);
        FrSendMessage(AddNotice(LOCKED, &UiCtlTextShyProc, reason), UiCtlTextShyWatchMsg{BAR});
    }
    ShowMode();
}

void DeckSkills::Refresh()
{
    FrSendMessage(CtlViewGetContent(Child(DETAIL)), GmAgentMsg{Agent()});
    FrSendMessage(Child(BAR), GmAgentMsg{Agent()});
    FrSendMessage(Child(LIST), GmAgentMsg{Agent()});
    FrSendMessage(Child(LIST),
                  GmSkListCaptionMsg{{TEXT_SKILLS_OF, Str1(Agent() == AgentId{} ? CodedText(TEXT_UNNAMED)
                                                                                : CharCliAgentGetName(Agent()))}});
    Fill();
}

uint32_t* DeckSkills::FindKept() const
{
    auto& kept = GmContextGet().deckBuilder;
    if (IsOwn())
        return &kept[0];
    const std::span<const HeroActive> heroes = CharCliHeroEnumActive();
    const auto hero = std::ranges::find(heroes, Agent(), &HeroActive::agent);
    const size_t number = static_cast<size_t>(hero - heroes.begin()) + 1;
    return hero != heroes.end() && number < kept.size() ? &kept[number] : nullptr;
}

// --- What there is to choose from ---

void DeckSkills::Fill()
{
    const uint32_t* kept = FindKept();
    const SkillId chosen{kept ? *kept : 0};
    FrSendMessage(Child(LIST), GmSkListClearMsg{});
    if (MsCliHasFixedSkills())
    {
        for (uint32_t slot = SKILL_BAR_SLOTS; Agent() != AgentId{} && slot-- > 0;)
            if (const SkillId skill = CharCliSkillBarGetSlot(Agent(), slot).skill; skill != SkillId{})
                FrSendMessage(Child(LIST), GmSkListAddMsg{{skill}});
    }
    else if (IsOwn())
        m_pool.seed ? AddSealed() : AddKnown();
    else if (CharCliHeroFindByAgent(Agent()))
        AddUnlocked();
    FrSendMessage(Child(LIST), GmSkListChooseMsg{{chosen}});

    const bool isEmpty = FrSendMessage(Child(LIST), GmSkListIsEmptyMsg{}).isEmpty;
    if (isEmpty && !FrIsValid(Child(EMPTY)))
        AddNotice(EMPTY, &CtlTextProc, TEXT_NO_SKILL_FITS);
    else if (!isEmpty)
        FrDestroy(Child(EMPTY));
    ShowMode();
}

void DeckSkills::AddSealed()
{
    constexpr size_t MOST_FOR_ALL = 1000;
    Array<SkillId> pool;
    ConstSealedDeckBuild(pool, m_pool.seed, m_pool.size, SEALED_DECK_ALL, false);
    const bool showsAll = m_pool.showsAll && pool.Count() <= MOST_FOR_ALL;
    const ProfessionId primary = CharCliAgentGetPrimary(Agent()), secondary = CharCliAgentGetSecondary(Agent());
    for (const SkillId id : pool)
    {
        const ConstSkill& skill = ConstSkillGet(id);
        const bool isOwnSecond = skill.profession == secondary && !(skill.flags & SKILL_ELITE);
        if (id != SkillId{} &&
            (showsAll || skill.profession == PROFESSION_NONE || skill.profession == primary || isOwnSecond))
            Add(id);
    }
}

void DeckSkills::AddKnown()
{
    for (const KnownSkill& known : CharCliKnownSkillEnum())
        Add(known.skill, known.count);
}

void DeckSkills::AddUnlocked()
{
    const BitSet& unlocked = AcctCliGetSkillUnlocks();
    const ProfessionId primary = CharCliAgentGetPrimary(Agent()), secondary = CharCliAgentGetSecondary(Agent());
    for (uint32_t number = 1; number < SKILL_COUNT; ++number)
    {
        const ConstSkill& skill = ConstSkillGet(SkillId{number});
        const bool isOfProfession =
            skill.profession == PROFESSION_NONE || skill.profession == primary || skill.profession == secondary;
        if (unlocked.Test(number) && isOfProfession && skill.title == TITLE_NONE && !(skill.flags & SKILL_THREE_ON_BAR))
            Add(skill.id);
    }
}

// --- How it is shown ---

void DeckSkills::ShowMode()
{
    const bool isList = PrGetFlag(PR_FLAG_DECK_LIST_MODE);
    CtlBtnSetChecked(Child(TAB), !isList);
    FrShow(Child(DETAIL), !isList);
    for (const uint32_t child : {BAR, EMPTY, LOCKED})
        FrShow(Child(child), isList);
    FrShow(Child(LIST), isList && !FrIsValid(Child(EMPTY)));
    FrInvalidateRect(Frame());
}

void DeckSkills::Arrange(const FrLayoutMsg& in)
{
    constexpr float GAP = 4, LARGEST_SLOT = 56;
    const FrArea tab = FrMeasure(Child(TAB));
    const float top = std::max(in.height - tab.height - TAB_END, 0.0f);
    const float slot = std::min(in.width / SKILL_BAR_SLOTS, LARGEST_SLOT),
                left = (in.width - slot * SKILL_BAR_SLOTS) / 2;
    const float rest = std::max(top - slot - GAP, 1.0f);     // without height it would take its own
    FrSetPlacement(Child(TAB), {in.width - tab.width, in.height - tab.height, in.width, in.height});
    FrSetPlacement(Child(DETAIL), {0, 0, in.width, top});
    FrSetPlacement(Child(BAR), {left, top - slot, in.width - left, top});
    FrSetPlacement(Child(LIST), {0, 0, in.width, rest});
    const auto centre = [&](uint32_t child, float y0, float y1)
    {
        const FrArea size = FrMeasure(Child(child), {in.width, 0});
        const float x = (in.width - size.width) / 2, y = (y0 + y1 - size.height) / 2;
        FrSetPlacement(Child(child), {x, y, x + size.width, y + size.height});
    };
    centre(EMPTY, 0, rest);
    centre(LOCKED, top - slot, top);
}

constexpr FrRow<DeckSkills> ROWS[] = {
    FrOn<FrCreateMsg, &DeckSkills::Create>,
    FrOn<FrLayoutMsg, &DeckSkills::Arrange>,
    // from the children
    FrFrom<TAB, CtlClicked, &DeckSkills::SwitchMode>,
    FrFrom<LIST, GmSkListChosen, &DeckSkills::KeepChoice>,
    FrFrom<LIST, GmSkDragSizeNote, &DeckSkills::TellSize>,
    FrFrom<LIST, GmSkDragNote, &DeckSkills::TellDrag>,
    // other skills can be chosen
    FrHear<SkillLearnt, &DeckSkills::FillOwn<SkillLearnt>>,
    FrHear<SkillForgotten, &DeckSkills::FillOwn<SkillForgotten>>,
    FrHear<KnownSkillsReplaced, &DeckSkills::FillOwn<KnownSkillsReplaced>>,
    FrHear<SkillUnlocked, &DeckSkills::FillHero<SkillUnlocked>>,
    FrHear<UnlockedSkillsReplaced, &DeckSkills::FillHero<UnlockedSkillsReplaced>>,
    GmAbout<ProfessionsChanged, &DeckSkills::Later>,
    GmAbout<SkillBarChanged, &DeckSkills::ChangeBar>,
    FrHear<SealedDeckSet, &DeckSkills::SetSeed>,
    FrHear<SealedDeckChosen, &DeckSkills::SetPool>,
    FrHear<FlagChanged, &DeckSkills::ChangeFlag>,
};
}

constinit const FrClass GmDeckSkillsProc = {.rows = ROWS};
