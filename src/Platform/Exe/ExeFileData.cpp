// Data blocks, and the files that own their requests.

#include "Platform/Exe/ExeFileInt.h"

#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Mem.h"
#include "Platform/Exe/ExeThread.h"
#include "Win/Kernel.h"
#include "Win/Uncover.h"
#include "Win/Window.h"

#include <atomic>
#include <new>

constinit ExeLock g_fileLock(LockRank::FILE_LAYER);

namespace
{
constexpr size_t ZEROS_BEHIND = 2 * sizeof(char16_t);

constinit Lasting<Hash<ExeFileObject, &ExeFileObject::byPath, &ExeFileObject::Path, HashByTextIW>> s_files;
uint64_t s_bytesInFlight = 0;
uint64_t s_ioLimit = 0;     // 0 for none

std::atomic<bool> s_hasFailed = false;       // an archive
std::atomic<HANDLE> s_message = nullptr;     // the thread that tells the player so

// On a thread of its own: files are read and written while the message is open.
void TellPlayer()
{
    if (s_hasFailed.exchange(true))
        return;
    const auto show = [](void*) -> unsigned
    {
        WinUncoverScreen();
        MessageBoxW(0, u"The data archive can't be written. What changes from now on is lost when the program ends.",
                    u"Error", MB_OK | MB_ICONERROR | MB_SYSTEMMODAL);
        return 0;
    };
    s_message = reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, show, nullptr, 0, nullptr));
}

void OnIoDone(W9xFileRec*, ExeIoKind kind, const ExeIoResult& result, uintptr_t)
{
    bool tellPlayer = false;
    if (kind == ExeIoKind::FLUSH || kind == ExeIoKind::MARKER)
    {
        auto* file = reinterpret_cast<ExeFileObject*>(result.param);
        FileLock lock(g_fileLock);
        file->IoDone(kind, result.error == EXE_FILE_OK);
        if (file->kind == ExeFileObject::Kind::ARCHIVE)
        {
            auto* archive = static_cast<ExeArchiveFile*>(file);
            tellPlayer = ExeArchiveHasFailed(archive->core) && !std::exchange(archive->toldPlayer, true);
        }
        file->DropUse();
    }
    else
    {
        auto* block = reinterpret_cast<ExeFileData*>(result.param);
        const bool failed = result.error != EXE_FILE_OK;
        // The request owns the bytes until it is finished, so they need no lock.
        const bool damaged = kind == ExeIoKind::READ &&
                             (failed || (block->expectedCheck != 0 &&
                                         CrcCompute(0, block->Bytes(), block->length) != block->expectedCheck));
        const bool isUnpacked = kind == ExeIoKind::READ && block->isUnpacked && !damaged;
        ExeFileData* const content = isUnpacked ? block->Unpack() : nullptr;
        FileLock lock(g_fileLock);
        if (content)
            block->content = content;
        block->Complete(kind, failed, damaged);
    }
    if (tellPlayer)
        TellPlayer();
}
}

// ------------------------------------------------------------------------------------------------ data blocks

ExeFileData* ExeFileData::Create(uint32_t length)
{
    auto* block = new (MemAlloc(sizeof(ExeFileData) + length + ZEROS_BEHIND)) ExeFileData{};
    block->length = length;
    block->Terminate();
    return block;
}

void ExeFileData::Terminate()
{
    MemZero(Bytes() + length, ZEROS_BEHIND);
}

void ExeFileData::Release()
{
    if (!ED_CHECK(references != 0))
        return;
    --references;
    if (references == 1 && io == Io::READING && ExeIoCancelRead(owner->io, key))
        return Complete(ExeIoKind::READ, false, false);     // which was the last to hold the block
    if (references != 0)
        return;
    if (content)
        content->Release();
    MemFree(this);
}

void ExeFileData::Lock()
{
    if (locks++ == 0)
        AddRef();
}

void ExeFileData::Unlock()
{
    if (ED_CHECK(locks != 0) && --locks == 0)
        Release();
}

void ExeFileData::StartRead(ExeFileObject& file, uint64_t offset)
{
    if (!ED_CHECK(io == Io::IDLE))
        return;
    io = Io::READING;
    owner = &file;
    owner->AddRef();
    AddRef();
    bytesInFlight = length;
    s_bytesInFlight += bytesInFlight;
    const uint32_t flags = isAwaited ? EXE_IO_NOTIFY | EXE_IO_AWAITED : EXE_IO_NOTIFY;
    key = ExeIoRead(file.io, Bytes(), offset, length, flags, reinterpret_cast<uintptr_t>(this));
    if (!key)
        Complete(ExeIoKind::READ, true, true);     // nobody carries it out any more, so nobody may wait for it
}

void ExeFileData::StartWrite(ExeFileObject& file, uint64_t offset, uint32_t size, bool tells, uint32_t flags)
{
    if (!ED_CHECK(io == Io::IDLE) || !ED_CHECK(expectedCheck == 0) || !ED_CHECK(size <= length))
        return;
    io = Io::WRITING;
    owner = &file;
    owner->AddRef();
    AddRef();
    tellsOwner = tells;
    if (tells)
        owner->AddUse();
    bytesInFlight = length;
    s_bytesInFlight += bytesInFlight;
    key = ExeIoWrite(file.io, Bytes(), offset, size, EXE_IO_NOTIFY | flags, reinterpret_cast<uintptr_t>(this));
    if (!key)
        Complete(ExeIoKind::WRITE, true, false);
}

void ExeFileData::Complete(ExeIoKind kind, bool failed, bool damaged)
{
    if (tellsOwner)
    {
        owner->IoDone(kind, !failed);
        owner->DropUse();
    }
    unreadable = kind == ExeIoKind::READ && failed;
    io = Io::IDLE;
    key = 0;
    expectedCheck = 0;
    tellsOwner = false;
    s_bytesInFlight -= std::exchange(bytesInFlight, 0);
    if (damaged)
        MarkCorrupt();
    std::exchange(owner, nullptr)->Release();
    Release();
}

void ExeFileData::MarkCorrupt()
{
    corrupt = true;
    length = 0;
    trailerLength = 0;
    Terminate();
}

ExeFileData* ExeFileData::Unpack()
{
    const auto payload = ExeArchiveGetPayload({Bytes(), length}, trailerLength);
    if (!payload || payload->uncompressedSize == 0)
        return nullptr;
    ExeFileData* const plain = Create(payload->uncompressedSize);
    if (CmpDecompress({plain->Bytes(), plain->length}, payload->bytes))
        return plain;
    plain->Release();
    return nullptr;
}

// ------------------------------------------------------------------------------------------------ files

ExeFileObject::~ExeFileObject() = default;

void ExeFileObject::Release()
{
    if (ED_CHECK(references != 0) && --references == 0)
        delete this;
}

void ExeFileObject::AddUse()
{
    if (uses++ == 0)
        AddRef();
}

void ExeFileObject::DropUse()
{
    if (ED_CHECK(uses != 0) && --uses == 0)
        Release();
}

ExeFileObject* ExeFileOpenShared(ExeFileObject::Kind kind, const char16_t* path, uint32_t access, ExeFileError* error)
{
    if (ExeFileObject* file = s_files->Find(path))
    {
        ExeEnsureStarted();     // somebody may have held it since before the workers ended
        *error = file->kind != kind                                    ? EXE_FILE_SHARING
                 : access & EXE_FILE_WRITE && file->readOnlyError != 0 ? file->readOnlyError
                                                                       : EXE_FILE_OK;
        if (*error != EXE_FILE_OK)
            return nullptr;
        file->AddRef();
        return file;
    }

    ExeFileObject::Opened opened{};
    uint32_t openFlags = 0;
    if (access & EXE_FILE_READ_ONLY)
        openFlags |= EXE_IO_OPEN_READ_ONLY;
    if (access & EXE_FILE_WRITE)
        openFlags |= EXE_IO_OPEN_WRITE;
    if (kind == ExeFileObject::Kind::ARCHIVE)
        openFlags |= EXE_IO_OPEN_VITAL;     // all other files can be done without
    opened.io = ExeIoOpen(path, OnIoDone, error, openFlags, 0, &opened.size, &opened.time);
    if (!opened.io)
        return nullptr;
    opened.readOnlyError = std::exchange(*error, EXE_FILE_OK);
    ExeFileObject* file;
    if (kind == ExeFileObject::Kind::ARCHIVE)
        file = new ExeArchiveFile(path, opened);
    else
        file = new ExeOsFile(path, opened);
    s_files->Insert(*file);
    return file;
}

bool ExeFileDeletePath(const char16_t* path, ExeFileError* error)
{
    if (!ED_CHECK(path))
        return false;
    FileLock lock(g_fileLock);
    const ExeFileError result = s_files->Find(path) ? EXE_FILE_SHARING
                                : ExeIoDelete(path) ? EXE_FILE_OK
                                                    : EXE_FILE_DENIED;
    if (error)
        *error = result;
    return result == EXE_FILE_OK;
}

// ------------------------------------------------------------------------------------------------ waits

void ExeFileSetIoLimit(uint64_t bytes)
{
    FileLock lock(g_fileLock);
    s_ioLimit = bytes;
}

uint64_t ExeFileGetBytesUnderWay()
{
    return s_bytesInFlight;
}

void ExeFileWaitForIoLimit(FileLock& lock)
{
    for (uint32_t sleep = 0; s_ioLimit != 0 && s_bytesInFlight >= s_ioLimit; sleep = 1)
    {
        lock.unlock();
        ExeSleep(sleep);
        lock.lock();
    }
}

ExeFileData* ExeFileLockData(FileLock& lock, ExeFileObject& file, ExeFileData* const& current)
{
    for (;;)
    {
        ExeFileData* block = current;
        block->Lock();
        while (block->io == ExeFileData::Io::READING)
        {
            const uint32_t key = block->key;
            lock.unlock();
            ExeIoWait(file.io, key, INFINITE);
            lock.lock();
        }
        if (block == current)
            return block;
        block->Unlock();
    }
}

bool ExeFileEndMessage()
{
    constexpr DWORD LONGEST_READING_MS = 60'000;     // nobody may be there
    if (const HANDLE message = s_message.exchange(nullptr))
    {
        WaitForSingleObject(message, LONGEST_READING_MS);
        CloseHandle(message);
    }
    return !s_hasFailed.exchange(false);
}

void ExeFileForgetMessage()
{
    if (const HANDLE message = s_message.exchange(nullptr))
        CloseHandle(message);
}

bool ExeFileIsUnreadable(const void* data)
{
    if (!ED_CHECK(data))
        return false;
    FileLock lock(g_fileLock);
    return ExeFileData::OfBytes(data)->unreadable;
}

void ExeFileReleaseData(const void* data)
{
    if (!ED_CHECK(data))
        return;
    FileLock lock(g_fileLock);
    ExeFileData::OfBytes(data)->Unlock();
}
