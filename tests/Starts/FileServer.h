// What a publisher has signed over time, and file servers that send it, or do something else at any step.
#pragma once

#include "Download/Client/FcInt.h"
#include "Starts/Outside.h"

#include <deque>
#include <map>
#include <string>

constexpr uint32_t STATES = 3;     // in their order; the last one has a newer program
constexpr uint32_t PROGRAMS[STATES] = {379381, 379381, 379382};

struct Published
{
    FcFile file;
    Bytes content;
};
using PublishedState = std::map<uint32_t, Published>;     // by version
extern bool g_hasLargeFiles;                              // a program of 5 MB, and maps of up to 2.9
const PublishedState& PublishedIn(uint32_t state);     // made at the first call, with the program key of the settings
const Published* FindPublished(FileId base, std::span<const uint8_t> content);     // in any state

// Places that the player comes to after the start: maps, and windows, which ask for files as well.
constexpr uint32_t MAPS = 8, WINDOWS = MAPS;
constexpr uint32_t LATER_MAP = 3;     // isn't in the first state
constexpr FileId FIRST_OF_PLACES{1000000};
std::vector<FileId> FilesOf(uint32_t place);     // the first is the map itself

enum Step : uint8_t
{
    LOOKUP,     // of its name
    CONNECT,
    ANNOUNCE,
    TABLE,
    PROGRAM,
    CONTENT,     // of the start; of places:
    MAP_ITSELF,
    MAP_FILE,
    WINDOW_FILE,
    CANCEL,     // what was asked for
    STEPS,
    STEPS_OF_START = MAP_ITSELF
};

enum Deed : uint8_t
{
    HONEST,
    SILENT,
    HANGS_UP,      // in place of it
    SLOW,          // by some seconds
    REFUSES,       // a connect; there is no such name
    ELSEWHERE,     // the name leads to the last server
    MANY,          // addresses
    MOVES,         // to another address each time, and can't be reached at those before
    ONLY_6112,     // connects to this port get through
    ONLY_80,
    STALLS,             // once the line has been quiet for a minute
    HANGS_UP_AFTER,     // from here on no connect
    OLD,                // the state before, or what a file was then
    GARBAGE,            // to announce; these, too:
    HIGHER_TABLE,       // with the first program
    HIGHER_PROGRAM,
    LOWER_PROGRAM,
    HANGS_UP_AMID,     // files; these, too:
    DAMAGED,           // the check value is right
    OTHER,             // file's content
    WRONG_ID,
    SKIPS,     // it, and sends what comes next
    TRICKLES,
    LATE,     // once the player has waited for some time
    // These choose a size and a speed, and so may HANGS_UP_AMID:
    FORGES,     // the file
    TIRES,      // goes on at that speed after so many bytes, but for the last ones of the file at the latest
    DEEDS
};
std::span<const Deed> DeedsAt(Step step);     // but for HONEST and the last ones

// From one time on that the step comes, and how often.
constexpr uint32_t ALWAYS = 1000;
struct Fault
{
    Step step;
    Deed deed;
    uint32_t from = 0;
    uint32_t times = ALWAYS;
    uint32_t size = 0;
    uint32_t speed = 0;     // bytes per second, whatever the client's window
};

struct Traits
{
    uint32_t name;
    uint32_t latency;
    std::vector<Fault> faults = {};
};
std::string Describe(const Traits& traits);     // as a test would write it

class FileServer : public OutsideServer
{
public:
    using Times = uint32_t[STEPS];     // how often each has come
    FileServer(const Traits& traits, uint32_t state, Times& times);

    void Publish();     // the next state

    Places OnLookup() override;
    Answer OnConnect(uint32_t place, uint16_t port) override;
    void OnOpen(Line& line) override;
    void OnData(Line& line, std::span<const uint8_t> bytes) override;
    void OnClosed(Line& line) override { m_peers.erase(&line); }

    uint32_t MostSent() const;     // how often it has sent the same file

private:
    struct Peer
    {
        Bytes bytes;     // that it has said, and nobody has read
        bool isGreeted = false;
        bool isLeft = false;     // nothing is sent any more
        uint8_t sequence = 0;
        uint32_t state = 0, table = 0, program = 0;     // that it was told
        uint32_t window = 16384, unacknowledged = 0;
        std::deque<uint32_t> wanted;     // versions; the first may be under way:
        Bytes body;
        size_t sent = 0;
        Fault fault = {};
    };
    Fault FaultAt(Step step, uint32_t time) const;
    Fault Choose(Step step);
    uint32_t Place() const;     // changes as often as it has moved
    void Announce(Line& line, Peer& peer);
    void Cancel(Line& line, Peer& peer);
    void SendWanted(Line& line, Peer& peer);     // as much as may be under way
    void BeginFile(Line& line, Peer& peer, uint32_t version);
    void SendPiece(Line& line, Peer& peer);

    const Traits m_traits;
    uint32_t m_state;
    Times& m_times;
    bool m_hangsUp = false, m_stalls = false;     // on the next line
    std::map<Line*, Peer> m_peers;
    std::map<uint32_t, uint32_t> m_sent;
};
