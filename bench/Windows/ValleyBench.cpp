// The client for Windows, which Wine runs, beside the one of this system: on one display, with one realm.

#include "Platform/Evt/EvtApi.h"
#include "Platform/Evt/EvtRec.h"
#include "Support/Figure.h"
#include "Support/Player.h"

#include <span>

namespace
{
struct Times
{
    double step;      // seconds from the program's start to the first step
    double frame;     // milliseconds in the valley
};

class Walker : public Player
{
public:
    Times Walk()
    {
        constexpr auto STANDS = std::chrono::seconds(20);
        constexpr uint32_t NO_LIMIT = 1000;
        const Realm realm(m_root / "", "");
        Require(realm.WaitUntilReady(), "a realm");
        Times times = {};
        ChildProcess client = LogIn(realm, "throw-away", NO_LIMIT);
        // Who starts the program has Windows running, and another program of it has started this one.
        Require(WaitUntil([this] { return HasStarted(m_root / ""); }), "the program");
        times.step = SecondsOf(
            [&]
            {
                Require(realm.WaitFor("is logged in"), "a log-in");
                // Pressed so often that neither client waits for its player. The key to walk is nearly always down, since a
                // touch within one frame is no step.
                Require(Reaches(realm, "enters map", "key Return"), "the way into the valley");
                Require(Reaches(realm, "got walk_from", "keyup w keydown w"), "a step");
            });
        Require(Do("keyup w"), "a halt");
        std::this_thread::sleep_for(STANDS);
        Require(QuitByKey() && client.Wait() == 0, "an orderly end");
        times.frame = FrameOf(m_root.Read("record"), STANDS);
        return times;
    }

private:
    void TestBody() override {}

    // Its process is named after it, and knows its machine.
    static bool HasStarted(const std::filesystem::path& root)
    {
        const auto read = [](const std::filesystem::path& file)     // nothing of a process that ends meanwhile
        {
            std::ostringstream text;
            text << std::ifstream(file).rdbuf();
            return text.str();
        };
        return std::ranges::any_of(std::filesystem::directory_iterator("/proc"),
                                   [&](const auto& process)
                                   {
                                       return read(process.path() / "comm") == "Ky.exe\n" &&
                                              Count(read(process.path() / "environ"), "KY_ROOT=" + root.string());
                                   });
    }

    static bool Reaches(const Realm& realm, const char* line, const char* deed)
    {
        return WaitUntil([&] { return Do(deed) && Count(realm.Log(), line); });
    }

    // The middle one of the last frames.
    static double FrameOf(const std::string& recorded, std::chrono::milliseconds last)
    {
        std::span data(reinterpret_cast<const uint8_t*>(recorded.data()), recorded.size());
        Require(EvtRecReadHeader(data).valid, "a recording");
        std::vector<double> frames;
        for (EvtRecord record; EvtRecRead(data, record) == EvtRecResult::READ;)
            if (record.type == EvtType::FRAME)
                frames.push_back(reinterpret_cast<const EvtNumber*>(record.payload.data())->value);
        double sum = 0;
        size_t first = frames.size();
        while (first > 0 && sum < static_cast<double>(last.count()))
            sum += frames[--first];
        Require(first > 0, "frames");
        return Median({frames.begin() + static_cast<long>(first), frames.end()});
    }
};
}

BENCH(Valley)
{
    constexpr int ROUNDS = 3;
    const ChildProcess manager({"/usr/bin/openbox"});     // of windows, which closes them
    std::vector<double> steps[2], frames[2], stepRatios, frameRatios;
    for (int round = 0; round < ROUNDS; ++round)
    {
        for (const bool isWindows : {false, true})
        {
            setenv("KY_PLAYS", isWindows ? "windows" : "linux", 1);
            const Times times = Walker().Walk();
            steps[isWindows].push_back(times.step);
            frames[isWindows].push_back(times.frame);
        }
        stepRatios.push_back(steps[1].back() / steps[0].back());
        frameRatios.push_back(frames[1].back() / frames[0].back());
    }
    PrintFigure("a frame of the valley on Windows, against Linux", Median(frames[1]), Median(frames[0]), "ms",
                Median(frameRatios), 1.5, Better::LOWER);
    PrintFigure("from the program's start to the first step on Windows, against Linux", Median(steps[1]),
                Median(steps[0]), "s", Median(stepRatios), 2, Better::LOWER);
}
