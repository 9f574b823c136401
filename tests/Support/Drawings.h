// The pictures that tools/gallery or tools/controls writes, in a folder of their own. Neither needs a display.
#pragma once

#include "Support/Picture.h"
#include "Support/TestRoot.h"

#include <cstdlib>

class Drawings
{
public:
    // It draws without threads, since other tests run beside it. Libraries of the host keep some memory to their end.
    explicit Drawings(const std::string& tool)
        : m_tool("env -u DISPLAY LP_NUM_THREADS=0 ASAN_OPTIONS=detect_leaks=0 LC_ALL=C.UTF-8 " +
                 (std::filesystem::read_symlink("/proc/self/exe").parent_path() / tool).string() + " ")
    {
    }

    void Draw(const std::string& names, const std::string& options = "") const
    {
        EXPECT_EQ(std::system((m_tool + options + " " + (m_root / "").string() + " " + names).c_str()), 0) << names;
    }

    // Every so many of all that the tool lists, for tests that run side by side.
    void DrawPart(int part, int parts, const std::string& options = "") const
    {
        const int first = part + 2;     // behind "Scenes:"
        Draw("$(" + m_tool + "-h 2>&1 | tail -n 1 | tr ' ' '\\n' | sed -n " + std::to_string(first) + "~" +
                 std::to_string(parts) + "p)",
             options);
    }

    Picture Get(const std::string& name) const { return Picture(m_root / (name + ".ppm")); }

private:
    const std::string m_tool;
    const TestRoot m_root;
};
