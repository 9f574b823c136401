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
    std::vector<double> seconds;
    size_t late = 0;     // for the file that they read

    // Longer than nineteen of twenty.
    double Long()
    {
        const auto found = seconds.begin() + static_cast<long>(seconds.size() * 19 / 20);
        std::nth_element(seconds.begin(), found, seconds.end());
        return *found;
    }
};

// All that a frame takes counts, also what it waits for a lock that the download holds.
void ShowFrames(const CrowdView& crowd, Frames& frames)
{
    const QueueClock queue;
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
        frames.seconds.push_back(seconds - (queue.Seconds() - before));
        ExeSleep(static_cast<uint32_t>(std::max(0.0, FRAME - seconds) * 1000));
    }
}

uint32_t Received()
{
    FcProgress progress;
    FcGetProgress(progress);
    return progress.bytes;
}
}

// The very longest frames are the work of others on the machine, whether or not files arrive. What these hold up, they hold
// up several times a second, so it shows in one frame of twenty. What happens now and then, such as a read that waits while
// the disk takes what arrived, shows in the second figure.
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

    Frames with, without;
    ShowFrames(crowd, without);
    without = {};     // the first ones make what the others have
    for (int round = 0; round < ROUNDS; ++round)
    {
        ShowFrames(crowd, without);
        const uint32_t before = Received();
        const uint32_t all = FcRequestFiles({}, FC_EVERYTHING | IN_PLAY);
        ShowFrames(crowd, with);
        Require(Received() > before && FcGetRequestStatus(all) != FcState::DONE, "files that arrive all the time");
        FcReleaseRequest(all);
        for (uint32_t last = 0; last != Received(); ExeSleep(100))
            last = Received();
    }
    FcStop();
    const double ours = with.Long(), rival = without.Long();
    PrintFigure("the longest of twenty frames while files arrive, against that while none do", ours * 1e6, rival * 1e6,
                "us", ours / rival, 1.25, Better::LOWER);
    PrintNone("frames that come late for a file while others arrive", with.late, without.late, "frames");
}
