#include "Support/Allocations.h"
#include "Support/Figure.h"

#include "../../tests/Support/TestRoot.h"
#include "../../tools/sounds/Assemble.h"
#include "../../tools/sounds/Encode.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Main/MainCli.h"
#include "Sound/Mp3Api.h"
#include "Sound/SndInt.h"
#include "Win/SoundCapture.h"

#include <chrono>
#include <cmath>
#include <lua5.4/lua.hpp>
#include <mpg123.h>
#include <thread>

namespace
{
constexpr uint32_t RATE = 44100;

std::vector<uint8_t> MakeFile(double seconds, int channels)
{
    std::vector<float> samples;
    uint32_t noise = 1;
    for (int i = 0; i < seconds * RATE; ++i)
        for (int channel = 0; channel < channels; ++channel)
        {
            noise = noise * 1664525 + 1013904223;
            const double time = static_cast<double>(i) / RATE;
            samples.push_back(static_cast<float>(
                0.2 * std::sin(time * (2764 + 700 * channel)) + 0.1 * std::sin(time * time * 900) +
                (std::fmod(time, 0.5) < 0.1 ? 0.1 : 0.02) * static_cast<int32_t>(noise) / 2147483648.0));
        }
    return EncodeSound(samples, {.rate = RATE, .channels = channels, .keepsLength = false});
}

size_t Decode(std::span<const uint8_t> file)
{
    static Mp3Stream s_stream;
    Mp3Open(s_stream, file, nullptr);
    uint8_t frame[4608];
    size_t bytes = 0;
    for (;;)
    {
        std::span<uint8_t> room(frame);
        if (Mp3Decode(s_stream, room) != Mp3Result::FRAME)
            return bytes;
        bytes += sizeof frame - room.size();
    }
}

// A null decoder is its own choice.
size_t DecodeByRival(std::span<const uint8_t> file, const char* decoder)
{
    mpg123_handle* handle = mpg123_new(decoder, nullptr);
    mpg123_param(handle, MPG123_REMOVE_FLAGS, MPG123_GAPLESS, 0);
    mpg123_param(handle, MPG123_ADD_FLAGS, MPG123_QUIET, 0);
    mpg123_open_feed(handle);
    mpg123_feed(handle, file.data(), file.size());
    size_t bytes = 0;
    for (int result = MPG123_OK; result == MPG123_OK || result == MPG123_NEW_FORMAT;)
    {
        off_t frame = 0;
        unsigned char* data = nullptr;
        size_t size = 0;
        result = mpg123_decode_frame(handle, &frame, &data, &size);
        bytes += size;
    }
    mpg123_delete(handle);
    return bytes;
}

// The whole system without its thread, with a clock that frames move on.
class Sounds
{
public:
    Sounds()
    {
        SoundCaptureStart(RATE);
        SndResetOptions();
        SndSetWindow(reinterpret_cast<HWND>(uintptr_t{1}));
        SndThreadUseNone(true);
        root.Write("categories.ini", "[default]\nMinSounds = 1000\nMaxSounds = 1000\nSoundType = 1\n");
        SndLoadCategoryFile(u"C:\\categories.ini");
        SndInit(1);
        Require(!SndIsOff(), "there is no sound");
    }
    ~Sounds()
    {
        SndShutdown();
        SndThreadUseNone(false);
        SoundCaptureEnd();
    }

    void Write(const char* name, const std::vector<uint8_t>& file)
    {
        root.Write(name, std::string(file.begin(), file.end()));
    }

    void Frame()
    {
        ExeTimeSetMs(ExeTimeGetMs() + 16);
        SndUpdate();
    }

    void Wait(uint32_t sounds)
    {
        for (int i = 0; i < 5000 && SndGetStat(SndStat::CACHE_BYTES) < sounds; ++i)
        {
            SndThreadPass();
            SndUpdate();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }

    TestRoot root;
};
}

BENCH(Decoder)
{
    Mp3Init();
    mpg123_init();
    const std::vector<uint8_t> file = MakeFile(30, 2);
    Require(Decode(file) == DecodeByRival(file, nullptr), "the decoders disagree");
    const auto ours = [&] { Keep(Decode(file)); };
    CompareSpeed("decoding 30 s of music, against libmpg123's best decoder", 1, ours,
                 [&] { Keep(DecodeByRival(file, nullptr)); });
    CompareSpeed("decoding 30 s of music, against libmpg123's plain one", 1, ours,
                 [&] { Keep(DecodeByRival(file, "generic")); });
}

BENCH(Update)
{
    constexpr int PLACED = 60, OTHERS = 195;
    constexpr double FRAME_SECONDS = 1.0 / 60;
    Sounds sounds;
    sounds.Write("tone", MakeFile(0.5, 1));
    std::vector<Owned<HSound>> playing;
    for (int i = 0; i < OTHERS; ++i)
        playing.emplace_back(SndPlay(u"C:\\tone", SND_LOOP));
    for (int i = 0; i < PLACED; ++i)
        playing.emplace_back(SndPlay3d(u"C:\\tone", SND_LOOP | SND_MOVABLE, {static_cast<float>(10 * i), 0, 0}));
    sounds.Wait(2 * 40'000);
    sounds.Frame();
    Require(SndGetStat(SndStat::SOUNDS) == PLACED + OTHERS, "not all sounds play");

    float angle = 0;
    const double seconds = SecondsPerCall(
        [&]
        {
            angle += 0.02f;
            SndSetListener({100 * std::sin(angle), 100 * std::cos(angle), 0}, {0, 1, 0});
            sounds.Frame();
        });
    PrintFigure("SndUpdate with 255 sounds, 60 with a place, against a frame", seconds * 1e6, FRAME_SECONDS * 1e6, "us",
                seconds / FRAME_SECONDS, 0.01, Better::LOWER);
}

BENCH(Scripts)
{
    constexpr int RUNS = 1000;
    const std::vector<uint8_t> bytes = ScriptAssembler::Assemble(
        "again: get i ; add 1 ; set i ; less 14 ; jump-if again", [](const std::string&) { return std::u16string(); });
    const Owned<HRiff> file(RiffOpen(RIFF_IN_PLACE, bytes));
    const Owned<HSndScriptCode> code(SndScriptCodeCreate(FileId{1}, file.get()));
    const Owned<HSndScriptContext> script(SndScriptContextCreate(code.get(), {}));

    // Four instructions in each round.
    lua_State* lua = luaL_newstate();
    Require(luaL_loadstring(lua, "local i = 0 while i < 25 do i = i + 1 end return i") == LUA_OK, "Lua");
    CompareSpeed(
        "1,000 runs of a script with 100 instructions, against Lua", 1,
        [&]
        {
            for (int i = 0; i < RUNS; ++i)
            {
                SndScriptReset(script.get());
                Keep(SndScriptRun(script.get()));
            }
        },
        [&]
        {
            for (int i = 0; i < RUNS; ++i)
            {
                lua_pushvalue(lua, -1);
                Require(lua_pcall(lua, 0, 1, 0) == LUA_OK, "Lua");
                Keep(lua_tointeger(lua, -1));
                lua_pop(lua, 1);
            }
        });
    lua_close(lua);
}

BENCH(Steady)
{
    Sounds sounds;
    sounds.Write("tone", MakeFile(0.5, 1));
    sounds.Write("music", MakeFile(30, 2));
    const Owned<HSound> music(SndPlay(u"C:\\music", SND_LOOP));
    std::vector<Owned<HSound>> playing;
    for (int i = 0; i < 20; ++i)
        playing.emplace_back(SndPlay3d(u"C:\\tone", SND_LOOP | SND_MOVABLE, {static_cast<float>(10 * i), 0, 0}));
    sounds.Wait(1'000'000);
    Require(SndGetStat(SndStat::STREAMS) == 1, "there is no music");
    const auto frame = [&]
    {
        sounds.Frame();
        SndThreadPass();
    };
    for (int i = 0; i < 100; ++i)
    {
        frame();
        SoundCaptureRead(RATE / 60);
    }
    PrintNone("allocations in a steady frame with music", CountAllocations(frame, 100), 0, "allocations");
}
