// The decoder, beside another one.
#include "Sound/Mp3Api.h"

#include "../../tools/sounds/Encode.h"
#include "Support/CheckRecorder.h"
#include "Support/Hearing.h"

#include <complex>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <mpg123.h>
#include <numbers>

namespace
{
using Bytes = std::vector<uint8_t>;
constexpr size_t MOST_FRAME_BYTES = 4608;

std::vector<int16_t> Decode(const Bytes& file)
{
    static Mp3Stream s_stream;
    std::vector<int16_t> samples;
    if (!Mp3Open(s_stream, file, nullptr))
        return samples;
    for (;;)
    {
        const size_t count = samples.size();
        samples.resize(count + MOST_FRAME_BYTES / 2);
        std::span<uint8_t> room(reinterpret_cast<uint8_t*>(samples.data() + count), MOST_FRAME_BYTES);
        const Mp3Result result = Mp3Decode(s_stream, room);
        samples.resize(samples.size() - room.size() / 2);
        if (result != Mp3Result::FRAME)
            return samples;
    }
}

// With its full precision.
std::vector<float> DecodeByOther(const Bytes& file)
{
    [[maybe_unused]] static const int s_isReady = mpg123_init();
    const std::unique_ptr<mpg123_handle, decltype(&mpg123_delete)> decoder(mpg123_new(nullptr, nullptr), mpg123_delete);
    mpg123_param(decoder.get(), MPG123_REMOVE_FLAGS, MPG123_GAPLESS, 0);
    mpg123_param(decoder.get(), MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_IGNORE_INFOFRAME | MPG123_FORCE_FLOAT, 0);
    mpg123_open_feed(decoder.get());
    mpg123_feed(decoder.get(), file.data(), file.size());
    std::vector<float> samples;
    for (int result = MPG123_OK; result == MPG123_OK || result == MPG123_NEW_FORMAT;)
    {
        off_t frame = 0;
        unsigned char* bytes = nullptr;
        size_t size = 0;
        result = mpg123_decode_frame(decoder.get(), &frame, &bytes, &size);
        const auto* values = reinterpret_cast<const float*>(bytes);
        samples.insert(samples.end(), values, values + size / sizeof(float));
    }
    return samples;
}

// In steps of 16 bits.
double Distance(const std::vector<int16_t>& ours, const std::vector<float>& theirs)
{
    EXPECT_EQ(ours.size(), theirs.size());
    EXPECT_FALSE(ours.empty());
    double most = 0;
    for (size_t i = 0; i < std::min(ours.size(), theirs.size()); ++i)
        most = std::max(most, std::abs(ours[i] - std::clamp(double{theirs[i]} * 32768, -32768.0, 32767.0)));
    return most;
}

// Tones with bursts of noise, which need short blocks. The sides are partly alike.
std::vector<float> MakeMusic(int rate, int channels, double seconds, float loudness = 0.5f)
{
    std::vector<float> samples;
    uint32_t noise = 1;
    for (int i = 0; i < rate * seconds; ++i)
        for (int channel = 0; channel < channels; ++channel)
        {
            noise = noise * 1664525 + 1013904223;
            const double time = static_cast<double>(i) / rate;
            const double burst = std::fmod(time, 0.25) < 0.03 ? 0.5 : 0.02;
            const double tone = std::sin(time * 2764) + 0.5 * std::sin(time * (channel ? 3481 : 5000));
            samples.push_back(loudness *
                              static_cast<float>(0.5 * tone + burst * static_cast<int32_t>(noise) / 2147483648.0));
        }
    return samples;
}

Bytes Encode(int rate, int channels, int kilobits, MPEG_mode mode = JOINT_STEREO, float loudness = 0.5f)
{
    return EncodeSound(MakeMusic(rate, channels, 1, loudness),
                       {.rate = rate, .channels = channels, .kilobits = kilobits, .mode = mode, .keepsLength = false});
}

class BitWriter
{
public:
    void Put(uint32_t value, uint32_t bits)
    {
        while (bits-- > 0)
            m_bits.push_back(value >> bits & 1);
    }
    // Zeros, and a pair of ones behind them.
    void PutOnes(uint32_t zeroPairs)
    {
        m_bits.insert(m_bits.end(), zeroPairs, true);
        Put(0, 5);     // with their signs
    }
    Bytes Take(size_t size) const
    {
        Bytes bytes(size);
        for (size_t i = 0; i < m_bits.size(); ++i)
            bytes[i / 8] |= static_cast<uint8_t>(m_bits[i] << (7 - i % 8));
        return bytes;
    }

private:
    std::vector<bool> m_bits;
};

// A frame of intensity stereo with one pair of values for each side.
Bytes MakeIntensityFrame(uint32_t leftPair, uint32_t rightPair)
{
    constexpr size_t FRAME_BYTES = 417;
    BitWriter frame;
    frame.Put(0xFFFB9050, 32);     // 44100 Hz, 128 kbit/s
    frame.Put(0, 9 + 3 + 8);
    for (int granule = 0; granule < 2; ++granule)
        for (const uint32_t pair : {leftPair, rightPair})
        {
            constexpr uint32_t GAIN = 190, TABLES = 1 << 10 | 1 << 5 | 1;
            frame.Put(pair + 5, 12);
            frame.Put(pair + 1, 9);
            frame.Put(GAIN, 8);
            frame.Put(0, 4 + 1);
            frame.Put(TABLES, 15);
            frame.Put(0, 4 + 3 + 3);
        }
    for (int granule = 0; granule < 2; ++granule)
        for (const uint32_t pair : {leftPair, rightPair})
            frame.PutOnes(pair);
    return frame.Take(FRAME_BYTES);
}

// Of one side, around a pair of values.
double LoudnessAround(const std::vector<int16_t>& samples, uint32_t side, uint32_t pair)
{
    double sum = 0;
    for (double line = 2 * pair - 8; line < 2 * pair + 10; line += 0.5)
    {
        std::complex<double> wave;
        for (size_t i = side; i < samples.size(); i += 2)
            wave += std::polar(1.0 * samples[i], std::numbers::pi * line * static_cast<double>(i / 2) / 576);
        sum += std::norm(wave);
    }
    return std::sqrt(sum);
}

class Mp3 : public testing::Test
{
protected:
    Mp3() { Mp3Init(); }
};
}

TEST_F(Mp3, AgreesWithAnotherDecoder)
{
    const struct
    {
        int rate, channels, kilobits;
        MPEG_mode mode = JOINT_STEREO;
        float loudness = 0.5f;
    } CASES[] = {{44100, 2, 128}, {48000, 2, 96},          {32000, 2, 64},         {22050, 2, 64}, {24000, 2, 48},
                 {16000, 2, 32},  {11025, 2, 32},          {12000, 2, 24},         {8000, 2, 16},  {8000, 1, 8},
                 {32000, 1, 32},  {44100, 2, 320, STEREO}, {44100, 1, 64, MONO, 3}};
    for (const auto& c : CASES)
    {
        const Bytes file = Encode(c.rate, c.channels, c.kilobits, c.mode, c.loudness);
        EXPECT_LT(Distance(Decode(file), DecodeByOther(file)), 1.5) << c.rate << " Hz, " << c.kilobits << " kbit/s";
    }
}

// Forms that encoders seldom write: intensity stereo, every type of block, and rates that change.
TEST_F(Mp3, DecodesTheStreamsOfTheStandard)
{
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
    for (const char* name : {"l3-hecommon.bit", "l3-si.bit", "l3-si_block.bit"})
    {
        std::ifstream in(program.parent_path() / "../../../tests/Sound/streams" / name, std::ios::binary);
        const Bytes file{std::istreambuf_iterator<char>(in), {}};
        EXPECT_LT(Distance(Decode(file), DecodeByOther(file)), 1.5) << name;
    }
}

// The other decoder takes what is no balance for one.
TEST_F(Mp3, PutsTheLastBandIntoTheMiddleWhereNothingTellsItsBalance)
{
    constexpr uint32_t LAST_BAND = 209, HIGH = 250;     // pairs
    for (const auto& [rightPair, isInMiddle] : {std::pair(LAST_BAND - 1, true), std::pair(100u, false)})
    {
        Bytes file;
        for (int i = 0; i < 12; ++i)
        {
            const Bytes frame = MakeIntensityFrame(HIGH, rightPair);
            file.insert(file.end(), frame.begin(), frame.end());
        }
        const std::vector<int16_t> samples = Decode(file);
        const double left = LoudnessAround(samples, 0, HIGH), right = LoudnessAround(samples, 1, HIGH);
        EXPECT_GT(right, 1000);
        EXPECT_NEAR(left / right, isInMiddle ? 1 : 0, 0.01) << "the band before says: on the right";
    }
}

TEST_F(Mp3, FindsTheFirstFrameAndStaysWithItsFormat)
{
    static Mp3Stream s_stream;
    const Bytes file = Encode(44100, 2, 128);
    WAVEFORMATEX format;
    ASSERT_TRUE(Mp3Open(s_stream, file, &format));
    EXPECT_EQ(format.nChannels, 2);
    EXPECT_EQ(format.nSamplesPerSec, 44100u);
    EXPECT_EQ(format.nAvgBytesPerSec, 176400u);

    // What stands before it is passed over, but not for ever.
    const auto behind = [&](size_t bytes)
    {
        Bytes moved(bytes, 0xFF);
        moved.insert(moved.end(), file.begin(), file.end());
        return moved;
    };
    EXPECT_EQ(Decode(behind(10)), Decode(file));
    EXPECT_TRUE(Mp3Open(s_stream, behind(4093), nullptr));
    EXPECT_FALSE(Mp3Open(s_stream, behind(4094), nullptr));
    EXPECT_FALSE(Mp3Open(s_stream, {}, nullptr));

    // Frames at another rate are none of it.
    Bytes mixed = Encode(48000, 2, 32);
    mixed.resize(96 * 5);
    const size_t others = mixed.size();
    mixed.insert(mixed.begin(), file.begin(), file.end());
    EXPECT_EQ(Decode(mixed).size(), Decode(file).size()) << others;

    uint8_t room[MOST_FRAME_BYTES];
    ASSERT_TRUE(Mp3Open(s_stream, file, nullptr));
    std::span<uint8_t> small(room, MOST_FRAME_BYTES - 1);
    EXPECT_EQ(Mp3Decode(s_stream, small), Mp3Result::NO_ROOM);
    std::span<uint8_t> large(room);
    EXPECT_EQ(Mp3Decode(s_stream, large), Mp3Result::FRAME);
    EXPECT_TRUE(large.empty());

    // Cut off in the middle, where a frame needs what is gone.
    const Bytes rest(file.begin() + 10 * 418, file.end());
    EXPECT_TRUE(Mp3Open(s_stream, rest, nullptr));
    EXPECT_EQ(Mp3Decode(s_stream, large = room), Mp3Result::END);

    EXPECT_EQ(Mp3GetFrameSize(22050, 2, 2), 2304u);
    EXPECT_EQ(Mp3GetFrameSize(44100, 2, 2), 4608u);
    EXPECT_EQ(Mp3GetFrameSize(8000, 1, 2), 1152u);
    CheckRecorder checks;
    Mp3GetFrameSize(44100, 3, 2);
    EXPECT_EQ(checks.Take(), 1u);
}
