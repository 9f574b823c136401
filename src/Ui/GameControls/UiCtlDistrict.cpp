#include "Ui/GameControls/UiCtlDistrict.h"

#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/ControlEvents.h"
#include "Events/PartyEvents.h"
#include "Events/ShellEvents.h"
#include "Net/Client/GcApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/LangApi.h"
#include "Text/Rules/GmRegion.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiServices.h"

#include <algorithm>
#include <vector>

namespace
{
// --- Regions, as players know them ---

struct Region
{
    int32_t region;
    TextId name;
    uint32_t group;        // those of one group are told apart by their language
    uint32_t language;     // the only one there, or ANY_LANGUAGE
};
constexpr uint32_t ANY_LANGUAGE = ~0u;
enum : uint32_t
{
    AMERICA,
    EUROPE,
    ASIA,
    ASIA_6,
    ASIA_5,
    INTERNATIONAL
};
constexpr Region REGIONS[] = {
    {0, TEXT_AMERICA, AMERICA, ANY_LANGUAGE},
    {2, TEXT_EUROPE, EUROPE, ANY_LANGUAGE},
    {1, TEXT_ASIA, ASIA, LANGUAGE_KOREAN},
    {3, TEXT_ASIA, ASIA, LANGUAGE_CHINESE_TRADITIONAL},
    {4, TEXT_ASIA, ASIA, LANGUAGE_JAPANESE},
    {6, TEXT_ASIA, ASIA_6, LANGUAGE_CHINESE_SIMPLIFIED},
    {5, TEXT_ASIA, ASIA_5, LANGUAGE_CHINESE_SIMPLIFIED},
    {REGION_INTERNATIONAL, TEXT_INTERNATIONAL, INTERNATIONAL, ANY_LANGUAGE},
};

const Region& GetRegion(int32_t region)
{
    const Region* found = std::ranges::find(REGIONS, region, &Region::region);
    return found == std::end(REGIONS) ? REGIONS[0] : *found;
}
uint32_t GetSpoken(const Region& region, uint32_t language)
{
    return region.language == ANY_LANGUAGE ? language : region.language;
}

bool IsOpenToAccount(int32_t region)
{
    return GmRegionMatches(static_cast<int32_t>(GcGetAccountRegion()), region);
}

// --- How many districts there are ---

bool AreCountsKnown(const UiDistrict& place)
{
    return !g_uiServices.areDistrictCountsKnown || g_uiServices.areDistrictCountsKnown(place.map, place.region);
}
uint32_t GetCount(const UiDistrict& place)
{
    constexpr uint32_t MOST = 4095;     // the number comes from a server
    const uint32_t count = g_uiServices.getDistrictCount && AreCountsKnown(place)
                               ? g_uiServices.getDistrictCount(place.map, place.region, place.language)
                               : 1;
    return std::min(count, MOST);
}
void AskCounts(const UiDistrict& place)
{
    if (g_uiServices.askDistrictCounts)
        g_uiServices.askDistrictCounts(place.map, place.region);
}
bool IsAbout(const DistrictCounts& counts, const UiDistrict& place)
{
    return counts.map == place.map && static_cast<int32_t>(counts.region) == place.region;
}

bool IsSame(const UiDistrict& a, const UiDistrict& b)
{
    return a.map == b.map && a.region == b.region && a.language == b.language && a.number == b.number;
}

// --- The list of the likeliest ones ---

enum : uint32_t
{
    LIST,
    DIALOG,
    QUESTION
};

class Selector : public CtlInstance
{
public:
    void Create()
    {
        constexpr float MOST_HEIGHT = 225;
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.id = LIST, .proc = &UiCtlDropListProc, .style = FR_STYLE_ARRANGED});
        FrSendMessage(Child(LIST), CtlDropListHeightMsg{MOST_HEIGHT});
        CheckEnabled();
    }
    void CheckEnabled() { FrEnable(Child(LIST), FrIsEnabled(Frame()) && !m_waits); }

    void Set(const UiCtlDistrictMsg& in)
    {
        if (IsSame(in, m_current))
            return;
        m_current = in;
        m_picksWhenClosed = false;
        FrSendMessage(Child(LIST), CtlDropListCloseMsg{});
        Fill();
        if (FrIsEnabled(Child(LIST)))
            Choose(m_current);
    }

    // --- The player ---
    void Pick();
    void Close()
    {
        if (std::exchange(m_picksWhenClosed, false))
            Pick();
    }
    void Open()
    {
        if (AreCountsKnown(m_current))
            return;
        FrSendMessage(Child(LIST), CtlDropListCloseMsg{});
        Wait(FOR_COUNTS, true);
        AskCounts(m_current);
    }
    void TakeCounts(const DistrictCounts& in)
    {
        if (!IsAbout(in, m_current))
            return;
        const bool wasAsked = m_waits & FOR_COUNTS;
        Wait(FOR_COUNTS, false);
        Fill();
        if (wasAsked)
            FrSendMessage(Child(LIST), CtlDropListOpenMsg{});
    }

    // --- The dialog, and the question before a travel ---
    void Accept(const UiCtlDistrictAccepted& in)
    {
        Wait(FOR_DIALOG, false);
        Choose(in);     // the list still shows the entry that opened the dialog, where the player changed nothing there
        if (!Travels())
            Tell(in);
        else if (PyCliTravelLeavesParty())
            Ask(in);
        else
            Travel(in);
    }
    void Cancel()
    {
        Wait(FOR_DIALOG, false);
        Choose(m_current);
    }
    void Try(const UiCtlDistrictChanged& in) { Choose(in); }
    void Answer(const DlgMsgAnswered& in)
    {
        Wait(FOR_ANSWER, false);
        if (in.button == DlgMsgButton::YES)
            Travel(m_wanted);
        else
            Choose(m_current);
    }

    // --- The server has refused, or somebody has thought better of it ---
    void EndTravel()
    {
        Wait(FOR_TRAVEL, false);
        Choose(m_current);
    }
    void ChangeParty(const PartyModeChanged& in)
    {
        if (!in.isActive)
            EndTravel();
    }

    void Arrange(FrRoom& in)
    {
        Margins room(in);
        const bool isHigh = FrTestStyle(Frame(), UI_CTL_DISTRICT_HIGH);
        room.Place(Child(LIST), MARGINS_FILL_WIDTH | (isHigh ? MARGINS_FILL_HEIGHT : MARGINS_CENTRE));
    }

private:
    enum Waits : uint32_t
    {
        FOR_COUNTS = 1,
        FOR_TRAVEL = 2,
        FOR_DIALOG = 4,
        FOR_ANSWER = 8
    };
    enum class Kind
    {
        ANY,     // district of that language
        NUMBER,
        MORE     // in the dialog
    };
    struct Entry
    {
        Kind kind;
        int32_t region = 0;
        uint32_t language = 0, number = 0;

        bool operator==(const Entry&) const = default;
    };

    bool Travels() const { return FrTestStyle(Frame(), UI_CTL_DISTRICT_TRAVELS); }
    void Wait(Waits reason, bool isOn)
    {
        m_waits = isOn ? m_waits | reason : m_waits & ~uint32_t{reason};
        CheckEnabled();
    }

    static Entry EntryOf(const UiDistrict& place)
    {
        return {place.number ? Kind::NUMBER : Kind::ANY, place.region, place.language, place.number};
    }
    void Fill();
    void Add(const Entry& entry);
    bool HasAlternatives() const;
    bool Select(const Entry& entry) const
    {
        const auto found = std::ranges::find(m_entries, entry);
        if (found == m_entries.end())
            return false;
        CtlDropListChoose(Child(LIST), static_cast<int32_t>(found - m_entries.begin()));
        return true;
    }
    void Choose(const UiDistrict& place);

    void OpenDialog();
    void Ask(const UiDistrict& place);
    void Travel(const UiDistrict& place)
    {
        Wait(FOR_TRAVEL, true);
        GamePost(TravelWanted{place.map, static_cast<uint32_t>(place.region), place.language, place.number});
    }
    void Tell(UiDistrict place) const
    {
        if (AreCountsKnown(place) && GetCount(place) == 0)
            place.number = 0;
        FrNotifyParent(Frame(), UiCtlDistrictChosen{place});
    }

    UiDistrict m_current, m_wanted;     // the last one that the player asked for
    std::vector<Entry> m_entries;       // as the list has them
    uint32_t m_waits = 0;
    bool m_picksWhenClosed = false;     // the list
};

// --- Its entries ---

void Selector::Add(const Entry& entry)
{
    m_entries.push_back(entry);
    if (entry.kind == Kind::MORE)
        return CtlDropListAddItem(Child(LIST), TEXT_MORE_DISTRICTS);
    const Region& region = GetRegion(entry.region);
    const auto add = [&](CodedText place)
    {
        if (entry.kind == Kind::NUMBER)
            CtlDropListAddItem(
                Child(LIST), {TEXT_REGION_AND_DISTRICT, Str1(place), Str2({TEXT_DISTRICT_NUMBER, Num1(entry.number)})});
        else
            CtlDropListAddItem(Child(LIST), {TEXT_REGION_AND_DISTRICT, Str1(place), Str2(TEXT_ANY)});
    };
    if (region.region == REGION_INTERNATIONAL)
        add(region.name);
    else
        add({TEXT_DISTRICT_IN_LANGUAGE, Str1(region.name), Str2(LangGetNameText(GetSpoken(region, entry.language)))});
}

void Selector::Fill()
{
    const auto chosen = static_cast<size_t>(CtlDropListGetChosen(Child(LIST)));
    const Entry before = chosen < m_entries.size() ? m_entries[chosen] : EntryOf(m_current);
    m_entries.clear();
    FrSendMessage(Child(LIST), CtlDropListClearMsg{});

    const auto& [map, region, language, number] = m_current;
    Add({Kind::ANY, region, language});
    const uint32_t count = std::max(GetCount(m_current), 1u);
    for (uint32_t i = 1; i <= count; ++i)
        Add({Kind::NUMBER, region, language, i});
    if (number > count)
        Add({Kind::NUMBER, region, language, number});
    if (const Entry wanted = EntryOf(m_wanted);
        m_wanted.map != MISSION_NONE && std::ranges::find(m_entries, wanted) == m_entries.end())
        Add(wanted);
    for (const uint32_t other : GmRegionGetLanguages(region))
        if (other != language && (other == LANGUAGE_ENGLISH || other == TextGetLanguage()))
            Add({Kind::ANY, region, other});

    if (HasAlternatives())
    {
        if (region == REGION_INTERNATIONAL)
        {
            auto home = static_cast<int32_t>(PrGetNumber(PR_NUMBER_HOME_DISTRICT_REGION));
            uint32_t spoken = PrGetNumber(PR_NUMBER_HOME_DISTRICT_LANGUAGE);
            if (!IsOpenToAccount(home) || home == REGION_INTERNATIONAL || spoken != GmRegionGetLanguage(home, spoken))
            {
                home = static_cast<int32_t>(GcGetAccountRegion());
                spoken = GmRegionGetLanguage(home, TextGetLanguage());
            }
            Add({Kind::ANY, home, spoken});
        }
        else if (IsOpenToAccount(REGION_INTERNATIONAL))
            Add({Kind::ANY, REGION_INTERNATIONAL, LANGUAGE_ENGLISH});
        Add({Kind::MORE});
    }
    if (!Select(before))
        Select(EntryOf(m_current));
}

bool Selector::HasAlternatives() const
{
    if (IdNumber(m_current.map) < MISSION_COUNT && ConstMissionGet(m_current.map).kind == MISSION_MARKET &&
        IsOpenToAccount(REGION_INTERNATIONAL))
        return false;
    const auto leadsElsewhere = [&](const Region& region)
    {
        if (!IsOpenToAccount(region.region))
            return false;
        const auto isOther = [&](uint32_t language) { return language != m_current.language; };
        return region.region != m_current.region || std::ranges::any_of(GmRegionGetLanguages(region.region), isOther);
    };
    return std::ranges::any_of(REGIONS, leadsElsewhere);
}

void Selector::Choose(const UiDistrict& place)
{
    if (!IsSame(place, m_wanted))
    {
        m_wanted = place;
        Fill();
    }
    Select(EntryOf(place));
}

// --- What the player picks ---

// Keys walk through an open list, past districts that nobody means.
void Selector::Pick()
{
    m_picksWhenClosed = CtlDropListIsOpen(Child(LIST));
    if (m_picksWhenClosed)
        return;
    const auto chosen = static_cast<size_t>(CtlDropListGetChosen(Child(LIST)));
    if (chosen >= m_entries.size())
        return;
    const Entry entry = m_entries[chosen];
    if (entry.kind == Kind::MORE)
        return OpenDialog();
    const UiDistrict place = {m_current.map, entry.region, entry.language, entry.number};
    if (Travels())
        Ask(place);
    else
        Tell(place);
}

void Selector::OpenDialog()
{
    const uint32_t style = Travels() ? uint32_t{UI_CTL_DISTRICT_DIALOG_TRAVELS} : 0;
    FrDestroy(Child(DIALOG));
    const FrameId dialog =
        FrCreate(Frame(), {.id = DIALOG, .proc = &UiCtlDistrictDialogProc, .style = style | FR_STYLE_MODAL});
    FrSendMessage(dialog, UiCtlDistrictDialogMsg{m_current});
    Wait(FOR_DIALOG, true);
}

void Selector::Ask(const UiDistrict& place)
{
    const UiDistrict here = {MsCliGetMapId(), static_cast<int32_t>(GcGetDistrictRegion()), m_current.language,
                             static_cast<uint32_t>(MsCliGetDistrictNumber())};
    if (IsSame(place, here))
        return;
    m_wanted = place;
    FrDestroy(Child(QUESTION));
    const CodedText question = TEXT_CHANGE_DISTRICT_QUESTION;
    const FrameId box = FrCreate(
        Frame(), {.id = QUESTION,
                  .proc = &UiCtlDlgMsgProc,
                  .style = DLG_MSG_YES | DLG_MSG_NO | DLG_MSG_SIGN_1,
                  .parameter = PyCliTravelLeavesParty() ? TextJoin(question, TEXT_LINE_BREAK, TEXT_TRAVEL_LEAVES_PARTY)
                                                        : question});
    FrHandlerPush(box, &UiCtlDlgProc);
    DlgMsgSetLabel(box, DlgMsgButton::YES, TEXT_YES);
    DlgMsgSetLabel(box, DlgMsgButton::NO, TEXT_NO);
    Wait(FOR_ANSWER, true);
}

constexpr FrRow<Selector> ROWS[] = {
    FrOn<FrCreateMsg, &Selector::Create>,
    FrOn<FrEnableMsg, &Selector::CheckEnabled>,
    FrOn<UiCtlDistrictMsg, &Selector::Set>,
    FrFrom<LIST, CtlChanged, &Selector::Pick>,
    FrFrom<LIST, CtlDropListOpened, &Selector::Open>,
    FrFrom<LIST, CtlDropListClosed, &Selector::Close>,
    FrFrom<DIALOG, UiCtlDistrictAccepted, &Selector::Accept>,
    FrFrom<DIALOG, UiCtlDistrictCancelled, &Selector::Cancel>,
    FrFrom<DIALOG, UiCtlDistrictChanged, &Selector::Try>,
    FrFrom<QUESTION, DlgMsgAnswered, &Selector::Answer>,
    FrHear<DistrictCounts, &Selector::TakeCounts>,
    FrHear<PartyAnswered, &Selector::EndTravel>,
    FrHear<TravelCancelled, &Selector::EndTravel>,
    FrHear<PartyModeChanged, &Selector::ChangeParty>,
    FrOn<FrLayoutMsg, &Selector::Arrange>,
    FrOn<FrMeasureMsg, &Selector::Arrange>,
};

// --- The dialog ---

enum : uint32_t
{
    ACCEPT,
    CANCEL,
    NUMBERS,
    LANGUAGES,
    GROUPS
};

class Dialog : public CtlInstance
{
public:
    void Create()
    {
        constexpr float MOST_HEIGHT = 225;
        const bool travels = FrTestStyle(Frame(), UI_CTL_DISTRICT_DIALOG_TRAVELS);
        FrCreate(Frame(), {.id = ACCEPT,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_ARRANGED,
                           .parameter = travels ? CodedText(TEXT_TRAVEL) : CodedText(TEXT_ACCEPT_2)});
        FrCreate(Frame(), {.id = CANCEL,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART | CTL_BTN_CANCEL | FR_STYLE_ARRANGED,
                           .parameter = TEXT_CANCEL});
        for (const uint32_t list : {NUMBERS, LANGUAGES, GROUPS})
            FrCreate(Frame(), {.id = list, .proc = &UiCtlDropListProc, .style = FR_STYLE_ARRANGED});
        FrSendMessage(Child(NUMBERS), CtlDropListHeightMsg{MOST_HEIGHT});
    }
    void Set(const UiCtlDistrictDialogMsg& in)
    {
        m_map = in.map;
        const Region& region = GetRegion(in.region);
        FillGroups(region.group);
        FillLanguages(GetSpoken(region, in.language));
        FillNumbers(in.number);
    }

    void Accept() { End(UiCtlDistrictAccepted{Read()}); }
    void Cancel() { End(UiCtlDistrictCancelled{}); }
    void ChooseGroup()
    {
        FillLanguages(CtlDropListGetChosenValue(Child(LANGUAGES)));
        ChooseLanguage();
    }
    void ChooseLanguage()
    {
        FillNumbers(0);
        Tell();
    }
    void Tell() { FrNotifyParent(Frame(), UiCtlDistrictChanged{Read()}); }

    void OpenNumbers()
    {
        const UiDistrict place = Read();
        if (AreCountsKnown(place))
            return;
        FrSendMessage(Child(NUMBERS), CtlDropListCloseMsg{});
        m_isWaiting = true;
        CheckEnabled();
        AskCounts(place);
    }
    void TakeCounts(const DistrictCounts& in)
    {
        if (!IsAbout(in, Read()))
            return;
        const bool wasAsked = std::exchange(m_isWaiting, false);
        FillNumbers(CtlDropListGetChosenValue(Child(NUMBERS)));
        if (wasAsked)
            FrSendMessage(Child(NUMBERS), CtlDropListOpenMsg{});
    }

    void Arrange(FrRoom& in)
    {
        constexpr uint32_t BUTTON = MARGINS_RIGHT | MARGINS_BOTTOM | MARGINS_CUT_WIDTH,
                           SIDE = MARGINS_RIGHT | MARGINS_TOP | MARGINS_CUT_WIDTH;
        constexpr float GAP = 8;
        Margins below(in), room(in);
        for (const uint32_t button : {CANCEL, ACCEPT})
        {
            below.Place(Child(button), BUTTON);
            below.Inset(MARGINS_RIGHT, GAP);
        }
        room.Inset(MARGINS_BOTTOM, FrMeasure(Child(ACCEPT)).height + GAP);
        for (const uint32_t list : {NUMBERS, LANGUAGES})
        {
            if (!FrIsShown(Child(list)))
                continue;
            // A list never gets narrower while the player looks for a place.
            float& width = m_widths[list - NUMBERS];
            width = std::max(width, FrMeasure(Child(list)).width);
            room.Place(Child(list), SIDE, {MARGINS_WIDTH, width, 0});
            room.Inset(MARGINS_RIGHT, GAP);
        }
        float& width = m_widths[GROUPS - NUMBERS];
        width = std::max(width, FrMeasure(Child(GROUPS)).width);
        room.Place(Child(GROUPS), MARGINS_TOP | MARGINS_FILL_WIDTH, {MARGINS_LEAST_WIDTH, width, 0});
    }

private:
    template <typename Note>
    void End(const Note& note)
    {
        FrNotifyParent(Frame(), note);
        FrDestroy(Frame());
    }

    void FillGroups(uint32_t chosen) const
    {
        FrSendMessage(Child(GROUPS), CtlDropListClearMsg{});
        uint32_t last = ~0u;
        for (const Region& region : REGIONS)
            if (region.group != last && IsOpenToAccount(region.region))
                CtlDropListAddItem(Child(GROUPS), region.name, last = region.group);
        SelectOrFirst(GROUPS, chosen);
    }
    void FillLanguages(uint32_t chosen) const;
    void FillNumbers(uint32_t chosen) const;
    // There is none once the account is from another region.
    void SelectOrFirst(uint32_t list, uint32_t value) const
    {
        if (!CtlDropListChooseValue(Child(list), value) && CtlDropListGetCount(Child(list)) > 0)
            CtlDropListChoose(Child(list), 0);
        CheckEnabled();
    }
    void CheckEnabled() const
    {
        for (const uint32_t list : {NUMBERS, LANGUAGES, GROUPS})
            FrEnable(Child(list), !m_isWaiting && CtlDropListGetCount(Child(list)) > 1);
    }
    UiDistrict Read() const;

    MapId m_map = MISSION_NONE;
    bool m_isWaiting = false;
    float m_widths[3]{};
};

void Dialog::FillLanguages(uint32_t chosen) const
{
    const FrameId list = Child(LANGUAGES);
    const uint32_t group = CtlDropListGetChosenValue(Child(GROUPS));
    FrSendMessage(list, CtlDropListClearMsg{});
    FrShow(list, group != INTERNATIONAL);
    uint32_t offered = 0;     // a bit for each
    for (const Region& region : REGIONS)
        if (region.group == group && IsOpenToAccount(region.region))
            for (const uint32_t language : GmRegionGetLanguages(region.region))
                offered |= 1u << GetSpoken(region, language);
    for (uint32_t language = 0; language <= LANGUAGE_RUSSIAN; ++language)
        if (offered >> language & 1)
            CtlDropListAddItem(list, LangGetNameText(language), language);
    SelectOrFirst(LANGUAGES, chosen);
}

void Dialog::FillNumbers(uint32_t chosen) const
{
    const FrameId list = Child(NUMBERS);
    FrSendMessage(list, CtlDropListClearMsg{});
    CtlDropListAddItem(list, TEXT_ANY);
    const uint32_t count = GetCount(Read());
    for (uint32_t i = 1; i <= count; ++i)
        CtlDropListAddItem(list, {TEXT_DISTRICT_NUMBER, Num1(i)}, i);
    if (chosen > count)
        CtlDropListAddItem(list, {TEXT_DISTRICT_NUMBER, Num1(chosen)}, chosen);
    SelectOrFirst(NUMBERS, chosen);
}

UiDistrict Dialog::Read() const
{
    const uint32_t group = CtlDropListGetChosenValue(Child(GROUPS)),
                   language = CtlDropListGetChosenValue(Child(LANGUAGES));
    const auto fits = [=](const Region& region)
    { return region.group == group && (region.language == ANY_LANGUAGE || region.language == language); };
    const Region* region = std::ranges::find_if(REGIONS, fits);
    if (region == std::end(REGIONS))
        return {m_map};
    return {m_map, region->region, GmRegionGetLanguage(region->region, language),
            CtlDropListGetChosenValue(Child(NUMBERS))};
}

constexpr FrRow<Dialog> DIALOG_ROWS[] = {
    FrOn<FrCreateMsg, &Dialog::Create>,
    FrOn<UiCtlDistrictDialogMsg, &Dialog::Set>,
    FrFrom<ACCEPT, CtlClicked, &Dialog::Accept>,
    FrFrom<CANCEL, CtlClicked, &Dialog::Cancel>,
    FrFrom<GROUPS, CtlChanged, &Dialog::ChooseGroup>,
    FrFrom<LANGUAGES, CtlChanged, &Dialog::ChooseLanguage>,
    FrFrom<NUMBERS, CtlChanged, &Dialog::Tell>,
    FrFrom<NUMBERS, CtlDropListOpened, &Dialog::OpenNumbers>,
    FrHear<DistrictCounts, &Dialog::TakeCounts>,
    FrOn<FrLayoutMsg, &Dialog::Arrange>,
    FrOn<FrMeasureMsg, &Dialog::Arrange>,
};
}

constinit const FrClass UiCtlDistrictProc = {.rows = ROWS};
constinit const FrClass UiCtlDistrictDialogProc = {
    .rows = DIALOG_ROWS, .base = &UiCtlDlgProc, .style = FR_STYLE_WINDOW};
