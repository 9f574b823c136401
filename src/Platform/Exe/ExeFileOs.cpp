// Whole files of the operating system, and text.

#include "Platform/Exe/ExeFileInt.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Os/OsStr.h"

namespace
{
constexpr char16_t BYTE_ORDER_MARK = 0xFEFF;
constexpr char16_t SWAPPED_MARK = 0xFFFE;
}

ExeOsFile::~ExeOsFile()
{
    if (data)
        data->Release();
    // A file that became shorter is cut only now.
    ExeIoRelease(io, writtenEnd > logicalSize ? logicalSize : EXE_IO_KEEP_LENGTH);
}

bool ExeOsFile::ReadWhole()
{
    if (data)
        return true;
    if (size > ExeFileData::MAX_LENGTH)
        return false;
    data = ExeFileData::Create(static_cast<uint32_t>(size));
    if (data->length != 0)
        data->StartRead(*this, 0);
    return true;
}

void ExeOsFile::Write(ExeFileData* content, bool safe)
{
    if (data)
        data->Release();
    data = content;
    const uint64_t oldSize = std::exchange(logicalSize, content->length);
    const bool grows = oldSize < content->length;
    if (safe && grows)
    {
        // The old content stays whole until the tail is on the disk.
        const uint32_t head = static_cast<uint32_t>(oldSize);
        const uint32_t tail = content->length - head;
        ExeFileData* copy = ExeFileData::Create(tail);
        MemCopy(copy->Bytes(), content->Bytes() + head, tail);
        Submit({copy, head, tail, false});
        copy->Release();
        if (head != 0)
            Submit({content, 0, head, true});
        return;
    }
    if (content->length != 0)
        Submit({content, 0, content->length, false});
    if (safe && oldSize != content->length)
        Submit({nullptr, content->length, 0, false});
}

// Requests go out one at a time.
void ExeOsFile::Submit(const Request& request)
{
    const bool idle = !m_flushing && !m_writing;
    if (idle && m_queue.empty() && !request.afterFlush)
    {
        Start(request);
        return;
    }
    if (request.block)
        request.block->AddRef();
    m_queue.push_back(request);
    if (idle)
        StartFlush(EXE_IO_KEEP_LENGTH);
}

void ExeOsFile::Start(const Request& request)
{
    if (!request.block)
    {
        StartFlush(request.offset);
        return;
    }
    m_writing = true;
    writtenEnd = std::max(writtenEnd, request.offset + request.size);
    request.block->StartWrite(*this, request.offset, request.size, true);
}

void ExeOsFile::StartFlush(uint64_t newLength)
{
    m_flushing = true;
    AddUse();
    ExeIoFlush(io, true, newLength, AsParam());
}

// The tail of a safe write didn't reach the disk, so its head must not go over what is there.
void ExeOsFile::KeepOldContent()
{
    const Request head = m_queue.front();
    m_queue.pop_front();
    head.block->Release();
    if (m_queue.empty())
        logicalSize = head.size;
}

void ExeOsFile::IoDone(ExeIoKind kind, bool ok)
{
    if (!ok)
    {
        LogPrintW(LOG_FAILURE, u"File '%s' can't be written", Path());
        failed = true;
        // A flush also tells of the writes before it.
        if (kind == ExeIoKind::FLUSH && !m_queue.empty() && m_queue.front().afterFlush)
            KeepOldContent();
    }
    if (kind == ExeIoKind::FLUSH)
        m_flushing = false;
    else
        m_writing = false;
    if (m_queue.empty() || m_flushing || m_writing)
        return;
    if (kind == ExeIoKind::WRITE && m_queue.front().afterFlush)
    {
        StartFlush(EXE_IO_KEEP_LENGTH);
        return;
    }
    const Request next = m_queue.front();
    m_queue.pop_front();
    Start(next);
    if (next.block)
        next.block->Release();
}

// ------------------------------------------------------------------------------------------------ interface

ExeOsFile* ExeFileOpenPath(const char16_t* path, uint32_t access, ExeFileError* error)
{
    ExeFileError unused;
    if (!error)
        error = &unused;
    if (!ED_CHECK(path))
        return nullptr;
    FileLock lock(g_fileLock);
    ExeFileWaitForIoLimit(lock);
    auto* file = static_cast<ExeOsFile*>(ExeFileOpenShared(ExeFileObject::Kind::OS_FILE, path, access, error));
    if (!file || !(access & EXE_FILE_READ) || file->ReadWhole())
        return file;
    LogPrintW(LOG_FAILURE, u"File '%s' is too large", path);
    file->Release();
    *error = EXE_FILE_BAD_PATH;
    return nullptr;
}

bool ExeFileIsPathReadComplete(ExeOsFile* file)
{
    if (!ED_CHECK(file))
        return true;
    FileLock lock(g_fileLock);
    return !file->data || file->data->io != ExeFileData::Io::READING;
}

const uint8_t* ExeFileGetPathData(ExeOsFile* file, uint32_t* size)
{
    if (!ED_CHECK(file && size))
        return nullptr;
    *size = 0;
    FileLock lock(g_fileLock);
    if (!ED_CHECK(file->data))
        return nullptr;
    ExeFileData* block = ExeFileLockData(lock, *file, file->data);
    *size = block->length;
    return block->Bytes();
}

bool ExeFileWritePath(ExeOsFile* file, const void* data, uint32_t size, bool safe)
{
    if (!ED_CHECK(file) || !ED_CHECK(data || size == 0) || !ED_CHECK(size <= ExeFileData::MAX_LENGTH) ||
        !ED_CHECK(file->IsWritable()))
        return false;
    ExeFileData* content = ExeFileData::Create(size);
    MemCopy(content->Bytes(), data, size);
    FileLock lock(g_fileLock);
    ExeFileWaitForIoLimit(lock);
    file->Write(content, safe);
    while (file->uses != 0)
    {
        lock.unlock();
        ExeSleep(1);
        lock.lock();
    }
    return !std::exchange(file->failed, false);
}

void ExeFileClosePath(ExeOsFile* file)
{
    if (!ED_CHECK(file))
        return;
    FileLock lock(g_fileLock);
    file->Release();
}

const char16_t* ExeFileToWideText(const uint8_t* data, uint32_t byteCount, uint32_t* length)
{
    if (!ED_CHECK(data && length))
        return nullptr;
    const auto* units = reinterpret_cast<const char16_t*>(data);
    const uint32_t unitCount = byteCount / sizeof(char16_t);
    if (unitCount != 0 && units[0] == BYTE_ORDER_MARK)
    {
        *length = unitCount;
        return units;
    }

    ExeFileData* text;
    if (unitCount != 0 && units[0] == SWAPPED_MARK)
    {
        // A last odd byte belongs to no character.
        text = ExeFileData::Create(unitCount * sizeof(char16_t));
        auto* out = reinterpret_cast<char16_t*>(text->Bytes());
        for (uint32_t i = 0; i < unitCount; ++i)
            out[i] = static_cast<char16_t>(units[i] << 8 | units[i] >> 8);
        *length = unitCount;
    }
    else
    {
        // A text that has no room in a block is empty, like a damaged one.
        const bool fits = byteCount < ExeFileData::MAX_LENGTH / sizeof(char16_t);
        text = ExeFileData::Create(((fits ? byteCount : 0) + 1) * sizeof(char16_t));
        auto* out = reinterpret_cast<char16_t*>(text->Bytes());
        out[0] = BYTE_ORDER_MARK;
        const size_t converted = fits ? OsStrToWide(out + 1, reinterpret_cast<const char*>(data), byteCount + 1) : 0;
        *length = static_cast<uint32_t>(converted) + 1;
        text->length = *length * sizeof(char16_t);
    }
    FileLock lock(g_fileLock);
    text->Lock();
    text->Release();
    ExeFileData::OfBytes(data)->Unlock();
    return reinterpret_cast<const char16_t*>(text->Bytes());
}
