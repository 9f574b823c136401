#include "Ui/Screens/UiGame.h"

#include "Base/Error/EdError.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Friend/Friend.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnArchive.h"
#include "Engine/Map/Map.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/CinematicEvents.h"
#include "Events/ControlEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/GrFont.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcGameCmd.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Rules/GmRegion.h"
#include "Text/TextNames.h"
#include "Ui/Frame/FrLoop.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Skill/GmIcons.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/UiScreens.h"
#include "Ui/Screens/UiTravel.h"
#include "Ui/Screens/UiWorld.h"
#include "Ui/Shell/DnStat.h"
#include "Ui/Shell/UiContext.h"
#include "Ui/Shell/UiDistrict.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiLanguage.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

namespace
{
constexpr uint32_t CHINESE_ACCOUNT_PAGE = 26;     // a web link
constexpr FriendStatus SHOWN_AS_NEW{4};           // who plays a new character is simply there

enum : uint32_t
{
    LOADING,
    ACCOUNT_CREATION,
    ACCOUNT_PAGES,
    CREATION,
    PREGAME = 5,
    VIEW,
    CONCISE_OFFER,
    CREATION_WAIT,
    WAY_BACK,
    WAY_BACK_AT_LOGIN,
    SERVER_TEXT,
    TRAVEL_QUESTION,
    TRAVEL_WAIT,
    CHAPTER_ERROR,
    TRAVEL_ERROR = 16,
    GAME_ERROR,
    CHILDREN
};
enum Timer : uint32_t
{
    STORE,
    NEWS,
    STAY
};

// Servers may send the player on before there is a world, such as after his party; but one that does so without end leaves
// him no way out, nor does one whose worlds are gone before he can ask to leave.
constexpr uint32_t MOST_DETOURS = 16;
constexpr float STAY_SECONDS = 5;

enum class Creation : uint8_t
{
    NONE,
    ASKED,        // the servers prepare a place for it
    GIVEN_UP,     // by the player, but the servers may not know yet
    OPEN
};
enum class Leaving : uint8_t
{
    NO,
    TO_CHARACTERS,
    TO_LOGIN
};

bool IsChineseInstall()
{
    return UiLanguageGet(UiLanguageSlot::TEXT) == LANGUAGE_CHINESE_SIMPLIFIED &&
           GmRegionIsChina(static_cast<uint32_t>(InGetTerritory()));
}

// The mission client and crash reports know who plays.
void NameAccount(const char16_t* account)
{
    MsCliSetAccountName(account);
    EdSetReplyAddress(account);
}

// After a visit, for the list of districts in which the next one begins.
void RememberDistrict()
{
    const uint32_t kind = MsCliGetMapKind();
    if (MsCliGetInstanceKind() != InstanceKind::TOWN || kind == MISSION_GUILD_HALL || kind == MISSION_MARKET)
        return;
    const uint32_t region = GcGetDistrictRegion(), language = MsCliGetDistrictRegion();     // as servers call it
    PrSetNumber(PR_NUMBER_DISTRICT_LANGUAGE, language);
    PrSetNumber(PR_NUMBER_DISTRICT_REGION, region);
    if (static_cast<int32_t>(region) == REGION_INTERNATIONAL)
        return;
    PrSetNumber(PR_NUMBER_HOME_DISTRICT_LANGUAGE, language);
    PrSetNumber(PR_NUMBER_HOME_DISTRICT_REGION, region);
}

class UiGame : public CtlInstance
{
public:
    void Create()
    {
        FriendStartup();
        MsCliReset();
        GmTextureCacheAcquire();
        MainStartRecord& start = *UiGetStartRecord();
        NameAccount(start.email);
        if (const FileId map{ParamGetInt(ParamSlot::STARTMAP)}; map != FILE_ID_NONE && UiWorldOpen(map))
            return Fly();
        ShowLogin();
        if (start.email[0] && start.password[0] && start.character[0])
            FrSendMessage(Child(PREGAME), UiPregameLogInMsg{start.email, start.password, start.character});
        MemWipe(start.password, sizeof start.password);     // who logs out isn't logged in again
    }
    void End()
    {
        LeaveWorld();
        MsCliReset();
        FriendShutdown();
        GmTextureCacheRelease();
    }

    void TellScreen(ScreenAsked& in) { in.screen = static_cast<uint32_t>(GetScreen()); }

    // --- Log-in and accounts ---

    void LogIn(const UiLoggedIn& in);
    void LogOut();
    void Choose();
    void CreateAccount(const UiAccountCreateWanted& in)
    {
        if (IsChineseInstall())
            return UiOpenUrlById(CHINESE_ACCOUNT_PAGE);
        FrSendMessage(Child(PREGAME), UiPregameShowMsg{false});
        Add(ACCOUNT_CREATION, ActCreateProc, 0, in.region);
    }
    void EditAccount(const UiAccountEditWanted& in)
    {
        ShowAccountPages(in.isFromLogin ? uint32_t(ACT_EDIT_PASSWORD) : 0);
    }
    void ShowAccountPages(uint32_t style)
    {
        FrDestroy(Child(ACCOUNT_PAGES));
        FrSendMessage(Child(PREGAME), UiPregameShowMsg{false});
        Add(ACCOUNT_PAGES, ActEditProc, style);
    }
    void EndAccountPages() { FrSendMessage(Child(PREGAME), UiPregameShowMsg{true}); }

    // --- A new character ---

    void AskCreation(const UiKindChosen& in)
    {
        m_isPvp = in.isPvp;
        AskCreationAgain();
    }
    void AskCreationAgain()
    {
        m_creation = Creation::ASKED;
        Wait(CREATION_WAIT);
        MsCliRequestReturn(m_isPvp);
    }
    void GiveUpCreation()
    {
        m_creation = Creation::GIVEN_UP;
        FrDestroy(Child(CREATION_WAIT));
        MsCliCancelTransfer();
        if (MsCliIsGameConnected())
            MsCliCancelConnect();
    }
    void OpenCreation();
    void CancelCreation(const CrCancelled& in)
    {
        m_listIsOld = in.mayExist;
        GamePost(LeaveWanted{false, false});
        MsCliCancelConnect();     // GameConnectionClosed follows
    }
    // The character is there, but can't be played at once. It was made on a game server.
    void EndCreation()
    {
        if (MsCliIsGameConnected())
            MsCliCancelConnect();
        LogOut();
    }
    void PlayNew(const CrCreated& in) { Play(in, in.map, SHOWN_AS_NEW); }

    // --- Into the game ---

    void PlayChosen(const UiPlayWanted& in) { Play(in, MISSION_NONE, FriendStatus{in.status}); }
    void Play(const UiCharacter& character, MapId map, FriendStatus status);

    void TravelToHall(const GuildTravelWanted& in) { Travel({.to = UiTravel::To::GUILD_HALL, .guild = in.guid}, true); }
    void TravelToMap(const TravelWanted& in)
    {
        if (IdNumber(in.map) < MISSION_COUNT)
            Travel({UiTravel::To::MAP, in.map, in.region, in.language, in.district}, true);
    }
    void TravelBack()
    {
        const MapId map = MsCliGetLastMapId();
        if (map == MISSION_NONE)
            return TravelAnywhere();     // a client that was started anew has only watched
        Travel({.to = UiTravel::To::MAP, .map = map}, true);
    }
    void TravelAnywhere() { Travel({}, true); }
    void Travel(const UiTravel& travel, bool isFromEvent = false);
    // The server is connected, but the world doesn't come.
    bool WaitsForWorld() const
    {
        return MsCliIsGameConnected() && !MsCliIsTransferPending() && Alive(VIEW) == FrameId{};
    }
    void ShowWayOut()
    {
        if (!WaitsForWorld() || FrIsShown(Child(TRAVEL_WAIT)))
            return;
        Wait(TRAVEL_WAIT);
        FrShow(Child(TRAVEL_WAIT), true);     // at once
    }
    void OfferWayOut(const LdStuck& in)
    {
        if (!WaitsForWorld())
            return;
        if (!in.isStuck)
            return FrDestroy(Child(TRAVEL_WAIT));
        Wait(TRAVEL_WAIT);
        if (!DnIsBusy())
            return;
        const CodedText failed = TextJoin(TEXT_DOWNLOAD_FAILED, TEXT_LINE_BREAK, TEXT_PLEASE_WAIT);
        FrSendMessage(Child(TRAVEL_WAIT), DlgMsgTextMsg{DnIsOutdated() ? TEXT_CLIENT_IS_OLD : failed});
    }
    void GiveUpTravel()
    {
        const bool isAtServer = Alive(LOADING) != FrameId{} || Alive(CREATION) != FrameId{};
        DnStopWaiting();
        if (isAtServer && MsCliIsGameConnected() && !MsCliIsTransferPending())
        {
            FrEnable(Child(TRAVEL_WAIT), false);     // until GameConnectionClosed
            return MsCliCancelConnect();
        }
        MsCliCancelTransfer();
        FrDestroy(Child(TRAVEL_WAIT));
        GamePost(TravelCancelled{});
        if (!HasScreen() || Alive(CREATION) != FrameId{})
            LeaveNowhere();     // the game has ended meanwhile
    }
    void AnswerTravel(const UiAnswered& in)
    {
        if (in.yes)
            Travel(UiTravel(m_travel));
        else
            GamePost(TravelCancelled{});
    }

    void SetOut(const GameConnecting& in);
    void Load(MapWanted& in);
    void Enter();
    void BeginScene()
    {
        if (m_opensWithScene && !MsCliIsConnecting())
            FrSendMessage(Child(LOADING), LdCloseMsg{});
    }

    // --- When it doesn't work, and out of the game ---

    void Arrive(const GameConnectResult& in);
    void TryAgain() { m_wasCreating ? AskCreationAgain() : TravelAnywhere(); }
    // Whoever is still on a map leaves that server first: the next character would else ask it for the way.
    void CloseTravelError()
    {
        if (Alive(VIEW) != FrameId{} && MsCliIsGameConnected())
        {
            m_leaving = Leaving::TO_LOGIN;
            MsCliCancelConnect();     // GameConnectionClosed follows
        }
        else
            LogOut();
        GamePost(TravelCancelled{});
    }
    void NoteLeaving(const LeaveWanted& in)
    {
        if (in.isWanted)
            m_leaving = in.toCharacters ? Leaving::TO_CHARACTERS : Leaving::TO_LOGIN;
    }
    void LeaveGame(const GameConnectionClosed& in);
    void TellLack()
    {
        char16_t text[512];
        OsStrFromShown(text, DnArchiveLackText(), std::size(text));
        const char16_t* const lineEnd = StrFindLastCharW(text, u'\n');
        UiErrorCreateDialog(Frame(), GAME_ERROR, {TEXT_STRING, Lit1(lineEnd ? lineEnd + 1 : text)});
    }

    void Disconnect() { MsCliCancelConnect(); }
    void HearLogin(const FrAppMsg& in);
    void GoOn();
    void TellAgain();
    void LeaveFor(uint32_t reason);     // an error

    bool Resume()
    {
        FrDestroy(Child(WAY_BACK));
        if (MsCliResumeSaved())
            return true;
        LogOut();
        UiErrorCreateDialog(Frame(), GAME_ERROR, TEXT_GAME_HAS_ENDED);
        return false;
    }
    void ComeBack()
    {
        GcDropLogin();     // it may be lost as well, and the game takes back only who has just logged in
        GcEnsureLogin();
        Resume();
    }
    void StayOut()
    {
        GcDropLogin();
        MsCliDeleteTransferRecord();
        LogOut();
    }
    void ResumeAtLogin()
    {
        FrDestroy(Child(WAY_BACK_AT_LOGIN));
        const GcCharacterSummary character = GcGetCharacterByName(nullptr);
        MsCliSetCharacterName(character.name);
        MsCliSetCharacterKey(character.block);
        m_character = UiChSummaryOfPlayer();
        GamePost(PlayingChanged{true, 0});
        FriendSetPlayerStatus(FriendStatus::ONLINE);
        Resume();
    }
    void StayAtLogin()
    {
        FrDestroy(Child(WAY_BACK_AT_LOGIN));
        MsCliDeleteTransferRecord();
    }

    // --- What servers say, and what they want to know ---

    void ShowText(const PartyText& in)
    {
        if (in.text)
            UiTell(Frame(), SERVER_TEXT, CodedText(in.text), DLG_MSG_SIGN_0);
    }
    void AskTravel(const PartyNotice& in)
    {
        if (in.text)
            UiAsk(Frame(), TRAVEL_QUESTION, CodedText(in.text), {.style = DLG_MSG_SIGN_0});
    }
    // The last one counts: each takes a request to the log-in server, and a game server may send thousands.
    void StoreSoon(const SummaryWanted& in)
    {
        m_wanted = {in.map, in.missionWord};
        FrMsgSubscribe<FrUpdateMsg>(*this);
    }
    void StoreWanted()
    {
        FrMsgUnsubscribe<FrUpdateMsg>(*this);
        if (const std::optional<Wanted> wanted = std::exchange(m_wanted, {}))
            UiWorldStoreCharacter(m_character, wanted->map, wanted->missionWord);
    }
    // Now and then, as this client or the servers may end without a word.
    void StoreOften()
    {
        constexpr float SECONDS = 60;
        GcEnsureLogin();     // it may have been lost meanwhile: nobody could whisper to the player
        UiWorldStoreCharacter(m_character, MISSION_NONE, 0);
        FrTimerKill(Frame(), STORE);
        FrTimerSet(Frame(), STORE, SECONDS);
    }
    void HearTimer(const FrTimerMsg& in)
    {
        if (in.timer == STAY)
            m_detours = 0;
        else if (in.timer == NEWS)
        {
            if (GetScreen() == UiScreen::LOGIN && GcGetAuthStatus() != GC_SUCCESS)
                AskForNews();
        }
        else if (Alive(VIEW) != FrameId{} && Alive(LOADING) == FrameId{})     // EndLoading begins anew
            StoreOften();
    }
    void PreloadIcons(const SkillFilesListed& in) { GmTextureCachePreloadList(in.files); }

    void Enable() { EnableScreens(true); }
    void EndLoading()
    {
        FrTimerKill(Frame(), STAY);
        FrTimerSet(Frame(), STAY, STAY_SECONDS);
        CiCliHold(false);
        FrSetCovered(Child(VIEW), false);
        Enable();
        StoreOften();
    }
    void EndWait()
    {
        LimitPictures(0);
        Enable();
    }
    void Tick();

private:
    UiScreen GetScreen() const;
    FrameId Alive(uint32_t id) const
    {
        const FrameId child = Child(id);
        return FrIsDestroying(child) ? FrameId{} : child;
    }

    void Add(uint32_t id, const FrClass& proc, uint32_t style, const FrParam& parameter = {}, int32_t order = 0)
    {
        const FrameId child = FrCreate(Frame(), {.id = id, .proc = &proc, .style = style, .parameter = parameter});
        if (order)
            FrSetDrawOrder(child, order);
    }
    void EnableScreens(bool isEnabled)
    {
        for (const uint32_t screen : {CREATION, PREGAME, VIEW})
            FrEnable(Child(screen), isEnabled);
    }
    void Wait(uint32_t box)
    {
        FrDestroy(Child(box));
        EnableScreens(false);
        Add(box, DlgNetCancelProc, 0);
        constexpr uint32_t PICTURES_PER_SECOND = 30;
        LimitPictures(PICTURES_PER_SECOND);     // the server's answer needn't wait for one
    }
    // Over a loading screen, that one's limit stays.
    void LimitPictures(uint32_t perSecond) const
    {
        if (Alive(LOADING) == FrameId{})
            FrLimitPictures(perSecond);
    }
    void AskWayBack(uint32_t child, CodedText text, bool isDelayed = false)
    {
        FrDestroy(Child(child));
        Add(child, UiReconnectProc, FR_STYLE_WINDOW, UiReconnectParam{isDelayed, text});
    }

    void ShowPregame(const char16_t* account)
    {
        m_creation = Creation::NONE;
        m_leaving = Leaving::NO;
        SetDownloads(DnMode::PREGAME);
        FrDestroyChildren(Frame());
        Add(PREGAME, UiPregameProc, FR_STYLE_FILL, UiPregameParam{account});
    }
    void ShowLogin()
    {
        AskForNews();
        ShowPregame(MsCliGetAccountName());
        GamePost(LoginShown{});
    }
    // They and the region come before anybody logs in, also when the server is away as the screen appears.
    void AskForNews()
    {
        constexpr float SECONDS = 10;
        GcAuthEnsure();
        FrTimerKill(Frame(), NEWS);
        FrTimerSet(Frame(), NEWS, SECONDS);
    }
    void LeaveNowhere()
    {
        // Whoever wants to choose logs in anew where that was lost in play. If he can't, HearLogin tells.
        if (m_leaving == Leaving::TO_CHARACTERS)
            GcEnsureLogin();
        if (GcIsLoggedIn() || GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::LOGIN)))
            Choose();
        else
            EndLostLogin();
    }
    void EndLostLogin()
    {
        LogOut();
        UiErrorCreateCodeDialog(Frame(), GAME_ERROR, GC_CONNECTION_LOST);
    }
    bool HasScreen() const
    {
        constexpr uint32_t SCREENS[] = {LOADING, CREATION, PREGAME, VIEW};
        return std::ranges::any_of(SCREENS, [this](uint32_t screen) { return Alive(screen) != FrameId{}; });
    }
    void ShowLoading(const LdParam& to);
    void LeaveWorld()
    {
        StoreWanted();
        if (MapIsLoaded() && m_creation == Creation::NONE && !GamePost(IsCreationCancelled{}).answer)
            UiWorldStoreCharacter(m_character, MISSION_NONE, 0);
        UiWorldClose();
    }
    void Fly();
    void SetDownloads(DnMode mode);

    Creation m_creation = Creation::NONE;
    Leaving m_leaving = Leaving::NO;
    bool m_isPvp = false;              // the character that is created
    bool m_wasCreating = false;        // when the way to a game server failed
    bool m_listIsOld = false;          // that of the account: it may have been created all the same
    bool m_opensWithScene = false;     // the map does, in place of the loading screen
    bool m_lacksMap = false;           // or it is damaged, for which the server lets the player go
    UiTravel m_travel;                 // the last one, to try it again
    uint32_t m_detours = 0;            // servers and maps since the player last stayed in a world or wanted to travel
    MapId m_loaded = MISSION_NONE;     // for which there was the last loading screen, also where one only watches
    CharSummary m_character{};         // as the log-in server knows it
    struct Wanted
    {
        MapId map;
        uint32_t missionWord;
    };
    std::optional<Wanted> m_wanted;     // what it is to know besides

    DnMode m_downloads = DnMode::START;     // to be
    uint32_t m_ticks = 0;                   // since that is wanted
};

UiScreen UiGame::GetScreen() const
{
    if (Alive(CREATION) != FrameId{})
        return UiScreen::CREATION;
    if (Alive(VIEW) != FrameId{})
        return m_leaving != Leaving::NO ? UiScreen::LEAVING_GAME : UiScreen::GAME;
    if (Alive(LOADING) != FrameId{})
        return UiScreen::LOADING;
    if (Alive(ACCOUNT_PAGES) != FrameId{})
        return UiScreen::ACCOUNT_EDIT;
    if (const FrameId pregame = Alive(PREGAME); pregame != FrameId{})
        return FrSendMessage(pregame, UiPregameStateMsg{}).answer;
    return UiScreen::NONE;
}

// What arrives first depends on the screen. Screens come and go within a frame, so this waits for two.
void UiGame::SetDownloads(DnMode mode)
{
    m_downloads = mode;
    m_ticks = 0;
    FrMsgSubscribe<FrTickMsg>(*this);
}

void UiGame::Tick()
{
    if (m_detours > MOST_DETOURS)
    {
        m_detours = 0;
        return LeaveFor(GC_GAME_CONNECT_FAILED);
    }
    if (++m_ticks < 2)
        return;
    FrMsgUnsubscribe<FrTickMsg>(*this);
    DnSetMode(m_downloads);
}

// --- Log-in and accounts ---

void UiGame::LogIn(const UiLoggedIn& in)
{
    const GcLoginReply& reply = *in.reply;
    UiContextSetDistrict(reply.accountBlock);
    PrResetOnLogin();
    GuCliReset();
    NameAccount(reply.account);
    if (GcGetAccount().settingsState != GC_PENDING)     // new accounts have none
    {
        Array<uint8_t> settings;
        GcGetAccountSettings(&settings);
        PrLoadAccountRecord(settings.Count(), settings.Data());
    }
    FrSendMessage(Child(PREGAME), UiPregameLoggedInMsg{});

    const uint32_t region = GcGetAccountRegion();
    if (static_cast<int32_t>(region) == -1 && reply.characterBlock == GcBlock{})
        ShowAccountPages(ACT_EDIT_NOTICE);
    InSetTerritory(static_cast<int32_t>(region));
    PrSetNumber(PR_NUMBER_TERRITORY, region);

    const uint32_t language = UiLanguageGetChosen(UiLanguageSlot::TEXT);
    if (UiLanguageRefusal refusal{}; !UiLanguageIsAllowed(language, UiLanguageSlot::TEXT, &refusal))
    {
        UiLanguageReset();
        if (refusal == UiLanguageRefusal::REGION)
            UiTell(Frame(), SERVER_TEXT, {TEXT_NOT_OFFERED_IN_REGION, Str1(LangGetNameText(language))});
    }
    if (MsCliSavedRecordMatches(reply.characterBlock))
        AskWayBack(WAY_BACK_AT_LOGIN, TEXT_LEFT_BY_ACCIDENT);
    if (PrGetFlag(PR_FLAG_OFFER_CONCISE_TEXT))
        Add(CONCISE_OFFER, ActConciseOfferProc, 0);
}

void UiGame::LogOut()
{
    FriendSetPlayerStatus(FriendStatus::OFFLINE);
    GcClearAccount();
    GamePost(PlayingChanged{false, 0});
    ShowLogin();
}

void UiGame::Choose()
{
    FriendSetPlayerStatus(FriendStatus::OFFLINE);
    GamePost(PlayingChanged{false, 0});
    ShowPregame(nullptr);
}

// --- A new character ---

void UiGame::OpenCreation()
{
    FrDestroy(Child(CREATION_WAIT));
    if (m_creation != Creation::ASKED || GetScreen() != UiScreen::NEW_KIND)
        return;
    m_creation = Creation::OPEN;
    DnReleaseRequests();
    SetDownloads(DnMode::CREATION);
    FrSendMessage(Child(PREGAME), UiPregameHideMsg{});
    Add(CREATION, CharCreateProc, FR_STYLE_FILL, CharCreateParam{m_isPvp, Child(PREGAME)}, 1);
}

// --- Into the game ---

void UiGame::Play(const UiCharacter& character, MapId map, FriendStatus status)
{
    m_creation = Creation::NONE;
    MsCliSetCharacterName(character.name.c_str());
    MsCliSetCharacterKey(character.key);
    GamePost(PlayingChanged{true, 0});
    FriendSetPlayerStatus(status == SHOWN_AS_NEW ? FriendStatus::ONLINE : status);
    m_character = UiChSummaryLoad(character.summary).value_or(UiChLoaded{UiChSummaryReset()});
    Travel(UiTravelForCharacter(map, character.summary));
}

void UiGame::Travel(const UiTravel& travel, bool isFromEvent)
{
    if (FrIsValid(Child(PREGAME)))
        FrModelFlushTextureCache();     // the game has no use for the pictures of the first screens
    m_travel = travel;
    m_detours = 0;
    if (UiTravelBegin(travel, isFromEvent) ||
        Alive(CREATION) != FrameId{})     // where nothing else can be done any more
        Wait(TRAVEL_WAIT);
}

void UiGame::SetOut(const GameConnecting& in)
{
    if (m_creation != Creation::NONE)
        return;
    m_leaving = Leaving::NO;
    m_detours += in.isNewTransfer;
    // Whoever comes back asks for the same map as before, though the server may have led elsewhere.
    const bool wasLed = !in.isNewTransfer && m_loaded != MISSION_NONE;
    ShowLoading({wasLed ? m_loaded : in.map, in.isSameMap, in.isNewTransfer});
    Wait(TRAVEL_WAIT);     // a server that is gone keeps silent for a minute
}

void UiGame::ShowLoading(const LdParam& to)
{
    m_loaded = to.map;
    FrTimerKill(Frame(), STAY);
    DnStatEnable(false);
    FrDestroyChildren(Frame());
    Add(LOADING, LdFrameProc, FR_STYLE_FILL | FR_STYLE_WINDOW, to);
    SetDownloads(DnMode::LOADING);
}

void UiGame::Load(MapWanted& in)
{
    constexpr uint32_t OPENS_WITH_SCENE = 1;
    // A server may change the map without sending the player on, and then say no more. The last loading screen may still fade.
    if (Alive(VIEW) != FrameId{})
    {
        ShowLoading({in.join->map});
        ++m_detours;
    }
    else if (Alive(LOADING) != FrameId{} && m_loaded != in.join->map)
        ShowLoading({in.join->map});     // the server leads elsewhere than the client has asked
    if (m_detours <= MOST_DETOURS)       // else Tick leaves the server
        FrMsgUnsubscribe<FrTickMsg>(*this);
    DnSetMode(DnMode::MAP);
    FrDestroy(Child(VIEW));
    in.isLoaded = UiWorldOpen(*in.join);
    m_lacksMap = !in.isLoaded;
    if (in.isLoaded)
        m_opensWithScene = in.join->load & OPENS_WITH_SCENE;
    else if (Child(LOADING) == FrameId{})
        ShowLoading({in.join->map});     // until the server knows what to do
}

void UiGame::Enter()
{
    if (!MapIsLoaded())
        return LogPrint(LOG_FAILURE, "The game begins without a map.");
    if (Alive(VIEW) != FrameId{} || MsCliIsConnecting())
        return;     // the map is still the same, as Load ends the view of the last one; or it is the one that the player leaves
    for (uint32_t child = LOADING + 1; child < CHILDREN; ++child)
        FrDestroy(Child(child));
    const bool isHidden = Alive(LOADING) != FrameId{};
    Add(VIEW, GmViewProc, FR_STYLE_FILL, GmViewParam{m_opensWithScene, isHidden}, -1);
    FrEnable(Child(VIEW), !isHidden);        // nobody acts blindly,
    FrSetCovered(Child(VIEW), isHidden);     // nor in the windows that open there
    CiCliHold(isHidden);
    if (!m_opensWithScene)
        FrSendMessage(Child(LOADING), LdCloseMsg{});
    DnStatEnable(true);
    RememberDistrict();
}

// Looks at a map without a server.
void UiGame::Fly()
{
    const Rect map = MapGetRect();
    GmCamLoadView({(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2}, 0);
    Enter();
    GmCamSetRequest(GmCamRequest::FREE_FLIGHT, true);
    GamePost(ServerOptionsChanged{});     // keys are bound anew
}

// --- When it doesn't work, and out of the game ---

void UiGame::Arrive(const GameConnectResult& in)
{
    FrDestroy(Child(TRAVEL_WAIT));
    if (in.result == GC_SUCCESS)
        return;
    FrDestroy(Child(CREATION_WAIT));
    m_wasCreating = std::exchange(m_creation, Creation::NONE) != Creation::NONE;

    const bool isOutOfReach =
        in.result == GC_GAME_CONNECT_FAILED || in.result == GC_GAME_CLOSED || in.result == RESULT_GAME_IS_GONE ||
        (in.result == RESULT_NOT_LOGGED_IN && GcGetAuthStatus() != GC_SUCCESS);     // the log-in server is
    if (isOutOfReach && MsCliSavedRecordMatches(MsCliGetCharacterKey()))
        return AskWayBack(WAY_BACK, TEXT_GAME_NOT_REACHED, true);
    MsCliDeleteTransferRecord();
    if (in.result == GC_CANCELLED)
    {
        if (!m_wasCreating && Alive(PREGAME) == FrameId{})
            GcIsLoggedIn() ? Choose() : LogOut();
    }
    else if (in.result == RESULT_NO_CHAPTER || in.result == RESULT_NO_CHAPTER_2)
    {
        if (MsCliIsGameConnected())
            MsCliCancelConnect();
        if (Alive(PREGAME) == FrameId{})
            Choose();
        ShowAccountPages(ACT_EDIT_NOTICE);
        UiErrorCreateDialog(Frame(), CHAPTER_ERROR, TEXT_CHAPTER_NEEDED);
    }
    else
    {
        GcTransferReply reply = {};
        reply.result = in.result;
        reply.value = in.value;
        reply.address = std::bit_cast<ExeAddress>(in.address);
        UiErrorCreateRequestDialog(Frame(), TRAVEL_ERROR, reply);
    }
}

void UiGame::LeaveGame(const GameConnectionClosed& in)
{
    const bool isCancelled = GamePost(IsCreationCancelled{}).answer;
    const bool lacksMap = std::exchange(m_lacksMap, false) && in.reason == GC_GAME_CLOSED;
    FrDestroy(Child(VIEW));
    GmTextureCacheTrim();
    GrFontExpireRanges();
    UiDistrictCountsPrune();
    if (m_leaving == Leaving::TO_CHARACTERS)
        GcEnsureLogin();     // what is stored now waits for it; asked for later, it would cancel that
    LeaveWorld();
    if (GamePost(IsPlayAsked{}).answer || MsCliIsTransferPending())
    {
        if (!HasScreen() && Child(TRAVEL_WAIT) == FrameId{})
            ShowLoading({});     // until it is known where the player gets to
        return;
    }

    if (m_creation == Creation::GIVEN_UP)
        m_creation = Creation::NONE;
    const bool hasCreated =
        Alive(CREATION) != FrameId{} && m_creation == Creation::NONE;     // and was to go on from there
    if (Alive(PREGAME) != FrameId{} && m_creation == Creation::NONE && !hasCreated)
        m_leaving = Leaving::NO;     // the player is out of the game already
    else if (isCancelled)
    {
        m_creation = Creation::NONE;
        FrDestroy(Child(CREATION));
        FrSendMessage(Child(PREGAME), UiPregameReturnMsg{});
        SetDownloads(DnMode::PREGAME);
        if (std::exchange(m_listIsOld, false))
            GcRequestRelogin();     // only a log-in brings the list
    }
    else if (in.reason == GC_GAME_CLOSED && !lacksMap && MsCliSavedRecordMatches(MsCliGetCharacterKey()))
    {
        ShowLoading({m_loaded});     // the question stands before something
        return AskWayBack(WAY_BACK, TEXT_CONNECTION_LOST);
    }
    else if (m_creation != Creation::NONE || m_leaving == Leaving::TO_LOGIN)
        LogOut();
    else
        LeaveNowhere();
    if (lacksMap)
        TellLack();
    else if (in.reason != GC_GAME_FINE && in.reason != GC_GAME_GIVEN_UP)
        UiErrorCreateCodeDialog(Frame(), GAME_ERROR, in.reason);
}

// Whoever is logged in anew while playing. Another client may have renamed or deleted the character meanwhile.
void UiGame::GoOn()
{
    if (m_creation == Creation::NONE)
    {
        const auto& characters = GcGetAccount().characters;
        const auto character = std::ranges::find(characters, MsCliGetCharacterKey(), &GcCharacterSummary::block);
        if (character == characters.end())
            return LeaveFor(RESULT_CHARACTER_IS_GONE);
        MsCliSetCharacterName(character->name);
    }
    if (Alive(VIEW) != FrameId{} || MsCliIsTransferPending())
        TellAgain();
}

void UiGame::LeaveFor(uint32_t reason)
{
    MsCliCancelTransfer();
    if (MsCliIsGameConnected())
        MsCliCancelConnect();
    Choose();
    UiErrorCreateCodeDialog(Frame(), GAME_ERROR, reason);
}

// What the server was told before may have got lost with the connection.
void UiGame::TellAgain()
{
    FriendSetPlayerStatus(FriendGetPlayerStatus());     // the server takes whoever comes as available
    PrSaveAccountAgain();
    m_character = UiChSummaryOfPlayer();
    UiWorldStoreCharacter(m_character, MISSION_NONE, 0);
}

// Nothing that one can do with characters works without the log-in server. Who is on the way into the game, or makes a
// character there, goes on, and hears of it from the first request that fails.
void UiGame::HearLogin(const FrAppMsg& in)
{
    const bool isPlaying = Alive(VIEW) != FrameId{} || Alive(LOADING) != FrameId{} || MsCliIsTransferPending();
    if (GcEventAs<GcLoggedIn>(in.event) && GcIsLoggedIn() && isPlaying)
        return GoOn();
    if (!GcEventAs<GcLoggedIn>(in.event) || GcIsLoggedIn() || m_creation != Creation::NONE ||
        Alive(TRAVEL_WAIT) != FrameId{} || Alive(PREGAME) == FrameId{})
        return;
    const UiScreen screen = FrSendMessage(Child(PREGAME), UiPregameStateMsg{}).answer;
    if (screen == UiScreen::CHOOSING || screen == UiScreen::NEW_KIND)
        EndLostLogin();
}

constexpr FrRow<UiGame> ROWS[] = {
    FrOn<FrCreateMsg, &UiGame::Create>,
    FrOn<FrDestroyMsg, &UiGame::End>,
    FrHearWhile<FrTickMsg, &UiGame::Tick>,
    FrHear<ScreenAsked, &UiGame::TellScreen>,
    // accounts
    FrFrom<ACCOUNT_CREATION, ActCreateClosed, &UiGame::EndAccountPages>,
    FrFrom<ACCOUNT_PAGES, ActEditClosed, &UiGame::EndAccountPages>,
    // log-in and choice of a character
    FrFrom<PREGAME, UiAccountCreateWanted, &UiGame::CreateAccount>,
    FrFrom<PREGAME, UiAccountEditWanted, &UiGame::EditAccount>,
    FrFrom<PREGAME, UiLoggedIn, &UiGame::LogIn>,
    FrFrom<PREGAME, UiPlayWanted, &UiGame::PlayChosen>,
    FrFrom<PREGAME, UiKindChosen, &UiGame::AskCreation>,
    // a new character
    FrHear<CreationOpened, &UiGame::OpenCreation>,
    FrFrom<CREATION, CrEnded, &UiGame::EndCreation>,
    FrFrom<CREATION, CrCancelled, &UiGame::CancelCreation>,
    FrFrom<CREATION, CrCreated, &UiGame::PlayNew>,
    FrFrom<CREATION_WAIT, UiWaitGivenUp, &UiGame::GiveUpCreation>,
    FrFrom<CREATION_WAIT, FrDestroyedNote, &UiGame::EndWait>,
    // into the game
    FrHear<GuildTravelWanted, &UiGame::TravelToHall>,
    FrHear<TravelWanted, &UiGame::TravelToMap>,
    FrHear<ReturnWanted, &UiGame::TravelBack>,
    FrHear<DefaultTravelWanted, &UiGame::TravelAnywhere>,
    FrFrom<TRAVEL_WAIT, UiWaitGivenUp, &UiGame::GiveUpTravel>,
    FrFrom<TRAVEL_WAIT, FrDestroyedNote, &UiGame::EndWait>,
    FrHear<GameConnecting, &UiGame::SetOut>,
    FrHear<MapWanted, &UiGame::Load>,
    FrHear<WorldReported, &UiGame::Enter>,
    FrHear<ViewMarkerChanged, &UiGame::Enter>,
    FrHear<CinematicStarted, &UiGame::BeginScene>,
    FrFrom<LOADING, LdFades, &UiGame::EndLoading>,
    FrFrom<LOADING, LdStuck, &UiGame::OfferWayOut>,
    FrFrom<LOADING, LdLeaveWanted, &UiGame::ShowWayOut>,
    FrHear<LogOutWanted, &UiGame::ShowWayOut>,     // from a dialog in front of that screen
    // when it doesn't work, and out of the game
    FrHear<GameConnectResult, &UiGame::Arrive>,
    FrFrom<TRAVEL_ERROR, UiErrorClosed, &UiGame::CloseTravelError>,
    FrFrom<TRAVEL_ERROR, UiErrorRetried, &UiGame::TryAgain>,
    FrHear<LeaveWanted, &UiGame::NoteLeaving>,
    FrHear<GameLeft, &UiGame::Disconnect>,
    FrHear<GameConnectionClosed, &UiGame::LeaveGame>,
    FrHear<FrAppMsg, &UiGame::HearLogin>,
    FrFrom<WAY_BACK, UiReconnectWanted, &UiGame::ComeBack>,
    FrFrom<WAY_BACK, UiReconnectDeclined, &UiGame::StayOut>,
    FrFrom<WAY_BACK_AT_LOGIN, UiReconnectWanted, &UiGame::ResumeAtLogin>,
    FrFrom<WAY_BACK_AT_LOGIN, UiReconnectDeclined, &UiGame::StayAtLogin>,
    // servers
    FrHear<PartyText, &UiGame::ShowText>,
    FrHear<PartyNotice, &UiGame::AskTravel>,
    FrFrom<TRAVEL_QUESTION, UiAnswered, &UiGame::AnswerTravel>,
    FrHear<SummaryWanted, &UiGame::StoreSoon>,
    FrHearWhile<FrUpdateMsg, &UiGame::StoreWanted>,
    FrOn<FrTimerMsg, &UiGame::HearTimer>,
    FrHear<SkillFilesListed, &UiGame::PreloadIcons>,
};
}

constinit const FrClass UiGameProc = {.rows = ROWS};
