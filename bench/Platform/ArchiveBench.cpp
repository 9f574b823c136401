// The data archive beside SQLite, with the same streams in the same run.

#include "Support/Figure.h"

#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Win/File.h"

#include <sqlite3.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <malloc.h>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include <unistd.h>

namespace
{
namespace fs = std::filesystem;

constexpr uint32_t STREAMS = 20000;
constexpr uint32_t ENTRIES = 200000;
constexpr uint32_t FIRST_ID = 400000;

// Removed with all that is in it.
struct Folder
{
    Folder() : path(fs::current_path() / "archive-bench") { fs::create_directories(path); }
    ~Folder() { fs::remove_all(path); }
    std::u16string ClientPath(const char* name) const { return WinPathFromHost((path / name).string()); }
    const fs::path path;
};

// ------------------------------------------------------------------------------------------------ the rival

class Database
{
public:
    explicit Database(const fs::path& path)
    {
        Require(sqlite3_open(path.c_str(), &m_db) == SQLITE_OK, "sqlite3_open");
        // As it comes, which is safe from crashes. With a write-ahead log it would write every blob twice.
        Run("pragma journal_mode = delete; pragma synchronous = full;");
    }
    ~Database() { sqlite3_close(m_db); }

    void Run(const char* sql) { Require(sqlite3_exec(m_db, sql, nullptr, nullptr, nullptr) == SQLITE_OK, sql); }

    sqlite3_stmt* Prepare(const char* sql)
    {
        sqlite3_stmt* statement;
        Require(sqlite3_prepare_v2(m_db, sql, -1, &statement, nullptr) == SQLITE_OK, sql);
        return statement;
    }

private:
    sqlite3* m_db;
};

// ------------------------------------------------------------------------------------------------ the streams

// 1 to 100 KB each, of one pool of bytes that don't compress: both sides store them as they are.
struct Streams
{
    Streams() : pool(1 << 20)
    {
        std::mt19937 random(1);
        for (uint8_t& byte : pool)
            byte = static_cast<uint8_t>(random());
        for (uint32_t i = 0; i < STREAMS; ++i)
        {
            sizes.push_back(1000 + random() % 99000);
            offsets.push_back(random() % (pool.size() - 100000));
        }
        order.resize(STREAMS);
        std::iota(order.begin(), order.end(), 0);
        std::shuffle(order.begin(), order.end(), random);
    }
    const uint8_t* Data(uint32_t stream) const { return &pool[offsets[stream]]; }

    std::vector<uint8_t> pool;
    std::vector<uint32_t> sizes;
    std::vector<size_t> offsets;
    std::vector<uint32_t> order;     // in which they are read
};

ExeArchiveFile* OpenArchive(const Folder& folder, uint32_t access)
{
    ExeFileError error;
    ExeArchiveFile* archive = ExeFileOpenArchive(folder.ClientPath("Ky.dat").c_str(), access, &error);
    Require(archive, "ExeFileOpenArchive");
    return archive;
}

void WriteArchive(const Folder& folder, const Streams& streams)
{
    ExeArchiveFile* archive = OpenArchive(folder, EXE_FILE_READ | EXE_FILE_WRITE);
    ExeFileSetIoLimit(64 << 20);
    for (uint32_t i = 0; i < STREAMS; ++i)
    {
        ExeFileStream* open = nullptr;
        ExeFileWrite(archive, FileId{FIRST_ID + i}, 0, streams.Data(i), streams.sizes[i], ExeFileStore::PLAIN, &open);
        ExeFileClose(archive, &open);
    }
    ExeFileSetIoLimit(0);
    ExeFileCloseArchive(archive);
    ExeShutdown();     // everything is on the disk
}

// How often the archive was committed: its tables count it.
uint32_t CommitCount(const Folder& folder)
{
    std::ifstream in(folder.path / "Ky.dat", std::ios::binary);
    uint64_t tableOffset = 0;
    uint32_t generation = 0;
    in.seekg(16).read(reinterpret_cast<char*>(&tableOffset), sizeof tableOffset);
    in.seekg(static_cast<std::streamoff>(tableOffset + 4))
        .read(reinterpret_cast<char*>(&generation), sizeof generation);
    return generation;
}

void WriteDatabase(const Folder& folder, const Streams& streams, uint32_t commits)
{
    Database db(folder.path / "rival.db");
    db.Run("create table streams (id integer primary key, data blob)");
    sqlite3_stmt* insert = db.Prepare("insert into streams values (?, ?)");
    uint32_t done = 0;
    for (uint32_t commit = 1; commit <= commits; ++commit)
    {
        db.Run("begin");
        for (; done < uint64_t{STREAMS} * commit / commits; ++done)
        {
            sqlite3_bind_int64(insert, 1, FIRST_ID + done);
            sqlite3_bind_blob(insert, 2, streams.Data(done), static_cast<int>(streams.sizes[done]), SQLITE_STATIC);
            Require(sqlite3_step(insert) == SQLITE_DONE, "insert");
            sqlite3_reset(insert);
        }
        db.Run("commit");
    }
    sqlite3_finalize(insert);
}

uint64_t ReadArchive(const Folder& folder, const Streams& streams)
{
    ExeArchiveFile* archive = OpenArchive(folder, EXE_FILE_READ);
    uint64_t sum = 0;
    for (const uint32_t stream : streams.order)
    {
        ExeFileStream* open = nullptr;
        // It needs each at once, as the rival does: then nobody has to be woken to read it.
        Require(ExeFileOpen(archive, FileId{FIRST_ID + stream}, 0, EXE_FILE_READ | EXE_FILE_NOW, &open), "ExeFileOpen");
        uint32_t size;
        const uint8_t* data = ExeFileGetData(archive, open, &size);
        sum += size + data[size - 1];
        ExeFileReleaseData(data);
        ExeFileClose(archive, &open);
    }
    ExeFileCloseArchive(archive);
    ExeShutdown();
    return sum;
}

uint64_t ReadDatabase(const Folder& folder, const Streams& streams)
{
    Database db(folder.path / "rival.db");
    db.Run("begin");     // it locks its file once, as the archive does
    sqlite3_stmt* select = db.Prepare("select data from streams where id = ?");
    uint64_t sum = 0;
    std::vector<uint8_t> copy;     // the caller's own, as the archive gives it
    for (const uint32_t stream : streams.order)
    {
        sqlite3_bind_int64(select, 1, FIRST_ID + stream);
        Require(sqlite3_step(select) == SQLITE_ROW, "select");
        const auto* data = static_cast<const uint8_t*>(sqlite3_column_blob(select, 0));
        copy.assign(data, data + sqlite3_column_bytes(select, 0));
        sum += copy.size() + copy.back();
        sqlite3_reset(select);
    }
    sqlite3_finalize(select);
    return sum;
}
}

BENCH(ArchiveStreams)
{
    const Folder folder;
    const Streams streams;
    std::vector<double> ours, rival, ratios;
    for (int round = 0; round < 5; ++round)
    {
        fs::remove_all(folder.path);
        fs::create_directories(folder.path);
        sync();     // else who writes first waits for what others have left to the disk
        ours.push_back(SecondsOf([&] { WriteArchive(folder, streams); }));
        const uint32_t commits = CommitCount(folder);
        sync();
        rival.push_back(SecondsOf([&] { WriteDatabase(folder, streams, commits); }));
        ratios.push_back(rival.back() / ours.back());
    }
    PrintFigure("archive, write 20000 streams", Median(ours), Median(rival), "s", Median(ratios), 2, Better::HIGHER);

    ours.clear();
    rival.clear();
    ratios.clear();
    for (int round = 0; round < 3; ++round)
    {
        uint64_t ourSum = 0, rivalSum = 0;
        ours.push_back(SecondsOf([&] { ourSum = ReadArchive(folder, streams); }));
        rival.push_back(SecondsOf([&] { rivalSum = ReadDatabase(folder, streams); }));
        Require(ourSum == rivalSum, "reading the same");
        ratios.push_back(rival.back() / ours.back());
    }
    PrintFigure("archive, read 20000 streams at random", Median(ours), Median(rival), "s", Median(ratios), 1,
                Better::HIGHER);
}

BENCH(ArchiveOpen)
{
    const Folder folder;
    ExeArchiveFile* archive = OpenArchive(folder, EXE_FILE_READ | EXE_FILE_WRITE);
    ExeFileSetWriteThrough(archive, false);
    Database db(folder.path / "rival.db");
    db.Run("create table streams (id integer primary key, offset integer, size integer, trailer integer, flags integer,"
           " stream integer, next integer, checksum integer); begin");
    sqlite3_stmt* insert = db.Prepare("insert into streams values (?, ?, ?, 0, 3, 0, 0, ?)");
    for (uint32_t i = 0; i < ENTRIES; ++i)
    {
        ExeFileStream* open = nullptr;
        ExeFileWrite(archive, FileId{FIRST_ID + i}, 0, &i, sizeof i, ExeFileStore::PLAIN, &open);
        ExeFileClose(archive, &open);
        sqlite3_bind_int64(insert, 1, FIRST_ID + i);
        sqlite3_bind_int64(insert, 2, i * 512);
        sqlite3_bind_int64(insert, 3, sizeof i);
        sqlite3_bind_int64(insert, 4, i * 2654435761u);
        sqlite3_step(insert);
        sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    db.Run("commit");
    ExeFileSetWriteThrough(archive, true);
    ExeFileCloseArchive(archive);
    ExeShutdown();

    struct Row
    {
        int64_t values[8];
    };
    CompareSpeed(
        "archive, open with 200000 entries", 1,
        [&] { ExeFileCloseArchive(OpenArchive(folder, EXE_FILE_READ | EXE_FILE_READ_ONLY)); },
        [&]
        {
            sqlite3_stmt* select = db.Prepare("select * from streams");
            std::vector<Row> rows;
            while (sqlite3_step(select) == SQLITE_ROW)
            {
                Row& row = rows.emplace_back();
                for (int column = 0; column < 8; ++column)
                    row.values[column] = sqlite3_column_int64(select, column);
            }
            Keep(rows.size());
            sqlite3_finalize(select);
        });

    const auto inUse = []
    {
        const struct mallinfo2 info = mallinfo2();
        return static_cast<double>(info.uordblks + info.hblkhd);
    };
    ExeShutdown();     // what the archives before this one still hold would count against it
    const double before = inUse();
    archive = OpenArchive(folder, EXE_FILE_READ | EXE_FILE_READ_ONLY);
    const double perEntry = (inUse() - before) / ENTRIES;
    PrintFigure("archive, memory for an entry", perEntry, 64, "bytes", perEntry / 64, 1, Better::LOWER);
    ExeFileCloseArchive(archive);
    ExeShutdown();
}
