// What the parts of the archive core share: the format on the disk, free space, the directory and the tables.
#pragma once

#include "Platform/Exe/ExeArchive.h"
#include "Platform/Exe/ExeArchiveSpace.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

static_assert(std::endian::native == std::endian::little, "the tables are read and written as they stand in memory");

// ------------------------------------------------------------------------------------------------ on the disk

constexpr uint32_t ARCHIVE_MAGIC = FourCc("3DH\x1a");
constexpr uint32_t TABLE_MAGIC = FourCc("Mft\x1a");
constexpr uint32_t DEFAULT_SECTOR_SIZE = 512;
constexpr uint32_t MAX_SECTOR_SIZE = 0x10000;

enum ArchiveHeaderFlags : uint32_t
{
    HEADER_IN_CHANGE = 1,
    HEADER_CHECK_STREAMS = 2,     // at the next open
};

struct ArchiveHeader
{
    // These never change once the archive exists.
    uint32_t magic;
    uint32_t headerSize;
    uint32_t sectorSize;
    uint32_t check;     // of the three words before it
    // These are written in place, together.
    uint64_t tableOffset;
    uint32_t tableSize;
    uint32_t flags;
};
static_assert(sizeof(ArchiveHeader) == 32);
constexpr uint32_t HEADER_FIXED_SIZE = offsetof(ArchiveHeader, tableOffset);
constexpr uint32_t HEADER_CHECKED_SIZE = offsetof(ArchiveHeader, check);

enum MftFlags : uint8_t
{
    MFT_IN_USE = 1,
    MFT_HEAD = 2,     // the first stream of a file
};

// One stream. The table of all of them is stored as it stands.
struct MftEntry
{
    uint64_t offset;
    uint32_t size;     // with the trailer
    uint16_t trailerLength;
    uint8_t flags;
    uint8_t stream;
    uint32_t next;     // the next stream of the same file; 0 ends the chain
    uint32_t check;

    bool InUse() const { return flags & MFT_IN_USE; }
    bool IsHead() const { return (flags & (MFT_IN_USE | MFT_HEAD)) == (MFT_IN_USE | MFT_HEAD); }
};
static_assert(sizeof(MftEntry) == 24);

// Entry 0 describes the table.
struct MftHeader
{
    uint32_t magic;
    uint32_t generation;     // counts the tables written, and is never 0 once one was
    uint32_t zero;
    uint32_t entryCount;
    uint64_t padding;
};
static_assert(sizeof(MftHeader) == sizeof(MftEntry));

constexpr uint32_t ENTRY_HEADER = 1;
constexpr uint32_t ENTRY_DIRECTORY = 2;
constexpr uint32_t ENTRY_TABLE = 3;
constexpr uint32_t FIRST_STREAM_ENTRY = 16;

// A file id and the head entry of its streams. Several ids may name the same one. Id 0 is a free slot.
struct DirectoryRecord
{
    FileId file;
    uint32_t entry;
};
static_assert(sizeof(DirectoryRecord) == 8);

// ------------------------------------------------------------------------------------------------ the directory

// Room for one more. Tables of hundreds of thousands of entries would waste half their memory if they doubled.
template <typename T>
void MakeRoom(std::vector<T>& table)
{
    constexpr size_t LEAST = 64;
    if (table.size() == table.capacity())
        table.reserve(table.size() + std::max(table.size() / 8, LEAST));
}

// The records as they are stored, and the ways to them: from an id by a hash, from an entry by a ring of its ids.
class ArchiveDirectory
{
public:
    ArchiveDirectory();

    // Takes over stored records that name entries below the count. False when an id occurs twice.
    bool Load(std::vector<DirectoryRecord>&& records, size_t entryCount);

    uint32_t Find(FileId file) const;     // the head entry, or 0
    void Add(FileId file, uint32_t entry);

    // Answers the entry that the id named, and whether no id names it now.
    struct Removed
    {
        uint32_t entry;
        bool orphaned;
    };
    Removed Remove(FileId file);
    void RemoveAllOfEntry(uint32_t entry);

    bool IsNamed(uint32_t entry) const { return entry < m_slotOfEntry.size() && m_slotOfEntry[entry] != NO_SLOT; }
    ExeArchiveLinkRange RangeOfEntry(uint32_t entry) const;

    const std::vector<DirectoryRecord>& Records() const { return m_records; }

private:
    static constexpr uint32_t NO_SLOT = ~0u;

    size_t BucketOf(FileId file) const { return IdNumber(file) & (m_buckets.size() - 1); }
    uint32_t FindSlot(FileId file) const;
    void Enter(uint32_t slot);
    void Rehash();

    // Per slot: the next in its bucket, and the next that names the same entry, in a ring.
    struct Links
    {
        uint32_t nextInBucket;
        uint32_t nextOfEntry;
    };
    std::vector<DirectoryRecord> m_records;
    std::vector<Links> m_links;
    std::vector<uint32_t> m_freeSlots;       // the last one is used first
    std::vector<uint32_t> m_buckets;         // a power of two of them
    std::vector<uint32_t> m_slotOfEntry;     // one slot of the ring
};

// ------------------------------------------------------------------------------------------------ the tables

// All that a committed state consists of, apart from the streams themselves.
struct ArchiveTables
{
    explicit ArchiveTables(uint32_t sectorSize) : space(sectorSize) {}

    std::vector<MftEntry> mft;
    std::vector<uint32_t> freeEntries;     // the last one is used first
    ArchiveDirectory directory;
    ArchiveSpace space;
    // An extent ran past the end of the file: its stream is lost, and the check of all streams drops it.
    bool lostStreams = false;

    MftHeader& Header() { return reinterpret_cast<MftHeader&>(mft[0]); }
    const MftHeader& Header() const { return reinterpret_cast<const MftHeader&>(mft[0]); }

    uint32_t NewEntry(uint8_t flags, uint8_t stream);
    void FreeEntry(uint32_t entry);
    void FreeChain(uint32_t head);
    std::vector<uint32_t> PreviousInChain() const;     // per entry; 0 for the first of its chain
    // Frees the old extent and takes a new one. The old bytes stay untouched until a commit has replaced them.
    void MoveExtent(MftEntry& entry, uint32_t size);

    // Over all entries but the one that holds it.
    uint32_t TableCheck() const;
};

// How far a commit has come. At any moment the header on the disk names tables that are there as a whole.
//
//     state     what holds                                                       which function leaves it
//     IDLE      the header names the tables of the last commit                   Commit
//     TABLES    new data and tables go to free space; the header still names     ExeArchiveIoDone, after the flush
//               the old ones, whose space isn't used again yet
//     HEADER    the new tables are on the disk, and the header that names        ExeArchiveIoDone, after the marker
//               them is on its way there
//
// A write or flush that fails leads back to IDLE, and from then on there are no commits.
enum class CommitPhase
{
    IDLE,
    TABLES,
    HEADER,
};

class ExeArchive
{
public:
    ExeArchive(const ExeArchiveIo& io, uint64_t fileLength)
        : io(io), fileLength(fileLength), tables(DEFAULT_SECTOR_SIZE)
    {
    }

    ExeArchiveIo io;
    uint64_t fileLength;     // when it was opened
    ArchiveHeader header{};
    ArchiveTables tables;
    bool inChange = false;
    bool writeThrough = true;
    bool wantsCommit = false;     // of what has gathered, although write-through is off
    uint32_t steps = 0;           // that have begun and not ended
    bool failed = false;
    CommitPhase phase = CommitPhase::IDLE;
    bool headerDamaged = false;     // then all of it is written, not only what changes

    bool CanWrite() const { return io.write != nullptr; }

    void BeginChange();
    void Commit();
    void CommitIfDue();
    void WriteHeader();
    void Fail();

    // Called after each change: fails a check when the tables and the phase don't fit together.
    void Validate() const;
};

// Each chain must be one of its own: no ring, no tail that two files share, no link to what isn't in use.
bool ArchiveChainsAreSound(const std::vector<MftEntry>& mft);

enum class ArchiveLoad
{
    LOADED,
    UNUSABLE,        // no tables: an archive may be made in its place
    READ_FAILED,     // the disk failed: nobody knows what the file holds
};
// Loads the tables, and repairs what is damaged.
ArchiveLoad ArchiveLoadTables(ExeArchive& archive, bool writable, ExeArchiveProgressProc progress);
