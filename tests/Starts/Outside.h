// What a start of the client meets outside itself, played on one thread by a clock of its own, so that minutes pass at once and
// each time alike: timers, names, lines to file servers, and the next program. The linker leads the client's calls to what is
// marked STANDS_FOR.
#pragma once

#include "Platform/Exe/ExeAddr.h"

#include <functional>
#include <span>
#include <vector>

using Bytes = std::vector<uint8_t>;

uint32_t OutsideNow();     // ms since the process began
void OutsideAfter(uint32_t ms, std::function<void()> deed);

// The server's end of a line. What is said arrives in its order, each piece so long after the one before.
class Line
{
public:
    virtual ~Line() = default;
    virtual void Send(const Bytes& bytes, uint32_t delay = 0) = 0;
    virtual void HangUp() = 0;

    bool stallsWhenQuiet = false;     // for a minute: then nothing gets through any more, and neither end hears of it
};

class OutsideServer
{
public:
    OutsideServer(uint32_t name, uint32_t latency) : name(name), latency(latency) {}
    virtual ~OutsideServer() = default;

    struct Places     // to which its name leads
    {
        uint32_t first = 0, count = 1;     // of its own
        uint32_t delay = 0;
        bool isElsewhere = false;     // they are of the last server
    };
    virtual Places OnLookup() = 0;
    struct Answer
    {
        bool isOpen;
        uint32_t delay;
    };
    virtual Answer OnConnect(uint32_t place, uint16_t port) = 0;
    virtual void OnOpen(Line& line) = 0;
    virtual void OnData(Line& line, std::span<const uint8_t> bytes) = 0;
    virtual void OnClosed(Line& line) = 0;

    const uint32_t name;        // the number of its host name, from 0
    const uint32_t latency;     // ms
};

struct Outside
{
    uint32_t clock = 0;     // that the client sees when it begins
    std::vector<OutsideServer*> servers;
    uint32_t speed = 0;     // bytes per second that reach the player; 0: there is no limit
    uint32_t busy = 0;      // ms at least until a timer does what it's set for
    std::function<bool(std::span<const uint8_t> program)> startProgram;
    uint32_t patience = ~0u;     // of a player who waits for the log-in, until he closes the splash
    uint32_t end = 0;            // of the client's time; 0: it stands still
    std::function<void()> onEnd;
};
extern Outside g_outside;
