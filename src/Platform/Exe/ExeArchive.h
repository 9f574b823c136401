// The data archive's core: tables, free space, commits and repair of one archive file.
//
// It does no I/O of its own and takes no lock: its owner gives it procedures, and makes every call, the completions
// included, under one lock. Whatever moment the power fails at, the file holds the last committed state: new data and
// tables go to free space, and the header names them only once they are on the disk.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "Base/rtl/Ids.h"

class ExeArchive;

// One stored stream, as the archive lists it.
struct StreamListRecord
{
    uint64_t offset;
    uint32_t byteCount;     // stored bytes plus their trailer's length
    uint8_t stream;
    uint8_t marks;     // 0 when listed; the importer's
    uint16_t reserved;
    FileId smallestId;     // of the ids that share the file
    FileId largestId;
};
static_assert(sizeof(StreamListRecord) == 24);

enum class ExeArchiveRequest : uint32_t
{
    FLUSH = 0,
    MARKER = 2,
};

// What the owner does for its archive, with its context first. All queued requests are carried out in order.
struct ExeArchiveIo
{
    void* context;
    // Completes, by ExeArchiveIoDone, once all that was queued before it is on the disk.
    void (*flush)(void* context);
    // Completes, by ExeArchiveIoDone, once all that was queued before it is done.
    void (*marker)(void* context);
    // Reads into the buffer of the stream that the owner is opening.
    void (*read)(void* context, void* buffer, uint64_t offset, uint32_t size);
    // False when the disk failed; bytes past the end of the file are zeros and no failure.
    bool (*readNow)(void* context, void* buffer, uint64_t offset, uint32_t size);
    // Queues a write. The owner copies the bytes unless they are those of the stream that it hands over.
    void (*write)(void* context, const void* buffer, uint64_t offset, uint32_t size);
    // False when the disk failed.
    bool (*writeNow)(void* context, const void* buffer, uint64_t offset, uint32_t size);
    // Whether an archive may be made over a file that holds none. Null: it may.
    bool (*mayMakeAnew)(void* context);
};

// Told how far a repair has come.
using ExeArchiveProgressProc = void (*)(uint32_t done, uint32_t total);

// Loads the archive; repairs it when it is damaged. One opened for writing that holds no tables at all is made anew,
// but never after a failed read. An owner that can only read leaves flush, marker and the writes null. Null when it
// can't be had.
ExeArchive* ExeArchiveOpen(bool writable, const ExeArchiveIo& io, uint64_t fileLength,
                           ExeArchiveProgressProc progress = nullptr);

// Answers where the used space ends: the owner cuts the file there when it changed the archive. Commits nothing.
uint64_t ExeArchiveClose(ExeArchive* archive);

// Entries name streams; 0 is none.
uint32_t ExeArchiveFindStream(const ExeArchive* archive, FileId file, uint8_t stream);

struct ExeArchiveStreamInfo
{
    uint32_t entry;     // 0 when the archive lacks the stream
    uint32_t size;      // as stored, with the trailer
    uint16_t trailerLength;
};
ExeArchiveStreamInfo ExeArchiveGetStreamInfo(const ExeArchive* archive, FileId file, uint8_t stream);

// Starts reading an entry whose size is not 0, and stores the CRC-32 that its bytes must have.
void ExeArchiveReadEntry(ExeArchive* archive, uint32_t entry, void* buffer, uint32_t* check);

// Stores the bytes, of which the last ones are the trailer, and answers the stream's entry. Who knows their CRC-32 tells it.
uint32_t ExeArchiveWriteStream(ExeArchive* archive, FileId file, uint8_t stream, std::span<const uint8_t> bytes,
                               uint16_t trailerLength, std::optional<uint32_t> check = std::nullopt);

// False when the archive lacks the file.
bool ExeArchiveDeleteFile(ExeArchive* archive, FileId file);

// From now on the new id names the source's file, with all its streams. False when the source is missing.
bool ExeArchiveLinkFile(ExeArchive* archive, FileId newId, FileId source);

// The smallest and the largest id that share the file; both FILE_ID_NONE when the archive lacks it.
struct ExeArchiveLinkRange
{
    FileId smallest;
    FileId largest;
};
ExeArchiveLinkRange ExeArchiveGetLinkRange(const ExeArchive* archive, FileId file);

// Appends a record for each stream, in no particular order.
void ExeArchiveListStreams(const ExeArchive* archive, std::vector<StreamListRecord>& list);

// On: each change is committed at once, as after opening. Off: changes gather. Either switch commits what has gathered.
void ExeArchiveSetWriteThrough(ExeArchive* archive, bool on);

// Between the two nothing is committed, whoever changes it, so all of it is in force at once. They nest.
void ExeArchiveBeginStep(ExeArchive* archive);
void ExeArchiveEndStep(ExeArchive* archive);

// The next open checks every stream.
void ExeArchiveRequestRepair(ExeArchive* archive);

// To be called when a flush or marker request has completed; a flush says whether it, and every write before it, went
// well. After a failure the archive stays usable but commits nothing more: the disk keeps the last committed state.
void ExeArchiveIoDone(ExeArchive* archive, ExeArchiveRequest request, bool ok);

// At a multiple of which each stream begins.
uint32_t ExeArchiveGetSectorSize(const ExeArchive* archive);

// True once a write or flush has failed.
bool ExeArchiveHasFailed(const ExeArchive* archive);

// What the last bytes of a stored stream say about it.
struct ExeArchiveTrailer
{
    bool valid;
    uint32_t uncompressedSize;     // 0: the bytes before the trailer are stored as they are
};
ExeArchiveTrailer ExeArchiveReadTrailer(std::span<const uint8_t> trailer);

// The content of a stored stream, or what unpacks to it.
struct ExeArchivePayload
{
    std::span<const uint8_t> bytes;
    uint32_t uncompressedSize;     // 0: the bytes are the content
};
// Nothing when the trailer is damaged, or the content larger than any stream.
std::optional<ExeArchivePayload> ExeArchiveGetPayload(std::span<const uint8_t> stored, uint16_t trailerLength);
constexpr uint32_t EXE_ARCHIVE_LARGEST_STREAM = 0x7FFFFF00;

// Appends the record that ExeArchiveReadTrailer finds; the destination has room for its 8 bytes.
constexpr uint16_t EXE_ARCHIVE_SIZE_RECORD = 8;
void ExeArchiveWriteTrailer(uint8_t* destination, uint32_t uncompressedSize);
