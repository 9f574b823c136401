// What downloads cost a frame in which nothing arrives.

#include "Support/Allocations.h"
#include "Support/Figure.h"

#include "Base/rtl/Setting.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnInt.h"
#include "Win/File.h"

#include <filesystem>
#include <fstream>
#include <mutex>

BENCH(DnIdle)
{
    std::string folder = (std::filesystem::temp_directory_path() / "ky-bench-XXXXXX").string();
    Require(mkdtemp(folder.data()), "making a folder");
    std::ofstream(folder + "/Ky.ini") << "[Servers]\nDomain = kyrovan\n";
    WinSetRoot(folder);
    SettingUseFile(u"C:\\Ky.ini");
    DnInitialize(true);
    std::filesystem::remove_all(folder);
    Require(DnIsEnabled(), "the downloader is on");

    constexpr int FRAMES = 100'000;
    std::mutex mutex;
    CompareSpeed(
        "downloads, frames in which nothing arrives", 1.0,
        []
        {
            for (int frame = 0; frame < FRAMES; ++frame)
                Keep(DnUpdate());
        },
        [&]
        {
            for (int frame = 0; frame < FRAMES; ++frame)
            {
                const std::lock_guard guard(mutex);
                Keep(frame);
            }
        });
    PrintNone("downloads, frames in which nothing arrives, allocations", CountAllocations([] { DnUpdate(); }, 100), 0,
              "blocks");
}
