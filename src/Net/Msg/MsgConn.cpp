#include "Net/Msg/MsgConn.h"

#include "Base/rtl/Fifo.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Net/Msg/MsgCipher.h"
#include "Net/Msg/MsgPack.h"
#include "Net/Msg/MsgParse.h"
#include "Net/Msg/MsgPerf.h"
#include "Net/Msg/MsgProp.h"
#include "Net/Msg/MsgSeal.h"
#include "Platform/Exe/ExeSocket.h"
#include "Text/Rules/RandomPool.h"

#include <limits>
#include <optional>

namespace
{
constexpr size_t SEND_BUFFER = 1460;         // what one segment carries
constexpr uint32_t SEGMENT_HEADERS = 52;     // counted as traffic with each of them

// Packets of the opening exchange: kind, length of the whole packet, body.
constexpr size_t CONTROL_HEAD = 2;
constexpr size_t CONTROL_MAX = 255;
constexpr size_t KEY_PACKET = CONTROL_HEAD + MSG_KEY_SIZE;
constexpr size_t CODE_PACKET = CONTROL_HEAD + sizeof(uint32_t);
constexpr size_t NONCE_PACKET = CONTROL_HEAD + sizeof(MsgSeal::Nonce);     // where lines are sealed

enum class ControlKind : uint8_t
{
    CLIENT_VALUE = 0,
    SERVER_KEY = 1,
    SERVER_CODE = 2,
};

// Holds flushes back when there were too many of late. Once half of them have gone out, the others are spread over the time
// that is left: whatever the player does then waits for a moment only, and not for the end of the interval.
class RateLimiter
{
public:
    void Set(uint32_t intervalMs, uint32_t maxFlushes)
    {
        m_interval = static_cast<int32_t>(intervalMs);
        m_max = maxFlushes;
    }
    void Record(TimeMs now)
    {
        if (!m_interval)
            return;
        Forget(now);
        m_flushes.Push(now);
    }
    bool IsLimited(TimeMs now)
    {
        if (!m_interval)
            return false;
        Forget(now);
        const auto count = static_cast<uint32_t>(m_flushes.Count());
        if (count >= m_max || count < m_max / 2 || !count)
            return count >= m_max;
        const int32_t left = m_interval - TimeDiff(now, m_flushes[0]);
        return TimeDiff(now, m_flushes[count - 1]) < left / static_cast<int32_t>(m_max - count);
    }

private:
    void Forget(TimeMs now)
    {
        while (!m_flushes.IsEmpty() && TimeDiff(now, m_flushes[0]) >= m_interval)
            m_flushes.Drop(1);
    }

    int32_t m_interval = 0;     // 0: no limit
    uint32_t m_max = 0;
    Fifo<TimeMs> m_flushes;
};
}

class MsgConn
{
public:
    MsgConn(W9xSocketRec* socket, uint32_t protocol, MsgChannel* channel, MsgConnState state)
        : m_socket(socket), m_protocol(protocol), m_channel(channel), m_state(state), m_parser(*channel)
    {
    }
    ~MsgConn()
    {
        MemWipe(m_secret.data(), m_secret.size());
        MemWipe(m_sealSecret.data(), m_sealSecret.size());
        MsgChannelRelease(m_channel);
    }
    MsgConn(const MsgConn&) = delete;
    MsgConn& operator=(const MsgConn&) = delete;

    bool StartKeyExchange(const MsgKeyBlock& block, std::span<const uint8_t> key, std::span<const uint8_t> shown);

    // Null when the message can't be sent now.
    const MsgEntry* SendFormat(uint32_t id) const
    {
        return m_state == MsgConnState::READY ? MsgChannelGetFormat(m_channel, id) : nullptr;
    }
    void Send(std::span<const uint8_t> message);
    void Flush();
    bool HasWaiting() const { return m_waiting; }

    bool Receive(std::span<const uint8_t> bytes, void* parameter);

    // Only its own thread has the module context that it was made in.
    bool IsOfThisThread() const { return m_context == PropGetContext(); }

    W9xSocketRec* Socket() const { return m_socket; }

    ListLink pendingLink;
    MsgConnList* list = nullptr;
    MsgConnEventProc event = nullptr;
    RateLimiter limiter;

private:
    bool Open(std::span<const uint8_t>& bytes, void* parameter);
    bool HandleControl(void* parameter);
    bool HandleCode(uint32_t code, void* parameter);
    bool ReceiveSealed(std::span<const uint8_t>& bytes, void* parameter);
    bool Dispatch(void* parameter);
    void SendWaiting();
    bool Break(const char* reason) const;

    PropContext* const m_context = PropGetContext();
    W9xSocketRec* m_socket;
    const uint32_t m_protocol;
    MsgChannel* m_channel;
    MsgConnState m_state;
    bool m_alive = true;
    MsgSecret m_secret{};

    // Both directions start alike and go on by themselves. Without them nothing is enciphered.
    std::optional<CptRc4> m_sendCipher;
    std::optional<CptRc4> m_receiveCipher;

    // Sealed lines have these instead.
    bool m_isSealed = false;
    CptDigest256 m_sealSecret{};
    std::optional<MsgSeal> m_sendSeal;
    std::optional<MsgSeal> m_receiveSeal;
    size_t m_recordSize = 0;     // of what has come of a record
    struct
    {
        MsgSealHead head;
        uint8_t bytes[MSG_SEAL_MOST];
    } m_record;

    size_t m_waiting = 0;
    struct
    {
        MsgSealHead head;     // of a sealed line
        uint8_t bytes[SEND_BUFFER];
    } m_send;

    size_t m_controlSize = 0;
    uint8_t m_control[CONTROL_MAX];

    MsgParser m_parser;
};

class MsgConnList
{
public:
    explicit MsgConnList(uint32_t intervalMs) : m_interval(intervalMs), m_lastFlush(TimeGetMs()) {}

    void Add(MsgConn& connection) { m_connections.Append(connection); }
    void Flush(bool isLast);
    double SecondsToFlush() const;

private:
    List<MsgConn, &MsgConn::pendingLink> m_connections;
    uint32_t m_interval;
    TimeMs m_lastFlush;
};

// --- Opening exchange ---

bool MsgConn::StartKeyExchange(const MsgKeyBlock& block, std::span<const uint8_t> key, std::span<const uint8_t> shown)
{
    MsgSecret seed{};
    if (key.empty())
        RandomPoolFill(seed);
    std::copy_n(key.begin(), std::min(key.size(), seed.size()), seed.begin());
    Array<uint8_t> value;
    m_isSealed = block.version == MSG_SEALED;
    if (m_isSealed)
    {
        const MsgSealExchange exchange = MsgSealAgree(block.sealPublic, seed);
        m_sealSecret = exchange.secret;
        value.Append(exchange.publicValue);
        if (!ED_CHECK(shown.size() <= SEND_BUFFER))
            return false;
        std::copy(shown.begin(), shown.end(), m_send.bytes);
        m_waiting = shown.size();
    }
    else
    {
        MsgExchange exchange = MsgKeyExchange(block, seed);
        m_secret = exchange.secret;
        value = std::move(exchange.publicValue);
    }
    MemWipe(seed.data(), seed.size());
    uint8_t packet[CONTROL_MAX] = {static_cast<uint8_t>(ControlKind::CLIENT_VALUE),
                                   static_cast<uint8_t>(CONTROL_HEAD + value.Count())};
    if (value.IsEmpty() || !ED_CHECK(value.Count() <= CONTROL_MAX - CONTROL_HEAD))
        return false;
    std::copy(value.begin(), value.end(), packet + CONTROL_HEAD);
    if (m_socket)
        SocketSend(m_socket, packet, packet[1]);
    return true;
}

// Gathers control packets, which may arrive in pieces, until the connection is ready or the bytes are used up.
bool MsgConn::Open(std::span<const uint8_t>& bytes, void* parameter)
{
    while (m_state != MsgConnState::READY && !m_receiveSeal && !bytes.empty())
    {
        m_control[m_controlSize++] = bytes.front();
        bytes = bytes.subspan(1);
        if (m_controlSize < CONTROL_HEAD)
            continue;
        if (m_control[1] < CONTROL_HEAD)
            return Break("a control packet has no length");
        if (m_controlSize < m_control[1])
            continue;
        if (!HandleControl(parameter))
            return false;
        m_controlSize = 0;
    }
    return true;
}

bool MsgConn::HandleControl(void* parameter)
{
    const uint8_t* body = m_control + CONTROL_HEAD;
    const auto kind = static_cast<ControlKind>(m_control[0]);
    if (m_state != MsgConnState::OPENING)
        return Break("a control packet came at the wrong time");
    if (m_isSealed && kind == ControlKind::SERVER_KEY && m_controlSize == NONCE_PACKET)
    {
        MsgSeal::Nonce nonce;
        std::copy_n(body, nonce.size(), nonce.begin());
        m_sendSeal.emplace(m_sealSecret, nonce, m_protocol, MsgSpeaker::CLIENT);
        m_receiveSeal.emplace(m_sealSecret, nonce, m_protocol, MsgSpeaker::SERVER);
        SendWaiting();
        return true;
    }
    if (!m_isSealed && kind == ControlKind::SERVER_KEY && m_controlSize == KEY_PACKET)
    {
        MsgSecret key;
        for (size_t i = 0; i < key.size(); ++i)
            key[i] = body[i] ^ m_secret[i];
        m_receiveCipher = m_sendCipher = MsgCipherInit(key);
        MemWipe(key.data(), key.size());
        return HandleCode(0, parameter);
    }
    if (!m_isSealed && kind == ControlKind::SERVER_CODE && m_controlSize >= CODE_PACKET)
    {
        uint32_t code;
        std::memcpy(&code, body, sizeof(code));
        return code ? HandleCode(code, parameter) : Break("a refusal has no code");
    }
    return Break("a control packet is damaged");
}

// 0: the server lets the client in.
bool MsgConn::HandleCode(uint32_t code, void* parameter)
{
    if (!code)
    {
        m_state = MsgConnState::READY;
        return event(parameter, 0);
    }
    LogPrint(LOG_FAILURE, "The server of protocol %u refused the connection with code %u", m_protocol, code);
    event(parameter, code);
    return false;
}

// --- Sending ---

void MsgConn::Send(std::span<const uint8_t> message)
{
    while (!message.empty())
    {
        const size_t size = std::min(message.size(), SEND_BUFFER - m_waiting);
        std::memcpy(m_send.bytes + m_waiting, message.data(), size);
        m_waiting += size;
        message = message.subspan(size);
        if (m_waiting == SEND_BUFFER)
            Flush();
    }
    if (list)
        list->Add(*this);
}

void MsgConn::Flush()
{
    limiter.Record(TimeGetMs());
    if (!ED_CHECK(m_state == MsgConnState::READY))
        return;
    SendWaiting();
}

void MsgConn::SendWaiting()
{
    if (!m_waiting)     // servers refuse an empty record
        return;
    const std::span<uint8_t> waiting(m_send.bytes, m_waiting);
    std::span<const uint8_t> packet = waiting;
    if (m_sendSeal)
    {
        m_send.head = m_sendSeal->Close(waiting);
        packet = {reinterpret_cast<const uint8_t*>(&m_send), sizeof m_send.head + m_waiting};
    }
    else if (m_sendCipher)
        m_sendCipher->Crypt(waiting, m_send.bytes);
    if (m_socket)
        SocketSend(m_socket, packet.data(), static_cast<uint32_t>(packet.size()));
    if (PropIsInteractive())
        MsgPerfAdd(MsgDirection::SENT, static_cast<uint32_t>(packet.size()) + SEGMENT_HEADERS);
    m_waiting = 0;
}

// --- Receiving ---

bool MsgConn::Receive(std::span<const uint8_t> bytes, void* parameter)
{
    if (PropIsInteractive())
        MsgPerfAdd(MsgDirection::RECEIVED, static_cast<uint32_t>(bytes.size()) + SEGMENT_HEADERS);
    if (!m_alive)
        return false;
    m_alive = Open(bytes, parameter);
    while (m_alive && !bytes.empty())
    {
        if (m_receiveSeal)
        {
            m_alive = ReceiveSealed(bytes, parameter);
            continue;
        }
        const auto part = bytes.first(std::min(bytes.size(), MsgParser::ROOM));
        bytes = bytes.subspan(part.size());
        if (m_receiveCipher)
            m_receiveCipher->Crypt(part, m_parser.Room());
        else
            MemCopy(m_parser.Room(), part.data(), part.size());
        m_parser.Add(part.size());
        m_alive = Dispatch(parameter);
    }
    return m_alive;
}

// Gathers a record, which may arrive in pieces. Nobody looks at what is in it before it is known to be the server's.
bool MsgConn::ReceiveSealed(std::span<const uint8_t>& bytes, void* parameter)
{
    constexpr size_t HEAD = sizeof(MsgSealHead);
    const size_t size = m_recordSize < HEAD ? 0 : m_record.head.size;
    const auto part = bytes.first(std::min(bytes.size(), HEAD + size - m_recordSize));
    MemCopy(reinterpret_cast<uint8_t*>(&m_record) + m_recordSize, part.data(), part.size());
    bytes = bytes.subspan(part.size());
    m_recordSize += part.size();
    if (m_recordSize == HEAD && (!m_record.head.size || m_record.head.size > MSG_SEAL_MOST))
        return Break("a record is empty or too long");
    if (!size || m_recordSize < HEAD + size)
        return true;

    m_recordSize = 0;
    if (!m_receiveSeal->Open(m_record.head, {m_record.bytes, size}))
        return Break("a record was changed on the way, or the server has another key");
    if (m_state == MsgConnState::READY)
    {
        static_assert(MSG_SEAL_MOST <= MsgParser::ROOM);
        MemCopy(m_parser.Room(), m_record.bytes, size);
        m_parser.Add(size);
        return Dispatch(parameter);
    }
    uint32_t code;
    if (size != sizeof code)
        return Break("the server doesn't say whether it lets the client in");
    std::memcpy(&code, m_record.bytes, sizeof code);
    return HandleCode(code, parameter);
}

bool MsgConn::Break(const char* reason) const
{
    LogPrint(LOG_FAILURE, "The connection of protocol %u is broken: %s", m_protocol, reason);
    return false;
}

bool MsgConn::Dispatch(void* parameter)
{
    const MsgParser::Result result = m_parser.Dispatch(parameter);
    if (result == MsgParser::Result::BROKEN)
        LogPrint(LOG_FAILURE, "The connection of protocol %u is broken: message %u is unknown or damaged", m_protocol,
                 m_parser.Id());
    return result == MsgParser::Result::BYTES_USED;
}

// --- The list of those with something to send ---

void MsgConnList::Flush(bool isLast)
{
    if (m_connections.IsEmpty())
        return;
    m_lastFlush = TimeGetMs();
    for (MsgConn& connection : m_connections)
    {
        if (connection.HasWaiting())
        {
            if (!isLast && connection.limiter.IsLimited(m_lastFlush))
                continue;
            connection.Flush();
        }
        m_connections.Remove(connection);
    }
}

double MsgConnList::SecondsToFlush() const
{
    if (m_connections.IsEmpty())
        return std::numeric_limits<double>::infinity();
    return TimeDiff(m_lastFlush + m_interval, TimeGetMs()) * 0.001;
}

// --- The interface ---

namespace
{
bool IsUsable(const MsgConn* connection)
{
    return ED_CHECK(connection) && ED_CHECK(connection->IsOfThisThread());
}

// The message's entry, when there is a connection that can send it now.
const MsgEntry* FindSendable(const MsgConn* connection, uint32_t id)
{
    if (!connection)
    {
        LogPrint(LOG_DETAIL, "Message %u is dropped: there is no connection", id);
        return nullptr;
    }
    return IsUsable(connection) ? connection->SendFormat(id) : nullptr;
}
}

MsgConn* MsgConnCreate(W9xSocketRec* socket, uint32_t protocol, MsgConnState state)
{
    MsgChannel* channel = MsgChannelAcquire(protocol, state == MsgConnState::PEER ? MsgSide::PEER : MsgSide::OWN);
    return channel ? new MsgConn(socket, protocol, channel, state) : nullptr;
}

MsgConn* MsgConnCreateSecure(W9xSocketRec* socket, uint32_t protocol, MsgConnEventProc proc, const MsgKeyBlock& block,
                             std::span<const uint8_t> key, std::span<const uint8_t> shown)
{
    if (!ED_CHECK(proc))
        return nullptr;
    MsgConn* connection = MsgConnCreate(socket, protocol, MsgConnState::OPENING);
    if (!connection)
        return nullptr;
    connection->event = proc;
    if (connection->StartKeyExchange(block, key, shown))
        return connection;
    LogPrint(LOG_FAILURE, "No connection of protocol %u: the settings lack the servers' key", protocol);
    delete connection;
    return nullptr;
}

void MsgConnDestroy(MsgConn* connection, bool closeSocket, uint32_t propertyIndex)
{
    if (!IsUsable(connection))
        return;
    if (closeSocket && connection->Socket())
        SocketDestroy(connection->Socket());
    if (propertyIndex)
        MsgPropRemove(connection, propertyIndex);
    delete connection;
}

void MsgConnSend(MsgConn* connection, uint32_t size, const void* record)
{
    if (!ED_CHECK(record && size >= sizeof(uint32_t)))
        return;
    uint32_t id;
    std::memcpy(&id, record, sizeof(id));
    id &= UINT16_MAX;
    const MsgEntry* entry = FindSendable(connection, id);
    if (!entry)
        return;
    if (size != entry->recordSize)
        return MsgFailDefinition(id);
    MsgPacker packer;
    if (packer.PackRecord(*entry, record))
        connection->Send(packer.Packed());
}

void MsgConnSendArgs(MsgConn* connection, std::span<const uintptr_t> args)
{
    if (!ED_CHECK(!args.empty()))
        return;
    const uint32_t id = args[0] & UINT16_MAX;
    const MsgEntry* entry = FindSendable(connection, id);
    if (!entry)
        return;
    MsgPacker packer;
    if (packer.PackArgs(*entry, args))
        connection->Send(packer.Packed());
}

void MsgConnFlush(MsgConn* connection)
{
    if (IsUsable(connection))
        connection->Flush();
}

void MsgConnFlushIfPending(MsgConn* connection)
{
    if (IsUsable(connection) && connection->HasWaiting())
        connection->Flush();
}

bool MsgConnReceive(MsgConn* connection, std::span<const uint8_t> bytes, void* parameter)
{
    return IsUsable(connection) && connection->Receive(bytes, parameter);
}

void MsgConnSetSocketDelay(MsgConn* connection, bool delay)
{
    if (ED_CHECK(connection) && connection->Socket())
        SocketSetNoDelay(connection->Socket(), delay);
}

void MsgConnSetRateLimit(MsgConn* connection, uint32_t intervalMs, uint32_t maxFlushes)
{
    if (ED_CHECK(connection && intervalMs))
        connection->limiter.Set(intervalMs, maxFlushes);
}

void MsgConnSetSendList(MsgConn* connection, MsgConnList* list)
{
    if (ED_CHECK(connection))
        connection->list = list;
}

MsgConnList* MsgConnListCreate(uint32_t intervalMs)
{
    return new MsgConnList(intervalMs);
}

void MsgConnListDestroy(MsgConnList* list)
{
    delete list;
}

void MsgConnListFlush(MsgConnList* list, bool isLast)
{
    if (ED_CHECK(list))
        list->Flush(isLast);
}

double MsgConnListSecondsToFlush(const MsgConnList* list)
{
    return ED_CHECK(list) ? list->SecondsToFlush() : std::numeric_limits<double>::infinity();
}
