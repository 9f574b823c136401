// DirectSound 8: what the client's device calls of it, mixed by OpenAL.
//
// Any thread may call. Interfaces are handed out with one reference; a call that fails leaves its out-parameter null.
// Positions are left-handed. Volumes are hundredths of a decibel, 0 for full and -10000 for silence.
#pragma once

#include "Win/Com.h"
#include "Win/Eax.h"
#include "Win/Hardware.h"
#include "Win/Unknown.h"
#include "Win/Wave.h"

// Results

constexpr HRESULT DS_OK = 0;
constexpr HRESULT DSERR_NODRIVER = static_cast<HRESULT>(0x88780078);       // no output device, or it is gone
constexpr HRESULT DSERR_BUFFERLOST = static_cast<HRESULT>(0x88780096);     // Restore it
constexpr HRESULT DSERR_INVALIDPARAM = static_cast<HRESULT>(0x88780101);
constexpr HRESULT DSERR_CONTROLUNAVAIL = static_cast<HRESULT>(0x88780102);     // the buffer was created without it
constexpr HRESULT DSERR_NOINTERFACE = static_cast<HRESULT>(0x88780103);
constexpr HRESULT DSERR_OUTOFRESOURCES = static_cast<HRESULT>(0x88780104);     // no hardware buffer is free

// Buffers

constexpr DWORD DSBCAPS_PRIMARYBUFFER = 0x1;
constexpr DWORD DSBCAPS_LOCHARDWARE = 0x2;
constexpr DWORD DSBCAPS_LOCSOFTWARE = 0x4;
constexpr DWORD DSBCAPS_CTRL3D = 0x8;
constexpr DWORD DSBCAPS_CTRLFREQUENCY = 0x10;
constexpr DWORD DSBCAPS_CTRLPAN = 0x20;
constexpr DWORD DSBCAPS_CTRLVOLUME = 0x40;
constexpr DWORD DSBCAPS_GLOBALFOCUS = 0x80;
constexpr DWORD DSBCAPS_GETCURRENTPOSITION2 = 0x100;
constexpr DWORD DSBCAPS_MUTE3DATMAXDISTANCE = 0x200;     // silent beyond it, else as loud as there

constexpr GUID DS3DALG_NO_VIRTUALIZATION = {0x3D, 0, 1, {}};

// The two forms of DSBUFFERDESC, as their sizes name them: with and without the algorithm.
constexpr DWORD DSBUFFERDESC_SIZE = 40;
constexpr DWORD DSBUFFERDESC1_SIZE = 24;

struct DSBUFFERDESC
{
    DWORD dwSize;
    DWORD dwFlags;
    DWORD dwBufferBytes;
    DWORD dwReserved;
    WAVEFORMATEX* lpwfxFormat;     // null for the primary buffer
    GUID guid3DAlgorithm;
};

struct DSBCAPS
{
    DWORD dwSize;      // of this, set by the caller
    DWORD dwFlags;     // those of the buffer's creation
    DWORD dwBufferBytes;
    DWORD dwUnlockTransferRate;
    DWORD dwPlayCpuOverhead;
};

constexpr DWORD DSBPLAY_LOOPING = 1;
constexpr DWORD DSBSTATUS_PLAYING = 1;

constexpr LONG DSBVOLUME_MAX = 0;
constexpr LONG DSBVOLUME_MIN = -10000;

// What QueryInterface finds at a buffer. The listener belongs to a primary buffer with 3-D control, the 3-D buffer to
// others with it, the property set to those of them that are in hardware.
constexpr GUID IID_IDirectSoundBuffer8 = {0xD5, 0, 1, {}};
constexpr GUID IID_IDirectSound3DBuffer = {0xD5, 0, 2, {}};
constexpr GUID IID_IDirectSound3DListener = {0xD5, 0, 3, {}};
constexpr GUID IID_IKsPropertySet = {0xD5, 0, 4, {}};

struct IDirectSoundBuffer : IUnknown
{
    virtual HRESULT GetCaps(DSBCAPS* caps) = 0;
    virtual HRESULT GetFormat(WAVEFORMATEX* format, DWORD size, DWORD* written) = 0;
    virtual HRESULT SetFormat(const WAVEFORMATEX* format) = 0;     // of the primary buffer

    // Memory of a range, in two parts where it goes on at the buffer's start. What was written is heard from Unlock on,
    // also while the buffer plays.
    virtual HRESULT Lock(DWORD offset, DWORD bytes, void** first, DWORD* firstBytes, void** second, DWORD* secondBytes,
                         DWORD flags) = 0;
    virtual HRESULT Unlock(void* first, DWORD firstBytes, void* second, DWORD secondBytes) = 0;
    virtual HRESULT Restore() = 0;

    // From where it stands. On a buffer that plays, only the looping changes.
    virtual HRESULT Play(DWORD reserved, DWORD priority, DWORD flags) = 0;
    virtual HRESULT GetStatus(DWORD* status) = 0;
    virtual HRESULT GetCurrentPosition(DWORD* play, DWORD* write) = 0;     // either may be null

    virtual HRESULT SetVolume(LONG volume) = 0;
    virtual HRESULT SetPan(LONG pan) = 0;                  // by how much one side is softer: below 0 the right one
    virtual HRESULT SetFrequency(DWORD frequency) = 0;     // 100 to 200,000 samples a second
};

struct IDirectSoundBuffer8 : IDirectSoundBuffer
{
};

// Places in the world

constexpr DWORD DS3D_IMMEDIATE = 0;
constexpr DWORD DS3D_DEFERRED = 1;     // with the listener's next CommitDeferredSettings

struct IDirectSound3DBuffer : IUnknown
{
    virtual HRESULT SetMinDistance(float distance, DWORD apply) = 0;
    virtual HRESULT SetMaxDistance(float distance, DWORD apply) = 0;
    virtual HRESULT SetPosition(float x, float y, float z, DWORD apply) = 0;
};

struct IDirectSound3DListener : IUnknown
{
    virtual HRESULT SetPosition(float x, float y, float z, DWORD apply) = 0;
    virtual HRESULT SetOrientation(float frontX, float frontY, float frontZ, float topX, float topY, float topZ,
                                   DWORD apply) = 0;
    virtual HRESULT SetRolloffFactor(float factor, DWORD apply) = 0;
    virtual HRESULT SetDistanceFactor(float metres, DWORD apply) = 0;     // of one unit
    virtual HRESULT CommitDeferredSettings() = 0;
};

// Reverb

constexpr ULONG KSPROPERTY_SUPPORT_GET = 1;
constexpr ULONG KSPROPERTY_SUPPORT_SET = 2;

struct IKsPropertySet : IUnknown
{
    virtual HRESULT QuerySupport(const GUID& set, ULONG property, ULONG* support) = 0;
    virtual HRESULT Set(const GUID& set, ULONG property, void* instance, ULONG instanceBytes, void* data,
                        ULONG dataBytes) = 0;
};

// The device

constexpr DWORD DSSCL_NORMAL = 1;
constexpr DWORD DSSCL_PRIORITY = 2;     // may set the format of the primary buffer

enum : DWORD     // the low byte of the speaker configuration
{
    DSSPEAKER_QUAD = 3,
    DSSPEAKER_STEREO = 4,
    DSSPEAKER_SURROUND = 5,
    DSSPEAKER_5POINT1 = 6,
    DSSPEAKER_7POINT1 = 7
};

struct DSCAPS
{
    DWORD dwSize;     // 96, set by the caller
    DWORD dwFlags;
    DWORD reserved[22];
};
static_assert(sizeof(DSCAPS) == 96);

struct IDirectSound8 : IUnknown
{
    virtual HRESULT CreateSoundBuffer(const DSBUFFERDESC* desc, IDirectSoundBuffer** buffer, void* outer) = 0;

    // One that plays the same memory by itself.
    virtual HRESULT DuplicateSoundBuffer(IDirectSoundBuffer* original, IDirectSoundBuffer** duplicate) = 0;
    virtual HRESULT GetCaps(DSCAPS* caps) = 0;
    virtual HRESULT SetCooperativeLevel(HWND window, DWORD level) = 0;
    virtual HRESULT GetSpeakerConfig(DWORD* config) = 0;
    virtual HRESULT SetSpeakerConfig(DWORD config) = 0;
};

// The functions of "dsound.dll". A null device is the default one.
constexpr GUID DSDEVID_DefaultPlayback = {0xDE, 0, 1, {}};

HRESULT DirectSoundCreate8(const GUID* device, IDirectSound8** directSound, void* outer);
HRESULT GetDeviceID(const GUID* source, GUID* device);

// The first entry, the primary driver, has no id. The callback answers whether to go on.
using LPDSENUMCALLBACKA = BOOL (*)(GUID* device, const char* description, const char* module, void* context);
HRESULT DirectSoundEnumerateA(LPDSENUMCALLBACKA callback, void* context);
