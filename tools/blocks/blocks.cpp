// Packs a file as the client unpacks what it gets from file servers.

#include "Base/compress/CmpApi.h"

#include <cstdint>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <optional>
#include <vector>

namespace
{
constexpr const char* USAGE =
    R"(blocks FILE          write a file, packed
blocks FILE OLDER    write what is different from an older version
)";

std::optional<std::vector<uint8_t>> Read(const char* path)
{
    std::ifstream file(path, std::ios::binary);
    std::vector<uint8_t> bytes((std::istreambuf_iterator<char>(file)), {});
    if (file.is_open() && !file.bad())
        return bytes;
    std::fprintf(stderr, "blocks: %s can't be read\n", path);
    return {};
}
}

int main(int count, char** words)
{
    if (count < 2 || count > 3)
    {
        std::fputs(USAGE, stderr);
        return 2;
    }
    const auto content = Read(words[1]);
    const auto older = count == 3 ? Read(words[2]) : std::vector<uint8_t>();
    if (!content || !older)
        return 1;
    std::vector<uint8_t> packed(content->size());
    const size_t size = CmpCompress(packed, *content, *older);
    if (std::fwrite(packed.data(), 1, size, stdout) == size && std::fflush(stdout) == 0)
        return 0;
    std::fputs("blocks: can't write\n", stderr);
    return 1;
}
