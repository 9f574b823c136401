#include "Starts/Scenario.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnInt.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Install/InInstall.h"
#include "Support/CheckRecorder.h"
#include "Support/TestKey.h"
#include "Text/Const/ConstManifest.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <iostream>
#include <memory>
#include <random>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

FileId __wrap_DN_PROGRAM_VERSION{PROGRAMS[0]};
Lasting& g_lasting =
    *new (mmap(nullptr, sizeof(Lasting), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Lasting;

// ------------------------------------------------------------------------------------------------ one start

namespace
{
// Every file must be one that was signed once. The state is the newest one whose files are all there.
void LookAtFiles(HArchive archive, bool hasPlayed, Outcome& outcome)
{
    std::vector<StreamListRecord> streams;
    ExeFileListArchive(FileGetBackend(archive), streams);
    for (const StreamListRecord& stream : streams)
        if (IdNumber(stream.smallestId) >= FC_FIRST_SERVED_ID && stream.stream == 0)
            outcome.isGenuine &= FindPublished(FileId{IdNumber(stream.smallestId) & 0x7FFFFFFF},
                                               FileContent(stream.smallestId).Bytes()) != nullptr;
    const auto isThere = [=](const auto& one)
    {
        const FcFile& file = one.second.file;
        // The table may be put away until the next start.
        if (file.base == FC_FILE_DEPENDENCIES || (!hasPlayed && file.base >= FIRST_OF_PLACES))
            return true;
        return file.base == FC_FILE_PROGRAM ? g_lasting.program >= IdNumber(file.version)
                                            : std::ranges::equal(FileContent(file.base).Bytes(), one.second.content);
    };
    for (uint32_t state = STATES; state-- > 0;)
        if (std::ranges::all_of(PublishedIn(state), isThere))
        {
            outcome.state = static_cast<int>(state);
            break;
        }
}

// The log-in takes only the newest program. False when the player is told to start the game anew.
bool LogIn(uint32_t state)
{
    if (DnIsOutdated())
        return false;
    if (g_lasting.program >= PROGRAMS[state])
        return true;
    DnLeaveOldServer();
    return false;
}

// True when another program takes over.
bool RunProgram(const Scenario& scenario, PlayProc play)
{
    constexpr uint32_t LONGEST_MS = 60 * 60 * 1000;
    CheckRecorder checks;
    __wrap_DN_PROGRAM_VERSION = FileId{g_lasting.program};
    Outcome& outcome = g_lasting.outcome;
    std::vector<std::unique_ptr<FileServer>> servers;
    for (size_t i = 0; i < scenario.servers.size(); ++i)
    {
        servers.push_back(std::make_unique<FileServer>(
            scenario.servers[i], scenario.state - (g_lasting.publishedAt != 0), g_lasting.times[i]));
        g_outside.servers.push_back(servers.back().get());
    }
    if (g_lasting.publishedAt)
        OutsideAfter(g_lasting.publishedAt,
                     [&]
                     {
                         g_lasting.publishedAt = 0;
                         for (const auto& server : servers)
                             server->Publish();
                     });
    g_outside.clock = 0x7FFFF000 - 1009 * g_lasting.starts++;     // it changes its sign soon
    g_outside.end = LONGEST_MS;
    g_outside.patience = scenario.patience;
    g_outside.speed = scenario.speed;
    g_outside.busy = scenario.busy;
    g_outside.onEnd = [] { _exit(0); };
    bool takesOver = false;
    g_outside.startProgram = [&](std::span<const uint8_t> image)
    {
        const Published* const program = FindPublished(FC_FILE_PROGRAM, image);
        if (program)
            g_lasting.program = IdNumber(program->file.version);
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
    std::shared_ptr<void> player;
    if (outcome.goesOn)
        outcome.isOutdated = !LogIn(scenario.state - (g_lasting.publishedAt != 0));
    if (outcome.goesOn && !outcome.isOutdated)
        player = play(scenario, outcome);
    outcome.secondsMore = (OutsideNow() - start) / 1000.0;
    DnTrackEnd();
    FcStop();
    g_outside.end = 0;
    LookAtFiles(archive.get(), play != WaitForFiles, outcome);
    player.reset();
    archive.reset();
    ExeShutdown();
    for (const auto& server : servers)
        outcome.mostSent = std::max(outcome.mostSent, server->MostSent());
    outcome.hasEnded = checks.Last().empty();
    if (!outcome.hasEnded)
        std::cerr << "A check failed: " << checks.Last() << '\n';
    return takesOver;
}
}

std::shared_ptr<void> WaitForFiles(const Scenario& scenario, Outcome& outcome)
{
    DnSetMode(DnMode::PREGAME);
    DnTrackBegin(false, false);
    const uint32_t start = OutsideNow();
    for (DnState state = DnState::CONNECTING;
         state != DnState::LOADING && !outcome.isOutdated && OutsideNow() - start < scenario.patience; ExeSleep(30))
    {
        DnUpdate();
        state = DnGetProgressInfo().state;
        outcome.isOutdated = state == DnState::OUTDATED;
        if (state == DnState::LOADING)
            DnSetMode(DnMode::MAP);
    }
    return nullptr;
}

Outcome Start(const Scenario& scenario, PlayProc play)
{
    g_lasting.outcome = {};
    for (bool takesOver = true; takesOver;)
    {
        g_lasting.outcome.hasEnded = false;
        const pid_t process = fork();
        if (process == 0)
            _exit(RunProgram(scenario, play));
        int status = 0;
        waitpid(process, &status, 0);
        // One that crashes may end with 1, too.
        takesOver = g_lasting.outcome.hasEnded && WIFEXITED(status) && WEXITSTATUS(status) == 1;
    }
    return g_lasting.outcome;
}

FreshMachine::FreshMachine(bool hasLargeFiles)
{
    g_hasLargeFiles = hasLargeFiles;
    static const TestProgramKey s_key(TestRoot(), "[Servers]\nDomain=nowhere\nTopLevel=test\n");
    PublishedIn(0);     // else each process would sign it all anew
    m_root.emplace();
    g_lasting = {};
}

// ------------------------------------------------------------------------------------------------ many

std::ostream& operator<<(std::ostream& out, const Scenario& scenario)
{
    out << '{' << scenario.before << ", " << scenario.state << ", " << scenario.publishedAt << ", {";
    for (size_t i = 0; i < scenario.servers.size(); ++i)
        out << (i ? ", " : "") << Describe(scenario.servers[i]);
    out << '}';
    if (scenario.patience != ~0u)
        out << ", " << scenario.patience;
    else if (!scenario.deeds.empty() || scenario.speed)
        out << ", ~0u";
    if (!scenario.deeds.empty() || scenario.speed)
        out << ", \"" << scenario.deeds << '"';
    if (scenario.speed)
        out << ", " << scenario.speed;
    return out << '}';
}

namespace
{
Scenario MakeScenario(uint32_t seed, std::string_view deeds)
{
    std::mt19937 random(seed);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    const auto oneOf = [&](const auto& list) { return list[below(std::size(list))]; };
    constexpr uint32_t LATENCIES[] = {20, 60, 150, 250, 400, 1, 5}, MOMENTS[] = {10, 50, 200, 700, 3000, 12000};
    constexpr Deed BREAKS[] = {SILENT, HANGS_UP, HANGS_UP_AMID, HANGS_UP_AFTER, SLOW};

    const bool plays = !deeds.empty();     // then more files come
    const uint32_t times = plays ? 40 : 4, steps = plays ? STEPS : STEPS_OF_START;

    Scenario scenario;
    scenario.state = 1 + below(STATES - 1);
    scenario.before = static_cast<int>(below(scenario.state + 2)) - 1;
    if (scenario.before < static_cast<int>(scenario.state) && !below(3))
        scenario.publishedAt = oneOf(MOMENTS);
    scenario.servers = {{below(12), LATENCIES[below(5)]}};
    if (!below(4))
        scenario.servers[0].faults = {
            {static_cast<Step>(TABLE + below(plays ? 6 : 3)), oneOf(BREAKS), below(times), 1}};
    if (!below(4))
        scenario.servers[0].faults.push_back({LOOKUP, oneOf(DeedsAt(LOOKUP)), 0, 1});
    for (uint32_t others = 1 + below(plays ? 7 : 4); others-- > 0;)
    {
        Traits one = {below(12), oneOf(LATENCIES)};
        if (scenario.servers.size() > 1 && !below(3))     // they may belong together
            one.faults = scenario.servers.back().faults;
        else
            for (uint32_t faults = 1 + below(3); faults-- > 0;)
            {
                const auto step = static_cast<Step>(below(steps));
                one.faults.push_back(
                    {step, oneOf(DeedsAt(step)), below(4) ? 0 : below(times), below(3) ? ALWAYS : 1 + below(4)});
            }
        scenario.servers.push_back(one);
    }
    // The network that the player is on. Some cost each start more time than players below have.
    constexpr Fault NETWORKS[] = {{CONNECT, ONLY_80}, {CONNECT, ONLY_6112}, {LOOKUP, ELSEWHERE, 0, 1}, {LOOKUP, SLOW}};
    if (deeds.empty() && !below(3))
        for (const Fault network = oneOf(NETWORKS); Traits & server : scenario.servers)
            server.faults.insert(server.faults.begin(), network);
    if (plays)
    {
        for (uint32_t count = below(8); count-- > 0;)
            scenario.deeds += oneOf(deeds);
        if (scenario.before < static_cast<int>(scenario.state) && !below(4))
            scenario.publishedAt = 1000 * below(120);
        if (!below(3))
            scenario.patience = 1000 * (20 + below(60));
    }
    else if (!below(3))
        scenario.patience = 40000;
    return scenario;
}
}

Scenario Reduce(Scenario scenario, const std::string& fault, const PlayedProc& play)
{
    const std::string kind = fault.substr(0, fault.find("takes"));
    const auto attempt = [&](auto&& change)
    {
        Scenario smaller = scenario;
        change(smaller);
        const bool isSame = play(smaller).starts_with(kind);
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
    for (size_t i = scenario.deeds.size(); i-- > 0;)
        attempt([&](Scenario& one) { one.deeds.erase(i, 1); });
    attempt([](Scenario& one) { one.publishedAt = 0; });
    attempt([](Scenario& one) { one.patience = ~0u; });
    attempt([](Scenario& one) { one.before = -1; });
    return scenario;
}

void TraceLog(uint32_t, const char16_t* text)
{
    std::cout << OutsideNow() / 1000.0 << "  " << std::string(text, text + std::char_traits<char16_t>::length(text))
              << std::endl;
}

void TryScenarios(uint32_t part, const PlayedProc& play, std::string_view deeds)
{
    if (const char* const seed = std::getenv("KY_START"))
    {
        LogAddSink(TraceLog);
        const Scenario scenario = MakeScenario(static_cast<uint32_t>(std::atoi(seed)), deeds);
        EXPECT_EQ(play(scenario), "") << scenario;
        return LogRemoveSink(TraceLog);
    }
    const char* const given = std::getenv("KY_SEEDS");
    const uint32_t count = given ? static_cast<uint32_t>(std::atoi(given)) : 50;
    for (uint32_t seed = part * count; seed < (part + 1) * count; ++seed)
    {
        const Scenario scenario = MakeScenario(seed, deeds);
        if (const std::string fault = play(scenario); !fault.empty())
            ADD_FAILURE() << "seed " << seed << ": " << fault << ", as in " << Reduce(scenario, fault, play);
    }
}
