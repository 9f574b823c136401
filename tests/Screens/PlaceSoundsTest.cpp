// What one hears who stays in a place: it never ends, and nothing in it jumps out.
//
// With KY_SOUNDS=FOLDER they leave ten minutes of each map, and of the screens before the game, as files.
#include "Engine/Map/MapRecord.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Sound/DeviceRecorder.h"
#include "Sound/SoundSystem.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <fstream>
#include <numeric>
#include <set>

namespace
{
constexpr FileId CATEGORIES{175192}, REVERBS{175191};
constexpr FileId EVENING{96693}, EVENING_MUSIC{134812};
constexpr FileId MAPS[] = {FileId{410000}, FileId{410001}, FileId{410002}, FileId{410003}, FileId{410004}};
constexpr uint32_t FRAME_MS = 50;
constexpr double SILENCE = -60;     // decibels

// The client's own content.
class Content
{
protected:
    Content()
    {
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        std::filesystem::create_symlink(programs / "Ky.dat", m_root / "Ky.dat");
        m_archive.reset(FileOpenArchive(u"C:\\Ky.dat", uint32_t{FILE_ACCESS_READ} | EXE_FILE_READ_ONLY));
        FileSetDefaultArchive(m_archive.get());
        SndLoadCategoryFile(CATEGORIES);
        SndLoadReverbFile(REVERBS);
    }
    ~Content()
    {
        m_archive.reset();
        ExeShutdown();
    }

private:
    const TestRoot m_root;
    Owned<HArchive> m_archive;
};

struct PlacedSounds
{
    MsNames names;
    OwnedMapSounds sounds;
    std::vector<Vec3> places;     // one for each sound that no map before had
};

PlacedSounds ReadSounds(FileId map, std::set<std::u16string>& known)
{
    const FileContent file(map);
    const Owned<HRiff> riff(RiffOpen(RIFF_IN_PLACE, file.Bytes()));
    const auto chunk = [&](uint32_t id)
    {
        const std::span<const uint8_t> bytes = RiffGetChunk(riff.get(), id);
        return std::vector<uint8_t>(bytes.begin(), bytes.end());
    };
    MsNames names;
    EXPECT_TRUE(MapPath(chunk(MapNamesChunk(MapKindId::SOUND, MsMode::STRIPPED)), names));
    const std::vector<uint8_t> data = chunk(MapDataChunk(MapKindId::SOUND, MsMode::STRIPPED));
    PlacedSounds map = {names, SoundImport(data, names), {}};
    ByteReader in(data);
    in.Read<MapLayerHeader>();
    MsChunkExpect(MsMode::STRIPPED, in, SOUND_CHUNK_DEFAULTS);
    in.Read<SoundStoredNames>();
    MsChunkExpect(MsMode::STRIPPED, in, SOUND_CHUNK_EMITTERS);
    for (const SoundStoredEmitter& emitter : in.ReadList<SoundStoredEmitter>(in.U16()))
        if (known.insert(names.At(emitter.names.first)).second)
            map.places.push_back({static_cast<float>(emitter.x), static_cast<float>(emitter.y), 0});
    return map;
}

void WriteWave(const std::string& name, const std::vector<float>& heard)
{
    const char* folder = std::getenv("KY_SOUNDS");
    if (!folder)
        return;
    std::vector<int16_t> samples;
    for (const float value : heard)
        samples.push_back(static_cast<int16_t>(std::clamp(value, -1.0f, 1.0f) * 32767));
    const auto bytes = static_cast<uint32_t>(samples.size() * 2);
    std::ofstream out(std::filesystem::path(folder) / (name + ".wav"), std::ios::binary);
    const auto put = [&](const auto& value) { out.write(reinterpret_cast<const char*>(&value), sizeof value); };
    out << "RIFF", put(bytes + 36), out << "WAVEfmt ", put(16), put(uint16_t{1}), put(uint16_t{2}), put(RATE),
        put(RATE * 4), put(uint16_t{4}), put(uint16_t{16}), out << "data", put(bytes);
    out.write(reinterpret_cast<const char*>(samples.data()), bytes);
}

double Energy(std::span<const float> heard)
{
    return std::transform_reduce(heard.begin(), heard.end(), 1e-12, std::plus(),
                                 [](double value) { return value * value; });
}

// In decibels, for each second.
std::vector<double> Loudnesses(std::span<const float> heard)
{
    std::vector<double> loudnesses;
    for (; heard.size() >= 2 * RATE; heard = heard.subspan(2 * RATE))
        loudnesses.push_back(10 * std::log10(Energy(heard.first(2 * RATE)) / (2 * RATE)));
    return loudnesses;
}

class PlaceSounds : public Content, public testing::Test
{
protected:
    // From where it begins to be heard.
    std::vector<float> Listen(
        uint32_t seconds, const std::function<void()>& update = [] {})
    {
        std::vector<float> heard;
        heard.reserve(size_t{seconds} * RATE * 2);
        while (heard.size() < size_t{seconds} * RATE * 2)
        {
            update();
            WaitForFiles();
            const std::vector<float> frame = m_system.Play(FRAME_MS, FRAME_MS);
            heard.insert(heard.end(), frame.begin(), frame.end());
        }
        return heard;
    }
    std::vector<float> ListenAt(PlacedSounds& map, const Vec3& place, uint32_t seconds)
    {
        return Listen(seconds,
                      [&]
                      {
                          SoundUpdate(*map.sounds, place);
                          SndSetListener(place, {0, 1, 0});
                      });
    }

    // Other threads read them: on a busy machine the time that is heard would run far ahead.
    void WaitForFiles()
    {
        constexpr int MOST_MS = 20'000;
        const auto isLoading = [] { return SndCacheIsLoading() || SndMusicIsLoading(); };
        for (int waited = 0; isLoading() && waited < MOST_MS; m_system.Step(0))
            if (!SndGetStat(SndStat::DECODING))
            {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                ++waited;
            }
    }

    SoundSystem m_system;
};

// Between a call and the next there may be a moment.
void ExpectNoSilence(const std::vector<float>& heard, const std::string& where)
{
    constexpr size_t MOMENT = 3;
    const std::vector<double> loudnesses = Loudnesses(heard);
    for (size_t second = MOMENT; second < loudnesses.size(); ++second)
        ASSERT_GT(*std::max_element(&loudnesses[second - MOMENT], &loudnesses[second] + 1), SILENCE)
            << where << ", second " << second;
}

uint32_t Seconds(uint32_t usual)
{
    return std::getenv("KY_SOUNDS") ? 600 : usual;
}
}

TEST_F(PlaceSounds, GoOnAsLongAsOneStays)
{
    constexpr uint32_t LONGER_THAN_ANY = 30;     // that is recorded
    std::set<std::u16string> known;
    for (const FileId file : MAPS)
    {
        const std::string name = std::to_string(IdNumber(file));
        PlacedSounds map = ReadSounds(file, known);
        ASSERT_TRUE(map.sounds) << name;
        const std::vector<float> heard = ListenAt(map, {0, 0, 0}, Seconds(LONGER_THAN_ANY));
        WriteWave(name, heard);
        ExpectNoSilence(heard, name);
        for (const Vec3& place : map.places)
            ExpectNoSilence(ListenAt(map, place, LONGER_THAN_ANY),
                            name + " at " + std::to_string(place.x) + ", " + std::to_string(place.y));
        SndStopAll(0);
        m_system.Step(100);
    }
}

TEST_F(PlaceSounds, GoOnBeforeTheGame)
{
    char16_t name[FILE_ID_NAME_SIZE];
    for (const FileId file : {EVENING, EVENING_MUSIC})
    {
        FileIdToNameNoStream(file, name);
        SndPlay(name, SND_FORGET);
    }
    // The piece, its pause, and the piece again: by the volume of music alone.
    constexpr uint32_t PIECE = 98, MOST_PAUSE = 32;
    SndSetCategoryVolume(SndVolume::BACKGROUND, 0);
    SndSetCategoryVolume(SndVolume::INTERFACE, 0);
    const std::vector<double> music = Loudnesses(Listen(PIECE + MOST_PAUSE + 15));
    EXPECT_GT(music[PIECE / 2], SILENCE);
    EXPECT_GT(music.back(), SILENCE);
    SndSetCategoryVolume(SndVolume::MUSIC, 0);
    EXPECT_LT(Loudnesses(Listen(3)).back(), SILENCE);

    SndSetCategoryVolume(SndVolume::BACKGROUND, 0.75f);
    ExpectNoSilence(Listen(65), "the air");
    SndSetCategoryVolume(SndVolume::MUSIC, 0.75f);
    if (std::getenv("KY_SOUNDS"))
        WriteWave("before", Listen(600));
}

// So a step sounds different in the hall, among rocks and in the open.
TEST(PlaceReverbs, AreChosenByEachPlace)
{
    struct Place : Content
    {
        DeviceRecorder device;
        SoundSystem system{MainSoundDevice::MUTE};
    } place;
    SndSetDevice(&place.device);
    SndSetReverbEnabled(true);
    std::set<std::u16string> known;
    std::set<float> decays;
    for (const FileId file : MAPS)
    {
        PlacedSounds map = ReadSounds(file, known);
        for (const Vec3& at : map.places)
        {
            for (int frame = 0; frame < 40; ++frame)
            {
                SoundUpdate(*map.sounds, at);
                place.system.Step(100);
                EXPECT_TRUE(place.system.Until([] { return !SndCacheIsLoading(); }));
            }
            ASSERT_FALSE(place.device.reverbs.empty());
            decays.insert(std::round(place.device.reverbs.back().decayTime * 10));
        }
    }
    EXPECT_GE(decays.size(), 5u);
}

// In the hall and among rocks a step rings on, in the open it does not.
TEST(PlaceReverbs, AreHeard)
{
    struct Place : Content
    {
        SoundSystem system{MainSoundDevice::DIRECT_SOUND};
    } place;
    SndSetHardware3d(true);
    SndSetReverbEnabled(true);
    for (const SndVolume others : {SndVolume::BACKGROUND, SndVolume::MUSIC})
        SndSetCategoryVolume(others, 0);
    constexpr FileId STEP{410321};
    constexpr uint32_t LASTS = 150;
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(STEP, name);

    // In decibels, against the step itself.
    const auto ring = [&](FileId file, const Vec3& at)
    {
        std::set<std::u16string> known;
        const PlacedSounds map = ReadSounds(file, known);
        const auto hear = [&](uint32_t ms)
        {
            double energy = 0;
            for (uint32_t heard = 0; heard < ms; heard += FRAME_MS)
            {
                SoundUpdate(*map.sounds, at);
                SndSetListener(at, {0, 1, 0});
                energy += Energy(place.system.Play(FRAME_MS, FRAME_MS));
                EXPECT_TRUE(place.system.Until([] { return !SndCacheIsLoading(); }));
            }
            return energy;
        };
        hear(5000);
        SndPlay3d(name, SND_CATEGORY_EFFECT | SND_FORGET, at + Vec3{50, 0, 0});
        EXPECT_TRUE(place.system.Until([] { return !SndCacheIsLoading(); }));
        const double step = hear(LASTS), after = hear(3 * LASTS);
        return 10 * std::log10(after / step);
    };
    const double open = ring(MAPS[0], {0, 0, 0}), rocks = ring(MAPS[0], {-2700, 2300, 0}),
                 hall = ring(MAPS[1], {1000, 0, 0});
    EXPECT_LT(open, -40);
    EXPECT_GT(rocks, -25);
    EXPECT_GT(hall, -25);
}

// The same waves all around and from their place would be heard as an echo.
TEST(PlaceVoices, BeginNothingTwice)
{
    struct Place : Content
    {
        DeviceRecorder device;
        SoundSystem system{MainSoundDevice::MUTE};
    } place;
    SndSetDevice(&place.device);
    std::set<std::u16string> known;
    for (const FileId file : MAPS)
        ReadSounds(file, known);
    for (const std::u16string& name : known)
    {
        const Owned<HSound> sound(SndPlay3d(name.c_str(), 0, {500, 0, 0}, 2000));
        for (int frame = 0; frame < 12; ++frame)     // scripts play scripts
        {
            place.system.Step(50);
            ASSERT_TRUE(place.system.Until([] { return !SndCacheIsLoading(); }));
        }
        const std::vector<DeviceRecorder::Voice*> voices = place.device.Playing();
        ASSERT_FALSE(voices.empty());
        std::set<size_t> heard;
        for (const DeviceRecorder::Voice* voice : voices)
            EXPECT_TRUE(heard.insert(voice->recording).second) << IdNumber(FileNameToId(name.c_str()));
        SndStopAll(0);
        place.system.Step(100);
    }
}
