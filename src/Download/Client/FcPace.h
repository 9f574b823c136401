// The pace of one connection to a file server: how much file data may be on its way before the client acknowledges it.
//
// A plain value. Bytes, sequence bytes and times go in; what comes out tells when to acknowledge and which window to send.
// A round runs from a message of the client that opens it to the server's first answer; its length decides whether the
// window grows or shrinks. Only one is under way at a time.
#pragma once

#include "Base/rtl/Types.h"

#include <algorithm>
#include <utility>

// What the windows are for. Each keeps its own size.
enum class FcWindow : uint32_t
{
    WIDE = 0,      // nobody plays: files come as fast as they can
    NARROW = 1     // the connection to the game server needs the line, too
};
constexpr size_t FC_WINDOWS = 2;

constexpr uint8_t FC_FIRST_SEQUENCE = 0xF1;

// How long the client waits for a server that owes files. What brings no file further doesn't count, nor a trickle of one: in the
// narrowest window, the slowest line brings more.
class FcPatience
{
public:
    void Renew(TimeMs now)
    {
        m_since = now;
        m_bytes = 0;
    }
    void AddData(uint32_t size, bool endsFile, TimeMs now)
    {
        m_bytes += size;
        if (endsFile || m_bytes >= LEAST_BYTES)
            Renew(now);
    }
    bool IsOver(TimeMs now) const { return now - m_since >= MOST_MS; }

private:
    static constexpr uint32_t LEAST_BYTES = 2048, MOST_MS = 30000;

    TimeMs m_since = 0;
    uint32_t m_bytes = 0;
};

// How long a server that owes files may keep the client from others: what it sends may be of no use, or just enough not to
// be taken for silent. Files that have turned out genuine give it more time. Who has failed before gets twice as much each
// time, since on a slow line no server brings a large file soon.
class FcAllowance
{
public:
    void Renew(uint32_t failures)
    {
        m_leftMs = m_mostMs = FIRST_MS << std::min(failures, MOST_DOUBLINGS);
        m_earnedMs = 0;
        m_wasLate = false;
    }
    void Spend(uint32_t milliseconds) { m_leftMs -= std::min(m_leftMs, milliseconds); }
    // True when enough has come by now to make up for a failure: a sound server on a line that breaks again and again would
    // else come after one that sends nothing of use.
    bool AddGenuineFile(uint32_t size)
    {
        const uint32_t earned = MS_FOR_FILE + size / BYTES_IN_MS;
        m_leftMs = std::min(m_leftMs + earned, m_mostMs);
        m_wasLate |= IsLow();
        m_earnedMs += earned;
        const bool makesUp = m_earnedMs >= MS_FOR_FAILURE;
        if (makesUp)
            m_earnedMs = 0;
        return makesUp;
    }
    bool IsLow() const { return m_mostMs - m_leftMs >= LOW_MS; }
    // Whether a file has come late since the last call, whatever came after it.
    bool TakeLateness() { return std::exchange(m_wasLate, false); }
    bool IsOver() const { return m_leftMs == 0; }

private:
    static constexpr uint32_t LOW_MS = 5000, FIRST_MS = 120000, MOST_DOUBLINGS = 6, MS_FOR_FILE = 100, BYTES_IN_MS = 64,
                              MS_FOR_FAILURE = 5000;

    uint32_t m_mostMs = FIRST_MS, m_leftMs = FIRST_MS, m_earnedMs = 0;
    bool m_wasLate = false;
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
