#include "Ui/Game/Menu/GmHelpGuide.h"

#include "Base/rtl/Log.h"
#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/GuildEvents.h"
#include "Events/WindowEvents.h"
#include "Platform/Os/OsUrl.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Map/GmMapKind.h"
#include "Ui/Game/Shared/Window/GmEditField.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlWebLink.h"
#include "Ui/GameControls/UiUrl.h"

#include <algorithm>
#include <set>
#include <vector>

namespace
{
// --- The groups ---

enum Topic : uint32_t
{
    QUESTS,
    GUILDS,
    MISSIONS,
    NEW_SKILLS,
    OWN_SKILLS,
    GENERAL,
    TOPICS
};
constexpr uint32_t ALL_TOPICS = (1 << TOPICS) - 1;
uint32_t s_openTopics = ALL_TOPICS;     // as long as the client runs

class Group : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override;
    template <uint32_t GROUPS>
    void Change()
    {
        if (GROUPS >> m_topic & 1)
            Later();
    }
    void Open(const UiCtlGroupOpened& in)
    {
        s_openTopics = in.isOpen ? s_openTopics | 1 << m_topic : s_openTopics & ~(1 << m_topic);
        FrShow(Child(LIST), in.isOpen);
    }
    void SortEntry(const CtlFrameListNote& in)
    {
        if (IsSorted() && in.item.As<CtlTextReady>())
            FrSendMessage(Child(LIST), CtlFrameListSortItemMsg{in.item.child});
    }
    void Arrange(FrRoom& in)
    {
        constexpr float INDENT = 18;
        Margins room(in);
        room.Place(Child(HEADER), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_LEFT, INDENT);
        if (FrIsShown(Child(LIST)))
            room.Place(Child(LIST), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }

private:
    enum : uint32_t
    {
        HEADER,
        LIST
    };

    bool IsSorted() const { return m_topic == QUESTS || m_topic == GUILDS; }
    static bool StandsBehind(FrameId a, FrameId b)
    {
        const auto textOf = [](FrameId entry) { return FrSendMessage(entry, UiCtlWebLinkGetTextMsg{}).text; };
        return CtlTextSelectableNaturalCompare(textOf(a), textOf(b)) > 0;
    }

    void AddQuests();
    void AddGuilds();
    void AddMissions();
    void AddNewSkills();
    void AddOwnSkills();
    void AddGeneral();

    template <typename Subject>
    void Add(CodedText title, const Subject& subject)
    {
        const FrameId entry = CtlFrameListAddItem(
            Child(LIST), {.id = m_entries++, .proc = &UiCtlWebLinkProc, .style = UI_CTL_WEB_LINK_HIGH});
        FrSendMessage(entry, UiCtlWebLinkTextMsg{title});
        FrSendMessage(entry, subject);
    }
    void AddMission(const GmMapVisit& visit);
    void AddSkill(SkillId skill) { Add(ConstSkillGet(skill).name, UiCtlWebLinkSkillMsg{skill}); }

    uint32_t m_topic = GENERAL;
    uint32_t m_entries = 0;
};

void Group::Create(const FrCreateMsg& in)
{
    constexpr TextId TITLES[TOPICS] = {TEXT_HELP_QUESTS,        TEXT_HELP_GUILDS,      TEXT_HELP_RECENT_MISSIONS,
                                       TEXT_HELP_RECENT_SKILLS, TEXT_HELP_YOUR_SKILLS, TEXT_NONE};
    m_topic = std::min(in.Number(), uint32_t{GENERAL});
    const bool isOpen = s_openTopics >> m_topic & 1;
    if (m_topic != GENERAL)
    {
        const FrameId header = FrCreate(
            Frame(),
            {.id = HEADER, .proc = &UiCtlGroupHeaderProc, .style = FR_STYLE_ARRANGED, .parameter = TITLES[m_topic]});
        FrSendMessage(header, UiCtlGroupHeaderOpenMsg{isOpen});
    }
    const FrameId list = FrCreate(Frame(), {.id = LIST, .proc = &CtlFrameListProc, .style = FR_STYLE_ARRANGED});
    FrShow(list, isOpen || m_topic == GENERAL);
    if (IsSorted())
        FrSendMessage(list, CtlFrameListOrderMsg{StandsBehind});
}

// A group without entries isn't seen.
void Group::Refresh()
{
    using Fill = void (Group::*)();
    constexpr Fill FILL[TOPICS] = {&Group::AddQuests,    &Group::AddGuilds,    &Group::AddMissions,
                                   &Group::AddNewSkills, &Group::AddOwnSkills, &Group::AddGeneral};
    FrSendMessage(Child(LIST), CtlFrameListClearMsg{});
    m_entries = 0;
    (this->*FILL[m_topic])();
    FrShow(Frame(), m_entries > 0);
}

void Group::AddQuests()
{
    for (const QuestId quest : CharCliQuestLogEnum())
        if (const CodedText name = CharCliQuestGetText(quest).name; name && *name)
            Add(name, UiCtlWebLinkQuestMsg{quest});
    if (!CharCliMissionObjectiveEnum().empty())
        AddMission({MsCliGetMapId(), static_cast<uint32_t>(MsCliGetInstanceKind())});
}

void Group::AddGuilds()
{
    std::set<std::u16string> names;
    for (const GuildId guild : GuCliGuildEnum())
        if (const char16_t* name = GuCliGuildGetName(guild); guild != GuildId{} && name && *name)
            names.insert(name);
    for (const GuCliAlly* ally = GuCliAllianceNext(nullptr); ally; ally = GuCliAllianceNext(ally))
        if (const char16_t* name = ally->guild != GuildId{} ? GuCliGuildGetName(ally->guild) : nullptr; name && *name)
            names.insert(name);
    for (const std::u16string& name : names)
        Add({TEXT_STRING, Lit1(name.c_str())}, UiCtlWebLinkGuildMsg{name.c_str()});
}

void Group::AddMissions()
{
    for (const GmMapVisit& visit : GmHelpGuideHistoryGet().missions)
        AddMission(visit);
}

void Group::AddMission(const GmMapVisit& visit)
{
    const bool isInstance = visit.instanceKind == static_cast<uint32_t>(InstanceKind::FIELD);
    if (visit.map == MISSION_NONE)
        return;
    const ConstMission& mission = ConstMissionGet(visit.map);
    const GmMapKind& kind = GmMapKindGet(mission.kind);
    TextId type = isInstance ? kind.inField : kind.inTown;
    if (type == TEXT_NONE)
    {
        LogPrint(LOG_FAILURE, "The help has no word for map %u of the kind %u", IdNumber(visit.map), mission.kind);
        type = TEXT_UNNAMED;
    }
    Add({TEXT_HELP_ENTRY, Str1(mission.name), Str2(type)}, UiCtlWebLinkMapMsg{visit.map, isInstance});
}

void Group::AddNewSkills()
{
    constexpr uint32_t MOST = 10;
    const AgentId own = CharCliPlayerGetAgent();
    const auto isOnBar = [&](SkillId skill)
    {
        for (uint32_t slot = 0; own != AgentId{} && slot < SKILL_BAR_SLOTS; ++slot)
            if (CharCliSkillBarGetSlot(own, slot).skill == skill)
                return true;
        return false;
    };
    for (const SkillId skill : GmHelpGuideHistoryGet().skills)
        if (m_entries < MOST && !isOnBar(skill))
            AddSkill(skill);
}

void Group::AddOwnSkills()
{
    const AgentId own = CharCliPlayerGetAgent();
    if (own == AgentId{})
        return;
    for (const ProfessionId profession : {CharCliAgentGetPrimary(own), CharCliAgentGetSecondary(own)})
        if (profession != PROFESSION_NONE && profession < PROFESSION_UNKNOWN)
            Add({TEXT_HELP_ENTRY_2, Str1(ConstCharGetProfessionName(profession))},
                UiCtlWebLinkProfessionMsg{profession});
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        if (const SkillId skill = CharCliSkillBarGetSlot(own, slot).skill;
            skill != SkillId{} && IdNumber(skill) < SKILL_COUNT)
            AddSkill(skill);
}

void Group::AddGeneral()
{
    constexpr std::pair<uint32_t, TextId> PAGES[] = {
        {4, TEXT_HELP_HOME_PAGE}, {5, TEXT_HELP_MANUALS}, {19, TEXT_HELP_UPDATE_NOTES}, {3, TEXT_HELP_FAN_SITES}};
    for (const auto& [page, title] : PAGES)
        Add(title, UiCtlWebLinkPageMsg{page});
}

template <typename Event, uint32_t GROUPS>
constexpr FrRow<Group> CHANGES = FrHear<Event, &Group::Change<GROUPS>>;
constexpr uint32_t BIT_QUESTS = 1 << QUESTS, BIT_GUILDS = 1 << GUILDS, BIT_OWN = 1 << OWN_SKILLS;

constexpr FrRow<Group> GROUP_ROWS[] = {
    FrOn<FrCreateMsg, &Group::Create>,
    FrOn<FrLayoutMsg, &Group::Arrange>,
    FrOn<FrMeasureMsg, &Group::Arrange>,
    FrFrom<0, UiCtlGroupOpened, &Group::Open>,
    FrFrom<1, CtlFrameListNote, &Group::SortEntry>,
    // what changes
    CHANGES<ProfessionsChanged, BIT_OWN>,
    CHANGES<SkillBarChanged, BIT_OWN | 1 << NEW_SKILLS>,
    CHANGES<AllianceGuildAdded, BIT_GUILDS>,
    CHANGES<AllianceGuildRemoved, BIT_GUILDS>,
    CHANGES<AllianceCleared, BIT_GUILDS>,
    CHANGES<OwnGuildSet, BIT_GUILDS>,
    CHANGES<OwnGuildCleared, BIT_GUILDS>,
    CHANGES<GuildLinked, BIT_GUILDS>,
    CHANGES<GuildInvitationAdded, BIT_GUILDS>,
    CHANGES<GuildInvitationRemoved, BIT_GUILDS>,
    CHANGES<QuestAdded, BIT_QUESTS>,
    CHANGES<QuestRemoved, BIT_QUESTS>,
    CHANGES<ObjectiveAdded, BIT_QUESTS>,
    CHANGES<RecentMissions, 1 << MISSIONS>,
    CHANGES<RecentSkills, 1 << NEW_SKILLS>,
};
constinit const FrClass GROUP = {.rows = GROUP_ROWS};

// --- All groups, one below the other ---

class Content : public CtlInstance
{
public:
    void Create()
    {
        AddTitle(GENERAL_TITLE, TEXT_HELP_QUESTION);
        FrCreate(Frame(), {.id = GENERAL_GROUP, .proc = &GROUP, .style = FR_STYLE_ARRANGED, .parameter = GENERAL});
        AddTitle(OWN_TITLE, TEXT_HELP_YOUR_GAME);
        for (uint32_t id = FIRST_GROUP; const uint32_t topic : {QUESTS, OWN_SKILLS, NEW_SKILLS, MISSIONS, GUILDS})
            FrCreate(Frame(), {.id = id++, .proc = &GROUP, .style = FR_STYLE_ARRANGED, .parameter = topic});
    }
    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 12;
        Margins room(in);
        for (uint32_t id = 0; id < CHILDREN; ++id)
        {
            if (id == OWN_TITLE)
                room.Inset(MARGINS_TOP, GAP);
            if (FrIsShown(Child(id)))
                room.Place(Child(id), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        }
    }

private:
    enum : uint32_t
    {
        GENERAL_TITLE,
        GENERAL_GROUP,
        OWN_TITLE,
        FIRST_GROUP,
        CHILDREN = FIRST_GROUP + 5
    };
    void AddTitle(uint32_t id, TextId text)
    {
        const FrameId title = FrCreate(
            Frame(),
            {.id = id, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED, .parameter = text});
        CtlTextSetLook(title, {TXT_HEADER_2});
    }
};

constexpr FrRow<Content> CONTENT_ROWS[] = {
    FrOn<FrCreateMsg, &Content::Create>,
    FrOn<FrLayoutMsg, &Content::Arrange>,
    FrOn<FrMeasureMsg, &Content::Arrange>,
};
constinit const FrClass CONTENT = {.rows = CONTENT_ROWS};

// --- The window ---

enum : uint32_t
{
    SEARCH,
    WORDS,
    LINE,
    VIEW,
    CREDITS
};

class HelpGuide : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(
            Frame(),
            {.id = SEARCH, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_LAYS_OUT, .parameter = TEXT_SEARCH});
        FrCreate(
            Frame(),
            {.id = WORDS, .proc = &GmEditFieldProc, .style = CTL_EDIT_IME | FR_STYLE_LAYS_OUT | FR_STYLE_TAB_STOP});
        FrCreate(Frame(), {.id = LINE, .proc = &UiCtlSeparatorProc, .style = FR_STYLE_LAYS_OUT});
        FrCreate(
            Frame(),
            {.id = VIEW, .proc = &UiCtlViewProc, .style = CTL_VIEW_BAR_RIGHT, .parameter = CtlViewContent{&CONTENT}});
        FrCreate(Frame(), {.id = CREDITS, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART, .parameter = TEXT_CREDITS});
    }
    void Arrange(const FrLayoutMsg& in);
    void ShowCredits() { GamePost(CreditsToggled{}); }
    void PressSearch() { FrSendMessage(Child(SEARCH), CtlBtnClickMsg{}); }
    void Search()
    {
        constexpr uint32_t WIKI = 20;
        const std::u16string words(CtlEditGetText(Child(WORDS)));
        if (words.empty())
            return UiOpenUrlById(WIKI);
        char address[256];
        OsUrlWikiSearch(words.c_str(), sizeof address, address);
        if (*address)
            UiOpenUrl(address);
    }
};

void HelpGuide::Arrange(const FrLayoutMsg& in)
{
    constexpr float LEAST_BUTTON = 100, GAP = 3;
    const FrArea button = FrMeasure(Child(SEARCH)), words = FrMeasure(Child(WORDS));
    const float left = in.width - std::max(button.width, LEAST_BUTTON);
    const float credits = std::max(FrMeasure(Child(CREDITS)).width, LEAST_BUTTON);
    FrSetPlacement(Child(SEARCH), {left, 0, in.width, button.height});
    FrSetPlacement(Child(CREDITS), {0, 0, credits, button.height});
    const float low = (button.height - words.height) / 2, from = credits + GAP;
    FrSetPlacement(Child(WORDS), {from, low, std::max(left - GAP, from), low + words.height});

    FrRoom all = in;
    Margins room(all);
    room.Inset(MARGINS_BOTTOM, button.height);
    room.Place(Child(LINE), MARGINS_BOTTOM | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    room.Place(Child(VIEW), MARGINS_FILL);
}

constexpr FrRow<HelpGuide> ROWS[] = {
    FrOn<FrCreateMsg, &HelpGuide::Create>,
    FrOn<FrLayoutMsg, &HelpGuide::Arrange>,
    FrFrom<WORDS, CtlEditEntered, &HelpGuide::PressSearch>,
    FrFrom<SEARCH, CtlClicked, &HelpGuide::Search>,
    FrFrom<CREDITS, CtlClicked, &HelpGuide::ShowCredits>,
};
}

constinit const FrClass GmHelpGuideProc = {.rows = ROWS, .base = &CtlDefProc};
