// What windows cost beside the least that their work takes: a guild that arrives, a crowd on the compass, and all that is
// seen of a fight.

#include "AgentView/AvApi.h"
#include "AgentView/Square.h"
#include "Client/Guild/GuCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/GuildEvents.h"
#include "Play.h"
#include "Support/Allocations.h"
#include "Ui/BareControls/CtlList.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/Game/Guild/GuRoster.h"
#include "Ui/Game/Look/GmPortraits.h"
#include "Ui/Game/Map/MpCompass.h"
#include "Ui/Game/Map/MpSigns.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/View/GmWindowTable.h"

#include <cstdio>
#include <string>

BENCH(GuildArrives)
{
    constexpr uint32_t MEMBERS = 100, PAGES = 2;     // the child
    Play play(InstanceKind::TOWN);
    const FrameId window = FrCreate(FR_ROOT, {.proc = &GuRosterProc});
    FrSetPlacement(window, {0, 0, 480, 420});
    const auto arrive = [&]
    {
        play.server.Say(In::GuildReset{});
        play.server.Say(
            In::GuildDescribeInFull{.guild = GuildId{1}, .guid = {1}, .name = u"The First Light", .tag = u"Dawn"});
        play.server.Say(In::OwnGuild{.guild = GuildId{1}, .guid = {1}, .rank = 5});
        for (uint32_t i = 0; i < MEMBERS; ++i)
        {
            const std::u16string name = {u'A', static_cast<char16_t>(u'a' + i % 26),
                                         static_cast<char16_t>(u'a' + i / 26)};
            play.server.Say(In::GuildMemberAdd{.name = name.c_str(), .displayName = name.c_str(), .rank = 1});
        }
        ShowFrame();
    };
    const auto refresh = [&]
    {
        CtlListClear(CtlPageGet(FrGetChild(window, PAGES), 0));
        GamePost(GuildMessageChanged{});
        ShowFrame();
    };
    arrive();
    Require(FrSendMessage(CtlPageGet(FrGetChild(window, PAGES), 0), CtlListGetCountMsg{}).count == MEMBERS + 1,
            "all members are seen, below the header");
    CompareSpeed<ProcessorClock>("a guild of 100 members that arrives one by one, against one refresh", 0.33, arrive,
                                 refresh);
}

// --- The compass ---

namespace
{
FR_MESSAGE(64, QuadsWriteMsg, uint32_t count;);

class Quads : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(LAYER))
            m_signs.Build(Frame(), LAYER);
    }
    void Write(const QuadsWriteMsg& in)
    {
        m_signs.Clear();
        for (uint32_t i = 0; i < in.count; ++i)
            m_signs.Add(MpSign::COLORED, {static_cast<float>(i), 50}, 8);
        m_signs.Show();
    }

private:
    static constexpr uint32_t LAYER = 2;
    MpSigns m_signs;
};
constexpr FrRow<Quads> QUADS_ROWS[] = {FrOn<FrBuildMsg, &Quads::Build>, FrOn<QuadsWriteMsg, &Quads::Write>};
constinit const FrClass QUADS = {.rows = QUADS_ROWS};
}

BENCH(Compass)
{
    constexpr uint32_t PEOPLE = 200, VIEW = 4;     // the child
    Square square(PEOPLE);
    PropFillSlots();
    PrInitialize();
    GmContextCreate();
    FrCreateRoot();
    FrSetScreenSize({1920, 1080});
    const FrameId compass = FrCreate(FR_ROOT, {.proc = &MpCompassProc});
    FrSetPlacement(compass, {0, 0, 200, 228});
    FrSetPlacement(FrGetChild(compass, VIEW), {0, 28, 200, 228});
    FrLayoutPending();
    for (uint32_t i = 1; i <= PEOPLE; ++i)
        AvCharSetAllegiance(AgentId{i}, Allegiance::FRIEND);
    square.Play();
    constexpr float AROUND = 2600;
    Require(AvQueryRect({-AROUND, -AROUND, AROUND, AROUND}, FILTER_CHARACTERS).size() >= PEOPLE, "all are near");
    const FrameId quads = FrCreate(FR_ROOT, {.id = 1, .proc = &QUADS});
    FrSetPlacement(quads, {200, 0, 400, 228});
    FrRender(FRAME);
    CompareSpeed<ProcessorClock>(
        "a compass with 200 people, against writing 200 quads", 0.33,
        [] {
            FrBroadcast(FrTickMsg{FRAME, FRAME});
        },
        [=] { FrSendMessage(quads, QuadsWriteMsg{PEOPLE}); });
    const auto show = []
    {
        FrBroadcast(FrTickMsg{FRAME, FRAME});
        FrRender(FRAME);
    };
    SecondsPerCall(show, 1);
    PrintNone("a compass with 200 people who stand still, allocations in 100 frames", CountAllocations(show, 100), 0,
              "blocks");
    FrDestroyRoot();
    GmContextDestroy();
}

// --- A fight ---

namespace
{
constexpr AgentId FOE{9};
constexpr uint32_t EFFECTS = 10, PARTY = 7, SLOTS = 8;

void SetMeters(AgentId agent, float health, float energy)
{
    enum : uint32_t
    {
        ENERGY,
        HEALTH
    };
    AvCharSetMeter(agent, HEALTH, health, 0);
    AvCharSetMeter(agent, ENERGY, energy, 0);
}
void SetRates(AgentId agent)
{
    SetMeters(agent, 0.5f, 0.5f);
    for (const uint32_t meter : {0u, 1u})
        AvCharSetMeterRate(agent, meter, 0.002f);
}

// Where the parts stand that a fight moves.
constexpr struct
{
    GmChild child;
    Rect place;
} PARTS[] = {
    {GmChild::SKILL_BAR, {700, 18, 1148, 74}},        {GmChild::HEALTH, {700, 82, 922, 104}},
    {GmChild::ENERGY, {926, 82, 1148, 104}},          {GmChild::EFFECTS, {1536, 970, 1912, 1074}},
    {GmChild::SKILL_MONITOR, {840, 988, 1080, 1020}}, {GmChild::DAMAGE_MONITOR, {1660, 200, 1912, 336}},
    {GmChild::SKILL_WARMUP, {800, 150, 1040, 174}},   {GmChild::LEVEL_PROGRESS, {700, 0, 1148, 5}},
};

void DrawRivalFight(float health, float energy)
{
    const auto bar = [](float x, float y, float part, const char* text)
    {
        ImGui::SetCursorPos({x, y});
        ImGui::ProgressBar(part, {222, 22}, text);
    };
    const auto icon = [](float x, float y, float clock)
    {
        ImDrawList* list = ImGui::GetWindowDrawList();
        ImGui::SetCursorPos({x, y});
        ImGui::PushID(static_cast<int>(x * 2000 + y));
        ImGui::Button("", {52, 52});
        ImGui::PopID();
        list->AddRectFilled({x, y}, {x + 52, y + 52}, 0xFF808080);
        list->PathLineTo({x + 26, y + 26});
        list->PathArcTo({x + 26, y + 26}, 26, 0, clock * 6.28f, 16);
        list->PathFillConvex(0x80000000);
        list->AddText({x + 40, y + 36}, 0xFFFFFFFF, "5");
    };
    char text[16];
    std::snprintf(text, sizeof text, "%d", static_cast<int>(health * 480));
    bar(700, 980, health, text);
    std::snprintf(text, sizeof text, "%d", static_cast<int>(energy * 30));
    bar(926, 980, energy, text);
    for (uint32_t slot = 0; slot < SLOTS; ++slot)
        icon(700 + 56 * static_cast<float>(slot), 1010, health);
    for (uint32_t effect = 0; effect < EFFECTS; ++effect)
        icon(1300 + 56 * static_cast<float>(effect), 10, energy);
    for (uint32_t member = 0; member < PARTY; ++member)
        bar(8, 140 + 26 * static_cast<float>(member), health, "Ma 10 Mira");
}
}

// Everything that a fight moves, moves in each frame.
BENCH(Fight)
{
    constexpr uint32_t MAX_ENERGY = 30, MAX_HEALTH = 480;
    Play play(InstanceKind::FIELD);
    const auto make = [](AgentId agent)
    {
        AvCharSetLevelNow(agent, 12);
        AvCharSetMeterMax(agent, 0, MAX_ENERGY);
        AvCharSetMeterMax(agent, 1, MAX_HEALTH);
    };
    make(OWN);
    play.server.Say(In::SkillBarLoad{.agent = OWN,
                                     .skills = {SLOTS,
                                                {SkillId{150}, SkillId{151}, SkillId{152}, SkillId{153}, SkillId{154},
                                                 SkillId{155}, SkillId{156}, SkillId{157}}}});
    for (uint32_t i = 0; i < SLOTS; ++i)
        play.server.Say(In::SkillRechargeStart{.agent = OWN, .skill = SkillId{150 + i}, .seconds = 1000});
    for (uint32_t i = 1; i <= EFFECTS; ++i)
        play.server.Say(
            In::BuffTargetAddTimed{.target = OWN, .skill = SkillId{i}, .level = 5, .buff = BuffId{i}, .seconds = 1000});
    for (const auto& [child, place] : PARTS)
        for (const GmHudRow& row : GmHudGetRows())
            if (row.child == child)
            {
                const FrameId part = FrCreate(FR_ROOT, {.id = uint32_t(child), .proc = row.proc, .style = row.style});
                FrSetPlacement(part, place);
                FrSendMessage(part, GmAgentMsg{OWN});
            }
    for (uint32_t member = 0; member < PARTY; ++member)
    {
        const AgentId agent{20 + member};
        make(agent);
        const FrameId status =
            FrCreate(FR_ROOT, {.id = 1000 + member, .proc = &GmAgentStatusProc, .style = GM_AGENT_STATUS_HEALTH});
        const float y = 900 - 26 * static_cast<float>(member);
        FrSetPlacement(status, {8, y, 208, y + 22});
        FrSendMessage(status, GmAgentMsg{agent});
    }

    // Health and energy run by themselves; thrice a second somebody is hurt, or uses a skill.
    for (uint32_t agent = 0; agent <= PARTY; ++agent)
        SetRates(agent ? AgentId{19 + agent} : OWN);
    uint32_t step = 0;
    const auto fight = [&]
    {
        constexpr uint32_t EVERY = 20;
        if (++step % EVERY == 0)
        {
            SetMeters(AgentId{20 + step / EVERY % PARTY}, static_cast<float>(step % 480) / 480, 1);
            GamePost(SkillStarted{OWN, SkillId{150 + step / EVERY % SLOTS}, 0.3f, 0});
            GamePost(SkillUsed{OWN, SkillId{150 + step / EVERY % SLOTS}});
        }
        ShowFrame();
    };
    for (int i = 0; i < 1000; ++i)
        fight();
    const Rival rival;
    CompareSpeed<ProcessorClock>("a frame of all that a fight moves, against Dear ImGui", 0.5, fight,
                                 [&] { Rival::Draw([] { DrawRivalFight(0.7f, 0.5f); }); });
    PrintNone("a steady fight, allocations in 15 frames", CountAllocations(ShowFrame, 15), 0, "blocks");
}

// --- Portraits ---

namespace
{
// Portraits of nobody: what is measured is who is made at all.
class Gallery : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const FrameId all = FrCreate(Frame(), {.proc = &GmPortraitsProc, .style = FR_STYLE_FILL});
        FrSendMessage(all, GmPortraitsCountMsg{in.Number()});
    }
};
constexpr FrRow<Gallery> GALLERY_ROWS[] = {FrOn<FrCreateMsg, &Gallery::Create>};
constinit const FrClass GALLERY = {.rows = GALLERY_ROWS};
}

BENCH(Portraits)
{
    constexpr uint32_t ALL = 90, SEEN = 12;
    constexpr int UNTIL_MADE = SEEN / 2 + 4;     // two come in each frame
    Play play(InstanceKind::TOWN);
    const auto open = [](uint32_t count)
    {
        FrDestroyChildren(FR_ROOT);
        FrSetPlacement(FrCreate(FR_ROOT, {.proc = &GALLERY, .parameter = count}), {0, 0, 360, 250});
        for (int i = 0; i < UNTIL_MADE; ++i)
            ShowFrame();
    };
    CompareSpeed<ProcessorClock>(
        "90 portraits opened, against the dozen that is in view", 0.77, [&] { open(ALL); }, [&] { open(SEEN); });
}
