// Archive streams.

#include "Platform/Exe/ExeFile.h"

#include "Base/Error/EdError.h"
#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Path.h"
#include "Platform/Exe/ExeFileInt.h"
#include "Platform/Os/OsFile.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsSystemInfo.h"

#include <algorithm>

namespace
{
// ------------------------------------------------------------------------------------------------ the core's I/O

ExeArchiveFile& FileOf(void* context)
{
    return *static_cast<ExeArchiveFile*>(context);
}

void RequestFlush(void* context)
{
    FileOf(context).AddUse();
    ExeIoFlush(FileOf(context).io, true, EXE_IO_KEEP_LENGTH, FileOf(context).AsParam());
}

void RequestMarker(void* context)
{
    FileOf(context).AddUse();
    ExeIoQueueMarker(FileOf(context).io, true, FileOf(context).AsParam());
}

void StartRead(void* context, void* buffer, uint64_t offset, uint32_t size)
{
    ExeFileData* block = FileOf(context).handed;
    if (ED_CHECK(block && buffer == block->Bytes() && size == block->length))
        block->StartRead(FileOf(context), offset);
}

bool ReadNow(void* context, void* buffer, uint64_t offset, uint32_t size)
{
    ExeFileError error = EXE_FILE_OK;
    ExeIoRead(FileOf(context).io, buffer, offset, size, EXE_IO_NOW, 0, &error);
    return error == EXE_FILE_OK;
}

void StartWrite(void* context, const void* buffer, uint64_t offset, uint32_t size)
{
    ExeArchiveFile& file = FileOf(context);
    if (file.handed && buffer == file.handed->Bytes())
    {
        const bool joins = ExeArchiveGetSectorSize(file.core) >= EXE_IO_SECTOR;
        file.handed->StartWrite(file, offset, size, false, joins ? uint32_t{EXE_IO_JOINS} : 0);
        return;
    }
    ExeFileData* copy = ExeFileData::Create(size);
    MemCopy(copy->Bytes(), buffer, size);
    copy->StartWrite(file, offset, size, false);
    copy->Release();
}

bool WriteNow(void* context, const void* buffer, uint64_t offset, uint32_t size)
{
    ExeFileError error = EXE_FILE_OK;
    ExeIoWrite(FileOf(context).io, buffer, offset, size, EXE_IO_NOW, 0, &error);
    return error == EXE_FILE_OK;
}

bool MayMakeAnew(void* context)
{
    ExeArchiveFile& file = FileOf(context);
    file.isOther = OsFileHasOtherNames(file.Path());
    return !file.isOther;
}

// ------------------------------------------------------------------------------------------------ stored streams

// A block in stored form: compressed, with a trailer that tells the size, when that saves anything.
ExeFileData* MakeStored(const void* data, uint32_t size, ExeFileStore store)
{
    ExeFileData* block = ExeFileData::Create(size);
    const size_t compressed = store == ExeFileStore::COMPRESSED && size != 0
                                  ? CmpCompress({block->Bytes(), size}, {static_cast<const uint8_t*>(data), size})
                                  : size;
    if (compressed + EXE_ARCHIVE_SIZE_RECORD > size)
    {
        MemCopy(block->Bytes(), data, size);
        return block;
    }
    ExeArchiveWriteTrailer(block->Bytes() + compressed, size);
    block->length = static_cast<uint32_t>(compressed) + EXE_ARCHIVE_SIZE_RECORD;
    block->trailerLength = EXE_ARCHIVE_SIZE_RECORD;
    block->Terminate();
    return block;
}
}

// ------------------------------------------------------------------------------------------------ archive files

bool ExeArchiveFile::OpenCore(bool forWriting, ExeArchiveProgressProc progress)
{
    ExeArchiveIo procedures{};
    procedures.context = this;
    procedures.read = StartRead;
    procedures.readNow = ReadNow;
    if (IsWritable())
    {
        procedures.flush = RequestFlush;
        procedures.marker = RequestMarker;
        procedures.write = StartWrite;
        procedures.writeNow = WriteNow;
        procedures.mayMakeAnew = MayMakeAnew;
    }
    core = ExeArchiveOpen(forWriting, procedures, size, progress);
    return core;
}

ExeArchiveFile::~ExeArchiveFile()
{
    std::string open;
    while (ExeFileStream* stream = streams.First())
    {
        char text[40];
        StrPrintfA(text, sizeof text, "File 0x%x:0x%x", IdNumber(stream->file), uint32_t{stream->stream});
        open += text;
        delete stream;
    }
    if (!open.empty())
    {
        EdReportAddSection("Open files", open.c_str());
        ED_FAIL("An archive was closed with streams open");
    }
    const uint64_t end = core ? ExeArchiveClose(core) : EXE_IO_KEEP_LENGTH;
    ExeIoRelease(io, modified ? end : EXE_IO_KEEP_LENGTH);
}

void ExeArchiveFile::IoDone(ExeIoKind kind, bool ok)
{
    ExeArchiveIoDone(core, kind == ExeIoKind::FLUSH ? ExeArchiveRequest::FLUSH : ExeArchiveRequest::MARKER, ok);
}

void ExeArchiveFile::LeaveToReaders(FileId file)
{
    const ExeArchiveLinkRange ids = ExeArchiveGetLinkRange(core, file);
    if (ids.smallest != ids.largest)     // others still lead there
        return;
    for (ExeFileStream& record : streams)
        if (ExeArchiveFindStream(core, file, record.stream) == record.entry)
            streams.Remove(record);     // the entry is free from now on
}

ExeFileStream* ExeArchiveFile::OpenStream(FileId file, uint8_t stream, bool isUnpacked, bool isAwaited)
{
    const ExeArchiveStreamInfo info = ExeArchiveGetStreamInfo(core, file, stream);
    if (info.entry == 0)
        return nullptr;
    ExeFileStream* record = streams.Find(info.entry);
    if (!record)
    {
        record = new ExeFileStream(file, stream, info.entry);
        streams.Insert(*record);
        const bool fits = info.size <= ExeFileData::MAX_LENGTH;
        record->data = ExeFileData::Create(fits ? info.size : 0);
        record->data->trailerLength = info.trailerLength;
        record->data->isUnpacked = isUnpacked;
        record->data->isAwaited = isAwaited;
        if (!fits)
            record->data->MarkCorrupt();
        else if (info.size != 0)
        {
            handed = record->data;
            ExeArchiveReadEntry(core, info.entry, handed->Bytes(), &handed->expectedCheck);
            handed = nullptr;
        }
    }
    ++record->references;
    AddRef();
    return record;
}

void ExeArchiveFile::CloseStream(ExeFileStream& stream)
{
    if (--stream.references == 0)
        delete &stream;
    Release();
}

uint32_t ExeArchiveFile::HandOver(FileId file, uint8_t stream, ExeFileData* data, uint32_t check)
{
    modified = true;
    handed = data;
    const uint32_t entry =
        ExeArchiveWriteStream(core, file, stream, {data->Bytes(), data->length}, data->trailerLength, check);
    handed = nullptr;
    return entry;
}

void ExeArchiveFile::StoreStream(FileId file, uint8_t stream, ExeFileData* data, uint32_t check, ExeFileStream*& open)
{
    const uint32_t entry = HandOver(file, stream, data, check);
    ExeFileStream* record = streams.Find(entry);
    if (!record)
    {
        record = new ExeFileStream(file, stream, entry);
        streams.Insert(*record);
    }
    if (open != record)
    {
        ++record->references;
        AddRef();
        if (ExeFileStream* const before = std::exchange(open, record))     // his id has gone to another file since
            CloseStream(*before);
    }
    if (record->data)
        record->data->Release();
    record->data = data;
}

ExeArchiveFile* ExeFileOpenArchive(const char16_t* path, uint32_t access, ExeFileError* error,
                                   ExeArchiveProgressProc progress)
{
    ExeFileError unused;
    if (!error)
        error = &unused;
    if (!ED_CHECK(path))
        return nullptr;
    FileLock lock(g_fileLock);
    for (bool isNew = false;; isNew = true)
    {
        auto* file = static_cast<ExeArchiveFile*>(ExeFileOpenShared(ExeFileObject::Kind::ARCHIVE, path, access, error));
        if (!file || file->core || file->OpenCore(access & EXE_FILE_WRITE, progress))
            return file;
        // Only the name goes, and a new file gets it: what somebody has given it to stays as it is.
        const bool isReplaced = file->isOther && !isNew;
        file->Release();
        *error = EXE_FILE_BAD_ARCHIVE;
        if (!isReplaced || !ExeIoDelete(path))
            return nullptr;
    }
}

void ExeFileCloseArchive(ExeArchiveFile* archive)
{
    if (!ED_CHECK(archive))
        return;
    FileLock lock(g_fileLock);
    archive->Release();
}

// ------------------------------------------------------------------------------------------------ streams

bool ExeFileStreamExists(ExeArchiveFile* archive, FileId file, uint8_t stream)
{
    if (!ED_CHECK(archive) || !ED_CHECK(file != FILE_ID_NONE))
        return false;
    FileLock lock(g_fileLock);
    return ExeArchiveFindStream(archive->core, file, stream) != 0;
}

bool ExeFileOpen(ExeArchiveFile* archive, FileId file, uint8_t stream, uint32_t access, ExeFileStream** open)
{
    if (!ED_CHECK(archive) || !ED_CHECK(file != FILE_ID_NONE))
        return false;
    const bool mayBeAbsent = access & EXE_FILE_WRITE;
    if (!(access & EXE_FILE_READ))
        return mayBeAbsent || ExeFileStreamExists(archive, file, stream);
    if (!ED_CHECK(open && !*open))
        return false;
    FileLock lock(g_fileLock);
    ExeFileWaitForIoLimit(lock);
    const bool isAwaited = access & EXE_FILE_NOW;
    *open = archive->OpenStream(file, stream, true, isAwaited);
    if (*open && isAwaited)
        ExeFileLockData(lock, *archive, (*open)->data)->Unlock();
    return *open || mayBeAbsent;
}

void ExeFileClose(ExeArchiveFile* archive, ExeFileStream** open)
{
    if (!ED_CHECK(archive && open) || !*open)
        return;
    FileLock lock(g_fileLock);
    archive->CloseStream(*std::exchange(*open, nullptr));
}

bool ExeFileIsReadComplete(const ExeFileStream* stream)
{
    if (!ED_CHECK(stream))
        return true;
    FileLock lock(g_fileLock);
    return stream->data->io != ExeFileData::Io::READING;
}

const uint8_t* ExeFileGetData(ExeArchiveFile* archive, ExeFileStream* stream, uint32_t* size)
{
    if (!ED_CHECK(archive && size))
        return nullptr;
    *size = 0;
    if (!ED_CHECK(stream))
        return nullptr;
    FileLock lock(g_fileLock);
    for (;;)
    {
        ExeFileData* stored = ExeFileLockData(lock, *archive, stream->data);
        const auto payload = ExeArchiveGetPayload({stored->Bytes(), stored->length}, stored->trailerLength);
        if (payload && payload->uncompressedSize == 0 && !stored->corrupt)
        {
            *size = static_cast<uint32_t>(payload->bytes.size());
            return stored->Bytes();
        }

        ExeFileData* plain = std::exchange(stored->content, nullptr);
        if (!plain && !stored->corrupt)
        {
            lock.unlock();     // nobody changes the bytes of a block that is locked
            plain = stored->Unpack();
            lock.lock();
        }
        if (stream->data != stored)
        {
            stored->Unlock();
            if (plain)
                plain->Release();
            continue;
        }
        if (plain)
        {
            stored->Unlock();
            stored->Release();
            stream->data = plain;
            plain->Lock();
            *size = plain->length;
            return plain->Bytes();
        }
        if (!std::exchange(stored->reported, true))
        {
            LogPrint(LOG_FAILURE, "File 0x%x stream 0x%x is corrupt", IdNumber(stream->file), uint32_t{stream->stream});
            // What the disk refused to read may be whole: it isn't for a repair to drop.
            if (archive->IsWritable() && !stored->unreadable)
                ExeArchiveRequestRepair(archive->core);
            stored->MarkCorrupt();
        }
        return stored->Bytes();
    }
}

bool ExeFileWrite(ExeArchiveFile* archive, FileId file, uint8_t stream, const void* data, uint32_t size,
                  ExeFileStore store, ExeFileStream** open)
{
    if (!ED_CHECK(archive && open) || !ED_CHECK(file != FILE_ID_NONE) || !ED_CHECK(data || size == 0) ||
        !ED_CHECK(size <= ExeFileData::MAX_LENGTH) || !ED_CHECK(archive->IsWritable()))
        return false;
    ExeFileData* stored = MakeStored(data, size, store);
    const uint32_t check = CrcCompute(0, stored->Bytes(), stored->length);
    FileLock lock(g_fileLock);
    ExeFileWaitForIoLimit(lock);
    archive->StoreStream(file, stream, stored, check, *open);
    return !ExeArchiveHasFailed(archive->core);
}

bool ExeFileDelete(ExeArchiveFile* archive, FileId file)
{
    if (!ED_CHECK(archive))
        return false;
    FileLock lock(g_fileLock);
    archive->modified = true;
    archive->LeaveToReaders(file);
    return ExeArchiveDeleteFile(archive->core, file);
}

bool ExeFileLink(ExeArchiveFile* archive, FileId newId, FileId source)
{
    if (!ED_CHECK(archive))
        return false;
    FileLock lock(g_fileLock);
    archive->modified = true;
    const FileId shared = ExeArchiveGetLinkRange(archive->core, source).smallest;
    if (shared != FILE_ID_NONE && shared != ExeArchiveGetLinkRange(archive->core, newId).smallest)
        archive->LeaveToReaders(newId);
    return ExeArchiveLinkFile(archive->core, newId, source);
}

bool ExeFileGetLinkRange(ExeArchiveFile* archive, FileId file, FileId* smallest, FileId* largest)
{
    if (!ED_CHECK(archive && smallest && largest))
        return false;
    FileLock lock(g_fileLock);
    const ExeArchiveLinkRange range = ExeArchiveGetLinkRange(archive->core, file);
    *smallest = range.smallest;
    *largest = range.largest;
    return range.smallest != FILE_ID_NONE;
}

void ExeFileSetWriteThrough(ExeArchiveFile* archive, bool on)
{
    if (!ED_CHECK(archive))
        return;
    FileLock lock(g_fileLock);
    ExeArchiveSetWriteThrough(archive->core, on);
}

ExeFileOneCommit::ExeFileOneCommit(ExeArchiveFile* archive) : m_archive(archive)
{
    FileLock lock(g_fileLock);
    ExeArchiveBeginStep(m_archive->core);
}

ExeFileOneCommit::~ExeFileOneCommit()
{
    FileLock lock(g_fileLock);
    ExeArchiveEndStep(m_archive->core);
}

uint64_t ExeFileGetFreeBytes(ExeArchiveFile* archive)
{
    if (!ED_CHECK(archive))
        return 0;
    char16_t folder[PATH_SIZE];
    PathGetFolder(folder, archive->Path(), PATH_SIZE);
    const uint64_t free = OsGetDiskFreeBytes(folder);
    FileLock lock(g_fileLock);
    return free - std::min(free, ExeFileGetBytesUnderWay());
}

void ExeFileListArchive(ExeArchiveFile* archive, std::vector<StreamListRecord>& list)
{
    if (!ED_CHECK(archive))
        return;
    FileLock lock(g_fileLock);
    ExeArchiveListStreams(archive->core, list);
}
