#include "Ui/Shell/UiError.h"

#include "Download/Client/FcSrv.h"
#include "Events/ControlEvents.h"
#include "GameControls/WindowFixture.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcReply.h"
#include "Ui/Shell/UiWait.h"

namespace
{
constexpr uint32_t DIALOG = 0, BOX = 0, NO = 4, OK = 5, YES = 6;

class UiErrorTest : public WindowTest
{
protected:
    UiErrorTest() { Open(CtlDefProc, 0, {}, {400, 300}); }

    std::string Says(const UiFailure& failure)
    {
        const FrameId dialog = UiErrorCreateRequestDialog(m_opened, DIALOG, failure);
        Settle();
        std::string words = Read(dialog);
        words.resize(words.rfind(" | ") == words.npos ? words.size() : words.rfind(" | "));     // the button
        FrDestroy(dialog);
        return words;
    }

    static GcLoginReply Banned(uint32_t minutes, uint32_t reason)
    {
        return {.result = 45, .banMinutes = minutes, .banReason = reason};
    }
};

ExeAddress Address(const char16_t* text)
{
    ExeAddress address;
    ExeAddrParse(&address, text, 0);
    return address;
}
}

TEST_F(UiErrorTest, SaysWhatWentWrongWithWhom)
{
    const ExeAddress server = Address(u"10.0.0.1:6112");
    struct Case
    {
        UiFailure failure;
        const char* words;
    };
    const GcLoginReply wrongPassword{.result = 11}, lost{.result = 7, .address = server},
        inUse{.result = 21, .account = u"mira@example.org"}, elsewhere{.result = 8, .address = server, .region = 4};
    const GcRenameReply taken{.result = 25, .newName = u"Mira Vale"}, reserved{.result = 29, .newName = u"Mira Vale"};
    const GcTransferReply none{.result = 19}, full{.result = 19, .value = 1};
    const GcPurchaseReply refused{.result = 175, .values = {1126}}, unknown{.result = 175, .values = {1050}};
    const GcPlainReply odd{.result = 0xFFFFFFF0};
    const auto plain = GcSecondaryAuthReply{odd};
    const auto wrongCard = GcLoginTextReply{GcPlainReply{.result = 226}};
    for (const Case& failure : std::initializer_list<Case>{
             {wrongPassword, "The account name or the password is wrong. (Code=011)"},
             {lost, "The connection to the server was lost. (Server: 10.0.0.1:6112) (Code=007)"},
             {inUse, "This account is in use: mira@example.org. (Code=021)"},
             {elsewhere, "Your account belongs to the region Japan. (Server: 10.0.0.1:6112) Kyrovan support can help "
                         "you. (Code=008)"},
             {taken, "The name Mira Vale is in use already. (Code=025)"},
             {reserved, "The name Mira Vale is reserved. (Code=029)"},
             {none, "No district is free. (Code=019)"},
             {full, "That district is full. (Code=019)"},
             {refused, "The store could not take the order. (Code=1751126)"},
             {unknown, "Something went wrong. Please try again. (Code=1751050)"},
             {wrongCard, "The security code is wrong. (Code=226)"},
             {plain, "Something went wrong. Please try again. (Code=4294967280)"},
         })
        EXPECT_EQ(Says(failure.failure), failure.words);
}

TEST_F(UiErrorTest, SuspensionsAreToldInHoursUpToAYear)
{
    struct Case
    {
        uint32_t minutes, reason;
        const char* words;
    };
    for (const Case& ban : std::initializer_list<Case>{
             {0, 4, "Your account is suspended."},
             {1, 0, "Your account is suspended for another 1 hour."},
             {61, 99, "Your account is suspended for another 2 hours."},
             {60, 25, "Your account is suspended for unfair play, for another 1 hour."},
             {525541, 20, "Your account is closed for buying gold."},
             {0xFFFFFFFF, 1, "Your account is closed."},
         })
        EXPECT_EQ(Says(Banned(ban.minutes, ban.reason)), std::string(ban.words) + " (Code=045)");
}

TEST_F(UiErrorTest, TheWindowHearsWhetherThePlayerGoesOn)
{
    const auto hear = [&](FrameId dialog, uint32_t button)
    {
        std::string heard;
        ControlsWindow::s_onNote = [&](const FrNotifyMsg& in) { heard = in.type->name; };
        Settle();
        Click(FrGetChild(FrGetChild(dialog, BOX), button));
        ControlsWindow::s_onNote = nullptr;
        EXPECT_FALSE(FrIsValid(dialog));
        return heard;
    };
    EXPECT_EQ(hear(UiErrorCreateCodeDialog(m_window, 7, 11), OK), "UiErrorClosed");
    EXPECT_EQ(hear(UiErrorCreateCodeDialog(m_window, 7, 104), YES), "UiErrorRetried");
    EXPECT_EQ(hear(UiErrorCreateCodeDialog(m_window, 7, 104), NO), "UiErrorClosed");
}

// The dialog for that is elsewhere.
TEST_F(UiErrorTest, WhoeverLogsInAgainGoesOn)
{
    std::u16string_view(u"mira@example.org").copy(GcGetAccount().name, GC_ACCOUNT_NAME_SIZE - 1);
    for (const bool isLoggedIn : {false, true})
    {
        const FrameId dialog = UiErrorCreateReauthDialog(m_window, 7);
        TakeHeard();
        GamePost(LogInEnded{isLoggedIn});
        EXPECT_EQ(TakeHeard(), isLoggedIn ? "7UiErrorRetried" : "7UiErrorClosed");
        EXPECT_FALSE(FrIsValid(dialog));
    }
    GcGetAccount() = {};
}

// It holds back the new version, and the next start would else begin with it again.
TEST_F(UiErrorTest, AnOldClientLeavesItsFileServer)
{
    const ExeAddress other = Address(u"10.0.0.1:6112");
    FcSrvOnLookup(0, u"", {&other, 1});
    FcServer server;
    server.state = FcServerState::ANNOUNCED;
    FcSrvSelect(server);
    const GcLoginReply noAccess{.result = 18}, isOld{.result = 17};
    Says(noAccess);
    EXPECT_EQ(server.wait.Level(), 0u);
    Says(isOld);
    EXPECT_GT(server.wait.Level(), 0u);
}
