// The client without a window, from its start to its end, with the stand-in servers.

#include "Messages/CharacterMsg.h"
#include "Messages/ChatMsg.h"
#include "Messages/MissionMsg.h"
#include "Net/Client/ClientProcess.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Text/TextApi.h"

#include <regex>

namespace
{
// --- The player: logs in, enters the game, leaves it and quits. After a failure he begins again. He cancels what no
// server will answer, and writes down all that he is told.

constexpr float GLANCE_SECONDS = 0.05f;
constexpr float PAUSE_SECONDS = 0.2f;
constexpr int MOST_ATTEMPTS = 3;

constinit const Realm* s_realm = nullptr;
constinit const char16_t* s_password = nullptr;
constinit int s_attempts = 0;
constinit GcKind s_waitsFor = GcKind::LOGIN;

void CancelInSilence(uintptr_t, float)
{
    if (s_realm->Log().find(": silence") != std::string::npos)
    {
        GcCancelRequests(s_waitsFor);
        if (s_waitsFor != GcKind::TRANSFER)
            return;     // the silent connection is given up, too
    }
    EvtTimerAdd(CancelInSilence, 0, GLANCE_SECONDS);
}

bool Succeeds(const char* what, uint32_t result)
{
    // Which of the two depends on who notices first.
    const bool isLost = result == GC_UNREACHABLE || result == GC_CONNECTION_LOST;
    ClientProcess::Note(what + (isLost ? " lost" : " " + std::to_string(result)));
    return result == GC_SUCCESS;
}

void LogIn(uintptr_t, float)
{
    if (s_attempts++ == MOST_ATTEMPTS)
        return EvtPostQuit();
    GcRequestLogin(ParamGetString(ParamSlot::EMAIL), s_password, ParamGetString(ParamSlot::CHARACTER), u"", false);
    s_waitsFor = GcKind::LOGIN;
}

void LogInAgain()
{
    EvtTimerAdd(LogIn, 0, PAUSE_SECONDS);
}

void OnLogin(const GcLoginReply& reply)
{
    if (!Succeeds("log-in", reply.result))
        return LogInAgain();
    GcCharacterSummary character;
    for (uint32_t i = 0; GcGetCharacter(i, &character); ++i)
        ClientProcess::Note(std::string(character.name, std::find(character.name, std::end(character.name), u'\0')));
    constexpr uint32_t TO_THE_GAME = 1;
    GcRequestTransferTo({.kind = TO_THE_GAME}, reply.character, reply.characterBlock);
    s_waitsFor = GcKind::TRANSFER;
}

void OnTransfer(const GcTransferReply& reply)
{
    if (!Succeeds("transfer", reply.result))
        return LogInAgain();
    GcRequestGameConnect(reply.token, reply.map, reply.address, reply.connectValue, 0, 0);
    s_waitsFor = GcKind::GAME_CONNECT;
}

void OnGameConnect(const GcGameConnectReply& reply)
{
    if (!Succeeds("game", reply.result))
        LogInAgain();
}

void OnGameClosed(uint32_t status)
{
    ClientProcess::Note("left " + std::to_string(status));
    if (status != GC_GAME_GIVEN_UP)
        return LogInAgain();
    GcClearAccount();
    EvtPostQuit();
}

// What he has the realm send to himself: in the chat, or from a shell.
constinit const char16_t* s_chatLine = nullptr;
constinit const char* s_command = nullptr;

struct Receiver
{
    static void On(const In::Announcement& in)
    {
        EXPECT_TRUE(TextIsCoded(in.text));
        ClientProcess::Note("told " + std::to_string(StrLenW(in.text)));
        GcGameLeave();
    }
};
const GameReceiver<Receiver> s_receiver;

void OnEvent(const EvtInfo&, const void* payload)
{
    if (const auto* login = GcEventAs<GcLoginReply>(payload))
        OnLogin(*login);
    else if (const auto* transfer = GcEventAs<GcTransferReply>(payload))
        OnTransfer(*transfer);
    else if (const auto* connect = GcEventAs<GcGameConnectReply>(payload))
        OnGameConnect(*connect);
    else if (GcEventAs<GcLatencyNotice>(payload))     // the game server talks with the client
    {
        if (s_chatLine)
        {
            MsgConnFlush(GcGetGameConnection());     // when there is nothing to send
            GameSend(Out::MapFilesDone{});     // nobody talks who isn't there yet
            GameSend(Out::ChatSend{.text = s_chatLine});
        }
        else if (s_command)
            EXPECT_TRUE(s_realm->Say(s_command));
        else
            GcGameLeave();
    }
    else if (const auto* closed = GcEventAs<GcGameClosed>(payload))
        OnGameClosed(closed->status);
}

const std::string LOGGED_IN = "log-in 0; Test Hero; Second Hero; ";
const std::string IN_GAME = LOGGED_IN + "transfer 0; game 0; ";
const std::string WHOLE_GAME = IN_GAME + "left 1; ";

class RealmRun : public testing::Test
{
protected:
    // Without the server's address the client looks it up.
    std::string Play(const Realm& realm, const std::string& address, const char16_t* password = u"throw-away")
    {
        s_realm = &realm;
        s_password = password;
        return ClientProcess::Run(m_root, address,
                                  []
                                  {
                                      EvtRegisterHandler(EvtType::APPLICATION, OnEvent, 0);
                                      CancelInSilence(0, 0);
                                      LogIn(0, 0);
                                  });
    }

    struct Fault
    {
        const char* at;
        const char* does;
        std::string told;     // to the player, until he begins again
    };

    // Each fault happens once; afterwards the same client plays a whole game.
    void ExpectRecovery(const std::vector<Fault>& faults)
    {
        for (const Fault& fault : faults)
        {
            const std::string text = "[[fault]]\nat = \"" + std::string(fault.at) + "\"\ndoes = \"" + fault.does +
                                     "\"\ntimes = 1\nseconds = 0.3\n";
            const Realm realm(m_root / "", text);
            ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
            EXPECT_EQ(Play(realm, realm.AuthAddress()), fault.told + WHOLE_GAME)
                << fault.at << " " << fault.does << "\n"
                << realm.Log();
        }
    }

    TestRoot m_root;
};

}

TEST_F(RealmRun, LogsInPlaysLeavesAndQuits)
{
    const Realm realm(m_root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    EXPECT_EQ(Play(realm, ""), WHOLE_GAME);
    EXPECT_EQ(Play(realm, "", u"Throw-away"), "log-in 11; log-in 11; log-in 11; ");
    for (const char* line : {"tester@example.test is logged in", "Test Hero enters map 1", "the player left",
                             "tester@example.test is logged out"})
        EXPECT_TRUE(realm.WaitFor(line)) << line << "\n" << realm.Log();

    // Players may have settings from before lines were sealed.
    std::ostringstream settings;
    settings << std::ifstream(m_root / "Ky.ini").rdbuf();
    m_root.Write("Ky.ini", std::regex_replace(settings.str(), std::regex("\nSeal[^\n]*"), ""));
    EXPECT_EQ(Play(realm, ""), WHOLE_GAME);
}

TEST_F(RealmRun, SendsWhatIsTyped)
{
    const Realm realm(m_root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    s_command = "send 52 \"Look [here]\"";
    EXPECT_EQ(Play(realm, ""), IN_GAME + "told 16; left 1; ");
    s_command = nullptr;
    s_chatLine = u"!realm send Announcement #2243";
    EXPECT_EQ(Play(realm, ""), IN_GAME + "told 1; left 1; ");
    s_chatLine = nullptr;
}

TEST_F(RealmRun, SurvivesFaultsOfTheConnection)
{
    ExpectRecovery({
        {"authentication.connect", "cut", "log-in lost; "},
        {"authentication.open", "cut", "log-in lost; "},
        {"authentication.open", "refuse", "log-in lost; "},
        {"authentication.open", "wrong-key", "log-in lost; "},
        {"authentication.open", "silence", "log-in 1; "},
        {"authentication.build", "cut", "log-in lost; "},
    });
}

TEST_F(RealmRun, SurvivesFaultsOfTheLogIn)
{
    ExpectRecovery({
        {"authentication.log_in", "delay", ""},
        {"authentication.log_in", "refuse", "log-in 3; "},
        {"authentication.log_in", "cut", "log-in lost; "},
        {"authentication.log_in", "silence", "log-in 1; "},
        {"authentication.log_in", "stray", "log-in lost; "},
        {"authentication.transfer", "refuse", LOGGED_IN + "transfer 3; "},
        {"authentication.transfer", "cut", LOGGED_IN + "transfer lost; "},
        {"authentication.transfer", "silence", LOGGED_IN + "transfer 1; log-in 1; "},
    });
}

TEST_F(RealmRun, SurvivesFaultsOfTheGameConnection)
{
    ExpectRecovery({
        {"game.connect", "cut", LOGGED_IN + "transfer 0; game lost; "},
        {"game.open", "refuse", LOGGED_IN + "transfer 0; game 3; "},
        {"game.open", "silence", LOGGED_IN + "transfer 0; game 1; "},
        {"game.open", "wrong-key", LOGGED_IN + "transfer 0; game lost; "},
        {"game.frame_rate", "cut", IN_GAME + "left 7; "},
        {"game.frame_rate", "refuse", IN_GAME + "left 3; "},
        {"game.frame_rate", "stray", IN_GAME + "left 7; "},
    });
}
