// An empty folder of the machine that is "C:\" while the object lives: tests run on a machine of their own (tools/wine), of
// which only Windows itself stays.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>

class TestRoot
{
public:
    TestRoot()
    {
        if (!std::getenv("KY_ROOT"))
            throw std::runtime_error("C:\\ isn't the test's own.");
        for (const auto& entry : std::filesystem::directory_iterator("C:\\"))
            m_others.insert(entry.path());
    }
    ~TestRoot()
    {
        for (const auto& entry : std::filesystem::directory_iterator("C:\\"))
            if (!m_others.contains(entry.path()))
                std::filesystem::remove_all(entry.path());
    }
    TestRoot(const TestRoot&) = delete;
    TestRoot& operator=(const TestRoot&) = delete;

    // Names are those of the machine: "data/list.txt" is C:\data\list.txt.
    std::filesystem::path operator/(const std::string& name) const
    {
        return std::filesystem::path("C:\\") / std::u8string(name.begin(), name.end());
    }

    void Write(const std::string& name, const std::string& bytes = "") const
    {
        std::filesystem::create_directories((*this / name).parent_path());
        std::ofstream(*this / name, std::ios::binary) << bytes;
    }

    std::string Read(const std::string& name) const
    {
        std::ostringstream bytes;
        bytes << std::ifstream(*this / name, std::ios::binary).rdbuf();
        return bytes.str();
    }

private:
    std::set<std::filesystem::path> m_others;
};
