#include "Net/Msg/MsgConn.h"

#include "Net/Msg/MsgCipher.h"
#include "Support/Allocations.h"
#include "Support/Figure.h"

#include <cstring>
#include <random>

namespace
{
constexpr uint32_t PROTOCOL = 0x31;
constexpr size_t MESSAGES = 20'000;

// The kinds of messages that a game server sends all the time, as they stand in memory.
struct Clock
{
    uint32_t id, elapsed;
};
struct Move
{
    uint32_t id, agent;
    float x, y;
    uint32_t plane, flags;
};
struct Effect
{
    uint32_t id, agent, skill, value, kind;
};
struct Name
{
    uint32_t id, agent;
    char16_t text[32];
};
struct Skills
{
    uint32_t id, agent, count, skills[8];
};

uint32_t s_sum;

// Looks at both ends of a record.
template <typename Record>
[[gnu::noinline]] bool Handle(const uint32_t* record, void*)
{
    const auto* bytes = reinterpret_cast<const uint8_t*>(record);
    uint32_t first, last;
    std::memcpy(&first, bytes + 4, sizeof(first));
    std::memcpy(&last, bytes + sizeof(Record) - sizeof(last), sizeof(last));
    s_sum += first + last;
    return true;
}

constexpr MsgIn INCOMING[] = {{MSG_FORMAT<0, "i4">, Handle<Clock>},
                              {MSG_FORMAT<1, "w0.1, w2.1, i2, i2">, Handle<Move>},
                              {MSG_FORMAT<2, "w0.1, i2, i4, i1">, Handle<Effect>},
                              {MSG_FORMAT<3, "w0.1, s32">, Handle<Name>},
                              {MSG_FORMAT<4, "w0.1, a8x4">, Handle<Skills>}};

const MsgGroup s_group(PROTOCOL, {}, INCOMING);

// What somebody would write who knows these five messages only.
class Decoder
{
public:
    explicit Decoder(std::span<const uint8_t> bytes) : m_next(bytes.data()), m_end(m_next + bytes.size()) {}

    bool Run()
    {
        while (m_next != m_end)
            if (!Message())
                return false;
        return true;
    }

private:
    template <typename T>
    bool Read(uint32_t& value)
    {
        if (m_end - m_next < ptrdiff_t(sizeof(T)))
            return false;
        T small;
        std::memcpy(&small, m_next, sizeof(small));
        value = small;
        m_next += sizeof(small);
        return true;
    }
    bool Read(void* to, size_t size)
    {
        if (size_t(m_end - m_next) < size)
            return false;
        std::memcpy(to, m_next, size);
        m_next += size;
        return true;
    }
    template <typename Record>
    static bool Call(const Record& record)
    {
        return Handle<Record>(&record.id, nullptr);
    }

    bool Message()
    {
        uint32_t id;
        if (!Read<uint16_t>(id))
            return false;
        switch (id)
        {
        case 0:
        {
            Clock in = {id};
            return Read<uint32_t>(in.elapsed) && Call(in);
        }
        case 1:
        {
            Move in = {id};
            return Read<uint32_t>(in.agent) && Read(&in.x, 4) && Read(&in.y, 4) && Read<uint16_t>(in.plane) &&
                   Read<uint16_t>(in.flags) && Call(in);
        }
        case 2:
        {
            Effect in = {id};
            return Read<uint32_t>(in.agent) && Read<uint16_t>(in.skill) && Read<uint32_t>(in.value) &&
                   Read<uint8_t>(in.kind) && Call(in);
        }
        case 3:
        {
            Name in = {id};
            uint32_t length;
            return Read<uint32_t>(in.agent) && Read<uint16_t>(length) && length < 32 &&
                   Read(in.text, length * sizeof(char16_t)) && Call(in);
        }
        case 4:
        {
            Skills in = {id};
            return Read<uint32_t>(in.agent) && Read<uint16_t>(in.count) && in.count <= 8 &&
                   Read(in.skills, in.count * sizeof(uint32_t)) && Call(in);
        }
        default:
            return false;
        }
    }

    const uint8_t* m_next;
    const uint8_t* m_end;
};

// What a server sends in a busy place: ten times a second the clock, then the moves and effects of those around, and now
// and then who came.
std::vector<uint8_t> MakeStream()
{
    std::mt19937 random(7);
    std::vector<uint8_t> stream;
    size_t messages = 0;
    const auto bytes = [&](size_t size)
    {
        for (; size; --size)
            stream.push_back(static_cast<uint8_t>(random()));
    };
    const auto add = [&](uint8_t kind, size_t count)
    {
        constexpr uint8_t FIXED[] = {4, 16, 11, 4, 4};
        messages += count;
        for (; count; --count)
        {
            stream.insert(stream.end(), {kind, 0});
            bytes(FIXED[kind]);
            if (kind < 3)
                continue;
            const auto length = static_cast<uint8_t>(kind == 3 ? 4 + random() % 16 : 8);
            stream.insert(stream.end(), {length, 0});
            bytes(length * (kind == 3 ? 2 : 4));
        }
    };
    while (messages < MESSAGES)
    {
        add(0, 1);
        add(1, random() % 12);
        add(2, random() % 8);
        const size_t newcomers = random() % 8 ? 0 : random() % 4;
        add(3, newcomers);
        add(4, newcomers);
    }
    return stream;
}

// Receives as the socket layer delivers.
void Receive(MsgConn* connection, std::span<const uint8_t> stream)
{
    constexpr size_t AT_ONCE = 2920;
    for (; !stream.empty(); stream = stream.subspan(std::min(AT_ONCE, stream.size())))
        Require(MsgConnReceive(connection, stream.first(std::min(AT_ONCE, stream.size())), nullptr), "receiving");
}
}

BENCH(Messages)
{
    const std::vector<uint8_t> stream = MakeStream();
    MsgConn* connection = MsgConnCreate(nullptr, PROTOCOL, MsgConnState::READY);
    const auto ours = [&] { Receive(connection, stream); };
    const auto rival = [&] { Require(Decoder(stream).Run(), "decoding by hand"); };
    s_sum = 0;
    ours();
    const uint32_t ourSum = std::exchange(s_sum, 0);
    rival();
    Require(s_sum == ourSum, "handling the same messages");

    PrintNone("allocations for 20,000 messages", CountAllocations(ours, 1), CountAllocations(rival, 1), "allocations");
    CompareSpeed("20,000 messages, against a decoder written for them", 0.5, ours, rival);

    MsgConnDestroy(connection, false, 0);
}

// The whole way, from the bytes of the socket to the handlers.
BENCH(MessagesDeciphered)
{
    MsgKeyBlock block = {.version = 1, .generator = 5, .prime = {3}, .serverPublic = {2}};
    block.prime.back() = 0x80;
    const MsgSecret seed = {1}, key = {2};
    std::vector<uint8_t> packet = {1, 2 + MSG_KEY_SIZE};
    for (size_t i = 0; i < key.size(); ++i)
        packet.push_back(key[i] ^ MsgKeyExchange(block, seed).secret[i]);

    std::vector<uint8_t> stream;
    for (const std::vector<uint8_t> part = MakeStream(); stream.size() < 16'000'000;)
        stream.insert(stream.end(), part.begin(), part.end());
    std::vector<uint8_t> enciphered(stream.size());
    MsgCipherInit(key).Crypt(stream, enciphered.data());

    constexpr int ROUNDS = 7;
    std::vector<double> ours, rival, ratios;
    for (int round = 0; round < ROUNDS; ++round)
    {
        MsgConn* connection = MsgConnCreateSecure(
            nullptr, PROTOCOL, [](void*, uint32_t) { return true; }, block, seed);
        Receive(connection, packet);
        CptRc4 cipher = MsgCipherInit(key);
        ours.push_back(SecondsOf<ProcessorClock>([&] { Receive(connection, enciphered); }));
        rival.push_back(SecondsOf<ProcessorClock>([&] { cipher.Crypt(enciphered, stream.data()); }));
        ratios.push_back(rival.back() / ours.back());
        MsgConnDestroy(connection, false, 0);
    }
    const double megabytes = static_cast<double>(stream.size()) / 1e6;
    PrintFigure("messages received and deciphered, against the cipher alone", megabytes / Median(ours),
                megabytes / Median(rival), "MB/s", Median(ratios), 0.7, Better::HIGHER);
}
