// Windows that show how somebody is, and those that command heroes and pets.
#include "../../../tools/Support/Pockets.h"
#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "GameControls/GameFixture.h"
#include "Text/TextNames.h"
#include "Ui/Game/Chat/GmChatLog.h"
#include "Ui/Game/Party/GmAgentCommander.h"
#include "Ui/Game/Party/GmHeroAdvice.h"
#include "Ui/Game/Party/GmPetCommander.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constexpr AgentId AGENT{21}, OTHER{22};
constexpr uint32_t HEALTH_METER = 1, HEALTH = 3;
constexpr uint32_t IS_WEAKENED = 0x20;
}

class GmAgentStatusTest : public GameWindowTest
{
protected:
    GmAgentStatusTest()
    {
        m_server.Enter(InstanceKind::FIELD);
        AvCharSetLevelNow(AGENT, 5);
        AvCharSetMeterMax(AGENT, HEALTH_METER, 480);
        AvCharSetMeter(AGENT, HEALTH_METER, 0.5f, 0);
    }
    ~GmAgentStatusTest() override { AvCharResetRecord(AGENT); }

    uint32_t Value() const { return FrSendMessage(At(HEALTH), CtlProgressGetValueMsg{}).value; }
};

TEST_F(GmAgentStatusTest, ShowsPartsAndPoints)
{
    Open(GmAgentStatusProc, GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_NUMBERS, {}, {220, 22});
    EXPECT_EQ(Read(m_opened), "") << "nobody yet";
    FrSendMessage(m_opened, GmAgentMsg{AGENT});
    EXPECT_EQ(Value(), 1024u);
    AvCharSetStateFlags(AGENT, IS_WEAKENED);
    FrBroadcast(FrTickMsg{});
    EXPECT_EQ(Value(), 819u) << "of four fifths of the bar";
    FrSendMessage(m_opened, GmAgentStatusGreyMsg{true});
    EXPECT_EQ(Value(), 0u);
}

TEST_F(GmAgentStatusTest, ANameThatIsCutIsWholeInTheTip)
{
    const auto read = [this](float width)
    {
        Open(GmAgentStatusProc, GM_AGENT_STATUS_HEALTH, {}, {width, 22});
        FrSendMessage(m_opened, GmAgentMsg{AGENT});
        FrSendMessage(m_opened, GmAgentStatusNameMsg{{TEXT_STRING, Lit1(u"Osric the Calm")}});
        Show();
        const Rect seen = FrGetVisibleRect(m_opened);
        Move((seen.x0 + seen.x1) / 2, (seen.y0 + seen.y1) / 2);
        for (int i = 0; i < 100; ++i)
            FrTimerAdvance(0.1f);
        Show();
        const FrameId tip = FrGetChild(FR_ROOT, FR_TIP_WINDOW);
        return FrIsValid(tip) ? std::u16string(CtlTextMlGetLastPart(FrGetChild(tip, 0))) : std::u16string();
    };
    EXPECT_EQ(read(400), u"");
    EXPECT_EQ(read(60), u"Osric the Calm");
}

// Servers name anybody, and say anything of them.
TEST_F(GmAgentStatusTest, TakesWhateverServersSay)
{
    constexpr float VALUES[] = {-1, 0, 0.3f, 2, 1e30f, -1e30f, INFINITY, -INFINITY, NAN};
    Open(GmAgentStatusProc, GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_NUMBERS, {}, {220, 22});
    FrSendMessage(m_opened, GmAgentMsg{AGENT});
    for (const float value : VALUES)
        for (const float rate : VALUES)
            for (const uint32_t maximum : {0u, 1u, UINT32_MAX})
            {
                AvCharSetMeterMax(AGENT, HEALTH_METER, maximum);
                AvCharSetMeter(AGENT, HEALTH_METER, value, rate);
                AvCharSetMeterAtOnce(AGENT, HEALTH_METER, value);
                AvCharSetMeterRate(AGENT, HEALTH_METER, rate);
                FrBroadcast(FrTickMsg{});
                EXPECT_LE(Value(), 2048u);
            }
}

// --- Heroes and pets ---

class GmCommanderTest : public GameWindowTest
{
protected:
    GmCommanderTest()
    {
        GmContextCreate();
        m_server.Enter(InstanceKind::FIELD);
    }
    ~GmCommanderTest() override
    {
        FrDestroyChildren(FR_ROOT);
        GmContextDestroy();
    }

    // Modes and targets that were sent, each at most once.
    std::string TakeOrders()
    {
        EXPECT_LE(m_server.CountSent<Out::CommanderSetTarget>(), 1u);
        EXPECT_LE(m_server.CountSent<Out::CommanderSetMode>(), 1u);
        std::string orders;
        if (m_server.CountSent<Out::CommanderSetTarget>())
            orders += "target " + std::to_string(IdNumber(m_server.Sent<Out::CommanderSetTarget>().target)) + " ";
        if (m_server.CountSent<Out::CommanderSetMode>())
            orders += "mode " + std::to_string(m_server.Sent<Out::CommanderSetMode>().mode);
        m_server.ForgetSent();
        return orders;
    }
};

TEST_F(GmCommanderTest, AHeroIsToldHowToFight)
{
    constexpr HeroId HERO{4};
    m_server.Say(In::HeroDataAdd{.data = {.hero = HERO, .level = 10}});
    m_server.Say(In::HeroActivate{.hero = HERO, .agent = AGENT, .mode = 1});
    Open(GmAgentCommanderProc, 0, {}, {300, 84});
    FrSendMessage(m_opened, GmAgentMsg{AGENT});
    Settle();
    Click(At(2u));
    EXPECT_EQ(TakeOrders(), "mode 2");
    EXPECT_FALSE(FrIsEnabled(At(8u))) << "nobody is chosen";

    m_server.Say(In::CommanderTarget{.agent = AGENT, .target = OTHER});
    EXPECT_TRUE(FrIsEnabled(At(8u)));
    Click(At(8u));
    EXPECT_EQ(TakeOrders(), "target 0 ");
}

// With a target it attacks; without one it does again what it did before.
TEST_F(GmCommanderTest, APetRemembersItsMode)
{
    m_server.Say(In::PetAdd{.pet = AGENT, .owner = OTHER, .mode = 1});
    Open(GmPetCommanderProc, 0, AGENT, {180, 56});
    m_server.Say(In::CommanderTarget{.agent = AGENT, .target = OTHER});
    m_server.Say(In::CommanderMode{.agent = AGENT, .mode = 0});
    Click(At(0u));
    EXPECT_EQ(TakeOrders(), "target 0 mode 1");
    Click(At(2u));
    EXPECT_EQ(TakeOrders(), "target 0 mode 2");
    m_server.Say(In::PetRemove{.pet = AGENT});
    EXPECT_FALSE(FrIsValid(m_opened));
}

TEST_F(GmCommanderTest, AHeroSaysWhatItLacks)
{
    constexpr HeroActive HERO = {.agent = AGENT};
    const CodedText name(TEXT_STRING, Lit1(u"Mira"));
    m_server.Say(In::AgentName{.agent = AGENT, .name = static_cast<const char16_t*>(name)});
    Open(GmChatLogProc, 0, {}, {600, 200});
    GmHeroAdviseInField({});     // one whom the server names before he is there says nothing
    GmHeroAdviseInField(HERO);
    Settle();
    EXPECT_EQ(Read(m_opened), "<a=1>Mira</a>: <quote=42>My skill bar is empty. Press K to fill it. | Mira | "
                              "<a=1>Mira</a>: <quote=41>I have no weapon. Press I to give me one. | Mira");
}

// What it wears lies in an inventory of its own.
TEST_F(GmCommanderTest, AHeroWithAWeaponAsksForNone)
{
    constexpr HeroId HERO{4};
    constexpr uint32_t SWORD = 27;
    const CodedText name(TEXT_STRING, Lit1(u"Mira"));
    Pockets pockets(m_server);
    m_server.Say(In::AgentName{.agent = AGENT, .name = static_cast<const char16_t*>(name)});
    m_server.Say(In::HeroDataAdd{.data = {.hero = HERO, .level = 10}});
    m_server.Say(In::HeroActivate{.hero = HERO, .agent = AGENT, .inventory = IdNumber(Pockets::OWNER), .mode = 1});
    pockets.Put(pockets.Make({.type = SWORD}), Pockets::EQUIPMENT, 0);
    Open(GmChatLogProc, 0, {}, {600, 200});
    GmHeroAdviseInField(*CharCliHeroFindByAgent(AGENT));
    Settle();
    const std::string said = Read(m_opened);
    EXPECT_NE(said.find("skill bar is empty"), said.npos);
    EXPECT_EQ(said.find("no weapon"), said.npos) << said;
}
