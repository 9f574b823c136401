#include "Platform/Exe/ExeArchive.h"

#include "Base/Error/Check.h"
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Platform/Exe/ExeArchiveInt.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace
{
constexpr uint16_t TRAILER_UNCOMPRESSED_SIZE = 0x8001;
constexpr uint16_t TRAILER_MUST_BE_KNOWN = 0x8000;     // records of a lower type may be skipped

struct TrailerRecord
{
    uint16_t size;     // with these four bytes
    uint16_t type;
};

// The entry of a file's stream; 0 when the chain lacks it.
uint32_t FindInChain(const ArchiveTables& tables, uint32_t head, uint8_t stream)
{
    uint32_t entry = head;
    while (entry != 0 && tables.mft[entry].stream != stream)
        entry = tables.mft[entry].next;
    return entry;
}

uint32_t FindOrMakeEntry(ArchiveTables& tables, FileId file, uint8_t stream)
{
    const uint32_t head = tables.directory.Find(file);
    if (head == 0)
    {
        const uint32_t made = tables.NewEntry(MFT_IN_USE | MFT_HEAD, stream);
        tables.directory.Add(file, made);
        return made;
    }
    if (const uint32_t found = FindInChain(tables, head, stream))
        return found;
    const uint32_t made = tables.NewEntry(MFT_IN_USE, stream);
    tables.mft[made].next = tables.mft[head].next;
    tables.mft[head].next = made;
    return made;
}

// Removes an id, and with the last one of a file its streams. False when the archive lacks the id.
bool RemoveFile(ArchiveTables& tables, FileId file)
{
    const ArchiveDirectory::Removed removed = tables.directory.Remove(file);
    if (removed.orphaned)
        tables.FreeChain(removed.entry);
    return removed.entry != 0;
}

// Makes an empty archive in the file.
bool Format(ExeArchive& archive)
{
    archive.tables = ArchiveTables(DEFAULT_SECTOR_SIZE);
    ArchiveTables& tables = archive.tables;
    tables.mft.resize(FIRST_STREAM_ENTRY);
    tables.Header() = {TABLE_MAGIC, 0, 0, FIRST_STREAM_ENTRY, 0};
    for (const uint32_t entry : {ENTRY_HEADER, ENTRY_DIRECTORY, ENTRY_TABLE})
        tables.mft[entry].flags = MFT_IN_USE | MFT_HEAD;
    tables.MoveExtent(tables.mft[ENTRY_HEADER], sizeof(ArchiveHeader));
    if (!ED_CHECK(tables.mft[ENTRY_HEADER].offset == 0))
        return false;

    archive.header = {ARCHIVE_MAGIC, sizeof(ArchiveHeader), DEFAULT_SECTOR_SIZE, 0, 0, 0, HEADER_IN_CHANGE};
    archive.header.check = CrcCompute(0, &archive.header, HEADER_CHECKED_SIZE);
    archive.headerDamaged = false;
    if (!archive.io.writeNow(archive.io.context, &archive.header, 0, sizeof(ArchiveHeader)))
        return false;
    archive.inChange = true;
    archive.Commit();
    return true;
}
}

// ------------------------------------------------------------------------------------------------ tables

uint32_t ArchiveTables::NewEntry(uint8_t flags, uint8_t stream)
{
    uint32_t entry;
    if (freeEntries.empty())
    {
        entry = static_cast<uint32_t>(mft.size());
        MakeRoom(mft);
        mft.emplace_back();
    }
    else
    {
        entry = freeEntries.back();
        freeEntries.pop_back();
    }
    mft[entry] = {};
    mft[entry].flags = flags;
    mft[entry].stream = stream;
    return entry;
}

void ArchiveTables::FreeEntry(uint32_t entry)
{
    if (!ED_CHECK(entry >= FIRST_STREAM_ENTRY && entry < mft.size()))
        return;
    if (mft[entry].size != 0)
        space.Free(mft[entry].offset, mft[entry].size);
    if (entry + 1 == mft.size())
        mft.pop_back();
    else
    {
        mft[entry] = {};
        freeEntries.push_back(entry);
    }
}

void ArchiveTables::FreeChain(uint32_t head)
{
    for (uint32_t entry = head; entry != 0;)
    {
        const uint32_t next = mft[entry].next;
        FreeEntry(entry);
        entry = next;
    }
}

std::vector<uint32_t> ArchiveTables::PreviousInChain() const
{
    std::vector<uint32_t> previous(mft.size());
    for (uint32_t entry = FIRST_STREAM_ENTRY; entry < mft.size(); ++entry)
        if (mft[entry].InUse() && mft[entry].next != 0)
            previous[mft[entry].next] = entry;
    return previous;
}

void ArchiveTables::MoveExtent(MftEntry& entry, uint32_t size)
{
    if (entry.size != 0)
        space.Free(entry.offset, entry.size);
    entry.offset = size != 0 ? space.Allocate(size) : 0;
    entry.size = size;
}

uint32_t ArchiveTables::TableCheck() const
{
    const uint32_t check = CrcCompute(0, mft.data(), ENTRY_TABLE * sizeof(MftEntry));
    return CrcCompute(check, &mft[ENTRY_TABLE + 1], (mft.size() - ENTRY_TABLE - 1) * sizeof(MftEntry));
}

bool ArchiveChainsAreSound(const std::vector<MftEntry>& mft)
{
    std::vector<bool> linked(mft.size());
    size_t inUse = 0;
    for (uint32_t entry = FIRST_STREAM_ENTRY; entry < mft.size(); ++entry)
    {
        if (!mft[entry].InUse())
            continue;
        ++inUse;
        const uint32_t next = mft[entry].next;
        if (next == 0)
            continue;
        if (next < FIRST_STREAM_ENTRY || next >= mft.size() || !mft[next].InUse() || mft[next].IsHead() || linked[next])
            return false;
        linked[next] = true;
    }
    // With at most one link to each entry, whatever no chain's start leads to lies in a ring.
    size_t reached = 0;
    for (uint32_t start = FIRST_STREAM_ENTRY; start < mft.size(); ++start)
        if (mft[start].InUse() && !linked[start])
            for (uint32_t entry = start; entry != 0; entry = mft[entry].next)
                ++reached;
    return reached == inUse;
}

void ExeArchive::Validate() const
{
    if (!ED_VALIDATES || failed)
        return;
    const MftEntry& table = tables.mft[ENTRY_TABLE];
    const bool namesNewest = header.tableOffset == table.offset && header.tableSize == table.size;
    bool isSound = namesNewest == (phase != CommitPhase::TABLES) && (phase == CommitPhase::IDLE || CanWrite());
    if (inChange || phase != CommitPhase::IDLE)
        isSound = isSound && (header.flags & HEADER_IN_CHANGE);

    // In a large archive this would take longer than the change.
    constexpr size_t SMALL_TABLE = 256;
    if (tables.mft.size() <= SMALL_TABLE)
    {
        isSound = isSound && ArchiveChainsAreSound(tables.mft);
        for (uint32_t entry = FIRST_STREAM_ENTRY; entry < tables.mft.size(); ++entry)
            isSound = isSound && tables.mft[entry].IsHead() == tables.directory.IsNamed(entry);
    }
    if (!isSound)
        ED_FAIL("The archive is out of order");
}

// ------------------------------------------------------------------------------------------------ commits

void ExeArchive::WriteHeader()
{
    if (headerDamaged)
        io.write(io.context, &header, 0, sizeof header);
    else
        io.write(io.context, &header.tableOffset, HEADER_FIXED_SIZE, sizeof header - HEADER_FIXED_SIZE);
}

void ExeArchive::BeginChange()
{
    if (inChange)
        return;
    inChange = true;
    if (phase == CommitPhase::IDLE && !failed)
    {
        header.flags |= HEADER_IN_CHANGE;
        WriteHeader();
    }
}

// New tables go beside the old ones, which stay in force until IoDone has heard that the new ones are on the disk.
void ExeArchive::Commit()
{
    if (!ED_CHECK(inChange && phase == CommitPhase::IDLE))
        return;
    inChange = false;
    wantsCommit = false;
    tables.space.BeginRelease();

    const std::vector<DirectoryRecord>& records = tables.directory.Records();
    const uint32_t directorySize = static_cast<uint32_t>(records.size() * sizeof(DirectoryRecord));
    MftEntry& directory = tables.mft[ENTRY_DIRECTORY];
    tables.MoveExtent(directory, directorySize);
    directory.check = CrcCompute(0, records.data(), directorySize);
    if (directorySize != 0)
        io.write(io.context, records.data(), directory.offset, directorySize);

    MftHeader& tableHeader = tables.Header();
    if (++tableHeader.generation == 0)
        tableHeader.generation = 1;
    tableHeader.entryCount = static_cast<uint32_t>(tables.mft.size());
    MftEntry& table = tables.mft[ENTRY_TABLE];
    tables.MoveExtent(table, tableHeader.entryCount * static_cast<uint32_t>(sizeof(MftEntry)));
    table.check = tables.TableCheck();
    io.write(io.context, tables.mft.data(), table.offset, table.size);

    phase = CommitPhase::TABLES;
    io.flush(io.context);
}

void ExeArchive::CommitIfDue()
{
    if (inChange && (writeThrough || wantsCommit) && steps == 0 && phase == CommitPhase::IDLE && !failed)
        Commit();
}

void ExeArchive::Fail()
{
    if (!failed)
        LogPrint(LOG_FAILURE, "The archive can't be written: it keeps its last committed state");
    failed = true;
    phase = CommitPhase::IDLE;
}

void ExeArchiveIoDone(ExeArchive* archive, ExeArchiveRequest request, bool ok)
{
    if (!ED_CHECK(archive))
        return;
    if (!ok)
        archive->Fail();
    else if (archive->phase == CommitPhase::TABLES && request == ExeArchiveRequest::FLUSH)
    {
        archive->header.tableOffset = archive->tables.mft[ENTRY_TABLE].offset;
        archive->header.tableSize = archive->tables.mft[ENTRY_TABLE].size;
        archive->WriteHeader();
        archive->phase = CommitPhase::HEADER;
        archive->io.flush(archive->io.context);
        archive->io.marker(archive->io.context);
    }
    else if (archive->phase == CommitPhase::HEADER && request == ExeArchiveRequest::MARKER)
    {
        archive->headerDamaged = false;
        archive->tables.space.Release();
        archive->phase = CommitPhase::IDLE;
        if (archive->inChange)
            archive->CommitIfDue();
        else
        {
            archive->header.flags &= ~HEADER_IN_CHANGE;
            archive->WriteHeader();
        }
    }
    archive->Validate();
}

uint32_t ExeArchiveGetSectorSize(const ExeArchive* archive)
{
    return ED_CHECK(archive) ? archive->header.sectorSize : 0;
}

bool ExeArchiveHasFailed(const ExeArchive* archive)
{
    return ED_CHECK(archive) && archive->failed;
}

// ------------------------------------------------------------------------------------------------ the archive

ExeArchive* ExeArchiveOpen(bool writable, const ExeArchiveIo& io, uint64_t fileLength, ExeArchiveProgressProc progress)
{
    if (!ED_CHECK(io.readNow) || !ED_CHECK(!writable || (io.write && io.writeNow && io.flush && io.marker)))
        return nullptr;
    auto archive = std::make_unique<ExeArchive>(io, fileLength);
    switch (ArchiveLoadTables(*archive, writable, progress))
    {
    case ArchiveLoad::LOADED:
        archive->Validate();
        return archive.release();
    case ArchiveLoad::UNUSABLE:
        return writable && (!io.mayMakeAnew || io.mayMakeAnew(io.context)) && Format(*archive) ? archive.release()
                                                                                               : nullptr;
    case ArchiveLoad::READ_FAILED:
        break;
    }
    return nullptr;
}

uint64_t ExeArchiveClose(ExeArchive* archive)
{
    if (!ED_CHECK(archive))
        return 0;
    const uint64_t end = archive->tables.space.End();
    delete archive;
    return end;
}

uint32_t ExeArchiveFindStream(const ExeArchive* archive, FileId file, uint8_t stream)
{
    if (!ED_CHECK(archive) || !ED_CHECK(file != FILE_ID_NONE))
        return 0;
    return FindInChain(archive->tables, archive->tables.directory.Find(file), stream);
}

ExeArchiveStreamInfo ExeArchiveGetStreamInfo(const ExeArchive* archive, FileId file, uint8_t stream)
{
    const uint32_t entry = ExeArchiveFindStream(archive, file, stream);
    if (entry == 0)
        return {0, 0, 0};
    return {entry, archive->tables.mft[entry].size, archive->tables.mft[entry].trailerLength};
}

void ExeArchiveReadEntry(ExeArchive* archive, uint32_t entry, void* buffer, uint32_t* check)
{
    if (!ED_CHECK(archive && buffer && check) ||
        !ED_CHECK(entry >= FIRST_STREAM_ENTRY && entry < archive->tables.mft.size()))
        return;
    const MftEntry& stream = archive->tables.mft[entry];
    *check = stream.check;
    archive->io.read(archive->io.context, buffer, stream.offset, stream.size);
}

uint32_t ExeArchiveWriteStream(ExeArchive* archive, FileId file, uint8_t stream, std::span<const uint8_t> bytes,
                               uint16_t trailerLength, std::optional<uint32_t> check)
{
    if (!ED_CHECK(archive && archive->CanWrite()) || !ED_CHECK(file != FILE_ID_NONE) ||
        !ED_CHECK(bytes.size() <= UINT32_MAX && trailerLength <= bytes.size()))
        return 0;
    archive->BeginChange();
    const uint32_t index = FindOrMakeEntry(archive->tables, file, stream);
    MftEntry& entry = archive->tables.mft[index];
    archive->tables.MoveExtent(entry, static_cast<uint32_t>(bytes.size()));
    entry.trailerLength = trailerLength;
    entry.check = check ? *check : CrcCompute(0, bytes.data(), bytes.size());
    if (!bytes.empty())
        archive->io.write(archive->io.context, bytes.data(), entry.offset, entry.size);
    archive->CommitIfDue();
    archive->Validate();
    return index;
}

bool ExeArchiveDeleteFile(ExeArchive* archive, FileId file)
{
    if (!ED_CHECK(archive && archive->CanWrite()) || !ED_CHECK(file != FILE_ID_NONE))
        return false;
    if (!RemoveFile(archive->tables, file))
        return false;
    archive->BeginChange();
    archive->CommitIfDue();
    archive->Validate();
    return true;
}

bool ExeArchiveLinkFile(ExeArchive* archive, FileId newId, FileId source)
{
    if (!ED_CHECK(archive && archive->CanWrite()) || !ED_CHECK(newId != FILE_ID_NONE && source != FILE_ID_NONE))
        return false;
    const uint32_t head = archive->tables.directory.Find(source);
    if (head == 0)
        return false;
    if (newId == source)
        return true;
    RemoveFile(archive->tables, newId);
    archive->tables.directory.Add(newId, head);
    archive->BeginChange();
    archive->CommitIfDue();
    archive->Validate();
    return true;
}

ExeArchiveLinkRange ExeArchiveGetLinkRange(const ExeArchive* archive, FileId file)
{
    if (!ED_CHECK(archive) || !ED_CHECK(file != FILE_ID_NONE))
        return {FILE_ID_NONE, FILE_ID_NONE};
    return archive->tables.directory.RangeOfEntry(archive->tables.directory.Find(file));
}

void ExeArchiveListStreams(const ExeArchive* archive, std::vector<StreamListRecord>& list)
{
    if (!ED_CHECK(archive))
        return;
    const std::vector<MftEntry>& mft = archive->tables.mft;
    for (uint32_t head = FIRST_STREAM_ENTRY; head < mft.size(); ++head)
    {
        if (!mft[head].IsHead())
            continue;
        const ExeArchiveLinkRange range = archive->tables.directory.RangeOfEntry(head);
        for (uint32_t entry = head; entry != 0; entry = mft[entry].next)
            list.push_back({mft[entry].offset, mft[entry].size + mft[entry].trailerLength, mft[entry].stream, 0, 0,
                            range.smallest, range.largest});
    }
}

void ExeArchiveSetWriteThrough(ExeArchive* archive, bool on)
{
    if (!ED_CHECK(archive))
        return;
    archive->writeThrough = on;
    archive->wantsCommit = archive->inChange;
    archive->CommitIfDue();
    archive->Validate();
}

void ExeArchiveBeginStep(ExeArchive* archive)
{
    if (ED_CHECK(archive))
        ++archive->steps;
}

void ExeArchiveEndStep(ExeArchive* archive)
{
    if (!ED_CHECK(archive && archive->steps != 0))
        return;
    --archive->steps;
    archive->CommitIfDue();
    archive->Validate();
}

void ExeArchiveRequestRepair(ExeArchive* archive)
{
    if (!ED_CHECK(archive && archive->CanWrite()))
        return;
    archive->header.flags |= HEADER_CHECK_STREAMS;
    if (archive->phase == CommitPhase::IDLE && !archive->failed)
        archive->WriteHeader();
}

// ------------------------------------------------------------------------------------------------ trailers

ExeArchiveTrailer ExeArchiveReadTrailer(std::span<const uint8_t> trailer)
{
    ExeArchiveTrailer result{true, 0};
    ByteReader in(trailer);
    while (in.Left())
    {
        // A size below that of these four bytes wraps, and so is too large as well.
        const auto record = in.Read<TrailerRecord>();
        ByteReader body(in.Bytes(size_t{record.size} - sizeof record));
        if (record.type == TRAILER_UNCOMPRESSED_SIZE && record.size == EXE_ARCHIVE_SIZE_RECORD)
            result.uncompressedSize = body.U32();
        else if (record.type >= TRAILER_MUST_BE_KNOWN)
            in.Fail();
    }
    return in.HasFailed() ? ExeArchiveTrailer{false, 0} : result;
}

std::optional<ExeArchivePayload> ExeArchiveGetPayload(std::span<const uint8_t> stored, uint16_t trailerLength)
{
    if (stored.size() > EXE_ARCHIVE_LARGEST_STREAM || trailerLength > stored.size())
        return std::nullopt;
    const ExeArchiveTrailer trailer = ExeArchiveReadTrailer(stored.last(trailerLength));
    if (!trailer.valid || trailer.uncompressedSize > EXE_ARCHIVE_LARGEST_STREAM)
        return std::nullopt;
    return ExeArchivePayload{stored.first(stored.size() - trailerLength), trailer.uncompressedSize};
}

void ExeArchiveWriteTrailer(uint8_t* destination, uint32_t uncompressedSize)
{
    const TrailerRecord record{EXE_ARCHIVE_SIZE_RECORD, TRAILER_UNCOMPRESSED_SIZE};
    std::memcpy(destination, &record, sizeof record);
    std::memcpy(destination + sizeof record, &uncompressedSize, sizeof uncompressedSize);
}
