// Files that arrive from a server on this machine, beside a plain client with zlib and SQLite.

#include "Support/Figure.h"

#include "Base/compress/CmpApi.h"
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/File.h"
#include "Download/Client/FcInt.h"
#include "Download/Client/FcSrv.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Win/File.h"

#include <sqlite3.h>
#include <zlib.h>

#include <cstring>
#include <deque>
#include <filesystem>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <random>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace
{
namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

constexpr uint32_t FILES = 5000;
constexpr uint32_t FIRST_ID = 400000;
constexpr uint32_t PROGRAM = 379380;
constexpr uint32_t TABLE = 0x20000000;
constexpr auto COMMIT_EVERY = std::chrono::seconds(5);

// One file as both servers send it.
struct Served
{
    Bytes content;
    Bytes packed;       // for our client
    Bytes deflated;     // for the rival
    uint32_t check = 0;
};

Served Serve(uint32_t version, Bytes content)
{
    Served file = {.content = std::move(content)};
    file.packed.resize(file.content.size());
    file.packed.resize(CmpCompress(file.packed, file.content));
    file.check = CrcCompute(CrcCompute(0, file.content.data(), file.content.size()), &version, sizeof version);
    uLongf size = compressBound(file.content.size());
    file.deflated.resize(size);
    Require(compress(file.deflated.data(), &size, file.content.data(), file.content.size()) == Z_OK, "zlib");
    file.deflated.resize(size);
    return file;
}

// 4 to 60 KB each. They repeat themselves about as much as content does: half of it goes when they are packed.
const std::vector<Served>& Files()
{
    static const std::vector<Served> s_files = []
    {
        std::mt19937 random(1);
        std::vector<Served> files;
        for (uint32_t i = 0; i < FILES; ++i)
        {
            Bytes content(4096 + random() % 57344);
            for (size_t at = 0; at < content.size();)
                if (const size_t run = 4 + random() % 28; at > 1000 && random() % 2)
                    for (size_t from = at - 1 - random() % 1000, end = std::min(at + run, content.size()); at < end;)
                        content[at++] = content[from++];
                else
                    for (const size_t end = std::min(at + 8, content.size()); at < end;)
                        content[at++] = static_cast<uint8_t>(random());
            files.push_back(Serve(FIRST_ID + i, std::move(content)));
        }
        return files;
    }();
    return s_files;
}

const Served& Table()
{
    static const Served s_table = []
    {
        Bytes bytes;
        ByteWriter out(bytes);
        out.U32(0);
        for (uint32_t id = FIRST_ID; id < FIRST_ID + FILES; ++id)
            for (const uint32_t word : {id, id, 0u})
                out.U32(word);
        return Serve(TABLE, std::move(bytes));
    }();
    return s_table;
}

// ------------------------------------------------------------------------------------------------ servers

// Serves one connection on a thread of its own.
class Server
{
public:
    explicit Server(void (*serve)(int connection)) : m_listener(socket(AF_INET, SOCK_STREAM, 0))
    {
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        Require(bind(m_listener, reinterpret_cast<sockaddr*>(&address), size) == 0, "bind");
        listen(m_listener, 1);
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        m_thread = std::thread(
            [this, serve]
            {
                const int connection = accept(m_listener, nullptr, nullptr);
                const int on = 1;
                setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
                serve(connection);
                close(connection);
            });
    }
    ~Server()
    {
        m_thread.join();
        close(m_listener);
    }

    sockaddr_in address = {};

private:
    const int m_listener;
    std::thread m_thread;
};

void SendAll(int connection, const void* data, size_t size)
{
    for (auto* at = static_cast<const uint8_t*>(data); size > 0;)
    {
        const ssize_t sent = send(connection, at, size, MSG_NOSIGNAL);
        if (sent <= 0)
            return;
        at += sent;
        size -= static_cast<size_t>(sent);
    }
}

// The file protocol, at the pace of the client's window.
class FileServer
{
public:
    explicit FileServer(int connection) : m_connection(connection) {}

    void Run()
    {
        Bytes preamble(sizeof(FcPreamble));
        recv(m_connection, preamble.data(), preamble.size(), MSG_WAITALL);
        FcServerInfoMsg info = {.table = TABLE, .program = PROGRAM};
        Send(FcType::SERVER_INFO, info);
        while (Receive(m_wanted.empty()))
        {
            if (m_wanted.empty())
                continue;
            const uint32_t version = m_wanted.front();
            m_wanted.pop_front();
            if (!SendFile(version, version == TABLE ? Table() : Files()[version - FIRST_ID]))
                return;
        }
    }

private:
    template <typename Message>
    void Send(FcType type, Message& message)
    {
        message.header = {m_sequence, type, sizeof message};
        ByteWriter(m_toSend).Write(message);
    }

    bool SendFile(uint32_t version, const Served& file)
    {
        FcFileHeaderMsg header = {.version = version,
                                  .size = static_cast<uint32_t>(file.content.size()),
                                  .transferSize = static_cast<uint32_t>(file.packed.size()),
                                  .check = file.check};
        Send(FcType::FILE_HEADER, header);
        for (size_t at = 0; at < file.packed.size();)
        {
            if (!Receive(m_unacknowledged >= m_window))
                return false;
            if (m_unacknowledged >= m_window)
                continue;
            const size_t size = std::min<size_t>(file.packed.size() - at, m_window - m_unacknowledged);
            ByteWriter out(m_toSend);
            out.Write(FcHeader{m_sequence, FcType::FILE_DATA, static_cast<uint16_t>(sizeof(FcHeader) + size)});
            out.Bytes(std::span(file.packed).subspan(at, size));
            m_unacknowledged += size;
            at += size;
        }
        return true;
    }

    // Takes what the client has sent, and waits for it when there is nothing else to do. False when it has gone.
    bool Receive(bool waits)
    {
        if (waits)
        {
            SendAll(m_connection, m_toSend.data(), m_toSend.size());
            m_toSend.clear();
        }
        uint8_t bytes[4096];
        const ssize_t count = recv(m_connection, bytes, sizeof bytes, waits ? 0 : MSG_DONTWAIT);
        if (count <= 0)
            return count < 0 && errno == EAGAIN;
        m_received.insert(m_received.end(), bytes, bytes + count);
        ByteReader in(m_received);
        size_t used = 0;
        for (FcHeader header; in.Left() >= sizeof header; used = in.Position())
        {
            header = in.Read<FcHeader>();
            if (in.Left() + sizeof header < header.size)
                break;
            m_sequence = header.sequence;
            ByteReader body(in.Bytes(header.size - sizeof header));
            if (header.type == FcType::ACKNOWLEDGE)
                m_unacknowledged -= body.U32();
            if (header.type == FcType::WINDOW)
            {
                body.U32();
                m_window = body.U32();
            }
            if (header.type == FcType::REQUEST)
                while (body.Left())
                {
                    m_wanted.push_back(body.U32());
                    body.U32();
                }
        }
        m_received.erase(m_received.begin(), m_received.begin() + static_cast<ptrdiff_t>(used));
        return true;
    }

    const int m_connection;
    uint8_t m_sequence = FC_FIRST_SEQUENCE;
    size_t m_window = 16384;
    size_t m_unacknowledged = 0;
    Bytes m_toSend;     // what fits into the window goes out together
    Bytes m_received;
    std::deque<uint32_t> m_wanted;
};

// What the rival gets: all files, one after the other.
struct Blob
{
    uint32_t id;
    uint32_t size;
    uint32_t deflatedSize;
};
void ServeBlobs(int connection)
{
    uint32_t id = FIRST_ID;
    for (const Served& file : Files())
    {
        const Blob blob = {id++, static_cast<uint32_t>(file.content.size()),
                           static_cast<uint32_t>(file.deflated.size())};
        SendAll(connection, &blob, sizeof blob);
        SendAll(connection, file.deflated.data(), file.deflated.size());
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
        const Server server([](int connection) { FileServer(connection).Run(); });
        FcStart(nullptr, false);
        const ExeAddress address = {
            server.address.sin_family, server.address.sin_port, server.address.sin_addr.s_addr, {}};
        FcSrvOnLookup(0, u"", {&address, 1});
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
    const FileContent last(FileId{FIRST_ID + FILES - 1});
    Require(std::ranges::equal(last.Bytes(), Files().back().content), "the last file");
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
    Files();
    Table();
    CompareSpeed("5000 files from a server into the archive", 1.0, FetchIntoArchive, FetchIntoDatabase, 5);
}
