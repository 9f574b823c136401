// What windows cost that show people, with the client's own content.

#include "../../tools/Support/Studio.h"
#include "Client/Character/ChCli.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/CpsApi.h"
#include "Play.h"
#include "Support/Allocations.h"
#include "Text/Const/ConstChar.h"
#include "Ui/Game/Item/Inv.h"
#include "Ui/Game/Map/MpCompass.h"
#include "Ui/Game/View/GmWindowTable.h"
#include "Ui/GameControls/UiCharModel.h"

namespace
{
constexpr uint32_t HEROES = 7;
constexpr uint32_t CHEST_CLASS = 15;

struct Person
{
    AgentId agent{};
    uint32_t appearance = 0;
    std::vector<uint32_t> clothes;
};

// Each of a profession of its own, fully dressed.
std::vector<Person> MakePeople()
{
    constexpr uint32_t MOST_IDS = 0x10000;
    std::vector<Person> people;
    for (uint32_t i = 0; i <= HEROES; ++i)
    {
        const ProfessionId profession{1 + i};
        Person person = {AgentId{i ? 20 + i : IdNumber(OWN)},
                         CharCliAppearancePack(APPEARANCE_PROFESSION, IdNumber(profession)) |
                             CharCliAppearancePack(APPEARANCE_SEX, i % 2),
                         {}};
        for (const uint32_t kind : {CHEST_CLASS - 1, CHEST_CLASS, CHEST_CLASS + 1, CHEST_CLASS + 3})
            for (uint32_t id = 1; id < MOST_IDS; ++id)
                if (CompositeMatches(id, profession, kind))
                {
                    person.clothes.push_back(id);
                    break;
                }
        people.push_back(person);
    }
    return people;
}

// They come as a player with seven heroes.
void Gather(GameServer& server, const std::vector<Person>& people)
{
    constexpr PartyId PARTY{3};
    constexpr PlayerId PLAYER{1};
    server.Say(In::PartyBegin{.party = PARTY});
    server.Say(In::PartyPlayerAdd{.party = PARTY, .player = PLAYER, .bits = 1});
    server.Say(In::PartyEnd{.party = PARTY});
    server.Say(In::PartyOwn{.party = PARTY, .isLeader = 1});
    for (const Person& person : people)
    {
        if (person.agent != OWN)
            server.Say(In::HeroJoin{
                .party = PARTY, .player = PLAYER, .agent = person.agent, .hero = HeroId{IdNumber(person.agent) - 10}});
        server.Say(
            In::AgentEvent{.eventKind = AgentEventKind::APPEARANCE, .agent = person.agent, .value = person.appearance});
        for (uint32_t i = 0; i < person.clothes.size(); ++i)
            server.Say(In::AgentEventWithTarget{.eventKind = AgentEventKind::WEARS,
                                                .agent = person.agent,
                                                .target = AgentId{i},
                                                .value = person.clothes[i]});
    }
}

// The same people, animated and drawn without windows. Each has a place, a camera and light of its own, as in the window: a
// single view without light would be another picture, in which nobody's face is seen.
class BareFigures
{
public:
    void Add(const Person& person, bool isPortrait)
    {
        constexpr uint32_t BELOW_HEAD = 0xFFFFFF70;
        m_people.push_back(CompositePlayerCreate(COMPOSITE_FULL_DETAIL | COMPOSITE_LOADED_ITEMS,
                                                 CompositeResolution::FULL, person.appearance, {}));
        const HCompositePlayer composite = m_people.back().composite.get();
        if (isPortrait)
            CompositePlayerSetPartMasks(composite, {~BELOW_HEAD, BELOW_HEAD, ~BELOW_HEAD, BELOW_HEAD});
        if (person.agent != OWN)
            for (const uint32_t piece : person.clothes)
                CompositePlayerSetItem(composite, piece, 0, 0);
        CompositeProcessPending();
        UiCharModelPlayWeaponAnim(m_people.back().model.get(), {}, true);
    }
    void Show()
    {
        TimeAdvance(17);
        ModelAdvanceTime(PICTURE);
        float x = 0;
        for (const auto& person : m_people)
        {
            constexpr float WIDTH = 0.03f, HEIGHT = 0.07f;
            GrDeviceSetViewport(nullptr, {x, 0, x + WIDTH, HEIGHT});
            x += WIDTH;
            Show(person.model.get());
        }
        GrDeviceEndFrame(nullptr);
    }

private:
    Owned<HGrLight> MakeLight() const
    {
        return Owned<HGrLight>(GrLightCreateInZone(m_zone.get(), GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 1));
    }
    void Show(HModel model)
    {
        constexpr Vec3 EYE = {0, 110, -60}, AHEAD = {0, -110, 0};
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransLookAt(GR_TRANS_VIEW, EYE, EYE + AHEAD, {0, 0, -1});
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransPerspective(GR_TRANS_PROJECTION, 0.5f, 250);
        ModelViewPush();
        ModelViewChanged(EYE, AHEAD);
        m_list.clear();
        ModelAnimate(model, &m_list, PICTURE, MODEL_ANIMATE_OPAQUE);
        ModelViewPop();
        GrModelBindCurrentViewMany(m_list);
        GrModelSetLightZone(m_list, m_zone.get());
        GrDeviceClear(nullptr, DDI_CLEAR_DEPTH, 0);
        GrDeviceRenderModels(nullptr, m_list);
    }

    const Owned<HGrLightZone> m_zone{GrLightZoneCreate(GR_ZONE_EXCLUSIVE)};
    const std::array<Owned<HGrLight>, 2> m_lights{MakeLight(), MakeLight()};
    std::vector<CompositeMade<HCompositePlayer>> m_people;
    std::vector<HGrModel> m_list;
};

// With all of them, their clothes and the client's own forms.
class Gathering : public PlayWith<Content>
{
public:
    Gathering() : PlayWith(InstanceKind::TOWN)
    {
        CompositeInitialize(FileId{13290});
        LoadForms();
        people = MakePeople();
        Gather(server, people);
    }
    ~Gathering()
    {
        FrDestroyChildren(FR_ROOT);
        CompositeShutdown();
    }
    static void Show()
    {
        ModelAdvanceTime(PICTURE);
        ShowFrame();
    }

    std::vector<Person> people;
};

constexpr GmWindow WINDOWS[] = {
    GmWindow::AUTO_TOURNAMENT,      GmWindow::GUILD,
    GmWindow::OBSERVE_SELECT,       GmWindow::PARTY_BATTLE,
    GmWindow::PARTY_MINIONS,        GmWindow::PARTY_SEARCH,
    GmWindow::PVP_ITEM_CREATE,      GmWindow::QUEST,
    GmWindow::SCORE_CHART,          GmWindow::TEMPLATE_CODE_SKILLS,
    GmWindow::TEMPLATE_LOAD_SKILLS, GmWindow::TEMPLATE_MANAGE,
};
}

// The inventory has a portrait of each, and the chosen one stands beside what is worn.
BENCH(Equipment)
{
    const Gathering play;
    const FrameId window = FrCreate(FR_ROOT, {.proc = &InvProc});
    const FrArea size = FrMeasure(window, {1000, 1000});
    FrSetPlacement(window, {0, 0, size.width, size.height});
    BareFigures bare;
    bare.Add(play.people.front(), false);
    for (const Person& person : play.people)
        bare.Add(person, true);
    const auto showBare = [&] { bare.Show(); };
    for (int i = 0; i < 300; ++i)     // textures come a few at a time
    {
        Gathering::Show();
        showBare();
    }
    CompareSpeed<ProcessorClock>("equipment with eight portraits, against the same figures drawn bare", 1 / 1.3,
                                 Gathering::Show, showBare);
}

BENCH(StillWindows)
{
    constexpr float WIDTH = 480, HEIGHT = 360;
    const Gathering play;
    uint32_t place = 0;
    const auto open = [&](const FrClass& proc)
    {
        const float x = static_cast<float>(place % 4) * WIDTH, y = static_cast<float>(place / 4) * HEIGHT;
        FrSetPlacement(FrCreate(FR_ROOT, {.id = place++, .proc = &proc}), {x, y, x + WIDTH, y + HEIGHT});
    };
    for (const GmWindow window : WINDOWS)
        open(*GmWindowGetRow(window).proc);
    open(MpCompassProc);
    SecondsPerCall(Gathering::Show, 2);
    PrintNone("twelve windows and the compass open and still, allocations", CountAllocations(Gathering::Show, 100), 0,
              "blocks");
}
