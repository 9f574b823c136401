// Somebody who plays: a machine of its own with the client and its data, whose screen is read, and who uses mouse and keys
// as people do:
//
//     ChildProcess client = LogIn(realm);
//     Click("Play");
//     EXPECT_TRUE(Sees("Loading"));
//
// With KY_PICTURES=FOLDER, See leaves its pictures there. With KY_PLAYS=windows it is the client for Windows that plays, and
// with KY_PLAYS_BACK=windows the one that plays recordings.
#pragma once

#include "Support/Picture.h"
#include "Support/Realm.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <functional>
#include <optional>
#include <thread>

inline bool WaitUntil(const std::function<bool()>& isSo)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(300);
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
inline bool QuitByKey()
{
    return Press("alt+F4");     // the window manager closes the window
}

// As a damaged file is found in the archive: empty.
inline void Damage(const std::filesystem::path& root, const std::string& file, const std::string& content = "")
{
    std::filesystem::create_directory(root / "damaged");
    std::ofstream(root / "damaged" / file, std::ios::binary) << content;
    const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string add = (programs / "archive").string() + " add " + (root / "Ky.dat").string() + " ";
    EXPECT_EQ(std::system((add + (root / "damaged").string() + " >/dev/null").c_str()), 0);
}

class Player : public testing::Test
{
protected:
    Player()
    {
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        std::filesystem::copy(programs / "Ky.dat", m_root / "Ky.dat");
        std::filesystem::create_directory(m_root / "home");
        Install(m_root / "", "KY_PLAYS");
    }

    ~Player() override { SwitchOff(m_root / ""); }

    // After a client for Windows was killed, its machine still writes files.
    static void SwitchOff(const std::filesystem::path& root)
    {
        if (!std::filesystem::exists(root / "wine"))
            return;
        std::system(("WINEPREFIX=" + (root / "wine").string() + " wineserver -k -w 2>/dev/null").c_str());
        // This made the folder anew in which the server listened, and the client's last process may be doing the same now.
        // Another user of the machine may have taken its name since: theirs stays.
        std::string server;
        std::error_code error;
        if (std::ifstream(root / "wine/wineserver") >> server && server.starts_with("wine-"))
            WaitUntil(
                [&]
                {
                    std::filesystem::remove_all("/tmp/" + server, error);
                    return error != std::errc::directory_not_empty;
                });
    }

    // The program of the system that the variable names.
    static void Install(const std::filesystem::path& root, const char* variable)
    {
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        const auto windows = programs / "../../windows/Kyrovan";
        std::filesystem::copy_file((IsWindows(variable) ? windows : programs) / "Ky.exe", root / "Ky.exe",
                                   std::filesystem::copy_options::overwrite_existing);
    }
    static bool IsWindows(const char* variable)
    {
        const char* system = std::getenv(variable);
        return system && system == std::string("windows");
    }

    // Sound goes nowhere, but takes its time.
    ChildProcess Start(std::vector<std::string> options, const std::string& variables = "")
    {
        return StartOn(m_root / "", std::move(options), variables);
    }
    // On a copy of the machine.
    ChildProcess StartOn(const std::filesystem::path& root, std::vector<std::string> options,
                         const std::string& variables = "")
    {
        const bool isWindows = std::ifstream(root / "Ky.exe").get() == 'M';     // as programs for it begin
        const std::string command = variables + " exec $MAY env ALSOFT_DRIVERS=null KY_ROOT=" + root.string() +
                                    " HOME=" + (root / "home").string() +
                                    (isWindows ? " LC_ALL=C.UTF-8" : " LC_ALL=en_US.UTF-8") + " \"$0\" \"$@\" 2>" +
                                    (m_root / "errors").string();
        if (!m_downloads)
            options.push_back("-nodownload");
        std::vector<std::string> program = {"/bin/sh", "-c", command, root / "Ky.exe"};
        if (isWindows)
            program.insert(program.end() - 1, Realm::ServersFolder() / "../tools/wine");
        options.insert(options.begin(), program.begin(), program.end());
        return ChildProcess(std::move(options));
    }

    ChildProcess LogIn(const Realm& realm, const std::string& password = "throw-away", uint32_t fps = 10)
    {
        return Start({"-authsrv=" + realm.AuthAddress(), "-oldauth", "-email=tester@example.test",
                      "-character=Test Hero", "-record=C:\\record", "-fps=" + std::to_string(fps)},
                     "KY_PASSWORD=" + password);
    }

    // What the client said in message boxes, and what a sanitizer found.
    std::string Errors() const { return m_root.Read("errors"); }

    // --- The screen ---

    Picture Photograph(const std::string& name = "screen") const
    {
        const std::string file = m_root / (name + ".ppm");
        EXPECT_EQ(std::system(("import -window root -depth 8 " + file).c_str()), 0);
        return Picture(file);
    }

    // Once it stands still: two pictures in a row are nearly the same.
    Picture See(const std::string& name) const
    {
        Picture last = Photograph(name);
        WaitUntil(
            [&]
            {
                const Picture next = Photograph(name);
                const bool isStill = PartThatDiffers(last, next) < 0.12;
                last = next;
                return isStill;
            });
        Keep(name);
        return last;
    }
    void Keep(const std::string& name) const
    {
        if (const char* folder = std::getenv("KY_PICTURES"))
            std::filesystem::copy_file(m_root / (name + ".ppm"), std::filesystem::path(folder) / (name + ".ppm"),
                                       std::filesystem::copy_options::overwrite_existing);
    }

    static constexpr int WIDTH = 1024, HEIGHT = 768;
    static double PartThatDiffers(const Picture& a, const Picture& b)
    {
        constexpr int STEP = 8, CLEARLY = 24;
        int differ = 0, all = 0;
        for (int y = 60; y < HEIGHT; y += STEP)
            for (int x = 0; x < WIDTH; x += STEP, ++all)
            {
                const Color p = a.At(x, y), q = b.At(x, y);
                differ += std::abs(p.r - q.r) + std::abs(p.g - q.g) + std::abs(p.b - q.b) > CLEARLY;
            }
        return static_cast<double>(differ) / all;
    }

    // Reads the screen until the words stand on it.
    bool Sees(const std::string& words) const
    {
        const bool sees = WaitUntil([&] { return Find(words).has_value(); });
        EXPECT_TRUE(sees) << words << "\nbut:\n" << m_root.Read("seen") << '\n' << m_root.Read("realm.log") << Errors();
        return sees;
    }

    // Which of them stands there first; empty when none comes.
    std::string SeesOneOf(const std::vector<std::string>& all) const
    {
        std::string seen;
        WaitUntil(
            [&]
            {
                for (const std::string& words : all)
                    if (seen.empty() && Find(words))
                        seen = words;
                return !seen.empty();
            });
        return seen;
    }

    // --- Mouse and keys ---

    void Click(const std::string& words) const
    {
        std::optional<Place> place;
        WaitUntil([&] { return (place = Find(words)).has_value(); });
        ASSERT_TRUE(place) << words << "\nbut:\n" << m_root.Read("seen");
        PointAt(place->x, place->y);
        EXPECT_TRUE(Do("sleep 0.3 click 1"));
    }
    static void PointAt(int x, int y) { EXPECT_TRUE(Do("mousemove " + std::to_string(x) + " " + std::to_string(y))); }
    static void Type(const std::string& text) { EXPECT_TRUE(Do("type --delay 60 '" + text + "'")); }
    static void Drag(int button, int x, int y)     // from where the mouse is
    {
        constexpr int STEPS = 6;
        EXPECT_TRUE(Do("mousedown " + std::to_string(button)));
        for (int i = 0; i < STEPS; ++i)
            EXPECT_TRUE(Do("mousemove_relative -- " + std::to_string(x / STEPS) + " " + std::to_string(y / STEPS) +
                           " sleep 0.3"));
        EXPECT_TRUE(Do("mouseup " + std::to_string(button)));
    }

    TestRoot m_root;
    bool m_downloads = false;     // else the archive is all that there is

private:
    struct Place
    {
        int x, y;
    };
    struct Word
    {
        std::string line, text;
        int left, top, width, height;
    };

    // Light text on dark ground is read best; one of the two levels has most words right.
    std::vector<Word> Read(const char* levels) const
    {
        constexpr double SCALE = 2.5;
        const std::string file = m_root / "read";
        const std::string read = "import -window root png:- | convert - -colorspace Gray -resize 250% -level " +
                                 std::string(levels) + " -negate png:- | OMP_THREAD_LIMIT=1 tesseract - " + file +
                                 " --psm 11 tsv 2>/dev/null";
        std::vector<Word> words;
        if (std::system(read.c_str()) != 0)
            return words;
        std::istringstream rows(m_root.Read("read.tsv"));
        std::string row;
        std::getline(rows, row);
        while (std::getline(rows, row))
        {
            std::vector<std::string> cells;
            std::istringstream fields(row);
            for (std::string cell; std::getline(fields, cell, '\t');)
                cells.push_back(cell);
            if (cells.size() < 12 || cells[11].find_first_not_of(' ') == std::string::npos)
                continue;
            const auto number = [&](size_t cell) { return static_cast<int>(std::atoi(cells[cell].c_str()) / SCALE); };
            words.push_back(
                {cells[2] + '.' + cells[3] + '.' + cells[4], cells[11], number(6), number(7), number(8), number(9)});
        }
        return words;
    }

    std::optional<Place> Find(const std::string& wanted) const
    {
        std::string seen;
        for (const char* levels : {"40%,90%", "55%,100%"})
        {
            const std::vector<Word> words = Read(levels);
            for (size_t first = 0; first < words.size(); ++first)
            {
                seen += words[first].text + ' ';
                std::string text = words[first].text;
                size_t last = first;
                while (text.size() < wanted.size() && last + 1 < words.size() &&
                       words[last + 1].line == words[first].line)
                    text += ' ' + words[++last].text;
                if (text.find(wanted) != 0)
                    continue;
                m_root.Write("seen", seen);
                const int right = words[last].left + words[last].width;
                return Place{(words[first].left + right) / 2, words[first].top + words[first].height / 2};
            }
            seen += '\n';
        }
        m_root.Write("seen", seen);
        return {};
    }
};
