// Files, whether they lie on a disk or in the data archive, under one kind of name.
//
// A name is a path, or the encoded id of an archive file: two or three characters that no path begins with. Whoever
// takes a file name can so be given a file of the archive. Opening a file for reading starts the read; FileRead waits
// for it. Files are read and written whole.
#pragma once

#include "Base/rtl/Handle.h"
#include "Base/rtl/Ids.h"

#include <span>
#include <string_view>
#include <utility>

using HFile = HandleTo<class FileObject>*;
using HArchive = HandleTo<class FileArchive>*;

enum FileAccess : uint32_t
{
    FILE_ACCESS_READ = 1,
    FILE_ACCESS_WRITE = 2,
    FILE_ACCESS_SAFE = 4,     // a disk file's old content stays whole until the new one is there
    FILE_ACCESS_NOW = 16      // the caller needs the content at once, and so reads it himself where that is quicker
};

// Why a file could not be opened or deleted.
enum FileError : uint32_t
{
    FILE_ERROR_NONE = 0,
    FILE_ERROR_NO_ARCHIVE = 1,     // or no name
    FILE_ERROR_NOT_FOUND = 2,
    FILE_ERROR_BAD_PATH = 3,
    FILE_ERROR_DENIED = 4,
    FILE_ERROR_SHARING = 5,     // somebody else has it open
    FILE_ERROR_BAD_ARCHIVE = 6
};

// --- Encoded ids ---

constexpr size_t FILE_ID_NAME_SIZE = 4;     // with the terminator

// Empty for an id too high to have a name.
void FileIdToName(FileId file, uint8_t stream, char16_t (&name)[FILE_ID_NAME_SIZE]);
void FileIdToNameNoStream(FileId file, char16_t (&name)[FILE_ID_NAME_SIZE]);

// FILE_ID_NONE, and stream 0, for a path.
FileId FileNameToIdEx(const char16_t* name, uint8_t* stream);
FileId FileNameToId(const char16_t* name);

// Which file: one of the archive by its id, or any by its name, which must outlive this. Functions that take one can be
// given either.
struct FileRef
{
    FileRef(FileId file, uint8_t fileStream = 0) : id(file), stream(fileStream) {}
    FileRef(const char16_t* name);

    FileId id;
    uint8_t stream = 0;
    const char16_t* path = nullptr;     // null for a file of the archive
};

// A file as messages show it: one of the archive by its number.
class FileShownName
{
public:
    explicit FileShownName(const FileRef& file);
    const char16_t* Text() const { return m_path ? m_path : m_id; }

private:
    const char16_t* m_path;
    char16_t m_id[11] = {};
};

// For tables of things that come from files. Paths differ no more than in the case of ASCII letters.
struct HashByFile
{
    static uint32_t Hash(const FileRef& file);
    static bool Equal(const FileRef& a, const FileRef& b);
};

// --- Files. Null when the file can't be opened; the caller closes the handle with HandleClose. ---

// In the client only files of the archive: for the player's own paths there is OwnFile.h.
HFile FileOpen(const FileRef& file, uint32_t access, FileError* error = nullptr);
HFile FileOpenId(FileId file, uint32_t access, FileError* error = nullptr);

// Whether the read that the opening started has finished.
bool FileIsReadComplete(HFile file);

// The size of the content; 0 until its read has finished.
size_t FileGetSize(HFile file);

// What a file contains, until this ends. It waits for the read.
//
//     if (const FileContent content(fileName); content)
//         Parse(content.Bytes());
class FileContent
{
public:
    FileContent() = default;
    explicit FileContent(const FileRef& file)
        : FileContent(Owned<HFile>(FileOpen(file, FILE_ACCESS_READ | FILE_ACCESS_NOW)))
    {
    }
    explicit FileContent(Owned<HFile> file);     // one that was opened for reading
    FileContent(FileContent&& other) noexcept
        : m_file(std::move(other.m_file)), m_bytes(std::exchange(other.m_bytes, {}))
    {
    }
    FileContent& operator=(FileContent&& other) noexcept
    {
        std::swap(m_file, other.m_file);
        std::swap(m_bytes, other.m_bytes);
        return *this;
    }
    ~FileContent();

    // False when there was no such file. A damaged one is there, but empty.
    explicit operator bool() const { return m_file != nullptr; }

    std::span<const uint8_t> Bytes() const { return m_bytes; }

    // Whether it is empty because the disk failed. What is stored may still be whole, so nothing should take its place. To
    // be asked before Text.
    bool IsUnreadable() const;

    // The content as wide text that begins with U+FEFF, whatever form it is stored in. It takes the place of the bytes.
    std::u16string_view Text();

private:
    Owned<HFile> m_file;
    std::span<const uint8_t> m_bytes;
};

// What FileContent does step by step. The content stays where it is until FileFreeData; that of a damaged file is
// empty, and to be freed too.
std::span<const uint8_t> FileRead(HFile file);
std::u16string_view FileReadText(HFile file);
void FileFreeData(HFile file, const void* data);

// Replaces the whole content. False when it could not be written.
bool FileWrite(HFile file, const void* data, size_t size);

bool FileDelete(const char16_t* name, FileError* error = nullptr);

// --- Archives. Where one is asked for, null stands for the default archive. ---

// Told how far the repair of a damaged archive has come.
using FileProgressProc = void (*)(uint32_t done, uint32_t total);
HArchive FileOpenArchive(const char16_t* path, uint32_t access, FileError* error = nullptr,
                         FileProgressProc progress = nullptr);

// Only while no module context is current. It stops being the default when its last handle and file are closed.
void FileSetDefaultArchive(HArchive archive);

HFile FileOpenArchiveEntry(HArchive archive, FileId file, uint8_t stream, uint32_t access, FileError* error = nullptr);
bool FileArchiveDelete(HArchive archive, FileId file);
bool FileArchiveFindStream(HArchive archive, FileId file, uint8_t stream);
bool FileArchiveFindName(HArchive archive, const char16_t* name);

// The smallest and the largest id that name the same file; false when the archive lacks it.
bool FileArchiveGetLinkRange(HArchive archive, FileId file, FileId* smallest, FileId* largest);

// Off: changes gather, and are stored together when it is turned on again.
void FileArchiveSetWriteThrough(HArchive archive, bool on);

// What a handle stands on in the storage layer; null for a file of the other kind.
class ExeArchiveFile* FileGetBackend(HArchive archive);
class ExeOsFile* FileGetBackend(HFile file);
