// Copying the streams of one archive that another lacks.
//
// A file that the target doesn't have at all is put together under an id of its own and gets its real ids at the end,
// so that nobody finds a half of it.

#include "Platform/Exe/ExeFileInt.h"

#include "Base/rtl/Crc.h"

#include <algorithm>
#include <tuple>
#include <vector>

namespace
{
constexpr uint64_t IMPORT_IO_LIMIT = 64 << 20;

// What a file is called while it is under way.
constexpr FileId TemporaryId(FileId largest)
{
    return FileId{IdNumber(largest) | 0x80000000};
}

enum ImportMarks : uint8_t
{
    IMPORT_COPY = 1,
    IMPORT_LAST_OF_FILE = 2,
    IMPORT_WHOLE_FILE = 4,     // the target had none
};

using StreamList = std::vector<StreamListRecord>;

auto StreamKey(const StreamListRecord& record)
{
    return std::tie(record.smallestId, record.stream);
}

bool ByStream(const StreamListRecord& a, const StreamListRecord& b)
{
    return StreamKey(a) < StreamKey(b);
}

bool ByOffset(const StreamListRecord& a, const StreamListRecord& b)
{
    return a.offset != b.offset ? a.offset < b.offset : ByStream(a, b);
}

// Marks what to copy, and for each file the record that lies last in the source. Answers the bytes to copy.
uint64_t MarkMissing(StreamList& source, StreamList& target)
{
    std::sort(source.begin(), source.end(), ByStream);
    std::sort(target.begin(), target.end(), ByStream);
    uint64_t bytes = 0;
    StreamListRecord* last = nullptr;
    auto there = target.begin();
    for (StreamListRecord& record : source)
    {
        if (last && last->largestId != record.largestId)
            last->marks |= IMPORT_LAST_OF_FILE;
        if (!last || last->largestId != record.largestId || record.offset > last->offset)
            last = &record;

        while (there != target.end() && ByStream(*there, record))
            ++there;
        if (there != target.end() && StreamKey(*there) == StreamKey(record))
            continue;
        record.marks = IMPORT_COPY;
        bytes += record.byteCount;
    }
    if (last)
        last->marks |= IMPORT_LAST_OF_FILE;
    return bytes;
}

class Importer
{
public:
    Importer(ExeArchiveFile& source, ExeArchiveFile& target) : m_source(source), m_target(target) {}

    // Marks the files that are to be made. The target may keep older copies under such ids as they have until then.
    void Prepare(StreamList& list)
    {
        FileLock lock(g_fileLock);
        for (StreamListRecord& record : list)
            if (!Knows(record.smallestId))
            {
                record.marks |= IMPORT_WHOLE_FILE;
                ExeArchiveDeleteFile(m_target.core, TemporaryId(record.largestId));
            }
    }

    // Takes the stored bytes over as they are.
    void Copy(const StreamListRecord& record)
    {
        FileLock lock(g_fileLock);
        ExeFileWaitForIoLimit(lock);
        ExeFileStream* const stream = m_source.OpenStream(record.largestId, record.stream, false, true);
        if (!stream)
            return;
        ExeFileData* data = ExeFileLockData(lock, m_source, stream->data);
        if (data->length != 0)
        {
            const bool isNew = record.marks & IMPORT_WHOLE_FILE;
            const FileId file = isNew ? TemporaryId(record.largestId) : record.smallestId;
            m_target.HandOver(file, record.stream, data, CrcCompute(0, data->Bytes(), data->length));
        }
        data->Unlock();
        m_source.CloseStream(*stream);
    }

    // Gives a file that is complete its ids.
    void Finish(const StreamListRecord& record)
    {
        const ExeFileOneCommit together(&m_target);
        FileLock lock(g_fileLock);
        const FileId temporary = TemporaryId(record.largestId);
        const FileId made = record.marks & IMPORT_WHOLE_FILE ? temporary : record.smallestId;
        if (!Knows(made))
            return;
        ExeArchiveLinkFile(m_target.core, record.smallestId, made);
        // An id that the target gives to another file stays with it.
        if (made == temporary || !Knows(record.largestId))
            ExeArchiveLinkFile(m_target.core, record.largestId, made);
        if (made == temporary && temporary != record.largestId)
            ExeArchiveDeleteFile(m_target.core, temporary);
    }

    // Drops what a cancelled import has begun.
    void DropUnfinished(const StreamList& list)
    {
        FileLock lock(g_fileLock);
        for (const StreamListRecord& record : list)
            if ((record.marks & IMPORT_WHOLE_FILE) && !Knows(record.smallestId))
                ExeArchiveDeleteFile(m_target.core, TemporaryId(record.largestId));
    }

private:
    bool Knows(FileId file) const { return ExeArchiveGetLinkRange(m_target.core, file).smallest != FILE_ID_NONE; }

    ExeArchiveFile& m_source;
    ExeArchiveFile& m_target;
};
}

void ExeFileImportArchive(ExeArchiveFile* source, ExeArchiveFile* target, std::vector<StreamListRecord>& list,
                          ExeFileImportProc progress, void* context, bool* cancelled)
{
    if (!ED_CHECK(source && target && source != target) || !ED_CHECK(target->IsWritable()) || !ED_CHECK(cancelled))
        return;
    *cancelled = false;
    StreamList present;
    ExeFileListArchive(target, present);
    const uint64_t total = MarkMissing(list, present);
    std::sort(list.begin(), list.end(), ByOffset);

    ExeFileSetWriteThrough(target, false);
    ExeFileSetIoLimit(IMPORT_IO_LIMIT);
    Importer importer(*source, *target);
    importer.Prepare(list);
    uint64_t done = 0;
    for (const StreamListRecord& record : list)
    {
        if (record.marks & IMPORT_COPY)
        {
            importer.Copy(record);
            done += record.byteCount;
            if (progress && !progress(context, done, total))
            {
                *cancelled = true;
                break;
            }
        }
        if (record.marks & IMPORT_LAST_OF_FILE)
            importer.Finish(record);
    }
    if (*cancelled)
        importer.DropUnfinished(list);
    ExeFileSetIoLimit(0);
    ExeFileSetWriteThrough(target, true);
}
