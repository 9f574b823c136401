#include "../../../tools/Support/Pockets.h"
#include "AgentView/AvInt.h"
#include "Client/Account/AcctCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Friend/Friend.h"
#include "Client/Guild/GuCli.h"
#include "Client/Trade/TrdCli.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Terrain/TrnInt.h"
#include "Events/AgentEvents.h"
#include "Events/ChatEvents.h"
#include "Events/ControlEvents.h"
#include "Events/GuildEvents.h"
#include "Events/ItemEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Game/ViewFixture.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/PostProc.h"
#include "Map/Terrain/TerrainFixture.h"
#include "Messages/GuildFlags.h"
#include "Messages/ReportFlags.h"
#include "Platform/Pref/PrApi.h"
#include "Support/Allocations.h"
#include "Support/TestRoot.h"
#include "Text/ActionNames.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlEdit.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Frame/FrKey.h"
#include "Ui/Game/Chat/GmChat.h"
#include "Ui/Game/Map/MpWorld.h"
#include "Ui/Game/Menu/GmStartMenu.h"
#include "Ui/Game/Menu/GmStartMenuIcon.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/View/GmWorld.h"

namespace
{
constexpr AgentId OWN{11}, FOE{20}, PERSON{21};     // what is carried belongs to Pockets::OWNER
constexpr PlayerId PLAYER{1};
constexpr uint32_t OWN_SIDE = 0x1234, FOES = 0x666F6573, NOBODYS_FOES = 0x6E6F6E63, ANIMALS = 0x616E696D;
constexpr Vec2 PLACE = {3000, 3000};

// Somebody armed, with a foe and a peaceful person ahead.
class GmViewTest : public ViewTest
{
protected:
    GmViewTest()
    {
        m_server.Enter(InstanceKind::FIELD);
        m_server.Say(In::OwnTag{.tag = OWN_SIDE});
        m_server.Say(In::PlayerJoin{.player = PLAYER, .agent = OWN, .name = u"Ana"});
        Spawn(OWN, CharCliPlayerDefinition(PLAYER), PLACE, OWN_SIDE);
        m_server.Say(In::AgentReport{.agent = OWN, .flags = REPORT_IS_OWN | REPORT_IS_FIRST});
        m_pockets.Put(m_pockets.Make({.type = ITEM_TYPE_BLADE, .flags = ITEM_WEAPON}), Pockets::EQUIPMENT, 0);
        m_server.Say(In::NpcDefine{.definition = 1, .modelFile = FileId{420100}});
        Spawn(FOE, CharCliNpcDefinition(1), PLACE + Vec2{300, 90}, FOES);
        Spawn(PERSON, CharCliNpcDefinition(1), PLACE + Vec2{300, -90}, NOBODYS_FOES);
    }
    ~GmViewTest() override { AgRemoveAllAgents(true); }

    void Spawn(AgentId agent, DefinitionId definition, const Vec2& place, uint32_t tag)
    {
        m_server.Say(In::AgentSpawn{.agent = agent,
                                    .spawnValue = IdNumber(definition),
                                    .type = 1,
                                    .place = PathPos{place.x, place.y, 0},
                                    .facing = {1, 0},
                                    .speedFactor = 1,
                                    .radius = 12,
                                    .tag = tag});
    }

    // One that comes where the frame is, and would stay there.
    bool ANoticeCovers(FrameId frame)
    {
        const auto find = [](FrameId one)
        {
            const FrMetrics place = FrGetMetrics(one);
            return RectFromPosSize(FrMapPoint(FrGetParent(one), place.position, GmViewGetFrame()),
                                   {place.size.width, place.size.height});
        };
        const FrameId queue = GmViewFind(GmChild::NOTICE);
        const Rect covered = find(frame);
        EXPECT_GT(covered.x1, covered.x0);
        FrSetPlacement(queue, covered);
        GamePost(NoticeLine{CodedText(TEXT_CANCEL)});
        const FrameId notice = FrGetRelative(queue, FrRelative::FIRST);
        for (int i = 0; i < 4; ++i)
            ShowFrame(0.6f);
        EXPECT_GT(FrGetAlpha(notice), 0.9f);
        const Rect place = find(notice);
        return place.x0 < covered.x1 && covered.x0 < place.x1 && place.y0 < covered.y1 && covered.y0 < place.y1;
    }

    // Where it is on the screen. Nobody is a place on the ground.
    void MoveTo(AgentId agent)
    {
        const Vec2 point = FindPoint(agent == AgentId{} ? Vec3{PLACE.x + 200, PLACE.y, 0}
                                                        : AvAgentGetPosition(agent) - Vec3{0, 0, 20});
        Move((point.x + 1) / 2 * SIDE, (point.y + 1) / 2 * SIDE);
    }
    static Vec2 FindPoint(Vec3 place)     // -1 to 1 across the view
    {
        GmCamAim();
        GrTransTransformPoints(GR_TRANS_VIEW, false, {&place, 1});
        GrTransTransformPoints(GR_TRANS_PROJECTION, false, {&place, 1});
        return {place.x / place.z, place.y / place.z};
    }

    static std::string Deeds()
    {
        const std::pair<const char*, size_t> DEEDS[] = {
            {"attacks ", GameServer::CountSent<Out::Attack>()},
            {"talks ", GameServer::CountSent<Out::NpcInteract>()},
            {"goes ", GameServer::CountSent<Out::MoveTo>() + GameServer::CountSent<Out::MoveToward>()},
        };
        std::string all;
        for (const auto& [word, count] : DEEDS)
            for (size_t i = 0; i < count; ++i)
                all += word;
        return all;
    }

    Pockets m_pockets{m_server};
};

class Listener : public CtlInstance
{
public:
    void Hear(const LeaveWanted& in) { s_heard += in.isWanted ? "leave " : "stay "; }
    void HearLine(const ChatLine&) { s_heard += "line "; }
    void SeeName(const TagChanged& in) { s_nameColors[in.agent] = in.color; }

    static inline std::string s_heard;
    static inline std::map<AgentId, uint32_t> s_nameColors;
};
constexpr FrRow<Listener> LISTENER_ROWS[] = {FrHear<LeaveWanted, &Listener::Hear>,
                                             FrHear<ChatLine, &Listener::HearLine>,
                                             FrHear<TagChanged, &Listener::SeeName>};
constinit const FrClass LISTENER = {.rows = LISTENER_ROWS};
}

// The client forgets guilds whose people have gone.
TEST_F(GmViewTest, TagsOfThoseInSightStayWhileThousandsOfGuildsPass)
{
    constexpr GuildId SEEN{10}, GONE{11}, LAST{9999};
    m_server.Say(In::AgentEvent{.eventKind = AgentEventKind::GUILD, .agent = FOE, .value = IdNumber(SEEN)});
    for (uint32_t i = IdNumber(SEEN); i <= IdNumber(LAST); ++i)
        m_server.Say(In::GuildDescribe{.guild = GuildId{i}, .name = u"Home", .tag = u"HOME"});
    EXPECT_TRUE(GuCliGuildGetTag(SEEN));
    EXPECT_FALSE(GuCliGuildGetTag(GONE));
    EXPECT_TRUE(GuCliGuildGetTag(LAST));
}

// Who greets may not be there yet. But a server may name thousands who never come.
TEST_F(GmViewTest, OnlySomeHundredsSpeakAtATime)
{
    constexpr uint32_t BUBBLES = 0x2000000;
    OpenView();
    const std::u16string greeting{CodedText(TEXT_CANCEL)};
    const auto countBubbles = [](uint32_t agents)
    {
        uint32_t count = 0;
        for (uint32_t agent = 100; agent < 100 + agents; ++agent)
            count += FrIsValid(FrGetChild(GmViewGetFrame(), BUBBLES + agent));
        return count;
    };
    const auto greet = [&](uint32_t agents)
    {
        for (uint32_t agent = 100; agent < 100 + agents; ++agent)
            m_server.Say(In::AgentBubble{.agent = AgentId{agent}, .text = greeting.c_str()});
        ShowFrame(0.1f);
        return countBubbles(agents);
    };
    m_server.Say(In::AgentBubble{.agent = FOE, .text = greeting.c_str()});
    EXPECT_EQ(greet(50), 50u);
    ShowFrame(0.1f);
    EXPECT_TRUE(FrIsVisible(FrGetChild(GmViewGetFrame(), BUBBLES + IdNumber(FOE)))) << "who is in sight";
    EXPECT_LT(greet(2000), 1000u);
}

// Enemies ahead are chosen by themselves; their names would stand on empty ground.
TEST_F(GmViewTest, NoNameShowsThroughAHillUnlessItIsAskedFor)
{
    constexpr uint32_t NAMES = 0x3000000;
    const std::u16string foe{CodedText(TEXT_CANCEL)};
    m_server.Say(In::AgentName{.agent = FOE, .name = foe.c_str()});
    OpenView();
    for (const bool on : {false, true})     // the view knows the tags that come while it is open
        AvSelectSetAutoTarget(on);
    Move(1, 1);     // the mouse asks for names, too
    const auto opacity = [&]
    {
        for (int i = 0; i < 5; ++i)
            ShowFrame(0.1f);
        const FrameId name = FrGetChild(GmViewGetFrame(), NAMES + IdNumber(FOE));
        return FrIsValid(name) ? FrFind(name)->alpha : -1;
    };
    EXPECT_EQ(opacity(), 1);
    EXPECT_EQ(AvSelectGetSecondary(), FOE);
    Terrain& terrain = *MapGetCurrent()->terrain;
    const auto ridge = static_cast<uint32_t>((PLACE.x + 150 - terrain.rect.x0) / MAP_CELL);
    Shape(terrain, [&](uint32_t column, uint32_t) { return column == ridge ? -600.0f : 0.0f; });
    EXPECT_EQ(opacity(), 0);
    AvSelectSetTarget(FOE);
    EXPECT_EQ(opacity(), 1);
}

// They are nobody's enemies, so that none is chosen by itself.
TEST_F(GmViewTest, SkillsStrikeAnAnimalThatWasChosen)
{
    constexpr AgentId BEAR{22};
    constexpr SkillId GASH{150};
    Spawn(BEAR, CharCliNpcDefinition(1), PLACE + Vec2{80, 0}, ANIMALS);
    m_server.Say(In::ChapterMasks{.masks = {0xFF, 0xFF, 0xFF, 0xFF}});
    m_server.Say(In::SkillBarLoad{.agent = OWN, .skills = {1, {GASH}}, .copies = {1, {0}}, .isNew = true});
    const FrameId view = OpenView();
    ShowFrame(1);
    FrSendMessage(view, FrKeyDownMsg{{ACTION_NEAREST_FRIEND}});
    EXPECT_EQ(AvSelectGetTarget(), PERSON) << "though the bear is nearer";
    for (const AgentId chosen : {BEAR, AgentId{}, PERSON})
    {
        AvSelectSetTarget(chosen);
        FrSendMessage(view, FrKeyDownMsg{{ACTION_USE_SKILL}});
        EXPECT_EQ(GameServer::Sent<Out::AttackSkillUse>().target, chosen == BEAR ? BEAR : FOE);
    }
    AvSelectSetTarget(BEAR);
    m_server.Say(In::AgentStateFlags{.agent = BEAR, .flags = CHAR_DEAD});
    FrSendMessage(view, FrKeyDownMsg{{ACTION_USE_SKILL}});
    EXPECT_EQ(GameServer::Sent<Out::AttackSkillUse>().target, FOE);
}

TEST_F(GmViewTest, OnePressOneDeed)
{
    enum With
    {
        NOTHING,
        NO_ACTIONS = 1,     // preferences
        NO_WALKING = 2,
        ONLY_CHOOSES = 4,     // a key that is held
        TWICE = 8,
        BY_KEY = 16,     // after a click
        RIGHT = 32,
        DEAD = 64
    };
    constexpr uint32_t ACT = 128, CHOOSE_ONLY = 208, IS_DEAD = 0x10;
    const struct
    {
        AgentId under;
        int with;
        AgentId chosen;
        const char* deeds;
    } CASES[] = {
        {FOE, NOTHING, FOE, "attacks "},
        {FOE, NO_ACTIONS, FOE, ""},
        {FOE, NO_ACTIONS | TWICE, FOE, "attacks "},
        {FOE, NO_ACTIONS | BY_KEY, FOE, "attacks "},
        {FOE, ONLY_CHOOSES, FOE, ""},
        {FOE, RIGHT, {}, ""},
        {PERSON, NOTHING, PERSON, ""},
        {PERSON, TWICE, PERSON, "talks "},
        {PERSON, BY_KEY, PERSON, "talks "},
        {{}, NO_WALKING, {}, ""},
        {{}, ONLY_CHOOSES, {}, ""},
        {{}, RIGHT, {}, ""},
        {{}, NOTHING, {}, "goes "},
        {FOE, DEAD, FOE, ""},
        {{}, DEAD, {}, ""},
    };
    const FrameId view = OpenView();
    for (int frame = 0; frame < 60; ++frame)
    {
        GmCamWheel(frame < 20 ? -1 : frame < 24);     // the distance is the player's, and lasts
        ShowFrame(0.1f);
    }
    for (const auto& [under, with, chosen, deeds] : CASES)
    {
        SCOPED_TRACE(std::to_string(IdNumber(under)) + " with " + std::to_string(with));
        PrSetFlag(PR_FLAG_MOUSE_ACTION, !(with & NO_ACTIONS));
        PrSetFlag(PR_FLAG_MOUSE_WALK, !(with & NO_WALKING));
        if (with & DEAD)
        {
            m_server.Say(In::AgentStateFlags{.agent = OWN, .flags = IS_DEAD});
            ShowFrame(0.1f);
        }
        if (with & ONLY_CHOOSES)
            FrSendMessage(view, FrKeyDownMsg{{CHOOSE_ONLY}});
        AvSelectSetTarget({});
        GameServer::ForgetSent();

        MoveTo(under);
        m_user.Click(with & RIGHT ? OsMouseButton::RIGHT : OsMouseButton::LEFT);
        if (with & TWICE)
        {
            m_user.Press(OsMouseButton::LEFT, true);
            m_user.Release();
        }
        if (with & BY_KEY)
            FrSendMessage(view, FrKeyDownMsg{{ACT}});
        EXPECT_EQ(AvSelectGetTarget(), chosen);
        EXPECT_EQ(Deeds(), deeds);
        FrSendMessage(view, FrKeyUpMsg{{CHOOSE_ONLY}});
    }
}

TEST_F(GmViewTest, BothButtonsRunWhicheverIsPressedFirst)
{
    constexpr OsMouseButton LEFT = OsMouseButton::LEFT, RIGHT = OsMouseButton::RIGHT;
    const struct
    {
        OsMouseButton first, second;
        AgentId under;
        bool clicksWalk, runs;
    } CASES[] = {
        {RIGHT, LEFT, {}, false, true},    {LEFT, RIGHT, {}, false, true},  {LEFT, RIGHT, PERSON, false, true},
        {LEFT, RIGHT, PERSON, true, true}, {LEFT, RIGHT, FOE, true, false},     // the attack goes on
    };
    TimeUseContextClocks(true);
    OpenView();
    ShowFrame(0.1f);
    for (const auto& [first, second, under, clicksWalk, runs] : CASES)
    {
        SCOPED_TRACE(std::to_string(IdNumber(under)) + (clicksWalk ? " with clicks" : " by keys"));
        PrSetFlag(PR_FLAG_MOUSE_WALK, clicksWalk);
        MoveTo(under);
        GameServer::ForgetSent();
        m_user.Press(first);
        m_user.Press(second);
        ShowFrame(0.1f);
        EXPECT_EQ(GameServer::CountSent<Out::Walk>() > 0, runs);

        // The left one alone leads nobody who walks by keys only.
        m_user.Release(RIGHT);
        ShowFrame(0.1f);
        GameServer::ForgetSent();
        MoveTo(FOE);
        TimeAdvance(1000);
        ShowFrame(0.1f);
        EXPECT_EQ(GameServer::CountSent<Out::Walk>() > 0, clicksWalk && runs);
        m_user.Release(LEFT);
        ShowFrame(0.1f);
    }
    TimeUseContextClocks(false);
}

// In a crowd, names shift all the time.
TEST_F(GmViewTest, TwoClicksOnNamesMeanWhomTheFirstOneMet)
{
    OpenView();
    ShowFrame(0.1f);
    GamePost(AgentChosen{CHOSEN_BY_CLICK, PERSON});
    GamePost(AgentChosen{CHOSEN_BY_CLICK | CHOSEN_TWICE, FOE});
    EXPECT_EQ(AvSelectGetTarget(), PERSON);
    EXPECT_EQ(Deeds(), "talks ");
}

// Some systems report the right Alt key of many keyboards as Ctrl and Alt.
TEST_F(GmViewTest, CtrlTellsThePartyButNotTheRightAltKey)
{
    const FrameId view = OpenView();
    ShowFrame(0.1f);
    AvSelectSetTarget(FOE);
    m_user.KeyDown(KEY_CTRL);
    for (const bool calls : {true, false})
    {
        FrSendMessage(view, FrKeyDownMsg{{ACTION_INTERACT}});
        EXPECT_EQ(GameServer::Sent<Out::Attack>().call, calls);
        m_user.KeyDown(KEY_RIGHT_ALT);
    }
    m_user.KeyUp(KEY_RIGHT_ALT);
    m_user.KeyUp(KEY_CTRL);
}

TEST_F(GmViewTest, NobodyUnderAWindowIsHighlighted)
{
    const FrameId view = OpenView();
    const auto show = [&]
    {
        for (int frame = 0; frame < 8; ++frame)
            ShowFrame(0.1f);
        return AvSelectGetHover();
    };
    show();
    MoveTo(FOE);
    EXPECT_EQ(show(), FOE);
    const FrameId window = FrCreate(view, {.proc = &LISTENER, .style = FR_STYLE_WINDOW | FR_STYLE_FILL});
    FrSetMouseMask(window, FR_MOUSE_HOVER);
    show();
    MoveTo(FOE);
    EXPECT_EQ(show(), AgentId{});
}

// The server says how fast they fill, and nothing more until that changes.
TEST_F(GmViewTest, ProgressGoesOnByItself)
{
    m_server.Say(In::ProgressCreate{.slot = 0, .rate = 0.25f, .fraction = 0.25f});
    OpenView();
    m_user.Wait(1);
    ASSERT_TRUE(MsCliProgressGet(0));
    EXPECT_NEAR(MsCliProgressGet(0)->fraction, 0.5f, 0.03f);
    m_server.Say(In::ProgressRemove{.slot = 0});
}

TEST_F(GmViewTest, BeginsWithWhatIsThere)
{
    const auto say = [&](uint32_t id, TextId text)
    {
        In::Hint hint{.hint = id, .seconds = 60};
        hint.text = static_cast<const char16_t*>(CodedText(text));
        m_server.Say(hint);
    };
    say(1, TEXT_ONE_CLICK_IS_ENOUGH);
    say(2, TEXT_CANCEL);
    m_server.Say(In::HintRemove{.hint = 2});
    CtWhisperPartnerAdd(u"Mira");
    const auto isOffered = []
    {
        const std::vector<char16_t> names = CtNameListCopy();
        return std::u16string(names.begin(), names.end()).find(u"Mira") != std::u16string::npos;
    };
    EXPECT_FALSE(isOffered());

    for (const bool isFirst : {true, false})
    {
        const FrameId view = OpenView();
        for (int frame = 0; frame < 20; ++frame)
        {
            ShowFrame(0.1f);
            Settle();
        }
        const std::string hints = Read(GmViewFind(GmChild::HINT));
        EXPECT_EQ(hints.empty(), !isFirst) << hints;
        EXPECT_EQ(hints.find("Cancel"), std::string::npos);
        EXPECT_TRUE(isOffered()) << "as a name that the chat completes";
        FrDestroy(view);
    }
}

// On whichever side of the player that is.
TEST_F(GmViewTest, WhoSpeaksStaysBesideTheWindow)
{
    OpenView();
    ShowFrame(0.1f);
    for (const AgentId agent : {FOE, PERSON})
    {
        GamePost(Conversation{true, agent, CodedText(TEXT_CANCEL)});
        ShowFrame(0.1f);
        const FrMetrics window = FrGetMetrics(GmWindowFind(GmWindow::NPC_INTERACT));
        const float middle = window.position.x + window.size.width / 2 - window.parent.width / 2;
        EXPECT_LT(middle * FindPoint(AvAgentGetPosition(agent)).x, 0) << IdNumber(agent);
    }
}

TEST_F(GmViewTest, WhoHasFallenReadsByWhat)
{
    OpenView();
    ShowFrame(0.1f);
    const FrMetrics hint = FrGetMetrics(GmViewFind(GmChild::HINT)),
                    blows = FrGetMetrics(GmViewFind(GmChild::DAMAGE_MONITOR)),
                    upkeep = FrGetMetrics(GmViewFind(GmChild::SKILL_UPKEEP));
    EXPECT_LE(hint.position.y + hint.size.height, blows.position.y) << "a hint comes at the same time";
    EXPECT_GE(hint.position.y, upkeep.position.y + upkeep.size.height) << "and covers no skill that is kept up";
}

TEST_F(GmViewTest, NoticesLeaveTheOwnFigureFree)
{
    constexpr float HALF_FIGURE = 50;
    OpenView();
    GamePost(MapReached{MsCliGetMapId(), 1});
    ShowFrame(0.1f);
    for (const GmChild queue : {GmChild::BLURB, GmChild::HINT, GmChild::SPEECH, GmChild::SPEECH_2, GmChild::UNLOCK})
    {
        const FrMetrics place = FrGetMetrics(GmViewFind(queue));
        EXPECT_GE(place.position.x, place.parent.width / 2 + HALF_FIGURE) << uint32_t(queue);
    }
}

// Also on the second map, where the camera begins anew.
TEST_F(GmViewTest, EachWayOfTheCameraHasAView)
{
    constexpr GmCamRequest WAYS[] = {GmCamRequest::COUNT,    GmCamRequest::WALKING, GmCamRequest::AUTO_WALK,
                                     GmCamRequest::PAIR,     GmCamRequest::ORBIT,   GmCamRequest::FREE_FLIGHT,
                                     GmCamRequest::OBSERVER, GmCamRequest::DIRECTOR};
    for (const GmCamRequest way : WAYS)
    {
        const FrameId view = OpenView();
        if (way != GmCamRequest::COUNT)     // else it follows
            GmCamSetRequest(way, true);
        for (int frame = 0; frame < 5; ++frame)
        {
            const GmCamView& seen = GmCamUpdate(0.1f);
            const float distance = std::sqrt(Vec3LengthSquared(seen.target - seen.eye));
            EXPECT_TRUE(distance > 10 && distance < 3000) << distance << " in way " << uint32_t(way);
        }
        FrDestroy(view);
    }
}

// As long as one runs, keys do nothing.
TEST_F(GmViewTest, ASceneEndsAlsoForWhoeverLooksElsewhere)
{
    OpenView();
    for (const GmCamRequest way : {GmCamRequest::CINEMATIC, GmCamRequest::FREE_FLIGHT, GmCamRequest::OBSERVER})
    {
        GmCamSetRequest(way, true);
        m_server.Say(In::CinematicStartEmpty{});
        m_server.Say(In::CinematicMayEnd{});
        EXPECT_TRUE(CiCliIsRunning());
        ShowFrame(0.1f);
        EXPECT_FALSE(CiCliIsRunning()) << "way " << uint32_t(way);
        GmCamSetRequest(way, false);
    }
}

// Else the rest of the line would walk and use skills.
TEST_F(GmViewTest, WhoeverWritesGoesOnAfterAScene)
{
    OpenView();
    const FrameId chat = GmViewFind(GmChild::CHAT);
    for (const auto& [before, after] : {std::pair{u"hel", u"lo"}, {u"", u"hello"}})
    {
        FrSendMessage(chat, GmChatQuickMsg{});
        FrSendMessage(chat, GmChatFocusMsg{});
        const FrameId box = FrGetKeyFocus();
        m_user.Type(before);
        m_server.Say(In::CinematicStartEmpty{});
        for (int frame = 0; frame < 10; ++frame)
            ShowFrame(0.1f);
        m_user.Type(u"wasd");
        m_server.Say(In::CinematicMayEnd{});
        ShowFrame(0.1f);
        m_user.Type(after);
        EXPECT_EQ(CtlEditGetText(box), u"hello");
        m_user.Key(KEY_ESCAPE);
        ShowFrame(0.1f);
    }
}

// An effect may lie on somebody twice.
TEST_F(GmViewTest, TheCameraIsHighAsLongAsAnEffectWantsIt)
{
    constexpr SkillId HIGH{2504};
    OpenView();
    const auto heightAfter = [&](const auto& message)
    {
        m_server.Say(message);
        for (int frame = 0; frame < 40; ++frame)
            ShowFrame(0.1f);
        return GmCamUpdate(0.1f).target.z;
    };
    const float usual = heightAfter(In::BuffTargetAdd{.target = OWN, .skill = SkillId{1}, .buff = BuffId{1}});
    const float high = heightAfter(In::BuffTargetAdd{.target = OWN, .skill = HIGH, .buff = BuffId{2}});
    EXPECT_GT(std::abs(high - usual), 50);
    EXPECT_NEAR(heightAfter(In::BuffTargetAdd{.target = OWN, .skill = HIGH, .buff = BuffId{3}}), high, 1);
    EXPECT_NEAR(heightAfter(In::BuffTargetRemove{.target = OWN, .buff = BuffId{2}}), high, 1);
    EXPECT_NEAR(heightAfter(In::BuffTargetRemove{.target = OWN, .buff = BuffId{3}}), usual, 1);
}

// Through its own eyes nobody sees itself, but from above.
TEST_F(GmViewTest, WhoeverIsLookedAtFromAboveIsSeen)
{
    OpenView();
    const auto after = [&](int32_t steps)
    {
        for (int frame = 0; frame < 30; ++frame)
        {
            GmCamWheel(steps);
            ShowFrame(0.1f);
        }
        return AvManagerFindView(OWN)->opacityLevel;
    };
    EXPECT_EQ(after(1), 0);
    m_server.Say(In::BuffTargetAdd{.target = OWN, .skill = SkillId{2504}, .buff = BuffId{2}});
    EXPECT_EQ(after(0), 255);
    after(-1);     // what the player chose lasts
}

TEST_F(GmViewTest, InTownsTheWorldTakesSkillsOffTheirBar)
{
    constexpr uint32_t SLOT = 2;
    constexpr struct
    {
        InstanceKind kind;
        uint32_t slot;
        uint32_t answer;
    } CASES[] = {{InstanceKind::TOWN, SLOT, GM_DRAG_TAKEN},
                 {InstanceKind::TOWN, GmDragSkill::NO_SLOT, GM_DRAG_REFUSED},
                 {InstanceKind::FIELD, SLOT, GM_DRAG_REFUSED}};
    const FrameId view = OpenView();
    for (const auto& c : CASES)
    {
        m_server.Enter(c.kind);
        GmDragSkill dragged = {SkillId{1}, OWN, c.slot};
        const FrDrag drag = {{&FR_TYPE<GmDragSkill>, &dragged}};
        EXPECT_EQ(FrSendMessage(view, FrDragOverMsg{drag}).answer, c.answer) << uint32_t(c.kind) << " " << c.slot;
    }
}

TEST_F(GmViewTest, OnlyTheOwnPartyIsMet)
{
    constexpr PartyId OWN_PARTY{5}, OTHERS{6};
    constexpr PlayerId MIRA{2}, ODO{3}, TAM{4};
    OpenView();
    m_server.Say(In::PlayerDefine{.player = MIRA, .name = u"Mira [MOON]"});
    m_server.Say(In::PlayerDefine{.player = ODO, .name = u"Odo"});
    for (const auto& [party, player] : {std::pair{OWN_PARTY, PLAYER}, {OTHERS, TAM}})
    {
        m_server.Say(In::PartyBegin{.party = party});
        m_server.Say(In::PartyPlayerAdd{.party = party, .player = player, .bits = 1});
        m_server.Say(In::PartyEnd{.party = party});
    }
    m_server.Say(In::PartyOwn{.party = OWN_PARTY});
    m_server.Say(In::PartyPlayerAdd{.party = OWN_PARTY, .player = MIRA, .bits = 1});
    m_server.Say(In::PartyPlayerAdd{.party = OTHERS, .player = ODO, .bits = 1});
    EXPECT_TRUE(FriendListFind(u"Mira")) << "by her name alone";
    EXPECT_FALSE(FriendListFind(u"Odo"));

    // Who was there before the map was loaded.
    FriendListRemove(FriendListFind(u"Mira")->slot);
    FrDestroy(GmViewGetFrame());
    OpenView();
    EXPECT_FALSE(FriendListFind(u"Mira")) << "all are looked for once before a picture";
    ShowFrame(0.1f);
    EXPECT_TRUE(FriendListFind(u"Mira"));
}

// Others may join while one writes down whom else to invite.
TEST_F(GmViewTest, NamesToInviteStayWhenSomebodyJoins)
{
    constexpr PartyId OWN_PARTY{5}, ANOTHER{6};
    m_server.Enter(InstanceKind::TOWN);
    const auto gather = [&](PartyId party)
    {
        m_server.Say(In::PartyBegin{.party = party});
        m_server.Say(In::PartyPlayerAdd{.party = party, .player = PLAYER, .bits = 1});
        m_server.Say(In::PartyEnd{.party = party});
        m_server.Say(In::PartyOwn{.party = party, .isLeader = 1});
        ShowFrame(0.1f);
        return At(u"Party", u"Town", u"EditInvite");
    };
    m_opened = OpenView();
    const FrameId name = gather(OWN_PARTY);
    CtlEditSetText(name, u"Mi");
    FrSetKeyFocus(name);
    EXPECT_EQ(gather(OWN_PARTY), name);
    EXPECT_EQ(CtlEditGetText(name), u"Mi");
    EXPECT_EQ(FrGetKeyFocus(), name);
    EXPECT_EQ(CtlEditGetText(gather(ANOTHER)), u"");
}

TEST_F(GmViewTest, OrdersStayBehindOtherWindowsInAnotherParty)
{
    constexpr HeroId HERO{4};
    constexpr AgentId HERO_AGENT{12};
    OpenView();
    m_server.Say(In::HeroDataAdd{.data = {.hero = HERO, .level = 10}});
    m_server.Say(In::HeroActivate{.hero = HERO, .agent = HERO_AGENT, .mode = 1});
    const auto gather = [&](PartyId party)
    {
        m_server.Say(In::PartyBegin{.party = party});
        m_server.Say(In::PartyPlayerAdd{.party = party, .player = PLAYER, .bits = 1});
        m_server.Say(In::HeroJoin{.party = party, .player = PLAYER, .agent = HERO_AGENT, .hero = HERO});
        m_server.Say(In::PartyEnd{.party = party});
        m_server.Say(In::PartyOwn{.party = party, .isLeader = 1});
    };
    gather(PartyId{5});
    GamePost(CommanderOpen{HERO});
    const FrameId orders = GmWindowFind(GmWindow::AGENT_COMMANDER);
    const FrameId search = GmWindowOpen(GmWindow::PARTY_SEARCH);
    gather(PartyId{6});
    ShowFrame(0.1f);
    ASSERT_TRUE(FrIsValid(orders));
    EXPECT_GT(FrCacheGetDepth(*FrFind(search)), FrCacheGetDepth(*FrFind(orders)));
}

// The window may still be open from before.
TEST_F(GmViewTest, SkillsAreSavedOfTheOneWhoIsChosenLast)
{
    constexpr uint32_t NAME = 1, SAVE = 5;
    const TestRoot root;     // for the file
    m_server.Say(In::ProfessionSet{.agent = OWN, .primary = ProfessionId{1}});
    m_server.Say(In::ProfessionSet{.agent = PERSON, .primary = ProfessionId{2}});
    OpenView();
    for (const AgentId agent : {OWN, PERSON})
        GamePost(TemplateSaveWanted{.isEquipment = false, .agent = agent});
    ShowFrame(0.1f);
    const FrameId window = GmWindowFind(GmWindow::TEMPLATE_SAVE_SKILLS);
    Type(FrGetChild(window, NAME), u"Bow");
    ShowFrame(0.1f);
    Click(FrGetChild(window, SAVE));
    const uint32_t id = AcctCliTemplateFind(AcctTemplateKind::SKILLS, u"Bow");
    AcctSkillTemplate saved{};
    EXPECT_EQ(AcctCliTemplateGetSkill(id, saved), AcctTemplateResult::DONE);
    EXPECT_EQ(saved.primary, ProfessionId{2});
    AcctCliTemplateDelete(id);
}

// To the server an answer means the skill that it has named last.
TEST_F(GmViewTest, OnlyTheLastOfferedSkillIsAnswered)
{
    OpenView();
    for (const uint32_t skill : {150, 151})
        m_server.Say(In::SkillTest{.agent = OWN, .skill = SkillId{skill}});
    EXPECT_EQ(m_server.CountSent<Out::SkillPlaceAnswer>(), 0u);
    GmWindowClose(GmWindow::SKILL_PLACE);
    EXPECT_EQ(m_server.CountSent<Out::SkillPlaceAnswer>(), 1u);
}

TEST_F(GmViewTest, NobodyIsAskedForAnUpgradeThatHeDoesNotWant)
{
    OpenView();
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE}), edge = m_pockets.Add({.type = ITEM_TYPE_UPGRADE});
    m_server.Say(In::UpgradeShow{});
    EXPECT_FALSE(FrIsValid(GmWindowFind(GmWindow::ITEM_UPGRADE)));
    GamePost(UpgradeWanted{.target = blade, .component = edge});
    m_server.Say(In::UpgradeShow{});
    EXPECT_TRUE(FrIsValid(GmWindowFind(GmWindow::ITEM_UPGRADE)));
}

// Also when one clicks once more on "Learn", or speaks to the trainer again.
TEST_F(GmViewTest, ATrainerLeavesTheQuestionInFront)
{
    constexpr uint32_t TRAINER = 10;
    OpenView();
    const auto meet = [&]
    {
        m_server.Say(In::VendorAgent{.agent = PERSON});
        m_server.Say(In::VendorSkills{.kind = TRAINER});
        return GmWindowFind(GmWindow::VENDOR);
    };
    const auto isInFront = [&](FrameId trainer)
    {
        ShowFrame(0.1f);
        return FrCacheGetDepth(*FrFind(GmWindowFind(GmWindow::SKILL_PLACE))) > FrCacheGetDepth(*FrFind(trainer));
    };
    const FrameId trainer = meet();
    m_server.Say(In::SkillTest{.agent = OWN, .skill = SkillId{150}});
    FrActivate(trainer);
    EXPECT_TRUE(isInFront(trainer));
    EXPECT_TRUE(isInFront(meet()));
    GmWindowClose(GmWindow::SKILL_PLACE);
    EXPECT_TRUE(FrIsValid(GmWindowFind(GmWindow::VENDOR)));
}

// The end of the first mission brings both, the level last.
TEST_F(GmViewTest, TheSkillsThatALevelShowsLeaveAnAnnouncementInFront)
{
    In::PointCounters all{};
    all.counters[COUNTER_LEVEL] = 1;
    m_server.Say(all);
    OpenView();
    const std::u16string text{CodedText(TEXT_CANCEL)};
    m_server.Say(In::Announcement{.text = text.c_str()});
    m_server.Say(In::PointCounterAdd{.counter = COUNTER_LEVEL, .amount = 1});
    ShowFrame(0.1f);
    const auto depthOf = [](GmWindow window)
    {
        const FrFrame* frame = FrFind(GmWindowFind(window));
        return frame ? int64_t{FrCacheGetDepth(*frame)} : -1;
    };
    ASSERT_GE(depthOf(GmWindow::DECK_BUILDER), 0);
    EXPECT_GT(depthOf(GmWindow::ANNOUNCEMENT), depthOf(GmWindow::DECK_BUILDER));
}

TEST_F(GmViewTest, AClickOnSomebodyEndsTheWalkByKeys)
{
    const FrameId view = OpenView();
    FrSendMessage(view, FrKeyDownMsg{{ACTION_WALK}});
    ShowFrame(0.1f);
    EXPECT_GT(GameServer::CountSent<Out::Walk>(), 0u);
    MoveTo(FOE);
    GameServer::ForgetSent();
    m_user.Click();
    ShowFrame(0.1f);
    ShowFrame(0.1f);
    EXPECT_EQ(Deeds(), "attacks ");
    EXPECT_EQ(GameServer::CountSent<Out::Walk>(), 0u) << "that would break off the attack";
}

// Whoever sets out after the first click sees somebody else there at the second.
TEST_F(GmViewTest, TwoClicksMeanOnePerson)
{
    OpenView();
    ShowFrame(0.1f);
    MoveTo(PERSON);
    m_user.Click();
    MoveTo(FOE);
    m_user.Press(OsMouseButton::LEFT, true);
    m_user.Release();
    EXPECT_EQ(AvSelectGetTarget(), PERSON);
    EXPECT_EQ(Deeds(), "talks ");
}

// What lies on the ground has a name to click on, which goes as soon as somebody takes it.
TEST_F(GmViewTest, TwoClicksOnANameMeanNobodyElse)
{
    OpenView();
    ShowFrame(0.1f);
    MoveTo(PERSON);
    m_user.Click();
    GamePost(AgentChosen{CHOSEN_BY_CLICK, FOE});
    m_server.Say(In::AgentRemove{.agent = FOE});
    m_user.Press(OsMouseButton::LEFT, true);
    m_user.Release();
    EXPECT_EQ(Deeds(), "attacks ");
}

// The server decides who is seen: of a match anybody, and for the dead their own companions.
TEST_F(GmViewTest, WhoeverOnlyWatchesChoosesWhom)
{
    constexpr PartyId PARTY{5};
    m_server.Say(In::PartyBegin{.party = PARTY});
    m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = PLAYER, .bits = 1});
    m_server.Say(In::HeroJoin{.party = PARTY, .player = PLAYER, .agent = PERSON, .hero = HeroId{1}});
    m_server.Say(In::PartyEnd{.party = PARTY});
    m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = 1});
    FrameId view = OpenView();
    for (const bool isDead : {false, true})
    {
        m_server.Say(In::AgentStateFlags{.agent = OWN, .flags = isDead ? uint32_t{CHAR_DEAD} : 0});
        ShowFrame(0.1f);
        for (const AgentId agent : {PERSON, FOE})
            GamePost(AgentChosen{CHOSEN_ONLY, agent});
        EXPECT_EQ(GameServer::CountSent<Out::AgentFollow>(), isDead);
    }
    FrDestroy(view);
    m_server.Say(In::InstanceInfo{
        .instance = {.player = PLAYER, .map = MapId{2}, .kind = uint32_t(InstanceKind::FIELD), .observing = 1}});
    view = OpenView();
    AvSelectSetTarget({});
    FrSendMessage(view, FrKeyDownMsg{{ACTION_NEXT_ENEMY}});
    EXPECT_EQ(AvSelectGetTarget(), FOE);
    EXPECT_EQ(GameServer::Sent<Out::AgentFollow>().agent, FOE);
}

// Nobody takes a call back.
TEST_F(GmViewTest, TheKeyForACalledTargetPassesOverTheFallen)
{
    constexpr PartyId PARTY{5};
    constexpr AgentId OTHER_FOE{23};
    constexpr PlayerId FRIEND{2};
    Spawn(OTHER_FOE, CharCliNpcDefinition(1), PLACE + Vec2{400, 0}, FOES);
    m_server.Say(In::PartyBegin{.party = PARTY});
    for (const PlayerId player : {PLAYER, FRIEND})
        m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = player, .bits = 1});
    m_server.Say(In::PartyEnd{.party = PARTY});
    m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = 1});
    m_server.Say(In::PlayerMark{.player = FRIEND, .value = IdNumber(FOE)});
    m_server.Say(In::PlayerMark{.player = PLAYER, .value = IdNumber(OTHER_FOE)});
    const FrameId view = OpenView();
    ShowFrame(0.1f);
    for (const AgentId called : {OTHER_FOE, FOE})
    {
        AvSelectSetTarget({});
        FrSendMessage(view, FrKeyDownMsg{{ACTION_CALLED_TARGET}});
        EXPECT_EQ(AvSelectGetTarget(), called);
        m_server.Say(In::AgentStateFlags{.agent = called, .flags = CHAR_DEAD});
        ShowFrame(0.1f);
    }
}

// Servers name any.
TEST_F(GmViewTest, AnUnknownLookOfTheScreenIsIgnored)
{
    OpenView();
    PostProcEnable();
    ASSERT_TRUE(PostProcIsEnabled());
    for (const uint32_t preset : {8u, 9u, ~0u})
        m_server.Say(In::ScreenEffect{.strength = 5, .preset = preset});
    ShowFrame(0.1f);
    PostProcDisable();
}

// Each map has a view of its own.
TEST_F(GmViewTest, ManyViewsLeaveNothingBehind)
{
    constexpr int SETTLED = 5, VIEWS = 15;
    constexpr size_t MOST_KEPT = 128 << 10;     // ids of frames rest before they come again
    m_device.layer.keepsPackets = false;
    const auto countFrames = [](const auto& count, FrameId frame) -> size_t
    {
        size_t frames = 1;
        for (const FrameId child : FrGetChildren(frame))
            frames += count(count, child);
        return frames;
    };
    const size_t without = countFrames(countFrames, FR_ROOT);
    size_t usual = 0, memory = 0;
    for (int i = 0; i < VIEWS; ++i)
    {
        const FrameId view = OpenView();
        for (const GmWindow window : {GmWindow::MAP, GmWindow::QUEST, GmWindow::GUILD, GmWindow::PARTY_SEARCH})
            GmWindowOpen(window);
        for (int frame = 0; frame < 5; ++frame)
            ShowFrame(0.1f);
        const size_t frames = countFrames(countFrames, view);
        FrDestroy(view);
        EXPECT_EQ(countFrames(countFrames, FR_ROOT), without);
        if (i < SETTLED)
        {
            usual = frames;
            memory = AllocatedBytes();
        }
        EXPECT_EQ(frames, usual) << "view " << i;
    }
    EXPECT_GT(usual, 100u);
    EXPECT_LE(AllocatedBytes(), memory + MOST_KEPT);
}

TEST_F(GmViewTest, ThingsThatCannotBeDroppedSayWhy)
{
    const ItemId pelt = m_pockets.Add({}), own = m_pockets.Add({.flags = ITEM_STAYS});
    const FrameId view = OpenView();
    FrCreate(m_window, {.id = 1, .proc = &LISTENER});
    const auto drop = [&](InstanceKind kind, ItemId item)
    {
        m_server.Enter(kind);
        GmDragItem dragged = {item};
        const FrDrag drag = {{&FR_TYPE<GmDragItem>, &dragged}};
        FrDropMsg dropped{drag};
        dropped.answer = FrSendMessage(view, FrDragOverMsg{drag}).answer;
        GameServer::ForgetSent();
        Listener::s_heard.clear();
        const uint32_t answer = FrSendMessage(view, FrDropMsg{dropped}).answer;
        const size_t count = GameServer::CountSent<Out::ItemDrop>();
        EXPECT_EQ(Listener::s_heard, count ? "" : "line ");
        EXPECT_EQ(answer == GM_DRAG_REFUSED, count == 0);
        return count;
    };
    EXPECT_EQ(drop(InstanceKind::FIELD, pelt), 1u);
    EXPECT_EQ(drop(InstanceKind::FIELD, own), 0u);
    EXPECT_EQ(drop(InstanceKind::TOWN, pelt), 0u);
}

TEST_F(GmViewTest, AHallIsNamedWhenOneComesAndNotLater)
{
    constexpr MapId HALL{468};
    m_server.Enter(InstanceKind::TOWN, HALL, PLAYER);
    m_server.Say(In::GuildDescribeInFull{.guild = GuildId{3}, .name = u"Dawn", .tag = u"D", .flags = GUILD_IS_HOST});
    OpenView();
    const FrameId banner = GmViewFind(GmChild::BANNER);
    EXPECT_TRUE(FrIsValid(banner));
    GamePost(OwnGuildCleared{});
    EXPECT_EQ(GmViewFind(GmChild::BANNER), banner);
}

// Servers may send banners of any length, one after the other.
TEST_F(GmViewTest, ABannerIsNoLargerThanTheScreen)
{
    const FrameId view = OpenView();
    const std::u16string endless(12000, u'W');
    GamePost(ScreenLine{.title = CodedText(TEXT_STRING, Lit1(endless.c_str()))});
    for (int i = 0; i < 3; ++i)
        ShowFrame(0.1f);
    const float height = FrGetSize(FrGetChild(GmViewFind(GmChild::BANNER), 0)).height;
    EXPECT_GT(height, FrGetSize(view).height / 2);
    EXPECT_LE(height, FrGetSize(view).height);
}

TEST_F(GmViewTest, TheNoticeOfAQuestEndsWithIt)
{
    OpenView();
    ShowFrame(0.1f);
    const std::u16string name(static_cast<const char16_t*>(CodedText(TEXT_CANCEL)));
    const FrameId queue = GmViewFind(GmChild::NOTICE);
    for (const uint32_t quest : {1u, 2u})
        m_server.Say(In::QuestAdd{.quest = QuestId{quest}, .text2 = name.c_str()});
    ShowFrame(0.6f);
    ASSERT_EQ(FrGetChildren(queue).Count(), 2u);
    for (const uint32_t quest : {2u, 1u})     // one that waits, and the one that is shown
        m_server.Say(In::QuestRemove{.quest = QuestId{quest}});
    for (int i = 0; i < 3; ++i)
        ShowFrame(0.6f);
    EXPECT_EQ(FrGetChildren(queue).Count(), 0u);
}

TEST_F(GmViewTest, WhatIsPutOnStaysWhole)
{
    const ItemId shield = m_pockets.Add({.type = ITEM_TYPE_SHIELD});
    OpenView();
    GameServer::ForgetSent();
    GamePost(EquipWanted{shield, OWN});
    EXPECT_EQ(GameServer::Sent<Out::ItemEquip>().item, shield);
    EXPECT_EQ(GameServer::CountSent<Out::ItemDestroy>(), 0u);
}

TEST_F(GmViewTest, WhatIsDroppedOntoAnotherWeaponSetWaitsForIt)
{
    constexpr uint32_t SECOND_SLOT = 0x10000001;
    PrSetFlag(PR_FLAG_WEAPON_SET_2, true);
    const ItemId bow = m_pockets.Add({.type = ITEM_TYPE_LONGBOW, .flags = ITEM_WEAPON});
    OpenView();
    GmDragItem dragged = {bow};
    for (const bool isRefused : {true, false})
    {
        GameServer::ForgetSent();
        FrSendMessage(FrGetChild(GmViewFind(GmChild::WEAPON_BAR), SECOND_SLOT),
                      FrDropMsg{{{&FR_TYPE<GmDragItem>, &dragged}}});
        EXPECT_EQ(GameServer::CountSent<Out::WeaponSetSelect>(), 1u);
        EXPECT_EQ(GameServer::CountSent<Out::ItemEquip>(), 0u) << "it would take the place of the blade";
        if (isRefused)
            m_server.Say(In::WeaponSetRefused{.kind = 3, .set = 1});
        else
            m_server.Say(In::WeaponSetActive{.agent = Pockets::OWNER, .set = 1});
        EXPECT_EQ(GameServer::CountSent<Out::ItemEquip>(), isRefused ? 0u : 1u);
    }
}

// The way to the next map is one from which nobody may be called back.
TEST_F(GmViewTest, ItsEndLeavesNobodyBehind)
{
    FrCreate(m_window, {.proc = &LISTENER});
    const FrameId view = OpenView();
    Listener::s_heard.clear();
    FrDestroy(view);
    EXPECT_EQ(Listener::s_heard, "stay ");
}

// An offer may be under way, and so the old trade ends a little later.
TEST_F(GmViewTest, ASecondPartnerIsAskedWhenTheFirstTradeIsOver)
{
    constexpr AgentId PARTNER{22};
    constexpr uint32_t DONE = 0, ENDED = 2;
    const ItemId shield = m_pockets.Add({.type = 24});
    m_server.Say(In::PlayerJoin{.player = PlayerId(2), .agent = PARTNER, .name = u"Mira"});
    FrCreate(m_window, {.proc = &LISTENER});
    OpenView();
    m_server.Say(In::TradeStarted{.partner = PlayerId(2)});
    ASSERT_TRUE(TrdCliOfferItem(shield, 1));
    GamePost(TradeWanted{FOE});
    GamePost(TradeWanted{PERSON});     // after all
    EXPECT_FALSE(FrIsValid(GmWindowFind(GmWindow::TRADE)));
    EXPECT_EQ(GameServer::CountSent<Out::TradeAsk>(), 0u);
    m_server.Say(In::TradeResult{.result = DONE});
    EXPECT_EQ(GameServer::CountSent<Out::TradeCancel>(), 1u);
    Listener::s_heard.clear();
    m_server.Say(In::TradeResult{.result = ENDED});
    EXPECT_EQ(Listener::s_heard, "line ") << "the window, which has gone, would say it";
    EXPECT_EQ(GameServer::CountSent<Out::TradeAsk>(), 1u);
    EXPECT_EQ(GameServer::Sent<Out::TradeAsk>().agent, PERSON);
}

// The answer for the first one comes when the kit was used on another one already, and the server would take that apart.
TEST_F(GmViewTest, WhatIsSalvagedIsWhatTheKitWasUsedOnLast)
{
    constexpr uint32_t GIVES = 5;
    const ItemId plain = m_pockets.Make({.type = ITEM_TYPE_BLADE, .kind = GIVES}),
                 other = m_pockets.Make({.type = ITEM_TYPE_BLADE, .kind = GIVES});
    OpenView();
    GamePost(SalvageKitChosen{plain, ItemId{}});
    GamePost(SalvageKitChosen{other, ItemId{}});
    GamePost(SalvageOffered{.item = plain});
    EXPECT_EQ(GameServer::CountSent<Out::SalvageMaterials>(), 0u);
    GamePost(SalvageOffered{.item = other});
    EXPECT_EQ(GameServer::CountSent<Out::SalvageMaterials>(), 1u);
    GamePost(SalvageOffered{.item = other});
    EXPECT_EQ(GameServer::CountSent<Out::SalvageMaterials>(), 1u) << "the kit was used once";
}

TEST_F(GmViewTest, APartnerIsAskedAgainAfterTheTrade)
{
    constexpr AgentId PARTNER{22};
    m_server.Say(In::PlayerJoin{.player = PlayerId(2), .agent = PARTNER, .name = u"Mira"});
    Spawn(PARTNER, CharCliPlayerDefinition(PlayerId(2)), PLACE + Vec2{100, 0}, OWN_SIDE);
    OpenView();
    AvSelectSetTarget(PARTNER);
    const FrameId button = GmViewFind(GmChild::TRADE_BUTTON);
    EXPECT_TRUE(FrIsShown(button));
    m_server.Say(In::TradeStarted{.partner = PlayerId(2)});
    EXPECT_FALSE(FrIsShown(button));
    m_server.Say(In::TradeEnded{});
    EXPECT_TRUE(FrIsShown(button));
}

// Also when windows open again there, which have fields of their own.
TEST_F(GmViewTest, WhoeverWritesGoesOnWritingOnTheNextMap)
{
    PrSetWindowVisible(PR_WINDOW_INVENTORY, true);
    PrSetWindowVisible(PR_WINDOW_FRIENDS, true);
    for (const bool isChatShown : {true, false})     // where it is hidden, it is seen while one writes
    {
        PrSetWindowVisible(PR_WINDOW_CHAT, isChatShown);
        FrameId view = OpenView();
        ShowFrame(0.1f);
        EXPECT_EQ(FrGetKeyFocus(), FrameId{});
        FrSendMessage(GmViewFind(GmChild::CHAT), GmChatQuickMsg{});
        FrSendMessage(GmViewFind(GmChild::CHAT), GmChatFocusMsg{});
        FrDestroy(view);
        view = OpenView();
        ShowFrame(0.1f);
        const FrameId focus = FrGetKeyFocus();
        EXPECT_TRUE(FrIsAncestor(GmViewFind(GmChild::CHAT), focus)) << isChatShown;
        m_user.Type(u"wait");
        EXPECT_EQ(std::u16string(CtlEditGetText(focus)), u"wait");
        m_user.Key(KEY_ESCAPE);
        ShowFrame(0.1f);
        EXPECT_EQ(FrIsVisible(GmViewFind(GmChild::CHAT)), isChatShown);
        FrDestroy(view);
        view = OpenView();
        EXPECT_EQ(FrGetKeyFocus(), FrameId{});
        FrDestroy(view);
    }

    const FrameId elsewhere = FrCreate(FR_ROOT, {.proc = &CtlEditProc});
    FrSetKeyFocus(elsewhere);
    OpenView();
    EXPECT_EQ(FrGetKeyFocus(), elsewhere);
}

TEST_F(GmViewTest, WhoeverWritesSeesTheHiddenChat)
{
    PrSetWindowVisible(PR_WINDOW_CHAT, false);
    OpenView();
    ShowFrame(0.1f);
    const FrameId chat = GmViewFind(GmChild::CHAT);
    EXPECT_FALSE(FrIsVisible(chat));
    FrSendMessage(chat, GmChatQuickMsg{});
    FrSendMessage(chat, GmChatFocusMsg{});
    ShowFrame(0.1f);
    EXPECT_TRUE(FrIsVisible(chat));
    EXPECT_NE(FrGetKeyFocus(), FrameId{});
    m_user.Key(KEY_ESCAPE);
    EXPECT_FALSE(FrIsVisible(chat));
    EXPECT_EQ(FrGetKeyFocus(), FrameId{});

    m_user.Key(FrKeyMapFind(ACTION_COMMAND));
    ShowFrame(0.1f);
    EXPECT_TRUE(FrIsVisible(chat));
    EXPECT_EQ(CtlEditGetText(FrGetKeyFocus()), u"/");
    m_user.Key(KEY_TAB);     // to the name, which is the chat's, too
    ShowFrame(0.1f);
    EXPECT_TRUE(FrIsVisible(chat));
    FrSetKeyFocus({});     // as by a click into the world
    ShowFrame(0.1f);
    EXPECT_FALSE(FrIsVisible(chat));

    m_user.Key(FrKeyMapFind(ACTION_SHOW_CHAT));
    ShowFrame(0.1f);
    EXPECT_TRUE(FrIsVisible(chat));
}

// Fields in windows that were left open don't take what is meant for the game.
TEST_F(GmViewTest, KeysAreTheGamesAtFirst)
{
    PrSetWindowVisible(PR_WINDOW_HELP_GUIDE, true);
    OpenView();
    ShowFrame(0.1f);
    const FrameId help = GmWindowFind(GmWindow::HELP_GUIDE);
    EXPECT_TRUE(FrIsVisible(help));
    EXPECT_EQ(FrGetKeyFocus(), FrameId{});

    // They are still when another window in front of it goes, such as the loading screen.
    GmWindowOpen(GmWindow::QUEST);
    GmWindowClose(GmWindow::QUEST);
    ShowFrame(0.1f);
    EXPECT_EQ(FrGetKeyFocus(), FrameId{});

    // A box with a question gives them back to who had them.
    for (const bool hasKeys : {false, true})
    {
        if (hasKeys)
            FrSendMessage(help, FrPressMsg{{.button = OsMouseButton::LEFT}});
        FrDestroy(FrCreate(FR_ROOT, {.proc = &CtlDefProc, .style = FR_STYLE_WINDOW | FR_STYLE_MODAL}));
        EXPECT_EQ(FrIsAncestor(help, FrGetKeyFocus()), hasKeys);
    }
}

namespace
{
// Numbers need no input method, and codes of templates consist of plain letters.
void ExpectComposing(FrameId frame, GmWindow window)
{
    const bool takesWords =
        FrHandlerHas(frame, &CtlEditProc) && FrTestStyle(frame, CTL_EDIT_DIGITS | CTL_EDIT_LETTERS) != CTL_EDIT_DIGITS;
    EXPECT_TRUE(!takesWords || FrTestStyle(frame, CTL_EDIT_IME)) << "a text box of window " << uint32_t(window);
    for (const FrameId child : FrGetChildren(frame))
        ExpectComposing(child, window);
}
}

TEST_F(GmViewTest, WordsCanBeComposedInAllWindows)
{
    using enum GmWindow;
    OpenView();
    for (uint32_t i = 0; i < uint32_t(COUNT); ++i)
        if (const GmWindow window{i}; window != TEMPLATE_CODE_SKILLS && window != TEMPLATE_CODE_EQUIPMENT)
        {
            ExpectComposing(GmWindowOpen(window), window);
            GmWindowClose(window);
        }
}

// A field that the player has left gets them no more, whatever closes.
TEST_F(GmViewTest, KeysGoBackToTheWindowThatLostThemByAnother)
{
    OpenView();
    const FrameId help = GmWindowOpen(GmWindow::HELP_GUIDE);
    ShowFrame(0.1f);
    for (const bool hasLeft : {false, true})
    {
        FrSendMessage(help, FrPressMsg{{.button = OsMouseButton::LEFT}});
        ASSERT_TRUE(FrIsAncestor(help, FrGetKeyFocus()));
        const FrameId save = GmWindowOpen(GmWindow::TEMPLATE_SAVE_SKILLS);
        ShowFrame(0.1f);
        ASSERT_TRUE(FrIsAncestor(save, FrGetKeyFocus()));
        if (hasLeft)
            FrSetKeyFocus({});
        GmWindowClose(GmWindow::TEMPLATE_SAVE_SKILLS);
        EXPECT_EQ(FrIsAncestor(help, FrGetKeyFocus()), !hasLeft);
    }
}

TEST_F(GmViewTest, NoticesCoverNoWindow)
{
    const FrameId view = OpenView();
    ShowFrame(0.1f);
    const FrameId window = GmWindowOpen(GmWindow::QUEST), queue = GmViewFind(GmChild::NOTICE);
    const auto cover = [&](const Rect& rect)
    {
        FrSetPlacement(window, rect);
        ShowFrame(0.1f);
    };
    const FrArea all = FrGetSize(view);
    const FrMetrics usual = FrGetMetrics(queue);
    cover({0, usual.position.y, all.width, usual.position.y + usual.size.height});
    GamePost(NoticeLine{CodedText(TEXT_CANCEL)});
    const FrameId notice = FrGetRelative(queue, FrRelative::FIRST);
    for (int i = 0; i < 4; ++i)
        ShowFrame(0.6f);
    EXPECT_GT(FrGetAlpha(notice), 0.9f);
    const auto top = [&] { return FrMapPoint(queue, FrGetMetrics(notice).position, view).y; };
    EXPECT_TRUE(top() >= usual.position.y + usual.size.height || top() + FrGetSize(notice).height <= usual.position.y);

    const float before = top(), height = FrGetSize(notice).height;
    cover({0, before - 1, all.width, before + height + 1});
    ShowFrame(0.6f);
    EXPECT_TRUE(top() >= before + height || top() + height <= before) << "a window that opens over it";
    FrDestroy(notice);

    cover({0, 0, all.width, all.height});
    GamePost(NoticeLine{CodedText(TEXT_CANCEL)});
    const FrameId waiting = FrGetRelative(queue, FrRelative::LAST);
    for (int i = 0; i < 10; ++i)
        ShowFrame(1);
    EXPECT_EQ(FrGetAlpha(waiting), 0);
    GmWindowClose(GmWindow::QUEST);
    for (int i = 0; i < 4; ++i)
        ShowFrame(0.6f);
    EXPECT_GT(FrGetAlpha(waiting), 0.9f);
}

// A match begins with its line-up, which they would cover.
TEST_F(GmViewTest, ThingsThatWaitShowInTowns)
{
    m_pockets.AddContainer(Pockets::AUXILIARY, ItCliContainerKind::AUXILIARY, INV_BAG_AUXILIARY, 8);
    m_pockets.Put(m_pockets.Make({}), Pockets::AUXILIARY, 0);
    for (const InstanceKind kind : {InstanceKind::FIELD, InstanceKind::TOWN})
    {
        m_server.Enter(kind);
        const FrameId view = OpenView();
        EXPECT_EQ(FrIsValid(GmWindowFind(GmWindow::INVENTORY_AUXILIARY)), kind == InstanceKind::TOWN);
        FrDestroy(view);
    }
}

TEST_F(GmViewTest, NoticesReturnWhenTheWindowHasGone)
{
    OpenView();
    ShowFrame(0.1f);
    const FrameId queue = GmViewFind(GmChild::NOTICE);
    GamePost(NoticeLine{CodedText(TEXT_DRAG_PARTS_HELP)});
    const FrameId notice = FrGetRelative(queue, FrRelative::FIRST);
    const auto find = [&]
    {
        for (int i = 0; i < 2; ++i)
            ShowFrame(0.6f);
        return FrGetMetrics(notice).position;
    };
    const Vec2 usual = find();
    const FrMetrics place = FrGetMetrics(queue);
    FrSetPlacement(GmWindowOpen(GmWindow::QUEST),
                   RectFromPosSize(place.position, {place.size.width, place.size.height}));
    EXPECT_NE(find(), usual);
    // As when the game's window gets another size.
    FrSetPlacement(queue, RectFromPosSize(place.position + Vec2{-40, 10}, {place.size.width, place.size.height}));
    EXPECT_NE(find(), usual);
    GmWindowClose(GmWindow::QUEST);
    EXPECT_EQ(find(), usual);
}

// With nowhere else to go, a notice covers other instruments, and the skill bar only when these are covered as well.
TEST_F(GmViewTest, NoticesLeaveTheSkillBarAsSoonAsTheyCan)
{
    const FrameId view = OpenView();
    ShowFrame(0.1f);
    const FrameId bar = GmViewFind(GmChild::SKILL_BAR), queue = GmViewFind(GmChild::NOTICE);
    const FrArea all = FrGetSize(view);
    const auto coversBar = [&](FrameId notice)
    {
        const FrMetrics own = FrGetMetrics(notice), skills = FrGetMetrics(bar);
        const Vec2 at = FrMapPoint(queue, own.position, view);
        return at.y < skills.position.y + skills.size.height && skills.position.y < at.y + own.size.height &&
               at.x < skills.position.x + skills.size.width && skills.position.x < at.x + own.size.width;
    };
    const float top = FrGetMetrics(bar).position.y + FrGetSize(bar).height;     // y grows upward
    FrSetPlacement(queue, {0, top, all.width, top + 40});
    const FrameId window = GmWindowOpen(GmWindow::QUEST);
    const auto leaveAbove = [&](float height)
    {
        FrSetPlacement(window, {0, top, all.width, all.height - height});
        for (int i = 0; i < 3; ++i)
            ShowFrame(0.6f);
    };
    leaveAbove(0);
    GamePost(NoticeLine{CodedText(TEXT_DRAG_PARTS_HELP)});
    const FrameId notice = FrGetRelative(queue, FrRelative::FIRST);
    FrSetMinSize(notice, {all.width * 0.8f, 30});     // too large for the room beside any of them
    leaveAbove(0);
    EXPECT_TRUE(coversBar(notice));
    leaveAbove(60);
    EXPECT_FALSE(coversBar(notice));
}

TEST_F(GmViewTest, CreditsWaitUntilNothingElseIsSaid)
{
    OpenView();
    ShowFrame(0.1f);
    GamePost(NoticeLine{CodedText(TEXT_CANCEL)});
    m_server.Say(In::CreditsShow{.mode = 1});
    const auto areShown = [] { return FrIsValid(GmViewFind(GmChild::CREDITS)); };
    for (int i = 0; i < 2; ++i)
        ShowFrame(0.1f);
    EXPECT_FALSE(areShown());
    for (int i = 0; i < 20; ++i)
        ShowFrame(1);
    EXPECT_TRUE(areShown());
}

TEST_F(GmViewTest, NoticesDoNotCoverWhatAQuestBrought)
{
    OpenView();
    ShowFrame(0.1f);
    m_server.Say(In::QuestReward{.a = 250, .c = 20});
    ShowFrame(0.6f);
    constexpr uint32_t SUMMARY = 1;
    EXPECT_FALSE(ANoticeCovers(FrGetChild(GmViewFind(GmChild::QUEST_COMPLETE), SUMMARY)));
}

TEST_F(GmViewTest, NoticesDoNotCoverTheLineUpOfAMatch)
{
    constexpr MapId ARENA{12};
    m_server.Enter(InstanceKind::FIELD, ARENA);
    for (const uint32_t party : {1u, 2u})
        m_server.Say(In::MatchPartyAdd{.party = PartyId(party), .partyKey = party, .color = party, .name = u"Dawn"});
    OpenView();
    for (int i = 0; i < 4; ++i)
        ShowFrame(1);
    EXPECT_FALSE(ANoticeCovers(FrGetRelative(GmViewFind(GmChild::LINE_UP), FrRelative::FIRST)));
}

// Whoever comes to the first town reads of a new mission at the same time.
TEST_F(GmViewTest, NoticesDoNotCoverThePlacesName)
{
    OpenView();
    ShowFrame(0.1f);
    GamePost(ScreenLine{.title = CodedText(TEXT_CANCEL), .text = CodedText(TEXT_CANCEL), .hold = 20});
    ShowFrame(0.1f);
    constexpr uint32_t TEXT = 1;
    EXPECT_FALSE(ANoticeCovers(FrGetChild(GmViewFind(GmChild::BANNER), TEXT)));
}

TEST_F(GmViewTest, NoticesThatStepAsideDoNotCoverThePlayersOwnFigure)
{
    const FrameId view = OpenView();
    FrSetScreenSize({1024, 768});
    FrRectResetAll();
    ShowFrame(0.1f);
    constexpr Vec2 CHEST = {512, 340};
    const FrameId queue = GmViewFind(GmChild::NOTICE);
    FrSetPlacement(queue, {CHEST.x - 50, CHEST.y, CHEST.x + 50, CHEST.y + 40});
    FrSetPlacement(GmWindowOpen(GmWindow::QUEST), {0, CHEST.y + 5, 1024, 768});     // just above it
    GamePost(NoticeLine{CodedText(TEXT_CANCEL)});
    const FrameId notice = FrGetRelative(queue, FrRelative::FIRST);
    for (int i = 0; i < 4; ++i)
        ShowFrame(0.6f);
    EXPECT_GT(FrGetAlpha(notice), 0.9f);
    const Vec2 corner = FrMapPoint(queue, FrGetMetrics(notice).position, view);
    const FrArea size = FrGetSize(notice);
    EXPECT_FALSE(corner.x < CHEST.x && CHEST.x < corner.x + size.width && corner.y < CHEST.y &&
                 CHEST.y < corner.y + size.height)
        << corner.x << " " << corner.y;
}

// The first new level opens the skills by itself.
TEST_F(GmViewTest, WindowsDoNotCoverWhatAQuestBrought)
{
    OpenView();
    ShowFrame(0.1f);
    m_server.Say(In::QuestReward{.a = 250, .c = 20});
    ShowFrame(0.6f);
    constexpr uint32_t SUMMARY = 1;
    const FrameId text = FrGetChild(GmViewFind(GmChild::QUEST_COMPLETE), SUMMARY);
    const auto findMiddle = [&]
    {
        const FrMetrics place = FrGetMetrics(text);
        return place.position.x + place.size.width / 2;
    };
    const float edge = findMiddle();
    FrSetPlacement(GmWindowOpen(GmWindow::QUEST), {0, 0, edge, FrGetSize(GmViewGetFrame()).height});
    for (int i = 0; i < 2; ++i)
        ShowFrame(0.3f);
    EXPECT_EQ(FrGetMetrics(text).position.x, edge);
    GmWindowClose(GmWindow::QUEST);
    for (int i = 0; i < 2; ++i)
        ShowFrame(0.3f);
    EXPECT_NEAR(findMiddle(), edge, 1);     // its emblem may have come meanwhile, and made it wider
}

// Nothing was drawn since the mouse came from the bags.
TEST_F(GmViewTest, AKeyOpensWhatItIsClickedOn)
{
    constexpr AgentId CHEST{30};
    constexpr uint32_t KIND = 5, TAKES_ITEMS = 4, FULL_SIZE = 100;
    const ItemId item = m_pockets.Make({.type = ITEM_TYPE_BLADE});
    m_server.Say(In::GadgetDefine{.kind = KIND, .modelFile = FileId{420480}, .flags = TAKES_ITEMS, .scale = FULL_SIZE});
    m_server.Say(In::AgentSpawn{.agent = CHEST,
                                .spawnValue = KIND,
                                .type = uint32_t(AgentType::GADGET),
                                .place = PathPos{PLACE.x + 200, PLACE.y, 0},
                                .facing = {1, 0},
                                .speedFactor = 1,
                                .radius = 12});
    const FrameId view = OpenView();
    ShowFrame(0.1f);
    const Vec2 chest = FindPoint(AvAgentGetPosition(CHEST) - Vec3{0, 0, 20});
    GmDragUse use = {item, GmDragUseKind::OTHER};
    FrDrag drag = {{&FR_TYPE<GmDragUse>, &use}, 0.9f, 0.9f};
    EXPECT_EQ(FrSendMessage(view, FrDragOverMsg{drag}).answer, GM_DRAG_REFUSED);
    drag.x = chest.x;
    drag.y = chest.y;
    GrTransLoadIdentity(GR_TRANS_VIEW);     // somebody's picture in a window was drawn last
    EXPECT_EQ(FrSendMessage(view, FrDragOverMsg{drag}).answer, GM_DRAG_USE);
    FrSendMessage(view, FrDropMsg{drag});
    EXPECT_EQ(m_server.Sent<Out::ItemUseOnAgent>().agent, CHEST);
}

TEST_F(GmViewTest, WhatIsReservedWhereItLiesTurnsGreyAtOnce)
{
    constexpr AgentId LOOT{30};
    const ItemId item = m_pockets.Make({.type = ITEM_TYPE_BLADE});
    m_server.Say(In::AgentSpawn{.agent = LOOT,
                                .spawnValue = IdNumber(item),
                                .type = uint32_t(AgentType::ITEM),
                                .place = PathPos{PLACE.x + 50, PLACE.y, 0},
                                .facing = {1, 0},
                                .speedFactor = 1,
                                .radius = 12});
    OpenView();
    ShowFrame(0.1f);
    ASSERT_TRUE(AvManagerFindView(LOOT));
    const auto isGrey = [] { return AvManagerFindView(LOOT)->GetTagInfo(nullptr).color != 0; };
    EXPECT_FALSE(isGrey());
    for (const AgentId owner : {PERSON, OWN})
    {
        m_server.Say(In::ItemAssign{.item = item, .agent = owner, .seconds = 60});
        EXPECT_EQ(isGrey(), owner == PERSON);
    }
}

TEST_F(GmViewTest, SignsOfTheStartMenuShowWhatIsOpen)
{
    const FrameId view = OpenView();
    constexpr uint32_t ID = 4000;
    for (const uint32_t entry : {GM_START_INVENTORY, GM_START_WORLD_MAP})
    {
        const FrameId icon = GmStartMenuCreateShortcut(entry, view, ID);
        FrSetPlacement(icon, {0, 0, GM_START_ICON_SIZE.width, GM_START_ICON_SIZE.height});
        // The corners that it is drawn with: each look is another place in the picture of all signs.
        const auto look = [&]
        {
            for (int i = 0; i < 3; ++i)
                ShowFrame(0.6f);     // what closes may fade out first
            std::vector<uint8_t> corners;
            for (const auto& layer : FrFind(icon)->layers)
                for (const Owned<HGrModel>& model : layer)
                    for (const GrModelPart& part : GrIdFromHandle(GR_ID_MODEL, model.get())->parts)
                    {
                        const std::span<const uint8_t> bytes = part.Static().vertices.bytes.Span();
                        corners.insert(corners.end(), bytes.begin(), bytes.end());
                    }
            return corners;
        };
        const auto press = [&] { FrSendMessage(view, FrKeyDownMsg{{GmStartMenuGetKey(entry).action}}); };
        const std::vector<uint8_t> before = look();
        EXPECT_FALSE(before.empty());
        press();
        EXPECT_NE(look(), before) << "entry " << entry;
        press();
        EXPECT_EQ(look(), before) << "entry " << entry;
    }
}

// Without it nobody could put the other parts back.
TEST_F(GmViewTest, NoStoredPlaceTakesTheMenuAway)
{
    const FrArea usual = [&]
    {
        const FrameId view = OpenView();
        Show();
        const FrArea size = FrGetSize(GmViewFind(GmChild::START_MENU));
        FrDestroy(view);
        return size;
    }();
    for (const float side : {1.0f, 30000.0f})
    {
        for (PrWindow place{}; place < PR_WINDOW_COUNT; ++place)
            PrSetWindowPlacement(place, {PR_PLACEMENT_LEFT | PR_PLACEMENT_TOP, 100, 100, 100 + side, 100 + side});
        const FrameId view = OpenView();
        Show();
        EXPECT_EQ(FrGetSize(GmViewFind(GmChild::START_MENU)), usual) << side;
        EXPECT_EQ(FrGetSize(FrGetChild(view, uint32_t(GmChild::FIRST_START_BUTTON) + GM_START_QUESTS)),
                  GM_START_ICON_SIZE)
            << "what lies over the whole world takes all clicks";
        FrDestroy(view);
    }
}

// The next town opens what is remembered as open.
TEST_F(GmViewTest, WhoeverHasWatchedHasItsMapNowhereElse)
{
    m_server.Say(In::InstanceInfo{
        .instance = {.player = PLAYER, .map = MapId{12}, .kind = uint32_t(InstanceKind::FIELD), .observing = true}});
    PrSetWindowVisible(PR_WINDOW_MAP, false);
    OpenView();
    m_server.Say(In::PartyObserving{});
    EXPECT_TRUE(FrIsValid(GmWindowFind(GmWindow::MAP)));
    EXPECT_FALSE(PrIsWindowVisible(PR_WINDOW_MAP));
}

// It has a row for each member: to make it for each of a thousand messages would take minutes.
TEST_F(GmViewTest, ThePartysWindowIsMadeOnceInAFrame)
{
    constexpr PartyId PARTIES[] = {PartyId{7}, PartyId{8}};
    for (const PartyId party : PARTIES)
    {
        m_server.Say(In::PartyBegin{.party = party});
        m_server.Say(In::PartyPlayerAdd{.party = party, .player = PLAYER});
        m_server.Say(In::PartyEnd{.party = party});
    }
    m_server.Say(In::PartyOwn{.party = PARTIES[0]});
    OpenView();
    const FrameId first = GmViewFind(GmChild::PARTY);
    for (const PartyId party : {PARTIES[1], PARTIES[0], PARTIES[1]})
        m_server.Say(In::PartyOwn{.party = party});
    EXPECT_EQ(GmViewFind(GmChild::PARTY), first);
    ShowFrame(0.1f);
    const FrameId second = GmViewFind(GmChild::PARTY);
    EXPECT_TRUE(FrIsValid(second) && second != first);
    m_server.Say(In::PartyObserving{});
    const FrameId third = GmViewFind(GmChild::PARTY);
    m_server.Say(In::PartyObserving{});
    EXPECT_EQ(GmViewFind(GmChild::PARTY), third);
}

TEST_F(GmViewTest, WhoeverHasWatchedIsNotAskedForAMatchAgain)
{
    m_server.Enter(InstanceKind::TOWN);
    const FrameId town = OpenView();
    GmWindowOpen(GmWindow::OBSERVE_SELECT);
    FrDestroy(town);
    for (const bool isObserving : {false, true})
    {
        m_server.Say(In::InstanceInfo{
            .instance = {
                .player = PLAYER, .map = MapId{12}, .kind = uint32_t(InstanceKind::FIELD), .observing = isObserving}});
        FrDestroy(OpenView());
        EXPECT_EQ(PrIsWindowVisible(PR_WINDOW_OBSERVE_SELECT), !isObserving);
    }
}

TEST_F(GmViewTest, OnlyWhoeverWatchesCanHideTheStateOfTheMission)
{
    for (const PrWindow place : {PR_WINDOW_MISSION_STATUS, PR_WINDOW_OBSERVER_MISSION_STATUS})
        PrSetWindowVisible(place, false);
    for (const bool isObserving : {false, true})
    {
        m_server.Say(In::InstanceInfo{
            .instance = {
                .player = PLAYER, .map = MapId{12}, .kind = uint32_t(InstanceKind::FIELD), .observing = isObserving}});
        const FrameId view = OpenView();
        EXPECT_EQ(FrIsShown(GmViewFind(GmChild::MISSION_STATUS)), !isObserving);
        FrDestroy(view);
    }
}

// Over whoever leads a party and whoever is alone, but not over those who follow.
TEST_F(GmViewTest, PartiesHaveOneMark)
{
    constexpr uint32_t MARKS = 0x4000000;
    MapId map{};
    while (ConstMissionGet(map).kind != MISSION_OUTPOST || ConstMissionGet(map).worldMap == 1)
        map = MapId{IdNumber(map) + 1};
    m_server.Enter(InstanceKind::TOWN, map);
    OpenView();
    const auto isMarked = [&](uint32_t player, uint32_t leader, uint32_t value)
    {
        const AgentId agent{30 + player};
        m_server.Say(In::PlayerJoin{.player = PlayerId{player}, .agent = agent, .name = u"Mira"});
        Spawn(agent, CharCliPlayerDefinition(PlayerId{player}), PLACE, OWN_SIDE);
        m_server.Say(In::PlayerGroupValue{.player = PlayerId{player}, .value = value});
        m_server.Say(In::PlayerLink{.player = PlayerId{player}, .linkedPlayer = PlayerId{leader}});
        return FrIsValid(GmViewFind(GmChild{MARKS + IdNumber(agent)}));
    };
    EXPECT_TRUE(isMarked(2, 2, 2));
    EXPECT_FALSE(isMarked(3, 2, 0));
    EXPECT_TRUE(isMarked(4, 4, 0));
}

// Nobody points at a name just to see whether it still holds.
TEST_F(GmViewTest, NamesOfPlayersFollowTheirParty)
{
    constexpr uint32_t ALONE = 0xFF9BBEFF, TOGETHER = 0xFF6060FF;
    constexpr PlayerId LEADER{2}, MATE{3};
    constexpr AgentId LEADER_BODY{32}, MATE_BODY{33};
    m_server.Enter(InstanceKind::TOWN, MapId{2});
    FrCreate(OpenView(), {.proc = &LISTENER});
    for (const auto& [player, body] : {std::pair(LEADER, LEADER_BODY), std::pair(MATE, MATE_BODY)})
    {
        m_server.Say(In::PlayerJoin{.player = player, .agent = body, .name = u"Mira"});
        Spawn(body, CharCliPlayerDefinition(player), PLACE, OWN_SIDE);
        m_server.Say(In::PlayerLink{.player = player, .linkedPlayer = player});
    }
    AvManagerSetTagFilter(FILTER_PLAYERS);
    Settle();
    const auto colors = [&]
    {
        Settle();
        return std::pair(Listener::s_nameColors[LEADER_BODY], Listener::s_nameColors[MATE_BODY]);
    };
    m_server.Say(In::PlayerGroupValue{.player = LEADER, .value = 2});
    m_server.Say(In::PlayerLink{.player = MATE, .linkedPlayer = LEADER});
    EXPECT_EQ(colors(), std::pair(TOGETHER, TOGETHER));
    m_server.Say(In::PlayerGroupValue{.player = LEADER, .value = 0});
    m_server.Say(In::PlayerLink{.player = MATE, .linkedPlayer = MATE});
    EXPECT_EQ(colors(), std::pair(ALONE, ALONE));
}

TEST_F(GmViewTest, CreditsOpenWithThoseThatThereAre)
{
    OpenView();
    GamePost(CreditsToggled{});
    Settle();
    EXPECT_NE(Read(GmViewFind(GmChild::CREDITS_BY_REQUEST)).find("Made by the team of Kyrovan"), std::string::npos);
}

// They would run over it. Whoever goes on at once sees them on the next map.
TEST_F(GmViewTest, CreditsWaitUntilTheLastAdviceIsGone)
{
    const auto hasCredits = [] { return FrIsValid(GmViewFind(GmChild::CREDITS)); };
    for (const bool travels : {false, true})
    {
        const FrameId view = OpenView();
        GamePost(ObjectiveTextAdded{CodedText(TEXT_CANCEL), 0});
        GamePost(CreditsWanted{1});
        Settle();
        EXPECT_FALSE(hasCredits());
        if (travels)
        {
            FrDestroy(view);
            OpenView();
        }
        m_user.Wait(30);
        EXPECT_TRUE(hasCredits());
        FrDestroy(GmViewGetFrame());
    }
}

TEST_F(GmViewTest, CreditsWaitUntilTheMiddleIsFree)
{
    OpenView();
    const FrameId window = GmWindowOpen(GmWindow::HELP_GUIDE);
    const FrArea view = FrGetSize(GmViewGetFrame());
    FrSetPlacement(window, {view.width * 0.3f, view.height * 0.3f, view.width * 0.7f, view.height * 0.7f});
    ShowFrame(0.1f);
    GamePost(CreditsWanted{1});
    m_user.Wait(30);
    ASSERT_TRUE(FrIsVisible(window));
    EXPECT_FALSE(FrIsValid(GmViewFind(GmChild::CREDITS)));
    GmWindowClose(GmWindow::HELP_GUIDE);
    m_user.Wait(1);
    EXPECT_TRUE(FrIsValid(GmViewFind(GmChild::CREDITS)));
}

// Whoever travels by the map as they begin has seen none of them.
TEST_F(GmViewTest, CreditsWaitUntilTheyCanBeSeen)
{
    const auto hasCredits = [] { return FrIsValid(GmViewFind(GmChild::CREDITS)); };
    const auto travel = [this]
    {
        FrDestroy(GmViewGetFrame());
        OpenView();
        m_user.Wait(5);
    };
    OpenView();
    MpWorldToggle();
    GamePost(CreditsWanted{2});
    m_user.Wait(30);
    EXPECT_FALSE(hasCredits());
    MpWorldToggle();
    m_user.Wait(5);
    EXPECT_TRUE(hasCredits());
    travel();
    EXPECT_TRUE(hasCredits());
    m_user.Wait(30);
    travel();
    EXPECT_FALSE(hasCredits());
}

// The countdown to it stands below.
TEST_F(GmViewTest, BattlesCloseOnceOneIsChosen)
{
    constexpr MapId ARENAS{362};
    m_server.Say(
        In::InstanceInfo{.instance = {.player = PlayerId(1), .map = ARENAS, .kind = uint32_t(InstanceKind::TOWN)}});
    OpenView();
    GmWindowOpen(GmWindow::PARTY_BATTLE);
    Settle();
    const FrameId battles = GmViewFind(GmChild(GmChildId(GmWindow::PARTY_BATTLE)));
    ASSERT_TRUE(FrIsVisible(battles));
    GamePost(PartyModeChanged{.isActive = true});
    m_user.Wait(1);
    EXPECT_FALSE(FrIsVisible(battles));
}

// A trainer's window is larger than a merchant's, and has the same name.
TEST_F(GmViewTest, WindowsKeepTheirSizeWhenAnotherOneOpens)
{
    constexpr uint32_t CAPES = 8;
    OpenView();
    GamePost(VendorShown{.kind = CAPES, .isNew = true});
    Settle();
    const FrameId capes = GmWindowFind(GmWindow::VENDOR);
    const FrArea size = FrGetSize(capes);
    GmWindowOpen(GmWindow::INVENTORY);
    Settle();
    EXPECT_EQ(FrGetSize(capes).width, size.width);
}

TEST_F(GmViewTest, TailorsTakeNoSizeThatAMerchantsWindowWasGiven)
{
    constexpr uint32_t GOODS = 1, CAPES = 8;
    OpenView();
    const auto open = [](uint32_t kind)
    {
        GamePost(VendorShown{.kind = kind, .isNew = true});
        Settle();
        return GmWindowFind(GmWindow::VENDOR);
    };
    const FrArea usual = FrGetSize(open(CAPES));
    const FrameId merchant = open(GOODS);
    FrSetPlacement(merchant, {100, 100, 390, 700});
    Settle();
    GamePost(DialogMoved{merchant});
    EXPECT_EQ(FrGetSize(open(GOODS)).width, 290);
    const FrArea after = FrGetSize(open(CAPES));
    EXPECT_EQ(after.width, usual.width);
    EXPECT_EQ(after.height, usual.height);
}

// Full bags have a thousand rows in each.
TEST_F(GmViewTest, FewMerchantsWindowsAreMadeInAFrame)
{
    constexpr uint32_t GOODS = 1, VISITS = 100, FEW = 20;
    OpenView();
    uint32_t made = 0;
    FrameId last{};
    for (uint32_t visit = 0; visit < VISITS; ++visit)
    {
        GamePost(VendorShown{.kind = GOODS, .isNew = true});
        const FrameId now = GmWindowFind(GmWindow::VENDOR);
        made += now != last;
        last = now;
    }
    EXPECT_LT(made, FEW);
    ShowFrame(0.1f);
    GamePost(VendorShown{.kind = GOODS, .isNew = true});
    EXPECT_TRUE(FrIsValid(GmWindowFind(GmWindow::VENDOR)));
}

// It fades away while the second key is pressed.
TEST_F(GmViewTest, TwoEscapesCloseTheWorldMapOnce)
{
    OpenView();
    MpWorldToggle();
    m_user.Wait(1);
    m_user.Key(KEY_ESCAPE);
    m_user.Key(KEY_ESCAPE);
    m_user.Wait(1);
    EXPECT_FALSE(FrIsValid(GmViewFind(GmChild::WORLD_MAP)));
}

TEST_F(GmViewTest, TheWorldMapClosesWhenThePartyIsAboutToLeave)
{
    OpenView();
    MpWorldToggle();
    m_user.Wait(1);
    GamePost(PartyModeChanged{true});
    m_user.Wait(1);
    EXPECT_FALSE(FrIsValid(GmViewFind(GmChild::WORLD_MAP)));
}

// While it fades in, one doesn't see what they would do.
TEST_F(GmViewTest, KeysDoNothingBehindTheWorldMap)
{
    OpenView();
    MpWorldToggle();
    m_user.Key(FrKeyMapFind(ACTION_QUESTS));
    EXPECT_FALSE(FrIsValid(GmWindowFind(GmWindow::QUEST)));
}

// Whatever else is refused meanwhile.
TEST_F(GmViewTest, SaysThatTheServerIsSilentForAsLongAsItIs)
{
    OpenView();
    const auto read = [&]
    {
        m_user.Wait(5);
        Settle();
        const FrameId line = GmViewFind(GmChild::ERROR_TEXT);
        return FrIsValid(line) ? Read(line) : "";
    };
    GamePost(ServerSilence{true});
    const std::string why = read();
    EXPECT_NE(why, "");
    GamePost(ChatLine{CHAT_ERROR, CodedText(TEXT_CANCEL)});
    EXPECT_EQ(read(), why);
    GamePost(ServerSilence{false});
    EXPECT_EQ(read(), "");
}
