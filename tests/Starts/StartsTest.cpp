// Starts of the client where one file server is honest, and others do what they like: the player must get in.
#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnInt.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Install/InInstall.h"
#include "Starts/FileServer.h"
#include "Support/CheckRecorder.h"
#include "Support/TestKey.h"
#include "Support/TestRoot.h"
#include "Text/Const/ConstManifest.h"

#include <gtest/gtest.h>

#include <cstring>
#include <iostream>
#include <memory>
#include <random>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

FileId __wrap_DN_PROGRAM_VERSION{PROGRAMS[0]};

namespace
{
struct Scenario
{
    int before = -1;                 // the state that the client has; -1: none
    uint32_t state = 0;              // that is published
    uint32_t publishedAt = 0;        // so many ms after the start; until then it's the state before
    std::vector<Traits> servers;     // the first one is honest, but its line may break
    uint32_t patience = ~0u;         // so many ms after the start or the log-in began, the player ends the game
};

std::ostream& operator<<(std::ostream& out, const Scenario& scenario)
{
    out << '{' << scenario.before << ", " << scenario.state << ", " << scenario.publishedAt << ", {";
    for (size_t i = 0; i < scenario.servers.size(); ++i)
        out << (i ? ", " : "") << Describe(scenario.servers[i]);
    return out << "}}";
}

// ------------------------------------------------------------------------------------------------ one start

struct Outcome
{
    bool hasEnded = false;     // within half an hour, without a failed check
    bool goesOn = false;
    bool isGenuine = true;
    bool isOutdated = false;     // the player is told to start anew
    int state = -1;              // that it has
    double seconds = 0;          // until the log-in may begin
    double secondsMore = 0;      // until all has come that the game asks for then
    uint32_t mostSent = 0;       // by one server, of the same file
};

// What outlives the client's process.
struct Lasting
{
    uint32_t program = PROGRAMS[0];
    uint32_t publishedAt = 0;
    FileServer::Times times[8] = {};
    Outcome outcome;
};
Lasting& s_lasting =
    *new (mmap(nullptr, sizeof(Lasting), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Lasting;

// Every file must be one that was signed once. The state is the newest one whose files are all there.
void LookAtFiles(HArchive archive, Outcome& outcome)
{
    std::vector<StreamListRecord> streams;
    ExeFileListArchive(FileGetBackend(archive), streams);
    for (const StreamListRecord& stream : streams)
        if (IdNumber(stream.smallestId) >= FC_FIRST_SERVED_ID && stream.stream == 0)
            outcome.isGenuine &= FindPublished(FileId{IdNumber(stream.smallestId) & 0x7FFFFFFF},
                                               FileContent(stream.smallestId).Bytes()) != nullptr;
    const auto isThere = [](const auto& one)
    {
        const FcFile& file = one.second.file;
        if (file.base == FC_FILE_DEPENDENCIES)     // it may be put away until the next start
            return true;
        return file.base == FC_FILE_PROGRAM ? s_lasting.program >= IdNumber(file.version)
                                            : std::ranges::equal(FileContent(file.base).Bytes(), one.second.content);
    };
    for (int state = 0; state < int{STATES}; ++state)
        if (std::ranges::all_of(PublishedIn(static_cast<uint32_t>(state)), isThere))
            outcome.state = state;
}

void PlayOn(Outcome& outcome, uint32_t patience)
{
    DnSetMode(DnMode::PREGAME);
    DnTrackBegin(false, false);
    const uint32_t start = OutsideNow();
    for (DnState state = DnState::CONNECTING;
         state != DnState::LOADING && !outcome.isOutdated && OutsideNow() - start < patience; ExeSleep(30))
    {
        DnUpdate();
        state = DnGetProgressInfo().state;
        outcome.isOutdated = state == DnState::OUTDATED;
    }
    DnTrackEnd();
}

void Trace(uint32_t, const char16_t* text)
{
    std::cout << OutsideNow() / 1000.0 << "  " << std::string(text, text + std::char_traits<char16_t>::length(text))
              << std::endl;
}

// True when another program takes over.
bool RunProgram(const Scenario& scenario)
{
    constexpr uint32_t LONGEST_MS = 30 * 60 * 1000;
    CheckRecorder checks;
    __wrap_DN_PROGRAM_VERSION = FileId{s_lasting.program};
    Outcome& outcome = s_lasting.outcome;
    std::vector<std::unique_ptr<FileServer>> servers;
    for (size_t i = 0; i < scenario.servers.size(); ++i)
    {
        servers.push_back(std::make_unique<FileServer>(
            scenario.servers[i], scenario.state - (s_lasting.publishedAt != 0), s_lasting.times[i]));
        g_outside.servers.push_back(servers.back().get());
    }
    if (s_lasting.publishedAt)
        OutsideAfter(s_lasting.publishedAt,
                     [&]
                     {
                         s_lasting.publishedAt = 0;
                         for (const auto& server : servers)
                             server->Publish();
                     });
    g_outside.end = LONGEST_MS;
    g_outside.patience = scenario.patience;
    g_outside.onEnd = [] { _exit(0); };
    bool takesOver = false;
    g_outside.startProgram = [&](std::span<const uint8_t> image)
    {
        const Published* const program = FindPublished(FC_FILE_PROGRAM, image);
        if (program)
            s_lasting.program = IdNumber(program->file.version);
        return takesOver = program != nullptr;
    };

    Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    FileSetDefaultArchive(archive.get());
    static std::array<const char*, IN_STRING_COUNT> s_texts;
    s_texts.fill("Kyrovan");
    InInitialize(s_texts, {});
    DnInitialize(true);
    outcome.goesOn = DnStart({});
    const uint32_t start = OutsideNow();
    outcome.seconds += start / 1000.0;
    if (outcome.goesOn)
        PlayOn(outcome, scenario.patience);
    outcome.secondsMore = (OutsideNow() - start) / 1000.0;
    FcStop();
    g_outside.end = 0;
    LookAtFiles(archive.get(), outcome);
    archive.reset();
    ExeShutdown();
    for (const auto& server : servers)
        outcome.mostSent = std::max(outcome.mostSent, server->MostSent());
    outcome.hasEnded = checks.Take() == 0;
    if (!outcome.hasEnded)
        std::cerr << "A check failed: " << checks.Last() << '\n';
    return takesOver;
}

// As a player sees it: programs hand over to each other.
Outcome Start(const Scenario& scenario)
{
    s_lasting.outcome = {};
    for (bool takesOver = true; takesOver;)
    {
        s_lasting.outcome.hasEnded = false;
        const pid_t process = fork();
        if (process == 0)
            _exit(RunProgram(scenario));
        int status = 0;
        waitpid(process, &status, 0);
        // One that crashes may end with 1, too.
        takesOver = s_lasting.outcome.hasEnded && WIFEXITED(status) && WEXITSTATUS(status) == 1;
    }
    return s_lasting.outcome;
}

// ------------------------------------------------------------------------------------------------ what must hold

struct Limits
{
    double first = 900;     // seconds; some servers send just enough not to be left for minutes
    double next = 60;       // among the same servers, once it is known which one is of use
};

std::string Judge(const Outcome& outcome, double mostSeconds, int leastState)
{
    return !outcome.hasEnded                   ? "never ends, or crashes"
           : !outcome.isGenuine                ? "leaves forged files"
           : !outcome.goesOn                   ? "doesn't lead to the log-in"
           : outcome.isOutdated                ? ""
           : outcome.state < leastState        ? "leads to older files"
           : outcome.seconds > mostSeconds     ? "takes " + std::to_string(outcome.seconds) + " s"
           : outcome.secondsMore > mostSeconds ? "takes " + std::to_string(outcome.secondsMore) + " s after the log-in"
           : outcome.mostSent > 8              ? "fetches a file again and again"
                                               : "";
}

void UseSettings()
{
    static const TestProgramKey s_key(TestRoot(), "[Servers]\nDomain=nowhere\nTopLevel=test\n");
    PublishedIn(0);
}

// Empty when all is well.
std::string Play(const Scenario& scenario, const Limits& limits)
{
    UseSettings();
    const TestRoot root;
    s_lasting = {};
    const Traits& honest = scenario.servers[0];
    const auto startAlone = [&](int state) {
        return Start({.state = static_cast<uint32_t>(state), .servers = {{honest.name, honest.latency}}});
    };
    if (scenario.before >= 0)
        startAlone(scenario.before);

    s_lasting.publishedAt = scenario.publishedAt;
    const int before = std::max(scenario.before, 0);
    if (const std::string fault = Judge(Start(scenario), limits.first, before); !fault.empty())
        return "the start " + fault;
    s_lasting.publishedAt = 0;
    if (scenario.publishedAt)     // perhaps nobody had heard of it then
        Start(scenario);
    if (const std::string fault = Judge(Start(scenario), limits.next, before); !fault.empty())
        return "the next start " + fault;
    if (const std::string fault =
            Judge(startAlone(static_cast<int>(scenario.state)), 20, static_cast<int>(scenario.state));
        !fault.empty())
        return "the start with the honest server alone " + fault;
    return "";
}

// The same fault with as little as possible.
Scenario Reduce(Scenario scenario, const std::string& fault)
{
    const std::string kind = fault.substr(0, fault.find("takes"));
    const auto attempt = [&](auto&& change)
    {
        Scenario smaller = scenario;
        change(smaller);
        const bool isSame = Play(smaller, {}).starts_with(kind);
        if (isSame)
            scenario = smaller;
        return isSame;
    };
    for (size_t i = scenario.servers.size(); --i > 0;)
        attempt([&](Scenario& one) { one.servers.erase(one.servers.begin() + static_cast<ptrdiff_t>(i)); });
    for (size_t i = 0; i < scenario.servers.size(); ++i)
        for (size_t f = scenario.servers[i].faults.size(); f-- > 0;)
        {
            const auto leaveOut = [&](Scenario& one)
            { one.servers[i].faults.erase(one.servers[i].faults.begin() + static_cast<ptrdiff_t>(f)); };
            const auto makeConstant = [&](Scenario& one)
            {
                one.servers[i].faults[f].from = 0;
                one.servers[i].faults[f].times = ALWAYS;
            };
            if (!attempt(leaveOut) && i != 0)
                attempt(makeConstant);
        }
    attempt([](Scenario& one) { one.publishedAt = 0; });
    attempt([](Scenario& one) { one.before = -1; });
    return scenario;
}

Scenario MakeScenario(uint32_t seed)
{
    std::mt19937 random(seed);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    const auto oneOf = [&](const auto& list) { return list[below(std::size(list))]; };
    constexpr uint32_t LATENCIES[] = {20, 60, 150, 250, 400, 1, 5}, MOMENTS[] = {10, 50, 200, 700, 3000, 12000};
    constexpr Deed BREAKS[] = {SILENT, HANGS_UP, HANGS_UP_AMID, HANGS_UP_AFTER, SLOW};

    Scenario scenario;
    scenario.state = 1 + below(STATES - 1);
    scenario.before = static_cast<int>(below(scenario.state + 2)) - 1;
    if (scenario.before < static_cast<int>(scenario.state) && !below(3))
        scenario.publishedAt = oneOf(MOMENTS);
    scenario.servers = {{below(12), LATENCIES[below(5)]}};
    if (!below(4))
        scenario.servers[0].faults = {{static_cast<Step>(TABLE + below(3)), oneOf(BREAKS), below(3), 1}};
    for (uint32_t others = 1 + below(4); others-- > 0;)
    {
        Traits one = {below(12), oneOf(LATENCIES)};
        if (scenario.servers.size() > 1 && !below(3))     // they may belong together
            one.faults = scenario.servers.back().faults;
        else
            for (uint32_t faults = 1 + below(3); faults-- > 0;)
            {
                const auto step = static_cast<Step>(below(STEPS));
                one.faults.push_back(
                    {step, oneOf(DeedsAt(step)), below(4) ? 0 : below(4), below(3) ? ALWAYS : 1 + below(4)});
            }
        scenario.servers.push_back(one);
    }
    return scenario;
}

class AnyStarts : public testing::TestWithParam<uint32_t>
{
};
}

TEST(Starts, GetPastRareMixtures)
{
    const struct
    {
        const char* what;
        Scenario scenario;
        Limits limits;
    } cases[] = {
        {"one doesn't answer, and the sound one is of its group",
         {-1, 1, 0, {{9, 20}, {1, 1, {{CONNECT, SILENT}}}}},
         {.next = 2}},
        {"two don't answer, and the sound one is far away",
         {-1, 1, 0, {{0, 250}, {2, 1, {{CONNECT, SILENT}}}, {2, 1, {{CONNECT, SILENT}}}}},
         {.next = 2}},
        {"two speak of a program that nobody has, and the quickest skips files",
         {-1,
          1,
          0,
          {{7, 400},
           {3, 400, {{ANNOUNCE, HIGHER_PROGRAM}}},
           {0, 400, {{ANNOUNCE, HIGHER_PROGRAM}}},
           {6, 1, {{CONTENT, SKIPS}}}}},
         {}},
        {"the line to the sound one breaks, and the other one has neither a table nor a program",
         {-1, 2, 0, {{0, 400, {{TABLE, HANGS_UP_AMID, 0, 1}}}, {3, 150, {{TABLE, OLD}, {PROGRAM, DAMAGED}}}}},
         {}},
        {"a file comes damaged, and then there is a newer version",
         {0, 2, 0, {{0, 20}, {1, 1, {{ANNOUNCE, OLD}, {CONTENT, OTHER, 1}}}}},
         {}},
        {"the sound one is slow to announce itself",
         {-1, 2, 0, {{9, 60, {{ANNOUNCE, SLOW}}}, {4, 250, {{CONTENT, OTHER}}}}},
         {}},
        {"the line to the sound one breaks once, and the other one is slow to announce itself",
         {-1, 1, 0, {{7, 20, {{CONTENT, HANGS_UP, 0, 1}}}, {3, 20, {{ANNOUNCE, SLOW}}}}},
         {.next = 2}},
        {"seven have a damaged table",
         {-1,
          2,
          0,
          {{0, 400},
           {1, 1, {{TABLE, DAMAGED}}},
           {2, 1, {{TABLE, DAMAGED}}},
           {3, 1, {{TABLE, DAMAGED}}},
           {4, 1, {{TABLE, DAMAGED}}},
           {5, 1, {{TABLE, DAMAGED}}},
           {6, 1, {{TABLE, DAMAGED}}},
           {7, 1, {{TABLE, DAMAGED}}}}},
         {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Play(c.scenario, c.limits), "") << c.what;
}

// Who doesn't wait until the client looks for another server by itself would else never get in.
TEST(Starts, BeginWithAnotherServerWhereThePlayerHasGivenUp)
{
    UseSettings();
    const struct
    {
        Deed deed;
        uint32_t patience;
    } cases[] = {{TRICKLES, 40000}, {HANGS_UP, 8000}};
    for (const auto& c : cases)
    {
        const TestRoot root;
        s_lasting = {};
        const Scenario scenario = {.servers = {{0, 250}, {1, 60, {{CONTENT, c.deed, 3}}}}, .patience = c.patience};
        EXPECT_GE(Start(scenario).secondsMore * 1000, c.patience) << c.deed;
        EXPECT_LT(Start(scenario).secondsMore, 5) << c.deed;
    }
}

TEST(Starts, WaitOnceForAServerThatHasDoneWellAndIsSilentNow)
{
    UseSettings();
    const TestRoot root;
    s_lasting = {};
    Start({.servers = {{0, 20, {{CONNECT, REFUSES}}}, {1, 250}}});
    const Scenario scenario = {.servers = {{0, 250}, {1, 60, {{ANNOUNCE, SILENT}}}}, .patience = 20000};
    EXPECT_FALSE(Start(scenario).goesOn);
    EXPECT_TRUE(Start(scenario).goesOn);
}

// KY_SEEDS=NUMBER tries so many in place of a few, and KY_START=NUMBER tells what happens in the one with that seed.
TEST_P(AnyStarts, GetPastOtherServers)
{
    if (const char* const seed = std::getenv("KY_START"))
    {
        LogAddSink(Trace);
        const Scenario scenario = MakeScenario(static_cast<uint32_t>(std::atoi(seed)));
        EXPECT_EQ(Play(scenario, {}), "") << scenario;
        return LogRemoveSink(Trace);
    }
    const char* const given = std::getenv("KY_SEEDS");
    const uint32_t count = given ? static_cast<uint32_t>(std::atoi(given)) : 50;
    for (uint32_t seed = GetParam() * count; seed < (GetParam() + 1) * count; ++seed)
    {
        const Scenario scenario = MakeScenario(seed);
        if (const std::string fault = Play(scenario, {}); !fault.empty())
            ADD_FAILURE() << "seed " << seed << ": " << fault << ", as in " << Reduce(scenario, fault);
    }
}
INSTANTIATE_TEST_SUITE_P(Seeds, AnyStarts, testing::Range(0u, 4u));
