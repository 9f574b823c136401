#include "Platform/Exe/W9xFile.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Handle.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/W9xThread.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsStr.h"
#include "Win/File.h"
#include "Win/Uncover.h"
#include "Win/Window.h"

#include <atomic>
#include <mutex>
#include <string>
#include <vector>

class W9xFileRec final : public HandleObject
{
public:
    W9xFileRec(HANDLE handle, ExeIoDoneProc done, uintptr_t param, const char16_t* vitalPath)
        : handle(handle), done(done), param(param), vitalPath(vitalPath)
    {
    }
    ~W9xFileRec() override
    {
        if (m_users)
            CloseHandle(handle);
    }

    // The opener, and every operation until it is carried out: the last one closes the file. A completion may still hold
    // the record then, but who learned from it that all is done can open the file again at once.
    void AddUser() { ++m_users; }
    void DropUser()
    {
        if (--m_users == 0)
            CloseHandle(handle);
    }

    ExeLock lock{LockRank::FILE};     // held by the operation that changes it
    const HANDLE handle;
    const ExeIoDoneProc done;
    const uintptr_t param;
    const std::u16string vitalPath;                         // empty when the process can do without it
    std::atomic<ExeFileError> writeError = EXE_FILE_OK;     // the first one since the last flush

private:
    std::atomic<uint32_t> m_users = 1;
};

struct W9xFileOp
{
    ExeIoKind kind;
    bool notify;
    ExeIoResult result;         // what the completion will see
    bool joins = false;         // a write: EXE_IO_JOINS
    bool isFilled = false;      // a read, from what was still to be written
    bool isWritten = false;     // a write, with one before it

    uint64_t End() const { return result.offset + result.length; }
};

namespace
{
// The player is told, and the process ends: going on would lose what comes next. What was committed is safe.
[[noreturn]] void EndOnFullDisk(const char16_t* path)
{
    constexpr uint32_t WHAT_TO_DO = 69;     // of the embedded texts
    char16_t format[PATH_SIZE], shown[PATH_SIZE], text[2 * PATH_SIZE];
    OsStrFromShown(format, MainGetEmbeddedText(WHAT_TO_DO), PATH_SIZE);
    PathForUser(shown, path, PATH_SIZE);
    StrCopyW(text, u"Disk full!\n\n", std::size(text));
    const size_t length = StrLenW(text);
    StrPrintfUncheckedW(text + length, std::size(text) - length, format, shown);
    WinUncoverScreen();
    MessageBoxW(0, text, u"Error", MB_OK | MB_ICONERROR | MB_SYSTEMMODAL);
    RtlSetFatalExit();
    TerminateProcess(GetCurrentProcess(), 1);
    __builtin_unreachable();
}

OVERLAPPED PlaceAt(uint64_t offset)
{
    OVERLAPPED place{};
    place.Offset = static_cast<DWORD>(offset);
    place.OffsetHigh = static_cast<DWORD>(offset >> 32);
    return place;
}

ExeFileError W9xFileReadAt(W9xFileRec& file, void* buffer, uint64_t offset, uint32_t length)
{
    constexpr uint32_t MOST_FAILURES = 2;     // a disk that fails once mostly reads the same bytes the next time
    auto* bytes = static_cast<uint8_t*>(buffer);
    uint32_t done = 0;
    ExeFileError error = EXE_FILE_OK;
    for (uint32_t failures = 0; done < length && failures < MOST_FAILURES;)
    {
        OVERLAPPED place = PlaceAt(offset + done);
        DWORD read = 0;
        const bool isRead = ReadFile(file.handle, bytes + done, length - done, &read, &place);
        if (!isRead && ++failures == MOST_FAILURES)
            error = ExeMapWin32Error(GetLastError());
        if (isRead && read == 0)
            break;
        if (read != 0)
            failures = 0;
        done += read;
    }
    MemZero(bytes + done, length - done);
    return error;
}

ExeFileError W9xFileWriteAt(W9xFileRec& file, const void* buffer, uint64_t offset, uint32_t length)
{
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    for (uint32_t done = 0; done < length;)
    {
        OVERLAPPED place = PlaceAt(offset + done);
        DWORD written = 0;
        const bool ok = WriteFile(file.handle, bytes + done, length - done, &written, &place);
        const DWORD reason = ok ? ERROR_SUCCESS : GetLastError();
        if (reason == ERROR_DISK_FULL && !file.vitalPath.empty())
            EndOnFullDisk(file.vitalPath.c_str());
        if (!ok || written == 0)
        {
            const ExeFileError error = ok ? EXE_FILE_BAD_PATH : ExeMapWin32Error(reason);
            ExeFileError none = EXE_FILE_OK;
            file.writeError.compare_exchange_strong(none, error);
            return error;
        }
        done += written;
    }
    return EXE_FILE_OK;
}

// One large write takes a slow disk no longer than a small one. What fails as a whole is left to each by itself.
void WriteTogether(W9xFileRec& file, W9xFileOp& first, std::span<W9xFileOp* const> joined)
{
    const uint64_t start = first.result.offset;
    std::vector<uint8_t> bytes(static_cast<size_t>(joined.back()->End() - start));
    const auto add = [&](const ExeIoResult& write)
    { MemCopy(&bytes[static_cast<size_t>(write.offset - start)], write.buffer, static_cast<size_t>(write.length)); };
    add(first.result);
    for (const W9xFileOp* op : joined)
        add(op->result);
    OVERLAPPED place = PlaceAt(start);
    DWORD written = 0;
    const bool isWhole = WriteFile(file.handle, bytes.data(), static_cast<DWORD>(bytes.size()), &written, &place) &&
                         written == bytes.size();
    first.isWritten = isWhole;
    first.joins = isWhole;
    for (W9xFileOp* op : joined)
        op->isWritten = op->joins = isWhole;
}

ExeFileError W9xFileSetLength(W9xFileRec& file, uint64_t length)
{
    if (!ED_CHECK(length != EXE_IO_KEEP_LENGTH))
        return EXE_FILE_BAD_PATH;
    LARGE_INTEGER end = {};
    end.QuadPart = static_cast<LONGLONG>(length);
    if (SetFilePointerEx(file.handle, end, nullptr, FILE_BEGIN) && SetEndOfFile(file.handle))
        return EXE_FILE_OK;
    return ExeMapWin32Error(GetLastError());
}

// Answers the first thing that went wrong since the last flush: a write that never reached the disk, or this flush. It
// comes with the file's lock, and leaves it before it waits for the disk.
ExeFileError W9xFileFlush(W9xFileRec& file, uint64_t newLength)
{
    const ExeFileError lengthError = newLength == EXE_IO_KEEP_LENGTH ? EXE_FILE_OK : W9xFileSetLength(file, newLength);
    const ExeFileError writeError = file.writeError.exchange(EXE_FILE_OK);
    file.lock.unlock();
    const ExeFileError flushError = FlushFileBuffers(file.handle) ? EXE_FILE_OK : ExeMapWin32Error(GetLastError());
    return writeError ? writeError : lengthError ? lengthError : flushError;
}

// The record of a file just opened, which it closes when it is no disk file or can't tell its size.
W9xFileRec* MakeRecord(HANDLE handle, ExeIoDoneProc done, uintptr_t fileParam, ExeFileError* error, uint64_t* size,
                       uint64_t* time, const char16_t* vitalPath = u"")
{
    LARGE_INTEGER length = {};
    if (GetFileType(handle) != FILE_TYPE_DISK)
        *error = EXE_FILE_NOT_FOUND;
    else if (size && !GetFileSizeEx(handle, &length))
        *error = ExeMapWin32Error(GetLastError());
    else
    {
        if (size)
            *size = static_cast<uint64_t>(length.QuadPart);
        FILETIME written{};
        if (time && GetFileTime(handle, nullptr, nullptr, &written))
            *time = uint64_t{written.dwHighDateTime} << 32 | written.dwLowDateTime;
        auto* file = new W9xFileRec(handle, done, fileParam, vitalPath);
        file->AddRef();
        return file;
    }
    CloseHandle(handle);
    return nullptr;
}

uint32_t Queue(W9xFileRec* file, ExeIoKind kind, uint32_t flags, const ExeIoResult& result)
{
    file->AddUser();
    const bool notify = flags & EXE_IO_NOTIFY, joins = flags & EXE_IO_JOINS;
    const uint32_t key = W9xFileQueue(file, new W9xFileOp{kind, notify, result, joins}, flags & EXE_IO_AWAITED);
    if (!key)
        file->DropUser();
    return key;
}
}

void W9xFileAddRef(W9xFileRec* file)
{
    file->AddRef();
}

void W9xFileDropRef(W9xFileRec* file)
{
    file->Release();
}

ExeFileError ExeMapWin32Error(DWORD error)
{
    switch (error)
    {
    case ERROR_SUCCESS:
        return EXE_FILE_OK;
    case ERROR_FILE_NOT_FOUND:
        return EXE_FILE_NOT_FOUND;
    case ERROR_ACCESS_DENIED:
    case ERROR_FILE_EXISTS:
    case ERROR_ALREADY_EXISTS:
        return EXE_FILE_DENIED;
    case ERROR_SHARING_VIOLATION:
        return EXE_FILE_SHARING;
    case ERROR_PATH_NOT_FOUND:
    case ERROR_BAD_NETPATH:
    case ERROR_BAD_NET_NAME:
    case ERROR_INVALID_NAME:
    case ERROR_NETWORK_UNREACHABLE:
    case ERROR_HOST_UNREACHABLE:
    case ERROR_CANT_ACCESS_DOMAIN_INFO:
        return EXE_FILE_BAD_PATH;
    default:
        LogPrint(LOG_INFO, "Unexpected Win32 error [%#x]", error);
        return EXE_FILE_BAD_PATH;
    }
}

W9xFileRec* W9xFileOpen(const char16_t* path, ExeIoDoneProc done, ExeFileError* error, uint32_t openFlags,
                        uintptr_t fileParam, uint64_t* size, uint64_t* time)
{
    const bool mustWrite = openFlags & EXE_IO_OPEN_WRITE;
    const bool readOnly = openFlags & EXE_IO_OPEN_READ_ONLY;
    if (!ED_CHECK(!(mustWrite && readOnly)))
        return nullptr;

    HANDLE handle = INVALID_HANDLE_VALUE;
    *error = EXE_FILE_SHARING;
    if (!readOnly)
    {
        const DWORD disposition = mustWrite && !(openFlags & EXE_IO_OPEN_EXISTING) ? OPEN_ALWAYS : OPEN_EXISTING;
        // Backups, virus scanners and the like read whatever they find, also while the client starts or plays.
        handle = OsAnsiCreateFile(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, nullptr, disposition,
                                  FILE_ATTRIBUTE_NORMAL, nullptr);
        *error = handle == INVALID_HANDLE_VALUE ? ExeMapWin32Error(GetLastError()) : EXE_FILE_OK;
        if (mustWrite && handle == INVALID_HANDLE_VALUE)
            return nullptr;
    }
    // The error keeps saying why the file isn't writable.
    if (handle == INVALID_HANDLE_VALUE)
        handle = OsAnsiCreateFile(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                                  nullptr);
    if (handle == INVALID_HANDLE_VALUE)
    {
        *error = ExeMapWin32Error(GetLastError());
        return nullptr;
    }

    return MakeRecord(handle, done, fileParam, error, size, time, openFlags & EXE_IO_OPEN_VITAL ? path : u"");
}

W9xFileRec* W9xFileCreate(const char16_t* path, ExeIoDoneProc done, const W9xFileCreateArgs& args)
{
    SetLastError(ERROR_SUCCESS);
    const HANDLE handle =
        OsAnsiCreateFile(path, args.access, args.shareMode, nullptr, args.disposition, args.attributes, nullptr);
    // Also when it succeeded: the caller learns so that a file was there before.
    *args.error = ExeMapWin32Error(GetLastError());
    return handle == INVALID_HANDLE_VALUE ? nullptr
                                          : MakeRecord(handle, done, args.fileParam, args.error, args.size, args.time);
}

void* W9xFileAlloc(size_t size)
{
    return MemAlloc(size);
}

void W9xFileFree(void* block)
{
    MemFree(block);
}

void W9xFileSetTimeSlot(W9xFileRec* file, uint64_t time)
{
    const FILETIME written{static_cast<DWORD>(time), static_cast<DWORD>(time >> 32)};
    SetFileTime(file->handle, nullptr, nullptr, &written);
}

void W9xFileRelease(W9xFileRec* file, uint64_t newLength)
{
    if (newLength != EXE_IO_KEEP_LENGTH)
    {
        std::lock_guard guard(file->lock);
        if (W9xFileSetLength(*file, newLength) != EXE_FILE_OK)
            LogPrint(LOG_FAILURE, "A file could not be cut to %llu bytes", static_cast<unsigned long long>(newLength));
    }
    file->DropUser();
    file->Release();
}

uint32_t W9xFileRead(W9xFileRec* file, void* buffer, uint64_t offset, uint32_t length, uint32_t flags, uintptr_t param,
                     ExeFileError* error)
{
    if (!(flags & EXE_IO_NOW))
        return Queue(file, ExeIoKind::READ, flags, {param, 0, EXE_FILE_OK, offset, buffer, length});
    const ExeFileError result = W9xFileReadAt(*file, buffer, offset, length);
    if (error)
        *error = result;
    return 0;
}

bool W9xFileCancelRead(W9xFileRec* file, uint32_t key)
{
    if (!W9xFileUnqueueRead(key))
        return false;
    file->DropUser();
    return true;
}

uint32_t W9xFileWrite(W9xFileRec* file, const void* buffer, uint64_t offset, uint32_t length, uint32_t flags,
                      uintptr_t param, ExeFileError* error)
{
    if (!(flags & EXE_IO_NOW))
        return Queue(file, ExeIoKind::WRITE, flags, {param, 0, EXE_FILE_OK, offset, const_cast<void*>(buffer), length});
    const ExeFileError result = W9xFileWriteAt(*file, buffer, offset, length);
    if (error)
        *error = result;
    return 0;
}

uint32_t W9xFileQueueFlush(W9xFileRec* file, bool notify, uint64_t newLength, uintptr_t param)
{
    return Queue(file, ExeIoKind::FLUSH, notify ? uint32_t{EXE_IO_NOTIFY} : 0,
                 {param, 0, EXE_FILE_OK, 0, nullptr, newLength});
}

uint32_t W9xFileQueueMarker(W9xFileRec* file, bool notify, uintptr_t param)
{
    return Queue(file, ExeIoKind::MARKER, notify ? uint32_t{EXE_IO_NOTIFY} : 0, {param, 0, EXE_FILE_OK, 0, nullptr, 0});
}

void W9xFileEnter(W9xFileRec* file, const W9xFileOp& op)
{
    if (op.kind == ExeIoKind::WRITE || op.kind == ExeIoKind::FLUSH)
        file->lock.lock();
}

void W9xFileExecute(W9xFileRec* file, W9xFileOp* op, uint32_t key, std::span<W9xFileOp* const> joined)
{
    ExeIoResult& result = op->result;
    const auto length = static_cast<uint32_t>(result.length);
    if (op->kind == ExeIoKind::READ && !op->isFilled)
        result.error = W9xFileReadAt(*file, result.buffer, result.offset, length);
    else if (op->kind == ExeIoKind::FLUSH)
        result.error = W9xFileFlush(*file, result.length);
    else if (op->kind == ExeIoKind::WRITE)
    {
        if (!joined.empty())
            WriteTogether(*file, *op, joined);
        if (!op->isWritten)
            result.error = W9xFileWriteAt(*file, result.buffer, result.offset, length);
        file->lock.unlock();
    }
    file->DropUser();
    result.key = key;
    if (op->notify)
        file->done(file, op->kind, result, file->param);
}

bool W9xFileMayPass(const W9xFileOp& later, const W9xFileOp& earlier)
{
    const bool isRead = later.kind == ExeIoKind::READ;
    if (later.isFilled)
        return true;
    if (!isRead && later.kind != ExeIoKind::WRITE)
        return false;
    const ExeIoResult &wanted = later.result, &other = earlier.result;
    switch (earlier.kind)
    {
    case ExeIoKind::MARKER:
        return true;
    case ExeIoKind::FLUSH:
        return other.length == EXE_IO_KEEP_LENGTH;
    case ExeIoKind::READ:
        return isRead;
    case ExeIoKind::WRITE:
        break;
    }
    return isRead && (wanted.offset + wanted.length <= other.offset || other.offset + other.length <= wanted.offset);
}

void W9xFileReadFrom(W9xFileOp& read, const W9xFileOp& earlier)
{
    const ExeIoResult &wanted = read.result, &written = earlier.result;
    if (earlier.kind != ExeIoKind::WRITE || wanted.offset < written.offset ||
        wanted.offset + wanted.length > written.offset + written.length)
        return;
    MemCopy(wanted.buffer, static_cast<const uint8_t*>(written.buffer) + (wanted.offset - written.offset),
            static_cast<size_t>(wanted.length));
    read.isFilled = true;
}

bool W9xFileMayJoin(const W9xFileOp& later, const W9xFileOp& earlier, const W9xFileOp& first)
{
    constexpr uint64_t MOST = 1 << 20;
    return earlier.joins && later.joins && !later.isWritten && later.result.offset >= earlier.End() &&
           later.result.offset - earlier.End() < EXE_IO_SECTOR && later.End() - first.result.offset <= MOST;
}

bool W9xFileIsMarker(const W9xFileOp& op)
{
    return op.kind == ExeIoKind::MARKER;
}

bool W9xFileIsRead(const W9xFileOp& op)
{
    return op.kind == ExeIoKind::READ;
}

void W9xFileFreeBlock(W9xFileOp* op)
{
    delete op;
}
