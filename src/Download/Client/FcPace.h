// The pace of one connection to a file server: how much file data may be on its way before the client acknowledges it.
//
// A plain value. Bytes, sequence bytes and times go in; what comes out tells when to acknowledge and which window to send.
// A round runs from a message of the client that opens it to the server's first answer; its length decides whether the
// window grows or shrinks. Only one is under way at a time.
#pragma once

#include "Base/rtl/Types.h"

#include <algorithm>
#include <bit>

// What the windows are for. Each keeps its own size.
enum class FcWindow : uint32_t
{
    WIDE = 0,      // nobody plays: files come as fast as they can
    NARROW = 1     // the connection to the game server needs the line, too
};
constexpr size_t FC_WINDOWS = 2;

constexpr uint8_t FC_FIRST_SEQUENCE = 0xF1;

// How long the player has waited because of a server.
class FcWait
{
public:
    FcWait() = default;
    explicit FcWait(uint32_t ms) : m_ms(ms) {}

    // It owes files from now on.
    void Begin()
    {
        m_ms = Ms();
        m_since = m_bytes = 0;
        m_free = FIRST_MS;
    }
    void Pass(uint32_t ms) { m_since += ms; }
    void AddData(uint32_t size) { m_bytes += size; }
    void OnGenuineFile(bool isPlaying)
    {
        if (!isPlaying)     // else nobody has waited for it
            m_ms += SinceBut(m_bytes / USUAL_BYTES_IN_MS);
        m_since = m_bytes = 0;
        m_free = NEXT_MS;
    }

    // What has come since the last genuine file was of no use.
    void Add(uint32_t ms)
    {
        m_ms += m_since + ms;
        m_since = m_bytes = m_free = 0;
    }

    // Without the time that files take on a slow line. What has come counts as such until it turns out what it is worth, but not
    // for ever: for longer each time, since a large file may come soon from nobody.
    uint32_t Ms() const
    {
        const uint32_t mostUnproven = UNPROVEN_TIMES * (FIRST_LEVEL_MS + m_ms);
        return m_ms + SinceBut(std::min(m_bytes / SLOW_BYTES_IN_MS, mostUnproven));
    }

    // 0 for the best. Each level is twice as wide as the one before, so whoever leaves it has cost little more than those who were
    // better all the time.
    uint32_t Level() const { return static_cast<uint32_t>(std::bit_width(Ms() / FIRST_LEVEL_MS + 1)) - 1; }
    static constexpr uint32_t FIRST_LEVEL_MS = 5000;

private:
    uint32_t SinceBut(uint32_t ms) const { return m_since - std::min(m_since, m_free + ms); }

    static constexpr uint32_t FIRST_MS = 1000, NEXT_MS = 100;     // until a file begins to come

    // Who leaves a server amid a file loses it, so one that comes slowly is left only once it is there.
    static constexpr uint32_t SLOW_BYTES_IN_MS = 16, USUAL_BYTES_IN_MS = 64;
    static constexpr uint32_t UNPROVEN_TIMES = 40;     // so the program may take 200 s at first

    uint32_t m_ms = 0;                     // up to the last genuine file
    uint32_t m_since = 0, m_bytes = 0;     // what has passed and come since then
    uint32_t m_free = 0;                   // ms of these that don't count in any case
};

class FcPace
{
public:
    uint8_t Sequence() const { return m_clientSequence; }     // for every message to the server

    // Before a request, and before an acknowledgement because the window is full.
    void OpenRound(TimeMs now);

    // For the sequence byte of each message. False when the server can't have sent it.
    bool TakeSequence(uint8_t sequence, FcWindow window, TimeMs now);

    void AddData(uint32_t size) { m_unacknowledged += size; }
    bool IsFull(FcWindow window) const { return m_unacknowledged >= m_windows[static_cast<size_t>(window)].size; }
    uint32_t Unacknowledged() const { return m_unacknowledged; }
    uint32_t TakeUnacknowledged();

    // The window's size if the server must be told of it, else 0.
    uint32_t TakeNewSize(FcWindow window);

private:
    struct Window
    {
        uint32_t size;
        uint32_t targetMs;     // for a round
    };

    uint8_t m_clientSequence = FC_FIRST_SEQUENCE;
    uint8_t m_serverSequence = FC_FIRST_SEQUENCE;
    TimeMs m_roundStart = 0;
    uint32_t m_unacknowledged = 0;
    uint32_t m_sentSize = 16384;     // what servers assume until they are told
    Window m_windows[FC_WINDOWS] = {{16384, 10000}, {512, 500}};
    uint32_t m_fastRounds = 0;     // in a row; never both
    uint32_t m_slowRounds = 0;
};
