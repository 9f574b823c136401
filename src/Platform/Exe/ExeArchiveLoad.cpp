// Opening an archive: its tables, the checks of all that they say, and the repair of a damaged file.

#include "Platform/Exe/ExeArchiveInt.h"

#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <optional>

namespace
{
constexpr uint32_t CHUNK_SIZE = 1 << 20;
constexpr uint32_t FIRST_ENTRIES_SIZE = FIRST_STREAM_ENTRY * sizeof(MftEntry);
constexpr uint32_t MIN_CHECK_STEPS = 10;
constexpr uint32_t NEVER_MATCHES = ~0u;     // no bytes have this check

// Stale tables fill at most the file; a forged one that names the whole file in each of its sectors ends the scan.
constexpr uint64_t SCAN_READS_PER_LENGTH = 64;

struct Extent
{
    uint64_t offset;
    uint32_t size;
    bool operator<(const Extent& other) const { return offset < other.offset; }
};

class Loader
{
public:
    Loader(ExeArchive& archive, ExeArchiveProgressProc progress) : m_archive(archive), m_progress(progress) {}

    ArchiveLoad Run(bool writable);

private:
    bool Read(void* buffer, uint64_t offset, uint32_t size);
    bool IsInFile(uint64_t offset, uint64_t size) const
    {
        return offset <= m_archive.fileLength && size <= m_archive.fileLength - offset;
    }

    bool ReadHeader();
    void MakeHeader();
    bool LoadTables(ArchiveTables& tables, uint64_t offset, uint32_t size);
    bool LoadMft(ArchiveTables& tables, uint64_t offset, uint32_t size);
    bool CheckExtents(ArchiveTables& tables);
    bool BuildSpace(ArchiveTables& tables);
    bool LoadDirectory(ArchiveTables& tables);

    std::optional<ArchiveTables> ScanForTables();
    void ScanChunk(const uint8_t* chunk, uint64_t offset, uint32_t size, std::optional<ArchiveTables>& kept);
    void CheckStreams();
    bool IsDamaged(const MftEntry& entry);
    static bool CanUnpack(std::span<const uint8_t> stored, const MftEntry& entry);
    void Report(uint32_t done)
    {
        if (m_progress)
            m_progress(done, m_scanSteps + m_checkSteps);
    }

    ExeArchive& m_archive;
    ExeArchiveProgressProc m_progress;
    bool m_readFailed = false;
    uint32_t m_scanSteps = 0;
    uint32_t m_checkSteps = 0;
    uint64_t m_scanBytesLeft = 0;
    std::vector<uint8_t> m_buffer;
};

bool Loader::Read(void* buffer, uint64_t offset, uint32_t size)
{
    if (m_archive.io.readNow(m_archive.io.context, buffer, offset, size))
        return true;
    m_readFailed = true;
    return false;
}

// ------------------------------------------------------------------------------------------------ tables

bool Loader::ReadHeader()
{
    ArchiveHeader& header = m_archive.header;
    if (m_archive.fileLength < sizeof header || !Read(&header, 0, sizeof header))
        return false;
    return header.magic == ARCHIVE_MAGIC && header.headerSize >= sizeof header &&
           std::has_single_bit(header.sectorSize) && header.sectorSize <= MAX_SECTOR_SIZE &&
           header.check == CrcCompute(0, &header, HEADER_CHECKED_SIZE);
}

void Loader::MakeHeader()
{
    m_archive.header = {ARCHIVE_MAGIC, sizeof(ArchiveHeader), DEFAULT_SECTOR_SIZE, 0, 0, 0, 0};
    m_archive.header.check = CrcCompute(0, &m_archive.header, HEADER_CHECKED_SIZE);
    m_archive.headerDamaged = true;
}

bool Loader::LoadTables(ArchiveTables& tables, uint64_t offset, uint32_t size)
{
    return LoadMft(tables, offset, size) && CheckExtents(tables) && BuildSpace(tables) && LoadDirectory(tables);
}

bool Loader::LoadMft(ArchiveTables& tables, uint64_t offset, uint32_t size)
{
    if (size % sizeof(MftEntry) != 0 || size < FIRST_ENTRIES_SIZE || !IsInFile(offset, size))
        return false;
    tables.mft.resize(FIRST_STREAM_ENTRY);
    if (!Read(tables.mft.data(), offset, FIRST_ENTRIES_SIZE))
        return false;
    const MftHeader& header = tables.Header();
    if (header.magic != TABLE_MAGIC || header.zero != 0 || header.entryCount != size / sizeof(MftEntry))
        return false;
    for (const uint32_t index : {ENTRY_HEADER, ENTRY_DIRECTORY, ENTRY_TABLE})
    {
        const MftEntry& entry = tables.mft[index];
        if (entry.trailerLength != 0 || entry.flags != (MFT_IN_USE | MFT_HEAD) || entry.stream != 0 || entry.next != 0)
            return false;
    }
    if (tables.mft[ENTRY_HEADER].offset != 0 || tables.mft[ENTRY_HEADER].size != sizeof(ArchiveHeader) ||
        tables.mft[ENTRY_TABLE].offset != offset || tables.mft[ENTRY_TABLE].size != size)
        return false;

    tables.mft.resize(size / sizeof(MftEntry));
    if (size > FIRST_ENTRIES_SIZE &&
        !Read(&tables.mft[FIRST_STREAM_ENTRY], offset + FIRST_ENTRIES_SIZE, size - FIRST_ENTRIES_SIZE))
        return false;
    return tables.TableCheck() == tables.mft[ENTRY_TABLE].check;
}

bool Loader::CheckExtents(ArchiveTables& tables)
{
    for (uint32_t index = ENTRY_HEADER; index < tables.mft.size(); ++index)
    {
        MftEntry& entry = tables.mft[index];
        if (index >= FIRST_STREAM_ENTRY && !entry.InUse())
        {
            entry = {};
            tables.freeEntries.push_back(index);
            continue;
        }
        if (entry.size == 0)
            continue;
        if (entry.offset % m_archive.header.sectorSize != 0)
            return false;
        if (IsInFile(entry.offset, entry.size))
            continue;
        if (index < FIRST_STREAM_ENTRY)
            return false;
        // The file was cut: only this stream is lost.
        entry.offset = 0;
        entry.size = 0;
        entry.trailerLength = 0;
        entry.check = NEVER_MATCHES;
        tables.lostStreams = true;
    }
    return ArchiveChainsAreSound(tables.mft);
}

bool Loader::BuildSpace(ArchiveTables& tables)
{
    std::vector<Extent> extents;
    extents.reserve(tables.mft.size());
    for (uint32_t index = ENTRY_HEADER; index < tables.mft.size(); ++index)
        if (tables.mft[index].size != 0)
            extents.push_back({tables.mft[index].offset, tables.mft[index].size});
    if (!std::is_sorted(extents.begin(), extents.end()))
        std::sort(extents.begin(), extents.end());

    uint64_t end = 0;
    for (const Extent& extent : extents)
    {
        if (extent.offset < end)
            return false;
        if (extent.offset > end)
            tables.space.AddGap(end, extent.offset - end);
        end = extent.offset + tables.space.RoundUp(extent.size);
    }
    tables.space.SetEnd(end);
    return true;
}

bool Loader::LoadDirectory(ArchiveTables& tables)
{
    const auto firstStream = tables.mft.begin() + FIRST_STREAM_ENTRY;
    if (std::none_of(firstStream, tables.mft.end(), [](const MftEntry& entry) { return entry.InUse(); }))
        return true;

    const MftEntry& stored = tables.mft[ENTRY_DIRECTORY];
    if (stored.size == 0 || stored.size % sizeof(DirectoryRecord) != 0)
        return false;
    std::vector<DirectoryRecord> records(stored.size / sizeof(DirectoryRecord));
    if (!Read(records.data(), stored.offset, stored.size) || CrcCompute(0, records.data(), stored.size) != stored.check)
        return false;

    for (DirectoryRecord& record : records)
        if (record.file != FILE_ID_NONE && record.entry != 0 &&
            (record.entry < FIRST_STREAM_ENTRY || record.entry >= tables.mft.size() ||
             !tables.mft[record.entry].IsHead()))
        {
            LogPrint(LOG_FAILURE, "Entry %u exists in directory but not mft", record.entry);
            record = {};
        }
    if (!tables.directory.Load(std::move(records), tables.mft.size()))
        return false;
    for (uint32_t entry = FIRST_STREAM_ENTRY; entry < tables.mft.size(); ++entry)
        if (tables.mft[entry].IsHead() && !tables.directory.IsNamed(entry))
        {
            LogPrint(LOG_FAILURE, "Entry %u exists in mft but not directory", entry);
            tables.FreeChain(entry);
        }
    return true;
}

// ------------------------------------------------------------------------------------------------ repair

// Looks through the whole file for tables that load, and keeps the newest.
std::optional<ArchiveTables> Loader::ScanForTables()
{
    std::optional<ArchiveTables> kept;
    m_scanBytesLeft = m_archive.fileLength * SCAN_READS_PER_LENGTH;
    std::vector<uint8_t> chunk(std::min<uint64_t>(CHUNK_SIZE, m_archive.fileLength));
    uint32_t step = 0;
    for (uint64_t offset = 0; offset < m_archive.fileLength && !m_readFailed; offset += CHUNK_SIZE)
    {
        Report(step++);
        const uint32_t size = static_cast<uint32_t>(std::min<uint64_t>(CHUNK_SIZE, m_archive.fileLength - offset));
        if (Read(chunk.data(), offset, size))
            ScanChunk(chunk.data(), offset, size, kept);
    }
    return kept;
}

void Loader::ScanChunk(const uint8_t* chunk, uint64_t offset, uint32_t size, std::optional<ArchiveTables>& kept)
{
    for (uint32_t at = 0; at + sizeof(MftHeader) <= size; at += m_archive.header.sectorSize)
    {
        MftHeader header;
        std::memcpy(&header, chunk + at, sizeof header);
        if (header.magic != TABLE_MAGIC || header.zero != 0 || header.entryCount < FIRST_STREAM_ENTRY ||
            header.entryCount > UINT32_MAX / sizeof(MftEntry))
            continue;
        // Generations wrap, so the newer one is told by the sign of their difference.
        if (kept && static_cast<int32_t>(header.generation - kept->Header().generation) <= 0)
            continue;
        const uint32_t tableSize = header.entryCount * static_cast<uint32_t>(sizeof(MftEntry));
        if (!IsInFile(offset + at, tableSize) || tableSize > m_scanBytesLeft)
            continue;
        m_scanBytesLeft -= tableSize;
        ArchiveTables candidate(m_archive.header.sectorSize);
        if (LoadTables(candidate, offset + at, tableSize))
            kept = std::move(candidate);
        if (m_readFailed)
            return;
    }
}

bool Loader::CanUnpack(std::span<const uint8_t> stored, const MftEntry& entry)
{
    const std::optional<ExeArchivePayload> payload = ExeArchiveGetPayload(stored, entry.trailerLength);
    if (!payload || payload->uncompressedSize == 0)
        return payload.has_value();
    const auto unpacked = std::make_unique_for_overwrite<uint8_t[]>(payload->uncompressedSize);
    return CmpDecompress({unpacked.get(), payload->uncompressedSize}, payload->bytes);
}

// Whether the bytes are those that were stored, and can be unpacked. What the disk refuses to read isn't known to be
// damaged, and stays.
bool Loader::IsDamaged(const MftEntry& entry)
{
    if (entry.size > EXE_ARCHIVE_LARGEST_STREAM)
        return true;
    // Only one with a trailer is looked at as a whole.
    const uint32_t piece = entry.trailerLength != 0 ? entry.size : std::min(CHUNK_SIZE, entry.size);
    m_buffer.resize(std::max<size_t>(m_buffer.size(), piece));
    uint32_t check = 0;
    for (uint32_t done = 0; done < entry.size;)
    {
        const uint32_t size = std::min(piece, entry.size - done);
        if (!m_archive.io.readNow(m_archive.io.context, m_buffer.data(), entry.offset + done, size))
            return false;
        check = CrcCompute(check, m_buffer.data(), size);
        done += size;
    }
    return check != entry.check || (entry.trailerLength != 0 && !CanUnpack({m_buffer.data(), entry.size}, entry));
}

// Reads every stream, and drops the files of which one is damaged.
void Loader::CheckStreams()
{
    ArchiveTables& tables = m_archive.tables;
    const std::vector<uint32_t> previous = tables.PreviousInChain();
    const uint64_t entryCount = tables.mft.size();
    uint32_t step = m_scanSteps;
    for (uint32_t index = FIRST_STREAM_ENTRY; index < tables.mft.size(); ++index)
    {
        while (index * uint64_t{65536} / entryCount >= (step - m_scanSteps) * uint64_t{65536} / m_checkSteps)
            Report(step++);
        if (!tables.mft[index].InUse() || !IsDamaged(tables.mft[index]))
            continue;
        uint32_t head = index;
        while (previous[head] != 0)
            head = previous[head];
        tables.directory.RemoveAllOfEntry(head);
        tables.FreeChain(head);
    }
    Report(m_scanSteps + m_checkSteps);
}

ArchiveLoad Loader::Run(bool writable)
{
    bool loaded = false;
    bool checkStreams = false;
    if (ReadHeader())
    {
        ArchiveHeader& header = m_archive.header;
        checkStreams = !IsInFile(header.tableOffset, header.tableSize) || (header.flags & HEADER_CHECK_STREAMS);
        header.flags &= ~(HEADER_IN_CHANGE | HEADER_CHECK_STREAMS);
        m_archive.tables = ArchiveTables(header.sectorSize);
        loaded = header.tableSize != 0 && LoadTables(m_archive.tables, header.tableOffset, header.tableSize);
        checkStreams |= m_archive.tables.lostStreams;
    }
    else if (!m_readFailed)
        MakeHeader();
    if (m_readFailed)
        return ArchiveLoad::READ_FAILED;
    if (loaded && !checkStreams)
        return ArchiveLoad::LOADED;
    if (m_archive.fileLength == 0)
        return ArchiveLoad::UNUSABLE;

    LogPrint(LOG_INFO, "Repairing corrupt archive");
    const uint32_t chunks = static_cast<uint32_t>((m_archive.fileLength + CHUNK_SIZE - 1) / CHUNK_SIZE);
    m_scanSteps = loaded ? 0 : chunks;
    m_checkSteps = std::max(chunks, MIN_CHECK_STEPS);
    if (!loaded)
    {
        std::optional<ArchiveTables> found = ScanForTables();
        if (m_readFailed)
            return ArchiveLoad::READ_FAILED;
        if (!found)
            return ArchiveLoad::UNUSABLE;
        m_archive.tables = std::move(*found);
        // Until the repair is committed the header names what was found.
        m_archive.header.tableOffset = m_archive.tables.mft[ENTRY_TABLE].offset;
        m_archive.header.tableSize = m_archive.tables.mft[ENTRY_TABLE].size;
    }
    CheckStreams();
    if (writable)
    {
        m_archive.BeginChange();
        m_archive.Commit();
    }
    return ArchiveLoad::LOADED;
}
}

ArchiveLoad ArchiveLoadTables(ExeArchive& archive, bool writable, ExeArchiveProgressProc progress)
{
    return Loader(archive, progress).Run(writable);
}
