// Archive streams and whole files of the operating system, for the whole process.
//
// Opening for reading starts the read; the data are collected later. A stream that is closed before its turn comes isn't
// read. One lock guards everything here, and any thread may call. Bytes stay valid until they are released, even when the
// stream is rewritten meanwhile. Who has a stream open keeps it when its file is deleted, or when its id goes to another
// file.
#pragma once

#include "Base/rtl/Types.h"
#include "Platform/Exe/ExeArchive.h"
#include "Platform/Exe/ExeIo.h"

#include <cstdint>
#include <vector>

class ExeArchiveFile;
class ExeOsFile;
struct ExeFileStream;

enum ExeFileAccess : uint32_t
{
    EXE_FILE_READ = 1,
    EXE_FILE_WRITE = 2,
    EXE_FILE_READ_ONLY = 8,     // no attempt to write, so others may read the file too
    EXE_FILE_NOW = 16,          // of streams: returns when the read is done, mostly by the caller's thread
};

// Archives. Opening one that is open shares it. The progress procedure is told how far a repair has come.
ExeArchiveFile* ExeFileOpenArchive(const char16_t* path, uint32_t access, ExeFileError* error,
                                   ExeArchiveProgressProc progress = nullptr);
void ExeFileCloseArchive(ExeArchiveFile* archive);

bool ExeFileStreamExists(ExeArchiveFile* archive, FileId file, uint8_t stream);

// With READ: starts reading, and answers the open stream when the archive has it. With WRITE: true also when it hasn't.
// Without either: only tells whether it is there. The open stream must be null, and belongs to ExeFileClose.
bool ExeFileOpen(ExeArchiveFile* archive, FileId file, uint8_t stream, uint32_t access, ExeFileStream** open);
void ExeFileClose(ExeArchiveFile* archive, ExeFileStream** open);

// ExeFileGetData waits for the read; a damaged stream has size 0. The bytes are followed by a zero character and belong to
// ExeFileReleaseData.
bool ExeFileIsReadComplete(const ExeFileStream* stream);
const uint8_t* ExeFileGetData(ExeArchiveFile* archive, ExeFileStream* stream, uint32_t* size);
void ExeFileReleaseData(const void* data);

// Whether such data are empty because the disk failed: what it holds may still be whole.
bool ExeFileIsUnreadable(const void* data);

enum class ExeFileStore
{
    COMPRESSED,
    PLAIN,
};

// Stores the stream and leaves it open. False when the archive can no longer be written.
bool ExeFileWrite(ExeArchiveFile* archive, FileId file, uint8_t stream, const void* data, uint32_t size,
                  ExeFileStore store, ExeFileStream** open);

// False when the archive lacks the file.
bool ExeFileDelete(ExeArchiveFile* archive, FileId file);

// Makes the new id name the source's file, with all its streams. False when the source is missing.
bool ExeFileLink(ExeArchiveFile* archive, FileId newId, FileId source);

// The smallest and largest id that name the same file.
bool ExeFileGetLinkRange(ExeArchiveFile* archive, FileId file, FileId* smallest, FileId* largest);

// Off: changes gather. Either switch commits what has gathered.
void ExeFileSetWriteThrough(ExeArchiveFile* archive, bool on);

// What changes in its scope is committed together: after a crash all of it holds, or nothing.
class ExeFileOneCommit
{
public:
    explicit ExeFileOneCommit(ExeArchiveFile* archive);
    ~ExeFileOneCommit();
    ExeFileOneCommit(const ExeFileOneCommit&) = delete;
    ExeFileOneCommit& operator=(const ExeFileOneCommit&) = delete;

private:
    ExeArchiveFile* const m_archive;
};

// What the archive's disk still has room for, once all that is under way is written.
uint64_t ExeFileGetFreeBytes(ExeArchiveFile* archive);

void ExeFileListArchive(ExeArchiveFile* archive, std::vector<StreamListRecord>& list);

// Copies the streams that the target lacks; the list is the source's and is sorted and marked here. The progress
// procedure answers false to cancel.
using ExeFileImportProc = bool (*)(void* context, uint64_t bytesDone, uint64_t bytesTotal);
void ExeFileImportArchive(ExeArchiveFile* source, ExeArchiveFile* target, std::vector<StreamListRecord>& list,
                          ExeFileImportProc progress, void* context, bool* cancelled);

// Files of the operating system, read and written whole. Opening one that is open shares it.
ExeOsFile* ExeFileOpenPath(const char16_t* path, uint32_t access, ExeFileError* error);
bool ExeFileIsPathReadComplete(ExeOsFile* file);
const uint8_t* ExeFileGetPathData(ExeOsFile* file, uint32_t* size);     // to be released like a stream's data

// Returns when the content is written; false when the disk refused some of it. Safe: the old content stays whole on the
// disk until the new one's tail is there.
bool ExeFileWritePath(ExeOsFile* file, const void* data, uint32_t size, bool safe);
bool ExeFileDeletePath(const char16_t* path, ExeFileError* error);     // refused while it is open here
void ExeFileClosePath(ExeOsFile* file);

// Turns the data of a stream or file into wide text with a leading 0xFEFF; takes the data over and answers what to
// release in their place. The length counts characters, the mark included.
const char16_t* ExeFileToWideText(const uint8_t* data, uint32_t byteCount, uint32_t* length);

// At the end of the process, once nothing is written any more. False when an archive couldn't be written; then it waits
// until the player has read the message, which would end with the process. One that he had before him as he closed the game,
// when the other function is called, he has read.
bool ExeFileEndMessage();
void ExeFileForgetMessage();

// Callers that start reads and writes wait while as many bytes are under way; 0 lifts the limit.
void ExeFileSetIoLimit(uint64_t bytes);
