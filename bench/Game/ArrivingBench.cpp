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

// All that a frame takes counts, also what it waits for a lock that the download holds. Gives the seconds of one that is
// longer than nineteen of twenty, and adds those that come late for the file that they read.
double ShowFrames(const CrowdView& crowd, size_t& late)
{
    const QueueClock queue;
    std::vector<double> all;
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
                late += reading - (queue.Seconds() - before) > FRAME;
                crowd.ShowFrame();
            });
        all.push_back(seconds - (queue.Seconds() - before));
        ExeSleep(static_cast<uint32_t>(std::max(0.0, FRAME - seconds) * 1000));
    }
    const auto found = all.begin() + FRAMES * 19 / 20;
    std::nth_element(all.begin(), found, all.end());
    return *found;
}

uint32_t Received()
{
    FcProgress progress;
    FcGetProgress(progress);
    return progress.bytes;
}
}

// The very longest frames are the work of others on the machine, whether or not files arrive. What these hold up, they hold
// up several times a second, so it shows in one frame of twenty of each round, which is half a second; and others who are
// busy for a second or two spoil a few rounds, not all. What happens now and then, such as a read that waits while the disk
// takes what arrived, shows in the second figure.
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

    std::vector<double> with, without, ratios;
    size_t lateWith = 0, lateWithout = 0;
    ShowFrames(crowd, lateWithout);
    lateWithout = 0;     // the first ones make what the others have
    for (int round = 0; round < ROUNDS; ++round)
    {
        without.push_back(ShowFrames(crowd, lateWithout));
        const uint32_t before = Received();
        const uint32_t all = FcRequestFiles({}, FC_EVERYTHING | IN_PLAY);
        with.push_back(ShowFrames(crowd, lateWith));
        ratios.push_back(with.back() / without.back());
        Require(Received() > before && FcGetRequestStatus(all) != FcState::DONE, "files that arrive all the time");
        FcReleaseRequest(all);
        for (uint32_t last = 0; last != Received(); ExeSleep(100))
            last = Received();
    }
    FcStop();
    PrintFigure("the longest of twenty frames while files arrive, against that while none do", Median(with) * 1e6,
                Median(without) * 1e6, "us", Median(ratios), 1.25, Better::LOWER);
    PrintNone("frames that come late for a file while others arrive", lateWith, lateWithout, "frames");
}
