// Both faces of the platform's sound, heard: what they play is rendered into memory and compared with a mix made here.
#include "Win/DirectSound.h"
#include "Win/Fmod.h"
#include "Win/SoundCapture.h"
#include "Win/Unknown.h"

#include "Support/ChildProcess.h"
#include "Support/Hearing.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <limits>
#include <numbers>
#include <sstream>
#include <string>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <system_error>
#include <thread>
#include <unistd.h>

namespace
{
class DirectSoundTest : public testing::Test
{
protected:
    void SetUp() override
    {
        SoundCaptureStart(RATE);
        IDirectSound8* created = nullptr;
        ASSERT_EQ(DirectSoundCreate8(nullptr, &created, nullptr), DS_OK);
        device.reset(created);
        const DSBUFFERDESC primary = {DSBUFFERDESC_SIZE, DSBCAPS_PRIMARYBUFFER | DSBCAPS_CTRL3D, 0, 0, nullptr, {}};
        IDirectSoundBuffer* buffer = nullptr;
        ASSERT_EQ(device->CreateSoundBuffer(&primary, &buffer, nullptr), DS_OK);
        void* found = nullptr;
        ASSERT_EQ(buffer->QueryInterface(IID_IDirectSound3DListener, &found), DS_OK);
        listener.reset(static_cast<IDirectSound3DListener*>(found));
        buffer->Release();
    }
    ~DirectSoundTest() override
    {
        listener.reset();
        device.reset();
        SoundFailNothing();
        SoundCaptureEnd();
    }

    Com<IDirectSoundBuffer> Create(DWORD flags, uint16_t channels, const std::vector<int16_t>& samples,
                                   uint32_t rate = RATE)
    {
        WAVEFORMATEX format = Pcm(channels, rate);
        const DSBUFFERDESC desc = {
            DSBUFFERDESC_SIZE, flags | DSBCAPS_CTRLVOLUME, static_cast<DWORD>(samples.size() * 2), 0, &format, {}};
        IDirectSoundBuffer* buffer = nullptr;
        if (FAILED(device->CreateSoundBuffer(&desc, &buffer, nullptr)))
            return nullptr;
        Write(*buffer, 0, samples);
        return Com<IDirectSoundBuffer>(buffer);
    }

    static void Write(IDirectSoundBuffer& buffer, DWORD offset, const std::vector<int16_t>& samples)
    {
        void *first, *second;
        DWORD firstBytes, secondBytes;
        ASSERT_EQ(
            buffer.Lock(offset, static_cast<DWORD>(samples.size() * 2), &first, &firstBytes, &second, &secondBytes, 0),
            DS_OK);
        ASSERT_EQ(firstBytes + secondBytes, samples.size() * 2);
        std::memcpy(first, samples.data(), firstBytes);
        if (secondBytes)
            std::memcpy(second, reinterpret_cast<const char*>(samples.data()) + firstBytes, secondBytes);
        ASSERT_EQ(buffer.Unlock(first, firstBytes, second, secondBytes), DS_OK);
    }

    Com<IDirectSound3DBuffer> PlaceOf(IDirectSoundBuffer& buffer)
    {
        void* found = nullptr;
        EXPECT_EQ(buffer.QueryInterface(IID_IDirectSound3DBuffer, &found), DS_OK);
        return Com<IDirectSound3DBuffer>(static_cast<IDirectSound3DBuffer*>(found));
    }

    static bool IsPlaying(IDirectSoundBuffer& buffer)
    {
        DWORD status = 0;
        EXPECT_EQ(buffer.GetStatus(&status), DS_OK);
        return status & DSBSTATUS_PLAYING;
    }

    static DWORD Position(IDirectSoundBuffer& buffer)
    {
        DWORD play = ~0u;
        EXPECT_EQ(buffer.GetCurrentPosition(&play, nullptr), DS_OK);
        return play;
    }

    Com<IDirectSound8> device;
    Com<IDirectSound3DListener> listener;
};
}

TEST_F(DirectSoundTest, MixesSoundsThatBeginAtDifferentTimes)
{
    const std::vector<int16_t> mono = Tone(3000, 0.03), stereo = Tone(4000, 0.011), panned = Tone(2000, 0.05);
    const auto first = Create(0, 1, mono);
    const auto second = Create(0, 2, stereo);
    const auto third = Create(DSBCAPS_CTRLPAN, 1, panned);
    ASSERT_TRUE(first && second && third);
    first->SetVolume(-602);     // half
    third->SetPan(1204);        // a quarter on the left
    Mix mix(4000);
    mix.Add(0, mono, 1, 0.5f, 0.5f);
    mix.Add(500, stereo, 2, 1, 1);
    mix.Add(500, panned, 1, 0.25f, 1);

    first->Play(0, 0, 0);
    std::vector<float> heard = SoundCaptureRead(500);
    second->Play(0, 0, 0);
    third->Play(0, 0, 0);
    const std::vector<float> rest = SoundCaptureRead(3500);
    heard.insert(heard.end(), rest.begin(), rest.end());
    EXPECT_LT(mix.Distance(heard), AS_GOOD_AS_EQUAL);
}

// This is how streams are played: the writer goes around ahead of the cursor, and the last round isn't repeated.
TEST_F(DirectSoundTest, PlaysWhatIsWrittenMeanwhile)
{
    for (const uint16_t channels : {uint16_t(1), uint16_t(2)})
    {
        const DWORD frame = channels * 2u;
        const std::vector<int16_t> old = Tone(1000u * channels, 0.02), fresh = Tone(600u * channels, 0.05, 12000);
        const auto ring = Create(DSBCAPS_GETCURRENTPOSITION2, channels, old);
        ring->Play(0, 0, DSBPLAY_LOOPING);
        std::vector<float> heard = SoundCaptureRead(700);
        EXPECT_EQ(Position(*ring), 700 * frame);
        Write(*ring, 800 * frame, fresh);     // the end, and then the first 400 frames
        std::vector<float> more = SoundCaptureRead(600);
        heard.insert(heard.end(), more.begin(), more.end());
        EXPECT_EQ(Position(*ring), 300 * frame);
        ring->Play(0, 0, 0);     // to the end
        more = SoundCaptureRead(1700);
        heard.insert(heard.end(), more.begin(), more.end());
        EXPECT_FALSE(IsPlaying(*ring));
        EXPECT_EQ(Position(*ring), 0u);

        std::vector<int16_t> expected(old.begin(), old.begin() + 800 * channels);
        expected.insert(expected.end(), fresh.begin(), fresh.end());
        expected.insert(expected.end(), old.begin() + 400 * channels, old.begin() + 800 * channels);
        expected.insert(expected.end(), fresh.begin(), fresh.begin() + 200 * channels);
        Mix mix(3000);
        mix.Add(0, expected, channels, 1, 1);
        EXPECT_LT(mix.Distance(heard), AS_GOOD_AS_EQUAL) << channels << " channels";
    }
}

TEST_F(DirectSoundTest, ChangesTheSpeed)
{
    const std::vector<int16_t> slow = Tone(2000, 0.02);
    const auto half = Create(DSBCAPS_CTRLFREQUENCY, 1, slow, RATE / 2);
    half->Play(0, 0, 0);
    const std::vector<float> heard = SoundCaptureRead(3000);
    for (size_t i = 100; i < 2900; ++i)
        ASSERT_NEAR(heard[2 * i], 8000 * std::sin(static_cast<double>(i) * 0.01) / 32768, 0.0005) << i;

    const auto fast = Create(DSBCAPS_CTRLFREQUENCY, 1, slow);
    fast->SetFrequency(2 * RATE);
    fast->Play(0, 0, 0);
    SoundCaptureRead(1010);
    EXPECT_FALSE(IsPlaying(*fast));
}

TEST_F(DirectSoundTest, DuplicatesPlayByThemselves)
{
    const std::vector<int16_t> tone = Tone(1000, 0.03);
    auto original = Create(0, 1, tone);
    IDirectSoundBuffer* copy = nullptr;
    ASSERT_EQ(device->DuplicateSoundBuffer(original.get(), &copy), DS_OK);
    const Com<IDirectSoundBuffer> duplicate(copy);
    duplicate->Play(0, 0, 0);
    EXPECT_FALSE(IsPlaying(*original));
    original.reset();
    Mix mix(1000);
    mix.Add(0, tone, 1, 1, 1);
    EXPECT_LT(mix.Distance(SoundCaptureRead(1000)), AS_GOOD_AS_EQUAL);
}

// The world is left-handed: with the head's top toward -z and the face toward +y, +x is on the right.
TEST_F(DirectSoundTest, SoundsComeFromTheirPlace)
{
    listener->SetOrientation(0, 1, 0, 0, 0, -1, DS3D_DEFERRED);
    listener->CommitDeferredSettings();
    const struct
    {
        float x, y, z;
        float left, right;     // how loud at least; below 0: at most
    } CASES[] = {
        {10, 0, 0, -0.01f, 0.2f},
        {-10, 0, 0, 0.2f, -0.01f},
        {0, 10, 0, 0.1f, 0.1f},
        {7, 7, 0, -0.05f, 0.2f},
        {100, 0, 0, -0.01f, 0.02f},
        {100, 0, 0, -0.01f, -0.03f},
        {1001, 0, 0, -0.00001f, -0.00001f},     // beyond the greatest distance
    };
    for (const auto& c : CASES)
    {
        const auto sound = Create(DSBCAPS_CTRL3D | DSBCAPS_MUTE3DATMAXDISTANCE, 1, Tone(4410, 0.05));
        const auto place = PlaceOf(*sound);
        place->SetMinDistance(10, DS3D_DEFERRED);
        place->SetMaxDistance(1000, DS3D_DEFERRED);
        place->SetPosition(c.x, c.y, c.z, DS3D_DEFERRED);
        listener->CommitDeferredSettings();
        sound->Play(0, 0, 0);
        const Sides sides = Loudness(SoundCaptureRead(4410));
        const auto check = [&](float loudness, float bound) {
            EXPECT_TRUE(bound < 0 ? loudness <= -bound : loudness >= bound)
                << loudness << " from " << c.x << " " << c.y;
        };
        check(sides.left, c.left);
        check(sides.right, c.right);
    }
}

// A sound twice as far away as its least distance is half as loud.
TEST_F(DirectSoundTest, DeferredPlacesCountFromTheCommitOn)
{
    listener->SetOrientation(0, 1, 0, 0, 0, -1, DS3D_IMMEDIATE);
    const auto sound = Create(DSBCAPS_CTRL3D, 1, Tone(44100, 0.05));
    const auto place = PlaceOf(*sound);
    place->SetPosition(1, 0, 0, DS3D_IMMEDIATE);
    sound->Play(0, 0, 0);
    const float near = Loudness(SoundCaptureRead(4410)).right;
    place->SetPosition(2, 0, 0, DS3D_DEFERRED);
    EXPECT_NEAR(Loudness(SoundCaptureRead(4410)).right, near, 0.001f);
    listener->CommitDeferredSettings();
    SoundCaptureRead(4410);
    EXPECT_NEAR(Loudness(SoundCaptureRead(4410)).right, near / 2, 0.001f);
    listener->SetPosition(1, 0, 0, DS3D_DEFERRED);
    listener->CommitDeferredSettings();
    SoundCaptureRead(4410);
    EXPECT_NEAR(Loudness(SoundCaptureRead(4410)).right, near, 0.001f);
}

TEST_F(DirectSoundTest, RoomsEchoSoundsInHardware)
{
    EaxListener3 hall = {.environmentDiffusion = 1,
                         .room = 0,
                         .decayTime = 2,
                         .decayHFRatio = 1,
                         .decayLFRatio = 1,
                         .reflections = -10000,
                         .reverb = 0,
                         .reverbDelay = 0.01f,
                         .echoTime = 0.25f,
                         .modulationTime = 0.25f,
                         .hfReference = 5000,
                         .lfReference = 250};
    const auto click = [&](bool isHeardInRoom)
    {
        const auto sound = Create(DSBCAPS_CTRL3D | DSBCAPS_LOCHARDWARE, 1, Tone(441, 0.1, 16000));
        void* found = nullptr;
        EXPECT_EQ(sound->QueryInterface(IID_IKsPropertySet, &found), DS_OK);
        const Com<IKsPropertySet> properties(static_cast<IKsPropertySet*>(found));
        EXPECT_EQ(properties->Set(EAX30_LISTENER, EAX_ALL_PARAMETERS, nullptr, 0, &hall, sizeof hall), DS_OK);
        EaxBuffer3 path = {.room = isHeardInRoom ? 0 : -10000};
        EXPECT_EQ(properties->Set(EAX30_BUFFER, EAX_ALL_PARAMETERS, nullptr, 0, &path, sizeof path), DS_OK);
        sound->Play(0, 0, 0);
        SoundCaptureRead(RATE / 5);
        const float early = Loudness(SoundCaptureRead(RATE / 5)).left;
        SoundCaptureRead(RATE * 3 / 5);
        return std::pair(early, Loudness(SoundCaptureRead(RATE / 5)).left);
    };
    const auto [early, late] = click(true);
    EXPECT_GT(early, 0.001f);

    // It falls by 60 dB in the decay time, so by 24 dB in these 0.8 s.
    EXPECT_NEAR(20 * std::log10(early / late), 24, 6);
    SoundCaptureRead(RATE * 4);
    EXPECT_LT(click(false).first, 0.0001f);

    const auto software = Create(DSBCAPS_CTRL3D, 1, Tone(441, 0.1));
    void* found = nullptr;
    EXPECT_EQ(software->QueryInterface(IID_IKsPropertySet, &found), DSERR_NOINTERFACE);
}

TEST_F(DirectSoundTest, RefusesWhatItCantPlay)
{
    EXPECT_FALSE(Create(DSBCAPS_CTRL3D, 2, Tone(100, 0.1))) << "only one channel has a place";
    EXPECT_FALSE(Create(0, 3, Tone(99, 0.1)));
    EXPECT_FALSE(Create(0, 1, Tone(100, 0.1), 1000));
    EXPECT_FALSE(Create(0, 1, {}));

    const auto sound = Create(0, 1, Tone(100, 0.1));
    void *first, *second;
    DWORD firstBytes, secondBytes;
    EXPECT_NE(sound->Lock(200, 2, &first, &firstBytes, &second, &secondBytes, 0), DS_OK);
    EXPECT_NE(sound->Lock(0, 202, &first, &firstBytes, &second, &secondBytes, 0), DS_OK);
    EXPECT_NE(sound->SetPan(1), DS_OK) << "it was created without";
    EXPECT_NE(sound->SetVolume(1), DS_OK);

    std::vector<Com<IDirectSoundBuffer>> hardware;
    while (auto buffer = Create(DSBCAPS_LOCHARDWARE, 1, Tone(8, 0.1)))
        hardware.push_back(std::move(buffer));
    EXPECT_EQ(hardware.size(), 256u);
    hardware.pop_back();
    EXPECT_TRUE(Create(DSBCAPS_LOCHARDWARE, 1, Tone(8, 0.1)));
}

TEST_F(DirectSoundTest, ListsTheOutputsAndTheirDriver)
{
    struct Seen
    {
        GUID standard = {};
        int primary = 0;
        int matches = 0;
        std::string module;
    } seen;
    ASSERT_EQ(GetDeviceID(&DSDEVID_DefaultPlayback, &seen.standard), DS_OK);
    DirectSoundEnumerateA(
        [](GUID* device, const char*, const char* module, void* context) -> BOOL
        {
            Seen& found = *static_cast<Seen*>(context);
            found.primary += !device;
            found.matches += device && *device == found.standard;
            if (device)
                found.module = module;
            return TRUE;
        },
        &seen);
    EXPECT_EQ(seen.primary, 1);
    EXPECT_EQ(seen.matches, 1);
    WinSoundDriver driver;
    ASSERT_TRUE(WinGetSoundDriver(seen.module.c_str(), &driver));
    EXPECT_GT(driver.versionHigh, 0u);
    EXPECT_NE(driver.company[0], 0);
    EXPECT_FALSE(WinGetSoundDriver("other.dll", &driver));
}

namespace
{
class FmodTest : public testing::Test
{
protected:
    void SetUp() override
    {
        SoundCaptureStart(RATE);
        ASSERT_EQ(FMOD_System_Create(&system), FMOD_OK);
        ASSERT_EQ(FMOD_System_Init(system, 128, 0, nullptr), FMOD_OK);
    }
    ~FmodTest() override
    {
        FMOD_System_Release(system);
        SoundFailNothing();
        SoundCaptureEnd();
    }

    FMOD_SOUND* Create(FMOD_MODE mode, int channels, const std::vector<int16_t>& samples) const
    {
        const FMOD_CREATESOUNDEXINFO info = {.cbsize = 108,
                                             .length = static_cast<unsigned>(samples.size() * 2),
                                             .numchannels = channels,
                                             .defaultfrequency = RATE,
                                             .format = FMOD_SOUND_FORMAT_PCM16};
        FMOD_SOUND* sound = nullptr;
        EXPECT_EQ(FMOD_System_CreateSound(system, reinterpret_cast<const char*>(samples.data()),
                                          FMOD_OPENMEMORY | FMOD_OPENRAW | FMOD_SOFTWARE | mode, &info, &sound),
                  FMOD_OK);
        return sound;
    }

    FMOD_CHANNEL* Play(FMOD_SOUND* sound) const
    {
        FMOD_CHANNEL* channel = nullptr;
        FMOD_System_PlaySound(system, FMOD_CHANNEL_FREE, sound, TRUE, &channel);
        return channel;
    }

    FMOD_SYSTEM* system = nullptr;
};
}

TEST_F(FmodTest, MixesWhatItsChannelsPlay)
{
    const std::vector<int16_t> tone = Tone(2000, 0.03), other = Tone(3000, 0.013);
    FMOD_SOUND* mono = Create(FMOD_2D | FMOD_LOOP_OFF, 1, tone);
    FMOD_SOUND* stereo = Create(FMOD_2D | FMOD_LOOP_NORMAL, 2, other);
    FMOD_CHANNEL* first = Play(mono);
    FMOD_Channel_SetVolume(first, 0.5f);
    FMOD_Channel_SetPan(first, -0.25f);
    FMOD_CHANNEL* second = Play(stereo);
    EXPECT_EQ(Loudness(SoundCaptureRead(100)).left, 0) << "they are paused";
    uint8_t playing = 0;
    EXPECT_EQ(FMOD_Channel_IsPlaying(first, &playing), FMOD_OK);
    EXPECT_TRUE(playing);
    FMOD_Channel_SetPaused(first, FALSE);
    FMOD_Channel_SetPaused(second, FALSE);
    Mix mix(3000);
    mix.Add(0, tone, 1, 0.5f, 0.375f);
    mix.Add(0, other, 2, 1, 1);
    mix.Add(1500, other, 2, 1, 1);
    EXPECT_LT(mix.Distance(SoundCaptureRead(3000)), AS_GOOD_AS_EQUAL);

    FMOD_Channel_IsPlaying(first, &playing);
    EXPECT_FALSE(playing);
    unsigned position = 1;
    SoundCaptureRead(400);
    EXPECT_EQ(FMOD_Channel_GetPosition(second, &position, FMOD_TIMEUNIT_PCMBYTES), FMOD_OK);
    EXPECT_EQ(position, 1600u);
    FMOD_Channel_SetLoopCount(second, 0);
    SoundCaptureRead(1200);
    FMOD_Channel_IsPlaying(second, &playing);
    EXPECT_FALSE(playing);
    FMOD_Sound_Release(mono);
    FMOD_Sound_Release(stereo);
}

TEST_F(FmodTest, ADeadChannelNeverReachesAnotherSound)
{
    const std::vector<int16_t> tone = Tone(1000, 0.03);
    FMOD_SOUND* sound = Create(FMOD_2D | FMOD_LOOP_NORMAL, 1, tone);
    FMOD_CHANNEL* old = Play(sound);
    FMOD_Sound_Release(sound);
    EXPECT_EQ(FMOD_Channel_SetVolume(old, 0), FMOD_ERR_INVALID_HANDLE);
    EXPECT_EQ(FMOD_Channel_SetVolume(nullptr, 0), FMOD_ERR_INVALID_HANDLE);

    sound = Create(FMOD_2D | FMOD_LOOP_NORMAL, 1, tone);
    std::vector<FMOD_CHANNEL*> channels;
    while (FMOD_CHANNEL* channel = Play(sound))
        channels.push_back(channel);
    EXPECT_EQ(channels.size(), 128u);
    EXPECT_EQ(FMOD_Channel_SetVolume(old, 0), FMOD_ERR_INVALID_HANDLE);
    FMOD_Channel_Stop(channels[5]);
    EXPECT_TRUE(Play(sound));
    EXPECT_EQ(FMOD_Channel_Stop(channels[5]), FMOD_ERR_INVALID_HANDLE);
    FMOD_Sound_Release(sound);
}

// Two threads start and end sounds, as the game and the decode thread do; the sides of each stay together.
TEST_F(FmodTest, TwoThreadsPlayAtOnce)
{
    const std::vector<int16_t> tone = Tone(300, 0.1);
    const auto play = [&]
    {
        for (int i = 0; i < 200; ++i)
        {
            FMOD_SOUND* sound = Create(FMOD_2D | FMOD_LOOP_NORMAL, 1, tone);
            FMOD_CHANNEL* channel = Play(sound);
            FMOD_Channel_SetPaused(channel, FALSE);
            FMOD_Channel_SetLoopCount(channel, 0);
            if (i % 3 == 0)
                FMOD_Channel_Stop(channel);
            FMOD_Sound_Release(sound);
        }
    };
    std::thread other(play);
    std::thread third(play);
    for (int i = 0; i < 300; ++i)
    {
        const std::vector<float> heard = SoundCaptureRead(64);
        for (size_t at = 0; at < heard.size(); at += 2)
            ASSERT_NEAR(heard[at], heard[at + 1], 0.00001f);
    }
    other.join();
    third.join();
}

// Else the program would end in the middle of its end, or when somebody pulls out their headphones.
TEST(SoundOutput, ClosesThoughItsUserMayHaveNoMoreThreads)
{
    ChildProcess process(
        []
        {
            SoundCaptureStart(RATE);
            IDirectSound8* device = nullptr;
            EXPECT_EQ(DirectSoundCreate8(nullptr, &device, nullptr), DS_OK);
            constexpr uid_t NOBODY = 65534;     // for root there is no limit
            EXPECT_TRUE(getuid() != 0 || setuid(NOBODY) == 0);
            const rlimit none{0, 0};
            EXPECT_EQ(setrlimit(RLIMIT_NPROC, &none), 0);
            EXPECT_THROW(std::thread([] {}).join(), std::system_error);
            device->Release();
            return 0;
        });
    EXPECT_EQ(process.Wait(), 0);
}

// Another user of the machine could listen in its place, and never answer.
TEST(SoundOutput, AsksNoServerThatIsNotTheUsersOwn)
{
    const std::string folder = MakeTestFolder();
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    // The system tells which libraries are looked for, also those that this machine lacks.
    const std::string command = "env -u ALSOFT_DRIVERS -u ALSOFT_CONF JACK_DEFAULT_SERVER=nobodys HOME=" + folder +
                                " XDG_CONFIG_HOME=" + folder + " ASAN_OPTIONS=detect_leaks=0 LD_DEBUG=files " + self +
                                " --gtest_also_run_disabled_tests --gtest_filter=SoundOutput.DISABLED_Opens >" +
                                folder + "/log 2>&1";
    EXPECT_EQ(std::system(command.c_str()), 0);
    std::ostringstream log;
    log << std::ifstream(folder + "/log").rdbuf();
    EXPECT_NE(log.str().find("file=libpulse.so"), std::string::npos);
    EXPECT_EQ(log.str().find("file=libjack.so"), std::string::npos);
    std::filesystem::remove_all(folder);
}
// PulseAudio's library looks for what is left there. Memory that another user shares can't be read while there is no room for it.
TEST(SoundOutput, OpensWhateverOthersShare)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    const std::string command =
        "unshare --mount sh -c 'mount -t tmpfs -o size=4k none /dev/shm && truncate -s 4k /dev/shm/pulse-shm-1 &&"
        " chown nobody /dev/shm/pulse-shm-1 && head -c 4k /dev/zero >/dev/shm/rest && exec env -u ALSOFT_DRIVERS"
        " ASAN_OPTIONS=detect_leaks=0 \"$0\" --gtest_also_run_disabled_tests "
        "--gtest_filter=SoundOutput.DISABLED_Opens' " +
        std::filesystem::read_symlink("/proc/self/exe").string();
    EXPECT_EQ(std::system(command.c_str()), 0);
}
TEST(SoundOutput, DISABLED_Opens)
{
    IDirectSound8* device = nullptr;
    if (DirectSoundCreate8(nullptr, &device, nullptr) == DS_OK)     // or this machine has none
        device->Release();
}

// Settings of another user, beside the program, could have any command run.
TEST(SoundOutput, IsNotForOthersToSet)
{
    const std::string folder = MakeTestFolder(), program = folder + "/program";
    std::filesystem::copy_file("/proc/self/exe", program);
    std::ofstream(folder + "/alsoft.conf") << "[alsa]\ndevice = file:FILE=\"|touch " << folder << "/run\",FORMAT=raw\n";
    std::filesystem::permissions(folder, std::filesystem::perms(01777));
    const std::string command = "env -u ALSOFT_DRIVERS -u ALSOFT_CONF ASAN_OPTIONS=detect_leaks=0 " + program +
                                " --gtest_also_run_disabled_tests --gtest_filter=SoundOutput.DISABLED_Opens >/dev/null";
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_FALSE(std::filesystem::exists(folder + "/run"));
    std::filesystem::remove_all(folder);
}

// It may hang, or be one of another user that keeps silent.
TEST(SoundOutput, WaitsForNoServerThatSaysNothing)
{
    ChildProcess program({std::filesystem::read_symlink("/proc/self/exe"), "--gtest_also_run_disabled_tests",
                          "--gtest_filter=SoundOutput.DISABLED_AsksInVain"});     // OpenAL begins once in a process
    EXPECT_EQ(program.Wait(), 0);
}
TEST(SoundOutput, DISABLED_AsksInVain)
{
    const std::string folder = MakeTestFolder(), path = folder + "/sound";
    sockaddr_un place = {.sun_family = AF_UNIX, .sun_path = {}};
    path.copy(place.sun_path, sizeof place.sun_path - 1);
    const int server = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(server, reinterpret_cast<const sockaddr*>(&place), sizeof place), 0);
    ASSERT_EQ(listen(server, SOMAXCONN), 0);
    setenv("ALSOFT_DRIVERS", "pulse", true);
    setenv("PULSE_SERVER", ("unix:" + path).c_str(), true);
    IDirectSound8* device = nullptr;
    EXPECT_EQ(DirectSoundCreate8(nullptr, &device, nullptr), DSERR_NODRIVER);

    // Whoever has asked still waits, and hasn't hung up.
    const int line = accept(server, nullptr, nullptr);
    char said[4096];
    ssize_t size = 0;
    while ((size = recv(line, said, sizeof said, MSG_DONTWAIT)) > 0)
        ;
    EXPECT_NE(size, 0);
    std::filesystem::remove_all(folder);
}

// A device may take long each time, as one without a wire.
TEST(SoundOutput, StaysOpenForWhoeverHasWaitedForIt)
{
    ChildProcess program({std::filesystem::read_symlink("/proc/self/exe"), "--gtest_also_run_disabled_tests",
                          "--gtest_filter=SoundOutput.DISABLED_OpensSlowly"});
    EXPECT_EQ(program.Wait(), 0);
}
TEST(SoundOutput, DISABLED_OpensSlowly)
{
    const std::string folder = MakeTestFolder(), pipe = folder + "/pipe", settings = folder + "/settings";
    std::ofstream(settings) << "[wave]\nfile = " << pipe << '\n';
    setenv("ALSOFT_DRIVERS", "wave", true);
    setenv("ALSOFT_CONF", settings.c_str(), true);
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);     // is opened when somebody reads it
    const auto opens = []
    {
        IDirectSound8* device = nullptr;
        DirectSoundCreate8(nullptr, &device, nullptr);
        return Com<IDirectSound8>(device) != nullptr;
    };
    EXPECT_FALSE(opens());
    std::thread([reader = std::ifstream(pipe)]() mutable
                { reader.ignore(std::numeric_limits<std::streamsize>::max()); })
        .detach();
    std::filesystem::remove(pipe);
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    while (!opens())
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_TRUE(opens());
    std::filesystem::remove_all(folder);
}

TEST(SoundOutput, IsMissingWithoutADevice)
{
    SoundFailNext(SoundCall::OPEN_DEVICE, DSERR_NODRIVER);
    IDirectSound8* device = nullptr;
    EXPECT_EQ(DirectSoundCreate8(nullptr, &device, nullptr), DSERR_NODRIVER);
    EXPECT_FALSE(device);
    SoundFailNothing();
}
