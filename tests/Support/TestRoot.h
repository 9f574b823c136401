// An empty folder of the machine that is "C:\" for the client while the object lives; it is removed afterwards.
#pragma once

#include "Win/File.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

class TestRoot
{
public:
    TestRoot()
    {
        std::string name = (std::filesystem::temp_directory_path() / "ky-test-XXXXXX").string();
        m_folder = mkdtemp(name.data());
        WinSetRoot(m_folder.string());
    }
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
    std::filesystem::path m_folder;
};
