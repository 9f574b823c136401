#include "Fuzz/Fuzz.h"

#include "Platform/Exe/ArchiveTableEditor.h"

#include <vector>

namespace
{
constexpr uint32_t FILES = 8;

ArchiveDisk::Image SmallArchive()
{
    ArchiveDisk disk;
    disk.Open(true);
    for (uint32_t id = 1; id <= FILES; ++id)
        for (const uint8_t stream : {0, 2})
            ExeArchiveWriteStream(disk.archive, FileId(id), stream, std::vector<uint8_t>(id * 97, stream), 0);
    ExeArchiveLinkFile(disk.archive, FileId(3), FileId(4));
    disk.Close();
    return disk.Stable();
}

template <typename T>
std::span<uint8_t> BytesOf(std::vector<T>& table)
{
    return {reinterpret_cast<uint8_t*>(table.data()), table.size() * sizeof(T)};
}

void Use(ArchiveDisk& disk)
{
    std::vector<uint8_t> bytes;
    for (uint32_t id = 1; id <= FILES; ++id)
        if (const ExeArchiveStreamInfo info = ExeArchiveGetStreamInfo(disk.archive, FileId(id), 2); info.size != 0)
        {
            uint32_t check;
            bytes.resize(info.size);
            ExeArchiveReadEntry(disk.archive, info.entry, bytes.data(), &check);
        }
    std::vector<StreamListRecord> list;
    ExeArchiveListStreams(disk.archive, list);
    for (uint32_t id = 1; id <= FILES; id += 2)
        ExeArchiveDeleteFile(disk.archive, FileId(id));
    disk.Run();
    ExeArchiveWriteStream(disk.archive, FileId(2), 9, std::vector<uint8_t>(3000, 9), 0);
    disk.Run();
}
}

// Three bytes are a change: where, and what. The first byte says how many of them go into the tables, whose checks are
// then made right; the others damage the file as it lies.
void FuzzOne(std::span<const uint8_t> input)
{
    static const ArchiveDisk::Image s_archive = SmallArchive();
    if (input.empty())
        return;
    ArchiveDisk::Image image = s_archive;
    size_t forged = input[0];
    ArchiveTableEditor tables(image);
    for (input = input.subspan(1); input.size() >= 3 && forged != 0; input = input.subspan(3), --forged)
    {
        const size_t place = input[0] | static_cast<size_t>(input[1]) << 8;
        const std::span<uint8_t> bytes = place & 1 ? BytesOf(tables.directory) : BytesOf(tables.mft);
        bytes[place / 2 % bytes.size()] = input[2];
    }
    tables.Store();
    for (; input.size() >= 3; input = input.subspan(3))
        image[(input[0] | static_cast<size_t>(input[1]) << 8) % image.size()] = input[2];

    ArchiveDisk disk(image);
    if (!disk.Open(true))
        std::abort();
    Use(disk);
    disk.Close();
    ArchiveDisk again(disk.Stable());
    if (!again.Open(false, false) || ExeArchiveFindStream(again.archive, FileId(2), 9) == 0)
        std::abort();
    again.Close();
}
