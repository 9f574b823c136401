// What the network layer keeps in the data archive from run to run: a small record in each stream of one file.
#pragma once

#include "Base/rtl/File.h"
#include "Base/rtl/Mem.h"

constexpr FileId GC_STORED_FILE = 2;

enum class GcStored : uint8_t
{
    MACHINE_ID = 1,
    LAST_ADDRESS = 2,
};

// False when there is none, or one of another size.
template <typename Record>
bool GcStoredRead(GcStored stream, Record* record)
{
    const HFile file = FileOpenArchiveEntry(nullptr, GC_STORED_FILE, static_cast<uint8_t>(stream), FILE_ACCESS_READ);
    if (!file)
        return false;
    const std::span<const uint8_t> content = FileRead(file);
    const bool isWhole = content.size() == sizeof(*record);
    if (isWhole)
        MemCopy(record, content.data(), sizeof(*record));
    FileFreeData(file, content.data());
    HandleClose(file);
    return isWhole;
}

template <typename Record>
void GcStoredWrite(GcStored stream, const Record& record)
{
    if (const HFile file =
            FileOpenArchiveEntry(nullptr, GC_STORED_FILE, static_cast<uint8_t>(stream), FILE_ACCESS_WRITE))
    {
        FileWrite(file, &record, sizeof(record));
        HandleClose(file);
    }
}
