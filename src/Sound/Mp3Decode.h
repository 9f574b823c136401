// Turns the main data of an MPEG audio layer III frame into samples. Mp3Api finds the frames and what belongs to them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

constexpr uint32_t MP3_SUBBANDS = 32;
constexpr uint32_t MP3_SLOTS = 18;     // samples of a sub-band in a granule
constexpr uint32_t MP3_VALUES = MP3_SUBBANDS * MP3_SLOTS;
constexpr uint32_t MP3_MOST_SEGMENTS = 39;     // bands, or of short blocks the windows of each band

// Bits of a stream, the highest of each byte first. It looks at up to sixteen bytes behind those that it is asked for.
class Mp3Bits
{
public:
    Mp3Bits(const uint8_t* bytes, size_t position) : m_bytes(bytes), m_next(bytes + position / 8)
    {
        Fill();
        Skip(static_cast<uint32_t>(position % 8));
    }

    // Makes at least 56 bits ready for Peek and Skip.
    void Fill()
    {
        uint64_t more;
        std::memcpy(&more, m_next, sizeof more);
        m_window |= __builtin_bswap64(more) >> m_ready;
        m_next += (63 - m_ready) / 8;
        m_ready |= 56;
    }
    uint32_t Peek(uint32_t count) const { return static_cast<uint32_t>(m_window >> (64 - count)); }     // at least one
    void Skip(uint32_t count)
    {
        m_window <<= count;
        m_ready -= count;
    }

    uint32_t Read(uint32_t count)
    {
        if (count == 0)
            return 0;
        Fill();
        const uint32_t value = Peek(count);
        Skip(count);
        return value;
    }
    bool Flag() { return Read(1); }

    size_t Position() const { return static_cast<size_t>(m_next - m_bytes) * 8 - m_ready; }

private:
    const uint8_t* m_bytes;
    const uint8_t* m_next;
    uint64_t m_window = 0;     // the next bit is the highest
    uint32_t m_ready = 0;
};

// How one channel of a granule is stored.
struct Mp3Part
{
    uint32_t bits;     // of all that follows
    uint32_t bigPairs;
    int32_t gain;
    uint32_t scaleBits;     // chooses how long the scale factors are
    uint8_t blockType;      // 0 long, 1 before short ones, 2 short, 3 behind them
    bool hasSwitched;       // the type was given
    bool isMixed;           // the two lowest sub-bands are long
    uint8_t tables[3];
    uint8_t windowGains[3];
    uint8_t regions[2];     // bands less one
    bool preEmphasis;
    bool hasCoarseScales;
    uint8_t quadBook;
};

struct Mp3Frame
{
    uint32_t rate;     // its place among the nine sampling rates, from 44100 Hz on
    uint32_t channels;
    uint32_t granules;
    bool middleSide;
    bool intensity;
    uint8_t keptScales[2];     // sets of bands whose scale factors the second granule takes from the first
    Mp3Part parts[2][2];       // by granule and channel
};

// What goes on from frame to frame.
struct Mp3Channel
{
    static constexpr size_t PAST = 16;     // slots whose values still sound
    static constexpr size_t ROOM = 40;     // for those of a frame, and what is computed beside them

    uint8_t scales[MP3_MOST_SEGMENTS];
    alignas(32) float overlap[MP3_SUBBANDS / 4][MP3_SLOTS][4];
    alignas(32) float waves[MP3_SUBBANDS][PAST + ROOM];
};

// Makes the tables that all use.
void Mp3DecodeInit();

// Decodes the granules of a frame from a bit of the data on, into samples whose channels alternate. More than what
// belongs to the frame is never read, but for MP3_OVERREAD bytes when it is damaged.
constexpr size_t MP3_OVERREAD = 4096;
void Mp3DecodeFrame(const Mp3Frame& frame, const uint8_t* data, size_t position, Mp3Channel (&channels)[2],
                    int16_t* samples);
