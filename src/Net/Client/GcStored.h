// What the network layer keeps in the data archive from run to run: a small record in each stream of one file.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Ids.h"

constexpr FileId GC_STORED_FILE{2};

enum class GcStored : uint8_t
{
    MACHINE_ID = 1,
    LAST_ADDRESS = 2,
};

// False when there is none, or one of another size.
template <typename Record>
bool GcStoredRead(GcStored stream, Record* record)
{
    const FileContent content({GC_STORED_FILE, static_cast<uint8_t>(stream)});
    ByteReader in(content.Bytes());
    const auto stored = in.Read<Record>();
    if (in.AtEnd())
        *record = stored;
    return in.AtEnd();
}

template <typename Record>
void GcStoredWrite(GcStored stream, const Record& record)
{
    if (const Owned<HFile> file{FileOpen({GC_STORED_FILE, static_cast<uint8_t>(stream)}, FILE_ACCESS_WRITE)})
        FileWrite(file.get(), &record, sizeof(record));
}
