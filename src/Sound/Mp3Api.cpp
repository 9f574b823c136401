#include "Sound/Mp3Api.h"

#include "Base/Error/Check.h"

#include <algorithm>
#include <optional>

namespace
{
constexpr size_t LONGEST_SEARCH = 4094;     // bytes in which a frame must begin
constexpr size_t HEADER_BYTES = 4;
constexpr size_t CHECK_BYTES = 2;
constexpr size_t MOST_SIDE_BYTES = 32;
constexpr uint32_t MOST_SAMPLES = 2 * MP3_VALUES * 2;

// Bits of a header, as one number.
constexpr uint32_t SYNC = 0xFFE00000;
constexpr uint32_t FORMAT = 0xFFFE0C00;     // what all frames of a stream share: version, layer and sampling rate
constexpr uint32_t LAYER = 0x00060000, LAYER_3 = 0x00020000;

constexpr uint32_t RATES[] = {44100, 48000, 32000, 22050, 24000, 16000, 11025, 12000, 8000};

// In thousands a second; the first stands for any, which isn't supported.
constexpr uint16_t BIT_RATES[][15] = {{0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320},
                                      {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160}};

struct Header
{
    explicit Header(uint32_t bits)
        : isVersion1(bits >> 19 & 1), isVersion25(!(bits >> 20 & 1)), hasCheck(!(bits >> 16 & 1)),
          bitRate(bits >> 12 & 15), rate(bits >> 10 & 3), hasPadding(bits >> 9 & 1), mode(bits >> 6 & 3),
          extension(bits >> 4 & 3)
    {
    }

    uint32_t Channels() const { return mode == SINGLE ? 1 : 2; }
    uint32_t RateIndex() const { return rate + (isVersion1 ? 0 : isVersion25 ? 6 : 3); }
    size_t SideBytes() const { return isVersion1 ? (mode == SINGLE ? 17 : 32) : (mode == SINGLE ? 9 : 17); }
    size_t MainBytes() const
    {
        const uint32_t bitsPerSecond = BIT_RATES[isVersion1 ? 0 : 1][bitRate] * 1000;
        const size_t frame = bitsPerSecond * (isVersion1 ? 144 : 72) / RATES[RateIndex()] + hasPadding;
        const size_t around = HEADER_BYTES + (hasCheck ? CHECK_BYTES : 0) + SideBytes();
        return frame - std::min(frame, around);
    }

    static constexpr uint32_t JOINT = 1, SINGLE = 3;

    bool isVersion1;
    bool isVersion25;
    bool hasCheck;
    uint32_t bitRate;
    uint32_t rate;
    bool hasPadding;
    uint32_t mode;
    uint32_t extension;
};

constexpr bool IsHeader(uint32_t bits)
{
    constexpr uint32_t NO_BIT_RATE = 0xF000, NO_RATE = 0xC00;
    return (bits & SYNC) == SYNC && (bits & LAYER) == LAYER_3 && (bits & NO_BIT_RATE) != NO_BIT_RATE &&
           (bits & NO_RATE) != NO_RATE;
}

// The next header of the stream's own format, which is then behind `next`.
std::optional<Header> FindHeader(Mp3Stream& stream)
{
    const std::span<const uint8_t> data = stream.data;
    for (size_t at = stream.next; at < stream.next + LONGEST_SEARCH && at + HEADER_BYTES <= data.size(); ++at)
    {
        if (data[at] != 0xFF)
            continue;
        const uint32_t bits =
            uint32_t{data[at]} << 24 | uint32_t{data[at + 1]} << 16 | uint32_t{data[at + 2]} << 8 | data[at + 3];
        if (!IsHeader(bits) || (stream.format && stream.format != (bits & FORMAT)))
            continue;
        stream.format = bits & FORMAT;
        stream.next = at + HEADER_BYTES;
        return Header(bits);
    }
    return std::nullopt;
}

Mp3Part ReadPart(Mp3Bits& in, bool isVersion1)
{
    Mp3Part part = {};
    part.bits = in.Read(12);
    part.bigPairs = in.Read(9);
    part.gain = static_cast<int32_t>(in.Read(8));
    part.scaleBits = in.Read(isVersion1 ? 4 : 9);
    part.hasSwitched = in.Flag();
    if (part.hasSwitched)
    {
        part.blockType = static_cast<uint8_t>(in.Read(2));
        part.isMixed = in.Flag();
        for (size_t region = 0; region < 2; ++region)
            part.tables[region] = static_cast<uint8_t>(in.Read(5));
        for (uint8_t& gain : part.windowGains)
            gain = static_cast<uint8_t>(in.Read(3));
    }
    else
    {
        for (uint8_t& table : part.tables)
            table = static_cast<uint8_t>(in.Read(5));
        part.regions[0] = static_cast<uint8_t>(in.Read(4));
        part.regions[1] = static_cast<uint8_t>(in.Read(3));
    }
    part.preEmphasis = isVersion1 && in.Flag();
    part.hasCoarseScales = in.Flag();
    part.quadBook = in.Flag();
    return part;
}

// Reads what stands between a header and the main data; answers how far back the frame's main data begins.
std::optional<size_t> ReadSide(Mp3Stream& stream, const Header& header, Mp3Frame& frame)
{
    const size_t start = stream.next + (header.hasCheck ? CHECK_BYTES : 0);
    const size_t size = header.SideBytes();
    if (start + size > stream.data.size())
        return std::nullopt;
    stream.next = start + size;
    uint8_t side[MOST_SIDE_BYTES + 16] = {};     // as Mp3Bits wants it
    std::copy_n(stream.data.begin() + static_cast<ptrdiff_t>(start), size, side);

    const bool isJoint = header.mode == Header::JOINT;
    frame.rate = header.RateIndex();
    frame.channels = header.Channels();
    frame.granules = header.isVersion1 ? 2 : 1;
    frame.middleSide = isJoint && header.extension & 2;
    frame.intensity = isJoint && header.extension & 1;

    Mp3Bits in(side, 0);
    const size_t back = in.Read(header.isVersion1 ? 9 : 8);
    const uint32_t privateBits = header.isVersion1 ? (frame.channels == 1 ? 5 : 3) : frame.channels;
    in.Read(privateBits);
    for (uint32_t channel = 0; channel < frame.channels && header.isVersion1; ++channel)
        frame.keptScales[channel] = static_cast<uint8_t>(in.Read(4));
    for (uint32_t granule = 0; granule < frame.granules; ++granule)
        for (uint32_t channel = 0; channel < frame.channels; ++channel)
            frame.parts[granule][channel] = ReadPart(in, header.isVersion1);
    return back;
}

// Keeps the frame's own data behind that of the frames before it, and answers where both begin to count; nothing when
// what the frame needs isn't there any more.
std::optional<size_t> TakeMainData(Mp3Stream& stream, size_t size, size_t back)
{
    constexpr size_t FULL = Mp3Stream::KEPT - 5, DROPPED = Mp3Stream::KEPT / 2;
    if (stream.keptBytes + size > FULL)
    {
        std::copy(stream.kept + DROPPED, stream.kept + Mp3Stream::KEPT, stream.kept);
        stream.keptBytes -= DROPPED;     // frames are much shorter than the rest
    }
    const size_t start = stream.keptBytes;
    const size_t there = std::min(size, stream.data.size() - stream.next);
    uint8_t* end = std::copy_n(stream.data.begin() + static_cast<ptrdiff_t>(stream.next), there, stream.kept + start);
    std::fill_n(end, size - there, uint8_t{0});
    stream.next += there;
    stream.keptBytes += size;
    return back <= start ? std::optional(start - back) : std::nullopt;
}

constinit bool s_isReady = false;
}

void Mp3Init()
{
    if (!s_isReady)
        Mp3DecodeInit();
    s_isReady = true;
}

bool Mp3Open(Mp3Stream& stream, std::span<const uint8_t> data, WAVEFORMATEX* format)
{
    if (!ED_CHECK(s_isReady))
        return false;
    stream = {};
    stream.data = data;
    const std::optional<Header> header = FindHeader(stream);
    Mp3Frame frame = {};
    if (!header || !ReadSide(stream, *header, frame))
        return false;
    stream.next = 0;
    if (format)
    {
        const auto block = static_cast<uint16_t>(header->Channels() * sizeof(int16_t));
        const uint32_t rate = RATES[header->RateIndex()];
        *format = {WAVE_FORMAT_PCM, static_cast<uint16_t>(header->Channels()), rate, rate * block, block, 16, 0};
    }
    return true;
}

Mp3Result Mp3Decode(Mp3Stream& stream, std::span<uint8_t>& room)
{
    if (!ED_CHECK(s_isReady))
        return Mp3Result::END;
    const std::optional<Header> header = FindHeader(stream);
    Mp3Frame frame = {};
    const std::optional<size_t> back = header ? ReadSide(stream, *header, frame) : std::nullopt;
    if (!back)
        return Mp3Result::END;
    const std::optional<size_t> start = TakeMainData(stream, header->MainBytes(), *back);
    if (!start)
        return Mp3Result::END;

    alignas(16) int16_t samples[MOST_SAMPLES];
    Mp3DecodeFrame(frame, stream.kept, *start * 8, stream.channels, samples);
    const size_t bytes = frame.granules * frame.channels * MP3_VALUES * sizeof(int16_t);
    if (bytes > room.size())
        return Mp3Result::NO_ROOM;
    std::memcpy(room.data(), samples, bytes);
    room = room.subspan(bytes);
    return Mp3Result::FRAME;
}

uint32_t Mp3GetFrameSize(uint32_t samplesPerSecond, uint32_t channels, uint32_t bytesPerSample)
{
    constexpr uint32_t LEAST_RATE_OF_TWO_GRANULES = 32000;
    if (!ED_CHECK(channels == 1 || channels == 2) || !ED_CHECK(bytesPerSample == 2))
        return 0;
    return (samplesPerSecond < LEAST_RATE_OF_TWO_GRANULES ? MP3_VALUES : 2 * MP3_VALUES) * channels * bytesPerSample;
}
