// The objects behind the file layer, all of them guarded by its one lock.
//
// A request that runs keeps its data block and its file alive, so both may be given up at any moment.
#pragma once

#include "Base/rtl/Hash.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeLock.h"

#include <deque>
#include <mutex>
#include <string>

class ExeFileObject;

// ------------------------------------------------------------------------------------------------ data blocks

// Bytes that are read, written or handed to readers. They follow the block, and two zero characters follow them.
struct alignas(16) ExeFileData
{
    enum class Io : uint8_t
    {
        IDLE,
        READING,
        WRITING,
    };

    // The largest length that a block can have.
    static constexpr uint32_t MAX_LENGTH = EXE_ARCHIVE_LARGEST_STREAM;

    static ExeFileData* Create(uint32_t length);
    static ExeFileData* OfBytes(const void* bytes)
    {
        return const_cast<ExeFileData*>(static_cast<const ExeFileData*>(bytes) - 1);
    }
    uint8_t* Bytes() { return reinterpret_cast<uint8_t*>(this + 1); }

    void AddRef() { ++references; }
    void Release();
    void Lock();
    void Unlock();
    void Terminate();     // writes the zeros behind the bytes

    void StartRead(ExeFileObject& owner, uint64_t offset);
    void StartWrite(ExeFileObject& owner, uint64_t offset, uint32_t size, bool tellsOwner, uint32_t flags = 0);
    void Complete(ExeIoKind kind, bool failed, bool damaged);     // the request is done, or was refused
    void MarkCorrupt();

    // The content of a stored stream that is compressed; null for one that isn't, or is damaged. It needs no lock while
    // the bytes stay as they are.
    ExeFileData* Unpack();

    uint32_t references = 1;
    uint32_t locks = 0;     // readers that hold the bytes
    uint32_t length;
    uint32_t expectedCheck = 0;     // that the bytes must have once they are read; 0 for any
    uint16_t trailerLength = 0;
    Io io = Io::IDLE;
    bool corrupt = false;
    bool unreadable = false;            // corrupt because the disk failed
    bool reported = false;              // that it is corrupt
    bool tellsOwner = false;            // the owner counts its requests
    bool isUnpacked = false;            // by the thread that reads it
    bool isAwaited = false;             // whoever starts the read waits for it next
    ExeFileData* content = nullptr;     // what came of that, until somebody wants it
    // While a request runs:
    uint32_t key = 0;
    uint32_t bytesInFlight = 0;
    ExeFileObject* owner = nullptr;
};

// ------------------------------------------------------------------------------------------------ files

// An open file, shared by all who open its path.
class ExeFileObject
{
public:
    enum class Kind
    {
        OS_FILE,
        ARCHIVE,
    };

    // What opening the file told of it.
    struct Opened
    {
        W9xFileRec* io;
        ExeFileError readOnlyError;     // why it can't be written
        uint64_t size;
        uint64_t time;     // of its last write
    };

    ExeFileObject(Kind kind, const char16_t* path, const Opened& opened)
        : kind(kind), path(path), io(opened.io), readOnlyError(opened.readOnlyError), size(opened.size),
          time(opened.time)
    {
    }
    virtual ~ExeFileObject();

    // A flush or marker is done, or a write of a block that tells its owner.
    virtual void IoDone(ExeIoKind kind, bool ok) = 0;

    void AddRef() { ++references; }
    void Release();

    // Requests that the file itself waits for. They keep it alive.
    void AddUse();
    void DropUse();

    const char16_t* Path() const { return path.c_str(); }
    bool IsWritable() const { return readOnlyError == EXE_FILE_OK; }
    uintptr_t AsParam() { return reinterpret_cast<uintptr_t>(this); }     // of a request

    const Kind kind;
    const std::u16string path;     // in full form
    HashLink byPath;
    W9xFileRec* const io;
    const ExeFileError readOnlyError;
    const uint64_t size;     // when it was opened
    const uint64_t time;
    uint32_t references = 1;
    uint32_t uses = 0;
};

// A stream that somebody has open. Ids that are linked share it.
struct ExeFileStream
{
    ExeFileStream(FileId file, uint8_t stream, uint32_t entry) : file(file), stream(stream), entry(entry) {}
    ~ExeFileStream()
    {
        if (data)
            data->Release();
    }

    FileId file;
    uint8_t stream;
    uint32_t entry;
    HashLink byEntry;
    uint32_t references = 0;
    ExeFileData* data = nullptr;
};

class ExeArchiveFile final : public ExeFileObject
{
public:
    ExeArchiveFile(const char16_t* path, const Opened& opened) : ExeFileObject(Kind::ARCHIVE, path, opened) {}
    ~ExeArchiveFile() override;

    bool OpenCore(bool forWriting, ExeArchiveProgressProc progress);
    void IoDone(ExeIoKind kind, bool ok) override;

    // Null when the archive lacks it.
    ExeFileStream* OpenStream(FileId file, uint8_t stream, bool isUnpacked, bool isAwaited);
    void CloseStream(ExeFileStream& stream);
    // Opens it for who hasn't yet.
    void StoreStream(FileId file, uint8_t stream, ExeFileData* data, uint32_t check, ExeFileStream*& open);
    // Before an id is taken from its file. Streams that go with it stay only with those who have them open.
    void LeaveToReaders(FileId file);
    // Gives the core a stream's bytes, with their CRC-32; it starts the write of that very block.
    uint32_t HandOver(FileId file, uint8_t stream, ExeFileData* data, uint32_t check);

    ExeArchive* core = nullptr;
    bool modified = false;
    bool toldPlayer = false;           // that the archive can't be written
    bool isOther = false;              // a file that has this name besides its own, and holds no archive
    ExeFileData* handed = nullptr;     // the block of the stream that the core is dealing with
    Hash<ExeFileStream, &ExeFileStream::byEntry, &ExeFileStream::entry> streams;
};

class ExeOsFile final : public ExeFileObject
{
public:
    ExeOsFile(const char16_t* path, const Opened& opened)
        : ExeFileObject(Kind::OS_FILE, path, opened), writtenEnd(opened.size), logicalSize(opened.size)
    {
    }
    ~ExeOsFile() override;

    void IoDone(ExeIoKind kind, bool ok) override;

    bool ReadWhole();     // false when it is too large
    void Write(ExeFileData* content, bool safe);

    ExeFileData* data = nullptr;     // the whole file; none until it is read or written
    uint64_t writtenEnd;             // the furthest that was ever written
    uint64_t logicalSize;
    bool failed = false;     // a write, since the last one that was reported

private:
    // A write of a block, or without one a change of the length.
    struct Request
    {
        ExeFileData* block;
        uint64_t offset;     // or the new length
        uint32_t size;
        bool afterFlush;     // only once all before it is on the disk
    };

    void Submit(const Request& request);
    void Start(const Request& request);
    void StartFlush(uint64_t newLength);
    void KeepOldContent();

    std::deque<Request> m_queue;
    bool m_flushing = false;
    bool m_writing = false;
};

// ------------------------------------------------------------------------------------------------ shared state

extern ExeLock g_fileLock;

// Frames wait for this lock, so whoever leaves it wakes the workers for what was queued under it only then.
class FileLock
{
public:
    explicit FileLock(ExeLock& lock) : m_lock(lock) { ExeIoHoldCalls(); }
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;
    ~FileLock()
    {
        if (m_lock.owns_lock())
            unlock();
    }
    void lock()
    {
        m_lock.lock();
        ExeIoHoldCalls();
    }
    void unlock()
    {
        m_lock.unlock();
        ExeIoMakeCalls();
    }

private:
    std::unique_lock<ExeLock> m_lock;
};

uint64_t ExeFileGetBytesUnderWay();

// Leaves the lock while as many bytes are under way as the limit allows.
void ExeFileWaitForIoLimit(FileLock& lock);

// Waits until the block that the pointer names is read, and locks it. Another may take its place meanwhile.
ExeFileData* ExeFileLockData(FileLock& lock, ExeFileObject& file, ExeFileData* const& current);

// Opens the file, or shares it when it is open as the same kind. Null with the error.
ExeFileObject* ExeFileOpenShared(ExeFileObject::Kind kind, const char16_t* path, uint32_t access, ExeFileError* error);
