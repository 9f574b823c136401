// Whatever a server says about skills, their windows go on.

#include "Client/Character/ChCliInt.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/ItemEvents.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Net/Msg/AnyMessage.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Item/GmWeaponBar.h"
#include "Ui/Game/Shared/Skill/GmSkBar.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Skill/GmDeckBuilder.h"
#include "Ui/Game/Skill/GmSkCapture.h"
#include "Ui/Game/Skill/GmSkPlace.h"
#include "Ui/Game/Skill/GmSkTome.h"
#include "Ui/Game/Skill/GmSkWarmup.h"
#include "Ui/Game/Target/GmSkMonitor.h"

namespace
{
constexpr AgentId OWN{1}, HERO{2};

class AnySkillTest : public GameWindowTest
{
protected:
    AnySkillTest() { GmContextCreate(); }
    ~AnySkillTest() override
    {
        FrDestroyChildren(FR_ROOT);
        GmContextDestroy();
        MsgChannelRelease(m_channel);
    }

    uint32_t Few() { return m_random() % 8; }
    // A third of them lie beyond the table.
    SkillId AnySkill() { return SkillId(m_random() % (SKILL_COUNT + SKILL_COUNT / 2)); }

    void ReceiveAny(uint32_t id)
    {
        AnyMessage message(m_channel->Incoming(id)->format, m_random);
        const std::vector<uint32_t> record = message.Words(8, 0.75);
        m_channel->Incoming(id)->handler(record.data(), nullptr);
    }
    void OpenAny()
    {
        const auto open = [&](const FrClass& proc, uint32_t style = 0, const FrParam& parameter = {})
        {
            const FrameId window =
                FrCreate(m_window, {.id = m_next++, .proc = &proc, .style = style, .parameter = parameter});
            FrSetPlacement(window, {0, 0, 340, 400});
            return window;
        };
        const uint32_t numbers[] = {IdNumber(AnySkill()), IdNumber(AnySkill()), Few()};
        switch (Few())
        {
        case 0:
            FrSendMessage(open(GmSkBarProc, GM_SK_BAR_USE | GM_SK_BAR_FRAME), GmAgentMsg{OWN});
            break;
        case 1:
            FrSendMessage(open(GmSkBarProc, GM_SK_BAR_LINK), GmAgentMsg{AgentId{Few()}});
            break;
        case 2:
            open(GmDeckBuilderProc, 0, AgentId{Few()});
            break;
        case 3:
            open(GmSkTomeProc, 0, SkillTomeShown{ItemId{Few()}, ProfessionId(m_random() % 20), Few()});
            break;
        case 4:
            open(GmSkPlaceProc, 0, SkillTested{AgentId{Few()}, AnySkill(), Few() < 4});
            break;
        case 5:
            open(GmSkCaptureProc, 0, SkillCaptureOffered{numbers, numbers});
            break;
        case 6:
            open(GmSkMonitorProc);
            break;
        default:
            open(GmSkWarmupProc), open(GmWeaponBarProc);
        }
    }
    void HappenAny()
    {
        const AgentId agent{Few()};
        const SkillId skill = AnySkill();
        switch (Few())
        {
        case 0:
            GamePost(SkillStarted{agent, skill, static_cast<float>(Few()) / 2, 0});
            break;
        case 1:
            GamePost(SkillFinished{agent, skill});
            break;
        case 2:
            GamePost(SkillStopped{agent, skill});
            break;
        case 3:
            GamePost(SkillUsed{agent, skill});
            break;
        case 4:
            GamePost(TargetChanged{.target = agent, .targetChanged = true});
            break;
        case 5:
            GamePost(AgentGone{agent});
            break;
        case 6:
            GamePost(HintShown{uint32_t(m_random() % 20)});
            break;
        default:
            GamePost(DeckBuilderWanted{agent});
        }
    }

    std::mt19937 m_random{3};
    uint32_t m_next = 0;
    MsgChannel* const m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
};
}

TEST_F(AnySkillTest, NoWindowFails)
{
    constexpr uint32_t ABOUT_SKILLS[] = {
        In::SkillLocked::ID,        In::SkillUnlocked::ID,        In::UnlockedSkills::ID,
        In::AttributePoints::ID,    In::AttributeFreePoints::ID,  In::AttributeRanks::ID,
        In::AttributeRank::ID,      In::SkillSlotToggle::ID,      In::SkillActiveSet::ID,
        In::SkillActiveClear::ID,   In::HeroActivate::ID,         In::HeroDeactivate::ID,
        In::SkillTest::ID,          In::ProfessionSet::ID,        In::AdrenalineGain::ID,
        In::AdrenalineSet::ID,      In::AdrenalineSpend::ID,      In::SkillCaptureEnd::ID,
        In::KnownSkillReplace::ID,  In::SkillBarSetSlot::ID,      In::SkillBarLoad::ID,
        In::KnownSkillLoad::ID,     In::KnownSkillAdd::ID,        In::KnownSkillRemove::ID,
        In::SkillPendingAdd::ID,    In::SkillPendingRemove::ID,   In::SkillRechargeStart::ID,
        In::SkillRechargeClear::ID, In::SkillRechargeDisable::ID, In::SkillRechargeSet::ID,
        In::ChapterMasks::ID,
    };
    for (int round = 0; round < 60; ++round)
    {
        if (round % 10 == 0)
        {
            FrDestroyChildren(m_window);
            m_server.Enter(round % 20 ? InstanceKind::FIELD : InstanceKind::TOWN);
            m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
            m_server.Say(In::HeroActivate{.hero = HeroId(1), .agent = HERO});
        }
        OpenAny();
        for (int i = 0; i < 20; ++i)
        {
            ReceiveAny(ABOUT_SKILLS[m_random() % std::size(ABOUT_SKILLS)]);
            HappenAny();
        }
        m_user.Wait(0.3f);
        TextReleaseScratch();
    }
}
