// Screens that ask the log-in server. The test answers in its place; nobody listens where the requests go.
#pragma once

#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Shell/ShellFixture.h"

class AccountTest : public ShellTest
{
protected:
    AccountTest() { GcConnUseAuthServer(u"127.0.0.1:9"); }
    ~AccountTest() override
    {
        FrDestroyChildren(FR_ROOT);
        GcRequestDestroyAll();
        GcAuthClose();
        GcGetAccount() = {};
    }

    // Whether a child of the window is there and seen.
    bool IsOpen(const char16_t* name) const
    {
        const FrFrame* frame = FrFindChildByName(*FrFind(m_opened), StrHashIW(name));
        return frame && FrIsVisible(frame->id);
    }
};
