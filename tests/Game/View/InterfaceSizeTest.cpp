// What lies over the world stands as well after the interface has grown as on the next map.
#include "../../../tools/Support/Pockets.h"
#include "Client/Chat/CtChat.h"
#include "GameControls/GameFixture.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/Chat/GmChat.h"
#include "Ui/Game/Item/Inv.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/Game/View/GmWindowTable.h"
#include "Ui/GameControls/UiCtlDlg.h"

class InterfaceSizeTest : public GameWindowTest
{
protected:
    static constexpr uint32_t HEROES = 7;

    InterfaceSizeTest()
    {
        CtChatInit();
        GmContextCreate();
        FrFontDefineTables();
        FrSetFontTable(LANGUAGE_ENGLISH, 0);
    }
    ~InterfaceSizeTest() override
    {
        FrDestroyChildren(FR_ROOT);
        FrFontRelease();     // a program defines its fonts once
        GmContextDestroy();
        CtChatExit();
    }
    static void Create()
    {
        FrDestroyChildren(FR_ROOT);
        FrCreate(FR_ROOT, {.proc = &GmViewProc, .style = FR_STYLE_FILL, .parameter = GmViewParam{}});
        Settle();
    }
    void FillParty(InstanceKind kind)
    {
        constexpr PartyId PARTY{5};
        m_server.Enter(kind);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = AgentId(1), .name = u"Ana"});
        m_server.Say(In::PartyBegin{.party = PARTY});
        m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = PlayerId(1), .bits = 1});
        for (uint32_t hero = 1; hero <= HEROES; ++hero)
            m_server.Say(
                In::HeroJoin{.party = PARTY, .player = PlayerId(1), .agent = AgentId(hero + 1), .hero = HeroId(hero)});
        m_server.Say(In::PartyEnd{.party = PARTY});
        m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = 1});
    }
    static std::vector<Rect> Places()
    {
        std::vector<Rect> places;
        for (const GmHudRow& row : GmHudGetRows())
        {
            const FrMetrics found = FrGetMetrics(GmViewFind(row.child));
            places.push_back(RectFromPosSize(found.position, {found.size.width, found.size.height}));
        }
        return places;
    }
};

TEST_F(InterfaceSizeTest, AllStandsAsOnTheNextMap)
{
    constexpr ImgSize WINDOW = {1024, 768};
    m_server.Enter(InstanceKind::FIELD);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = AgentId(1), .name = u"Ana"});
    FrSetScreenSize(WINDOW);
    FrRectResetAll();
    Create();
    for (const int32_t step : {2, 0, 1, -1})
    {
        FrSetTextSize(step);
        FrSetScreenSize(WINDOW);
        FrRectResetAll();
        Settle();
        const std::vector<Rect> before = Places();
        Create();
        const std::vector<Rect> after = Places();
        for (size_t i = 0; i < after.size(); ++i)
            EXPECT_EQ(before[i], after[i]) << "part " << i << " at the size " << step;
    }
}

// However small the player makes a window, or has stored it.
TEST_F(InterfaceSizeTest, NoWindowIsSmallerThanItsContent)
{
    constexpr uint32_t RESIZES = UI_CTL_DLG_WIDTH | UI_CTL_DLG_HEIGHT;
    m_server.Enter(InstanceKind::TOWN);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = AgentId(1), .name = u"Ana"});
    FrSetScreenSize({1024, 768});
    FrRectResetAll();
    Create();
    for (uint32_t number = 0; number < uint32_t(GmWindow::COUNT); ++number)
    {
        const GmWindowRow& row = GmWindowGetRow(GmWindow(number));
        const FrameId window = row.skin & RESIZES ? GmWindowOpen(GmWindow(number)) : FrameId{};
        if (!FrIsValid(window))
            continue;
        Settle();
        FrSetSize(window, {10, 10});
        Settle();
        const std::string name(row.name, row.name + std::char_traits<char16_t>::length(row.name));
        const Rect room = FrFind(window)->client;
        EXPECT_GE(room.x1 - room.x0, 100) << name;
        for (const FrameId child : FrGetChildren(window))
        {
            const Rect& part = FrFind(child)->outer;
            const bool isInside =
                part.x0 >= room.x0 - 1 && part.y0 >= room.y0 - 1 && part.x1 <= room.x1 + 1 && part.y1 <= room.y1 + 1;
            EXPECT_TRUE(isInside || !FrIsShown(child)) << "child " << FrGetChildId(child) << " of " << name;
        }
        GmWindowClose(GmWindow(number));
    }
}

// Nor does it move the camera over what doesn't scroll.
TEST_F(InterfaceSizeTest, TheWheelStaysInWindows)
{
    m_server.Enter(InstanceKind::TOWN);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = AgentId(1), .name = u"Ana"});
    FrSetTextSize(0);
    FrSetScreenSize({1024, 768});
    FrRectResetAll();
    Create();
    const auto expectNothingBehind = [](FrameId window, const std::string& name)
    {
        constexpr int STEPS = 12;
        const FrArea screen = FrGetScreenSize();
        const Rect& all = FrFind(window)->outer;
        for (int i = 0; i < STEPS * STEPS; ++i)
        {
            const Vec2 part = {(i % STEPS + 0.5f) / STEPS, (i / STEPS + 0.5f) / STEPS};
            const Vec2 point = {all.x0 + part.x * (all.x1 - all.x0), all.y0 + part.y * (all.y1 - all.y0)};
            const FrFrame* hit =
                FrMouseFind({.x = point.x / screen.width, .y = point.y / screen.height}, FR_MOUSE_WHEEL).frame;
            if (hit && hit->id == GmViewGetFrame())
                return (void)(ADD_FAILURE() << "at " << part.x << ", " << part.y << " of " << name);
        }
    };
    const FrameId chat = GmViewFind(GmChild::CHAT);
    FrSendMessage(chat, GmChatCloseMsg{});
    FrSendMessage(chat, GmChatOpenMsg{});
    Settle();
    expectNothingBehind(chat, "the chat");
    for (uint32_t number = 0; number < uint32_t(GmWindow::COUNT); ++number)
    {
        const FrameId window = GmWindowOpen(GmWindow(number));
        if (!FrIsValid(window))
            continue;
        Settle();
        expectNothingBehind(window, "window " + std::to_string(number));
        GmWindowClose(GmWindow(number));
    }
}

namespace
{
constexpr float TOUCH = 3;     // texts have some air around them

// Its texts fit their places, and lie under nothing else of it.
void ExpectRoomForTexts(FrameId window, std::string (*read)(FrameId))
{
    const Array<FrameId> children = FrGetChildren(window);
    for (const FrameId child : children)
    {
        if (!FrIsVisible(child) || (!*CtlTextGetText(child) && !*CtlTextMlGetLastPart(child)))
            continue;
        const Rect& room = FrFind(child)->outer;
        const FrArea needed = FrMeasure(child, {room.x1 - room.x0, 0});
        const Rect text = {room.x0, room.y1 - needed.height, room.x0 + needed.width, room.y1};
        EXPECT_GE(text.y0, room.y0 - TOUCH) << read(child);
        for (const FrameId other : children)
        {
            const Rect& part = FrFind(other)->outer;
            const bool touches = part.x0 < text.x1 - TOUCH && part.x1 > text.x0 + TOUCH && part.y0 < text.y1 - TOUCH &&
                                 part.y1 > text.y0 + TOUCH;
            EXPECT_TRUE(other == child || !touches || read(other).empty()) << read(other) << " over " << read(child);
        }
    }
}

// The last word of a label that is cut may be the one that counts.
void ExpectRoomForLabels(FrameId frame, std::string (*read)(FrameId))
{
    for (const FrameId child : FrGetChildren(frame))
    {
        if (!FrIsVisible(child))
            continue;
        const bool isPlain = FrTestStyle(child, CTL_BTN_ART) || !FrTestStyle(child, CTL_BTN_CHECK | CTL_BTN_RADIO);
        if (FrHandlerHas(child, &CtlBtnProc) && isPlain)
            EXPECT_LE(FrMeasure(child).width, FrGetSize(child).width + 1) << read(child);
        else
            ExpectRoomForLabels(child, read);
    }
}
}

// Where the letters are largest for their room, and in languages that need more of it.
TEST_F(InterfaceSizeTest, WindowsHaveRoomForTheirTexts)
{
    m_server.Enter(InstanceKind::TOWN);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = AgentId(1), .name = u"Ana"});
    FrSetTextSize(-1);
    FrSetScreenSize({800, 600});
    FrRectResetAll();
    for (uint32_t language = LANGUAGE_ENGLISH; language <= LANGUAGE_RUSSIAN; ++language)
    {
        Context().cache.groups[language] = {};
        LoadTexts(language);
        Create();
        for (uint32_t number = 0; number < uint32_t(GmWindow::COUNT); ++number)
        {
            const FrameId window = GmWindowOpen(GmWindow(number));
            if (!FrIsValid(window))
                continue;
            Settle();
            SCOPED_TRACE("window " + std::to_string(number) + ", language " + std::to_string(language));
            ExpectRoomForTexts(window, Read);
            if (GmWindowGetRow(GmWindow(number)).skin & (UI_CTL_DLG_WIDTH | UI_CTL_DLG_HEIGHT))
                FrSetSize(window, {10, 10});     // it keeps its least
            Settle();
            ExpectRoomForLabels(window, Read);
            GmWindowClose(GmWindow(number));
        }
    }
    TextSetLanguage(LANGUAGE_ENGLISH);
}

TEST_F(InterfaceSizeTest, WhoWatchesSeesAllOfTheTarget)
{
    m_server.Say(In::MapJoin{
        .instance = {.player = PlayerId(1), .map = MapId(2), .kind = uint32_t(InstanceKind::FIELD), .observing = 1}});
    FrSetTextSize(-1);
    FrSetScreenSize({800, 600});
    FrRectResetAll();
    Create();
    const Rect &camera = FrFind(GmViewFind(GmChild::OBSERVE_AUTO))->outer,
               &target = FrFind(GmViewFind(GmChild::TARGET))->outer;
    ASSERT_GT(camera.x1, camera.x0);
    ASSERT_GT(target.x1, target.x0);
    EXPECT_TRUE(camera.x1 <= target.x0 || camera.y0 >= target.y1 || camera.y1 <= target.y0)
        << camera.x1 << " " << target.x0;
}

TEST_F(InterfaceSizeTest, AFullPartyLeavesTheChatFree)
{
    FillParty(InstanceKind::TOWN);
    FrSetTextSize(0);
    for (const ImgSize& window : {ImgSize{1024, 768}, ImgSize{1280, 720}, ImgSize{1920, 1080}})
    {
        FrSetScreenSize(window);
        FrRectResetAll();
        Create();
        const Rect &party = FrFind(GmViewFind(GmChild::PARTY))->outer, &chat = FrFind(GmViewFind(GmChild::CHAT))->outer;
        EXPECT_GT(party.y1 - party.y0, 150) << "not all are there";
        EXPECT_GE(party.y0, chat.y1) << window.width << " x " << window.height;
    }
}

// In the middle the player sees himself.
TEST_F(InterfaceSizeTest, WindowsOfHeroesLieBesideAllElse)
{
    FillParty(InstanceKind::FIELD);
    constexpr struct
    {
        ImgSize window;
        int32_t textSize;
    } CASES[] = {{{1024, 768}, -1}, {{1280, 800}, 0}, {{1920, 1080}, 2}};
    for (const auto& c : CASES)
    {
        FrSetTextSize(c.textSize);
        FrSetScreenSize(c.window);
        FrRectResetAll();
        Create();
        const FrArea all = FrGetSize(GmViewGetFrame());
        std::vector<Rect> taken = {{all.width * 0.47f, all.height * 0.3f, all.width * 0.53f, all.height * 0.52f}};
        for (const GmChild child : {GmChild::PARTY, GmChild::COMPASS, GmChild::SKILL_BAR})
            taken.push_back(FrFind(GmViewFind(child))->outer);
        const auto find = [](uint32_t slot) { return GmWindow(uint32_t(GmWindow::AGENT_COMMANDER) + slot); };
        for (uint32_t slot = 0; slot < HEROES; ++slot)
            GmWindowOpen(find(slot));
        Settle();
        for (uint32_t slot = 0; slot < HEROES; ++slot)
        {
            const Rect& own = FrFind(GmWindowFind(find(slot)))->outer;
            for (size_t i = 0; i < taken.size(); ++i)
                EXPECT_FALSE(RectIsValid(RectClip(own, taken[i])))
                    << "hero " << slot + 1 << " over part " << i << ", " << c.window.width << " x " << c.window.height;
            taken.push_back(own);
        }
    }
}

// Weapons are dragged from one to the other.
TEST_F(InterfaceSizeTest, TheInventoryLeavesTheWeaponSetsFree)
{
    const Pockets pockets(m_server);
    m_server.Enter(InstanceKind::FIELD);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = Pockets::OWNER, .name = u"Ana"});
    constexpr struct
    {
        ImgSize window;
        int32_t textSize;
    } CASES[] = {{{800, 600}, -1}, {{1024, 768}, 0}, {{1920, 1080}, 2}};
    for (const auto& c : CASES)
    {
        FrSetTextSize(c.textSize);
        FrSetScreenSize(c.window);
        FrRectResetAll();
        Create();
        const FrameId inventory = GmWindowOpen(GmWindow::INVENTORY);
        FrSendMessage(inventory, InvShowBagMsg{0});
        Settle();
        const Rect &window = FrFind(inventory)->outer, &sets = FrFind(GmViewFind(GmChild::WEAPON_BAR))->outer;
        EXPECT_GT(window.y1 - window.y0, 600) << "it isn't open";
        EXPECT_GE(window.y0, sets.y1) << c.window.width;
    }
}
