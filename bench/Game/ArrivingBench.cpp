// Whether one feels that files arrive while one plays.

#include "Download/FileServer.h"
#include "Game/CrowdView.h"
#include "Support/QueueClock.h"

#include "Download/Client/FcApi.h"
#include "Platform/Exe/ExeThread.h"

namespace
{
constexpr uint32_t PEOPLE = 200;
constexpr uint32_t FRAMES = 30;     // of each kind in a round
constexpr int ROUNDS = 20;
constexpr uint32_t FILES = 5000;     // more than arrive meanwhile
constexpr double LINE_BYTES_PER_SECOND = 4e6;
constexpr uint32_t THERE = 50;                   // from the beginning: the game reads one in each frame
constexpr uint32_t IN_PLAY = 1, AT_ONCE = 2;     // priorities

struct Frames
{
    double longest = 0;     // seconds
    size_t late = 0;        // for the file that they read
};

// All that a frame takes counts, also what it waits for a lock that the download holds.
Frames ShowFrames(const CrowdView& crowd)
{
    const QueueClock queue;
    Frames frames;
    for (uint32_t frame = 0; frame < FRAMES; ++frame)
    {
        const double before = queue.Seconds();
        const double seconds = SecondsOf(
            [&]
            {
                FcArchiveProcess();
                const double reading = SecondsOf(
                    [&] {
                        Require(!FileContent(FileId{FIRST_SERVED + frame % THERE}).Bytes().empty(),
                                "a file that is there");
                    });
                frames.late += reading - (queue.Seconds() - before) > FRAME;
                crowd.ShowFrame();
            });
        frames.longest = std::max(frames.longest, seconds - (queue.Seconds() - before));
        ExeSleep(static_cast<uint32_t>(std::max(0.0, FRAME - seconds) * 1000));
    }
    return frames;
}

uint32_t Received()
{
    FcProgress progress;
    FcGetProgress(progress);
    return progress.bytes;
}
}

// Each round has a longest frame. On a machine that does much else most of these are its work, so the calmest rounds are
// compared. What happens now and then, such as a read that waits while the disk takes what arrived, shows in the second
// figure.
BENCH(ArrivingInPlay)
{
    const ServedFiles served(FILES);
    const CrowdView crowd(PEOPLE);
    const Server server([&](int connection) { FileServer(connection, served, LINE_BYTES_PER_SECOND).Run(); });
    FcStart(nullptr, false);
    FindServer(server);
    std::vector<FileId> first;
    for (uint32_t i = 0; i < THERE; ++i)
        first.push_back(FileId{FIRST_SERVED + i});
    const uint32_t there = FcRequestFiles(first, AT_ONCE);
    while (FcGetRequestStatus(there) != FcState::DONE)
        ExeSleep(1);
    FcSetMode({.threshold = 1, .isThrottled = true, .window = 1});     // as in play
    ShowFrames(crowd);

    Frames with{INFINITY}, without{INFINITY};
    const auto add = [&crowd](Frames& all)
    {
        const Frames round = ShowFrames(crowd);
        all = {std::min(all.longest, round.longest), all.late + round.late};
    };
    for (int round = 0; round < ROUNDS; ++round)
    {
        add(without);
        const uint32_t before = Received();
        const uint32_t all = FcRequestFiles({}, FC_EVERYTHING | IN_PLAY);
        add(with);
        Require(Received() > before && FcGetRequestStatus(all) != FcState::DONE, "files that arrive all the time");
        FcReleaseRequest(all);
        for (uint32_t last = 0; last != Received(); ExeSleep(100))
            last = Received();
    }
    FcStop();
    PrintFigure("the longest frame of the calmest half second while files arrive, against that while none do",
                with.longest * 1e6, without.longest * 1e6, "us", with.longest / without.longest, 1.25, Better::LOWER);
    PrintNone("frames that come late for a file while others arrive", with.late, without.late, "frames");
}
