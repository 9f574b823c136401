#include "../../tools/Support/Server.h"
#include "Client/Account/AcctCli.h"
#include "Events/WindowEvents.h"
#include "GameControls/WindowFixture.h"
#include "Messages/CharacterMsg.h"
#include "Support/TestRoot.h"
#include "Ui/Windows/Template/TplWindow.h"

namespace
{
class TemplatesTest : public WindowTest
{
protected:
    static constexpr AgentId OWN{7};
    enum : uint32_t
    {
        NAME = 1,
        LOAD = 4,
        SAVE,
        SURE = 9
    };

    TemplatesTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
        m_server.Say(In::ProfessionSet{.agent = OWN, .primary = 1});
        m_server.Say(In::SkillBarLoad{.agent = OWN, .isNew = true});
    }

    const TestRoot m_root;     // for the files
    GameServer m_server;
};
}

TEST_F(TemplatesTest, NothingIsReplacedOrDeletedUnasked)
{
    const AcctSkillTemplate other{.primary = 2};
    AcctSkillTemplate kept{};
    ASSERT_EQ(AcctCliTemplateSaveSkill(u"Bow", other), AcctTemplateResult::DONE);
    Open(TplSaveProc, 0, TemplateSaveWanted{false, OWN}, {380, 400});
    EXPECT_FALSE(FrIsEnabled(At(SAVE))) << "it has no name";
    Type(At(NAME), u"Bow?");     // the file's name is the same
    Click(At(SAVE));
    EXPECT_TRUE(FrIsValid(FrGetChild(m_opened, SURE)));
    const uint32_t id = AcctCliTemplateFind(AcctTemplateKind::SKILLS, u"Bow");
    AcctCliTemplateGetSkill(id, kept);
    EXPECT_EQ(kept.primary, 2u);

    FrDestroy(m_opened);
    EXPECT_EQ(AcctCliTemplateDelete(id), AcctTemplateResult::DONE);
}

TEST_F(TemplatesTest, ACodeOfAnotherProfessionIsNotLoaded)
{
    for (const uint32_t profession : {1, 2})
    {
        Array<char16_t> code;
        AcctTemplateSkillToCode({.primary = profession}, code);
        Open(TplCodeProc, 0, TemplateCodeWanted{OWN, false, code.begin(), u"Bow"}, {380, 210});
        EXPECT_EQ(FrIsEnabled(At(LOAD)), profession == 1);
        FrDestroy(m_opened);
    }
    Open(TplCodeProc, 0, TemplateCodeWanted{OWN, false, u"nonsense", u"Bow"}, {380, 210});
    EXPECT_FALSE(FrIsEnabled(At(LOAD)) || FrIsEnabled(At(SAVE)));
}
