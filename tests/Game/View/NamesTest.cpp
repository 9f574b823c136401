// Names and texts that players choose, in the windows of others: nothing in them acts as a tag, or begins a line.
#include "Client/Chat/CtChat.h"
#include "Client/Guild/GuCli.h"
#include "Client/Party/PyCli.h"
#include "Events/AgentEvents.h"
#include "GameControls/GameFixture.h"
#include "Ui/Game/Guild/GuRoster.h"
#include "Ui/Game/Party/PtFrame.h"
#include "Ui/Game/Shared/Agent/GmAgentLabel.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Tag/AtTags.h"

namespace
{
constexpr PlayerId OWN{1};
constexpr AgentId AGENT{21};
constexpr GuildId GUILD{1};
constexpr GuCliGuid GUID{7};
constexpr const char16_t* NAME = u"A</a><c=#f00>\nYou";
constexpr const char* SHOWN = "A\uFDD0/a>\uFDD0c=#f00> You";     // TYPED_LESS: fonts draw it as a <

class NamesTest : public GameWindowTest
{
protected:
    NamesTest()
    {
        GmContextCreate();
        CtChatInit();
    }
    ~NamesTest() override
    {
        FrDestroyChildren(FR_ROOT);
        CtChatExit();
        GmContextDestroy();
    }
};
}

TEST_F(NamesTest, AreNoMarkup)
{
    m_server.Enter(InstanceKind::TOWN, MapId(2), OWN);
    Join(OWN, AGENT, NAME);
    m_server.Say(In::PartyBegin{.party = PartyId{5}});
    m_server.Say(In::PartyPlayerAdd{.party = PartyId{5}, .player = OWN, .bits = 1});
    m_server.Say(In::PartyEnd{.party = PartyId{5}});
    m_server.Say(In::PartyOwn{.party = PartyId{5}, .isLeader = true});
    m_server.Say(In::GuildDescribeInFull{.guild = GUILD, .guid = GUID, .name = NAME, .tag = u"<b>"});
    m_server.Say(In::OwnGuild{.guild = GUILD, .guid = GUID, .rank = 1});
    m_server.Say(In::GuildMessage{.text = NAME, .author = u"Ines"});

    const std::u16string name(CharCliPlayerGetName(OWN));
    const TagNews tag = {.agent = AGENT, .name = name.c_str()};
    const struct
    {
        const char* what;
        const FrClass& proc;
        FrParam parameter;
    } windows[] = {
        {"the party", PtFrameProc, {}},
        {"over the head", AtNameProc, tag},
        {"a label", GmAgentLabelProc, {}},
        {"the guild", GuRosterProc, {}},
    };
    for (const auto& [what, proc, parameter] : windows)
    {
        Open(proc, 0, parameter, {460, 400});
        FrShow(m_opened, true);
        if (&proc == &GmAgentLabelProc)
            FrSendMessage(m_opened, GmAgentLabelPlayerMsg{OWN});
        Settle();
        EXPECT_NE(Read(m_opened).find(SHOWN), std::string::npos) << what << ": " << Read(m_opened);
    }
}
