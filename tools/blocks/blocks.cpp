// Packs files as the client unpacks what it gets from file servers.

#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace
{
constexpr const char* USAGE =
    R"(blocks FILE                   write a file, packed
blocks FILE OLDER             write what is different from an older version
blocks -folder FOLDER OUT     keep OUT filled with what is packed of the files in the folders of FOLDER whose names are
                              ids. Their check values and sizes name them there, so that none is taken for another one
)";

namespace fs = std::filesystem;

std::optional<std::vector<uint8_t>> Read(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    std::vector<uint8_t> bytes((std::istreambuf_iterator<char>(file)), {});
    if (file.is_open() && !file.bad())
        return bytes;
    std::fprintf(stderr, "blocks: %s can't be read\n", path.c_str());
    return {};
}

std::vector<uint8_t> Pack(const std::vector<uint8_t>& content, const std::vector<uint8_t>& older = {})
{
    std::vector<uint8_t> packed(content.size());
    packed.resize(CmpCompress(packed, content, older));
    return packed;
}

bool Write(std::FILE* file, const std::vector<uint8_t>& bytes)
{
    if (file && std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() && std::fflush(file) == 0)
        return true;
    std::fputs("blocks: can't write\n", stderr);
    return false;
}

// Whoever reads there meanwhile finds whole files.
bool Save(const fs::path& path, const std::vector<uint8_t>& bytes)
{
    const fs::path unfinished = path.string() + ".new";
    std::FILE* file = std::fopen(unfinished.c_str(), "wb");
    const bool isWhole = Write(file, bytes);
    if (file)
        std::fclose(file);
    if (isWhole)
        fs::rename(unfinished, path);
    return isWhole;
}

bool PackFolder(const fs::path& folder, const fs::path& out)
{
    fs::create_directories(out);
    std::set<fs::path> needed;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
    {
        if (entry.path().filename().string().find_first_not_of("0123456789") != std::string::npos ||
            !entry.is_regular_file())
            continue;
        const auto content = Read(entry.path());
        if (!content)
            return false;
        char name[40];
        std::snprintf(name, sizeof name, "of-%08x-%zu", CrcCompute(0, content->data(), content->size()),
                      content->size());
        const fs::path path = out / name;
        if (needed.insert(path).second && !fs::exists(path) && !Save(path, Pack(*content)))
            return false;
    }
    std::vector<fs::path> old;
    for (const auto& entry : fs::directory_iterator(out))
        if (!needed.contains(entry.path()))
            old.push_back(entry.path());
    for (const fs::path& path : old)
        fs::remove(path);
    return true;
}
}

int main(int count, char** words)
{
    if (count == 4 && std::string(words[1]) == "-folder")
        return PackFolder(words[2], words[3]) ? 0 : 1;
    if (count < 2 || count > 3)
    {
        std::fputs(USAGE, stderr);
        return 2;
    }
    const auto content = Read(words[1]);
    const auto older = count == 3 ? Read(words[2]) : std::vector<uint8_t>();
    return content && older && Write(stdout, Pack(*content, *older)) ? 0 : 1;
}
