// Windows of the game, with the test in place of the game server:
//
//     class GmChatTest : public GameWindowTest { ... };
//     m_server.Enter(InstanceKind::TOWN);
//     m_server.Say(In::OwnGuildLeft{});
//     EXPECT_EQ(m_server.Sent<Out::ChatSend>().text, u"!hello");
#pragma once

#include "../../tools/Support/Server.h"
#include "GameControls/WindowFixture.h"

class GameWindowTest : public WindowTest
{
protected:
    ~GameWindowTest() override { FrDestroyChildren(FR_ROOT); }

    GameServer m_server;
};
