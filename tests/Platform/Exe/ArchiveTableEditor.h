// Forges the tables of an archive: lies whose checks are right.
#pragma once

#include "Base/rtl/Crc.h"
#include "Platform/Exe/ArchiveDisk.h"
#include "Platform/Exe/ExeArchiveInt.h"

#include <cstring>
#include <vector>

// Changes the tables of an archive and makes their checks right again.
class ArchiveTableEditor
{
public:
    explicit ArchiveTableEditor(ArchiveDisk::Image& image) : m_image(image)
    {
        std::memcpy(&header, image.data(), sizeof header);
        mft.resize(header.tableSize / sizeof(MftEntry));
        std::memcpy(mft.data(), &image[header.tableOffset], header.tableSize);
        m_directoryOffset = mft[ENTRY_DIRECTORY].offset;
        directory.resize(mft[ENTRY_DIRECTORY].size / sizeof(DirectoryRecord));
        std::memcpy(directory.data(), &image[mft[ENTRY_DIRECTORY].offset], mft[ENTRY_DIRECTORY].size);
    }

    void Store()
    {
        const size_t directorySize = directory.size() * sizeof(DirectoryRecord);
        std::memcpy(&m_image[m_directoryOffset], directory.data(), directorySize);
        mft[ENTRY_DIRECTORY].check = CrcCompute(0, directory.data(), directorySize);
        ArchiveTables tables(DEFAULT_SECTOR_SIZE);
        tables.mft = mft;
        mft[ENTRY_TABLE].check = tables.TableCheck();
        std::memcpy(&m_image[header.tableOffset], mft.data(), header.tableSize);
    }

    uint32_t HeadOf(FileId file) const
    {
        for (const DirectoryRecord& record : directory)
            if (record.file == file)
                return record.entry;
        return 0;
    }

    ArchiveHeader header;
    std::vector<MftEntry> mft;
    std::vector<DirectoryRecord> directory;

private:
    ArchiveDisk::Image& m_image;
    uint64_t m_directoryOffset;
};
