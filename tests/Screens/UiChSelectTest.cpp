#include "Ui/Screens/Character/UiChSelect.h"

#include "Client/Mission/MsCli.h"
#include "GameControls/WindowFixture.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/Screens/Character/UiChDelete.h"
#include "Ui/Screens/Character/UiChOrder.h"
#include "Ui/Screens/Character/UiChRename.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Character/UiStoreOffer.h"
#include "Ui/Shell/UiWait.h"

#include <cstring>

namespace
{
class UiChSelectTest : public WindowTest
{
protected:
    UiChSelectTest()
    {
        GcConnUseAuthServer(u"127.0.0.1:9");     // where nobody listens
        GcAccountReset();
        GcGetAccount().characters.Clear();
        GcAccountSetMasks({~0ull, ~0ull});
        constexpr uint8_t MORE_SLOTS[] = {1, 0, 2, 0};
        GcAccountSetFeatures(MORE_SLOTS);
        PrSetString(PR_STRING_SLOT_ORDER, u"");
    }
    ~UiChSelectTest() override
    {
        GcRequestDestroyAll();
        GcAuthClose();
        GcGetAccount().characters.Clear();
        GcAccountReset();
    }

    static GcCharacterSummary& AddCharacter(const char16_t* name, uint32_t profession, uint32_t level,
                                            bool isPvp = false, MapId map = MapId{1})
    {
        CharSummary summary = UiChSummaryReset(map);
        summary.character = profession << 20;
        summary.level = static_cast<uint8_t>(level);
        summary.isPvp = isPvp;
        Array<uint8_t> record;
        CharSummaryWrite(summary, record);
        GcCharacterSummary& character = *GcAccountAddCharacter(name);
        character.size = record.Count();
        std::memcpy(character.data, record.Data(), record.Count());
        return character;
    }
    void OpenList()
    {
        Open(UiChSelectProc, 0, {}, {1000, 700});
        Wait();
    }
    static void Wait()     // until everything has faded in
    {
        FrFadeUpdate(1);
        Settle();
    }

    template <typename Reply>
    static void Arrives(const Reply& reply)
    {
        struct
        {
            EvtApp head{0, static_cast<uint32_t>(Reply::EVENT), sizeof(Reply)};
            Reply reply;
        } event{.reply = reply};
        FrBroadcast(FrAppMsg{&event.head});
        Wait();
    }
    std::string Info() const { return Read(At(u"Info")); }
};
}

// Or else it would be stored as nowhere.
TEST_F(UiChSelectTest, WhereThePlayerIsStaysKnownWithoutTheConnectionToTheGame)
{
    AddCharacter(u"Borin", 6, 3, false, MapId{2});
    StrCopyW(GcGetAccount().characterName, AddCharacter(u"Mira Vale", 1, 12).name, GC_CHARACTER_NAME_SIZE);
    MsCliSetCharacterName(u"Mira Vale");
    MsCliReset();
    EXPECT_EQ(MapId{UiChSummaryOfPlayer().map}, MapId{1});
}

TEST_F(UiChSelectTest, ShowsWhoIsChosenAndWhatCanBeDone)
{
    AddCharacter(u"Mira Vale", 1, 12);
    AddCharacter(u"Borin", 6, 3);
    AddCharacter(u"Newcomer", 2, 1, false, MapId{0});
    OpenList();
    EXPECT_FALSE(FrIsVisible(At(u"Play")));
    EXPECT_FALSE(FrIsEnabled(At(u"PlayNoChar")));
    EXPECT_FALSE(FrIsEnabled(At(u"CharDelete")));

    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Borin"});
    Wait();
    EXPECT_EQ(Info(), "Borin | Magus | Adventurer | The Broken Crown | Level 3 | In Hearthwick");
    EXPECT_TRUE(FrIsEnabled(At(u"Play")));
    EXPECT_FALSE(FrIsVisible(At(u"CharCreateNoChar")));
    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Newcomer"});     // who has never been anywhere
    Wait();
    EXPECT_EQ(Info(), "Newcomer | Druid | Adventurer | The Broken Crown | Level 1");

    TakeHeard();
    Click(At(u"Logout"));
    EXPECT_EQ(TakeHeard(), "0UiChLogOutWanted");
}

// The screen is off while the player is asked for the kind of a new one.
TEST_F(UiChSelectTest, WhoeverMakesNoNewCharacterHasTheOldOneChosen)
{
    AddCharacter(u"Mira Vale", 1, 12);
    OpenList();
    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Mira Vale"});
    Wait();
    TakeHeard();
    Click(At(u"CharCreate"));
    EXPECT_EQ(TakeHeard(), "0UiChCreateWanted");
    FrEnable(m_opened, false);
    FrEnable(m_opened, true);
    EXPECT_TRUE(FrIsEnabled(At(u"Play")));
}

TEST_F(UiChSelectTest, PlacesThatAreBoughtAppearAtOnce)
{
    AddCharacter(u"Mira Vale", 1, 12);
    OpenList();
    constexpr uint8_t TWO_MORE[] = {1, 0, 4, 0};
    GcAccountSetFeatures(TWO_MORE);
    TakeHeard();
    Arrives(GcMasksNotice{});
    EXPECT_EQ(TakeHeard(), "0UiChListed 0UiChListed");
    Arrives(GcMasksNotice{});
    EXPECT_EQ(TakeHeard(), "");
}

TEST_F(UiChSelectTest, ArrowKeysLeadAcrossFreePlaces)
{
    AddCharacter(u"Borin", 6, 3);
    OpenList();
    const FrameId cards = FrGetChild(At(u"Selector"), 0);
    for (int free = 0; free < 3; ++free)
    {
        FrSendMessage(cards, FrKeyDownMsg{KEY_LEFT});
        EXPECT_FALSE(FrIsVisible(At(u"Play")));
    }
    FrSendMessage(cards, FrKeyDownMsg{KEY_LEFT});
    EXPECT_TRUE(FrIsVisible(At(u"Play")));
}

TEST_F(UiChSelectTest, ServersThatTellNonsenseHarmNobody)
{
    GcCharacterSummary& huge = AddCharacter(u"Aldo", 1, 1);
    huge.size = ~0u;
    std::memset(huge.data, 0xFF, sizeof huge.data);
    GcCharacterSummary& odd = AddCharacter(u"Bert", 15, 31);
    odd.status = 12345;
    AddCharacter(u"Carl", 1, 1).flag = 3600;     // deleted
    OpenList();
    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Aldo"});
    Wait();
    EXPECT_EQ(Info(), "Aldo | This character can't be shown.");
    FrSendMessage(m_opened, UiChSelectPlayMsg{u"Bert"});     // an error, and no game
    Wait();
    EXPECT_EQ(TakeHeard().find("UiPlayWanted"), std::string::npos);
    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Nobody"});
    Wait();
    Arrives(GcSelectQueryReply{0, ~0u});
}

// --- Dialogs; what they ask for goes to the server from the screen ---

TEST_F(UiChSelectTest, DeletesOnlyWhoseNameWasTyped)
{
    constexpr uint32_t TYPED = 1, DELETE_IT = 2;
    Open(UiChDeleteProc, 0, UiChNameParam{u"mira vale"});     // as an odd server wrote it
    Type(At(TYPED), u"Mira Val");
    EXPECT_FALSE(FrIsEnabled(At(DELETE_IT)));
    Type(At(TYPED), u"e ");
    EXPECT_TRUE(FrIsEnabled(At(DELETE_IT)));
    Click(At(DELETE_IT));
    EXPECT_EQ(TakeHeard(), "0UiChDeleteWanted");
    EXPECT_FALSE(FrIsValid(m_opened));
}

TEST_F(UiChSelectTest, ADeletedCharacterLeavesTheOthersWhereTheyAre)
{
    constexpr uint32_t WAIT = 24;
    for (const char16_t* name : {u"Aldo Hill", u"Bert Hill", u"Carl Hill"})
        AddCharacter(name, 1, 1);
    OpenList();
    UiWaitFor(m_opened, WAIT, GcEvent::CHARACTER_FLAG, GcKind::CHARACTER_FLAG);
    GcAccountFindCharacter(u"Aldo Hill")->flag = 3600;
    PrSetString(PR_STRING_SECURITY_CHARACTER, u"Aldo Hill");
    TakeHeard();
    Arrives(GcCharacterReply{.name = u"Aldo Hill"});
    EXPECT_TRUE(FrIsEnabled(m_opened));
    EXPECT_NE(TakeHeard().find("UiChDeleted"), std::string::npos);
    const auto list = UiChOrderList(UiChSort::BY_HAND, 4);
    EXPECT_EQ(std::u16string_view(list[0].name), u"");
    EXPECT_EQ(std::u16string_view(list[1].name), u"Bert Hill");
    EXPECT_EQ(std::u16string_view(PrGetString(PR_STRING_SECURITY_CHARACTER)), u"Bert Hill");
}

TEST_F(UiChSelectTest, WhatWasGivenUpAndHappensAllTheSameIsSeen)
{
    for (const char16_t* name : {u"Aldo Hill", u"Bert Hill"})
        AddCharacter(name, 1, 1);
    OpenList();
    GcAccountFindCharacter(u"Aldo Hill")->flag = 3600;
    Arrives(GcCharacterReply{.name = u"Aldo Hill"});
    EXPECT_EQ(std::u16string_view(UiChOrderList(UiChSort::BY_HAND, 4)[0].name), u"");
    StrCopyW(GcAccountFindCharacter(u"Bert Hill")->name, u"Carl Hill", GC_CHARACTER_NAME_SIZE);
    Arrives(GcRenameReply{.newName = u"Carl Hill", .oldName = u"Bert Hill"});
    EXPECT_NE(Info().find("Carl Hill"), std::string::npos);
    AddCharacter(u"Dora Hill", 1, 1);     // the account's list came anew
    Arrives(GcLoginReply{});
    EXPECT_NE(Read(At(u"SlotCount")).find("2"), std::string::npos) << Read(At(u"SlotCount"));
}

TEST_F(UiChSelectTest, WhoeverHadToLogInAgainPlaysWithoutAnotherClick)
{
    constexpr uint32_t PLAY_WAIT = 25;
    for (const bool isGone : {false, true})     // deleted by another client, and so no longer in the list
    {
        SCOPED_TRACE(isGone);
        for (const char16_t* name : {u"Aldo Hill", u"Bert Hill"})
            AddCharacter(name, 1, 1);
        StrCopyW(GcGetAccount().characterName, u"Bert Hill", GC_CHARACTER_NAME_SIZE);
        OpenList();
        FrSendMessage(m_opened, UiChSelectChooseMsg{u"Aldo Hill"});
        Wait();
        Click(At(u"Play"));
        if (isGone)
        {
            GcAccountFindCharacter(u"Aldo Hill")->flag = 3600;
            GcAccountForgetDeleted(u"Aldo Hill");
        }
        else
            StrCopyW(GcGetAccount().characterName, u"Aldo Hill", GC_CHARACTER_NAME_SIZE);     // by the log-in
        Arrives(GcLoginReply{});
        TakeHeard();
        FrNotifyParent(At(PLAY_WAIT), UiWaitFailed{GC_CONNECTION_ENDS, true});
        EXPECT_EQ(TakeHeard().find("UiPlayWanted") == std::string::npos, isGone) << "nobody plays somebody else";
    }
}

// Or else the player would be offered them again and again.
TEST_F(UiChSelectTest, WhomAnotherClientHasRenamedOrDeletedLeavesTheList)
{
    AddCharacter(u"Aldo Hill", 1, 1);
    OpenList();
    const auto asksForList = [](const auto& reply)
    {
        Arrives(reply);
        const bool asks = GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::LOGIN));
        GcRequestDestroyAll();
        return asks;
    };
    EXPECT_TRUE(asksForList(GcSelectCharacterReply{.result = RESULT_CHARACTER_IS_GONE}));
    EXPECT_TRUE(asksForList(GcCharacterReply{.result = RESULT_CHARACTER_IS_GONE}));
    EXPECT_TRUE(asksForList(GcRenameReply{.result = RESULT_CHARACTER_IS_GONE}));
    EXPECT_FALSE(asksForList(GcCharacterReply{.result = RESULT_CHARACTER_IS_IN_GAME}));
}

// Whoever leaves the field empty finds it so again.
TEST_F(UiChSelectTest, TheLogInScreenKeepsNobodyOfAnotherAccount)
{
    AddCharacter(u"Aldo Hill", 1, 1);
    AddCharacter(u"Bert Hill", 1, 1);
    constexpr const char16_t* CASES[][2] = {{u"Old Friend", u"Aldo Hill"}, {u"Bert Hill", u"Bert Hill"}, {u"", u""}};
    for (const auto& [before, after] : CASES)
    {
        PrSetString(PR_STRING_SECURITY_CHARACTER, before);
        OpenList();
        EXPECT_EQ(std::u16string_view(PrGetString(PR_STRING_SECURITY_CHARACTER)), after);
    }
}

TEST_F(UiChSelectTest, WhoNeedsANewNameIsAskedForItBeforePlaying)
{
    constexpr uint32_t NEEDS_NAME = 107, DIALOG = 20, RENAME = 1, NEW_NAME = 4, WAIT = 2;
    AddCharacter(u"Mira Vale", 1, 12).status = NEEDS_NAME;
    OpenList();
    FrSendMessage(m_opened, UiChSelectPlayMsg{u"Mira Vale"});
    Wait();
    EXPECT_FALSE(FrIsEnabled(At(DIALOG, RENAME)));
    Type(At(DIALOG, NEW_NAME, 0), u"Mira Hill");
    EXPECT_TRUE(FrIsEnabled(At(DIALOG, RENAME)));

    UiWaitFor(At(DIALOG), WAIT, GcEvent::RENAME_CHARACTER, GcKind::RENAME_CHARACTER);
    StrCopyW(GcAccountFindCharacter(u"Mira Vale")->name, u"Mira Hill", GC_CHARACTER_NAME_SIZE);
    PrSetString(PR_STRING_SECURITY_CHARACTER, u"Mira Vale");
    TakeHeard();
    Arrives(GcRenameReply{.newName = u"Mira Hill", .oldName = u"Mira Vale"});
    EXPECT_NE(TakeHeard().find("UiChRenamed"), std::string::npos);
    EXPECT_EQ(Info().substr(0, 9), "Mira Hill");
    EXPECT_EQ(std::u16string_view(PrGetString(PR_STRING_SECURITY_CHARACTER)), u"Mira Hill");
}

TEST_F(UiChSelectTest, AnOfferIsAsLargeAsWhatTheServerWantsShown)
{
    const struct
    {
        uint32_t flags;
        FrArea size;
    } cases[] = {{0, {160, 256}}, {0x20, {244, 256}}, {0x4, {263, 392}}};
    GcAccountSetMasks({0, 0});     // no chapter
    Open(UiStoreOfferProc);
    for (const auto& [flags, size] : cases)
    {
        FrSendMessage(m_opened, UiStoreOfferFlagsMsg{flags});
        EXPECT_EQ(FrMeasure(m_opened), size) << flags;
    }
}
