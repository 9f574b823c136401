#include "Net/Client/GcApi.h"

#include "Messages/ConnectionMsg.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcCall.h"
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
    template <typename Message>
    const Message* Next()
    {
        return server.Next<Message>();
    }

    // The payload of the next event of this kind. They are forgotten with it.
    template <typename Reply>
    Reply Ended()
    {
        Reply reply{};
        const bool ended = Wait(
            [&]
            {
                const auto event = std::ranges::find(m_events, Reply::EVENT, &Event::code);
                if (event == m_events.end())
                    return false;
                EXPECT_EQ(event->data.size(), sizeof(reply));
                std::memcpy(&reply, event->data.data(), std::min(event->data.size(), sizeof(reply)));
                m_events.clear();
                return true;
            });
        EXPECT_TRUE(ended) << "event " << static_cast<uint32_t>(Reply::EVENT);
        return reply;
    }

    // Answers the request that was just received.
    void Done(uint32_t result = GC_SUCCESS)
    {
        server.Send(In::AuthDone{.request = server.Request(), .result = result});
    }

    void Login(const char16_t* listed = nullptr)
    {
        Do([] { GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", nullptr, false); });
        Open();
        EXPECT_TRUE(Next<Out::AuthLogin>());
        if (listed)
            server.Send(In::AuthCharacter{.request = server.Request(), .name = listed});
        server.Send(In::AuthSettings{.request = server.Request()});
        server.Send(In::AuthLogin{.request = server.Request(), .region = 4});
        Done();
        EXPECT_TRUE(Next<Out::AuthSystemInfo>() && Next<Out::AuthSystemVersion>());
        EXPECT_EQ(Ended<GcLoginReply>().result, GC_SUCCESS);
    }

    Server server{m_keys, MSG_PROTOCOL_AUTH};
};

void ExpectProof(const Out::AuthLogin& login, const char16_t* account, const char16_t* password)
{
    EXPECT_EQ(login.challenge,
              GmChallengeDigest(login.clientValue, SERVER_VALUE, GmCredentialDigest(account, password)));
}
}

TEST_F(Api, LoggingInTellsTheAccount)
{
    EXPECT_EQ(GcGetAccountRegion(), ~0u);
    Do([] { GcRequestLogin(u"Tester@example.test", u"throw-away", nullptr, u"second", false); });
    Open();
    const auto* asked = Next<Out::AuthLogin>();
    ASSERT_TRUE(asked);
    ExpectProof(*asked, u"tester@example.test", u"throw-away");
    EXPECT_EQ(std::u16string(asked->account), u"Tester@example.test");
    EXPECT_EQ(std::u16string(asked->character), u"");
    EXPECT_EQ(std::u16string(asked->secondName), u"second");

    const uint32_t request = server.Request();
    for (const char16_t* name : {u"Ana", u"Mira"})
        server.Send(
            In::AuthCharacter{.request = request, .block = BLOCK, .status = 107, .name = name, .data = {2, {5, 6}}});
    In::AuthLogin login = {.request = request,
                           .region = 4,
                           .contentMask = {1, 0, 0, 0, 2},
                           .accessMask = {3, 0, 0, 0, 4},
                           .accountBlock = BLOCK,
                           .accountKind = 9,
                           .counter = 6};
    const GcFeature features[] = {{70, 7}, {4, 1}, {68, 5}};
    login.features.Assign({reinterpret_cast<const uint8_t*>(features), sizeof(features)});
    server.Send(login);
    server.Send(In::AuthAddress{.request = request, .value = 2});
    ASSERT_TRUE(Next<Out::AuthSystemInfo>() && Next<Out::AuthSystemVersion>());
    EXPECT_TRUE(Next<Out::AuthPlayerStatus>()) << "who names no character is shown as present";

    EXPECT_TRUE(HasEvent(GcEvent::LOGGED_IN, Word(1)));
    const auto reply = Ended<GcLoginReply>();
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
    EXPECT_TRUE(Next<Out::AuthLogout>());

    // The last log-in's data are good for another one.
    Do([] { GcRequestLogin(nullptr, nullptr, nullptr, nullptr, false); });
    const auto* again = Next<Out::AuthLogin>();
    ASSERT_TRUE(again);
    ExpectProof(*again, u"tester@example.test", u"throw-away");
    EXPECT_EQ(std::u16string(again->account), u"Tester@example.test");
}

TEST_F(Api, WhoeverAskedForADeletedCharacterHasAnotherOne)
{
    Login(u"Ana");
    Do([] { EXPECT_EQ(std::u16string(GcGetCharacterByName(nullptr).name), u"Ana"); });
}

// The other one plays the same account.
TEST_F(Api, WhomAnotherClientHasDeletedIsGoneAfterTheNextLogIn)
{
    Login(u"Ana");
    Do([] { GcRequestLogin(nullptr, nullptr, nullptr, nullptr, false); });
    ASSERT_TRUE(Next<Out::AuthLogin>());
    server.Send(In::AuthCharacter{.request = server.Request(), .name = u"Bo"});
    server.Send(In::AuthLogin{.request = server.Request()});
    Done();
    EXPECT_EQ(Ended<GcLoginReply>().result, GC_SUCCESS);
    Do(
        []
        {
            GcCharacterSummary character;
            EXPECT_TRUE(GcGetCharacter(0, &character));
            EXPECT_EQ(std::u16string(character.name), u"Bo");
            EXPECT_FALSE(GcGetCharacter(1, &character));
        });
}

// The game server knows him by that character, and the line may be lost before the log-in server has answered.
TEST_F(Api, WhoeverLogsInAnewStaysTheSameCharacter)
{
    constexpr uint32_t SLOTS = 4;
    Login();
    const GcFeature features[] = {{SLOTS, 7}};
    Do([&] { GcAccountSetFeatures({reinterpret_cast<const uint8_t*>(features), sizeof(features)}); });
    for (const char16_t* name : {u"Mira", u""})     // which the game forgets with its connection
    {
        Do([&] { GcRequestTransferTo({.kind = 5}, name, BLOCK); });
        ASSERT_TRUE(Next<Out::AuthTransfer>());
    }
    for (int time = 0; time < 2; ++time)
    {
        Do([] { GcRequestLogin(nullptr, nullptr, nullptr, nullptr, false); });
        const auto* asked = Next<Out::AuthLogin>();
        ASSERT_TRUE(asked);
        EXPECT_EQ(std::u16string(asked->character), u"Mira");
        Done(11);
        EXPECT_EQ(Ended<GcLoginReply>().result, 11u);
        Do(
            []
            {
                EXPECT_EQ(GcGetAccount().characterBlock, BLOCK);
                EXPECT_EQ(GcGetAccountFeatureCount(SLOTS), 7u) << "the screen behind still shows them";
            });
    }
}

// Another client may have renamed or deleted the one who was cut off, and is on the way back into the game.
TEST_F(Api, WhoeverComesBackIsTheSameCharacterOrNobody)
{
    constexpr GcBlock OTHER = {4};
    Login();
    Do([] { GcRequestTransferTo({.kind = 5}, u"Mira", BLOCK); });
    ASSERT_TRUE(Next<Out::AuthTransfer>());
    for (const bool isRenamed : {true, false})
    {
        Do(
            []
            {
                ExeAddress nobody;
                ExeAddrParse(&nobody, u"127.0.0.9", 1);
                GcRequestLogin(nullptr, nullptr, nullptr, nullptr, false);
                GcRequestGameConnect(11, MapId(12), nobody, 13, 14, 15);
            });
        ASSERT_TRUE(Next<Out::AuthLogin>());
        server.Send(In::AuthCharacter{.request = server.Request(), .block = OTHER, .name = u"Ana"});
        if (isRenamed)
            server.Send(In::AuthCharacter{.request = server.Request(), .block = BLOCK, .name = u"Vera"});
        server.Send(In::AuthLogin{.request = server.Request(), .characterBlock = OTHER});
        Done();
        EXPECT_EQ(Ended<GcGameConnectReply>().result, isRenamed ? uint32_t{GC_GAME_CONNECT_FAILED} : GC_CANCELLED);
        if (!isRenamed)
            break;
        EXPECT_TRUE(Next<Out::AuthPlayerStatus>());
        const auto* chosen = Next<Out::AuthSelectCharacter>();
        ASSERT_TRUE(chosen);
        EXPECT_EQ(std::u16string(chosen->character), u"Vera");
        server.Send(In::AuthLogin{.request = server.Request(), .characterBlock = BLOCK});
        Done();
        EXPECT_EQ(Ended<GcSelectCharacterReply>().result, GC_SUCCESS);
    }
}

TEST_F(Api, ALogInThatEndsBeforeTheServerHasToldTheAccountFails)
{
    Do([] { GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", nullptr, false); });
    Open();
    ASSERT_TRUE(Next<Out::AuthLogin>());
    Done();
    EXPECT_NE(Ended<GcLoginReply>().result, GC_SUCCESS);
    Do([] { EXPECT_FALSE(GcIsLoggedIn()); });
}

TEST_F(Api, LoggingInWorksAfterEachFailure)
{
    const auto request = [] { GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", nullptr, false); };
    Do(request);
    Open();
    ASSERT_TRUE(Next<Out::AuthLogin>());
    Done(11);
    EXPECT_EQ(Ended<GcLoginReply>().result, 11u);

    // An account that is shut out for an hour.
    Do(request);
    ASSERT_TRUE(Next<Out::AuthLogin>());
    server.Send(In::AuthBan{.request = server.Request(), .minutes = 60, .reason = 4, .result = 45});
    const auto banned = Ended<GcLoginReply>();
    EXPECT_EQ(banned.result, 45u);
    EXPECT_EQ(banned.banMinutes, 60u);
    EXPECT_EQ(banned.banReason, 4u);

    // The player gives up: the server must not let him in later.
    Do(request);
    ASSERT_TRUE(Next<Out::AuthLogin>());
    Do([] { GcCancelRequests(GcKind::LOGIN); });
    EXPECT_EQ(Ended<GcLoginReply>().result, GC_CANCELLED);
    EXPECT_FALSE(server.Next()) << "closed";

    Do(request);
    Open();
    ASSERT_TRUE(Next<Out::AuthLogin>());
    server.Close();
    EXPECT_NE(Ended<GcLoginReply>().result, GC_SUCCESS);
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
    ASSERT_TRUE(Next<Out::AuthNames>() && Next<Out::AuthBuild>());
    Do(
        [&]
        {
            server.Send(In::AuthHello{.region = 4});
            ExeSleep(100);     // for the hello to arrive; the test holds without it
            GcCancelRequests(GcKind::LOGIN);
            request();
        });
    Open();
    ASSERT_TRUE(Next<Out::AuthLogin>());
    Done(11);
    EXPECT_EQ(Ended<GcLoginReply>().result, GC_CANCELLED);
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
    const auto* stored = Next<Out::AuthSettings>();
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->size, 600u);
    for (const uint32_t size : {512u, 88u})
    {
        const auto* part = Next<Out::AuthSettingsPart>();
        ASSERT_TRUE(part);
        EXPECT_TRUE(std::ranges::equal(part->data, std::vector<uint8_t>(size, 7)));
    }
    Done(5);
    EXPECT_EQ(Ended<GcSettingsStoredReply>().result, 5u);

    // What the server refused is sent again.
    Do([&] { EXPECT_TRUE(GcStoreAccountSettings(600, settings.Data())); });
    EXPECT_TRUE(Next<Out::AuthSettings>());
}

// The player changes his character and an option, and leaves before the server has answered the first.
class WhatWaitsToBeStored : public Api
{
protected:
    WhatWaitsToBeStored()
    {
        Login();
        Do(
            []
            {
                GcRequestStoreCharacterData(u"Test Hero", BLOCK, HERO);
                GcRequestCharacterSelectQuery();
                EXPECT_TRUE(GcStoreAccountSettings(sizeof SETTINGS, SETTINGS));
            });
        EXPECT_TRUE(Next<Out::AuthCharacterData>());
    }
    void ExpectSettings()
    {
        EXPECT_TRUE(Next<Out::AuthSettings>());
        const auto* part = Next<Out::AuthSettingsPart>();
        ASSERT_TRUE(part);
        EXPECT_TRUE(std::ranges::equal(part->data, SETTINGS));
    }

    static constexpr uint8_t HERO[] = {1, 2, 3}, SETTINGS[] = {4, 5};
};

TEST_F(WhatWaitsToBeStored, IsSentAtTheEnd)
{
    Shutdown();
    ExpectSettings();
    EXPECT_FALSE(server.Next());
}

TEST_F(WhatWaitsToBeStored, IsSentBeforeLoggingOut)
{
    Do(GcClearAccount);
    ExpectSettings();
    EXPECT_TRUE(Next<Out::AuthLogout>());
}

// The log-in server takes connections and never says a word.
TEST_F(WhatWaitsToBeStored, DoesNotHoldUpTheWayBackIntoTheGame)
{
    Do(
        []
        {
            ExeAddress nobody;
            ExeAddrParse(&nobody, u"127.0.0.9", 1);
            GcRequestGameConnect(11, MapId(12), nobody, 13, 14, 15);
            EXPECT_FALSE(GcGameConnecting());
            GcDropLogin();
            EXPECT_TRUE(GcGameConnecting());
            EXPECT_FALSE(GcIsLoggedIn());
        });
    EXPECT_EQ(Ended<GcGameConnectReply>().result, GC_GAME_CONNECT_FAILED);
}

TEST_F(Api, TransfersLeadToTheGame)
{
    Login();
    Do(
        []
        {
            GcRequestDistrictCounts(1, MapId(2), 3);
            GcRequestTransferTo({.kind = 5, .map = MapId(148), .value = 6, .targetValue = 8}, u"Mira", BLOCK);
        });
    ASSERT_TRUE(Next<Out::AuthDistrictCounts>());
    EXPECT_EQ(Ended<GcDistrictCountsReply>().result, GC_CANCELLED) << "one way at a time";
    const auto* asked = Next<Out::AuthTransfer>();
    ASSERT_TRUE(asked);
    EXPECT_EQ((std::array{asked->kind, IdNumber(asked->map), asked->value, asked->region, asked->targetValue}),
              (std::array{5u, 148u, 6u, 4u, 8u}));

    ExeAddress address;
    ExeAddrParse(&address, u"127.0.0.1", 1);
    server.Send(In::AuthTransfer{.request = server.Request(),
                                 .token = 11,
                                 .map = MapId(12),
                                 .address = std::bit_cast<std::array<uint8_t, 24>>(address),
                                 .connectValue = 13});
    Done();
    const auto reply = Ended<GcTransferReply>();
    EXPECT_EQ(reply.token, 11u);
    EXPECT_EQ(reply.map, MapId(12));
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
    // Only that server knows whether it lets the player in.
    server.Send(In::AuthDone{.request = server.Request() + 1});
    server.Send(In::AuthNamesNotice{});
    Ended<GcNamesNotice>();
    game.SendKey();
    EXPECT_EQ(Ended<GcGameConnectReply>().result, GC_SUCCESS);

    // A place of one's own is named by its block.
    Do([] { GcRequestTransferTo({.kind = 5, .map = MapId(148), .region = 1, .target = BLOCK}, u"Mira", BLOCK); });
    const auto* toBlock = Next<Out::AuthTransferToBlock>();
    ASSERT_TRUE(toBlock);
    EXPECT_EQ(toBlock->target, BLOCK);
    game.Send(In::RequestDone{.request = server.Request(), .result = GC_SUCCESS});     // it may know first
    Ended<GcTransferReply>();
    Do([] { EXPECT_EQ(GcGetDistrictRegion(), 1u); });

    // But not whether the player is logged in.
    Do([] { GcRequestTransferTo({.kind = 5, .map = MapId(148), .region = 1, .target = BLOCK}, u"Mira", BLOCK); });
    ASSERT_TRUE(Next<Out::AuthTransferToBlock>());
    game.Send(In::RequestDone{.request = server.Request(), .result = RESULT_NOT_LOGGED_IN});
    EXPECT_EQ(Ended<GcTransferReply>().result, RESULT_IMPOSSIBLE);
}

TEST_F(Api, WhoeverGivesUpWaitsNoLonger)
{
    Login();
    Do(
        []
        {
            GcRequestCharacterSelectQuery();     // and the server keeps silent
            GcRequestSelectCharacter(u"Mira");
            GcCancelRequests(GcKind::SELECT_CHARACTER);
        });
    EXPECT_EQ(Ended<GcSelectCharacterReply>().result, GC_CANCELLED);
}

// The server has been asked, and does it.
TEST_F(Api, WhatIsGivenUpButDoneAllTheSameIsTold)
{
    Login(u"Mira");
    for (const uint32_t result : {19u, GC_SUCCESS})
    {
        Do([] { GcRequestCharacterFlag(u"Mira"); });
        ASSERT_TRUE(Next<Out::AuthCharacterFlag>());
        Do([] { GcCancelRequests(GcKind::CHARACTER_FLAG); });
        EXPECT_EQ(Ended<GcCharacterReply>().result, GC_CANCELLED);
        Do([] { EXPECT_EQ(GcGetCharacterByName(u"Mira").flag, 0u); });
        Done(result);
    }
    EXPECT_EQ(Ended<GcCharacterReply>().result, GC_SUCCESS);
    Do([] { EXPECT_NE(GcGetCharacterByName(u"Mira").flag, 0u) << "it is deleted"; });
}

TEST_F(Api, RequestsChangeTheCharacters)
{
    Login();
    const uint8_t data[] = {9, 8};
    Do([&] { GcRequestStoreCharacterData(u"Mira", BLOCK, data); });
    ASSERT_TRUE(Next<Out::AuthCharacterData>());
    Done();
    Ended<GcCharacterDataReply>();

    constexpr uint32_t NEEDS_ANOTHER_NAME = 107;
    GcAccountFindCharacter(u"Mira")->status = NEEDS_ANOTHER_NAME;
    Do([] { GcRequestRenameCharacter(u"Mira", u"Lena"); });
    const auto* renamed = Next<Out::AuthRenameCharacter>();
    ASSERT_TRUE(renamed);
    EXPECT_EQ(std::u16string(renamed->oldName), u"Mira");
    EXPECT_EQ(std::u16string(renamed->newName), u"Lena");
    Done();
    EXPECT_EQ(std::u16string(Ended<GcRenameReply>().newName), u"Lena");
    EXPECT_EQ(GcAccountFindCharacter(u"Lena")->status, GC_SUCCESS);
    Do(
        []
        {
            EXPECT_EQ(GcGetCharacterByName(u"Lena").data[0], 9);
            GcRequestSelectCharacter(u"Lena");
        });

    ASSERT_TRUE(Next<Out::AuthSelectCharacter>());
    server.Send(In::AuthLogin{.request = server.Request(), .characterBlock = BLOCK});
    Done();
    EXPECT_EQ(Ended<GcSelectCharacterReply>().block, BLOCK);
    Do(
        []
        {
            EXPECT_EQ(GcGetAccount().characterBlock, BLOCK);
            GcRequestCharacterFlag(u"Lena");
        });

    ASSERT_TRUE(Next<Out::AuthCharacterFlag>());
    Done();
    Ended<GcCharacterReply>();
    Do([] { EXPECT_EQ(GcGetCharacterByName(u"Lena").flag, 3600u) << "no longer listed"; });

    // Whoever takes the name of a deleted one is found by it.
    Do(
        []
        {
            GcAccountAddCharacter(u"Nora")->data[0] = 5;
            GcRequestRenameCharacter(u"Nora", u"Lena");
        });
    ASSERT_TRUE(Next<Out::AuthRenameCharacter>());
    Done();
    Ended<GcRenameReply>();
    Do(
        []
        {
            EXPECT_EQ(GcGetCharacterByName(u"Lena").flag, 0u);
            EXPECT_EQ(GcGetCharacterByName(u"Lena").data[0], 5);
        });
}

TEST_F(Api, ChangedCredentialsAreGoodForTheNextLogin)
{
    Login();
    Do([] { GcRequestChangePassword(u"throw-away", u"better"); });
    ASSERT_TRUE(Next<Out::AuthChangePassword>());
    Done();
    Ended<GcChangePasswordReply>();

    server.Send(In::AuthNameKind{.request = 0, .nameKind = 3});     // nobody waits for it
    Do([] { GcGetAccount().nameKind = 2; });
    Do([] { GcRequestChangeAccountName(u"new@example.test", u"better"); });
    const auto* changed = Next<Out::AuthChangeAccount>();
    ASSERT_TRUE(changed);
    EXPECT_EQ(std::u16string(changed->account), u"new@example.test");
    Done();
    Ended<GcChangeAccountReply>();

    Do([] { GcRequestLogin(nullptr, nullptr, nullptr, nullptr, false); });
    const auto* login = Next<Out::AuthLogin>();
    ASSERT_TRUE(login);
    ExpectProof(*login, u"new@example.test", u"better");
}

// Each call sends its message and ends with its event.
TEST_F(Api, EveryRequestHasItsMessageAndItsEvent)
{
    Login();
    const GcPersonalData person = {.city = u"Aachen"};
    const struct
    {
        std::function<void()> call;
        uint32_t message;
        GcEvent event;
        size_t size;
    } cases[] = {
        {[] { GcRequestSecondaryAuth(); }, Out::AuthSecondaryAuth::ID, GcEvent::SECONDARY_AUTH, 4},
        {[] { GcRequestEditText(u"x"); }, Out::AuthEditText::ID, GcEvent::EDIT_TEXT, 132},
        {[] { GcRequestPersonalData(); }, Out::AuthPersonalData::ID, GcEvent::PERSONAL_DATA, 380},
        {[&] { GcRequestSetPersonalData(person); }, Out::AuthSetPersonalData::ID, GcEvent::SET_PERSONAL_DATA, 4},
        {[] { GcRequestLoginText(u"A1"); }, Out::AuthLoginText::ID, GcEvent::LOGIN_TEXT, 4},
        {[] { GcRequestTransfer(); }, Out::AuthTransfer::ID, GcEvent::TRANSFER, 84},
        {[] { GcRequestCharacterSelectQuery(); }, Out::AuthCharacterSelect::ID, GcEvent::CHARACTER_SELECT_QUERY, 8},
        {[] { GcRequestRenameCharacterAlt(u"a", u"b"); }, Out::AuthRenameCharacter2::ID, GcEvent::RENAME_CHARACTER_2,
         84},
        {[] { GcRequestFriendByName(u"a", 1); }, Out::AuthFriend::ID, GcEvent::FRIEND, 88},
        {[] { GcRequestFriendByNames(u"a", u"b", 1); }, Out::AuthFriendNames::ID, GcEvent::FRIEND, 88},
        {[] { GcStoreRequestValue(1); }, Out::AuthStoreValue::ID, GcEvent::STORE_VALUE, 4},
        {[] { GcStoreRequestList(); }, Out::AuthStoreList::ID, GcEvent::STORE_LIST, 10768},
        {[] { GcStoreRequestList2(); }, Out::AuthStoreList2::ID, GcEvent::STORE_LIST, 10768},
        {[] { GcStoreRequestTexts(u"a", u"b"); }, Out::AuthStoreTexts::ID, GcEvent::STORE_VALUE, 8},
        {[] { GcStoreSetPaymentAccount({}); }, Out::AuthStorePayment::ID, GcEvent::STORE_VALUE, 8},
        {[] { GcStoreRequestCode(1, 2, 3, u"x"); }, Out::AuthStoreCode::ID, GcEvent::STORE_CODE, 36},
        {[] { GcStoreRequestItems({}, {}); }, Out::AuthStoreItems::ID, GcEvent::STORE_ITEMS, 168},
        {[] { GcStoreRequestPair(1, 2); }, Out::AuthStorePair::ID, GcEvent::STORE_PAIR, 92},
        {[] { GcStoreRequestPlain(); }, Out::AuthStorePlain::ID, GcEvent::STORE_PLAIN, 4},
    };
    for (const auto& c : cases)
    {
        Do(c.call);
        const uint32_t* record = server.Next();
        ASSERT_TRUE(record);
        EXPECT_EQ(record[0], c.message);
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
    ASSERT_TRUE(Next<Out::AuthStoreList>());
    for (uint32_t i = 0; i < 129; ++i)
        server.Send(In::AuthStoreEntry{.request = server.Request(), .value = i});
    const auto list = Ended<GcStoreListReply>();
    EXPECT_EQ(list.result, GC_STORE_FAILED);
    EXPECT_EQ(list.entries[127].value, 127u);

    // Secrets that can't be encrypted, here for want of a key, are not sent.
    Do([] { GcStorePurchase({}, u"x", u"y", {}, {}); });
    EXPECT_EQ(Ended<GcPurchaseReply>().result, GC_STORE_FAILED);
    Do([] { GcStoreRequestPlain(); });
    EXPECT_TRUE(Next<Out::AuthStorePlain>());
}

namespace
{
// What the memory of something holds after its end.
template <typename Holder, typename... Args>
std::string LeftBy(void (*fill)(Holder&), Args&&... args)
{
    alignas(Holder) char memory[sizeof(Holder)];
    auto* holder = std::construct_at(reinterpret_cast<Holder*>(memory), std::forward<Args>(args)...);
    fill(*holder);
    EXPECT_NE(std::string_view(memory, sizeof memory).find("secret"), std::string::npos);
    std::destroy_at(holder);
    return {memory, sizeof memory};
}
}

TEST_F(Api, SecretsEndWithWhatHeldThem)
{
    Do([] {});     // the run has started, and the messages are known
    struct Data
    {
        char password[8];
    };
    using Call = GcCall<GcStoreValueReply, Data>;
    const std::string call =
        LeftBy<Call>([](Call& call) { std::strcpy(call.data.password, "secret"); }, GcKind::STORE_VALUE, Call::Steps{});
    EXPECT_EQ(call.find("secret"), call.npos);

    const std::string packer = LeftBy<MsgPacker>(
        [](MsgPacker& packer)
        {
            Out::AuthSettingsPart message{.request = 1};
            message.data.Assign(std::span(reinterpret_cast<const uint8_t*>("secret"), 6));
            MsgChannel* channel = MsgChannelAcquire(MSG_PROTOCOL_AUTH, MsgSide::OWN);
            EXPECT_TRUE(packer.PackRecord(*channel->Outgoing(message.messageId), &message));
            MsgChannelRelease(channel);
        });
    EXPECT_EQ(packer.find("secret"), packer.npos);
}
