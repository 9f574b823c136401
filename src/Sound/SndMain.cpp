#include "Base/rtl/Log.h"
#include "Base/rtl/Random.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsSystemInfo.h"
#include "Sound/SndInt.h"

#include <atomic>

namespace
{
constexpr float COS_14 = 0.97029573f, COS_13 = 0.97437006f, COS_12 = 0.97814763f, COS_11 = 0.98162718f,
                COS_10 = 0.98480775f;
constexpr SndQualityLevel QUALITIES[] = {
    {6, 80, 200, 100, 4, 36 * 36, COS_14, 28}, {8, 60, 150, 50, 6, 30 * 30, COS_13, 36},
    {10, 40, 100, 0, 8, 24 * 24, COS_12, 44},  {12, 30, 50, 0, 10, 18 * 18, COS_11, 60},
    {14, 20, 25, 0, 12, 12 * 12, COS_10, 92},
};
static_assert(std::size(QUALITIES) == SND_BEST_QUALITY + 1);
constexpr int32_t DEFAULT_QUALITY = 2;

constexpr float DEFAULT_VOLUME = 0.75f;
constexpr uint32_t LONGEST_FRAME = 200;              // ms
constexpr uint32_t FEW_HARDWARE_VOICES = 27;         // a card with no more of them plays only a part of the sounds
constexpr uint32_t VOICES_OF_FEW = 28;               // in all, on such a card
constexpr uint32_t LEAST_VOICES_WITH_PLACE = 16;     // for the option to be offered

struct Category
{
    SndAttenuation base = {-193};     // 0.8
    SndFadedVolume fade;
};

struct State
{
    MainSoundDevice setting = MainSoundDevice::AUTOMATIC;
    bool waitsForOutput = false;     // and looked for it then
    TimeMs searched = 0;
    HWND window = 0;
    Category categories[static_cast<size_t>(SndVolume::COUNT)];
    TimeMs lastFadeStep = 0;

    // options
    bool hardware3d = false;
    bool reverb = false;
    bool globalFocus = false;
    bool forceStereo = false;
    bool hasFocus = true;     // the window may have got it before there was sound

    // the clock
    bool hasUpdated = false;
    TimeMs lastRead = 0;     // of the system's clock
    TimeMs now = 0;
    uint32_t delta = 0;

    uint32_t voices = 32;
    float loadFactor = 1;

    // the listener; "changed" since the device was told last
    Vec3 position;
    Vec3 forward = {0, 1, 0};
    bool listenerChanged = false;
    bool is3dDirty = false;
    TimeMs lastCommit = 0;
    float audibleRangeSquared = 0;
    SndSightProc sight = nullptr;
};
constinit State s_state;

// The decode thread reads these.
constinit std::atomic<int32_t> s_quality = DEFAULT_QUALITY;
constinit std::atomic<SndMixMode> s_mixMode = SndMixMode::SOFTWARE;

Category* Find(SndVolume category)
{
    return ED_CHECK(category < SndVolume::COUNT) ? &s_state.categories[static_cast<size_t>(category)] : nullptr;
}

// ---- The device -----------------------------------------------------------------------------------------------------

SndDevice* ChooseDevice()
{
    switch (s_state.setting)
    {
    case MainSoundDevice::FMOD:
        return &g_sndFModDevice;
    case MainSoundDevice::DIRECT_SOUND:
        return &g_sndDsDevice;
    case MainSoundDevice::MUTE:
        return &g_sndMuteDevice;
    case MainSoundDevice::NONE:
        return nullptr;
    default:
        return s_mixMode == SndMixMode::SOFTWARE ? &g_sndFModDevice : &g_sndDsDevice;
    }
}

// Where there is no output, time is kept until there is one: a headset may come later.
bool InitDevice()
{
    s_state.searched = s_state.now;
    s_state.waitsForOutput = !SndGetDevice()->Init();
    if (!s_state.waitsForOutput)
        return true;
    SndGetDevice()->Shutdown();
    if (!SndGetWindow())
        return false;
    LogPrint(LOG_FAILURE, "There is no sound device yet.");
    SndSetDevice(&g_sndMuteDevice);
    return SndGetDevice()->Init();
}

bool HasFoundOutput()
{
    constexpr TimeMs STEP = 5'000;
    if (!s_state.waitsForOutput || s_state.now - s_state.searched < STEP)
        return false;
    s_state.searched = s_state.now;
    SndDevice& device = *ChooseDevice();
    const bool isThere = device.Init();
    device.Shutdown();
    return isThere;
}

// Not at each frame, should it be lost again at once.
bool MustReinit()
{
    constexpr TimeMs PAUSE = 2'000;
    return (SndGetDevice()->MustReinit() && s_state.now - s_state.searched >= PAUSE) || HasFoundOutput();
}

void ComputeMixMode()
{
    if (s_state.hardware3d)
        s_mixMode = SndGetDevice()->GetHw2dChannels() > FEW_HARDWARE_VOICES ? SndMixMode::HARDWARE : SndMixMode::MIXED;
    else
    {
        s_mixMode = SndMixMode::SOFTWARE;
        SndSetReverbEnabled(false);
    }
}

void ComputeVoices()
{
    const uint32_t wanted = SndGetQualityLevel().voices;
    s_state.voices = s_mixMode == SndMixMode::HARDWARE ? std::clamp(SndGetDevice()->GetHw3dChannels(), 1u, wanted)
                     : s_mixMode == SndMixMode::MIXED  ? VOICES_OF_FEW
                                                       : wanted;
}

// What the device must know before anything plays on it.
void PrepareDevice()
{
    ComputeMixMode();
    ComputeVoices();
    SndSet3dParams(1, 0.3f, 100, 1080);
    s_state.position = {};
    s_state.forward = {0, 1, 0};
    s_state.listenerChanged = true;
    SndReverbForgetSent();
}

void TellSystemReport()
{
    SndDevice& device = *SndGetDevice();
    OsSystemInfoSetSound(device.GetDeviceName(), device.GetVendorName(), device.GetHw2dChannels(),
                         device.GetHw3dChannels(), device.GetEaxLevel());
}

// ---- Steps of an update ---------------------------------------------------------------------------------------------

void StepClock()
{
    const TimeMs read = ExeTimeGetMs();
    if (!std::exchange(s_state.hasUpdated, true))
    {
        s_state.lastRead = read;
        s_state.lastFadeStep = s_state.now;
    }
    s_state.delta = std::min(read - s_state.lastRead, LONGEST_FRAME);
    s_state.lastRead = read;
    s_state.now += s_state.delta;
}

void CommitListener()
{
    const SndQualityLevel& quality = SndGetQualityLevel();
    const uint32_t waited = s_state.now - s_state.lastCommit;
    if (s_mixMode != SndMixMode::SOFTWARE)
        s_state.is3dDirty |= waited >= quality.listenerStepHardware;
    else if (waited >= quality.listenerStepSoftware)
        s_state.is3dDirty = true;
    else if (SndGetQuality() < 2)
        s_state.is3dDirty = false;

    // The others want it each time: one mixes anew, the other counts the time by it.
    if (SndIsDevice(g_sndDsDevice) && !(s_state.is3dDirty && s_state.listenerChanged))
        return;
    SndGetDevice()->UpdateListener(s_state.position, s_state.forward);
    SndReverbUpdate();
    SndSoundAssignVoices();
    s_state.is3dDirty = false;
    s_state.listenerChanged = false;
    s_state.lastCommit = s_state.now;
}

void AnnounceCategory(SndVolume category)
{
    SndCacheCategoryChanged(category);
    SndMusicCategoryChanged(category);
}

void StepFades()
{
    if (s_state.now - s_state.lastFadeStep < SndGetQualityLevel().categoryStep)
        return;
    s_state.lastFadeStep = s_state.now;
    for (size_t i = 0; i < std::size(s_state.categories); ++i)
        if (s_state.categories[i].fade.Step(s_state.now))
            AnnounceCategory(static_cast<SndVolume>(i));
}

// It falls fast and rises slowly, so that sounds don't come and go.
void StepLoadFactor()
{
    constexpr float SLACK = 0.1f, MOST_RISE = 0.03f, MOST_FALL = 0.5f;
    const float used = static_cast<float>(SndSoundCount(SndStat::SOUNDS)) / static_cast<float>(s_state.voices);
    const float distance = 1 - std::min(used, 1.0f) - s_state.loadFactor;
    if (distance > SLACK)
        s_state.loadFactor += SndGetDeltaSeconds() * std::min(distance, MOST_RISE);
    else if (distance < -SLACK)
        s_state.loadFactor -= SndGetDeltaSeconds() * std::min(-distance, MOST_FALL);
    s_state.loadFactor = std::clamp(s_state.loadFactor, 0.0f, 1.0f);
}

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.setSoundDevice = SndSetDeviceSetting;
    g_mainServices.setSoundVariable = [](uint32_t name, uint32_t value)
    { SndSetGlobalVariable(name, static_cast<int32_t>(value)); };
    g_mainServices.loadSoundCategories = [](FileId file) { SndLoadCategoryFile(file); };
    g_mainServices.loadReverbPresets = [](FileId file) { SndLoadReverbFile(file); };
    g_mainServices.startSound = [] { SndInit(0); };
    g_mainServices.setSoundFocus = SndSetFocus;
    g_mainServices.stopSound = SndShutdown;
    return true;
}();
}

// ---- Start, frame and end -------------------------------------------------------------------------------------------

void SndSetDeviceSetting(MainSoundDevice setting)
{
    s_state.setting = setting;
}

void SndSetWindow(HWND window)
{
    s_state.window = window;
}

HWND SndGetWindow()
{
    return s_state.window;
}

void SndInit(uint32_t seed)
{
    if (!ED_CHECK(SndIsOff()))
        return;
    s_state.now = ExeTimeGetMs();
    s_state.hasUpdated = false;
    s_state.loadFactor = 1;
    s_state.lastCommit = s_state.now;
    SndSetGlobalVariable(SND_VARIABLE_DEVELOPER, 0);
    SndScriptSeed(seed ? seed : RandomNext());     // drawn whatever device there is, so that recordings agree
    SndCacheSetBudget();
    for (size_t i = 0; i < std::size(s_state.categories); ++i)
        SndFadeCategoryVolume(static_cast<SndVolume>(i), 0, 1);

    SndSetDevice(ChooseDevice());
    if (SndIsOff())
        return;
    SndGetDevice()->SetForceStereo(s_state.forceStereo);
    if (!InitDevice())
    {
        LogPrint(LOG_FAILURE, "Sound failed to init");
        return SndShutdown();
    }
    if (!SndThreadStart())
    {
        LogPrint(LOG_FAILURE, "Sound decode thread failed to init");
        return SndShutdown();
    }
    PrepareDevice();
    TellSystemReport();
    SndMusicSetState(0, 0);
    SndMusicSetContext(0);
}

void SndReinit()
{
    if (SndIsOff())
        return;
    SndSoundRestart();
    SndMusicDestroyAll();
    SndGetDevice()->ClearFailed();
    SndThreadStop();
    SndCacheReset();
    SndGetDevice()->Shutdown();

    SndSetDevice(ChooseDevice());
    if (!InitDevice())
    {
        LogPrint(LOG_FAILURE, "Sound failed to re-initialize");
        return SndShutdown();
    }
    if (!SndThreadStart())
    {
        LogPrint(LOG_FAILURE, "Sound decode thread failed to re-initialize");
        return SndShutdown();
    }
    PrepareDevice();
}

void SndShutdown()
{
    SndScriptFreeTables();
    SndSoundDestroyAll();
    SndMusicDestroyAll();
    SndGetDevice()->ClearFailed();
    SndThreadStop();
    SndCacheDestroy();
    SndGetDevice()->Shutdown();
    SndReverbFreeAll();
    SndCategoryFreeAll();
    SndSetDevice(nullptr);
}

void SndUpdate()
{
    if (SndIsOff())
        return;
    StepClock();
    SndThreadReap();
    SndSoundRetireOneShots();
    SndSoundStartWaitingLoops();
    SndCacheUpdate();
    SndSoundRunScripts();
    CommitListener();
    SndSoundStepTimed();
    SndReverbFrame();
    SndSoundStepReverb();
    SndMusicUpdate();
    StepFades();
    SndSoundFreeEnded();
    SndCacheEvict();
    StepLoadFactor();
    SndCategoryUpdateLimits();
    SndGetDevice()->Update();
    if (SndGetDevice()->HasFailed() && !SndGetDevice()->MustReinit())
    {
        LogPrint(LOG_FAILURE, "A serious sound error occurred, turning off sound.");
        SndShutdown();
    }
    else if (MustReinit())
    {
        LogPrint(LOG_DETAIL, "The sound device has gone or come.");
        SndReinit();
    }
}

void SndStopAll(uint32_t fadeMs)
{
    SndSoundStopAll(fadeMs);
    SndMusicStopAll();
    SndMusicDestroyAll();
}

// ---- Options --------------------------------------------------------------------------------------------------------

void SndSetCategoryVolume(SndVolume category, float volume)
{
    Category* found = Find(category);
    if (!found)
        return;
    const SndAttenuation base = SndVolumeToAttenuation(std::clamp(volume, 0.0f, 1.0f));
    if (std::exchange(found->base, base) != base)
        AnnounceCategory(category);
}

float SndGetCategoryVolume(SndVolume category)
{
    const Category* found = Find(category);
    return found ? std::clamp(SndAttenuationToVolume(found->base), 0.0f, 1.0f) : 0;
}

void SndFadeCategoryVolume(SndVolume category, uint32_t ms, float volume)
{
    Category* found = Find(category);
    if (found && ED_CHECK(volume >= 0 && volume <= 1))
        found->fade.FadeTo(volume, ms, s_state.now);
}

void SndSetQuality(int32_t quality)
{
    s_quality = std::clamp(quality, 0, SND_BEST_QUALITY);
    ComputeVoices();
}

int32_t SndGetQuality()
{
    return s_quality;
}

void SndSetHardware3d(bool on)
{
    const bool hasChanged = std::exchange(s_state.hardware3d, on) != on;
    ComputeMixMode();
    if (hasChanged)
        SndReinit();
}

bool SndGetHardware3d()
{
    return s_state.hardware3d;
}

void SndSetReverbEnabled(bool on)
{
    const bool hasChanged = std::exchange(s_state.reverb, on) != on;
    if (!on)
        SndReverbOff();
    else if (hasChanged)
        SndReverbForgetSent();
}

bool SndGetReverbEnabled()
{
    return s_state.reverb;
}

void SndSetGlobalFocus(bool on)
{
    s_state.globalFocus = on;
    SndSetFocus(s_state.hasFocus);
}

bool SndGetGlobalFocus()
{
    return s_state.globalFocus;
}

void SndSetForceStereo(bool on)
{
    s_state.forceStereo = on;
}

void SndSetFocus(bool hasFocus)
{
    s_state.hasFocus = hasFocus;
    SndSoundVolumesChanged();
    SndMusicCategoryChanged(SndVolume::MUSIC);
}

void SndResetOptions()
{
    SndSetGlobalFocus(false);
    SndSetHardware3d(false);
    SndSetReverbEnabled(false);
    SndSetQuality(DEFAULT_QUALITY);
    SndSetForceStereo(false);
    for (size_t i = 0; i < std::size(s_state.categories); ++i)
        SndSetCategoryVolume(static_cast<SndVolume>(i), DEFAULT_VOLUME);
}

bool SndHasHardware3d()
{
    return SndGetDevice()->GetHw3dChannels() >= LEAST_VOICES_WITH_PLACE;
}

bool SndHasEax()
{
    return SndGetDevice()->GetEaxLevel() != 0;
}

uint32_t SndGetStat(SndStat kind)
{
    switch (kind)
    {
    case SndStat::CACHE_BYTES:
        return SndCacheGetBytes();
    case SndStat::DECODING:
        return SndThreadGetPendingDecodes();
    default:
        return SndSoundCount(kind);
    }
}

// ---- The world ------------------------------------------------------------------------------------------------------

void SndSetListener(const Vec3& position, const Vec3& forward)
{
    const SndQualityLevel& quality = SndGetQualityLevel();
    s_state.listenerChanged = true;
    if (Vec3LengthSquared(position - s_state.position) <= quality.moveThresholdSquared &&
        Vec3Dot(forward, s_state.forward) >= quality.turnThreshold)
        return;
    s_state.position = position;
    s_state.forward = forward;
}

void SndSet3dParams(float rolloff, float least, float most, float distance)
{
    constexpr float MOST_ROLLOFF = 10;
    if (!ED_CHECK(rolloff >= 0 && rolloff <= MOST_ROLLOFF))
        return;
    s_state.is3dDirty = true;
    s_state.audibleRangeSquared = most * distance * most * distance;
    SndGetDevice()->Set3dParams(rolloff, least, most, distance);
}

void SndSetSightProc(SndSightProc blocked)
{
    s_state.sight = blocked;
}

// ---- For the other files --------------------------------------------------------------------------------------------

TimeMs SndGetTime()
{
    return s_state.now;
}

uint32_t SndGetDeltaMs()
{
    return s_state.delta;
}

const SndQualityLevel& SndGetQualityLevel()
{
    return QUALITIES[s_quality];
}

SndMixMode SndGetMixMode()
{
    return s_mixMode;
}

float SndGetLoadFactor()
{
    return s_state.loadFactor;
}

float SndGetAudibleRangeSquared()
{
    return s_state.audibleRangeSquared;
}

const Vec3& SndGetListenerPosition()
{
    return s_state.position;
}

void SndMark3dDirty()
{
    s_state.is3dDirty = true;
}

SndAttenuation SndGetCategoryAttenuation(SndVolume category)
{
    const Category* found = Find(category);
    return found ? found->base + found->fade.current : SND_SILENT;
}

bool SndIsSilencedByFocus()
{
    return !s_state.hasFocus && !s_state.globalFocus;
}

SndSightProc SndGetSightProc()
{
    return s_state.sight;
}
