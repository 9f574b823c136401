#include "../../../tools/Support/Pockets.h"
#include "../../../tools/Support/Server.h"
#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCliInt.h"
#include "Client/Mission/MsCli.h"
#include "Events/ChatEvents.h"
#include "Events/WindowEvents.h"
#include "GameControls/WindowFixture.h"
#include "Messages/CharacterMsg.h"
#include "Messages/ChatChannel.h"
#include "Support/TestRoot.h"
#include "Text/Const/ConstItemPvp.h"
#include "Ui/Game/Item/InvEquipment.h"
#include "Ui/Game/Item/PvpItem.h"
#include "Ui/Game/Template/TplWindow.h"
#include "Ui/Shell/UiWait.h"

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
        SEND = 8,
        SURE
    };

    TemplatesTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
        m_server.Say(In::ProfessionSet{.agent = OWN, .primary = ProfessionId{1}});
        m_server.Say(In::SkillBarLoad{.agent = OWN, .isNew = true});
    }

    const TestRoot m_root;     // for the files
    GameServer m_server;
};

struct Chat : CtlInstance
{
    void Hear(const ChatTextWanted& in) { s_text = in.text; }
    static inline std::u16string s_text;
};
constexpr FrRow<Chat> CHAT_ROWS[] = {FrHear<ChatTextWanted, &Chat::Hear>};
constinit const FrClass CHAT = {.rows = CHAT_ROWS};
}

TEST_F(TemplatesTest, NothingIsReplacedOrDeletedUnasked)
{
    const AcctSkillTemplate other{.primary = ProfessionId{2}};
    AcctSkillTemplate kept{};
    ASSERT_EQ(AcctCliTemplateSaveSkill(u"Bow", other), AcctTemplateResult::DONE);
    Open(TplSaveProc, 0, TemplateSaveWanted{false, OWN}, {380, 400});
    EXPECT_FALSE(FrIsEnabled(At(SAVE))) << "it has no name";
    AcctCliTemplateUnload(AcctTemplateKind::SKILLS);     // as if its file had come after the window
    Type(At(NAME), u"Bow?");                             // the file's name is the same
    Click(At(SAVE));
    EXPECT_TRUE(FrIsValid(FrGetChild(m_opened, SURE)));
    const uint32_t id = AcctCliTemplateFind(AcctTemplateKind::SKILLS, u"Bow");
    AcctCliTemplateGetSkill(id, kept);
    EXPECT_EQ(kept.primary, ProfessionId{2});

    FrDestroy(m_opened);
    EXPECT_EQ(AcctCliTemplateDelete(id), AcctTemplateResult::DONE);
}

// Whatever servers say of the bar until the player has answered.
TEST_F(TemplatesTest, WhatThePlayerHasSeenReplacesTheFormerOne)
{
    constexpr SkillId SKILL{3};
    ASSERT_EQ(AcctCliTemplateSaveSkill(u"Bow", {.primary = ProfessionId{1}}), AcctTemplateResult::DONE);
    Open(TplSaveProc, 0, TemplateSaveWanted{false, OWN}, {380, 400});
    Type(At(NAME), u"Bow");
    m_server.Say(In::SkillBarSetSlot{.agent = OWN, .slot = 0, .skill = SKILL});
    Click(At(SAVE));
    ASSERT_TRUE(FrIsValid(At(SURE)));
    m_server.Say(In::SkillBarLoad{.agent = OWN});
    FrNotifyParent(At(SURE), UiAnswered{true});
    AcctSkillTemplate saved{};
    const uint32_t id = AcctCliTemplateFind(AcctTemplateKind::SKILLS, u"Bow");
    ASSERT_EQ(AcctCliTemplateGetSkill(id, saved), AcctTemplateResult::DONE);
    EXPECT_EQ(saved.skills[0], SKILL);
    EXPECT_EQ(AcctCliTemplateDelete(id), AcctTemplateResult::DONE);
}

TEST_F(TemplatesTest, OneFromAHeroIsFoundInItsFoldersAndKeepsTheOwnAttributes)
{
    const AcctSkillTemplate hero{.primary = ProfessionId{1}};
    ASSERT_EQ(AcctCliTemplateSaveSkill(u"Heroes\\Edric\\Bow", hero), AcctTemplateResult::DONE);
    const uint32_t id = AcctCliTemplateFind(AcctTemplateKind::SKILLS, u"Heroes\\Edric\\Bow");
    Open(TplLoadProc, 0, TemplateLoadWanted{false, OWN}, {380, 400});
    CtlListSelect(At(0u), FrSendMessage(At(0u), CtlListFindMsg{{.fields = CTL_LIST_VALUE, .value = id}}).row);
    GamePost(RosterChosen{OWN});
    m_user.Wait(0.1f);
    Settle();
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(m_server.CountSent<Out::AttributeSetAll>(), 0u);
    EXPECT_FALSE(FrIsValid(m_opened)) << "it was loaded";
    EXPECT_EQ(AcctCliTemplateDelete(id), AcctTemplateResult::DONE);
}

TEST_F(TemplatesTest, ACodeOfAnotherProfessionIsNotLoaded)
{
    for (const ProfessionId profession : {ProfessionId{1}, ProfessionId{2}})
    {
        Array<char16_t> code;
        AcctTemplateSkillToCode({.primary = profession}, code);
        Open(TplCodeProc, 0, TemplateCodeWanted{OWN, false, code.begin(), u"Bow"}, {380, 210});
        EXPECT_EQ(FrIsEnabled(At(LOAD)), profession == ProfessionId{1});
        FrDestroy(m_opened);
    }
    Open(TplCodeProc, 0, TemplateCodeWanted{OWN, false, u"nonsense", u"Bow"}, {380, 210});
    EXPECT_FALSE(FrIsEnabled(At(LOAD)) || FrIsEnabled(At(SAVE)));
}

TEST_F(TemplatesTest, LinksInTheChatHaveTheNameWithoutTheirOwnSigns)
{
    FrCreate(FR_ROOT, {.proc = &CHAT});
    MsCliSetCharacterName(u"Ana");
    for (const auto& [name, link] : {std::pair{u"Tank; [one]", u"[Tank one;"}, {u"", u"[Ana;"}, {u"; ", u"[Ana;"}})
    {
        Open(TplCodeProc, 0, TemplateCodeWanted{OWN, false, u"OQAAAAAAAAAAAAAA", name}, {380, 210});
        Click(At(SEND));
        EXPECT_TRUE(Chat::s_text.starts_with(link));
    }
}

// Else it would tell of the former bar without those of the former profession, behind the new one.
TEST_F(TemplatesTest, ServersHaveNoSkillsToTakeOffWhenABuildIsLoaded)
{
    Array<char16_t> code;
    AcctTemplateSkillToCode({.primary = ProfessionId{1}, .secondary = ProfessionId{2}, .skills = {SkillId{3}}}, code);
    Open(TplCodeProc, 0, TemplateCodeWanted{OWN, false, code.begin(), u"Bow"}, {380, 210});
    Click(At(LOAD));
    EXPECT_EQ(m_server.CountSent<Out::ProfessionSet>(), 1u);
    EXPECT_EQ(m_server.CountSent<Out::SkillBarSetAll>(), 2u);
}

class MatchEquipmentTest : public TemplatesTest
{
protected:
    static constexpr uint32_t BLADE = 11, HILT = 11, CLUB_HANDLE = 1, COLOR = 5;     // rows of the tables

    MatchEquipmentTest()
    {
        constexpr uint32_t FOR_MATCHES = 0x800;
        m_server.Say(
            In::PlayerJoin{.player = PlayerId(1), .agent = Pockets::OWNER, .flags = FOR_MATCHES, .name = u"Ana"});
        m_server.Say(In::ProfessionSet{.agent = Pockets::OWNER, .primary = ProfessionId{1}});
        for (const uint32_t upgrade : {HILT, CLUB_HANDLE})
            m_server.Say(In::UnlockedPvpItem{.pvpItem = upgrade});
        m_server.Say(In::UnlockedPvpItemsEnd{});
        s_client->ownPlayer = PlayerId(1);
    }
    ~MatchEquipmentTest() override { s_client->ownPlayer = {}; }

    Pockets m_pockets{m_server};
};

TEST_F(MatchEquipmentTest, ATemplateIsWhatIsWorn)
{
    constexpr uint32_t HAND = 0;
    Open(TplSaveEquipmentProc, 0, TemplateSaveWanted{true, Pockets::OWNER}, {380, 400});
    Type(At(NAME), u"Duel");
    EXPECT_FALSE(FrIsEnabled(At(SAVE))) << "the server hasn't told yet";
    In::EquipmentSummary summary{.agent = Pockets::OWNER};
    summary.entries.items[summary.entries.count++] = {.a = HAND, .b = BLADE, .count = 1, .values = {HILT}, .d = COLOR};
    m_server.Say(summary);
    m_user.Wait(0.1f);
    Settle();
    Click(At(SAVE));
    const uint32_t id = AcctCliTemplateFind(AcctTemplateKind::EQUIPMENT, u"Duel");
    ASSERT_NE(id, 0u);

    Open(TplLoadEquipmentProc, 0, TemplateLoadWanted{true, Pockets::OWNER}, {380, 400});
    CtlListSelect(At(0u), 0);
    m_server.Say(summary);
    m_user.Wait(0.1f);
    Settle();
    Click(At(LOAD));
    const auto made = m_server.Sent<Out::PvpItemCreate>();
    EXPECT_EQ(made.pvpItem, BLADE);
    EXPECT_EQ(made.upgrades.count, 1u);
    EXPECT_EQ(made.color, COLOR);
    EXPECT_EQ(AcctCliTemplateDelete(id), AcctTemplateResult::DONE);
}

TEST_F(MatchEquipmentTest, OnlyWhatFitsIsOffered)
{
    Open(PvpItemProc, 0, {}, {416, 390});
    CtlListSelect(At(u"Items"),
                  FrSendMessage(At(u"Items"), CtlListFindMsg{{.fields = CTL_LIST_VALUE, .value = BLADE}}).row);
    m_server.Say(In::UnlockedPvpItem{.pvpItem = HILT});
    m_server.Say(In::UnlockedPvpItem{.pvpItem = CLUB_HANDLE});
    m_server.Say(In::UnlockedPvpItemsEnd{});
    m_user.Wait(0.1f);
    Settle();
    EXPECT_EQ(CtlDropListGetCount(At(u"Upgrade2")), 2u) << "none, and the hilt";
    Choose(At(u"Upgrade2"), HILT);
    Click(At(u"Make"));
    Click(At(u"Make"));
    EXPECT_EQ(m_server.CountSent<Out::PvpItemCreate>(), 1u);
    EXPECT_EQ(m_server.Sent<Out::PvpItemCreate>().upgrades.items[0], HILT);
    GamePost(ChatLine{CHAT_ERROR, u"Your bags are full."});
    m_user.Wait(0.1f);
    Settle();
    Click(At(u"Make"));
    EXPECT_EQ(m_server.CountSent<Out::PvpItemCreate>(), 2u);

    // Whoever is choosing goes on when more is unlocked.
    FrSendMessage(At(u"Upgrade2"), CtlDropListOpenMsg{});
    for (const uint32_t unlocked : {CLUB_HANDLE + 1, HILT + 1})
    {
        m_server.Say(In::PvpItemUnlocked{.pvpItem = unlocked});
        m_user.Wait(0.1f);
        EXPECT_TRUE(CtlDropListIsOpen(At(u"Upgrade2")));
    }
    EXPECT_EQ(CtlDropListGetCount(At(u"Upgrade2")), 3u);
}

// Those of one kind often differ only at their end.
TEST_F(MatchEquipmentTest, ImprovementsCanBeReadInAllLanguages)
{
    for (const uint32_t language : {LANGUAGE_ENGLISH, LANGUAGE_FRENCH, LANGUAGE_SPANISH, LANGUAGE_RUSSIAN})
    {
        Context().cache.groups[language] = {};
        LoadTexts(language);
        Open(PvpItemProc, 0, {}, {416, 450});
        CtlListSelect(At(u"Items"),
                      FrSendMessage(At(u"Items"), CtlListFindMsg{{.fields = CTL_LIST_VALUE, .value = BLADE}}).row);
        for (uint32_t row = 0; row < PVP_UNLOCKS; ++row)
            if (ConstItemPvpGetUnlock(row).valid)
                m_server.Say(In::UnlockedPvpItem{.pvpItem = row});
        m_server.Say(In::UnlockedPvpItemsEnd{});
        m_user.Wait(0.1f);
        Settle();
        for (const char16_t* list : {u"Upgrade2", u"Upgrade3"})
        {
            EXPECT_GT(CtlDropListGetCount(At(list)), 2u);
            EXPECT_LE(FrMeasure(At(list), {2000, 0}).width, FrGetSize(At(list)).width) << language;
        }
    }
    TextSetLanguage(LANGUAGE_ENGLISH);
}

// Its buttons lie beside the doll, which takes the mouse.
TEST_F(MatchEquipmentTest, IsReachedFromWhatIsWorn)
{
    m_server.Enter(InstanceKind::TOWN);
    Open(InvEquipmentProc);
    Click(At(u"PvpItem"));
    EXPECT_NE(TakeHeard().find("InvEquipmentPvpWanted"), std::string::npos);
}
