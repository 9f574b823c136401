#include "Base/rtl/File.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Prop.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Os/OsPath.h"

#include <atomic>

static_assert(FILE_ERROR_NOT_FOUND == static_cast<uint32_t>(EXE_FILE_NOT_FOUND) &&
              FILE_ERROR_BAD_ARCHIVE == static_cast<uint32_t>(EXE_FILE_BAD_ARCHIVE));

namespace
{
constexpr uint32_t FILE_KEY = HandleKey("file");
constexpr uint32_t STORAGE_ACCESS = FILE_ACCESS_READ | FILE_ACCESS_WRITE;
static_assert(static_cast<uint32_t>(FILE_ACCESS_READ) == EXE_FILE_READ);
static_assert(static_cast<uint32_t>(FILE_ACCESS_WRITE) == EXE_FILE_WRITE);
static_assert(static_cast<uint32_t>(FILE_ACCESS_NOW) == EXE_FILE_NOW);

// An encoded id: two characters that count from 256 on, and a third one for a stream that isn't the main one.
constexpr uint32_t FIRST_CHARACTER = 256;
constexpr uint32_t CHARACTERS = 65536 - FIRST_CHARACTER;
constexpr uint32_t STREAM_MARK = 0x100;

FileArchive* s_default = nullptr;
std::atomic<bool> s_takesPaths = true;

void SetError(FileError* out, uint32_t error)
{
    if (out)
        *out = static_cast<FileError>(error);
}
}

class FileArchive : public HandleObject
{
public:
    FileArchive(ExeArchiveFile* archiveFile, uint32_t openAccess) : archive(archiveFile), access(openAccess) {}

    ExeArchiveFile* const archive;
    const uint32_t access;

private:
    ~FileArchive() override
    {
        if (s_default == this)
        {
            ED_CHECK(!PropGetContext());
            s_default = nullptr;
        }
        ExeFileCloseArchive(archive);
    }
};

// A stream of an archive, or a file on a disk.
class FileObject : public HandleObject
{
public:
    explicit FileObject(uint32_t openAccess) : access(openAccess) {}

    bool IsReadComplete() const { return archive ? ExeFileIsReadComplete(open) : ExeFileIsPathReadComplete(osFile); }

    std::span<const uint8_t> Lock() const
    {
        uint32_t size = 0;
        const uint8_t* data =
            archive ? ExeFileGetData(archive->archive, open, &size) : ExeFileGetPathData(osFile, &size);
        return {data, data ? size : 0};
    }

    const uint32_t access;
    FileArchive* archive = nullptr;     // with a reference
    FileId file = FILE_ID_NONE;
    uint8_t stream = 0;
    ExeFileStream* open = nullptr;
    ExeOsFile* osFile = nullptr;
    std::atomic<uint32_t> locks = 0;     // contents of FileRead that are still to be freed

private:
    ~FileObject() override
    {
        ED_CHECK(locks == 0);
        if (osFile)
            ExeFileClosePath(osFile);
        if (!archive)
            return;
        ExeFileClose(archive->archive, &open);
        archive->Release();
    }
};

namespace
{
FileArchive* ArchiveOf(HArchive handle)
{
    return handle ? HandleGetObject(handle, FILE_KEY) : s_default;
}

// The object behind a handle that was opened for this; null after a failed check.
FileObject* ObjectWith(HFile handle, uint32_t access)
{
    FileObject* const object = HandleGetObject(handle, FILE_KEY);
    return ED_CHECK(object) && ED_CHECK((object->access & access) == access) ? object : nullptr;
}

HFile OpenEntry(FileArchive* archive, FileId file, uint8_t stream, uint32_t access, FileError* error)
{
    SetError(error, FILE_ERROR_NO_ARCHIVE);
    if (!ED_CHECK(archive) || !ED_CHECK(file != FILE_ID_NONE))
        return nullptr;
    if (access & STORAGE_ACCESS & ~archive->access)     // tools only read what the client keeps
    {
        SetError(error, FILE_ERROR_DENIED);
        return nullptr;
    }

    ExeFileStream* open = nullptr;
    if (!ExeFileOpen(archive->archive, file, stream, access & (STORAGE_ACCESS | FILE_ACCESS_NOW), &open))
    {
        SetError(error, FILE_ERROR_NOT_FOUND);
        return nullptr;
    }
    auto* const object = new FileObject(access);
    archive->AddRef();
    object->archive = archive;
    object->file = file;
    object->stream = stream;
    object->open = open;
    SetError(error, FILE_ERROR_NONE);
    return HandleCreate(object, "HFile", FILE_KEY);
}

// False, with the error set, for a path that can't be made absolute.
bool MakeFullPath(char16_t (&full)[PATH_SIZE], const char16_t* path, FileError* error)
{
    if (PathGetFull(full, path, PATH_SIZE))
        return true;
    SetError(error, FILE_ERROR_BAD_PATH);
    return false;
}
}

void FileIdToName(FileId file, uint8_t stream, char16_t (&name)[FILE_ID_NAME_SIZE])
{
    name[0] = 0;
    // The highest ids have no name. Content may still ask for one, and then finds no file.
    const uint32_t index = IdNumber(file) - 1;
    if (!ED_CHECK(file != FILE_ID_NONE) || index / CHARACTERS >= CHARACTERS)
        return;
    name[0] = static_cast<char16_t>(index % CHARACTERS + FIRST_CHARACTER);
    name[1] = static_cast<char16_t>(index / CHARACTERS + FIRST_CHARACTER);
    name[2] = stream ? static_cast<char16_t>(STREAM_MARK | stream) : u'\0';
    name[3] = 0;
}

void FileIdToNameNoStream(FileId file, char16_t (&name)[FILE_ID_NAME_SIZE])
{
    FileIdToName(file, 0, name);
}

FileId FileNameToIdEx(const char16_t* name, uint8_t* stream)
{
    if (stream)
        *stream = 0;
    // A path may begin with such letters too, so the whole form must fit.
    if (!ED_CHECK(name) || name[0] < FIRST_CHARACTER || name[1] < FIRST_CHARACTER)
        return FILE_ID_NONE;
    if (name[2])
    {
        if ((name[2] & 0xFF00) != STREAM_MARK || name[3])
            return FILE_ID_NONE;
        if (stream)
            *stream = static_cast<uint8_t>(name[2]);
    }
    return FileId{(name[1] - FIRST_CHARACTER) * CHARACTERS + (name[0] - FIRST_CHARACTER) + 1};
}

FileId FileNameToId(const char16_t* name)
{
    return FileNameToIdEx(name, nullptr);
}

FileRef::FileRef(const char16_t* name) : id(FILE_ID_NONE)
{
    id = FileNameToIdEx(name, &stream);
    if (id == FILE_ID_NONE)
        path = name;
}

FileShownName::FileShownName(const FileRef& file) : m_path(file.path)
{
    if (!m_path)
        StrPrintfW(m_id, std::size(m_id), u"%#08x", IdNumber(file.id));
}

uint32_t HashByFile::Hash(const FileRef& file)
{
    return file.path ? StrHashIW(file.path) : HashByValue::Hash(uint64_t{IdNumber(file.id)} << 8 | file.stream);
}

bool HashByFile::Equal(const FileRef& a, const FileRef& b)
{
    if (a.path && b.path)
        return StrCompareIW(a.path, b.path) == 0;
    return a.path == b.path && a.id == b.id && a.stream == b.stream;
}

HFile FileOpen(const FileRef& file, uint32_t access, FileError* error)
{
    if (!file.path)
        return OpenEntry(s_default, file.id, file.stream, access, error);

    if (s_takesPaths)
        return FileOpenOwn(file.path, access, error);
    SetError(error, FILE_ERROR_DENIED);
    return nullptr;
}

void FileRefusePaths()
{
    s_takesPaths = false;
}

HFile FileOpenOwn(const char16_t* name, uint32_t access, FileError* error)
{
    char16_t path[PATH_SIZE];
    if (!MakeFullPath(path, name, error))
        return nullptr;
    ExeFileError osError = EXE_FILE_OK;
    ExeOsFile* const osFile = ExeFileOpenPath(path, access & STORAGE_ACCESS, &osError);
    SetError(error, osError);
    if (!osFile)
        return nullptr;
    auto* const object = new FileObject(access);
    object->osFile = osFile;
    return HandleCreate(object, "HFile", FILE_KEY);
}

HFile FileOpenId(FileId file, uint32_t access, FileError* error)
{
    return OpenEntry(s_default, file, 0, access, error);
}

HFile FileOpenArchiveEntry(HArchive archive, FileId file, uint8_t stream, uint32_t access, FileError* error)
{
    return OpenEntry(ArchiveOf(archive), file, stream, access, error);
}

bool FileIsReadComplete(HFile file)
{
    const FileObject* const object = ObjectWith(file, FILE_ACCESS_READ);
    return object && object->IsReadComplete();
}

size_t FileGetSize(HFile file)
{
    const FileObject* const object = ObjectWith(file, FILE_ACCESS_READ);
    if (!object || !object->IsReadComplete())
        return 0;
    const std::span<const uint8_t> content = object->Lock();
    if (content.data())
        ExeFileReleaseData(content.data());
    return content.size();
}

std::span<const uint8_t> FileRead(HFile file)
{
    FileObject* const object = ObjectWith(file, FILE_ACCESS_READ);
    if (!object)
        return {};
    const std::span<const uint8_t> content = object->Lock();
    if (content.data())
        ++object->locks;
    return content;
}

std::u16string_view FileReadText(HFile file)
{
    const std::span<const uint8_t> content = FileRead(file);
    if (!content.data())
        return {};
    uint32_t length = 0;
    const char16_t* const text = ExeFileToWideText(content.data(), static_cast<uint32_t>(content.size()), &length);
    return {text, length};
}

FileContent::FileContent(Owned<HFile> file) : m_file(std::move(file))
{
    if (m_file)
        m_bytes = FileRead(m_file.get());
}

FileContent::~FileContent()
{
    if (m_file)
        FileFreeData(m_file.get(), m_bytes.data());
}

bool FileContent::IsUnreadable() const
{
    return m_bytes.data() && ExeFileIsUnreadable(m_bytes.data());
}

std::u16string_view FileContent::Text()
{
    if (!m_bytes.data())
        return {};
    uint32_t length = 0;
    const char16_t* const text = ExeFileToWideText(m_bytes.data(), static_cast<uint32_t>(m_bytes.size()), &length);
    m_bytes = {reinterpret_cast<const uint8_t*>(text), length * sizeof(char16_t)};
    return {text, length};
}

void FileFreeData(HFile file, const void* data)
{
    FileObject* const object = ObjectWith(file, FILE_ACCESS_READ);
    if (!object || !data || !ED_CHECK(object->locks > 0))
        return;
    --object->locks;
    ExeFileReleaseData(data);
}

bool FileWrite(HFile file, const void* data, size_t size)
{
    FileObject* const object = ObjectWith(file, FILE_ACCESS_WRITE);
    if (!object || !ED_CHECK(data || size == 0) || !ED_CHECK(size <= UINT32_MAX))
        return false;
    const auto length = static_cast<uint32_t>(size);
    if (object->archive)
        return ExeFileWrite(object->archive->archive, object->file, object->stream, data, length,
                            ExeFileStore::COMPRESSED, &object->open);
    return ExeFileWritePath(object->osFile, data, length, object->access & FILE_ACCESS_SAFE);
}

bool FileDelete(const char16_t* name, FileError* error)
{
    SetError(error, FILE_ERROR_NO_ARCHIVE);
    if (!ED_CHECK(name))
        return false;
    if (const FileId file = FileNameToId(name); file != FILE_ID_NONE)
    {
        if (!ED_CHECK(s_default))
            return false;
        const bool isDeleted = ExeFileDelete(s_default->archive, file);
        SetError(error, isDeleted ? FILE_ERROR_NONE : FILE_ERROR_NOT_FOUND);
        return isDeleted;
    }
    char16_t path[PATH_SIZE];
    if (!MakeFullPath(path, name, error))
        return false;
    ExeFileError osError = EXE_FILE_OK;
    const bool isDeleted = ExeFileDeletePath(path, &osError);
    SetError(error, osError);
    return isDeleted;
}

HArchive FileOpenArchive(const char16_t* path, uint32_t access, FileError* error, FileProgressProc progress)
{
    SetError(error, FILE_ERROR_NO_ARCHIVE);
    if (!ED_CHECK(path) || !ED_CHECK(FileNameToId(path) == FILE_ID_NONE))
        return nullptr;
    char16_t full[PATH_SIZE];
    if (!MakeFullPath(full, path, error))
        return nullptr;
    ExeFileError osError = EXE_FILE_OK;
    ExeArchiveFile* const archive = ExeFileOpenArchive(full, access, &osError, progress);
    SetError(error, osError);
    return archive ? HandleCreate(new FileArchive(archive, access), "HArchive", FILE_KEY) : nullptr;
}

void FileSetDefaultArchive(HArchive archive)
{
    if (ED_CHECK(!PropGetContext()))
        s_default = archive ? HandleGetObject(archive, FILE_KEY) : nullptr;
}

bool FileArchiveDelete(HArchive archive, FileId file)
{
    const FileArchive* const object = ArchiveOf(archive);
    return ED_CHECK(object) && ExeFileDelete(object->archive, file);
}

bool FileArchiveFindStream(HArchive archive, FileId file, uint8_t stream)
{
    const FileArchive* const object = ArchiveOf(archive);
    return ED_CHECK(object) && ExeFileStreamExists(object->archive, file, stream);
}

bool FileArchiveFindName(HArchive archive, const char16_t* name)
{
    uint8_t stream;
    const FileId file = FileNameToIdEx(name, &stream);
    return ED_CHECK(file != FILE_ID_NONE) && FileArchiveFindStream(archive, file, stream);
}

bool FileArchiveGetLinkRange(HArchive archive, FileId file, FileId* smallest, FileId* largest)
{
    const FileArchive* const object = ArchiveOf(archive);
    return ED_CHECK(object) && ExeFileGetLinkRange(object->archive, file, smallest, largest);
}

void FileArchiveSetWriteThrough(HArchive archive, bool on)
{
    if (const FileArchive* const object = ArchiveOf(archive); ED_CHECK(object))
        ExeFileSetWriteThrough(object->archive, on);
}

ExeArchiveFile* FileGetBackend(HArchive archive)
{
    const FileArchive* const object = ArchiveOf(archive);
    return ED_CHECK(object) ? object->archive : nullptr;
}

ExeOsFile* FileGetBackend(HFile file)
{
    const FileObject* const object = HandleGetObject(file, FILE_KEY);
    return ED_CHECK(object) ? object->osFile : nullptr;
}
