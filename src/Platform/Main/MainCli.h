// The spine of the process: what happens between the entry point and the first event, and after the last.
//
// Layers above this one are called through g_mainServices.
#pragma once

#include "Base/rtl/Ids.h"
#include "Platform/Evt/EvtApi.h"

// The player's settings for a start, the payload of the first event. A recording keeps it, so its form is fixed.
struct MainStartRecord
{
    uint32_t flags;     // the two start flags of the options
    uint32_t soundEax;
    uint32_t soundOptimizeStereo;
    char16_t email[256];
    uint32_t safeDisplayMode;     // 1 when Alt, Ctrl and Shift were held
    uint32_t postProcess;
    uint32_t soundGlobalFocus;
    uint32_t soundHardware3d;
    char16_t password[256];
    char16_t character[20];
    uint32_t reflections;
    uint32_t shadowQuality;
    uint32_t terrainQuality;
    uint32_t textureLod;
    uint32_t volumeMusic;
    uint32_t volumeBackground;
    uint32_t volumeDialog;
    uint32_t volumeEffect;
    uint32_t volumeUi;
    uint32_t soundQuality;
};
static_assert(sizeof(MainStartRecord) == 1132);

enum class MainInstallAnswer : uint32_t
{
    RUN_INSTALLED = 0,
    RUN_THIS = 1,
    UNINSTALL = 2,
    STOP = 3
};

enum class MainSoundDevice : uint32_t
{
    AUTOMATIC = 0,
    FMOD = 1,
    DIRECT_SOUND = 2,
    MUTE = 3,
    NONE = 4
};

constexpr FileId MAIN_COMPOSITES_FILE{13290};     // what people wear

// Empty when the program has none. See ConstTxtEmb.h.
const char* MainGetEmbeddedText(uint32_t number);

struct MainDownloadOptions
{
    bool isOtherCopy;     // not the installed one
    bool fetchesAll;      // all files that there are, and ends
    bool mustUpdate;      // from the discs, too
    bool fetchesAnew;     // also what looks whole, where there are no discs
    bool useFullNames;
};

// What start-up and shutdown ask of the layers above. Each fills in its own procedures before the program starts; what
// is null isn't part of the program and is left out.
struct MainServices
{
    // texts
    const char* (*embeddedText)(uint32_t number);
    void (*setEncryptedTexts)();

    // content
    void (*diagnoseNetwork)(const char16_t* logFile);
    void (*enableDownloader)(bool on);
    bool (*checkContent)();     // on the main thread, before the first event; false: this process must end
    MainInstallAnswer (*askInstall)(const char16_t* installedPath, bool uninstall, uintptr_t parameter);
    bool (*startDownloader)(const MainDownloadOptions& options);     // false: this process must end
    void (*closeSplash)();
    void (*stopDownloader)();
    uint16_t (*getServerPort)();

    // connections
    void (*useAuthServer)(const char16_t* address);
    void (*startConnections)(uint16_t port);
    void (*stopConnections)();

    // models
    void (*keepModelCache)(bool on);
    void (*suspendImpostors)(bool on);
    void (*forceFullDetail)(bool on);
    void (*loadComposites)(FileId file);
    void (*releaseComposites)();
    void (*releaseModels)();

    // sound
    void (*setSoundDevice)(MainSoundDevice device);
    void (*setSoundVariable)(uint32_t name, uint32_t value);
    void (*loadSoundCategories)(FileId file);
    void (*loadReverbPresets)(FileId file);
    void (*startSound)();
    void (*setSoundFocus)(bool hasFocus);
    void (*stopSound)();

    // agents
    void (*removeAgents)();

    // user interface
    bool (*startInterface)(const MainStartRecord& start);     // false: it has asked the context to quit
    void (*createRootFrame)();
    void (*stopInterface)();
};
extern MainServices g_mainServices;

// The whole run; answers the process's exit code: 1 when the data, a playback or the interface failed, else 0.
int ExeMain();

// Whether the running program is the installed one.
bool MainIsInstalledCopy();
