#include "Events/CinematicEvents.h"
#include "Events/ControlEvents.h"
#include "Events/MissionEvents.h"
#include "Events/ShellEvents.h"
#include "Shell/ShellFixture.h"
#include "Sound/SndApi.h"
#include "Text/Const/ConstKey.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Options/DlgCustomize.h"
#include "Ui/Screens/Options/DlgKey.h"
#include "Ui/Screens/Options/DlgOptGeneral.h"
#include "Ui/Screens/Options/DlgOptGr.h"
#include "Ui/Screens/Options/DlgOptGrDetails.h"
#include "Ui/Screens/Options/DlgOptSound.h"
#include "Ui/Screens/Options/UiSettings.h"
#include "Ui/Screens/UiDevice.h"
#include "Ui/Screens/UiKeys.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiLanguage.h"
#include "Ui/Shell/UiWait.h"

#include <array>
#include <map>
#include <vector>

// --- The window ---

namespace
{
class OptionsTest : public ShellTest
{
protected:
    OptionsTest()
    {
        for (uint32_t language = LANGUAGE_RUSSIAN; language > LANGUAGE_ENGLISH; --language)
        {
            Context().cache.groups[language] = {};
            LoadTexts(language);
        }
        UiLanguageSet(LANGUAGE_ENGLISH, UiLanguageSlot::TEXT);
        TextSetLanguage(LANGUAGE_ENGLISH);
    }
    ~OptionsTest() override { UiLanguageSet(LANGUAGE_ENGLISH, UiLanguageSlot::TEXT); }
};

class Screen : public CtlInstance
{
public:
    void Answer(ScreenAsked& in) { in.screen = uint32_t(s_screen); }

    static inline UiScreen s_screen;
};
constexpr FrRow<Screen> SCREEN_ROWS[] = {FrHear<ScreenAsked, &Screen::Answer>};
constinit const FrClass SCREEN = {.rows = SCREEN_ROWS, .base = &UiKeysProc};
}

TEST_F(OptionsTest, HaveAPlaceOnTheScreen)
{
    Screen::s_screen = UiScreen::GAME;
    Open(SCREEN, 0, {}, {1000, 750});
    GamePost(OptionsWanted{});
    Settle();
    const FrameId options = FrGetChild(m_opened, 0);
    ASSERT_TRUE(FrIsValid(options));
    const Vec2 corner = FrGetPositionFromTop(options);
    const FrArea size = FrGetSize(options);
    EXPECT_GT(size.width, 400);
    EXPECT_GT(size.height, 400);
    EXPECT_GE(corner.x, 0);
    EXPECT_GE(corner.y, 0);
    EXPECT_LE(corner.x + size.width, 1000);
    EXPECT_LE(corner.y + size.height, 750);
}

// And not the screen behind, where it logs out.
TEST_F(OptionsTest, EscapeClosesThemOnEachScreen)
{
    constexpr uint32_t LOG_OUT = 9;
    for (const UiScreen screen : {UiScreen::CHOOSING, UiScreen::GAME})
    {
        Screen::s_screen = screen;
        Open(SCREEN, 0, {}, {1000, 750});
        if (screen == UiScreen::CHOOSING)
            FrSetPlacement(FrCreate(m_opened, {.id = LOG_OUT, .proc = &UiCtlBtnProc, .style = CTL_BTN_CANCEL}),
                           {0, 0, 100, 20});
        GamePost(OptionsWanted{});
        Settle();
        EXPECT_TRUE(FrIsValid(FrGetChild(m_opened, 0)));
        Press(KEY_ESCAPE);
        Settle();
        EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, 0)));
        FrDestroy(m_opened);
    }
}

// A server could ask without end, and keep the player there.
TEST_F(OptionsTest, LoggingOutIsAskedBeforeOtherQuestions)
{
    constexpr uint32_t LOG_OUT = 1, OTHER = 9;
    FrKeyMapSet(FrKeyMap(ConstKeyGetDefaultMap(), KEY_CODES));
    for (const UiScreen screen : {UiScreen::CHOOSING, UiScreen::GAME})
    {
        Screen::s_screen = screen;
        Open(SCREEN, 0, {}, {1000, 750});
        UiTell(m_opened, OTHER, TEXT_OK);
        Press(KEY_F1 + 11);
        EXPECT_EQ(FrIsValid(FrGetChild(m_opened, LOG_OUT)), screen == UiScreen::GAME);
        if (screen == UiScreen::GAME)
        {
            UiTell(m_opened, OTHER, TEXT_OK);
            Settle();
            Press(KEY_ENTER);
            EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, LOG_OUT)));
        }
        FrDestroy(m_opened);
    }
}

// They would stand over the log-in, and change another account.
TEST_F(OptionsTest, CloseWithTheConnection)
{
    Screen::s_screen = UiScreen::GAME;
    Open(SCREEN, 0, {}, {1000, 750});
    GamePost(OptionsWanted{});
    GamePost(GameConnectionClosed{});
    EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, 0)));
}

TEST_F(OptionsTest, CloseWithAllWindowsAndForScenes)
{
    Screen::s_screen = UiScreen::GAME;
    Open(SCREEN, 0, {}, {1000, 750});
    GamePost(WindowsClosed{});     // also when there are none
    const auto closesFor = [&](auto event)
    {
        GamePost(OptionsWanted{});
        EXPECT_TRUE(FrIsValid(FrGetChild(m_opened, 0)));
        GamePost(event);
        return !FrIsValid(FrGetChild(m_opened, 0));
    };
    EXPECT_TRUE(closesFor(WindowsClosed{}));
    EXPECT_TRUE(closesFor(CinematicStarted{}));
}

// --- General ---

namespace
{
constexpr FrArea ROOM = {430, 600};

class GeneralTest : public OptionsTest
{
protected:
    GeneralTest() { Open(DlgOptGeneralProc, 0, {}, ROOM); }
};
}

TEST_F(GeneralTest, LanguagesAreChosenByKeys)
{
    const FrameId list = At(u"LanguagesDropList");
    Click(list);
    for (const uint32_t key : {KEY_DOWN, KEY_DOWN, KEY_DOWN, KEY_UP})
    {
        Press(key);
        Settle();
    }
    EXPECT_EQ(CtlDropListGetChosen(list), 2);
    EXPECT_EQ(UiLanguageGet(UiLanguageSlot::TEXT), CtlDropListGetChosenValue(list, LANGUAGE_ENGLISH));
    Press(KEY_ENTER);
    EXPECT_FALSE(CtlDropListIsOpen(list));
}

TEST_F(GeneralTest, EverybodyFindsTheOwnLanguage)
{
    const FrameId list = At(u"LanguagesDropList");
    EXPECT_TRUE(FrIsEnabled(list));
    const auto read = [](FrameId list)
    {
        std::map<uint32_t, std::u16string> names;
        for (uint32_t i = 0; i < CtlDropListGetCount(list); ++i)
            names[CtlDropListGetValue(list, static_cast<int32_t>(i))] =
                FrSendMessage(list, CtlDropListGetEntryMsg{static_cast<int32_t>(i)}).entry.text;
        EXPECT_EQ(names.size(), CtlDropListGetCount(list)) << "each once";
        return names;
    };
    std::map<uint32_t, std::u16string> names = read(list);
    EXPECT_EQ(names[LANGUAGE_ENGLISH], u"English");
    EXPECT_EQ(names[LANGUAGE_GERMAN], u"German (Deutsch)");

    Choose(list, LANGUAGE_GERMAN);
    EXPECT_EQ(PrGetNumber(PR_NUMBER_LANGUAGE), LANGUAGE_GERMAN);
    EXPECT_TRUE(PrGetFlag(PR_FLAG_LANGUAGE_CHOSEN)) << "else it would be forgotten where the system's is the same";
    EXPECT_NE(Read(m_opened).find("Sprache"), std::string::npos) << Read(m_opened);
    EXPECT_EQ(UiLanguageGet(UiLanguageSlot::VOICE), LANGUAGE_GERMAN);     // follows the texts

    Open(DlgOptGeneralProc, 0, {}, ROOM);     // when all names are known already
    names = read(At(u"LanguagesDropList"));
    EXPECT_EQ(names[LANGUAGE_ENGLISH], u"Englisch (English)");
    EXPECT_EQ(names[LANGUAGE_GERMAN], u"Deutsch");
}

TEST_F(GeneralTest, ChecksActAtOnce)
{
    struct Case
    {
        const char16_t* name;
        PrFlag flag;
        bool isInverse;
    };
    constexpr Case CASES[] = {{u"CheckMouseInvertVertical", PR_FLAG_MOUSE_INVERT, false},
                              {u"CheckMouseDisableWalk", PR_FLAG_MOUSE_WALK, true}};
    for (const Case& test : CASES)
    {
        const FrameId check = At(test.name);
        for (int i = 0; i < 2; ++i)
        {
            const bool before = PrGetFlag(test.flag);
            EXPECT_EQ(CtlBtnIsChecked(check), before != test.isInverse);
            Click(check);
            EXPECT_NE(PrGetFlag(test.flag) != 0, before);
        }
    }
}

// Each account has its own, and the log-in would put them back.
TEST_F(GeneralTest, ChecksAreForWhoIsLoggedIn)
{
    FrCreate(m_window, {.id = 99, .proc = &SCREEN});
    for (const UiScreen screen : {UiScreen::LOGIN, UiScreen::CHOOSING})
    {
        Screen::s_screen = screen;
        Open(DlgOptGeneralProc, 0, {}, ROOM);
        for (const char16_t* name : {u"CheckMouseInvertVertical", u"FilterDropList"})
            EXPECT_EQ(FrIsEnabled(At(name)), screen != UiScreen::LOGIN);
        EXPECT_TRUE(FrIsEnabled(At(u"FloaterScaleSlider"))) << "this computer keeps it";
    }
}

// --- Graphics ---

TEST(ScreenModes, AreGroupedBySize)
{
    constexpr GrDisplayMode MODES[] = {{640, 480, 32, 60},  {1024, 768, 32, 75}, {800, 600, 16, 60},
                                       {1024, 768, 32, 60}, {800, 600, 32, 60},  {1024, 768, 32, 60}};
    std::string list;
    for (const DlgScreenMode& mode : DlgListScreenModes(MODES))
    {
        list += std::to_string(mode.width) + ":";
        for (const uint32_t rate : mode.refreshRates)
            list += " " + std::to_string(rate);
        list += ", ";
    }
    EXPECT_EQ(list, "0: 0, 800: 0 60, 1024: 0 60 60 75, ");
}

TEST(Gamma, StepsComeBackAsTheyWere)
{
    EXPECT_EQ(DlgGammaFromStep(0), 32768u);
    EXPECT_EQ(DlgGammaFromStep(166), 65404u);
    EXPECT_EQ(DlgGammaFromStep(1000), 229376u);
    for (int32_t step = 0; step <= DLG_GAMMA_STEPS; ++step)
        ASSERT_EQ(DlgGammaToStep(DlgGammaFromStep(step)), step);
    EXPECT_EQ(DlgGammaToStep(0), 166);
}

namespace
{
class GraphicsTest : public ShellTest
{
protected:
    GraphicsTest() { Open(DlgOptGrProc, 0, {}, ROOM); }
};
}

TEST_F(GraphicsTest, OneSliderSetsThemAll)
{
    const FrameId quality = At(u"SliderQuality"), terrain = At(u"Advanced", u"CboTerrainQlty");
    FrNotifyParent(quality, CtlChanged{0});
    EXPECT_EQ(CtlDropListGetChosenValue(terrain), 1u);
    EXPECT_EQ(PrGetNumber(PR_NUMBER_TEXTURE_LOD), 1u);
    FrNotifyParent(quality, CtlChanged{3});
    EXPECT_EQ(CtlDropListGetChosenValue(terrain), 3u);
    EXPECT_EQ(PrGetEnum(PR_ENUM_SHADOW_QUALITY), 3);

    Choose(At(u"Advanced", u"CboReflectQlty"), 0);
    EXPECT_EQ(UiSettingGet(UiSetting::REFLECTIONS), 0u);
    EXPECT_EQ(CtlSliderGetValue(quality), 2);
}

// The key that ends the list would answer the question whether the player sees anything, too.
TEST_F(GraphicsTest, WhatKeysPassInAListIsNotTried)
{
    PrSetEnum(PR_ENUM_MULTI_SAMPLE, 0);
    const FrameId samples = At(u"DropMultiSample");
    CtlDropListAddItem(samples, TEXT_SMOOTHING_2, 1);
    Click(samples);
    Press(KEY_DOWN);
    EXPECT_EQ(CtlDropListGetChosenValue(samples), 1u);
    EXPECT_EQ(PrGetEnum(PR_ENUM_MULTI_SAMPLE), 0);
    Press(KEY_ENTER);
    EXPECT_EQ(PrGetEnum(PR_ENUM_MULTI_SAMPLE), 1);
}

namespace
{
// What the screen can show.
template <GrDisplayMode... MODES>
DdiResult AnswerModes(uint32_t, const DdiPacket& packet)
{
    constexpr GrDisplayMode LIST[] = {MODES...};
    if (packet.op != DdiOp::DISPLAY_MODE)
        return DdiResult::OK;
    const auto& asked = DdiAs<DdiDisplayMode>(packet);
    if (asked.mode >= std::size(LIST))
        return DdiResult::FAILED;
    const GrDisplayMode& mode = LIST[asked.mode];
    *asked.width = mode.width;
    *asked.height = mode.height;
    *asked.colorBits = mode.colorBits;
    *asked.refreshRate = mode.refreshRate;
    return DdiResult::OK;
}
}

// A program that ends while it still asks begins with what could be seen.
TEST_F(GraphicsTest, AModeThatIsOnlyTriedIsNotKept)
{
    m_device.layer.answer = AnswerModes<GrDisplayMode{1024, 768, 32, 60}, GrDisplayMode{1600, 1200, 32, 75}>;
    constexpr int32_t LARGEST = 2;
    const auto read = []
    {
        UiDeviceKeepMode();     // as whenever the size changes
        return std::array{PrGetFlag(PR_FLAG_WINDOWED), PrGetNumber(PR_NUMBER_SCREEN_SIZE_X),
                          PrGetNumber(PR_NUMBER_REFRESH)};
    };
    const auto before = read();
    const auto readFullScreen = [] { return GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_WIDTH); };
    const uint32_t fullScreen = readFullScreen();     // to which Alt and Enter lead from the window
    for (const DlgMsgButton answer : {DlgMsgButton::NO, DlgMsgButton::YES})
    {
        Open(DlgOptGrProc, 0, {}, ROOM);
        const FrameId mode = At(u"DropResolution"), rate = At(u"DropRefresh");
        CtlDropListChoose(mode, LARGEST);
        FrNotifyParent(mode, CtlChanged{LARGEST});
        CtlDropListChooseValue(rate, 75);
        FrNotifyParent(rate, CtlChanged{});
        EXPECT_EQ(GrDeviceGetSetting(nullptr, GR_SET_WIDTH), 1600u);
        EXPECT_EQ(read(), before);
        FrNotifyParent(At(0u), DlgMsgAnswered{answer});
        EXPECT_EQ(read(), answer == DlgMsgButton::YES ? (std::array{0u, 1600u, 75u}) : before);
        EXPECT_EQ(readFullScreen(), answer == DlgMsgButton::YES ? 1600 : fullScreen);
    }

    // The options close by themselves when one travels.
    const auto kept = read();
    Open(DlgOptGrProc, 0, {}, ROOM);
    CtlDropListChoose(At(u"DropResolution"), 1);
    FrNotifyParent(At(u"DropResolution"), CtlChanged{1});
    EXPECT_EQ(readFullScreen(), 1024u);
    FrDestroy(m_opened);
    EXPECT_EQ(readFullScreen(), 1600u);
    EXPECT_EQ(read(), kept);

    // Nor is what another screen had room for, which stands there for a while.
    GrDeviceSetSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_WIDTH, 1024);
    EXPECT_EQ(read(), kept);
}

TEST_F(GraphicsTest, WhatIsChosenForThePlayerLeavesNothingAsItWas)
{
    FrNotifyParent(At(u"SliderQuality"), CtlChanged{0});
    EXPECT_EQ(CtlDropListGetChosenValue(At(u"Advanced", u"CboShaderQlty")), 1u);
    FrNotifyParent(At(u"Advanced", u"BtnAutoDetect"), CtlClicked{});
    EXPECT_EQ(CtlDropListGetChosenValue(At(u"Advanced", u"CboShaderQlty")), 3u);
}

TEST_F(GraphicsTest, TakesAnyStoredTerrain)
{
    for (const uint32_t stored : {0u, 4u})
    {
        UiSettingSet(UiSetting::TERRAIN, stored);
        GamePost(OptionsPageShown{});
        FrSendMessage(At(u"Advanced"), DlgOptGrDetailsShowMsg{});
        EXPECT_EQ(CtlDropListGetChosenValue(At(u"Advanced", u"CboTerrainQlty")), stored ? 3u : 1u);
    }
}

// And never to fewer than the fastest screen shows.
TEST_F(GraphicsTest, PicturesAreLimitedOnlyWhileTheyWaitForTheScreen)
{
    m_device.layer.answer = AnswerModes<GrDisplayMode{1920, 1080, 32, 60}, GrDisplayMode{1920, 1080, 32, 144}>;
    for (const bool waits : {true, false})
    {
        FrNotifyParent(At(u"Advanced", u"ChkVsync"), CtlChecked{waits});
        const uint32_t limit = GrDeviceGetSetting(nullptr, GR_SET_FRAME_RATE);
        EXPECT_TRUE(waits ? limit > 144 && limit < 160 : limit == 0) << limit;
    }
}

TEST_F(GraphicsTest, APictureOfTheScreenIsTheBestAndKeepsNothing)
{
    UiSettingsSetQuality(0);
    const uint32_t kept = PrGetNumber(PR_NUMBER_TEXTURE_LOD);
    {
        const UiBestPicture best;
        EXPECT_EQ(UiSettingGet(UiSetting::SHADOWS), 3u);
        EXPECT_EQ(UiSettingGet(UiSetting::TEXTURES), 0u);
        EXPECT_EQ(PrGetNumber(PR_NUMBER_TEXTURE_LOD), kept);
    }
    EXPECT_EQ(UiSettingGet(UiSetting::SHADOWS), 1u);
    EXPECT_EQ(UiSettingGet(UiSetting::TEXTURES), kept);
}

TEST(InterfaceSize, GrowsWithTheWindow)
{
    constexpr struct
    {
        uint32_t width, height;
        int32_t step;
    } CASES[] = {{800, 600, UI_SIZE_AUTOMATIC},
                 {1600, 600, UI_SIZE_AUTOMATIC},
                 {1024, 768, 0},
                 {1366, 768, 0},
                 {1600, 900, 1},
                 {1920, 1080, 2},
                 {3840, 2160, 2},
                 {1080, 1920, 0}};
    for (const auto& c : CASES)
        EXPECT_EQ(UiInterfaceSizeFor(c.width, c.height), c.step) << c.width << " x " << c.height;
}

// --- Sound ---

TEST_F(ShellTest, VolumesAreHeardWhileTheyMove)
{
    constexpr uint32_t MUSIC = 2, DEFAULTS = 18;
    Open(DlgOptSoundProc, 0, {}, ROOM);
    for (int32_t percent = 0; percent <= 100; ++percent)
    {
        FrNotifyParent(At(MUSIC), CtlChanged{percent});
        ASSERT_NEAR(SndGetCategoryVolume(SndVolume::MUSIC), static_cast<float>(percent) / 100, 0.005f);
        GamePost(OptionsPageShown{});
        ASSERT_EQ(CtlSliderGetValue(At(MUSIC)), percent);
    }
    EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_MUSIC), 100u);
    Click(At(DEFAULTS));
    EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_MUSIC), 75u);
}

// --- Keys ---

namespace
{
class KeyTest : public ShellTest
{
protected:
    enum : uint32_t
    {
        ACTIONS = 2,
        KEYS = 5,
        CAPTURE = 8,
        ASSIGN,
        REMOVE,
        RESTORE,
        UNDO
    };
    static constexpr uint32_t ACTION = ACTION_WORLD_MAP, OTHER = ACTION_PARTY_MEMBER;

    KeyTest()
    {
        PrSetKeyMap(KEY_CODES, ConstKeyGetDefaultMap());
        Open(DlgKeyProc, 0, {}, {460, 460});
        FrSendMessage(At(ACTIONS), CtlFrameListSelectMsg{ACTION});
    }
    ~KeyTest() override { PrSetKeyMap(KEY_CODES, ConstKeyGetDefaultMap()); }

    void Capture(uint32_t key)
    {
        Click(At(CAPTURE));
        FrSendMessage(At(CAPTURE), FrKeyDownMsg{{key}});
        Settle();
    }
    std::u16string Captured() const { return std::u16string(CtlEditGetText(At(CAPTURE))); }
};
}

TEST_F(KeyTest, TheChosenActionIsSeen)
{
    Settle();
    m_user.Wait(0.1f);
    const FrameId action = FrGetChild(CtlViewGetContent(At(ACTIONS)), ACTION);
    ASSERT_TRUE(FrIsValid(action));
    const float list = FrMapPoint(At(ACTIONS), {}).y, row = FrMapPoint(action, {}).y;
    EXPECT_GE(row, list);
    EXPECT_LE(row + FrGetSize(action).height, list + FrGetSize(At(ACTIONS)).height);
}

TEST_F(KeyTest, ThePressedKeyIsAssigned)
{
    EXPECT_FALSE(FrIsEnabled(At(ASSIGN)));
    EXPECT_FALSE(FrIsEnabled(At(RESTORE)));
    Capture('Q');
    EXPECT_EQ(Captured(), u"Q");
    Click(At(ASSIGN));
    EXPECT_EQ(PrGetKeyMap()['Q'], ACTION);
    EXPECT_EQ(Captured(), u"");

    FrSendMessage(At(ACTIONS), CtlFrameListSelectMsg{OTHER});     // the last one who wants it gets it
    Capture('Q');
    Click(At(ASSIGN));
    EXPECT_EQ(PrGetKeyMap()['Q'], OTHER);

    CtlListSelect(At(KEYS), 0);
    FrNotifyParent(At(KEYS), CtlListSelected{0});
    const uint32_t key = CtlListGetValue(At(KEYS), 0);
    Click(At(REMOVE));
    EXPECT_EQ(PrGetKeyMap()[key], key);

    Click(At(UNDO));
    EXPECT_TRUE(std::ranges::equal(std::span(PrGetKeyMap(), KEY_CODES), std::span(ConstKeyGetDefaultMap(), KEY_CODES)));
    EXPECT_FALSE(FrIsEnabled(At(UNDO)));
}

TEST_F(KeyTest, AKeyAfterTheActionIsForIt)
{
    const Vec2 first = FrMapPoint(At(ACTIONS), {40, FrGetSize(At(ACTIONS)).height - 12});
    for (const auto& [key, name] : {std::pair('Q', u"Q"), {'R', u"R"}})     // the second time it is chosen already
    {
        FrSetKeyFocus(At(KEYS));
        ControlsTest::Click(first.x, first.y);
        Press(key);
        Settle();
        EXPECT_EQ(Captured(), name);
    }
}

// Elsewhere these go before every text field.
TEST_F(KeyTest, KeysThatActAnywhereCanBeAssigned)
{
    std::vector<uint32_t> map(ConstKeyGetDefaultMap(), ConstKeyGetDefaultMap() + KEY_CODES);
    map[KEY_F1 + 6] = ACTION_SCREENSHOT;     // also, as many have it
    PrSetKeyMap(KEY_CODES, map.data());
    FrKeyMapSet(FrKeyMap(map));
    for (uint32_t key = 0; key < KEY_CODES; ++key)
    {
        if (map[key] != ACTION_SCREENSHOT && map[key] != ACTION_SHOW_ENGLISH)
            continue;
        FrKeyBind(m_window, map[key], FR_KEY_PRIORITY | FR_KEY_ANY);
        FrSendMessage(At(CAPTURE), DlgKeyClearMsg{});
        Click(At(CAPTURE));
        Press(key);
        Settle();
        EXPECT_NE(Captured(), u"") << key;
    }
}

TEST_F(KeyTest, SomeKeysClearTheBoxOrLeaveIt)
{
    struct Case
    {
        uint32_t first, second;
        const char16_t* shown;
    };
    constexpr Case CASES[] = {{'Q', 'R', u"R"}, {'Q', KEY_BACKSPACE, u""}, {'Q', KEY_UNKNOWN, u"Q"}};
    for (const Case& test : CASES)
    {
        Capture(test.first);
        Capture(test.second);
        EXPECT_EQ(Captured(), test.shown) << &test - CASES;
    }
    Press(KEY_ESCAPE);
    EXPECT_EQ(Captured(), u"");
    EXPECT_FALSE(FrHasKeyFocus(At(CAPTURE))) << "the next Escape closes the options";
}

// --- The interface ---

namespace
{
constexpr CustomPart PARTS[] = {{1, PR_WINDOW_CHAT, false}, {2, PR_WINDOW_COMPASS, true}, {3, PR_WINDOW_HINT, false}};

class View : public CtlInstance
{
public:
    void Create()
    {
        for (const uint32_t part : {1, 2})     // the third one is not on this map
            FrSetLabel(FrCreate(Frame(), {.id = part}), TEXT_CHAT);
    }
    void List(CustomTableAsked& in) { in = {.view = Frame(), .parts = PARTS, .firstHandle = 50}; }
};
constexpr FrRow<View> VIEW_ROWS[] = {FrOn<FrCreateMsg, &View::Create>, FrHear<CustomTableAsked, &View::List>};
constinit const FrClass VIEW = {.rows = VIEW_ROWS};
}

TEST_F(ShellTest, PartsOfTheInterfaceAreArrangedWhileThePageIsShown)
{
    constexpr uint32_t RESTORE = 0, UNDO = 1, LIST = 5;
    const FrameId view = Open(VIEW, 0, {}, {200, 200});
    PrResetWindowPlacement(PR_WINDOW_CHAT);
    Open(DlgCustomizeProc, FR_STYLE_HIDDEN, {}, {460, 460});
    EXPECT_FALSE(FrIsValid(FrGetChild(view, 50)));
    FrShow(m_opened, true);
    Settle();
    EXPECT_TRUE(FrIsValid(FrGetChild(view, 50)) && FrIsValid(FrGetChild(view, 51)));
    EXPECT_FALSE(FrIsValid(FrGetChild(view, 52)));
    EXPECT_FALSE(FrIsValid(CtlFrameListGetItem(At(LIST), PR_WINDOW_COMPASS)));
    EXPECT_FALSE(FrIsEnabled(At(UNDO)));

    Click(CtlFrameListGetItem(At(LIST), PR_WINDOW_CHAT));
    EXPECT_FALSE(PrIsWindowVisible(PR_WINDOW_CHAT));
    EXPECT_TRUE(FrIsEnabled(At(RESTORE)));
    Click(At(UNDO));
    EXPECT_TRUE(PrIsWindowVisible(PR_WINDOW_CHAT));
    EXPECT_TRUE(CtlBtnIsChecked(CtlFrameListGetItem(At(LIST), PR_WINDOW_CHAT)));
    EXPECT_FALSE(FrIsEnabled(At(UNDO)));

    FrShow(m_opened, false);
    EXPECT_FALSE(FrIsValid(FrGetChild(view, 50)));
}
