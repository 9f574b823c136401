// Windows of the shell and the screens, on a computer where the game is installed.
#pragma once

#include "GameControls/WindowFixture.h"
#include "Net/Client/GcEvent.h"
#include "Platform/Install/InInstall.h"

class ShellTest : public WindowTest
{
protected:
    ShellTest()
    {
        static const bool IS_KNOWN = []
        {
            static const char* const TEXTS[IN_STRING_COUNT] = {"Kyrovan"};
            InInitialize(TEXTS, {});
            return true;
        }();
        (void)IS_KNOWN;
    }

    // What the network layer tells all windows.
    template <typename Reply>
    static void Arrives(const Reply& reply)
    {
        struct
        {
            EvtApp head{0, static_cast<uint32_t>(Reply::EVENT), sizeof(Reply)};
            Reply reply;
        } event{.reply = reply};
        FrBroadcast(FrAppMsg{&event.head});
        Settle();
    }
};
