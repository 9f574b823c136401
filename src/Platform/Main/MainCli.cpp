#include "Platform/Main/MainCli.h"

#include "Base/Error/Check.h"
#include "Base/Error/EdError.h"
#include "Base/rtl/File.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Space.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Platform/Evt/EvtRec.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Main/MainInst.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsInput.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"
#include "Win/File.h"
#include "Win/Memory.h"
#include "Win/Session.h"
#include "Win/Shell.h"
#include "Win/System.h"
#include "Win/Window.h"

#include <array>
#include <bit>
#include <utility>

constinit MainServices g_mainServices = {};

namespace
{
constexpr uint32_t FIRST_INSTALLER_TEXT = 27;     // of the embedded texts
constexpr uint32_t FIRST_CRASH_TEXT = 42;
constexpr uint32_t CRASH_TEXTS = 10;
constexpr uint16_t DEFAULT_SERVER_PORT = 6112;
constexpr int32_t LAST_TERRITORY = 6;
constexpr GUID GAME_ID = GuidOf("DE00CA6E-BC3E-4517-B5AA-D503A2D2ECC5");     // in the system's list of games

constexpr FileId SOUND_CATEGORIES_FILE{175192};
constexpr FileId REVERB_PRESETS_FILE{175191};

constexpr uint32_t SOUND_VARIABLE_ASIO = 0x30027BEA;
constexpr uint32_t SOUND_VARIABLE_WINMM = 0x30311CD0;
constexpr uint32_t SOUND_VARIABLE_FAST_BUFFER = 0x636FFF0F;

struct State
{
    int exitCode = 0;
    bool hasDownloader = false;
    LogReader* log = nullptr;     // keeps the newest lines for crash reports
};
constinit State s_state;

// Calls a procedure of a layer above, when it is there.
template <typename... Parameters, typename... Args>
void Call(void (*proc)(Parameters...), Args... args)
{
    if (proc)
        proc(args...);
}

template <typename Result, typename... Parameters, typename... Args>
Result CallOr(Result without, Result (*proc)(Parameters...), Args... args)
{
    return proc ? proc(args...) : without;
}

// ------------------------------------------------------------------------------------------------ before the events

void MainSetCrashTexts()
{
    for (uint32_t i = 0; i < CRASH_TEXTS && g_mainServices.embeddedText; ++i)
        EdSetText(static_cast<EdText>(i), MainGetEmbeddedText(FIRST_CRASH_TEXT + i));
}

// By this, reports tell the game from the programs that only build or test it.
void MainNameProgram()
{
    constexpr uint32_t PROGRAM_ID = 1;
    char name[64];
    OsStrToShown(name, AppGetProductName(), sizeof name);
    ExeSetAppInfo(name, PROGRAM_ID);
}

// The first text names the folder of the user's files, so there is always one.
void MainInitInstaller()
{
    std::array<const char*, IN_STRING_COUNT> texts;
    for (uint32_t i = 0; i < IN_STRING_COUNT; ++i)
        texts[i] = MainGetEmbeddedText(FIRST_INSTALLER_TEXT + i);
    if (!texts[0][0])
        texts[0] = ExeGetAppName();
    InInitialize(texts, GAME_ID);
}

void UseUserFolder()
{
    char16_t folder[PATH_SIZE];
    InGetUserDir(folder, PATH_SIZE);
    if (folder[0])
        ExeSetUserDir(folder);
    EdReportPrepare();
}

void DiagnoseNetwork()
{
    char16_t log[PATH_SIZE];
    ExeGetUserDir(PATH_SIZE, log);
    PathJoin(log, log, u"NetworkDiag.log", PATH_SIZE);
    Call(g_mainServices.diagnoseNetwork, static_cast<const char16_t*>(log));
}

void MainAddAuthServer()
{
    const char16_t* address = ParamGetString(ParamSlot::AUTHSRV);
    if (address && address[0])
        Call(g_mainServices.useAuthServer, address);
}

void CopyText(char16_t* to, size_t size, ParamSlot option)
{
    const char16_t* text = ParamGetString(option);
    if (ED_CHECK(text))
        StrCopyW(to, text, size);
}

void CopyText(char16_t* to, size_t size, ParamSlot option, PrString preference)
{
    CopyText(to, size, option);
    if (!to[0])
        StrCopyW(to, PrGetString(preference), size);
}

void MainBuildStartRecord(MainStartRecord& record)
{
    record = {};
    record.flags =
        (ParamGetSwitch(ParamSlot::START_FLAG_0) ? 1 : 0) | (ParamGetSwitch(ParamSlot::START_FLAG_1) ? 2 : 0);
    record.soundEax = PrGetFlag(PR_FLAG_SOUND_EAX);
    record.soundOptimizeStereo = PrGetFlag(PR_FLAG_SOUND_OPTIMIZE_STEREO);
    CopyText(record.email, std::size(record.email), ParamSlot::EMAIL, PR_STRING_EMAIL);
    record.safeDisplayMode =
        OsInputIsKeyDown(KEY_ALT) && OsInputIsKeyDown(KEY_CTRL) && OsInputIsKeyDown(KEY_SHIFT) ? 1 : 0;
    record.postProcess = PrGetFlag(PR_FLAG_POST_PROCESS);
    record.soundGlobalFocus = PrGetFlag(PR_FLAG_SOUND_GLOBAL_FOCUS);
    record.soundHardware3d = PrGetFlag(PR_FLAG_SOUND_HARDWARE_3D);
    CopyText(record.password, std::size(record.password), ParamSlot::PASSWORD);
    CopyText(record.character, std::size(record.character), ParamSlot::CHARACTER, PR_STRING_SECURITY_CHARACTER);
    record.reflections = static_cast<uint32_t>(PrGetEnum(PR_ENUM_REFLECTIONS));
    record.shadowQuality = static_cast<uint32_t>(PrGetEnum(PR_ENUM_SHADOW_QUALITY));
    record.terrainQuality = static_cast<uint32_t>(PrGetEnum(PR_ENUM_TERRAIN_QUALITY));
    record.textureLod = PrGetNumber(PR_NUMBER_TEXTURE_LOD);
    record.volumeMusic = PrGetNumber(PR_NUMBER_VOLUME_MUSIC);
    record.volumeBackground = PrGetNumber(PR_NUMBER_VOLUME_BACKGROUND);
    record.volumeDialog = PrGetNumber(PR_NUMBER_VOLUME_DIALOG);
    record.volumeEffect = PrGetNumber(PR_NUMBER_VOLUME_EFFECT);
    record.volumeUi = PrGetNumber(PR_NUMBER_VOLUME_UI);
    record.soundQuality = PrGetNumber(PR_NUMBER_SOUND_QUALITY);
}

// ------------------------------------------------------------------------------------------------ event handlers

void MainOnQuit(const EvtInfo&, const void*)
{
    ExeFileForgetMessage();
    Call(g_mainServices.stopInterface);
    PrSaveChanges();     // while there are connections to send them by
    Call(g_mainServices.removeAgents);
    Call(g_mainServices.stopConnections);
    Call(g_mainServices.releaseComposites);
    Call(g_mainServices.releaseModels);
    Call(g_mainServices.stopSound);
}

void MainOnActivate(const EvtInfo&, const void*)
{
    Call(g_mainServices.setSoundFocus, true);
}

void MainOnDeactivate(const EvtInfo&, const void*)
{
    Call(g_mainServices.setSoundFocus, false);
}

// Windows may keep from a full screen that it loses the keys, but never that another program comes to the front.
void MainOnAppActivation(const EvtInfo& info, const void* payload)
{
    if (info.size >= sizeof(EvtNumber))
        Call(g_mainServices.setSoundFocus, static_cast<const EvtNumber*>(payload)->value != 0);
}

// The context's time seeds its random numbers, so a replay draws the same ones.
void SeedRandom()
{
    const uint64_t time = TimeGetFileTime();
    const auto low = static_cast<uint32_t>(time);
    const auto high = static_cast<uint32_t>(time >> 32);
    const auto hash = [](uint32_t word) { return HashBytes(std::bit_cast<std::array<uint8_t, 4>>(word)); };
    RandomSeed(hash(static_cast<uint32_t>(time >> 10) ^ ~low), hash(~high ^ low));
}

void KeepTerritory()
{
    const int32_t territory = InGetTerritory();
    if (territory < 0 || territory > LAST_TERRITORY)
        InSetTerritory(static_cast<int32_t>(PrGetNumber(PR_NUMBER_TERRITORY)));
}

// The first switch that is on wins.
void ChooseSoundDevice()
{
    constexpr struct
    {
        ParamSlot option;
        uint32_t variable;          // 0 for none
        MainSoundDevice device;     // AUTOMATIC leaves it as it is
    } CHOICES[] = {
        {ParamSlot::NOSOUND, 0, MainSoundDevice::NONE},
        {ParamSlot::MUTE, 0, MainSoundDevice::MUTE},
        {ParamSlot::DSOUND, 0, MainSoundDevice::DIRECT_SOUND},
        {ParamSlot::SNDASIO, SOUND_VARIABLE_ASIO, MainSoundDevice::FMOD},
        {ParamSlot::SNDWINMM, SOUND_VARIABLE_WINMM, MainSoundDevice::FMOD},
        {ParamSlot::SNDFASTBUF, SOUND_VARIABLE_FAST_BUFFER, MainSoundDevice::AUTOMATIC},
    };
    for (const auto& choice : CHOICES)
    {
        if (!ParamGetSwitch(choice.option))
            continue;
        if (choice.variable)
            Call(g_mainServices.setSoundVariable, choice.variable, 1u);
        if (choice.device != MainSoundDevice::AUTOMATIC)
            Call(g_mainServices.setSoundDevice, choice.device);
        return;
    }
}

// Takes the record out of the start event, which may come from a file: false when it isn't whole.
bool ReadStartRecord(const EvtInfo& info, const void* payload, MainStartRecord& record)
{
    if (info.size < sizeof(EvtStart) + sizeof record)
        return false;
    MemCopy(&record, static_cast<const EvtStart*>(payload) + 1, sizeof record);
    record.email[std::size(record.email) - 1] = 0;
    record.password[std::size(record.password) - 1] = 0;
    record.character[std::size(record.character) - 1] = 0;
    return true;
}

bool StartDownloader()
{
    const MainDownloadOptions options = {.isOtherCopy = !MainIsInstalledCopy(),
                                         .fetchesAll = ParamGetSwitch(ParamSlot::IMAGE),
                                         .mustUpdate =
                                             ParamGetSwitch(ParamSlot::UPDATE) || ParamGetSwitch(ParamSlot::REPAIR),
                                         .fetchesAnew = ParamGetSwitch(ParamSlot::REPAIR),
                                         .useFullNames = ParamGetSwitch(ParamSlot::FQDN)};
    return !g_mainServices.startDownloader || g_mainServices.startDownloader(options);
}

bool StartInterface(const MainStartRecord& record)
{
    if (g_mainServices.startInterface)
        return g_mainServices.startInterface(record);
    MessageBoxW(0, u"This program was built without a user interface.", AppGetProductName(), MB_OK | MB_ICONERROR);
    EvtPostQuit();
    return false;
}

void MainOnStart(const EvtInfo& info, const void* payload)
{
    EvtRegisterHandler(EvtType::QUIT, MainOnQuit, 0);
    EvtRegisterHandler(EvtType::FOCUS_GAINED, MainOnActivate, 0);
    EvtRegisterHandler(EvtType::FOCUS_LOST, MainOnDeactivate, 0);
    EvtRegisterHandler(EvtType::APP_ACTIVATION, MainOnAppActivation, 0);
    MainStartRecord record;
    if (!ReadStartRecord(info, payload, record))
    {
        EvtRecReportInvalid();
        EvtPostQuit();
        return;
    }
    SeedRandom();
    Call(g_mainServices.setEncryptedTexts);
    Call(g_mainServices.keepModelCache, true);
    if (EvtIsPlayback())
        Call(g_mainServices.suspendImpostors, true);
    KeepTerritory();
    if (!StartDownloader())
        return EvtRequestQuit();
    ParamForgetString(ParamSlot::PASSWORD);     // only now, since a new program would have been started with it
    Call(g_mainServices.loadComposites, MAIN_COMPOSITES_FILE);
    Call(g_mainServices.startConnections, CallOr(DEFAULT_SERVER_PORT, g_mainServices.getServerPort));
    const bool hasInterface = StartInterface(record);
    MemWipe(&record, sizeof record);     // it holds the password
    if (!hasInterface)
    {
        Call(g_mainServices.closeSplash);
        s_state.exitCode = 1;
        return;
    }
    ChooseSoundDevice();
    Call(g_mainServices.loadSoundCategories, SOUND_CATEGORIES_FILE);
    Call(g_mainServices.loadReverbPresets, REVERB_PRESETS_FILE);
    Call(g_mainServices.startSound);
    Call(g_mainServices.createRootFrame);
    if (ParamGetSwitch(ParamSlot::LODFULL))
    {
        Call(g_mainServices.forceFullDetail, true);
        Call(g_mainServices.suspendImpostors, true);
    }
    Call(g_mainServices.closeSplash);
}

// ------------------------------------------------------------------------------------------------ start and end

bool HasOption(ParamSlot text)
{
    const char16_t* value = ParamGetString(text);
    return value && value[0];
}

void RunEvents()
{
    MainStartRecord record;
    MainBuildStartRecord(record);
    const EvtSecretText password = {offsetof(MainStartRecord, password), std::size(record.password)};
    EvtRun(MainOnStart, sizeof record, &record, ParamGetString(ParamSlot::RECORD), password);
    MemWipe(&record, sizeof record);
}

// Everything that happens on the main thread before the first event. False when the process is to end.
bool MainStartup()
{
    WinCallAtSessionEnd(EvtRequestQuit);     // as when the window is closed
    MainNameProgram();
    SetDirToExeFolder();
    FileRefusePaths();
    OsUrlSetLanguage(OsGetUserLanguage());
    MainSetCrashTexts();
    s_state.log = LogQueueOpen(0);
    ExeWatchdogStart(EXE_WATCHDOG_KEYS, 0);
    ParamParse();
    if (ParamGetSwitch(ParamSlot::EXIT))
        return false;

    MainInitInstaller();
    UseUserFolder();
    if (ParamGetSwitch(ParamSlot::DIAG))
    {
        DiagnoseNetwork();
        return false;
    }
    if (!MainCheckInstall(0))
        return false;
    MainAddAuthServer();
    EvtSetMaxFps(ParamGetInt(ParamSlot::FPS));
    s_state.hasDownloader = true;
    Call(g_mainServices.enableDownloader, !ParamGetSwitch(ParamSlot::NODOWNLOAD));
    if (!CallOr(true, g_mainServices.checkContent))
    {
        s_state.exitCode = 1;
        return false;
    }

    PrInitialize();     // a playback reads them too
    if (HasOption(ParamSlot::PLAYBACK))
    {
        if (!EvtRunPlayback(MainOnStart, ParamGetString(ParamSlot::PLAYBACK)))
            s_state.exitCode = 1;     // otherwise it is the game thread's to set
    }
    else if (!HasOption(ParamSlot::NOSTART))
        RunEvents();
    return true;
}

// Goes back to the media centre that started the program.
void ReturnToMediaCenter()
{
    if (!ParamGetSwitch(ParamSlot::MCE) || !GetSystemMetrics(SM_MEDIACENTER))
        return;
    char16_t program[PATH_SIZE] = u"";
    ExpandEnvironmentStringsW(u"%SystemRoot%\\ehome\\ehshell.exe", program, PATH_SIZE);
    if (PathIsFile(program))
        ShellExecuteW(0, u"open", program, nullptr, nullptr, SW_SHOWNORMAL);
}

void MainExit()
{
    if (std::exchange(s_state.hasDownloader, false))
        Call(g_mainServices.stopDownloader);
    if (s_state.log)
        LogQueueClose(std::exchange(s_state.log, nullptr));
    ReturnToMediaCenter();
}
}

const char* MainGetEmbeddedText(uint32_t number)
{
    return CallOr<const char*>("", g_mainServices.embeddedText, number);
}

int ExeMain()
{
    constexpr uint32_t TIMER_PERIOD_MS = 1;
    if (EdShowHandedReport())
        return 0;
    WinWarmHeap();
    ExeTimePeriodBegin(TIMER_PERIOD_MS);
    if (!MainStartup())
        EvtRequestQuit();
    ExeRun();
    if (EvtRecTakeInvalid())
        s_state.exitCode = 1;
    MainExit();
    ExeTimePeriodEnd();
    const bool hasEnded = ExeShutdown();
    if (!ExeFileEndMessage())
        s_state.exitCode = 1;
    if (!hasEnded)
        TerminateProcess(GetCurrentProcess(), static_cast<UINT>(s_state.exitCode));
    EvtShutdown();
    PropDestroyDefault();
    SpaceShutdown();
    return s_state.exitCode;
}
