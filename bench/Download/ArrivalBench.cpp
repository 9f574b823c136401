// Files that arrive from a server on this machine, beside a plain client with zlib and SQLite.

#include "Download/FileServer.h"

#include "Base/rtl/File.h"
#include "Download/Client/FcApi.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Win/File.h"

#include <sqlite3.h>
#include <zlib.h>

#include <cstring>
#include <filesystem>
#include <sys/epoll.h>

namespace
{
namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

constexpr uint32_t FILES = 5000;
constexpr auto COMMIT_EVERY = std::chrono::seconds(5);

const ServedFiles& Files()
{
    static const ServedFiles s_files(FILES);
    return s_files;
}

// For the rival.
const std::vector<Bytes>& Deflated()
{
    static const std::vector<Bytes> s_deflated = []
    {
        std::vector<Bytes> all;
        for (const Served& file : Files().files)
        {
            uLongf size = compressBound(file.content.size());
            Bytes& deflated = all.emplace_back(size);
            Require(compress(deflated.data(), &size, file.content.data(), file.content.size()) == Z_OK, "zlib");
            deflated.resize(size);
        }
        return all;
    }();
    return s_deflated;
}

// What the rival gets: all files, one after the other.
struct Blob
{
    uint32_t id;
    uint32_t size;
    uint32_t deflatedSize;
};
void ServeBlobs(int connection)
{
    for (uint32_t i = 0; i < FILES; ++i)
    {
        const Bytes& deflated = Deflated()[i];
        const Blob blob = {FIRST_SERVED + i, static_cast<uint32_t>(Files().files[i].content.size()),
                           static_cast<uint32_t>(deflated.size())};
        SendAll(connection, &blob, sizeof blob);
        SendAll(connection, deflated.data(), deflated.size());
    }
}

// ------------------------------------------------------------------------------------------------ clients

struct Folder
{
    Folder() : path(fs::current_path() / "arrival-bench") { fs::create_directories(path); }
    ~Folder() { fs::remove_all(path); }
    const fs::path path;
};

void FetchIntoArchive()
{
    const Folder folder;
    Owned<HArchive> archive(FileOpenArchive(WinPathFromHost((folder.path / "Ky.dat").string()).c_str(),
                                            FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    Require(archive != nullptr, "an archive");
    FileSetDefaultArchive(archive.get());
    FileArchiveSetWriteThrough(archive.get(), false);
    {
        const Server server([](int connection) { FileServer(connection, Files()).Run(); });
        FcStart(nullptr, false);
        FindServer(server);
        const uint32_t key = FcRequestFiles({}, FC_EVERYTHING | 1);
        auto committed = std::chrono::steady_clock::now();
        for (; FcGetRequestStatus(key) != FcState::DONE; ExeSleep(1))
            if (const auto now = std::chrono::steady_clock::now(); now - committed >= COMMIT_EVERY)
            {
                FileArchiveSetWriteThrough(archive.get(), false);
                committed = now;
            }
        FcStop();
    }
    FileArchiveSetWriteThrough(archive.get(), true);
    const FileContent last(FileId{FIRST_SERVED + FILES - 1});
    Require(std::ranges::equal(last.Bytes(), Files().files.back().content), "the last file");
    archive.reset();
    ExeShutdown();
}

void Run(sqlite3* database, const char* sql)
{
    Require(sqlite3_exec(database, sql, nullptr, nullptr, nullptr) == SQLITE_OK, sql);
}

void FetchIntoDatabase()
{
    const Folder folder;
    sqlite3* database;
    Require(sqlite3_open((folder.path / "files.db").c_str(), &database) == SQLITE_OK, "sqlite3_open");
    Run(database, "pragma journal_mode = delete; pragma synchronous = full;"
                  "create table files (id integer primary key, content blob); begin");
    sqlite3_stmt* insert;
    sqlite3_prepare_v2(database, "insert into files values (?, ?)", -1, &insert, nullptr);

    const Server server(ServeBlobs);
    const int connection = socket(AF_INET, SOCK_STREAM, 0);
    connect(connection, reinterpret_cast<const sockaddr*>(&server.address), sizeof server.address);
    const int poll = epoll_create1(0);
    epoll_event event = {.events = EPOLLIN, .data = {}};
    epoll_ctl(poll, EPOLL_CTL_ADD, connection, &event);

    auto committed = std::chrono::steady_clock::now();
    Bytes received, content;
    uint32_t count = 0;
    uint8_t bytes[65536];
    while (epoll_wait(poll, &event, 1, -1) > 0)
    {
        const ssize_t size = recv(connection, bytes, sizeof bytes, 0);
        if (size <= 0)
            break;
        received.insert(received.end(), bytes, bytes + size);
        size_t used = 0;
        for (Blob blob; received.size() - used >= sizeof blob; used += sizeof blob + blob.deflatedSize, ++count)
        {
            std::memcpy(&blob, received.data() + used, sizeof blob);
            if (received.size() - used - sizeof blob < blob.deflatedSize)
                break;
            content.resize(blob.size);
            uLongf inflated = blob.size;
            Require(uncompress(content.data(), &inflated, received.data() + used + sizeof blob, blob.deflatedSize) ==
                        Z_OK,
                    "inflating");
            sqlite3_bind_int(insert, 1, static_cast<int>(blob.id));
            sqlite3_bind_blob(insert, 2, content.data(), static_cast<int>(blob.size), SQLITE_STATIC);
            Require(sqlite3_step(insert) == SQLITE_DONE, "inserting");
            sqlite3_reset(insert);
        }
        received.erase(received.begin(), received.begin() + static_cast<ptrdiff_t>(used));
        if (const auto now = std::chrono::steady_clock::now(); now - committed >= COMMIT_EVERY)
        {
            Run(database, "commit; begin");
            committed = now;
        }
    }
    Require(count == FILES, "all files");
    sqlite3_finalize(insert);
    Run(database, "commit");
    sqlite3_close(database);
    close(poll);
    close(connection);
}
}

BENCH(Arrival)
{
    Deflated();
    CompareSpeed("5000 files from a server into the archive", 1.0, FetchIntoArchive, FetchIntoDatabase, 5);
}
