// The network layer as the client runs it: in an event context, with a data archive, beside a server of the test's own.
#pragma once

#include "Base/Crypt/BigNum.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Setting.h"
#include "Base/rtl/Str.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/GcRequest.h"
#include "Net/Msg/MsgCipher.h"
#include "Net/Msg/MsgPack.h"
#include "Net/Msg/MsgParse.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/Peer.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <utility>

// The keys of all servers here, and the settings that let the client know them.
class ServerKeys
{
public:
    explicit ServerKeys(const TestRoot& root)
    {
        for (size_t i = 0; i < m_block.prime.size(); ++i)
            m_block.prime[i] = static_cast<uint8_t>(i * 37 + 0x81);
        const BigNum value = BigNumModExp(BigNum(uint32_t(5)), m_private, BigNum(m_block.prime));
        std::copy(value.Bytes().begin(), value.Bytes().end(), m_block.serverPublic.begin());

        root.Write("servers.ini", "[Keys]\nExchangeGenerator=5\nExchangePrime=" + Digits(m_block.prime) +
                                      "\nExchangePublic=" + Digits(m_block.serverPublic));
        SettingUseFile(u"C:\\servers.ini");
    }
    ~ServerKeys() { SettingUseFile(nullptr); }

    // The low bytes of what both ends agree on.
    MsgSecret Agree(std::span<const uint8_t> clientValue) const
    {
        const BigNum agreed = BigNumModExp(BigNum(clientValue), m_private, BigNum(m_block.prime));
        MsgSecret secret{};
        std::copy_n(agreed.Bytes().begin(), secret.size(), secret.begin());
        return secret;
    }

private:
    static std::string Digits(const std::array<uint8_t, 64>& number)
    {
        std::string text;
        for (size_t i = number.size(); i-- > 0;)
            for (const int shift : {4, 0})
                text += "0123456789ABCDEF"[number[i] >> shift & 15];
        return text;
    }

    const BigNum m_private{uint32_t(0x7654321)};
    MsgKeyBlock m_block{};
};

// One connection of a server. The test's thread plays the server.
class Server
{
public:
    // At 127.0.0.HOST, and any port.
    Server(const ServerKeys& keys, uint32_t protocol, uint32_t host = 1, uint16_t port = 0)
        : m_keys(keys), m_protocol(protocol), m_peer(0, host, port)
    {
    }
    ~Server() { Close(); }

    uint16_t Port() const { return m_peer.Port(); }
    void StopListening() { m_peer.StopListening(); }

    // The client logs in here from now on.
    void UseForClient() const
    {
        char16_t address[32];
        StrPrintfW(address, std::size(address), u"127.0.0.1:%u", uint32_t(Port()));
        GcConnUseAuthServer(address);
    }

    // Accepts a client and answers its first bytes, which tell about the program.
    std::string Accept()
    {
        Close();
        m_connection = m_peer.Accept();
        std::string preamble = Peer::Receive(m_connection, m_protocol == MSG_PROTOCOL_AUTH ? 16 : 64);
        const std::string head = Peer::Receive(m_connection, 2);
        m_clientValue = Peer::Receive(m_connection, head.size() < 2 ? 0 : static_cast<uint8_t>(head[1]) - 2u);
        return preamble;
    }

    bool SendRaw(std::string_view bytes) { return Peer::Send(m_connection, bytes); }

    void SendKey()
    {
        const MsgSecret secret =
            m_keys.Agree({reinterpret_cast<const uint8_t*>(m_clientValue.data()), m_clientValue.size()});
        std::string packet = "\x01\x16";
        for (size_t i = 0; i < secret.size(); ++i)
            packet += static_cast<char>(secret[i] ^ i);
        SendRaw(packet);
        MsgSecret key;
        for (size_t i = 0; i < key.size(); ++i)
            key[i] = static_cast<uint8_t>(i);
        m_sent = m_received = MsgCipherInit(key);
    }

    // Any message that the client knows, as its handler gets it.
    template <typename Message>
    void Send(const Message& message)
    {
        MsgChannel* channel = MsgChannelAcquire(m_protocol, MsgSide::OWN);
        MsgPacker packer;
        ASSERT_TRUE(packer.PackRecord(*channel->Incoming(message.messageId), &message));
        std::string bytes(packer.Packed().begin(), packer.Packed().end());
        MsgChannelRelease(channel);
        Crypt(*m_sent, bytes);
        SendRaw(bytes);
    }

    std::string Receive(size_t size)
    {
        std::string bytes = Peer::Receive(m_connection, size);
        Crypt(*m_received, bytes);
        return bytes;
    }

    // The id of the next message, whose fields take so many bytes.
    uint32_t ReceiveMessage(size_t size, std::string* fields = nullptr)
    {
        const std::string message = Receive(2 + size);
        if (message.size() < 2 + size)
            return ~0u;
        if (fields)
            *fields = message.substr(2);
        return static_cast<uint8_t>(message[0]) | static_cast<uint8_t>(message[1]) << 8;
    }

    // The next message as a record, which holds until the one after; null when the client has closed.
    const uint32_t* Next()
    {
        if (!m_parser)
            m_parser.emplace(ClientMessages());
        for (;;)
        {
            const std::string byte = Receive(1);
            if (byte.empty())
                return nullptr;
            *m_parser->Room() = static_cast<uint8_t>(byte[0]);
            m_parser->Add(1);
            if (m_parser->Next() == MsgParser::Result::MESSAGE)
                return m_parser->Record();
        }
    }

    // The next message when it is this one, else null.
    template <typename Message>
    const Message* Next()
    {
        const uint32_t* record = Next();
        return record && record[0] == Message::ID ? reinterpret_cast<const Message*>(record) : nullptr;
    }

    // The id of the request that the last message made.
    uint32_t Request() const { return m_parser->Record()[1]; }

    // How an authentication server begins: up to its hello, and what the client answers.
    void Greet(const In::AuthHello& hello)
    {
        Accept();
        SendKey();
        EXPECT_TRUE(Next<Out::AuthNames>() && Next<Out::AuthBuild>());
        Send(hello);
        EXPECT_TRUE(Next<Out::AuthKeepAlive>() && Next<Out::AuthDataFileCrc>());
    }

    void Close()
    {
        m_parser.reset();
        if (m_connection >= 0)
            Peer::Close(m_connection);
        m_connection = -1;
    }

private:
    // What the client sends, as its server knows it.
    const MsgChannel& ClientMessages() const
    {
        MsgChannel* known = MsgChannelAcquire(m_protocol, MsgSide::PEER);
        if (!known)
        {
            MsgChannel* own = MsgChannelAcquire(m_protocol, MsgSide::OWN);
            std::vector<MsgIn> messages;
            for (uint32_t id = 0; id < 512; ++id)
                if (const MsgEntry* entry = own->Outgoing(id))
                    messages.push_back({entry->format, [](const uint32_t*, void*) { return true; }});
            MsgChannelRelease(own);
            MsgChannelRegister(m_protocol, MsgSide::PEER, {}, messages);
            known = MsgChannelAcquire(m_protocol, MsgSide::PEER);
        }
        MsgChannelRelease(known);     // the list keeps it
        return *known;
    }

    static void Crypt(CptRc4& cipher, std::string& bytes)
    {
        auto* data = reinterpret_cast<uint8_t*>(bytes.data());
        cipher.Crypt({data, bytes.size()}, data);
    }

    const ServerKeys& m_keys;
    const uint32_t m_protocol;
    Peer m_peer;
    int m_connection = -1;
    std::string m_clientValue;
    std::optional<CptRc4> m_sent, m_received;
    std::optional<MsgParser> m_parser;
};

class NetRun : public testing::Test
{
protected:
    NetRun()
    {
        s_run = this;
        m_archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
        FileSetDefaultArchive(m_archive);
        EvtSetMaxFps(0);
        EvtRun([](const EvtInfo&, const void*) { s_run->Start(); }, 0, nullptr, nullptr);
    }

    ~NetRun() override
    {
        Shutdown();
        Do(
            []
            {
                GcGetAccount() = {};     // it lasts as long as the process, and the next test may run in this one
                EvtPostQuit();
            });
        ExeRun();
        HandleClose(m_archive);
        ExeShutdown();
        EvtShutdown();
    }

    // Ends the network layer as the client does, while the event context goes on.
    void Shutdown()
    {
        if (!std::exchange(m_isShutDown, true))
            Do(GcShutdown);
    }

    // Runs something on the game thread.
    void Do(std::function<void()> job)
    {
        std::unique_lock lock(m_lock);
        m_job = std::move(job);
        m_news.wait(lock, [this] { return !m_job; });
    }

    // Whether the condition, asked on the game thread, ever holds. Only what hangs takes the whole time, however busy
    // the machine is.
    bool Wait(const std::function<bool()>& condition)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
        for (bool holds = false; std::chrono::steady_clock::now() < end;)
        {
            Do([&] { holds = condition(); });
            if (holds)
                return true;
        }
        return false;
    }

    struct Event
    {
        GcEvent code;
        std::string data;
    };
    bool HasEvent(GcEvent code, const std::string& data)
    {
        return Wait(
            [&]
            {
                return std::any_of(m_events.begin(), m_events.end(),
                                   [&](const Event& event) { return event.code == code && event.data == data; });
            });
    }

    TestRoot m_root;
    ServerKeys m_keys{m_root};
    std::vector<Event> m_events;     // the game thread's

private:
    void Start()
    {
        EvtRegisterHandler(
            EvtType::FRAME, [](const EvtInfo&, const void*) { s_run->OnFrame(); }, 0);
        EvtRegisterHandler(
            EvtType::APPLICATION,
            [](const EvtInfo&, const void* payload)
            {
                const auto* head = static_cast<const EvtApp*>(payload);
                s_run->m_events.push_back(
                    {static_cast<GcEvent>(head->code), {reinterpret_cast<const char*>(head + 1), head->size}});
            },
            0);
        GcAuthRegister();
        GcGameRegister();
        GcConnInit(6112);
        GcSrvRegister();
    }

    void OnFrame()
    {
        GcFlushSends();
        std::unique_lock lock(m_lock);
        if (m_job)
            m_job();
        m_job = nullptr;
        m_news.notify_all();
    }

    static inline NetRun* s_run;

    bool m_isShutDown = false;
    HArchive m_archive;
    std::mutex m_lock;
    std::condition_variable m_news;
    std::function<void()> m_job;
};

inline std::string Word(uint32_t value)
{
    return {reinterpret_cast<const char*>(&value), sizeof(value)};
}
