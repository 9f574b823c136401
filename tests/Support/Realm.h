// A realm of the test's own: the stand-in servers, on addresses that no other process uses.
#pragma once

#include "ChildProcess.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

class Realm
{
public:
    // The folder takes the client's settings, "Ky.ini", and "hosts". The text goes behind the sample world: faults, say. What
    // the file servers have lies in `content`, or else in a folder of that name in the first one: nothing beside that is the
    // test's own.
    Realm(const std::filesystem::path& folder, const std::string& worldText, const std::filesystem::path& content = {})
        : m_log(folder / "realm.log"),
          m_network("127." + std::to_string(100 + getpid() / 256 % 100) + "." + std::to_string(getpid() % 256)),
          m_process(Command(folder, worldText, content.empty() ? folder / "content" : content))
    {
    }

    // False when it isn't ready in time.
    bool WaitUntilReady() const { return WaitFor("The realm is ready"); }

    // For a line of its log with this text. It may have ended before: another user of the machine may have its addresses.
    bool WaitFor(const std::string& text) const
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(300);
        for (bool hasEnded = false; Log().find(text) == std::string::npos; hasEnded = m_process.HasEnded())
        {
            if (hasEnded || std::chrono::steady_clock::now() > end)
                return false;
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return true;
    }

    std::string Log() const
    {
        std::ostringstream text;
        text << std::ifstream(m_log).rdbuf();
        return text.str();
    }

    std::string AuthAddress() const { return m_network + ".3"; }

    // To who plays, as realm/say explains it.
    bool Say(const std::string& command) const
    {
        const std::string say = (ServersFolder() / "say").string();
        return std::system((say + " --network " + m_network + " '" + command + "'").c_str()) == 0;
    }

    // The program stands in a build folder below the project.
    static std::filesystem::path ServersFolder()
    {
        std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe");
        while (folder.has_relative_path() && !std::filesystem::exists(folder / "realm" / "run"))
            folder = folder.parent_path();
        return folder / "realm";
    }

private:
    std::vector<std::string> Command(const std::filesystem::path& folder, const std::string& worldText,
                                     const std::filesystem::path& content) const
    {
        const std::filesystem::path servers = ServersFolder();
        const std::filesystem::path world = folder / "world.toml";
        std::filesystem::copy_file(servers / "../data/settings/Ky.ini", folder / "Ky.ini",
                                   std::filesystem::copy_options::overwrite_existing);
        for (const char* name : {"world.toml", "news.txt"})
            std::filesystem::copy_file(servers / name, folder / name,
                                       std::filesystem::copy_options::overwrite_existing);
        std::ofstream(world, std::ios::app) << '\n' << worldText;
        std::filesystem::remove(m_log);     // of a realm before this one
        return {"/bin/sh",
                "-c",
                "exec \"$0\" \"$@\" > " + m_log.string() + " 2>&1",
                (servers / "run").string(),
                (folder / "Ky.ini").string(),
                "--world",
                world.string(),
                "--network",
                m_network,
                "--content",
                content.string()};
    }

    std::filesystem::path m_log;
    std::string m_network;
    ChildProcess m_process;
};
