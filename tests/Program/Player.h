// Somebody who plays: a machine of its own with the client and its data, whose keys are pressed and whose screen is seen.
#pragma once

#include "Support/Picture.h"
#include "Support/Realm.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <functional>
#include <thread>

inline bool WaitUntil(const std::function<bool()>& isSo)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(100);
    while (!isSo())
    {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return true;
}

inline int Count(const std::string& text, const std::string& part)
{
    int count = 0;
    for (size_t at = 0; (at = text.find(part, at)) != text.npos; ++at)
        ++count;
    return count;
}

// What xdotool does, such as "key Return".
inline bool Do(const std::string& deed)
{
    return std::system(("xdotool " + deed).c_str()) == 0;
}
inline bool Press(const char* key)
{
    return Do(std::string("key ") + key);
}

class Player : public testing::Test
{
protected:
    Player()
    {
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        for (const char* file : {"Ky.exe", "Ky.dat"})
            std::filesystem::copy(programs / file, m_root / file);
        std::filesystem::create_directory(m_root / "home");
    }

    // The machine speaks German. Sound goes nowhere, but takes its time.
    ChildProcess Start(std::vector<std::string> options, const std::string& variables = "")
    {
        const std::string command = variables + " ALSOFT_DRIVERS=null HOME=" + (m_root / "home").string() +
                                    " LC_ALL=de_DE.UTF-8 exec \"$0\" \"$@\" 2>" + (m_root / "errors").string();
        options.insert(options.begin(), {"/bin/sh", "-c", command, m_root / "Ky.exe"});
        return ChildProcess(std::move(options));
    }

    ChildProcess LogIn(const Realm& realm, const std::string& password = "throw-away")
    {
        return Start({"-authsrv=" + realm.AuthAddress(), "-oldauth", "-email=tester@example.test",
                      "-password=" + password, "-character=Test Hero", "-record=C:\\record", "-fps=10"});
    }

    // What the client said in message boxes, and what a sanitizer found.
    std::string Errors() const { return m_root.Read("errors"); }

    Picture Photograph(const std::string& name = "screen") const
    {
        const std::string file = m_root / (name + ".ppm");
        EXPECT_EQ(
            std::system(
                ("window=$(xdotool search --name '^Kyrovan$') && import -window $window -depth 8 " + file).c_str()),
            0);
        return Picture(file);
    }

    TestRoot m_root;
};
