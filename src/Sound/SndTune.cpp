// The host of the music plug-in: a library of another firm that composes music and hands it over as samples. Without it
// the pieces are played from their files.
#include "Base/rtl/Path.h"
#include "Platform/Os/OsReg.h"
#include "Platform/Os/OsStr.h"
#include "Sound/SndInt.h"
#include "Win/Library.h"

#include <atomic>

namespace
{
constexpr uint32_t NO_STREAM = 0;

struct Functions
{
    int (*initialize)();
    void (*destroy)();
    void (*setLogging)();
    int (*start)(const uint32_t* block);
    void (*stop)();
    int (*getFormat)(WAVEFORMATEX* format);
    uint32_t (*getData)(void* room, uint32_t bytes);
    int32_t (*getVolume)();
};

struct State
{
    SndMusicPluginState state = SndMusicPluginState::NONE;
    HMODULE library = nullptr;
    Functions functions = {};
    uint32_t lastStream = 0;
};
constinit State s_state;

// The decode thread asks for the data of the stream that plays.
constinit std::atomic<uint32_t> s_stream = NO_STREAM;

template <typename Proc>
bool Find(Proc& proc, const char* name)
{
    proc = reinterpret_cast<Proc>(GetProcAddress(s_state.library, name));
    return proc;
}

bool LoadFrom(const char16_t* folder)
{
    char16_t path[PATH_SIZE];
    char narrow[PATH_SIZE];
    PathJoin(path, folder, u"ds_Kyrovan.dll", PATH_SIZE);
    OsStrToAnsi(narrow, path, sizeof narrow);
    s_state.library = LoadLibraryA(narrow);
    Functions& functions = s_state.functions;
    return s_state.library && Find(functions.initialize, "RozudiziInitialize") &&
           Find(functions.setLogging, "RozudiziSetLogging") && Find(functions.start, "RozudiziStart") &&
           Find(functions.stop, "RozudiziStop") && Find(functions.getFormat, "RozudiziGetFormat") &&
           Find(functions.getData, "RozudiziGetData") && Find(functions.getVolume, "RozudiziGetVolume") &&
           Find(functions.destroy, "RozudiziDestroy") && functions.initialize() != 0;
}

bool IsPlaying(uint32_t stream)
{
    return stream != NO_STREAM && stream == s_stream;
}
}

SndMusicPluginState SndGetMusicPluginState()
{
    return s_state.state;
}

bool SndMusicPluginLoad()
{
    char16_t folder[512] = u"";
    s_state.state = SndMusicPluginState::NONE;
    OsRegReadSoftwareString(u"TuneLink", u"MusicPath", folder, std::size(folder));
    if (!folder[0])
        return false;
    s_state.state = SndMusicPluginState::FOUND;
    if (!LoadFrom(folder))
    {
        SndMusicPluginUnload();
        return false;
    }
    s_state.state = SndMusicPluginState::LOADED;
    return true;
}

void SndMusicPluginUnload()
{
    if (s_state.functions.destroy)
        s_state.functions.destroy();
    s_state.functions = {};
    s_stream = NO_STREAM;
    if (HMODULE library = std::exchange(s_state.library, nullptr))
        FreeLibrary(library);
    if (s_state.state != SndMusicPluginState::FOUND)
        s_state.state = SndMusicPluginState::NONE;
}

uint32_t SndMusicPluginStart(const uint32_t (&block)[6])
{
    if (!s_state.functions.start || !s_state.functions.start(block))
        return NO_STREAM;
    s_state.state = SndMusicPluginState::PLAYING;
    s_stream = ++s_state.lastStream;
    return s_stream;
}

void SndMusicPluginStop(uint32_t stream)
{
    if (!IsPlaying(stream))
        return;
    s_state.functions.stop();
    s_stream = NO_STREAM;
    s_state.state = SndMusicPluginState::LOADED;
}

bool SndMusicPluginGetFormat(uint32_t stream, WAVEFORMATEX& format)
{
    return IsPlaying(stream) && s_state.functions.getFormat(&format);
}

uint32_t SndMusicPluginGetData(uint32_t stream, std::span<uint8_t> room)
{
    uint32_t filled = 0;
    while (IsPlaying(stream) && filled < room.size())
    {
        const auto left = static_cast<uint32_t>(room.size() - filled);
        const uint32_t more = s_state.functions.getData(room.data() + filled, left);
        if (more == 0 || more > left)
            break;
        filled += more;
    }
    return filled;
}

SndAttenuation SndMusicPluginGetVolume(uint32_t stream)
{
    return IsPlaying(stream) ? SndAttenuation{s_state.functions.getVolume()} : SndAttenuation();
}
