#include "Net/Msg/MsgConn.h"

#include "Base/Crypt/BigNum.h"
#include "Net/Msg/AnyMessage.h"
#include "Net/Msg/MsgCipher.h"
#include "Net/Msg/MsgPack.h"
#include "Net/Msg/MsgParse.h"
#include "Net/Msg/MsgSeal.h"
#include "Net/TestClock.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <thread>
#include <vector>

namespace
{
constexpr uint32_t PROTOCOL = 0x21;
constexpr uint32_t LAST_ID = 0xFFFF;

std::span<const uint8_t> AsBytes(const std::string& text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string AsText(std::span<const uint8_t> bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// What the handlers were given, one record after the other.
std::string s_received;

template <auto& FORMAT>
bool Receive(const uint32_t* record, void* parameter)
{
    s_received.append(reinterpret_cast<const char*>(record), MsgRecordSize(FORMAT));
    return !parameter;
}

constexpr auto& EMPTY = MSG_FORMAT<0, "-">;
constexpr auto& NUMBERS = MSG_FORMAT<1, "w0.1, i1, i2, i3, k4, w2.1, w3, b16, h20">;
constexpr auto& TEXTS = MSG_FORMAT<2, "s32, i1, s2">;
constexpr auto& ARRAYS = MSG_FORMAT<3, "a92x1, A8x4, a4x2">;
constexpr auto& GROUP = MSG_FORMAT<4, "i4, g11{i1, s4, a2x4}">;
constexpr auto& LONG = MSG_FORMAT<5, "a512x1, a512x1, a512x1">;

constexpr MsgOut OUTGOING[] = {{EMPTY}, {NUMBERS}, {TEXTS}, {ARRAYS}, {GROUP}, {LONG}};
constexpr MsgIn INCOMING[] = {{EMPTY, Receive<EMPTY>},   {NUMBERS, Receive<NUMBERS>}, {TEXTS, Receive<TEXTS>},
                              {ARRAYS, Receive<ARRAYS>}, {GROUP, Receive<GROUP>},     {LONG, Receive<LONG>}};

class Messages : public testing::Test
{
protected:
    Messages() { MsgChannelRegister(PROTOCOL, MsgSide::OWN, OUTGOING, INCOMING); }
    ~Messages() override { MsgChannelUnregister(PROTOCOL, MsgSide::OWN); }
    void SetUp() override { s_received.clear(); }

    std::mt19937 random{17};
};

// All records that come out of the stream, each behind its id, when it arrives in pieces of the sizes that are given
// in turn.
std::string ParseInPieces(const MsgChannel& channel, const std::string& stream, std::initializer_list<size_t> sizes)
{
    MsgParser parser(channel);
    std::string records;
    auto size = sizes.begin();
    for (size_t at = 0; at < stream.size();)
    {
        const size_t piece = std::min({stream.size() - at, *size, MsgParser::ROOM});
        std::memcpy(parser.Room(), stream.data() + at, piece);
        parser.Add(piece);
        at += piece;
        if (size + 1 != sizes.end())
            ++size;
        MsgParser::Result result;
        while ((result = parser.Next()) == MsgParser::Result::MESSAGE)
            records.append(reinterpret_cast<const char*>(parser.Record()), parser.Entry().recordSize);
        if (result == MsgParser::Result::BROKEN)
            return records + "broken";
    }
    return records;
}
}

// Every message that any module registered.
TEST_F(Messages, StreamsMayBeCutAnywhere)
{
    for (const uint32_t protocol : {PROTOCOL, MSG_PROTOCOL_GAME, MSG_PROTOCOL_AUTH})
    {
        MsgChannel* channel = MsgChannelAcquire(protocol, MsgSide::OWN);
        if (!channel)
            continue;
        std::string stream, records;
        for (uint32_t id = 0; id <= LAST_ID; ++id)
        {
            const MsgEntry* entry = MsgChannelGetIncoming(channel, id);
            if (!entry)
                continue;
            const AnyMessage message(entry->format, random), next(entry->format, random);
            ASSERT_EQ(message.record.size(), entry->recordSize);
            const std::string both = message.wire + next.wire;
            const size_t step = 1 + both.size() / 200;     // of the longest ones not every place
            for (size_t cut = 1; cut < both.size(); cut += step)
                ASSERT_EQ(ParseInPieces(*channel, both, {cut, both.size()}), message.record + next.record)
                    << "message " << id << " of protocol " << protocol << " cut at " << cut;
            stream += both;
            records += message.record + next.record;
        }
        EXPECT_EQ(ParseInPieces(*channel, stream, {stream.size()}), records);
        EXPECT_EQ(ParseInPieces(*channel, stream, {1}), records);
        EXPECT_EQ(ParseInPieces(*channel, stream, {3, 1000, 1, 1460}), records);
        MsgChannelRelease(channel);
    }
}

TEST_F(Messages, RecordsAndArgumentsTravelAlike)
{
    for (const uint32_t protocol : {PROTOCOL, MSG_PROTOCOL_GAME, MSG_PROTOCOL_AUTH})
    {
        MsgChannel* channel = MsgChannelAcquire(protocol, MsgSide::OWN);
        for (uint32_t id = 0; channel && id <= LAST_ID; ++id)
            if (const MsgEntry* entry = channel->Outgoing(id))
                for (int i = 0; i < 8; ++i)
                {
                    const AnyMessage message(entry->format, random);
                    MsgPacker record, args;
                    ASSERT_TRUE(record.PackRecord(*entry, message.record.data()));
                    ASSERT_TRUE(args.PackArgs(*entry, message.args));
                    ASSERT_EQ(AsText(record.Packed()), message.wire) << id;
                    ASSERT_EQ(AsText(args.Packed()), message.wire) << id;
                }
        if (channel)
            MsgChannelRelease(channel);
    }
}

TEST_F(Messages, WrongRecordsAreNotSent)
{
    MsgConn* connection = MsgConnCreate(nullptr, PROTOCOL, MsgConnState::READY);
    MsgConnList* list = MsgConnListCreate(0);
    MsgConnSetSendList(connection, list);

    const uint32_t number = 7;
    const char16_t text[] = u"1234";
    const uint32_t tooMany[6] = {GROUP[0], 0, 12};
    std::vector<uint32_t> group(MsgRecordSize(GROUP) / 4);
    std::copy(std::begin(tooMany), std::end(tooMany), group.begin());
    const auto pointer = reinterpret_cast<uintptr_t>(text);

    CheckRecorder checks;
    const struct
    {
        const char* what;
        std::function<void()> send;
    } cases[] = {
        {"an id without a message", [&] { MsgConnSend(connection, 4, &number); }},
        {"a record that is too small", [&] { MsgConnSend(connection, MsgRecordSize(GROUP) - 4, group.data()); }},
        {"too many elements", [&] { MsgConnSend(connection, MsgRecordSize(GROUP), group.data()); }},
        {"a text that is too long",
         [&] {
             MsgConnSendArgs(connection, std::array{uintptr_t(2), pointer, uintptr_t(0), pointer});
         }},
        {"too few arguments",
         [&] {
             MsgConnSendArgs(connection, std::array{uintptr_t(2), pointer});
         }},
        {"too many arguments",
         [&] {
             MsgConnSendArgs(connection, std::array{uintptr_t(0), uintptr_t(0)});
         }},
    };
    for (const auto& c : cases)
    {
        c.send();
        EXPECT_EQ(checks.Take(), 1u) << c.what;
        EXPECT_TRUE(std::isinf(MsgConnListSecondsToFlush(list))) << c.what;
    }

    // Windows may still be open when the connection is gone.
    MsgConnSend(nullptr, 4, &EMPTY[0]);
    EXPECT_EQ(checks.Take(), 0u);
    MsgConnDestroy(connection, false, 0);
    MsgConnListDestroy(list);
}

TEST_F(Messages, ConnectionsBelongToOneThread)
{
    const TestClock clock(0);
    MsgConn* connection = MsgConnCreate(nullptr, PROTOCOL, MsgConnState::READY);
    MsgConnList* list = MsgConnListCreate(0);
    MsgConnSetSendList(connection, list);
    CheckRecorder checks;
    std::thread(
        [&]
        {
            MsgConnSend(connection, 4, &EMPTY[0]);
            EXPECT_FALSE(MsgConnReceive(connection, AsBytes(std::string(2, '\0')), nullptr));
        })
        .join();
    EXPECT_EQ(checks.Take(), 2u);
    EXPECT_TRUE(std::isinf(MsgConnListSecondsToFlush(list)));
    EXPECT_EQ(s_received, "");
    MsgConnDestroy(connection, false, 0);
    MsgConnListDestroy(list);
}

TEST_F(Messages, DamagedStreamsBreakTheConnection)
{
    const struct
    {
        const char* what;
        std::string stream;
    } cases[] = {
        {"an id that nobody registered", std::string("\x0F\0", 2)},
        {"an id beyond the table", "\xFF\xFF"},
        {"a text as long as its field", std::string("\2\0\x20\0", 4)},
        {"more elements than there is room for", std::string("\3\0\x5D\0", 4)},
        {"a group that is too large", std::string("\4\0\0\0\0\0\x0C", 7)},
    };
    for (const auto& c : cases)
    {
        MsgConn* connection = MsgConnCreate(nullptr, PROTOCOL, MsgConnState::READY);
        EXPECT_FALSE(MsgConnReceive(connection, AsBytes(c.stream), nullptr)) << c.what;
        EXPECT_FALSE(MsgConnReceive(connection, AsBytes(std::string(2, '\0')), nullptr)) << "once broken, always";
        EXPECT_EQ(s_received, "");
        MsgConnDestroy(connection, false, 0);
    }

    // A handler may end it as well, and then no further message is read.
    MsgConn* connection = MsgConnCreate(nullptr, PROTOCOL, MsgConnState::READY);
    EXPECT_FALSE(MsgConnReceive(connection, AsBytes(std::string(4, '\0')), &random));
    EXPECT_EQ(s_received.size(), 4u);
    MsgConnDestroy(connection, false, 0);
}

namespace
{
struct Events
{
    std::vector<uint32_t> codes;
    bool accept = true;
};
Events s_events;

bool OnEvent(void*, uint32_t code)
{
    s_events.codes.push_back(code);
    return s_events.accept;
}

// A server that knows its private value.
class Opening : public Messages
{
protected:
    Opening()
    {
        s_events = {};
        std::mt19937 bytes(5);
        block.version = 1;
        block.generator = 5;
        for (uint8_t& byte : block.prime)
            byte = static_cast<uint8_t>(bytes());
        block.prime.front() |= 1;
        block.prime.back() |= 0x80;
        const BigNum own = BigNumModExp(BigNum(block.generator), privateValue, BigNum(block.prime));
        std::copy_n(own.Bytes().begin(), std::min<size_t>(own.Bytes().size(), 64), block.serverPublic.begin());
    }

    // The packet that gives the client this connection key.
    std::string KeyPacket(const MsgSecret& key) const
    {
        const MsgExchange client = MsgKeyExchange(block, seed);
        const BigNum agreed = BigNumModExp(BigNum({client.publicValue.Data(), client.publicValue.Count()}),
                                           privateValue, BigNum(block.prime));
        std::string packet = "\x01\x16";
        for (size_t i = 0; i < key.size(); ++i)
            packet += static_cast<char>(key[i] ^ agreed.Bytes()[i]);
        return packet;
    }

    MsgConn* Connect() { return MsgConnCreateSecure(nullptr, PROTOCOL, OnEvent, block, seed); }

    const BigNum privateValue{0x12345679u};
    const MsgSecret seed{1, 2, 3};
    MsgKeyBlock block{};
};
}

TEST_F(Opening, AgreesOnAKeyAndReadsWhatFollows)
{
    const MsgSecret key{9, 8, 7, 6};
    const AnyMessage first(TEXTS, random), second(GROUP, random);
    std::string stream = first.wire + second.wire;
    CptRc4 cipher = MsgCipherInit(key);
    cipher.Crypt(AsBytes(stream), reinterpret_cast<uint8_t*>(stream.data()));
    stream.insert(0, KeyPacket(key));

    // The network may cut the stream anywhere, the opening too.
    for (size_t cut = 0; cut <= stream.size(); ++cut)
    {
        s_received.clear();
        s_events = {};
        MsgConn* connection = Connect();
        ASSERT_TRUE(connection);
        EXPECT_TRUE(MsgConnReceive(connection, AsBytes(stream.substr(0, cut)), nullptr)) << cut;
        EXPECT_TRUE(MsgConnReceive(connection, AsBytes(stream.substr(cut)), nullptr)) << cut;
        EXPECT_EQ(s_received, first.record + second.record) << cut;
        EXPECT_EQ(s_events.codes, std::vector<uint32_t>{0});
        MsgConnDestroy(connection, false, 0);
    }
}

TEST_F(Opening, FailsWhenTheServerRefusesOrIsNone)
{
    const std::string accepted = KeyPacket({1});
    const struct
    {
        const char* what;
        std::string packet;
        std::vector<uint32_t> codes;
    } cases[] = {
        {"refused", std::string("\2\6\x0B\0\0\0", 6), {11}},
        {"a code that is cut", std::string("\2\5\x0B\0\0", 5), {}},
        {"a client", std::string("\0\3\1", 3), {}},
        {"a packet without a length", std::string("\1\0", 2), {}},
        {"a key that is too short", "\1\x15" + accepted.substr(2, 19), {}},
        {"an unknown packet", "\3\2", {}},
    };
    for (const auto& c : cases)
    {
        s_events = {};
        MsgConn* connection = Connect();
        EXPECT_FALSE(MsgConnReceive(connection, AsBytes(c.packet), nullptr)) << c.what;
        EXPECT_EQ(s_events.codes, c.codes) << c.what;
        MsgConnDestroy(connection, false, 0);
    }

    s_events.accept = false;
    MsgConn* connection = Connect();
    EXPECT_FALSE(MsgConnReceive(connection, AsBytes(accepted), nullptr)) << "not wanted any more";
    MsgConnDestroy(connection, false, 0);

    block.version = 0;
    EXPECT_FALSE(Connect()) << "settings without keys";
}

namespace
{
// A server that seals its lines.
class Sealed : public Opening
{
protected:
    Sealed()
    {
        block = {.version = MSG_SEALED, .sealPublic = {7, 7, 7}};
        for (const std::string& text : {Word(0), first.wire, second.wire})
            records.push_back(Record(server, text));
    }

    static std::string Word(uint32_t value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }

    static std::string Record(MsgSeal& seal, std::string text)
    {
        const MsgSealHead head = seal.Close({reinterpret_cast<uint8_t*>(text.data()), text.size()});
        return std::string(reinterpret_cast<const char*>(&head), sizeof head) + text;
    }

    // Whether the connection lasts; the handlers' records stay.
    bool Hears(const std::string& stream, size_t cut = 0)
    {
        s_received.clear();
        s_events = {};
        MsgConn* connection = Connect();
        const std::string all = "\x01\x22" + AsText(nonce) + stream;
        const bool lasts = MsgConnReceive(connection, AsBytes(all.substr(0, cut)), nullptr) &&
                           MsgConnReceive(connection, AsBytes(all.substr(cut)), nullptr);
        MsgConnDestroy(connection, false, 0);
        return lasts;
    }

    const AnyMessage first{TEXTS, random}, second{GROUP, random};
    const MsgSeal::Nonce nonce{1, 2, 3}, otherNonce{3, 2, 1};
    const CptDigest256 secret = MsgSealAgree({7, 7, 7}, seed).secret;
    MsgSeal server{secret, nonce, PROTOCOL, MsgSpeaker::SERVER}, client{secret, nonce, PROTOCOL, MsgSpeaker::CLIENT},
        neighbour{secret, otherNonce, PROTOCOL, MsgSpeaker::SERVER};
    std::vector<std::string> records;     // the server lets the client in, and says two messages
};
}

TEST_F(Sealed, HearsWhatTheServerSaysHoweverItIsCut)
{
    const std::string stream = records[0] + records[1] + records[2];
    for (size_t cut = 0; cut < stream.size(); ++cut)
    {
        ASSERT_TRUE(Hears(stream, cut)) << cut;
        ASSERT_EQ(s_received, first.record + second.record) << cut;
        ASSERT_EQ(s_events.codes, std::vector<uint32_t>{0});
    }
    MsgSeal refusing(secret, nonce, PROTOCOL, MsgSpeaker::SERVER);
    EXPECT_FALSE(Hears(Record(refusing, Word(11))));
    EXPECT_EQ(s_events.codes, std::vector<uint32_t>{11});
}

TEST_F(Sealed, EndsBeforeItLooksAtWhatTheServerHasNotSaid)
{
    const std::string &welcome = records[0], &one = records[1], &two = records[2];
    for (size_t place = 0; place < one.size(); ++place)
    {
        std::string changed = one;
        changed[place] ^= 1;
        EXPECT_FALSE(Hears(welcome + changed + std::string(300, 'x'))) << place;
        EXPECT_EQ(s_received, "") << place;
    }
    const std::pair<const char*, std::string> cases[] = {
        {"swapped", welcome + two + one},
        {"left out", welcome + two},
        {"repeated", welcome + welcome},
        {"cut", welcome + one.substr(0, one.size() - 1) + two},
        {"the client's own", Record(client, Word(0))},
        {"of another line", Record(neighbour, Word(0))},
        {"no welcome", one},
        {"empty", welcome + std::string(18, '\0')},
        {"too long", welcome + std::string(18, '\x7F')},
    };
    for (const auto& [what, stream] : cases)
    {
        EXPECT_FALSE(Hears(stream)) << what;
        EXPECT_EQ(s_received, "") << what;
    }

    // Nor does it speak as clients with other settings do.
    for (const std::string& packet : {"\1\x16" + std::string(20, 'x'), std::string("\2\6\x0B\0\0\0", 6)})
    {
        s_events = {};
        MsgConn* connection = Connect();
        EXPECT_FALSE(MsgConnReceive(connection, AsBytes(packet), nullptr));
        EXPECT_TRUE(s_events.codes.empty());
        MsgConnDestroy(connection, false, 0);
    }
}

TEST_F(Messages, FlushesAreHeldBackWhenThereAreMany)
{
    TestClock clock(0xFFFFFF00);     // it wraps meanwhile
    MsgConn* connection = MsgConnCreate(nullptr, PROTOCOL, MsgConnState::READY);
    MsgConnList* list = MsgConnListCreate(0);
    MsgConnSetSendList(connection, list);
    MsgConnSetRateLimit(connection, 3000, 12);
    const auto sendAndFlush = [&]
    {
        MsgConnSend(connection, 4, &EMPTY[0]);
        MsgConnListFlush(list);
        return std::isinf(MsgConnListSecondsToFlush(list));     // nothing waits
    };
    for (int i = 0; i < 6; ++i)
        EXPECT_TRUE(sendAndFlush()) << i;
    EXPECT_FALSE(sendAndFlush());
    EXPECT_LE(MsgConnListSecondsToFlush(list), 0);

    // From then on they are spread, so that nothing waits for long.
    constexpr uint32_t STEP = 10, WINDOW = 3000, MOST = 12, LONGEST_WAIT = 450;
    std::vector<uint32_t> flushes(6, 0);
    for (uint32_t now = STEP; now < 4 * WINDOW; now += STEP)
    {
        TimeAdvance(STEP);
        if (!sendAndFlush())
            continue;
        EXPECT_LE(now - flushes.back(), LONGEST_WAIT) << now;
        flushes.push_back(now);
        const uint32_t before = flushes.size() > MOST ? flushes[flushes.size() - 1 - MOST] : now - WINDOW;
        EXPECT_GE(now - before, WINDOW) << now;
    }
    while (sendAndFlush())
        ;
    MsgConnListFlush(list, true);
    EXPECT_TRUE(std::isinf(MsgConnListSecondsToFlush(list))) << "what is sent before the end must go out";

    MsgConnSend(connection, 4, &EMPTY[0]);
    MsgConnDestroy(connection, false, 0);
    MsgConnListFlush(list);     // it left the list
    MsgConnListDestroy(list);
}
