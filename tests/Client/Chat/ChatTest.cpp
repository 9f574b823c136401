#include "../../../tools/texts/TextRecordWriter.h"
#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Path.h"
#include "Client/Chat/CtChat.h"
#include "Client/ClientRun.h"
#include "Client/Friend/Friend.h"
#include "Events/ChatEvents.h"
#include "Events/FriendEvents.h"
#include "Messages/ChatMsg.h"
#include "Messages/ConnectionMsg.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/NetRun.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Win/File.h"

#include <filesystem>

namespace
{
constexpr const char16_t* HELLO[] = {u"\"Mira,Hello"};

// A player who is logged in, with the test as the authentication server.
class Chat : public NetRun
{
protected:
    Chat()
    {
        server.UseForClient();
        Do(
            []
            {
                Heard::Forget();
                GameSetPostProc(Heard::Post);
                FriendStartup();
                CtChatInit();
                GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", nullptr, false);
            });
        LetIn();
        EXPECT_TRUE(server.Next<Out::AuthSystemInfo>() && server.Next<Out::AuthSystemVersion>());
    }
    ~Chat() override
    {
        Do(
            []
            {
                CtChatExit();
                FriendShutdown();
                GameSetPostProc(nullptr);
            });
    }

    void WhisperWithoutLogin(std::span<const char16_t* const> lines)
    {
        server.Close();
        EXPECT_TRUE(Wait([] { return !GcIsLoggedIn(); }));
        Do(
            [&]
            {
                GameSetSendProc([](uint32_t, const uint32_t*) {});
                CommCliReset();
                for (uint32_t i = 0; i < lines.size(); ++i)
                {
                    CommCliSendChat(lines[i], {});
                    Forward(i);
                }
                GameSetSendProc(nullptr);
            });
    }

    void LetIn()
    {
        server.Greet({.serverValue = 77, .region = 4});
        EXPECT_TRUE(server.Next<Out::AuthLogin>());
        server.Send(In::AuthLogin{.request = server.Request(), .region = 4});
        Done();
        EXPECT_TRUE(Wait(GcIsLoggedIn));
    }
    // On the game thread.
    template <typename Message>
    static void HearFromGame(const Message& message)
    {
        MsgChannel* channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        EXPECT_TRUE(channel->Incoming(message.ID)->handler(&message.messageId, nullptr));
        MsgChannelRelease(channel);
    }
    // The game server wants it of the client.
    static void Forward(uint32_t line) { HearFromGame(In::ChatForward{.line = line}); }

    void Done(uint32_t result = GC_SUCCESS)
    {
        server.Send(In::AuthDone{.request = server.Request(), .result = result});
    }

    // The next event of the kind; those before it are forgotten.
    template <typename Event>
    Event Hear()
    {
        Event event{};
        EXPECT_TRUE(Wait(
            [&]
            {
                const std::vector<Event> events = Heard::Take<Event>();
                if (!events.empty())
                    event = events.front();
                return !events.empty();
            }));
        return event;
    }

    // On the game thread.
    static const FriendEntry& Find(const char16_t* name)
    {
        static const FriendEntry NOBODY{};
        const FriendEntry* entry = FriendListFind(name);
        EXPECT_TRUE(entry);
        return entry ? *entry : NOBODY;
    }

    Server server{m_keys, MSG_PROTOCOL_AUTH};
};

std::u16string Line(uint32_t number)
{
    return std::u16string(CodedText(TEXT_NUMBER, Num1(number)));
}
}

// Whoever logs in again while making a character tells it anew.
TEST_F(Chat, ServersCanBeToldTheStatusBeforeAnybodyIsPlayed)
{
    Do([] { FriendSetPlayerStatus(FriendGetPlayerStatus()); });
    const auto* told = server.Next<Out::AuthPlayerStatus>();
    ASSERT_TRUE(told);
    EXPECT_EQ(told->status, 0u);
}

TEST_F(Chat, FriendsAreThoseOfTheServer)
{
    server.Send(In::AuthFriend{.listKind = 1, .name = u"Mira"});     // after a log-in nobody has asked for them
    Hear<FriendAdded>();

    Do([] { FriendListAdd(u"Ana Hero", u"Ana", FriendKind::FRIEND); });
    const auto* added = server.Next<Out::AuthFriendNames>();
    ASSERT_TRUE(added);
    EXPECT_EQ(added->listKind, 1u);
    Do([] { EXPECT_EQ(FriendListCount(FriendKind::FRIEND), 1u) << "the server hasn't answered"; });
    server.Send(In::AuthFriend{.listKind = 1, .name = u"Ana"});
    Done();
    Hear<FriendChanged>();
    server.Send(In::AuthNamesNotice{.value = 2, .name = u"Ana", .secondName = u"Ana Two"});
    EXPECT_EQ(Hear<FriendChanged>().oldStatus, static_cast<uint32_t>(FriendStatus::UNKNOWN));
    Do(
        []
        {
            EXPECT_EQ(Find(u"Ana").status, FriendStatus::BUSY);
            EXPECT_EQ(std::u16string(Find(u"Ana").character), u"Ana Two");
            FriendListMove(Find(u"Ana").slot, FriendKind::IGNORED);
        });

    // Refused.
    ASSERT_TRUE(server.Next<Out::AuthFriend>());
    Done(37);
    Hear<FriendRefused>();
    Do(
        []
        {
            EXPECT_EQ(Heard::Take<ChatLine>().back().channel, CHAT_ERROR);
            EXPECT_FALSE(FriendIsIgnored(u"Ana Two"));
            Heard::Forget();
            FriendListRemove(Find(u"Mira").slot);
        });

    const auto* removed = server.Next<Out::AuthFriend>();
    ASSERT_TRUE(removed);
    EXPECT_EQ(removed->listKind, 0u);
    server.Send(In::AuthFriend{.listKind = 0, .name = u"Mira"});
    EXPECT_EQ(Hear<FriendRemoved>().slot, 1u);
    server.Send(In::AuthFriend{.listKind = 2, .name = u"Troll"});
    Hear<FriendAdded>();
    Do(
        []
        {
            EXPECT_EQ(Find(u"Troll").slot, 1u) << "free slots are used again";
            EXPECT_TRUE(FriendIsIgnored(u"Troll"));
        });
}

TEST_F(Chat, PeopleWhomOneMetAreKeptHere)
{
    Do(
        []
        {
            FriendListAdd(u"Mira", u"Mira", FriendKind::MET);
            FriendListAdd(u"Mira", u"Mira", FriendKind::MET);
            FriendListAdd(u"Ana", u"Ana", FriendKind::TRADED);
            EXPECT_EQ(Heard::Take<FriendAdded>().size(), 2u);
            FriendListRemove(Find(u"Ana").slot);
            FriendListMove(Find(u"Mira").slot, FriendKind::FRIEND);
            EXPECT_EQ(Heard::Take<FriendRemoved>().size(), 2u);
            EXPECT_EQ(FriendListCount(FriendKind::MET) + FriendListCount(FriendKind::TRADED), 0u);
        });
    const auto* added = server.Next<Out::AuthFriendNames>();
    ASSERT_TRUE(added) << "the first that the server hears of them";
    EXPECT_EQ(std::u16string(added->name), u"Mira");
}

// A game server can let the player trade with anybody, as often as it likes.
TEST_F(Chat, PeopleWhomOneMetLeaveRoomForOthers)
{
    Do(
        []
        {
            for (const FriendKind kind : {FriendKind::MET, FriendKind::TRADED})
                for (uint32_t i = 0; i < 5000; ++i)
                    FriendListAdd(u"Somebody", (u"Somebody " + Line(i)).c_str(), kind);
            Heard::Take<FriendAdded>();
        });
    server.Send(In::AuthFriend{.listKind = 2, .name = u"Troll"});
    Hear<FriendAdded>();
    Do([] { EXPECT_TRUE(FriendIsIgnored(u"Troll")); });
}

TEST_F(Chat, WhispersOfferTheirSender)
{
    Do(CtNameListEnable);
    server.Send(In::AuthTextNotice{.name = u"Mira", .text = u"Hello"});
    EXPECT_EQ(Hear<ChatLine>().channel, CHAT_WHISPER);
    server.Send(In::AuthTextsNotice{.value1 = 2, .text1 = u"Ana", .text2 = u""});     // isn't there
    EXPECT_EQ(Hear<ChatLine>().channel, CHAT_GAME);
    Do(
        []
        {
            EXPECT_EQ(std::u16string(CtWhisperPartnerLast()), u"Ana");
            EXPECT_FALSE(Heard::Take<NamesOffered>().empty());
            for (char16_t name[] = u"0"; *name < u'8'; ++*name)
                CtWhisperPartnerAdd(name);
            CtWhisperPartnerAdd(u"0");
            EXPECT_TRUE(Heard::Take<NamesOffered>().empty()) << "all of them together, with the next frame";

            std::u16string names;
            for (const char16_t* name : {u"0", u"7", u"6", u"5", u"4", u"3", u"2", u"1"})
                names.append(CodedText(TEXT_STRING, Lit1(name))).push_back(u'\0');
            const std::vector<char16_t> offered = CtNameListCopy();
            EXPECT_EQ(offered.size(), names.size()) << "Mira and Ana are forgotten";
            CtNameListDisable();
        });
}

TEST_F(Chat, OneOfTheLastLinesIsPassedOn)
{
    Do(
        []
        {
            GameSetSendProc([](uint32_t, const uint32_t*) {});
            CommCliReset();
            Forward(0);
            Forward(16);
            for (uint32_t i = 0; i < 17; ++i)
                CommCliSendChat((u"\"Mira," + std::u16string(150 + i, u'x')).c_str(), {});
            Forward(0);
            Forward(0);     // again, which nobody shall hear
            Forward(1);
            CommCliReset();
            Forward(1);
            GameSetSendProc(nullptr);
        });
    for (const size_t length : {166u, 151u})
    {
        const auto* text = server.Next<Out::AuthChatText>();
        ASSERT_TRUE(text);
        EXPECT_EQ(std::u16string(text->text).size(), 6 + length) << "the whole line";
    }
}

TEST_F(Chat, WhispersWaitForTheLoginThatWasLost)
{
    constexpr const char16_t* LINES[] = {u"\"Mira,Hello", u"\"Mira,Are you there?"};
    WhisperWithoutLogin(LINES);
    LetIn();
    for (const char16_t* line : LINES)
    {
        const uint32_t* sent = server.Next();
        while (sent && sent[0] != Out::AuthChatText::ID)
            sent = server.Next();
        ASSERT_TRUE(sent);
        EXPECT_EQ(std::u16string(reinterpret_cast<const Out::AuthChatText*>(sent)->text), line);
    }
}

TEST_F(Chat, WhoCanNotBeLoggedInAgainIsToldThatAWhisperIsLost)
{
    WhisperWithoutLogin(HELLO);
    server.Greet({.serverValue = 77, .region = 4});
    server.Close();
    EXPECT_EQ(Hear<ChatLine>().channel, CHAT_ERROR);
}

// Each further log-in would end the connection of the one that is under way.
TEST_F(Chat, ServersThatWantTheLoginAnewGetItOnce)
{
    for (const char16_t* name : {u"Mira", u"Ana", u"Odo"})
        server.Send(In::AuthTextsNotice{.value1 = RESULT_LOG_IN_AGAIN, .text1 = name, .text2 = u""});
    ASSERT_TRUE(server.Next<Out::AuthLogin>());
    server.Send(In::AuthLogin{.request = server.Request(), .region = 4});
    Done();
    server.Send(In::AuthTextNotice{.name = u"Mira", .text = u"Hello"});
    EXPECT_EQ(Hear<ChatLine>().channel, CHAT_WHISPER);
}

TEST_F(Chat, NoGameServerSaysWhatBecomesOfWhispers)
{
    server.Send(In::AuthTextsNotice{.value1 = RESULT_NOT_ONLINE, .text1 = u"Ana", .text2 = u""});
    Hear<ChatLine>();
    Do(
        []
        {
            for (const uint32_t result : {RESULT_LOG_IN_AGAIN, RESULT_OTHER_NAME, RESULT_NOT_ONLINE})
                HearFromGame(In::ServerNotice{.value1 = result, .text1 = u"Odo", .text2 = u""});
        });
    EXPECT_EQ(Hear<ChatLine>().channel, CHAT_GAME) << "but it may tell of somebody";
    Do(
        []
        {
            EXPECT_EQ(std::u16string(CtWhisperPartnerLast()), u"Ana");
            EXPECT_FALSE(GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::LOGIN)));
        });
}

// Whoever logs in next might be somebody else.
TEST_F(Chat, AWhisperThatWaitsEndsWithTheAccount)
{
    WhisperWithoutLogin(HELLO);
    Do([] { GcClearAccount(); });
    EXPECT_EQ(Hear<ChatLine>().channel, CHAT_ERROR);
}

TEST_F(Chat, KeepsTheLastLinesAndWritesThemDown)
{
    std::string texts;
    for (const std::u16string_view text : {u"", u"", u"\n", u"", u"%num1%", u"", u"", u"", u"%str1%"})
        texts += TextWriteRecord(text);
    m_root.Write("texts", texts);
    char16_t folder[PATH_SIZE], path[PATH_SIZE];
    Do(
        [&]
        {
            static constexpr const char16_t* FILES[] = {u"C:\\texts", u"C:\\none"};
            constexpr uint32_t IN_EACH = 9;
            TextSetLoadCallback(nullptr, IN_EACH);
            TextSetGroupFiles(TextGetLanguage(), FILES);
            PrInitialize();
            CtChatLogAdd(CHAT_GAME, TextId{IN_EACH});
            CtChatDump();     // for whose text it waits, and keeps no later one from being written
            for (uint32_t i = 0; i < 257; ++i)
                CtChatLogAdd(CHAT_GAME, CodedText(Line(i).c_str()));
            CtChatLogAdd(CHAT_ERROR, TEXT_OK);
            uint32_t cursor = 0, count = 1;
            EXPECT_EQ(std::u16string(CtChatLogNext(cursor).text), Line(1));
            while (CtChatLogNext(cursor).text)
                ++count;
            EXPECT_EQ(count, 256u);

            InGetUserDir(folder, std::size(folder));
            PathJoin(folder, folder, u"ChatDumps", std::size(folder));
            PathCreateDirectory(folder, PATH_FOLDER_CHAIN);
            for (const char16_t* name : {u"ky005.txt", u"ky010.txt", u"kyabc.txt"})
            {
                PathJoin(path, folder, name, std::size(path));
                const Owned<HFile> file(FileOpen(path, FILE_ACCESS_WRITE));
                EXPECT_TRUE(FileWrite(file.get(), "x", 1));
            }
            CtChatLogAdd(CHAT_GAME,
                         TextJoin({TEXT_STRING, Lit1(u"one")}, TEXT_LINE_BREAK, {TEXT_STRING, Lit1(u"two")}));
            CtChatLogAdd(3, {TEXT_STRING, Lit1(u"hidden")});
            PrSetFlag(PR_FLAG_HIDE_CHANNEL_3, true);
            CtChatLogAdd(CHAT_GAME, TextId{IN_EACH});     // that never comes
            Heard::Forget();
            CtChatDump();
        });
    EXPECT_TRUE(Wait(
        []
        {
            TextUpdate(1);
            return !Heard::Take<ChatLine>().empty();
        }));
    Do(
        [&]
        {
            PathJoin(path, folder, u"ky011.txt", std::size(path));
            const FileContent content(path);
            const std::u16string text(reinterpret_cast<const char16_t*>(content.Bytes().data()),
                                      content.Bytes().size() / sizeof(char16_t));
            EXPECT_TRUE(text.starts_with(u"4\r\n\r\n5\r\n\r\n"));
            EXPECT_NE(text.find(u"one\r\ntwo"), text.npos);
            EXPECT_EQ(text.find(u"hidden"), text.npos);
            EXPECT_TRUE(text.ends_with(u'\0'));
            EXPECT_EQ(std::filesystem::status(WinPathToHost(path)).permissions(), std::filesystem::perms(0600));
        });
}

TEST_F(Chat, TheServerNamesMoreWordsToHide)
{
    const auto filter = [](std::u16string line, uint32_t level)
    {
        CtFilterText(line.data(), level);
        return line;
    };
    Do([&] { EXPECT_EQ(filter(u"A turnip", 1), u"A turnip") << "before the file has come"; });

    const std::u16string_view words = u"\uFEFF[ChatFilter]\nturnip = 1\nbeet = 1\nbeetroot = 1\nr\u00FCbe = 1\n"
                                      u"cheap.turnips.for.everybody.example = 1\n";
    const std::string_view file(reinterpret_cast<const char*>(words.data()), words.size() * sizeof(char16_t));
    Array<uint8_t> packed;
    packed.Resize(1000);
    packed.Truncate(CmpCompress(packed, {reinterpret_cast<const uint8_t*>(file.data()), file.size()}));
    const std::string whole = Word(static_cast<uint32_t>(file.size())) + Word(CrcCompute(0, file.data(), file.size())) +
                              std::string(packed.begin(), packed.end());
    In::AuthDataFile part{};
    part.data.Assign({reinterpret_cast<const uint8_t*>(whole.data()), whole.size()});
    server.Send(part);
    server.Send(In::AuthDataFile{});
    EXPECT_TRUE(HasEvent(GcEvent::DATA_FILE, ""));
    Do(
        [&]
        {
            EXPECT_EQ(filter(u"A TurNip is no turnip, beet", 1), u"A ------ is no turnip, ----");
            EXPECT_EQ(filter(u"Beetroot, beet", 1), u"--------, ----");
            EXPECT_EQ(filter(u"R\u00DCBE, R\u00FCBE", 1), u"R\u00DCBE, ----") << "only ASCII letters have a case";
            EXPECT_EQ(filter(u"Cheap.turnips.for.everybody.example", 1), std::u16string(35, u'-'));
            EXPECT_EQ(filter(u"A turnip", 0), u"A turnip");
        });
}

TEST(ChatHistory, GoesOnWhereItWasLeft)
{
    const auto shown = [](const char16_t* line) { return line ? std::u16string(line) : u"-"; };
    EXPECT_EQ(shown(CtHistoryOlder()), u"-");
    for (const char16_t* line : {u"a", u"b", u"c", u"d"})
        CtHistoryAdd(line);
    for (const char16_t* line : {u"d", u"c", u"b"})
        EXPECT_EQ(shown(CtHistoryOlder()), line);
    EXPECT_EQ(shown(CtHistoryNewer()), u"c");
    EXPECT_EQ(shown(CtHistoryOlder()), u"b");

    CtHistoryAdd(u"b");     // sent as it was
    CtHistoryRewind();
    for (const char16_t* line : {u"b", u"a", u"a"})
        EXPECT_EQ(shown(CtHistoryOlder()), line);
    for (const char16_t* line : {u"b", u"c", u"d", u"-"})
        EXPECT_EQ(shown(CtHistoryNewer()), line);

    CtHistoryRewind();
    for (uint32_t i = 0; i < 60; ++i)
        CtHistoryAdd(std::u16string(1 + i, u'x').c_str());
    for (uint32_t i = 0; i < 60; ++i)
        CtHistoryOlder();
    EXPECT_EQ(shown(CtHistoryOlder()).size(), 11u);
}

TEST(ChatNames, EndBeforeBrackets)
{
    for (const auto& [text, name] : std::map<std::u16string, std::u16string>{
             {u"Mira", u"Mira"}, {u"Mira of Home  [TAG]", u"Mira of Home"}, {u"Mi(ra) (2)", u"Mi(ra)"}, {u"[x]", u""}})
        EXPECT_EQ(CtParseToken(text.c_str()), name);
}
