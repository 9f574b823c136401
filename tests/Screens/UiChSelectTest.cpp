#include "Ui/Screens/Character/UiChSelect.h"

#include "GameControls/WindowFixture.h"
#include "Net/Client/GcApi.h"
#include "Ui/Screens/Character/UiChDelete.h"
#include "Ui/Screens/Character/UiChOrder.h"
#include "Ui/Screens/Character/UiChRename.h"
#include "Ui/Screens/Character/UiChSummary.h"

#include <cstring>

namespace
{
class UiChSelectTest : public WindowTest
{
protected:
    UiChSelectTest()
    {
        GcAccountReset();
        GcGetAccount().characters.Clear();
        GcAccountSetMasks({~0ull, ~0ull});
    }
    ~UiChSelectTest() override
    {
        GcGetAccount().characters.Clear();
        GcAccountReset();
    }

    static GcCharacterSummary& AddCharacter(const char16_t* name, uint32_t profession, uint32_t level,
                                            bool isPvp = false)
    {
        CharSummary summary = UiChSummaryReset(MapId{1});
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
    void OpenList() { Open(UiChSelectProc, 0, {}, {1000, 700}); }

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
    std::string Info() const { return Read(At(u"Info")); }
};
}

TEST_F(UiChSelectTest, ShowsWhoIsChosenAndWhatCanBeDone)
{
    AddCharacter(u"Mira Vale", 1, 12);
    AddCharacter(u"Borin", 6, 3);
    OpenList();
    EXPECT_FALSE(FrIsVisible(At(u"Play")));
    EXPECT_FALSE(FrIsEnabled(At(u"PlayNoChar")));
    EXPECT_FALSE(FrIsEnabled(At(u"CharDelete")));

    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Borin"});
    Settle();
    EXPECT_EQ(Info(), "Borin | Magus | Adventurer | The Broken Crown | Level 3 | In Willow Valley");
    EXPECT_TRUE(FrIsEnabled(At(u"Play")));
    EXPECT_FALSE(FrIsVisible(At(u"CharCreateNoChar")));

    TakeHeard();
    Click(At(u"Logout"));
    EXPECT_EQ(TakeHeard(), "0UiChLogOutWanted");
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
    Settle();
    EXPECT_EQ(Info(), "Aldo | This character can't be shown.");
    FrSendMessage(m_opened, UiChSelectPlayMsg{u"Bert"});     // an error, and no game
    Settle();
    EXPECT_EQ(TakeHeard().find("UiPlayWanted"), std::string::npos);
    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Nobody"});
    Settle();
    Arrives(GcSelectQueryReply{0, ~0u});
}

TEST_F(UiChSelectTest, DeletesOnlyWhoseNameWasTyped)
{
    AddCharacter(u"Mira Vale", 1, 12);
    AddCharacter(u"Borin", 6, 3);
    OpenList();
    FrSendMessage(m_opened, UiChSelectChooseMsg{u"Mira Vale"});
    Click(At(u"CharDelete"));
    constexpr uint32_t DIALOG = 15, TYPED = 1, DELETE_IT = 2;
    EXPECT_FALSE(FrIsEnabled(At(DIALOG, DELETE_IT)));
    Type(At(DIALOG, TYPED), u"mira val");
    EXPECT_FALSE(FrIsEnabled(At(DIALOG, DELETE_IT)));
    Type(At(DIALOG, TYPED), u"e ");
    EXPECT_TRUE(FrIsEnabled(At(DIALOG, DELETE_IT)));
    Click(At(DIALOG, DELETE_IT));
    EXPECT_FALSE(FrIsEnabled(m_opened));     // until the server has answered

    GcAccountFindCharacter(u"Mira Vale")->flag = 3600;
    TakeHeard();
    Arrives(GcCharacterReply{.name = u"Mira Vale"});
    EXPECT_TRUE(FrIsEnabled(m_opened));
    EXPECT_NE(TakeHeard().find("UiChDeleted"), std::string::npos);
    EXPECT_EQ(UiChOrderCollect().size(), 1u);
}

TEST_F(UiChSelectTest, WhoNeedsANewNameIsAskedForItBeforePlaying)
{
    constexpr uint32_t NEEDS_NAME = 107, DIALOG = 20, RENAME = 1, NEW_NAME = 4;
    AddCharacter(u"Mira Vale", 1, 12).status = NEEDS_NAME;
    OpenList();
    FrSendMessage(m_opened, UiChSelectPlayMsg{u"Mira Vale"});
    Settle();
    EXPECT_FALSE(FrIsEnabled(At(DIALOG, RENAME)));
    Type(At(DIALOG, NEW_NAME, 0), u"Mira Hill");
    EXPECT_TRUE(FrIsEnabled(At(DIALOG, RENAME)));
    Click(At(DIALOG, RENAME));
    StrCopyW(GcAccountFindCharacter(u"Mira Vale")->name, u"Mira Hill", GC_CHARACTER_NAME_SIZE);
    TakeHeard();
    Arrives(GcRenameReply{.newName = u"Mira Hill", .oldName = u"Mira Vale"});
    EXPECT_NE(TakeHeard().find("UiChRenamed"), std::string::npos);
    EXPECT_EQ(Info().substr(0, 9), "Mira Hill");
}
