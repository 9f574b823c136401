// The client in a process of its own, from its start on, among file servers that do what they like.
#pragma once

#include "Starts/FileServer.h"
#include "Support/TestRoot.h"

#include <functional>
#include <memory>
#include <optional>
#include <ostream>
#include <string>

struct Scenario
{
    int before = -1;                 // the state that the client has; -1: none
    uint32_t state = 0;              // that is published
    uint32_t publishedAt = 0;        // so many ms after the start; until then it's the state before
    std::vector<Traits> servers;     // the first one is honest, but its line may break
    uint32_t patience = ~0u;         // so many ms after the start or the log-in began, the player ends the game
    std::string deeds = {};          // of the player after the log-in, where it matters
    uint32_t speed = 0;              // of his line, in bytes per second; 0: endless
    uint32_t busy = 0;               // ms until his computer gets to each new task
};
std::ostream& operator<<(std::ostream& out, const Scenario& scenario);

struct Outcome
{
    bool hasEnded = false;     // within an hour, without a failed check
    bool goesOn = false;
    bool isGenuine = true;
    bool isOutdated = false;     // the player is told to start anew
    int state = -1;              // that it has
    double seconds = 0;          // until the log-in may begin
    double secondsMore = 0;      // until all has come that the game asks for then
    bool hasPlayed = false;      // all that was to be done then
    double waited = 0;           // for maps
    uint32_t mostSent = 0;       // by one server, of the same file
};

// What outlives the client's process.
struct Lasting
{
    uint32_t program = PROGRAMS[0];
    uint32_t publishedAt = 0;
    uint32_t starts = 0;
    FileServer::Times times[8] = {};
    Outcome outcome;
};
extern Lasting& g_lasting;

// What the player does after the log-in. What it answers ends after the file client.
using PlayProc = std::shared_ptr<void> (*)(const Scenario& scenario, Outcome& outcome);
std::shared_ptr<void> WaitForFiles(const Scenario& scenario, Outcome& outcome);     // that the game asks for then
std::shared_ptr<void> PlayAll(const Scenario& scenario, Outcome& outcome);     // his deeds, as PlayTest.cpp has them

// As a player sees it: programs hand over to each other, and he plays with the last one.
Outcome Start(const Scenario& scenario, PlayProc play = WaitForFiles);

// Here no client has run yet. The settings name a program key.
class FreshMachine
{
public:
    explicit FreshMachine(bool hasLargeFiles = false);

private:
    std::optional<TestRoot> m_root;
};

// Empty when all is well; else what isn't.
using PlayedProc = std::function<std::string(const Scenario& scenario)>;

// The same fault with as little as possible.
Scenario Reduce(Scenario scenario, const std::string& fault, const PlayedProc& play);

void TraceLog(uint32_t level, const char16_t* text);     // with the time

// A test of many. KY_SEEDS=NUMBER tries so many in place of a few, and KY_START=NUMBER tells what happens in the one with that
// seed. Of one that fails, it shows the same fault with as little as possible. Players do some of these deeds, if any.
void TryScenarios(uint32_t part, const PlayedProc& play, std::string_view deeds = {});
