#include "Net/Client/GcApi.h"

#include "Net/Client/NetRun.h"
#include "Text/Rules/GmDigest.h"

namespace
{
constexpr uint32_t SERVER_VALUE = 77;
constexpr GcBlock BLOCK = {1, 2, 3};

class Api : public NetRun
{
protected:
    Api() { server.UseForClient(); }

    void Open() { server.Greet({.serverValue = SERVER_VALUE, .region = 4}); }
    bool Next(AuthOut message) { return server.Next(message); }

    // The payload of the next event of this kind. They are forgotten with it.
    template <typename Reply>
    Reply Ended(GcEvent code)
    {
        Reply reply{};
        const bool ended = Wait(
            [&]
            {
                const auto event = std::ranges::find(m_events, code, &Event::code);
                if (event == m_events.end())
                    return false;
                EXPECT_EQ(event->data.size(), sizeof(reply));
                std::memcpy(&reply, event->data.data(), std::min(event->data.size(), sizeof(reply)));
                m_events.clear();
                return true;
            });
        EXPECT_TRUE(ended) << "event " << static_cast<uint32_t>(code);
        return reply;
    }

    // Answers the request that was just received.
    void Done(uint32_t result = GC_SUCCESS) { server.Send(AuthDone{.request = server.Word(1), .result = result}); }

    void Login()
    {
        Do([] { GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", nullptr, false); });
        Open();
        EXPECT_TRUE(Next(AuthOut::LOGIN));
        server.Send(AuthSettings{.request = server.Word(1)});
        server.Send(AuthLogin{.request = server.Word(1), .region = 4});
        Done();
        EXPECT_TRUE(Next(AuthOut::SYSTEM_INFO) && Next(AuthOut::SYSTEM_VERSION));
        EXPECT_EQ(Ended<GcLoginReply>(GcEvent::LOGIN).result, GC_SUCCESS);
    }

    Server server{m_keys, MSG_PROTOCOL_AUTH};
};

template <size_t SIZE>
void Copy(char16_t (&text)[SIZE], const char16_t* source)
{
    StrCopyW(text, source, SIZE);
}
}

TEST_F(Api, LoggingInTellsTheAccount)
{
    EXPECT_EQ(GcGetAccountRegion(), ~0u);
    Do([] { GcRequestLogin(u"Tester@example.test", u"throw-away", nullptr, u"second", false); });
    Open();
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    const CptDigest proof =
        GmChallengeDigest(server.Word(2), SERVER_VALUE, GmCredentialDigest(u"tester@example.test", u"throw-away"));
    EXPECT_TRUE(std::equal(proof.begin(), proof.end(), server.Field<uint8_t>(3)));
    EXPECT_EQ(server.Text(4), u"Tester@example.test");
    EXPECT_EQ(server.Text(5), u"");
    EXPECT_EQ(server.Text(6), u"second");

    const uint32_t request = server.Word(1);
    for (const char16_t* name : {u"Ana", u"Mira"})
    {
        AuthCharacter character = {.request = request, .block = BLOCK, .value = 107, .size = 2, .data = {5, 6}};
        Copy(character.name, name);
        server.Send(character);
    }
    AuthLogin login = {.request = request,
                       .region = 4,
                       .contentMask = {1, 2},
                       .accessMask = {3, 4},
                       .accountBlock = BLOCK,
                       .accountKind = 9,
                       .counter = 6};
    const GcFeature features[] = {{70, 7}, {4, 1}, {68, 5}};
    login.featureBytes = sizeof(features);
    std::memcpy(login.features, features, sizeof(features));
    server.Send(login);
    server.Send(AuthAddress{.request = request, .value = 2});
    ASSERT_TRUE(Next(AuthOut::SYSTEM_INFO) && Next(AuthOut::SYSTEM_VERSION));
    EXPECT_TRUE(Next(AuthOut::PLAYER_STATUS)) << "who names no character is shown as present";

    EXPECT_TRUE(HasEvent(GcEvent::LOGGED_IN, Word(1)));
    const auto reply = Ended<GcLoginReply>(GcEvent::LOGIN);
    EXPECT_EQ(reply.result, GC_SUCCESS);
    EXPECT_EQ(reply.region, 2u);
    EXPECT_EQ(std::u16string(reply.account), u"Tester@example.test");

    Do(
        []
        {
            EXPECT_EQ(GcGetAccountRegion(), 2u);
            EXPECT_EQ(GcGetDistrictRegion(), 2u);
            EXPECT_EQ(GcGetAccountKind(), 9u);
            EXPECT_EQ(GcGetAccountContentFlags(false), 0x200000001u);
            EXPECT_EQ(GcGetAccountAccessFlags(true), 0x400000003u);
            EXPECT_EQ(GcGetAccountCounter(), 6u);
            EXPECT_EQ(GcGetAccountFeatureCount(68), 5u);
            EXPECT_EQ(GcGetAccountFeatureCount(70), 7u);
            EXPECT_EQ(GcGetAccountFeatureCount(69), 0u);
            GcCharacterSummary character;
            EXPECT_TRUE(GcGetCharacter(1, &character));
            EXPECT_EQ(character.status, 107u);
            EXPECT_EQ(character.data[1], 6);
            EXPECT_FALSE(GcGetCharacter(2, &character));
            EXPECT_EQ(std::u16string(GcGetCharacterByName(nullptr).name), u"Ana") << "the first is the current one";

            GcClearAccount();
            EXPECT_FALSE(GcIsLoggedIn());
            EXPECT_FALSE(GcGetCharacter(0, &character));
            EXPECT_EQ(GcGetAccountContentFlags(false), 0u);
        });
    EXPECT_TRUE(Next(AuthOut::LOGOUT));

    // The last log-in's data are good for another one.
    Do([] { GcRequestLogin(nullptr, nullptr, nullptr, nullptr, false); });
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    const CptDigest again =
        GmChallengeDigest(server.Word(2), SERVER_VALUE, GmCredentialDigest(u"tester@example.test", u"throw-away"));
    EXPECT_TRUE(std::equal(again.begin(), again.end(), server.Field<uint8_t>(3)));
    EXPECT_EQ(server.Text(4), u"Tester@example.test");
}

TEST_F(Api, LoggingInWorksAfterEachFailure)
{
    const auto request = [] { GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", nullptr, false); };
    Do(request);
    Open();
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    Done(11);
    EXPECT_EQ(Ended<GcLoginReply>(GcEvent::LOGIN).result, 11u);

    // An account that is shut out for an hour.
    Do(request);
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    server.Send(AuthLoginAddress{.request = server.Word(1), .value1 = 60, .value2 = 4, .result = 45});
    const auto banned = Ended<GcLoginReply>(GcEvent::LOGIN);
    EXPECT_EQ(banned.result, 45u);
    EXPECT_EQ(banned.banMinutes, 60u);
    EXPECT_EQ(banned.banReason, 4u);

    // The player gives up: the server must not let him in later.
    Do(request);
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    Do([] { GcCancelRequests(GcKind::LOGIN); });
    EXPECT_EQ(Ended<GcLoginReply>(GcEvent::LOGIN).result, GC_CANCELLED);
    EXPECT_FALSE(server.Next()) << "closed";

    Do(request);
    Open();
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    server.Close();
    EXPECT_NE(Ended<GcLoginReply>(GcEvent::LOGIN).result, GC_SUCCESS);
    Do([] { EXPECT_FALSE(GcIsLoggedIn()); });

    Login();
    Do([] { EXPECT_TRUE(GcIsLoggedIn()); });
}

// The player cancels and begins again at once, while the server's hello is on its way.
TEST_F(Api, LoggingInAgainNeedsNoPause)
{
    const auto request = [] { GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", nullptr, false); };
    Do(request);
    server.Accept();
    server.SendKey();
    ASSERT_TRUE(Next(AuthOut::NAMES) && Next(AuthOut::BUILD));
    Do(
        [&]
        {
            server.Send(AuthHello{.region = 4});
            ExeSleep(100);     // for the hello to arrive; the test holds without it
            GcCancelRequests(GcKind::LOGIN);
            request();
        });
    Open();
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    Done(11);
    EXPECT_EQ(Ended<GcLoginReply>(GcEvent::LOGIN).result, GC_CANCELLED);
}

TEST_F(Api, SettingsAreStoredOnce)
{
    Array<uint8_t> settings;
    settings.Resize(600, 7);
    Do([&] { EXPECT_FALSE(GcStoreAccountSettings(600, settings.Data())) << "what the server has is not known"; });
    Login();
    Do(
        [&]
        {
            EXPECT_TRUE(GcStoreAccountSettings(600, settings.Data()));
            EXPECT_TRUE(GcStoreAccountSettings(600, settings.Data()));
        });
    ASSERT_TRUE(Next(AuthOut::SETTINGS));
    EXPECT_EQ(server.Word(2), 600u);
    for (const uint32_t size : {512u, 88u})
    {
        ASSERT_TRUE(Next(AuthOut::SETTINGS_PART));
        EXPECT_EQ(server.Word(2), size);
        EXPECT_EQ(*server.Field<uint8_t>(2), size & 0xFF);
    }
    Done(5);
    EXPECT_EQ(Ended<GcPlainReply>(GcEvent::SETTINGS_STORED).result, 5u);

    // What the server refused is sent again.
    Do([&] { EXPECT_TRUE(GcStoreAccountSettings(600, settings.Data())); });
    EXPECT_TRUE(Next(AuthOut::SETTINGS));
}

TEST_F(Api, TransfersLeadToTheGame)
{
    Login();
    Do(
        []
        {
            GcRequestDistrictCounts(1, 2, 3);
            GcRequestTransferTo({.kind = 5, .map = 148, .value = 6, .targetValue = 8}, u"Mira", BLOCK);
        });
    ASSERT_TRUE(Next(AuthOut::DISTRICT_COUNTS));
    EXPECT_EQ(Ended<GcDistrictCountsReply>(GcEvent::DISTRICT_COUNTS).result, GC_CANCELLED) << "one way at a time";
    ASSERT_TRUE(Next(AuthOut::TRANSFER));
    for (const auto& [field, value] : {std::pair(2, 5u), {3, 148u}, {4, 6u}, {5, 4u}, {6, 8u}})
        EXPECT_EQ(server.Word(static_cast<uint32_t>(field)), value) << "field " << field;

    AuthTransfer transfer = {.request = server.Word(1), .token = 11, .map = 12, .address = {}, .connectValue = 13};
    ExeAddrParse(&transfer.address, u"127.0.0.1", 1);
    server.Send(transfer);
    Done();
    const auto reply = Ended<GcTransferReply>(GcEvent::TRANSFER);
    EXPECT_EQ(reply.token, 11u);
    EXPECT_EQ(reply.map, 12u);
    EXPECT_EQ(reply.value, 6u);
    EXPECT_EQ(reply.connectValue, 13u);

    Server game{m_keys, MSG_PROTOCOL_GAME};
    Do(
        [&]
        {
            GcConnInit(game.Port());
            GcRequestGameConnect(reply.token, reply.map, reply.address, reply.connectValue, 14, 15);
        });
    const std::string preamble = game.Accept();
    GcGamePreamble head;
    ASSERT_EQ(preamble.size(), sizeof(head));
    std::memcpy(&head, preamble.data(), sizeof(head));
    EXPECT_EQ(std::to_array(head.values), (std::array{11u, 12u, 13u}));
    EXPECT_EQ(head.characterBlock, BLOCK);
    EXPECT_EQ(std::to_array(head.lastValues), (std::array{14u, 15u}));
    game.SendKey();
    EXPECT_EQ(Ended<GcGameConnectReply>(GcEvent::GAME_CONNECT).result, GC_SUCCESS);

    // A place of one's own is named by its block.
    Do([] { GcRequestTransferTo({.kind = 5, .map = 148, .region = 1, .target = BLOCK}, u"Mira", BLOCK); });
    ASSERT_TRUE(Next(AuthOut::TRANSFER_BLOCK));
    EXPECT_TRUE(std::equal(BLOCK.begin(), BLOCK.end(), server.Field<uint8_t>(6)));
    Done();
    Ended<GcTransferReply>(GcEvent::TRANSFER);
    Do([] { EXPECT_EQ(GcGetDistrictRegion(), 1u); });
}

TEST_F(Api, RequestsChangeTheCharacters)
{
    Login();
    const uint8_t data[] = {9, 8};
    Do([&] { GcRequestStoreCharacterData(u"Mira", BLOCK, data); });
    ASSERT_TRUE(Next(AuthOut::CHARACTER_DATA));
    Done();
    Ended<GcCharacterDataReply>(GcEvent::STORE_CHARACTER_DATA);

    Do([] { GcRequestRenameCharacter(u"Mira", u"Lena"); });
    ASSERT_TRUE(Next(AuthOut::RENAME_CHARACTER));
    EXPECT_EQ(server.Text(2), u"Mira");
    EXPECT_EQ(server.Text(3), u"Lena");
    Done();
    EXPECT_EQ(std::u16string(Ended<GcRenameReply>(GcEvent::RENAME_CHARACTER).newName), u"Lena");
    Do(
        []
        {
            EXPECT_EQ(GcGetCharacterByName(u"Lena").data[0], 9);
            GcRequestSelectCharacter(u"Lena");
        });

    ASSERT_TRUE(Next(AuthOut::SELECT_CHARACTER));
    server.Send(AuthLogin{.request = server.Word(1), .characterBlock = BLOCK});
    Done();
    EXPECT_EQ(Ended<GcSelectCharacterReply>(GcEvent::SELECT_CHARACTER).block, BLOCK);
    Do(
        []
        {
            EXPECT_EQ(GcGetAccount().characterBlock, BLOCK);
            GcRequestCharacterFlag(u"Lena");
        });

    ASSERT_TRUE(Next(AuthOut::CHARACTER_FLAG));
    Done();
    Ended<GcCharacterReply>(GcEvent::CHARACTER_FLAG);
    Do([] { EXPECT_EQ(GcGetCharacterByName(u"Lena").flag, 3600u) << "no longer listed"; });
}

TEST_F(Api, ChangedCredentialsAreGoodForTheNextLogin)
{
    Login();
    Do([] { GcRequestChangePassword(u"throw-away", u"better"); });
    ASSERT_TRUE(Next(AuthOut::CHANGE_PASSWORD));
    Done();
    Ended<GcTextReply>(GcEvent::CHANGE_PASSWORD);

    server.Send(AuthNameKind{.request = 0, .nameKind = 3});     // nobody waits for it
    Do([] { GcGetAccount().nameKind = 2; });
    Do([] { GcRequestChangeAccountName(u"new@example.test", u"better"); });
    ASSERT_TRUE(Next(AuthOut::CHANGE_ACCOUNT));
    EXPECT_EQ(server.Text(5), u"new@example.test");
    Done();
    Ended<GcChangeAccountReply>(GcEvent::CHANGE_ACCOUNT_NAME);

    Do([] { GcRequestLogin(nullptr, nullptr, nullptr, nullptr, false); });
    ASSERT_TRUE(Next(AuthOut::LOGIN));
    const CptDigest proof =
        GmChallengeDigest(server.Word(2), SERVER_VALUE, GmCredentialDigest(u"new@example.test", u"better"));
    EXPECT_TRUE(std::equal(proof.begin(), proof.end(), server.Field<uint8_t>(3)));
}

// Each call sends its message and ends with its event.
TEST_F(Api, EveryRequestHasItsMessageAndItsEvent)
{
    Login();
    const GcPersonalData person = {.city = u"Aachen"};
    const struct
    {
        std::function<void()> call;
        AuthOut message;
        GcEvent event;
        size_t size;
    } cases[] = {
        {[] { GcRequestSecondaryAuth(); }, AuthOut::SECONDARY_AUTH, GcEvent::SECONDARY_AUTH, 4},
        {[] { GcRequestEditText(u"x"); }, AuthOut::EDIT_TEXT, GcEvent::EDIT_TEXT, 132},
        {[] { GcRequestPersonalData(); }, AuthOut::PERSONAL_DATA, GcEvent::PERSONAL_DATA, 380},
        {[&] { GcRequestSetPersonalData(person); }, AuthOut::SET_PERSONAL_DATA, GcEvent::SET_PERSONAL_DATA, 4},
        {[] { GcRequestLoginText(u"A1"); }, AuthOut::LOGIN_TEXT, GcEvent::LOGIN_TEXT, 4},
        {[] { GcRequestTransfer(); }, AuthOut::TRANSFER, GcEvent::TRANSFER, 84},
        {[] { GcRequestCharacterSelectQuery(); }, AuthOut::CHARACTER_SELECT, GcEvent::CHARACTER_SELECT_QUERY, 8},
        {[] { GcRequestRenameCharacterAlt(u"a", u"b"); }, AuthOut::RENAME_CHARACTER_2, GcEvent::RENAME_CHARACTER_2, 84},
        {[] { GcRequestFriendByName(u"a", 1); }, AuthOut::FRIEND, GcEvent::FRIEND, 88},
        {[] { GcRequestFriendByNames(u"a", u"b", 1); }, AuthOut::FRIEND_NAMES, GcEvent::FRIEND, 88},
        {[] { GcStoreRequestValue(1); }, AuthOut::STORE_VALUE, GcEvent::STORE_VALUE, 4},
        {[] { GcStoreRequestList(); }, AuthOut::STORE_LIST, GcEvent::STORE_LIST, 10768},
        {[] { GcStoreRequestList2(); }, AuthOut::STORE_LIST_2, GcEvent::STORE_LIST, 10768},
        {[] { GcStoreRequestTexts(u"a", u"b"); }, AuthOut::STORE_TEXTS, GcEvent::STORE_VALUE, 8},
        {[] { GcStoreSetPaymentAccount({}); }, AuthOut::STORE_PAYMENT, GcEvent::STORE_VALUE, 8},
        {[] { GcStoreRequestCode(1, 2, 3, u"x"); }, AuthOut::STORE_CODE, GcEvent::STORE_CODE, 36},
        {[] { GcStoreRequestItems({}, {}); }, AuthOut::STORE_ITEMS, GcEvent::STORE_ITEMS, 168},
        {[] { GcStoreRequestPair(1, 2); }, AuthOut::STORE_PAIR, GcEvent::STORE_PAIR, 92},
        {[] { GcStoreRequestPlain(); }, AuthOut::STORE_PLAIN, GcEvent::STORE_PLAIN, 4},
    };
    for (const auto& c : cases)
    {
        Do(c.call);
        ASSERT_TRUE(Next(c.message)) << static_cast<uint32_t>(c.message);
        Done(9);
        EXPECT_TRUE(Wait([&] { return std::ranges::count(m_events, c.event, &Event::code) == 1; }));
        Do(
            [&]
            {
                const auto event = std::ranges::find(m_events, c.event, &Event::code);
                EXPECT_EQ(event->data.size(), c.size) << static_cast<uint32_t>(c.event);
                EXPECT_EQ(event->data.substr(0, 4), Word(9));
                m_events.clear();
            });
    }
}

TEST_F(Api, TheStoreEndsWhatItCantTake)
{
    Login();
    Do([] { GcStoreRequestList(); });
    ASSERT_TRUE(Next(AuthOut::STORE_LIST));
    for (uint32_t i = 0; i < 129; ++i)
        server.Send(AuthStoreEntry{.request = server.Word(1), .value = i});
    const auto list = Ended<GcStoreListReply>(GcEvent::STORE_LIST);
    EXPECT_EQ(list.result, GC_STORE_FAILED);
    EXPECT_EQ(list.entries[127].value, 127u);

    // Secrets that can't be encrypted, here for want of a key, are not sent.
    Do([] { GcStorePurchase({}, u"x", u"y", {}, {}); });
    EXPECT_EQ(Ended<GcStoreValuesReply>(GcEvent::STORE_PURCHASE).result, GC_STORE_FAILED);
    Do([] { GcStoreRequestPlain(); });
    EXPECT_TRUE(Next(AuthOut::STORE_PLAIN));
}
