#include "Net/Client/Groups/CharCliMsgHandlers.h"
#include "Net/Client/Groups/CharMsg.h"
#include "Net/Client/Groups/CiMsg.h"
#include "Net/Client/Groups/GdMsg.h"
#include "Net/Client/Groups/ItMsg.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

namespace
{
using Words = std::vector<uint32_t>;

// What the last procedure of a client module was called with.
struct Call
{
    std::string name;
    Words words;
    std::u16string text;
    bool hasText = false;
};
Call s_call;

Words Join(std::initializer_list<std::span<const uint32_t>> parts)
{
    Words words;
    for (const auto& part : parts)
    {
        words.push_back(static_cast<uint32_t>(part.size()));
        words.insert(words.end(), part.begin(), part.end());
    }
    return words;
}

void Note(std::string name, Words words, const char16_t* text = nullptr)
{
    s_call = {std::move(name), std::move(words), text ? text : u"", text != nullptr};
}

class GroupsTest : public testing::Test
{
protected:
    GroupsTest() : m_channel(MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN)) { s_call = {}; }
    ~GroupsTest() override
    {
        CharCliGetMsgHandlers() = {};
        GdCliGetMsgHandlers() = {};
        MsgChannelRelease(m_channel);
    }

    template <uint32_t ID>
    void Receive(const GameIn<ID>& message)
    {
        EXPECT_TRUE(m_channel->Incoming(ID)->handler(&message.messageId, nullptr));
    }

    MsgChannel* m_channel;
};
}

TEST_F(GroupsTest, HaveEveryMessageOfTheirRanges)
{
    const std::set<uint32_t> notIn = {79, 85, 127, 142, 331, 340, 368, 479},
                             notOut = {14, 17, 21, 26, 29, 49, 121, 146};
    const struct
    {
        uint32_t first, last;
    } in[] = {{0, 9}, {16, 30}, {49, 262}, {264, 484}}, out[] = {{0, 7}, {13, 102}, {104, 154}, {156, 195}};

    std::vector<uint32_t> record(MSG_MAX_RECORD / 4);
    for (const auto& range : in)
        for (uint32_t id = range.first; id <= range.last; ++id)
        {
            const MsgEntry* entry = m_channel->Incoming(id);
            ASSERT_EQ(entry == nullptr, notIn.contains(id)) << "id " << id;
            record[0] = id;
            EXPECT_TRUE(!entry || entry->handler(record.data(), nullptr)) << "id " << id << " breaks the connection";
        }
    for (const auto& range : out)
        for (uint32_t id = range.first; id <= range.last; ++id)
            EXPECT_EQ(m_channel->Outgoing(id) == nullptr, notOut.contains(id)) << "id " << id;
}

// Where the character client gets something else than the fields as they came.
TEST_F(GroupsTest, PrepareWhatTheCharacterClientTakes)
{
    CharCliMsgHandlers& client = CharCliGetMsgHandlers();

    client.attribSetAll = [](uint32_t agent, auto ids, auto ranks, auto effective) {
        Note("attributes", Join({{&agent, 1}, ids, ranks, effective}));
    };
    Receive<59>({.agent = 9, .attributes = {7, {1, 2, 3, 4, 5, 6, 7}}});
    EXPECT_EQ(s_call.words, (Words{1, 9, 2, 1, 2, 2, 3, 4, 2, 5, 6}));

    client.compassDrawing = [](uint32_t, uint32_t, std::span<const GameCell> points)
    {
        Note("drawing", {static_cast<uint32_t>(points.size()), static_cast<uint32_t>(points[0].x),
                         static_cast<uint32_t>(points[0].y)});
    };
    Receive<146>({.points = {1, {0xFFFF0001}}});
    EXPECT_EQ(s_call.words, (Words{1, 1, static_cast<uint32_t>(-1)}));

    client.vendorItemsAdd = [](bool second, auto items) { Note("items", {second, items[0]}); };
    Receive<225>({.list = 2, .items = {1, {5}}});
    EXPECT_EQ(s_call.words, (Words{1, 5}));
    Receive<225>({.list = 3, .items = {1, {5}}});
    EXPECT_EQ(s_call.words, (Words{0, 5}));

    client.playerJoined = [](uint32_t player, uint32_t agent, const CharDefinition& words, const char16_t* name) {
        Note("joined", Join({{&player, 1}, {&agent, 1}, words}), name);
    };
    Receive<89>({.player = 1, .agent = 2, .appearance = 0x00700001, .byte = 4, .flags = 5, .name = u"Mira"});
    EXPECT_EQ(s_call.words, (Words{1, 1, 1, 2, 8, 0, 0, 0, 0x00700001, 5, 7, 4, 0}));
    EXPECT_EQ(s_call.text, u"Mira");

    // The short and the long form of a hero reach one procedure.
    client.heroDataAdd = [](uint32_t hero, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t,
                            uint32_t model, auto components, auto colors, const char16_t* name) {
        Note("hero", Join({{&hero, 1}, {&model, 1}, components, colors}), name);
    };
    Receive<115>({.hero = 3});
    EXPECT_EQ(s_call.words, (Words{1, 3, 1, 0, 5, 0, 0, 0, 0, 0, 5, 0, 0, 0, 0, 0}));
    EXPECT_FALSE(s_call.hasText);
    Receive<116>({.hero = 3, .model = 8, .components = {1, 2, 3, 4, 5}, .colors = {6, 7, 8, 9, 10}, .name = u"Ana"});
    EXPECT_EQ(s_call.words, (Words{1, 3, 1, 8, 5, 1, 2, 3, 4, 5, 5, 6, 7, 8, 9, 10}));
    EXPECT_EQ(s_call.text, u"Ana");

    client.heroList = [](uint32_t a, std::span<const CharRecord> heroes)
    {
        Note("heroes", {a, static_cast<uint32_t>(heroes.size())});
        for (const CharRecord& hero : heroes)
            s_call.words.insert(s_call.words.end(), hero.words.begin(), hero.words.begin() + 10);
    };
    Receive<120>({.a = 1});
    EXPECT_EQ(s_call.words, (Words{1, 0}));
    Receive<120>({.a = 1, .heroes = {2, {{11, 12, 13, 14, 15}, {21, 22, 23, 24, 0}}}});
    EXPECT_EQ(s_call.words, (Words{1, 2, 11, 0, 20, 12, 0, 13, 14, 0, 2, 0, 21, 0, 20, 22, 0, 23, 24, 0, 0, 0}));

    // A message without a target says 0.
    client.agentEvent = [](uint32_t kind, uint32_t agent, uint32_t target, uint32_t value) {
        Note("event", {kind, agent, target, value});
    };
    Receive<160>({.kind = 1, .agent = 2, .value = 3});
    EXPECT_EQ(s_call.words, (Words{1, 2, 0, 3}));
    Receive<161>({.kind = 1, .agent = 2, .target = 4, .value = 3});
    EXPECT_EQ(s_call.words, (Words{1, 2, 4, 3}));

    client.skillBarLoad = [](uint32_t, auto skills, auto copies, uint32_t) { Note("skills", Join({skills, copies})); };
    Receive<219>({.skills = {3, {1, 2, 3}}, .copies = {5, {4, 5, 6, 7, 8}}});
    EXPECT_EQ(s_call.words, (Words{3, 1, 2, 3, 3, 4, 5, 6}));

    client.scoreTitlesShow = [](uint32_t a, const char16_t* first, uint32_t b, const char16_t* second, uint32_t c) {
        Note("titles", {a, b, c}, (std::u16string(first) + second).c_str());
    };
    Receive<193>({.a = 1, .b = 2, .c = 3, .first = u"x", .second = u"y"});
    EXPECT_EQ(s_call.words, (Words{1, 2, 3}));
    EXPECT_EQ(s_call.text, u"xy");
}

TEST_F(GroupsTest, GadgetTextsComeInPieces)
{
    GdCliGetMsgHandlers().textDone = [](uint32_t value, const char16_t* text) { Note("text", {value}, text); };
    Receive<268>({.text = u"AB"});
    Receive<268>({.text = u"CD"});
    Receive<269>({.value = 7});
    EXPECT_EQ(s_call.words, Words{7});
    EXPECT_EQ(s_call.text, u"ABCD");

    Receive<269>({.value = 8});
    EXPECT_FALSE(s_call.hasText);

    Receive<268>({.text = u""});
    Receive<269>({.value = 9});
    EXPECT_TRUE(s_call.hasText) << "an empty text is one";

    // What a lost connection left behind is no part of the next text.
    Receive<268>({.text = u"old"});
    GdCliMsgForgetText();
    Receive<268>({.text = u"new"});
    Receive<269>({.value = 10});
    EXPECT_EQ(s_call.text, u"new");

    // A server can't fill the memory with one.
    GameIn<268> piece{};
    std::fill_n(piece.text, 121, u'x');
    for (int i = 0; i < 1000; ++i)
        Receive<268>(piece);
    Receive<269>({.value = 11});
    EXPECT_GT(s_call.text.size(), 60000u);
    EXPECT_LE(s_call.text.size(), 65536u);
}

namespace
{
void OnQuantity(const GameIn<314>& in)
{
    Note("quantity", {in.item, in.quantity});
}
}

TEST_F(GroupsTest, ModulesHandleTheirOwnMessages)
{
    const GameHandler<314, OnQuantity> handler;
    Receive<314>({.item = 5, .quantity = 6});
    EXPECT_EQ(s_call.words, (Words{5, 6}));
    GameSetHandler(314, nullptr);
}
