#include "Ui/Screens/UiRoot.h"

#include "Base/rtl/Crc.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Str.h"
#include "Client/Chat/CtChat.h"
#include "Client/Mission/MsCli.h"
#include "Download/Dn/DnApi.h"
#include "Events/ControlEvents.h"
#include "Events/GuildEvents.h"
#include "Events/PartyEvents.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrPerf.h"
#include "Messages/AccountRegion.h"
#include "Net/Client/GcApi.h"
#include "Net/Msg/MsgPerf.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeSelfTest.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/ActionNames.h"
#include "Text/Const/ConstTime.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Chat/GmChatLog.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Screens/Account/ActDlgLogin.h"
#include "Ui/Screens/Options/UiSettings.h"
#include "Ui/Screens/UiDevice.h"
#include "Ui/Screens/UiGame.h"
#include "Ui/Screens/UiKeys.h"
#include "Ui/Screens/UiScreenshot.h"
#include "Ui/Shell/DnStat.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiContext.h"
#include "Ui/Shell/UiLanguage.h"
#include "Ui/Shell/UiSkins.h"
#include "Ui/Shell/UiWait.h"
#include "Win/Window.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{
enum : uint32_t     // 0 and 1 are those of UiKeysProc
{
    GAME = 2,
    EXIT,
    RESTORE,
    MINIMISE,
    AGE_MARK,
    LINK_QUESTION = 8,
    LEAVE_QUESTION,
    LINK_FAILED,
    LOG_IN
};
enum : uint32_t     // timers
{
    AGE_TIMER,
    PLAY_TIME_TIMER,
    GRAPH_TIMER
};
enum : uint32_t
{
    KEY_GRAPHS = KEY_F1 + 9,
    KEY_HIDE = 'H'
};
enum KeyModifiers : uint32_t
{
    WITH_CTRL = 1 << KEY_CTRL,
    WITH_SHIFT = 1 << KEY_SHIFT
};

struct KeyBinding
{
    uint32_t key, flags;
};
constexpr KeyBinding KEYS[] = {
    {ACTION_SCREENSHOT, FR_KEY_PRIORITY | FR_KEY_ANY},
    {ACTION_SHOW_ENGLISH, FR_KEY_PRIORITY | FR_KEY_ANY},
    {KEY_HIDE, FR_KEY_PRIORITY | FR_KEY_CTRL | FR_KEY_SHIFT},
    {KEY_GRAPHS, FR_KEY_PRIORITY | FR_KEY_SHIFT},
};

constexpr FrChild CHILDREN[] = {
    {EXIT, u"BtnExit", &UiWindowBtnProc, CTL_BTN_ART},
    {RESTORE, u"BtnRestore", &UiWindowBtnProc, uint32_t(CTL_BTN_ART) | UI_WINDOW_BTN_RESTORE},
    {MINIMISE, u"BtnMin", &UiWindowBtnProc, uint32_t(CTL_BTN_ART) | UI_WINDOW_BTN_MINIMISE},
    {GAME, u"Game", &UiGameProc, FR_STYLE_FILL},     // by the form alone it would have whole units
};

struct Cursor
{
    FrCursor cursor;
    const char16_t* image;
    ImgPoint hotSpot;
};
constexpr Cursor CURSORS[] = {
    {FrCursor::POINTER, u"\x23FC\x0100", {0, 0}},
    {FrCursor::HAND, ART_CURSOR_HAND.name, {8, 0}},
    {FrCursor::LEFT_RIGHT, ART_CURSOR_ACROSS.name, {16, 16}},
    {FrCursor::UP_DOWN, ART_CURSOR_UP_DOWN.name, {16, 16}},
    {FrCursor::RISING, ART_CURSOR_RISING.name, {16, 16}},
    {FrCursor::FALLING, ART_CURSOR_FALLING.name, {16, 16}},
};

void MinimiseWindow()
{
    if (GrDeviceExists())
        ShowWindow(GrDeviceGetWindow(nullptr), SW_MINIMIZE);
}

// --- Graphs of the connection, for the server's own people also of the answer time ---

class Graphs
{
public:
    void Show()
    {
        if (!m_traffic)
            m_traffic.reset(GrPerfGraphCreate(
                {.title = u"Network Traffic", .seriesNames = TRAFFIC, .colors = TRAFFIC_COLORS, .rangeHigh = 2000}));
        const float traffic[] = {static_cast<float>(MsgPerfGetRate(MsgDirection::RECEIVED)),
                                 static_cast<float>(MsgPerfGetRate(MsgDirection::SENT))};
        GrPerfGraphShow(m_traffic.get(), traffic);
        if (!MsCliIsStaff())
            return;
        if (!m_ping)
            m_ping.reset(GrPerfGraphCreate(
                {.title = u"Ping (ms)", .seriesNames = PING, .colors = PING_COLORS, .rangeHigh = 1000}));
        uint32_t latest, average;
        GcGetLatency(&latest, &average);
        const float ping[] = {static_cast<float>(latest), static_cast<float>(average)};
        GrPerfGraphShow(m_ping.get(), ping);
    }

private:
    static constexpr const char16_t* TRAFFIC[] = {u"Bytes in", u"Bytes out"};
    static constexpr const char16_t* PING[] = {u"Current", u"Average"};
    static constexpr uint32_t TRAFFIC_COLORS[] = {0xFF00CDCD, 0xFFCDCD00}, PING_COLORS[] = {0xFFCDCD00, 0xFF00FFFF};

    Owned<HGrPerfGraph> m_traffic, m_ping;
};

// --- The self-test ---

constexpr FileId FAULT_FILE{4};

// Other programs on this machine see wrong results as well: nothing that is computed can be trusted any more.
[[noreturn]] void EndForFault()
{
    constexpr uint32_t FAULT_PAGE = 7;
    const uint64_t now = TimeGetFileTime();
    if (const Owned<HFile> file{FileOpenId(FAULT_FILE, FILE_ACCESS_WRITE)})
        FileWrite(file.get(), &now, sizeof now);
    GrDeviceSelectSettingBank(nullptr, GrBank::WINDOWED);
    GrDeviceApplySettings(nullptr);
    OsUrlOpen(FAULT_PAGE);
    char16_t text[300];
    StrPrintfW(text, std::size(text),
               u"%S detected a possible hardware malfunction. This may be due to a faulty or overheating processor or "
               u"memory chip. The application will now terminate.",
               ExeGetAppName());
    MessageBoxW(0, text, AppGetProductName(), MB_OK | MB_ICONERROR | MB_TASKMODAL);
    TerminateProcess(GetCurrentProcess(), 1);
    std::abort();
}

// --- The age from which one may play, where the law wants it shown ---

constexpr float AGE_FADE_SECONDS = 0.25f;

class AgeMark : public CtlInstance
{
public:
    void Create()
    {
        constexpr float SECONDS = 3.5f;
        FrTimerSet(Frame(), 0, SECONDS);
        FrIgnoreMouse(Frame());
    }
    void Draw(const FrBuildMsg& in)
    {
        if (in.Has(0))
            UiArtAdd(Frame(), ART_AGE_MARK, in.rect, 0);
    }
    void Measure(FrMeasureMsg& in)
    {
        in.needed = {static_cast<float>(ART_AGE_MARK.size.width), static_cast<float>(ART_AGE_MARK.size.height)};
    }
    void End() { FrFade(Frame(), FR_FADE_DESTROY, 1, 0, AGE_FADE_SECONDS); }
};
constexpr FrRow<AgeMark> AGE_MARK_ROWS[] = {
    FrOn<FrCreateMsg, &AgeMark::Create>,
    FrOn<FrBuildMsg, &AgeMark::Draw>,
    FrOn<FrMeasureMsg, &AgeMark::Measure>,
    FrOn<FrTimerMsg, &AgeMark::End>,
};
constinit const FrClass AgeMarkProc = {.rows = AGE_MARK_ROWS};

// --- The frame ---

class Root : public CtlInstance
{
public:
    void Create();
    void End();

    // --- Each picture ---
    void Update(const FrUpdateMsg& in);
    void TestMachine();
    void EndPicture()
    {
        FrMsgUnsubscribe<FrRenderEndMsg>(*this);
        UiScreenshotEnd();
    }

    // --- The window ---
    void Arrange();
    void FitText() { UiSettingsFitInterface(); }
    void Exit() { EvtRequestQuit(); }
    void Restore() { GrDeviceSelectSettingBank(nullptr, GrBank::WINDOWED); }
    void Minimise() { MinimiseWindow(); }

    FrFlow Press(const FrKeyDownMsg& in);
    void Release(const FrKeyUpMsg& in)
    {
        if (in.key == ACTION_SHOW_ENGLISH)
            UiLanguageRestoreBoth();
    }

    // --- Notices ---
    void ChangePlaying(const PlayingChanged& in);
    void AwaitAgeMark()
    {
        StopAgeMark();
        FrTimerSet(Frame(), AGE_TIMER, 1);
    }
    void StopAgeMark() { FrTimerKill(Frame(), AGE_TIMER); }
    void BeginAnew()
    {
        StopAgeMark();
        EndQuestions();
        EndLogIn();
    }
    void OnTimer(const FrTimerMsg& in)
    {
        if (in.timer == AGE_TIMER)
            ShowAgeMark();
        else if (in.timer == PLAY_TIME_TIMER)
            ShowPlayTime();
        else if (in.timer == GRAPH_TIMER)
            ShowGraphs();
    }
    void ListNames() { CtNameListRebuild(); }

    // --- Once more into the log-in server ---
    // Not among the map's windows, which servers can end: the rest of a password would be keys of the game, and open the chat.
    void LogIn()
    {
        EndLogIn();     // which may itself have failed for want of a log-in
        FrHandlerPush(FrCreate(Frame(), {.id = LOG_IN, .proc = &ActDlgAuthProc, .style = FR_STYLE_KEEPS_KEYS}),
                      &UiCtlDlgProc);
    }
    void EndLogIn() { FrDestroy(Child(LOG_IN)); }
    void LogOut()     // which is asked behind it, and would wait there
    {
        const UiScreen screen = UiGetState();
        if (FrIsValid(Child(LOG_IN)) && (screen == UiScreen::GAME || screen == UiScreen::LOADING))
            TellLogIn({false});
    }
    void TellLogIn(const ActDlgAuthEnded& in)
    {
        EndLogIn();
        GamePost(LogInEnded{in.isLoggedIn});
    }

    // --- Out of the game ---
    void Leave(const LeaveWanted& in)
    {
        if (in.isWanted)
            MsCliCancelConnect();
    }
    void AskLeave(const LeaveConfirmed& in)
    {
        m_isLeaveConfirmed = in.isConfirmed;
        if (in.isConfirmed)
            UiAsk(Frame(), LEAVE_QUESTION, TEXT_LEAVE_GAME_QUESTION, {.style = DLG_MSG_SIGN_0});
    }
    void TellLeave(IsLeaveConfirmed& in) { in.answer = m_isLeaveConfirmed; }
    void AnswerLeave(const UiAnswered& in)
    {
        if (!in.yes)
            return;
        m_isLeaveConfirmed = true;
        MsCliChapterMasksReset();
        GamePost(LeaveWanted{true, true});
    }

    // --- Web pages ---
    void AskLink(const UrlWanted& in);
    void AnswerLink(const UiAnswered& in);

private:
    static void OnWindowMoved(const EvtInfo&, const void*);

    void ShowAgeMark();
    void ShowPlayTime();
    void ShowGraphs()
    {
        if (GrDeviceGetDebugMode(nullptr) != 1)
            return;
        m_graphs.Show();
        FrTimerSet(Frame(), GRAPH_TIMER, 1);
    }
    // They would stand over the next screen.
    void EndQuestions()
    {
        for (const uint32_t question : {LINK_QUESTION, LEAVE_QUESTION})
            FrDestroy(Child(question));
    }
    void HideInterface(bool isHidden);
    void OpenLink();

    Owned<HFrameImageList> m_signs;     // of message boxes
    Graphs m_graphs;
    std::string m_link;     // that the player is asked about
    bool m_hasShown = false, m_isLeaveConfirmed = false, m_isInterfaceHidden = false;
    bool m_isWatching = false;                                  // the window's place
    std::optional<uint32_t> m_idleSince = TimeGetMinutes();     // nobody plays, which is no play time
};

void Root::Create()
{
    constexpr ImgSize SIGN = {64, 64};
    // Without events, as in tests, there is no window that moves.
    if ((m_isWatching = PropGetContext()))
        EvtRegisterHandler(EvtType::WINDOW_MOVED, OnWindowMoved, 0);
    m_signs = FrImageListCreateNamed({IMG_ARGB_8888}, SIGN, ART_MESSAGE_SIGNS.size, ART_MESSAGE_SIGNS.name, 3);
    DlgMsgSetIcons(m_signs.get());
    for (const Cursor& cursor : CURSORS)
        FrCursorRegister(cursor.cursor, cursor.image, cursor.hotSpot);
    for (const auto& [key, flags] : KEYS)
        FrKeyBind(Frame(), key, flags);
    DnStatEnable(true);
    FrHandlerPush(Frame(), &GmChatStoreProc);
    FrHandlerPush(Frame(), &UiKeysProc);
    FrCreateChildren(Frame(), CHILDREN, u"UiRoot");
    FrSetDrawOrder(Child(GAME), -1);
}

void Root::End()
{
    if (m_isWatching)
        EvtUnregisterHandler(EvtType::WINDOW_MOVED, OnWindowMoved);
    DlgMsgSetIcons(nullptr);
    CtNameListDisable();
    if (m_isInterfaceHidden)
        HideInterface(false);
}

// --- Each picture ---

void Root::Update(const FrUpdateMsg& in)
{
    DnUpdate();
    TextUpdate(static_cast<uint32_t>(in.realSeconds * 1000 + 0.5f));
    TextReleaseScratch();
    SndUpdate();

    // What a replay must come to in the same frame.
    const uint32_t state[] = {uint32_t(UiGetState()), MsCliIsGameConnected(), IdNumber(MsCliGetMapId())};
    in.frame->check ^= CrcCompute(0, state, sizeof state);
}

// Before each picture until the player is in the game. Nothing holds up the first one, nor the way into the world.
void Root::TestMachine()
{
    constexpr uint32_t MS = 5;
    if (GmViewGetFrame() != FrameId{})
        return ExeSelfTestRelease();
    if (MsCliIsTransferPending() || UiGetState() == UiScreen::LOADING)
        return;
    if (std::exchange(m_hasShown, true) && !EvtIsPlayback() && !ExeSelfTestRunFor(MS))
        EndForFault();
}

// --- The window ---

void Root::OnWindowMoved(const EvtInfo&, const void*)
{
    if (!GrDeviceExists() || GrDeviceGetSettingBank(nullptr) != GrBank::WINDOWED)
        return;
    UiDeviceKeepPlace();
}

void Root::Arrange()
{
    for (const uint32_t button : {EXIT, RESTORE, MINIMISE})
        FrShow(Child(button), GrDeviceGetSettingBank(nullptr) == GrBank::FULL_SCREEN);
    UiDeviceKeepMode();
}

FrFlow Root::Press(const FrKeyDownMsg& in)
{
    if (in.key == KEY_GRAPHS && in.modifiers == WITH_SHIFT)
    {
        GrDeviceSetDebugMode(nullptr, GrDeviceGetDebugMode(nullptr) == 1 ? 0 : 1);
        FrTimerKill(Frame(), GRAPH_TIMER);
        ShowGraphs();
    }
    else if (in.key == KEY_HIDE && in.modifiers == (WITH_CTRL | WITH_SHIFT))
        HideInterface(!m_isInterfaceHidden);
    else if (in.key == ACTION_SCREENSHOT)
    {
        UiScreenshotBegin(!(in.modifiers & WITH_SHIFT));
        FrMsgSubscribe<FrRenderEndMsg>(*this);
    }
    else if (in.key == ACTION_SHOW_ENGLISH)
        UiLanguageToggleEnglish();
    else
        return FrFlow::GO_ON;
    return FrFlow::STOP;
}

void Root::HideInterface(bool isHidden)
{
    m_isInterfaceHidden = isHidden;
    FrShowInterface(!isHidden);
}

// --- Notices ---

constexpr float PLAY_TIME_SECONDS = 300;

void Root::ChangePlaying(const PlayingChanged& in)
{
    FrTimerKill(Frame(), PLAY_TIME_TIMER);
    const uint32_t now = TimeGetMinutes();
    if (!in.isPlaying && !in.mode)
    {
        if (!m_idleSince)
            EndQuestions();
        m_idleSince = m_idleSince.value_or(now);
        return CtNameListDisable();
    }
    if (m_idleSince)
    {
        UiContext& context = UiContextGet();
        const uint32_t idle = now - std::max(*m_idleSince, context.playStart);
        context.playStart += idle;
        context.lastPlayTimeNotice += idle;
        m_idleSince.reset();
    }
    CtNameListEnable();
    FrTimerSet(Frame(), PLAY_TIME_TIMER, PLAY_TIME_SECONDS);
}

void Root::ShowPlayTime()
{
    constexpr uint32_t NOTICE_MINUTES = 60, LONG_MINUTES = 120;
    FrTimerSet(Frame(), PLAY_TIME_TIMER, PLAY_TIME_SECONDS);
    UiContext& context = UiContextGet();
    const uint32_t now = TimeGetMinutes();
    if (now - context.lastPlayTimeNotice < NOTICE_MINUTES)
        return;
    context.lastPlayTimeNotice = now;
    const uint32_t played = now - context.playStart;
    const CodedText span = ConstTimeFormatDuration(played * 60);
    if (played > LONG_MINUTES)
        CommCliShowText(CHAT_PLAY_TIME, {TEXT_TAKE_A_BREAK, Str1(span)});
    else
        CommCliShowText(CHAT_PLAY_TIME, {TEXT_PLAYED_FOR, Str1(span)});
}

void Root::ShowAgeMark()
{
    constexpr float AGAIN_SECONDS = 3600;
    FrTimerSet(Frame(), AGE_TIMER, AGAIN_SECONDS);
    if (GcGetAccountRegion() != REGION_KOREA || !PrGetFlag(PR_FLAG_KOREAN_RATINGS) || Child(AGE_MARK) != FrameId{})
        return;
    const FrameId mark =
        FrCreate(Frame(), {.id = AGE_MARK, .proc = &AgeMarkProc, .style = FR_STYLE_WINDOW, .name = u"RatingKorea"});
    FrSetDrawOrder(mark, 1);
    FrFade(mark, FR_FADE_JUMP, 0, 1, AGE_FADE_SECONDS);
    FrFormApply(Frame(), u"UiRoot");
}

// --- Web pages ---

PrFlag WarningFor(const std::string& address)
{
    return UiUrlIsWiki(address.c_str()) ? PR_FLAG_WARN_ON_WIKI : PR_FLAG_WARN_ON_URL;
}

void Root::AskLink(const UrlWanted& in)
{
    if (!in.address || !UiUrlIsWebPage(in.address))
        return;
    m_link = in.address;
    const PrFlag warning = WarningFor(m_link);
    if (!PrGetFlag(warning))
        return OpenLink();
    const CodedText question = warning == PR_FLAG_WARN_ON_WIKI
                                   ? TextJoin(TEXT_OPENS_PAGE_OUTSIDE, TEXT_LINE_BREAK_2, TEXT_HELP_PAGES_ARE_OPEN)
                                   : CodedText(TEXT_OPENS_PAGE_OUTSIDE);
    UiAsk(Frame(), LINK_QUESTION, question,
          {.yes = TEXT_OK, .no = TEXT_CANCEL, .checkBox = TEXT_DO_NOT_ASK_AGAIN, .style = DLG_MSG_SIGN_2});
}

void Root::AnswerLink(const UiAnswered& in)
{
    if (!in.yes)
    {
        GamePost(UrlCancelled{m_link.c_str()});
        return;
    }
    if (in.isChecked)
        PrSetFlag(WarningFor(m_link), false);
    OpenLink();
}

void Root::OpenLink()
{
    if (!OsShellOpen(m_link.c_str()))
    {
        GamePost(UrlCancelled{m_link.c_str()});
        std::u16string address(StrSizeA(m_link.c_str()), u'\0');
        OsStrToWide(address.data(), m_link.c_str(), address.size());
        UiTell(Frame(), LINK_FAILED,
               TextJoin(TEXT_PAGE_NOT_OPENED, TEXT_LINE_BREAK, {TEXT_STRING, Lit1(address.c_str())}));
        return;
    }
    if (GrDeviceExists() && GrDeviceGetSettingBank(nullptr) == GrBank::FULL_SCREEN)
        MinimiseWindow();
    GamePost(UrlOpened{m_link.c_str()});
}

constexpr FrRow<Root> ROWS[] = {
    FrOn<FrCreateMsg, &Root::Create>,
    FrOn<FrDestroyMsg, &Root::End>,
    FrHear<FrUpdateMsg, &Root::Update>,
    FrHear<FrRenderMsg, &Root::TestMachine>,
    FrHearWhile<FrRenderEndMsg, &Root::EndPicture>,
    // the window
    FrOn<FrLayoutMsg, &Root::Arrange>,
    FrHear<FrScreenSizeMsg, &Root::FitText>,
    FrFrom<EXIT, CtlClicked, &Root::Exit>,
    FrFrom<RESTORE, CtlClicked, &Root::Restore>,
    FrFrom<MINIMISE, CtlClicked, &Root::Minimise>,
    FrOn<FrKeyDownMsg, &Root::Press>,
    FrOn<FrKeyUpMsg, &Root::Release>,
    // notices
    FrHear<PlayingChanged, &Root::ChangePlaying>,
    FrHear<ChoosingShown, &Root::AwaitAgeMark>,
    FrHear<LoginShown, &Root::BeginAnew>,
    FrOn<FrTimerMsg, &Root::OnTimer>,
    // names that the chat completes
    FrHear<OwnGuildSet, &Root::ListNames>,
    FrHear<OwnGuildCleared, &Root::ListNames>,
    FrHear<GuildMemberAdded, &Root::ListNames>,
    FrHear<GuildMemberRemoved, &Root::ListNames>,
    FrHear<GuildMemberChanged, &Root::ListNames>,
    FrHear<OwnPartySet, &Root::ListNames>,
    FrHear<PartyPlayerAdded, &Root::ListNames>,
    FrHear<PartyPlayerRemoved, &Root::ListNames>,
    // once more into the log-in server
    FrHear<LogInWanted, &Root::LogIn>,
    FrHear<LogOutWanted, &Root::LogOut>,
    FrFrom<LOG_IN, ActDlgAuthEnded, &Root::TellLogIn>,
    // out of the game
    FrHear<LeaveWanted, &Root::Leave>,
    FrHear<LeaveConfirmed, &Root::AskLeave>,
    FrHear<IsLeaveConfirmed, &Root::TellLeave>,
    FrFrom<LEAVE_QUESTION, UiAnswered, &Root::AnswerLeave>,
    // web pages
    FrHear<UrlWanted, &Root::AskLink>,
    FrFrom<LINK_QUESTION, UiAnswered, &Root::AnswerLink>,
};
}

constinit const FrClass UiRootProc = {.rows = ROWS};
