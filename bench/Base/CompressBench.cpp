#include "Base/compress/CmpApi.h"
#include "Support/Figure.h"

#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

namespace
{
using Bytes = std::vector<uint8_t>;

Bytes ReadFile(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

// This project's own sources, one after another.
Bytes ReadSources()
{
    const auto top = std::filesystem::canonical("/proc/self/exe").parent_path() / "../../..";
    std::vector<std::filesystem::path> paths;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(top / "src"))
        if (entry.is_regular_file())
            paths.push_back(entry.path());
    std::sort(paths.begin(), paths.end());
    Bytes all;
    for (const auto& path : paths)
    {
        const Bytes bytes = ReadFile(path);
        all.insert(all.end(), bytes.begin(), bytes.end());
    }
    return all;
}

// The rival writes and reads its bare format, without a checksum, as ours does.
constexpr int ZLIB_WINDOW_BITS = -15;

size_t Deflate(Bytes& source, Bytes& block)
{
    z_stream stream{};
    deflateInit2(&stream, 6, Z_DEFLATED, ZLIB_WINDOW_BITS, 8, Z_DEFAULT_STRATEGY);
    stream.next_in = source.data();
    stream.avail_in = static_cast<uInt>(source.size());
    stream.next_out = block.data();
    stream.avail_out = static_cast<uInt>(block.size());
    deflate(&stream, Z_FINISH);
    deflateEnd(&stream);
    return stream.total_out;
}

void Inflate(Bytes& block, size_t size, Bytes& output)
{
    z_stream stream{};
    inflateInit2(&stream, ZLIB_WINDOW_BITS);
    stream.next_in = block.data();
    stream.avail_in = static_cast<uInt>(size);
    stream.next_out = output.data();
    stream.avail_out = static_cast<uInt>(output.size());
    inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
}

void Compare(const std::string& what, Bytes source)
{
    Bytes ours(source.size()), rival(source.size() + 1000), output(source.size());
    const size_t ourSize = CmpCompress(ours, source);
    const size_t rivalSize = Deflate(source, rival);
    Require(!source.empty() && CmpDecompress(output, std::span(ours).first(ourSize)) && output == source,
            "decompressing");
    PrintFigure(("compressed size, " + what).c_str(), static_cast<double>(ourSize), static_cast<double>(rivalSize), "B",
                static_cast<double>(ourSize) / static_cast<double>(rivalSize), 1.05, Better::LOWER);
    CompareSpeed(("compress, " + what).c_str(), 1 / 1.5, [&] { CmpCompress(ours, source); },
                 [&] { Deflate(source, rival); }, 3);
    CompareSpeed(("decompress, " + what).c_str(), 1.5, [&] { CmpDecompress(output, std::span(ours).first(ourSize)); },
                 [&] { Inflate(rival, rivalSize, output); });
}
}

BENCH(Compress)
{
    Compare("program", ReadFile("/proc/self/exe"));
    Compare("font", ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"));
    Compare("text", ReadSources());
}
