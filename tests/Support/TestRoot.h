// Folders for tests: a TestRoot is "C:\" for the client while the object lives, and is removed afterwards.
#pragma once

#include "Win/File.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

// An empty folder that nobody else can have prepared. Whoever made it removes it.
inline std::filesystem::path MakeTestFolder()
{
    std::string name = (std::filesystem::temp_directory_path() / "ky-test-XXXXXX").string();
    return mkdtemp(name.data());
}

class TestRoot
{
public:
    TestRoot() : m_folder(MakeTestFolder()) { WinSetRoot(m_folder.string()); }
    ~TestRoot()
    {
        WinSetRoot("/");
        std::filesystem::remove_all(m_folder);
    }
    TestRoot(const TestRoot&) = delete;
    TestRoot& operator=(const TestRoot&) = delete;

    // Names are those of the machine: "data/list.txt" is C:\data\list.txt.
    std::filesystem::path operator/(const std::string& name) const { return m_folder / name; }

    void Write(const std::string& name, const std::string& bytes = "") const
    {
        std::filesystem::create_directories((m_folder / name).parent_path());
        std::ofstream(m_folder / name, std::ios::binary) << bytes;
    }

    std::string Read(const std::string& name) const
    {
        std::ostringstream bytes;
        bytes << std::ifstream(m_folder / name, std::ios::binary).rdbuf();
        return bytes.str();
    }

private:
    const std::filesystem::path m_folder;
};
