// Windows of the game, with the test in place of the game server:
//
//     class GmChatTest : public GameWindowTest { ... };
//     m_server.Enter(InstanceKind::TOWN);
//     m_server.Say(In::OwnGuildLeft{});
//     EXPECT_EQ(m_server.Sent<Out::ChatSend>().text, u"!hello");
#pragma once

#include "../../tools/Support/Server.h"
#include "Client/Character/ChCli.h"
#include "GameControls/WindowFixture.h"

class GameWindowTest : public WindowTest
{
protected:
    ~GameWindowTest() override { FrDestroyChildren(FR_ROOT); }

    // A player who stands on the map.
    void Join(PlayerId player, AgentId agent, const char16_t* name, float x = 100)
    {
        m_server.Say(In::PlayerJoin{.player = player, .agent = agent, .name = name});
        m_server.Say(In::AgentSpawn{.agent = agent,
                                    .spawnValue = IdNumber(CharCliPlayerDefinition(player)),
                                    .type = 1,
                                    .place = PathPos{x, 100, 0},
                                    .facing = {1, 0},
                                    .speedFactor = 1});
    }

    GameServer m_server;
};
