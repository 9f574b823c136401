// Windows over the client modules, with the test in place of the game server:
//
//     class GmChatTest : public GameWindowTest { ... };
//     m_server.Enter(InstanceKind::TOWN);
//     m_server.Say(In::OwnGuildLeft{});
//     EXPECT_EQ(m_server.Sent<Out::ChatSend>().text, u"!hello");
#pragma once

#include "../../tools/Support/Server.h"
#include "GameControls/WindowFixture.h"

// The states of all modules that a test of windows has none of.
class ClientModules
{
public:
    ClientModules()
    {
        PropContext* const own = PropGetContext();
        for (uint32_t slot = 0; slot < PROP_SLOTS; ++slot)
        {
            PropSetContext(own);
            if (PropSlot(slot) == PropSlot::CLOCK || PropGetSlot(PropSlot(slot)))
                continue;     // without a clock the system's is used
            PropSetContext(m_all);
            void* const state = PropGetSlot(PropSlot(slot));
            PropSetContext(own);
            PropSetSlot(PropSlot(slot), state);
            m_lent[slot] = state;
        }
        PropSetContext(own);
    }
    ClientModules(const ClientModules&) = delete;
    ClientModules& operator=(const ClientModules&) = delete;
    ~ClientModules()
    {
        PropContext* const own = PropGetContext();
        for (uint32_t slot = 0; slot < PROP_SLOTS; ++slot)
            if (m_lent[slot])
                PropSetSlot(PropSlot(slot), nullptr);
        PropSetContext(m_all);
        PropContextDestroy(m_all);
        PropSetContext(own);
    }

private:
    PropContext* m_all = PropContextCreate(PROP_INTERACTIVE);
    std::array<void*, PROP_SLOTS> m_lent{};
};

class GameWindowTest : public WindowTest
{
protected:
    ~GameWindowTest() override { FrDestroyChildren(FR_ROOT); }

    const ClientModules m_modules;
    GameServer m_server;
};
