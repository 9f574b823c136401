// Sounds: one-shot, looping and scripted ones, with a place in the world or without; and the music.
//
// A sound plays on its own; its handle steers it as long as it lasts. Whoever gets a handle closes it, which stops the
// sounds that would never end. While sound is off there are handles too, and nothing plays. Game thread only.
#pragma once

#include "Base/rtl/Handle.h"
#include "Base/rtl/RtlMath.h"
#include "Win/Types.h"

enum class MainSoundDevice : uint32_t;
struct FileRef;

// ---- Start, frame and end -------------------------------------------------------------------------------------------

void SndSetDeviceSetting(MainSoundDevice setting);     // before SndInit
void SndSetWindow(HWND window);                        // the one that devices attach to; without it there is no sound
HWND SndGetWindow();

// What categories of sounds and what reverbs there are. Read before SndInit.
void SndLoadCategoryFile(const FileRef& file);
bool SndLoadReverbFile(const FileRef& file);     // false when it has none

void SndInit(uint32_t seed);     // of what scripts draw; 0 draws it from the game's own random numbers
void SndReinit();                // anew, after a change of the device's options: sounds end, scripts begin again
void SndShutdown();

void SndUpdate();                         // once a frame, and once more when the listener was moved
void SndStopAll(uint32_t fadeMs = 0);     // the music too

bool SndIsOff();

// ---- Options --------------------------------------------------------------------------------------------------------

// The five volumes of the option page. Sounds say theirs by the lowest bits of their flags.
enum class SndVolume : uint32_t
{
    BACKGROUND,
    EFFECTS,
    INTERFACE,
    MUSIC,
    DIALOG,
    COUNT
};

void SndSetCategoryVolume(SndVolume category, float volume);     // 0 to 1
float SndGetCategoryVolume(SndVolume category);                  // without its fade
void SndFadeCategoryVolume(SndVolume category, uint32_t ms, float volume);

constexpr int32_t SND_BEST_QUALITY = 4;
void SndSetQuality(int32_t quality);     // 0 to 4
int32_t SndGetQuality();

// Stored options are set in this order, since choosing the mixer turns the reverb off.
void SndSetHardware3d(bool on);     // restarts the device when it changes
bool SndGetHardware3d();
void SndSetReverbEnabled(bool on);
bool SndGetReverbEnabled();
void SndSetGlobalFocus(bool on);     // plays while another program has the focus
bool SndGetGlobalFocus();

void SndSetForceStereo(bool on);
void SndSetFocus(bool hasFocus);
void SndResetOptions();

// What the device can do, for the option page.
bool SndHasHardware3d();
bool SndHasEax();

// For the display of the client's performance.
enum class SndStat : uint32_t
{
    SOUNDS,      // with what was decoded once for all
    STREAMS,     // with data of their own
    SCRIPTS,
    CACHE_BYTES,
    DECODING     // files that wait for it
};
uint32_t SndGetStat(SndStat kind);

// ---- The world ------------------------------------------------------------------------------------------------------

void SndSetListener(const Vec3& position, const Vec3& forward);

// How sounds fade with their distance: up to least * distance they are at full volume, beyond most * distance silent.
void SndSet3dParams(float rolloff, float least, float most, float distance);

// Tells whether something stands between two points, and at which part of the way. Set while a map is loaded.
using SndSightProc = bool (*)(const Vec3& from, const Vec3& to, float* fraction);
void SndSetSightProc(SndSightProc blocked);

// ---- Sounds ---------------------------------------------------------------------------------------------------------

using HSound = HandleTo<class CSoundHandle>*;
constexpr uint32_t SOUND_KEY = HandleKey("asnd");

enum SndFlags : uint32_t
{
    // Whose volume counts; without any, what the sound's category says.
    SND_CATEGORY_EFFECT = 0x1,
    SND_CATEGORY_INTERFACE = 0x2,
    SND_CATEGORY_MUSIC = 0x3,
    SND_CATEGORY_DIALOG = 0x4,
    SND_CATEGORY_MASK = 0xF,

    SND_LOOP = 0x10,             // until it is stopped
    SND_UNIQUE = 0x20,           // not while the same sound plays
    SND_FORGET = 0x40,           // there is no handle
    SND_MOVABLE = 0x800,         // SndSetPosition may follow
    SND_OF_PLAYER = 0x2000,      // from the player's own character
    SND_KEEP_MUSIC = 0x8000,     // a piece that waits for the one that plays
    SND_LEVEL = 0x10000          // SndGetLevel tells how loud it is
};

// Names are those of files. A range of 0 is the default one. Null with SND_FORGET.
HSound SndPlay(const char16_t* name, uint32_t flags);
HSound SndPlay3d(const char16_t* name, uint32_t flags, const Vec3& position, float range = 0);

bool SndIsActive(HSound sound);
bool SndSetPosition(HSound sound, const Vec3& position);     // false when it has ended
void SndSetVolume(HSound sound, float volume);               // 0 to 1
float SndGetLevel(HSound sound);                             // 0 to 0.4
void SndDetach(HSound sound);                                // lets it play on by itself
void SndClose(HSound sound, uint32_t fadeMs = 0);            // stops it; the handle is closed besides

// ---- Scripts: sounds that are small programs. What they know by name is in SndNames.h -------------------------------

void SndScriptSignal(HSound sound, uint32_t signal, uint32_t value);

void SndSetGlobalVariable(uint32_t variable, int32_t value);
int32_t SndGetGlobalVariable(uint32_t variable);     // 0 for one that was never set

// Functions that scripts may call.
using SndScriptFunction = void (*)(uintptr_t parameter);
void SndScriptRegisterFunction(SndScriptFunction function, uint32_t name, uintptr_t parameter);
void SndScriptUnregisterFunction(uint32_t name);
void SndScriptCallFunction(uint32_t name);

// ---- Music: scripts play it, by the state that the game is in -------------------------------------------------------

void SndMusicSetState(int32_t state, int32_t more);
int32_t SndMusicGetState();
int32_t SndMusicGetSecond();
void SndMusicSetContext(int32_t context);     // for the music plug-in, when a map loads

enum class SndMusicPluginState : uint32_t
{
    NONE,
    FOUND,
    LOADED,
    PLAYING
};
SndMusicPluginState SndGetMusicPluginState();
