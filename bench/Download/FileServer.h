// A file server on this machine, for one client.
#pragma once

#include "Support/Figure.h"

#include "Base/compress/CmpApi.h"
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Crc.h"
#include "Download/Client/FcProtocol.h"
#include "Download/Client/FcSrv.h"

#include <cmath>
#include <deque>
#include <functional>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <random>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

inline constexpr uint32_t FIRST_SERVED = 400000;     // files have the ids from here on
inline constexpr uint32_t SERVED_TABLE = 0x20000000;

struct Served
{
    Served(uint32_t version, std::vector<uint8_t> bytes) : content(std::move(bytes)), packed(content.size())
    {
        packed.resize(CmpCompress(packed, content));
        check = CrcCompute(CrcCompute(0, content.data(), content.size()), &version, sizeof version);
    }

    std::vector<uint8_t> content, packed;
    uint32_t check;
};

// 4 to 60 KB each. They repeat themselves about as much as content does: half of it goes when they are packed.
inline std::vector<uint8_t> MakeContent(std::mt19937& random)
{
    std::vector<uint8_t> content(4096 + random() % 57344);
    for (size_t at = 0; at < content.size();)
        if (const size_t run = 4 + random() % 28; at > 1000 && random() % 2)
            for (size_t from = at - 1 - random() % 1000, end = std::min(at + run, content.size()); at < end;)
                content[at++] = content[from++];
        else
            for (const size_t end = std::min(at + 8, content.size()); at < end;)
                content[at++] = static_cast<uint8_t>(random());
    return content;
}

struct ServedFiles
{
    explicit ServedFiles(uint32_t count)
    {
        std::mt19937 random(1);
        std::vector<uint8_t> bytes;
        ByteWriter out(bytes);
        out.U32(0);
        for (uint32_t id = FIRST_SERVED; id < FIRST_SERVED + count; ++id)
        {
            files.emplace_back(id, MakeContent(random));
            for (const uint32_t word : {id, id, 0u})
                out.U32(word);
        }
        table = Served(SERVED_TABLE, std::move(bytes));
    }

    std::vector<Served> files;
    Served table{SERVED_TABLE, {}};
};

// Serves one connection on a thread of its own.
class Server
{
public:
    explicit Server(std::function<void(int connection)> serve) : m_listener(socket(AF_INET, SOCK_STREAM, 0))
    {
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        Require(bind(m_listener, reinterpret_cast<sockaddr*>(&address), size) == 0, "bind");
        listen(m_listener, 1);
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        m_thread = std::thread(
            [this, serve = std::move(serve)]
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

inline void SendAll(int connection, const void* data, size_t size)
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

// The file protocol, at the pace of the client's window, and no faster than the line.
class FileServer
{
public:
    FileServer(int connection, const ServedFiles& served, double bytesPerSecond = INFINITY)
        : m_connection(connection), m_served(served), m_bytesPerSecond(bytesPerSecond)
    {
    }

    void Run()
    {
        constexpr uint32_t PROGRAM = 379380;
        std::vector<uint8_t> preamble(sizeof(FcPreamble));
        recv(m_connection, preamble.data(), preamble.size(), MSG_WAITALL);
        FcServerInfoMsg info = {.table = SERVED_TABLE, .program = PROGRAM};
        Send(FcType::SERVER_INFO, info);
        while (Receive(m_wanted.empty()))
        {
            if (m_wanted.empty())
                continue;
            const uint32_t version = m_wanted.front();
            m_wanted.pop_front();
            if (!SendFile(version, version == SERVED_TABLE ? m_served.table : m_served.files[version - FIRST_SERVED]))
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
            std::this_thread::sleep_for(std::chrono::duration<double>(static_cast<double>(size) / m_bytesPerSecond));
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
    const ServedFiles& m_served;
    const double m_bytesPerSecond;
    uint8_t m_sequence = FC_FIRST_SEQUENCE;
    size_t m_window = 16384;
    size_t m_unacknowledged = 0;
    std::vector<uint8_t> m_toSend;     // what fits into the window goes out together
    std::vector<uint8_t> m_received;
    std::deque<uint32_t> m_wanted;
};

// Where the client finds it.
inline void FindServer(const Server& server)
{
    const ExeAddress address = {server.address.sin_family, server.address.sin_port, server.address.sin_addr.s_addr, {}};
    FcSrvOnLookup(0, u"", {&address, 1});
}
