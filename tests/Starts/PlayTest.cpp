// What comes after the start, among the same file servers: the player goes from map to map, opens windows, and gives up loading
// screens. He must get onto each map, and have all files in the end.
#include "Base/rtl/ByteReader.h"
#include "Client/ClientRun.h"
#include "Client/Mission/MsCliInt.h"
#include "Download/Client/DnBloat.h"
#include "Download/Dn/DnApi.h"
#include "Events/MissionEvents.h"
#include "Messages/ManifestKind.h"
#include "Starts/Scenario.h"
#include "Text/Const/ConstManifest.h"

namespace
{
// In place of the game server and of the screens; what is between them is the client's own.
class Player : public ClientRun
{
public:
    Player(const Scenario& scenario, Outcome& outcome) : m_scenario(scenario), m_outcome(outcome)
    {
        static const DnExpander s_map(
            DN_CHUNKED_MAP, [](FileId, std::span<const uint8_t>, Array<uint8_t>&, DnExpandState*) { return true; });
        Heard::Answer<MapWanted>(
            [](MapWanted& event)
            {
                DnSetMode(DnMode::MAP);
                event.isLoaded = FindPublished(event.join->mapFile, FileContent(event.join->mapFile).Bytes());
            });
        Choose(DnMode::PREGAME);
    }

    // False when he has to start the game anew, or does so by himself.
    bool Do(char deed)
    {
        switch (deed)
        {
        case 'w':     // windows open
            for (const FileId file : FilesOf(WINDOWS))
                DnRequestFiles({&file, 1}, DN_HIGH);
            return true;
        case 's':     // a scene
            DnSetSuspended(true);
            Wait(20000);
            DnSetSuspended(false);
            return true;
        case 'c':     // a new character
            DnReleaseRequests();
            Choose(DnMode::CREATION);
            return true;
        case 'p':
            Wait(60000);
            return true;
        case 'l':     // until lines are lost that nobody uses
            Wait(400000);
            return true;
        case 'n':     // the server has another map fetched ahead
            WantFiles(MANIFEST_FOR_LATER, m_next);
            return true;
        case 'e':     // Escape, when the loading screen lasts
            Travel(m_next++ % MAPS, 20000);
            return true;
        default:
            return Travel(static_cast<uint32_t>(deed - '0'), m_scenario.patience);
        }
    }

    void WaitForAll()
    {
        constexpr uint32_t MOST_MS = 600000;
        for (const uint32_t start = OutsideNow(); !DnIsOutdated() && OutsideNow() - start < MOST_MS;)
            if (Frame() == DnState::LOADING)
                return;
    }

private:
    void TestBody() override {}

    // Whoever shows progress also tells those who wait.
    DnState Frame()
    {
        ExeSleep(30);
        DnUpdate();
        return DnGetProgressInfo().state;
    }
    void Wait(uint32_t ms)
    {
        for (const uint32_t start = OutsideNow(); OutsideNow() - start < ms;)
            Frame();
    }

    void Choose(DnMode mode)
    {
        DnTrackBegin(false, false);
        DnSetMode(mode);
        Wait(3000);
    }

    void WantFiles(uint32_t kind, uint32_t place)
    {
        std::vector<FileId> files(ConstManifestGet(MANIFEST_GAME).begin(), ConstManifestGet(MANIFEST_GAME).begin() + 3);
        std::ranges::copy(FilesOf(place), std::back_inserter(files));
        Bytes bytes;
        ByteWriter out(bytes);
        out.U16(static_cast<uint16_t>(files.size()));
        out.U32(IdNumber(files[0]));
        for (size_t i = 1; i < files.size(); ++i)
        {
            out.U8(0xFF);
            out.U32(IdNumber(files[i]) - IdNumber(files[i - 1]));
        }
        In::ManifestPiece piece{};
        piece.bytes.Assign(bytes);
        Receive(In::ManifestBuffer{.buffer = MS_MANIFEST_FILES});
        Receive(piece);
        Receive(In::ManifestRequest{.kind = kind, .map = MapId{place + 1}, .value = 1});
    }

    // Where he doesn't get to, he is back among his characters.
    bool Travel(uint32_t place, uint32_t patience)
    {
        if (place == LATER_MAP && m_scenario.state == (g_lasting.publishedAt != 0))
            return true;
        MsFilesEndPhase();
        MsCliReset();
        ForgetSent();
        DnReleaseRequests();
        DnTrackBegin(true, true);
        DnSetMode(DnMode::LOADING);
        Wait(100);
        Enter(place % 2, PlayerId(1), MapId{place + 1});
        WantFiles(MANIFEST_FOR_ENTERING, place);
        const uint32_t start = OutsideNow();
        while (!IsNext<Out::MapFilesDone>() && OutsideNow() - start < patience && Frame() != DnState::OUTDATED)
            ;
        m_outcome.waited += (OutsideNow() - start) / 1000.0;
        if (IsNext<Out::MapFilesDone>())
        {
            ForgetSent();
            Receive(In::MapJoin{.instance = {.player = PlayerId(1), .map = MapId{place + 1}, .kind = place % 2},
                                .mapFile = FilesOf(place)[0]});
            if (!IsNext<Out::MapFailed>())
            {
                DnTrackBegin(false, false);
                Wait(5000);
                return true;
            }
        }
        else if (patience == m_scenario.patience && place % 2)
            return false;     // the game ends in front of the loading screen
        else
            DnStopWaiting();
        MsFilesEndPhase();
        Choose(DnMode::PREGAME);
        return false;
    }

    const Scenario& m_scenario;
    Outcome& m_outcome;
    uint32_t m_next = 0;     // map
};
}

std::shared_ptr<void> PlayAll(const Scenario& scenario, Outcome& outcome)
{
    const auto player = std::make_shared<Player>(scenario, outcome);
    outcome.hasPlayed = std::ranges::all_of(scenario.deeds, [&](char deed) { return player->Do(deed); });
    if (outcome.hasPlayed)
        player->WaitForAll();
    outcome.hasPlayed &= !DnIsOutdated();     // else the next map would tell him so
    return player;
}

namespace
{
std::string Judge(const Outcome& outcome, int leastState)
{
    return !outcome.hasEnded                                 ? "never ends, or crashes"
           : !outcome.isGenuine                              ? "leaves forged files"
           : outcome.hasPlayed && outcome.state < leastState ? "lacks files in the end"
                                                             : "";
}

// Each start brings him to more maps, and the last one to all of them. A server that isn't of use may cost him time once.
std::string Play(const Scenario& scenario)
{
    constexpr uint32_t MOST_STARTS = 12;
    constexpr double MOST_SECONDS = 40, MOST_FOR_SERVER = 250;
    const FreshMachine machine;
    const int before = std::max(scenario.before, 0);
    if (scenario.before >= 0)
        Start({.state = static_cast<uint32_t>(before),
               .servers = {{scenario.servers[0].name, scenario.servers[0].latency}}});
    g_lasting.publishedAt = scenario.publishedAt;
    std::vector<std::string> tours = {"w0", "w12", "34", "56", "w01234567"};
    Scenario now = scenario;
    double waited = 0;
    for (uint32_t starts = 0; starts < MOST_STARTS; ++starts)
    {
        now.deeds = (starts ? "" : scenario.deeds) + tours.front();
        const Outcome outcome = Start(now, PlayAll);
        waited += outcome.waited;
        if (const std::string fault = Judge(outcome, tours.size() == 1 ? before : -1); !fault.empty())
            return "playing " + fault;
        if (waited > MOST_SECONDS + MOST_FOR_SERVER * static_cast<double>(scenario.servers.size() - 1))
            return "playing takes " + std::to_string(waited) + " s in front of loading screens";
        if (!outcome.hasPlayed)
            continue;
        if (tours.size() == 1)
            return "";
        tours.erase(tours.begin());
        g_lasting.publishedAt = 0;
    }
    return "playing never gets onto each map";
}

class AnyPlay : public testing::TestWithParam<uint32_t>
{
};
}

TEST_P(AnyPlay, GetsOntoEachMap)
{
    TryScenarios(GetParam(), Play, "0123wsepcnl");
}
INSTANTIATE_TEST_SUITE_P(Seeds, AnyPlay, testing::Range(0u, 4u));

TEST(Play, GetsPastRareMixtures)
{
    const struct
    {
        const char* what;
        Scenario scenario;
    } cases[] = {
        {"one holds back maps, and the player presses Escape and starts the game anew each time",
         {-1, 1, 0, {{1, 400}, {11, 1, {{MAP_FILE, SKIPS}}}}, 27000}},
        {"the same, and the line to the sound one has broken once",
         {-1, 1, 0, {{1, 1, {{CONTENT, HANGS_UP, 0, 1}}}, {3, 250, {{MAP_FILE, SKIPS}}}}, 27000}},
        {"there is a new version, for which the sound one hangs up when it's asked for old files, and the other one is "
         "slow",
         {-1, 1, 70000, {{7, 60}, {11, 60, {{MAP_ITSELF, TRICKLES}}}}, ~0u, "epes"}},
        {"one is slow to send maps, but not for long enough to be left in any one start",
         {-1, 1, 0, {{3, 250}, {10, 60, {{MAP_ITSELF, TRICKLES}}}}}},
        {"a new version comes out, and one speaks of a still newer table",
         {-1,
          2,
          8000,
          {{6, 400},
           {10, 150, {{CONNECT, ONLY_80}, {ANNOUNCE, HIGHER_TABLE}, {TABLE, OLD}}},
           {9, 150, {{CONNECT, ONLY_80}}}}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Play(c.scenario), "") << c.what;
}

// Some networks forget lines that are quiet for a minute, and tell nobody.
TEST(Play, GoesOnAfterPauses)
{
    const FreshMachine machine;
    const Scenario scenario = {.servers = {{0, 60, {{CONNECT, STALLS}}}}, .deeds = "0p1p2"};
    EXPECT_LT(Start(scenario, PlayAll).waited, 5);
}

// A quick server lets the player wait at each new map, and sends the rest of it at once.
TEST(Play, LeavesAServerThatIsLateWithEachMap)
{
    constexpr double LATE_SECONDS = 11, OTHER_SECONDS = 5;
    const struct
    {
        const char* what;
        std::vector<Fault> ofSound;
        int times;     // that the player waits
        const char* first = "0";
    } cases[] = {
        {"beside a sound one", {}, 1},
        {"the sound one was away when the first start began", {{CONNECT, HANGS_UP, 0, 1}}, 2},
        {"the same, and then the quick one sends much in play", {{CONNECT, HANGS_UP, 0, 1}}, 2, "0wp"},
        {"the line to the sound one breaks in play", {{WINDOW_FILE, HANGS_UP, 0, 1}}, 2, "0wp"},
    };
    for (const auto& c : cases)
    {
        const FreshMachine machine;
        double waited = 0;
        for (const char* const map : {c.first, "1", "2", "4", "5", "6"})
            waited +=
                Start({.servers = {{3, 250, c.ofSound}, {10, 60, {{MAP_ITSELF, LATE}}}}, .deeds = map}, PlayAll).waited;
        EXPECT_LT(waited, c.times * LATE_SECONDS + OTHER_SECONDS) << c.what;
    }
}

TEST(Play, IsNotHeldUpForLongWhereTheSoundServerHasFailed)
{
    const struct
    {
        const char* what;
        Scenario scenario;
    } cases[] = {
        {"it was late once, and its line breaks, while the other one only trickles",
         {.servers = {{0, 60, {{MAP_ITSELF, LATE, 0, 1}, {MAP_ITSELF, HANGS_UP, 1, 1}, {MAP_ITSELF, HANGS_UP, 3, 1}}},
                      {1, 250, {{MAP_FILE, TRICKLES}}}},
          .deeds = "012wp4"}},
        {"the same, and the other one is quicker",
         {.servers = {{0, 250, {{MAP_ITSELF, LATE, 0, 1}, {MAP_ITSELF, HANGS_UP, 1, 1}}},
                      {1, 60, {{CONTENT, HANGS_UP, 0, 2}, {MAP_ITSELF, TRICKLES}}}},
          .deeds = "0124"}},
        {"its name was unknown at first, and the other one holds up a map",
         {.servers = {{0, 60, {{LOOKUP, REFUSES, 0, 1}}}, {1, 60, {{MAP_ITSELF, FORGES, 0, ALWAYS, 2900000, 1000}}}},
          .deeds = "0"}},
        {"it was away at first, and the other one is late with each map",
         {.servers = {{3, 250, {{CONNECT, HANGS_UP, 0, 1}}}, {10, 60, {{MAP_ITSELF, LATE}}}}, .deeds = "0124567"}},
    };
    for (const auto& c : cases)
    {
        const FreshMachine machine;
        const Outcome outcome = Start(c.scenario, PlayAll);
        EXPECT_TRUE(outcome.hasPlayed) << c.what;
        EXPECT_LT(outcome.waited, 40) << c.what;
    }
}

TEST(Play, GetsALargeMapAsFastAsASlowLineAllows)
{
    constexpr uint32_t SPEED = 24000;
    const FreshMachine machine(true);
    const Outcome outcome = Start({.servers = {{0, 60}, {1, 250}}, .deeds = "2", .speed = SPEED}, PlayAll);
    const double least = static_cast<double>(PublishedIn(0).at(IdNumber(FilesOf(2)[0])).content.size()) / SPEED;
    EXPECT_GE(outcome.waited, least);
    EXPECT_LT(outcome.waited, 1.2 * least) << "the line is idle until the server hears that a window has come";
}

// No file tells what it's worth before it is whole, and a slow line takes as long.
TEST(Play, DoesntWaitForLargeFalseFiles)
{
    constexpr Fault FALSE_MAP = {MAP_ITSELF, FORGES, 0, ALWAYS, 2900000, 18000},
                    FALSE_PROGRAM = {PROGRAM, FORGES, 0, ALWAYS, 8000000, 18000};
    const std::vector<Fault> FALSE_TABLE = {{ANNOUNCE, HIGHER_TABLE}, {TABLE, FORGES, 0, ALWAYS, 60000000, 18000}};
    const struct
    {
        const char* what;
        Scenario scenario;
        double most;     // seconds beyond those with the sound server alone
    } cases[] = {
        {"a map", {.servers = {{0, 60}, {1, 5, {FALSE_MAP}}}, .deeds = "02"}, 10},
        {"the program", {.state = 2, .servers = {{0, 60}, {1, 5, {FALSE_PROGRAM}}}, .deeds = "0"}, 10},
        {"one that tells of few bytes, and sends next to none of them",
         {.servers = {{0, 60}, {1, 5, {{MAP_ITSELF, FORGES, 0, ALWAYS, 20000, 200}}}}, .deeds = "2", .speed = 64000},
         15},
        {"five hold up maps on a slow line",
         {.servers = {{0, 60},
                      {1, 5, {{MAP_ITSELF, TRICKLES}}},
                      {2, 5, {{MAP_ITSELF, TRICKLES}}},
                      {3, 5, {{MAP_ITSELF, TRICKLES}}},
                      {4, 5, {{MAP_ITSELF, TRICKLES}}},
                      {5, 5, {{MAP_ITSELF, TRICKLES}}}},
          .deeds = "025",
          .speed = 48000},
         50},
        {"three have a newer table of which they never send all, and a slow line brings large files",
         {.servers = {{0, 60}, {1, 5, FALSE_TABLE}, {2, 250, FALSE_TABLE}, {3, 250, FALSE_TABLE}},
          .deeds = "2",
          .speed = 24000},
         20},
        {"the line breaks when another server has nearly brought a map",
         {.servers = {{0, 60}, {1, 5, {{MAP_ITSELF, HANGS_UP_AMID, 0, ALWAYS, 12000, 300}}}},
          .deeds = "2",
          .speed = 64000},
         10},
        {"a map that the player has given up",
         {.servers = {{0, 60}, {1, 5, {{MAP_ITSELF, TRICKLES}}}}, .deeds = "e1", .speed = 24000},
         -20},     // the sound one still sends it in front of the next
    };
    for (const auto& c : cases)
    {
        const auto wait = [](const Scenario& scenario)
        {
            const FreshMachine machine(true);
            const Outcome outcome = Start(scenario, PlayAll);
            EXPECT_TRUE(outcome.hasPlayed);
            return outcome.seconds + outcome.waited;
        };
        Scenario alone = c.scenario;
        alone.servers.resize(1);
        EXPECT_LT(wait(c.scenario), wait(alone) + c.most) << c.what;
    }
}

// While it isn't known yet that its file is false, sound ones are asked for the same, and may bring it.
TEST(Play, IsNotHeldUpByQuickFalseFiles)
{
    constexpr uint32_t BUSY_MS = 500;
    constexpr Fault FALSE_MAP = {MAP_ITSELF, FORGES, 0, ALWAYS, 20000, 200000},
                    SLOW_MAP = {MAP_ITSELF, FORGES, 0, ALWAYS, 2900000, 1000};
    const struct
    {
        const char* what;
        bool hasLargeFiles;
        uint32_t latency, speed;
    } cases[] = {
        {"the sound one brings it meanwhile", false, 20, 0},
        {"the sound one is at it", true, 70, 64000},
    };
    for (const auto& c : cases)
    {
        const FreshMachine machine(c.hasLargeFiles);
        const Outcome outcome = Start({.servers = {{0, 60}, {1, c.latency, {FALSE_MAP}}, {2, 5, {SLOW_MAP}}},
                                       .deeds = "0",
                                       .speed = c.speed,
                                       .busy = BUSY_MS},
                                      PlayAll);
        EXPECT_TRUE(outcome.hasPlayed) << c.what;
        EXPECT_LT(outcome.waited, 40) << c.what;
    }
}

// Beside a slow one, which keeps it in the race.
TEST(Play, IsNotHeldUpByAServerThatSendsTooMuch)
{
    const FreshMachine machine(true);
    const Scenario scenario = {.servers = {{2, 60},
                                           {1, 1, {{MAP_ITSELF, TRICKLES}}},
                                           {0, 2, {{MAP_ITSELF, FORGES, 0, ALWAYS, 66000000, 20000000}}}},
                               .deeds = "2"};
    const Outcome outcome = Start(scenario, PlayAll);
    EXPECT_TRUE(outcome.hasPlayed);
    EXPECT_LT(outcome.waited, 50);
}

// The name of a better one leads nowhere any more.
TEST(Play, TakesABetterServerThoughTheBestIsGone)
{
    const FreshMachine machine;
    const Scenario scenario = {.servers = {{0, 250, {{ANNOUNCE, HANGS_UP, 0, 2}}},
                                           {1, 60, {{MAP_ITSELF, TRICKLES}}},
                                           {2, 100, {{LOOKUP, REFUSES, 1}}}},
                               .deeds = "0124"};
    Start({.servers = scenario.servers});
    const Outcome outcome = Start(scenario, PlayAll);
    EXPECT_TRUE(outcome.hasPlayed);
    EXPECT_LT(outcome.waited, 60);
}
