#include "Ui/Game/Shared/Doll/GmDoll.h"

#include "../../../../tools/Support/Pockets.h"
#include "Client/Character/ChCli.h"
#include "Engine/Agent/Agent.h"
#include "GameControls/GameFixture.h"
#include "Graphics/Core/GrDev.h"
#include "Model/ModelFile.h"
#include "Platform/Main/MainCli.h"
#include "Support/TestRoot.h"
#include "Ui/Game/Shared/Doll/GmAgentDoll.h"
#include "Ui/Game/Shared/Doll/GmDollCamera.h"
#include "Ui/Game/Shared/Doll/GmPosseRoster.h"

namespace
{
constexpr AgentId OWN{7}, HERO{20}, OTHER_HERO{21}, STRANGER{22};
constexpr PartyId PARTY{3};
constexpr PlayerId PLAYER{1}, MIRA{2};
constexpr uint32_t FIRST_MEMBER = 0x1000000;

void Pass(GmDollCamera& camera, float seconds)
{
    for (; seconds > 0; seconds -= 0.02f)
        camera.Update(0.02f);
}
}

// --- The camera ---

TEST(GmDollCamera, GlidesTheShorterWayRound)
{
    GmDollCamera camera;
    camera.Look({.point = {0, 0, -60}, .angle = 0.3f, .side = 3.0f}, false, true);
    EXPECT_FLOAT_EQ(camera.View().angle, 0.3f);
    camera.Look({.point = {0, 0, -20}, .angle = 0.5f, .side = -3.0f}, false, false);
    EXPECT_FLOAT_EQ(camera.View().angle, 0.3f) << "it goes there, and doesn't jump";
    float least = 10;
    for (int i = 0; i < 200; ++i)
    {
        camera.Update(0.02f);
        least = std::min(least, std::abs(camera.Side()));
    }
    EXPECT_GT(least, 2.9f) << "over the back, not over the front";
    EXPECT_NEAR(camera.View().angle, 0.5f, 1e-3f);
    EXPECT_NEAR(camera.View().target.z, -20, 0.01f);
}

TEST(GmDollCamera, TheWheelComesCloserAndStopsThere)
{
    constexpr GmDollSight HEAD = {.point = {0, 0, -66}, .angle = 0.2f};
    constexpr Vec3 WHOLE = {0, 0, -36};
    GmDollCamera camera;
    for (const float step : {0.3f, 0.4f, 5.0f})
        camera.Zoom(step);
    camera.Blend(HEAD, WHOLE);
    EXPECT_FLOAT_EQ(camera.View().angle, HEAD.angle);
    EXPECT_FLOAT_EQ(camera.View().target.z, HEAD.point.z);
    camera.LookAtWhole(false);
    Pass(camera, 5);
    camera.Blend(HEAD, WHOLE);
    EXPECT_NEAR(camera.View().angle, GM_DOLL_WHOLE_ANGLE, 1e-3f);
}

// --- What lies behind ---

using GmDollTest = WindowTest;

TEST_F(GmDollTest, WhatLiesBehindFadesFromTheFirstPictureOn)
{
    const FrameId doll = Open(GmDollProc, GM_DOLL_BACKDROP, {}, {100, 100});
    FrFade(doll, FR_FADE_JUMP, 0, 1, 1);
    FrContentUpdate(0.5f);
    GrDeviceFlush(nullptr);
    m_device.layer.Take();
    FrCacheRender(0);
    GrDeviceFlush(nullptr);
    std::vector<uint32_t> alphas;
    for (const DdiRecorder::Packet& packet : m_device.layer.Take(DdiOp::DRAW_GEOSET))
        alphas.push_back(packet.Draw().color >> 24);
    EXPECT_EQ(alphas, std::vector{127u});
}

// --- How tall it is ---

TEST_F(GmDollTest, MakesAllAsTallButThoseWithHardlyAnyHeight)
{
    constexpr std::pair<float, float> HEIGHTS_AND_SCALES[] = {{36, 2}, {144, 0.5f}, {0.001f, 1}, {0, 1}, {-36, 1}};
    const TestRoot root;
    for (const auto& [height, scale] : HEIGHTS_AND_SCALES)
    {
        SkeletonFile skeleton;
        skeleton.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{MODEL_CYLINDER_BODY, 20, height, 0}));
        GeometryFile geometry;
        geometry.header.geosetCount = 2;
        Append(geometry.geosets, GeometryFile::Triangle());
        ChunkedFile file(skeleton, geometry);
        root.Write("body.mdl", file.Save());
        const Owned<HModel> model(ModelCreate(u"C:\\body.mdl", {}, MODEL_READY_AT_ONCE));
        const FrameId doll = Open(GmDollProc, GM_DOLL_ONE_HEIGHT, {}, {100, 100});
        FrSendMessage(doll, GmDollCompositeMsg{nullptr, model.get()});
        FrCacheRender(0);
        GrDeviceFlush(nullptr);
        EXPECT_FLOAT_EQ(ModelGetScale(model.get()), scale) << height;
        FrDestroy(doll);
    }
}

// --- What it wears ---

TEST_F(GmDollTest, TakesAnotherWeaponAfterItIsDrawn)
{
    constexpr uint32_t CROWD = 64;     // as many as a frame makes: who waits for files has to wait on
    CompositeInitialize(MAIN_COMPOSITES_FILE);
    GameServer server;
    Pockets pockets(server);
    const ItemId blade = pockets.Make({.type = ITEM_TYPE_BLADE, .file = 420500});
    const ItemId other = pockets.Make({.type = ITEM_TYPE_BLADE, .file = 420510});
    const FrameId first = Open(GmDollProc, 0, {}, {100, 100}), second = Open(GmDollProc, 0, {}, {100, 100});
    const auto draw = []
    {
        FrCacheRender(0);
        GrDeviceFlush(nullptr);
    };
    ModelSetLoadingDraw(true);
    FrSendMessage(first, GmDollItemMsg{blade, 0});
    draw();
    ModelSetLoadingDraw(false);
    FrSendMessage(first, GmDollItemMsg{other, 0});
    draw();

    ModelSetLoadingDraw(true);     // the other has come
    std::vector<CompositeMade<HComposite>> crowd(CROWD);
    for (CompositeMade<HComposite>& one : crowd)
    {
        one = CompositeCreate(FileId{420410}, FILE_ID_NONE, {});
        CompositeSetSlotItem(one.composite.get(), 0, blade);
    }
    CompositeProcessPending();
    FrSendMessage(second, GmDollHideMsg{.set = GM_DOLL_HIDE_COSTUME});
    draw();     // the second lets the first change, which is drawn before it
    ModelSetLoadingDraw(false);
}

namespace
{
class Dresser : public CtlInstance
{
public:
    void Dress(const GmDollItemMsg& in) { s_worn[in.slot] = in.item; }

    static inline std::array<ItemId, EQUIPMENT_SLOTS> s_worn;
};
constexpr FrRow<Dresser> DRESSER_ROWS[] = {FrOn<GmDollItemMsg, &Dresser::Dress>};
constinit const FrClass DRESSER = {.rows = DRESSER_ROWS};

class GmAgentDollTest : public GameWindowTest
{
protected:
    ~GmAgentDollTest() override { AgRemoveAllAgents(true); }
};
}

TEST_F(GmAgentDollTest, HoldsWhatIsCarriedAlreadyInPlaceOfTheWeapon)
{
    constexpr uint32_t DOLL = 1;
    AgSetMapBounds({0, 0, 1000, 1000});
    m_server.Enter(InstanceKind::TOWN);
    Join(PLAYER, OWN, u"Ana");
    Pockets pockets(m_server);
    const ItemId blade = pockets.Make({.type = ITEM_TYPE_BLADE}), sack = pockets.Make({.type = ITEM_TYPE_BUNDLE});
    pockets.Put(blade, Pockets::EQUIPMENT, 0);
    Open(GmAgentDollProc, 0, {}, {100, 100});
    FrHandlerPush(At(DOLL), &DRESSER);

    FrSendMessage(m_opened, GmAgentMsg{OWN});
    EXPECT_EQ(Dresser::s_worn[0], blade);
    FrSendMessage(m_opened, GmAgentMsg{});

    m_server.Say(In::Bundle{.agent = Pockets::OWNER, .item = sack});
    m_server.Say(In::EquipmentSet{.agent = OWN, .slot = 0, .item = sack});
    FrSendMessage(m_opened, GmAgentMsg{OWN});
    EXPECT_EQ(Dresser::s_worn[0], sack);
}

// --- The roster ---

class GmRosterTest : public WindowTest
{
protected:
    GmRosterTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PLAYER, .agent = OWN, .name = u"Ana"});
        m_server.Say(In::PartyBegin{.party = PARTY});
        for (const PlayerId player : {PLAYER, MIRA})
            m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = player, .bits = 1});
        m_server.Say(In::PartyEnd{.party = PARTY});
        m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = 1});
        Join(HERO);
    }
    void Join(AgentId hero, PlayerId player = PLAYER)
    {
        m_server.Say(
            In::HeroJoin{.party = PARTY, .player = player, .agent = hero, .hero = HeroId{IdNumber(hero) - 10}});
    }
    // The members in their places.
    std::string Members() const
    {
        std::string all;
        for (const FrameId portrait : FrGetChildren(m_opened))
            all += FrGetChildId(portrait) < FIRST_MEMBER ? "-"
                                                         : std::to_string(FrGetChildId(portrait) - FIRST_MEMBER) + " ";
        return all;
    }

    GameServer m_server;
};

TEST_F(GmRosterTest, AllRostersShowTheSameChoice)
{
    const FrameId other = Open(GmPosseRosterProc, 0, {}, {400, 80});
    Open(GmPosseRosterProc, 0, {}, {400, 80});
    EXPECT_EQ(Members(), "7 20 ------");
    Join(OTHER_HERO);
    Join(STRANGER, MIRA);
    EXPECT_EQ(Members(), "7 20 ------") << "however many come, they are looked through once for a picture";
    m_user.Wait(0.1f);
    EXPECT_EQ(Members(), "7 20 21 -----") << "heroes of others don't belong to it";

    FrSendMessage(other, GmRosterChooseMsg{OTHER_HERO});
    EXPECT_EQ(FrSendMessage(m_opened, GmRosterGetMsg{}).agent, OTHER_HERO);
    EXPECT_EQ(TakeHeard(), "0GmRosterChosen 0GmRosterChosen") << "both owners are told";
    FrSendMessage(other, GmRosterChooseMsg{STRANGER});
    EXPECT_EQ(FrSendMessage(m_opened, GmRosterGetMsg{}).agent, OTHER_HERO);

    m_server.Say(In::HeroLeave{.party = PARTY, .player = PLAYER, .agent = OTHER_HERO});
    EXPECT_EQ(FrSendMessage(m_opened, GmRosterGetMsg{}).agent, OWN) << "whoever has left isn't chosen any more";
    m_user.Wait(0.1f);
    EXPECT_EQ(Members(), "7 20 ------");

    for (uint32_t more = 0; more < 20; ++more)
        m_server.Say(In::HeroJoin{.party = PARTY, .player = PLAYER, .agent = AgentId{30 + more}, .hero = HeroId{1}});
    m_user.Wait(0.1f);
    EXPECT_EQ(Members(), "7 20 30 31 32 33 34 35 ") << "as many as there is room for";
}
