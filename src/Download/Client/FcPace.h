// The pace of one connection to a file server: how much file data may be on its way before the client acknowledges it.
//
// A plain value. Bytes, sequence bytes and times go in; what comes out tells when to acknowledge and which window to send.
// A round runs from a message of the client that opens it to the server's first answer; its length decides whether the
// window grows or shrinks. Only one is under way at a time.
#pragma once

#include "Base/rtl/Types.h"

// What the windows are for. Each keeps its own size.
enum class FcWindow : uint32_t
{
    WIDE = 0,      // nobody plays: files come as fast as they can
    NARROW = 1     // the connection to the game server needs the line, too
};
constexpr size_t FC_WINDOWS = 2;

constexpr uint32_t FC_LEAST_WINDOW = 512;

constexpr uint8_t FC_FIRST_SEQUENCE = 0xF1;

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
    Window m_windows[FC_WINDOWS] = {{16384, 10000}, {FC_LEAST_WINDOW, 500}};
    uint32_t m_fastRounds = 0;     // in a row; never both
    uint32_t m_slowRounds = 0;
};
