// Makes data archives, lists them, takes files out, checks and repairs them, with the client's own archive code.

#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Win/File.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace
{
namespace fs = std::filesystem;

constexpr const char* USAGE =
    R"(Data archives of the client.

  archive make ARCHIVE FOLDER            make an archive of all files in a folder and below it
  archive add ARCHIVE FOLDER             put them into an archive, which is made when there is none
  archive list ARCHIVE                   list what it holds: id, stream, stored bytes
  archive extract ARCHIVE FOLDER [ID...] take all files out, or those with the ids
  archive check ARCHIVE                  read everything and name what is damaged
  archive repair ARCHIVE                 drop what is damaged and keep the rest

A file is known by its id, which its name begins with: 400001.txt is the file 400001, and 400001-2.bin its
stream 2. Stream 0 is the file's main content. Files that share their content are listed as FIRST..LAST.
)";

// What went wrong, for the user.
struct Failure
{
    std::string text;
};

struct StreamName
{
    FileId file;
    uint8_t stream;
    auto operator<=>(const StreamName&) const = default;
};

// "400001-2.bin": an id, perhaps a stream, and then whatever isn't a digit.
std::optional<StreamName> ParseName(std::string_view name)
{
    const char* end = name.data() + name.size();
    uint32_t id = 0;
    auto [next, error] = std::from_chars(name.data(), end, id);
    if (error != std::errc{} || id == 0)
        return std::nullopt;
    StreamName parsed{FileId{id}, 0};
    if (next != end && *next == '-')
    {
        const auto stream = std::from_chars(next + 1, end, parsed.stream);
        if (stream.ec != std::errc{})
            return std::nullopt;
        next = stream.ptr;
    }
    return next == end || *next == '.' ? std::optional(parsed) : std::nullopt;
}

std::string NameOf(const StreamListRecord& record)
{
    std::string name = std::to_string(IdNumber(record.smallestId));
    return record.stream ? name + "-" + std::to_string(record.stream) : name;
}

std::u16string ClientPath(const fs::path& path)
{
    return WinPathFromHost(fs::absolute(path).lexically_normal().string());
}

const char* Reason(ExeFileError error)
{
    switch (error)
    {
    case EXE_FILE_NOT_FOUND:
        return "there is no such file";
    case EXE_FILE_DENIED:
        return "access is denied";
    case EXE_FILE_SHARING:
        return "another program has it open";
    case EXE_FILE_BAD_ARCHIVE:
        return "it is no archive, or nothing in it can be saved";
    default:
        return "it can't be opened";
    }
}

struct CloseArchive
{
    void operator()(ExeArchiveFile* archive) const { ExeFileCloseArchive(archive); }
};
using Archive = std::unique_ptr<ExeArchiveFile, CloseArchive>;

Archive Open(const fs::path& path, uint32_t access)
{
    ExeFileError error;
    Archive archive(ExeFileOpenArchive(ClientPath(path).c_str(), access, &error));
    if (!archive)
        throw Failure{path.string() + ": " + Reason(error)};
    return archive;
}

// A changed archive is closed once its last commit is on the disk.
void CloseWhole(Archive archive, const fs::path& path)
{
    archive.reset();
    HANDLE file;
    while ((file = CreateFileW(ClientPath(path).c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, nullptr)) ==
               INVALID_HANDLE_VALUE &&
           GetLastError() == ERROR_SHARING_VIOLATION)
        ExeSleep(1);
    CloseHandle(file);
}

// Opened for writing, a file without any archive in it would be made an empty one: look first.
void RequireArchive(const fs::path& path)
{
    Open(path, EXE_FILE_READ | EXE_FILE_READ_ONLY).reset();
}

std::vector<StreamListRecord> List(const Archive& archive)
{
    std::vector<StreamListRecord> list;
    ExeFileListArchive(archive.get(), list);
    std::sort(list.begin(), list.end(),
              [](const StreamListRecord& a, const StreamListRecord& b)
              { return std::pair(a.smallestId, a.stream) < std::pair(b.smallestId, b.stream); });
    return list;
}

// The content of a stream, which is empty when it is damaged; nothing when there is none.
std::optional<std::string> Read(const Archive& archive, const StreamName& name)
{
    ExeFileStream* open = nullptr;
    if (!ExeFileOpen(archive.get(), name.file, name.stream, EXE_FILE_READ, &open))
        return std::nullopt;
    uint32_t size;
    const uint8_t* data = ExeFileGetData(archive.get(), open, &size);
    std::string content(reinterpret_cast<const char*>(data), size);
    ExeFileReleaseData(data);
    ExeFileClose(archive.get(), &open);
    return content;
}

// The same of a stream in the list, but nothing when it is damaged.
std::optional<std::string> Read(const Archive& archive, const StreamListRecord& record)
{
    std::optional<std::string> content = Read(archive, StreamName{record.smallestId, record.stream});
    // One that was stored empty is whole.
    return content && content->empty() && record.byteCount != 0 ? std::nullopt : content;
}

// ------------------------------------------------------------------------------------------------ the commands

using Files = std::map<StreamName, fs::path>;

Files FindFiles(const fs::path& folder)
{
    if (!fs::is_directory(folder))
        throw Failure{folder.string() + " is no folder"};
    Files files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
    {
        if (!entry.is_regular_file())
            continue;
        const auto name = ParseName(entry.path().filename().string());
        if (!name)
            throw Failure{entry.path().string() + ": its name doesn't begin with a file id"};
        if (const auto [other, isNew] = files.emplace(*name, entry.path()); !isNew)
            throw Failure{entry.path().string() + " and " + other->second.string() + " have the same id"};
    }
    return files;
}

std::string ReadHostFile(const fs::path& path)
{
    std::ifstream in(path, std::ios::binary);
    std::string content((std::istreambuf_iterator<char>(in)), {});
    if (in.bad() || !in.is_open())
        throw Failure{path.string() + " can't be read"};
    if (content.size() > UINT32_MAX)
        throw Failure{path.string() + " is too large"};
    return content;
}

void Store(const fs::path& path, const Files& files)
{
    Archive archive = Open(path, EXE_FILE_READ | EXE_FILE_WRITE);
    ExeFileSetWriteThrough(archive.get(), false);
    ExeFileSetIoLimit(64 << 20);
    for (const auto& [name, file] : files)
    {
        const std::string content = ReadHostFile(file);
        ExeFileStream* open = nullptr;
        ExeFileWrite(archive.get(), name.file, name.stream, content.data(), static_cast<uint32_t>(content.size()),
                     ExeFileStore::COMPRESSED, &open);
        ExeFileClose(archive.get(), &open);
    }
    ExeFileSetWriteThrough(archive.get(), true);
    CloseWhole(std::move(archive), path);

    // A disk that failed kept what the archive held before.
    archive = Open(path, EXE_FILE_READ | EXE_FILE_READ_ONLY);
    for (const auto& [name, file] : files)
        if (Read(archive, name) != ReadHostFile(file))
            throw Failure{path.string() + " could not be written"};
}

void Make(const fs::path& path, const fs::path& folder)
{
    const Files files = FindFiles(folder);
    // The old archive stays until the new one is whole.
    const fs::path unfinished = path.string() + ".new";
    fs::remove(unfinished);
    Store(unfinished, files);
    fs::rename(unfinished, path);
    std::printf("%s: %zu streams\n", path.c_str(), files.size());
}

void Add(const fs::path& path, const fs::path& folder)
{
    const Files files = FindFiles(folder);
    if (fs::exists(path))
        RequireArchive(path);
    Store(path, files);
    std::printf("%s: %zu streams added\n", path.c_str(), files.size());
}

void ListAll(const fs::path& path)
{
    for (const StreamListRecord& record : List(Open(path, EXE_FILE_READ | EXE_FILE_READ_ONLY)))
    {
        std::string ids = std::to_string(IdNumber(record.smallestId));
        if (record.largestId != record.smallestId)
            ids += ".." + std::to_string(IdNumber(record.largestId));
        std::printf("%-12s %3u %10u\n", ids.c_str(), record.stream, record.byteCount);
    }
}

void Extract(const fs::path& path, const fs::path& folder, const std::vector<std::string>& ids)
{
    std::vector<FileId> wanted;
    for (const std::string& id : ids)
    {
        const auto name = ParseName(id);
        if (!name)
            throw Failure{id + " is no file id"};
        wanted.push_back(name->file);
    }
    const Archive archive = Open(path, EXE_FILE_READ | EXE_FILE_READ_ONLY);
    fs::create_directories(folder);
    size_t count = 0;
    size_t damaged = 0;
    for (const StreamListRecord& record : List(archive))
    {
        const auto isWanted = [&](FileId id) { return id == record.smallestId || id == record.largestId; };
        if (!wanted.empty() && std::none_of(wanted.begin(), wanted.end(), isWanted))
            continue;
        const auto content = Read(archive, record);
        if (!content)
        {
            std::fprintf(stderr, "%s is damaged\n", NameOf(record).c_str());
            ++damaged;
            continue;
        }
        std::ofstream out(folder / NameOf(record), std::ios::binary);
        out.write(content->data(), static_cast<std::streamsize>(content->size()));
        if (!out.flush())
            throw Failure{(folder / NameOf(record)).string() + " can't be written"};
        ++count;
    }
    if (count + damaged == 0 && !wanted.empty())
        throw Failure{"the archive holds none of these files"};
    std::printf("%zu streams taken out\n", count);
    if (damaged)
        throw Failure{std::to_string(damaged) + " streams are damaged"};
}

size_t CountDamaged(const Archive& archive)
{
    size_t damaged = 0;
    for (const StreamListRecord& record : List(archive))
        if (!Read(archive, record))
        {
            std::printf("%s is damaged\n", NameOf(record).c_str());
            ++damaged;
        }
    return damaged;
}

void Check(const fs::path& path)
{
    if (const size_t damaged = CountDamaged(Open(path, EXE_FILE_READ | EXE_FILE_READ_ONLY)))
        throw Failure{std::to_string(damaged) + " streams are damaged"};
    std::printf("%s is whole\n", path.c_str());
}

void Repair(const fs::path& path)
{
    RequireArchive(path);
    // Reading what is damaged asks for the repair, which the next opening makes.
    Archive archive = Open(path, EXE_FILE_READ | EXE_FILE_WRITE);
    size_t damaged = CountDamaged(archive);
    CloseWhole(std::move(archive), path);
    if (damaged)
        damaged = CountDamaged(Open(path, EXE_FILE_READ | EXE_FILE_WRITE));
    if (damaged)
        throw Failure{path.string() + " can't be repaired"};
    std::printf("%s is whole\n", path.c_str());
}

bool Run(const std::vector<std::string>& words)
{
    const std::string command = words.empty() ? "" : words[0];
    if (command == "make" && words.size() == 3)
        Make(words[1], words[2]);
    else if (command == "add" && words.size() == 3)
        Add(words[1], words[2]);
    else if (command == "list" && words.size() == 2)
        ListAll(words[1]);
    else if (command == "extract" && words.size() >= 3)
        Extract(words[1], words[2], {words.begin() + 3, words.end()});
    else if (command == "check" && words.size() == 2)
        Check(words[1]);
    else if (command == "repair" && words.size() == 2)
        Repair(words[1]);
    else
        return false;
    return true;
}
}

int main(int argc, char** argv)
{
    const std::vector<std::string> words(argv + 1, argv + argc);
    if (words.size() == 1 && (words[0] == "--help" || words[0] == "-h"))
    {
        std::fputs(USAGE, stdout);
        return 0;
    }
    int result = 0;
    try
    {
        if (!Run(words))
        {
            std::fputs(USAGE, stderr);
            result = 2;
        }
    }
    catch (const Failure& failure)
    {
        std::fprintf(stderr, "archive: %s\n", failure.text.c_str());
        result = 1;
    }
    catch (const fs::filesystem_error& failure)
    {
        std::fprintf(stderr, "archive: %s\n", failure.what());
        result = 1;
    }
    ExeShutdown();
    return result;
}
