#include "Ui/Game/Party/PtSearch.h"

#include "Client/Character/ChCli.h"
#include "Client/Party/PyCli.h"
#include "Events/CharEvents.h"
#include "Events/PartyEvents.h"
#include "Text/Const/ConstHero.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Shared/Window/GmEditField.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum Page : uint32_t
{
    PLAYERS,
    HEROES,
    HENCHMEN,
    PAGE_COUNT
};
constexpr TextId PAGE_NAMES[] = {TEXT_SEARCH_PLAYERS, TEXT_HEROES, TEXT_SEARCH_HENCHMEN};
constexpr TextId EMPTY_PAGES[] = {TEXT_NOBODY_SEARCHES, TEXT_NO_HEROES, TEXT_NO_HENCHMEN};

enum : uint32_t
{
    PAGES,
    JOIN,
    TEXT,
    ANNOUNCE,
    NOBODY
};
constexpr FrChild CHILDREN[] = {
    {PAGES, u"Pages", &UiCtlPageProc},
    {JOIN, u"Join", &UiCtlBtnProc, CTL_BTN_ART, TEXT_SEARCH_ASK},
    {TEXT, u"EditText", &GmEditFieldProc, CTL_EDIT_IME},
    {ANNOUNCE, u"Announce", &UiCtlBtnProc, CTL_BTN_ART, TEXT_SEARCH_ANNOUNCE},
    {NOBODY, u"Nobody", &CtlTextProc},
};
constexpr uint32_t TEXT_SIZE = 32;

CodedText Literal(const std::u16string& text)
{
    return {TEXT_STRING, Lit1(text.c_str())};
}

CodedText HeroName(const HeroData& hero)
{
    return hero.name.empty() ? CodedText(ConstHeroGet(hero.hero).name) : Literal(hero.name);
}

CodedText ProfessionName(ProfessionId profession)
{
    return profession == PROFESSION_NONE ? TextId(TEXT_EMPTY) : GmSkGetProfessionName(profession);
}

bool IsHere(HeroId hero)
{
    return std::ranges::count(CharCliHeroEnumActive(), hero, &HeroActive::hero) != 0;
}

// A place for a mercenary is a hero without a look until somebody is made one.
bool IsEmptyPlace(const HeroData& hero)
{
    for (uint32_t slot = 0; slot < HERO_MERCENARIES; ++slot)
        if (hero.hero == ConstHeroGetMercenary(slot))
            return hero.appearance == 0;
    return false;
}

// None when the own one has stayed behind on another map.
uint32_t OwnEntry()
{
    return PyCliSearchFind(PyCliSearchGetCurrent()) ? PyCliSearchGetCurrent() : 0;
}

// What there is between the own entry and another one.
struct Relation
{
    TextId state, deed;
};
Relation GetRelation(uint32_t entry)
{
    if (entry == OwnEntry())
        return {TEXT_SEARCH_IS_OWN, TEXT_SEARCH_ASK};
    if (PyCliSearchInIncoming(entry))
        return {TEXT_SEARCH_ASKS_YOU, TEXT_ACCEPT};
    if (PyCliSearchInOutgoing(entry))
        return {TEXT_SEARCH_IS_ASKED, TEXT_TAKE_BACK};
    return {TEXT_EMPTY, TEXT_SEARCH_ASK};
}

class PtSearch : public GmPlain
{
public:
    void Create();
    void Refresh() override;
    void ShowPage();

    void ChoosePage(const CtlChanged& in)
    {
        GmContextGet().partySearchTab = static_cast<uint32_t>(in.value);
        ShowPage();
    }
    void Join();
    void Announce()
    {
        GmAwait(Child(ANNOUNCE));
        FrSetKeyFocus({});
        if (OwnEntry())
            PyCliSearchWithdraw();
        else
            PyCliSearchPublish(0, std::u16string(CtlEditGetText(Child(TEXT))).c_str(), 0);
    }

private:
    FrameId List(uint32_t page) const { return CtlPageGet(Child(PAGES), static_cast<int32_t>(page)); }
    uint32_t ShownPage() const { return static_cast<uint32_t>(CtlPageGetShown(Child(PAGES))); }
    bool CanJoin(uint32_t chosen) const
    {
        const AgentId agent{chosen};
        if (ShownPage() == HEROES)
            return !CharCliHeroIsDisabled(HeroId{chosen}) && !IsHere(HeroId{chosen});
        return PyCliIsLeader() &&
               (ShownPage() == PLAYERS ? chosen != OwnEntry() : !PyCliPartyFindHenchman({}, agent).has_value());
    }
};

void PtSearch::Create()
{
    constexpr float GAP = 0.02f;     // texts fill their columns
    constexpr float ENTRIES[] = {0.29f, GAP, 0.3f, GAP, 0.16f}, OTHERS[] = {0.48f, 0.27f};
    FrCreateChildren(Frame(), CHILDREN);
    for (uint32_t page = 0; page < PAGE_COUNT; ++page)
        CtlPageAdd(Child(PAGES), PAGE_NAMES[page],
                   {.id = page,
                    .proc = &UiCtlListProc,
                    .parameter = page == PLAYERS ? CtlListColumns{ENTRIES} : CtlListColumns{OTHERS}});
    FrFormApply(Frame(), u"PtSearch");
    FrSetDrawOrder(Child(NOBODY), 1);     // over the empty list
    FrSendMessage(Child(TEXT), CtlEditHintMsg{TEXT_SEARCH_WHAT_FOR});
    FrSendMessage(Child(TEXT), CtlEditLimitMsg{TEXT_SIZE});
    CtlPageShow(Child(PAGES), static_cast<int32_t>(GmContextGet().partySearchTab % PAGE_COUNT));
}

void PtSearch::Refresh()
{
    {
        GmRows players(List(PLAYERS)), heroes(List(HEROES)), henchmen(List(HENCHMEN));
        uint32_t cursor = 0;
        while (const PyCliSearchEntry* entry = PyCliSearchNext(cursor))
            players.Add(entry->entry, {Literal(entry->name), TEXT_EMPTY, Literal(entry->text), TEXT_EMPTY,
                                       CodedText(TEXT_PROGRESS, Num1(entry->members), Num2(entry->places)),
                                       GetRelation(entry->entry).state});
        for (const HeroData& hero : CharCliHeroPoolEnum())
            if (!IsEmptyPlace(hero))
                heroes.Add(IdNumber(hero.hero),
                           {HeroName(hero), ProfessionName(hero.profession), {TEXT_LEVEL, Num1(hero.level)}},
                           hero.flags & HERO_IS_DISABLED || IsHere(hero.hero) ? CTL_COLOR_DISABLED : 0);
        for (const AgentId agent : CharCliHenchmanEnum())
            henchmen.Add(IdNumber(agent),
                         {CharCliAgentGetName(agent),
                          ProfessionName(CharCliAgentGetPrimary(agent)),
                          {TEXT_LEVEL, Num1(CharCliCharacterGetLevel(agent))}},
                         PyCliPartyFindHenchman({}, agent) ? CTL_COLOR_DISABLED : 0);
    }
    const bool isAnnounced = OwnEntry() != 0;
    if (isAnnounced)     // whoever leads the party may have written it
        CtlEditSetText(Child(TEXT), PyCliSearchFind(OwnEntry())->text.c_str());
    CtlBtnSetText(Child(ANNOUNCE), isAnnounced ? CodedText(TEXT_SEARCH_END) : CodedText(TEXT_SEARCH_ANNOUNCE));
    FrEnable(Child(ANNOUNCE), PyCliIsLeader());
    FrEnable(Child(TEXT), PyCliIsLeader() && !isAnnounced);
    ShowPage();
}

void PtSearch::ShowPage()
{
    const std::optional<uint32_t> chosen = GmRowsGetChosen(List(ShownPage()));
    const TextId deed = ShownPage() != PLAYERS ? TextId(TEXT_ADD_TO_PARTY)
                        : chosen               ? GetRelation(*chosen).deed
                                               : TextId(TEXT_SEARCH_ASK);
    CtlBtnSetText(Child(JOIN), deed);
    CtlTextSetText(Child(NOBODY), EMPTY_PAGES[ShownPage()]);
    FrShow(Child(NOBODY), FrSendMessage(List(ShownPage()), CtlListGetCountMsg{}).count == 0);
    FrEnable(Child(JOIN), chosen && CanJoin(*chosen));
}

void PtSearch::Join()
{
    const std::optional<uint32_t> chosen = GmRowsGetChosen(List(ShownPage()));
    if (!chosen || !CanJoin(*chosen))
        return;
    GmAwait(Child(JOIN));     // or until something changes
    if (ShownPage() == HEROES)
        CharCliHeroAdd(HeroId{*chosen});
    else if (ShownPage() == HENCHMEN)
        PyCliAddHenchman(AgentId{*chosen});
    else if (PyCliSearchInOutgoing(*chosen) && !PyCliSearchInIncoming(*chosen))
        PyCliSearchTakeBack(*chosen);
    else
        PyCliSearchAsk(*chosen);
}

template <typename Event>
constexpr FrRow<PtSearch> CHANGES = FrHear<Event, &PtSearch::Later>;

constexpr FrRow<PtSearch> ROWS[] = {
    FrOn<FrCreateMsg, &PtSearch::Create>,
    // the player
    FrFrom<PAGES, CtlChanged, &PtSearch::ChoosePage>,
    FrFrom<PAGES, CtlListSelected, &PtSearch::ShowPage>,
    FrFrom<PAGES, CtlListDoubleClicked, &PtSearch::Join>,
    FrFrom<JOIN, CtlClicked, &PtSearch::Join>,
    FrFrom<ANNOUNCE, CtlClicked, &PtSearch::Announce>,
    FrFrom<TEXT, CtlEditEntered, &PtSearch::Announce>,
    // what changes
    CHANGES<SearchEntryAdded>,
    CHANGES<SearchEntryChanged>,
    CHANGES<SearchEntryRemoved>,
    CHANGES<SearchOwnEntrySet>,
    CHANGES<SearchAskedBy>,
    CHANGES<SearchAskedOf>,
    CHANGES<SearchAskingEnded>,
    CHANGES<HeroAdded>,
    CHANGES<HeroDisabled>,
    CHANGES<HeroEnabled>,
    CHANGES<HeroActivated>,
    CHANGES<HeroDeactivated>,
    CHANGES<HenchmanListed>,
    CHANGES<HenchmanUnlisted>,
    CHANGES<PartyHenchmanAdded>,
    CHANGES<PartyHenchmanRemoved>,
    CHANGES<PartyHenchmenRemoved>,
    CHANGES<PartyLeaderChanged>,
    CHANGES<OwnPartySet>,
    CHANGES<PartyAnswered>,
};
}

constinit const FrClass PtSearchProc = {.rows = ROWS};
