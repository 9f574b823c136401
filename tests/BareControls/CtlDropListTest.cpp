#include "Ui/BareControls/CtlDropList.h"
#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlList.h"

namespace
{
class CtlDropListTest : public ControlsTest
{
protected:
    // Bridge, Valley, Castle and Bay, with their numbers as values.
    FrameId AddList(const Rect& rect = {0, 500, 200, 520})
    {
        const FrameId list = Add(CtlDropListProc, rect, FR_STYLE_TAB_STOP);
        for (uint32_t text = 0; text < 4; ++text)
            CtlDropListAddItem(list, Coded(text), text);
        TakeHeard();
        return list;
    }
    static FrameId GetPopup(FrameId list) { return FrGetChild(list, 0); }
    static Vec2 GetRowPlace(FrameId list, int32_t row)
    {
        const FrameId popup = GetPopup(list);
        for (float y = 0; y < SIDE; ++y)
            if (FrSendMessage(popup, CtlListHitMsg{{50, y}, -1, -1}).row == row)
                return FrMapPoint(popup, {50, y});
        ADD_FAILURE() << "no such row: " << row;
        return {};
    }
    static std::u16string GetRowText(FrameId list, int32_t row)
    {
        return FrSendMessage(GetPopup(list), CtlListGetCellMsg{row, 0, {u""}}).cell.text;
    }
    static int32_t GetLitRow(FrameId list) { return FrSendMessage(GetPopup(list), CtlListGetSelectedMsg{}).row; }
    static bool IsBehind(const CtlDropListEntry& a, const CtlDropListEntry& b)
    {
        return std::u16string_view(a.text) > b.text;
    }
};
}

TEST_F(CtlDropListTest, KeysOpenMoveAndClose)
{
    const FrameId list = AddList();
    FrSetKeyFocus(list);
    EXPECT_EQ(CtlDropListGetChosen(list), -1);
    struct Step
    {
        uint32_t key;
        int32_t chosen;
        const char* heard;
    };
    constexpr Step STEPS[] = {
        {KEY_UP, -1, ""},
        {KEY_DOWN, -1, "0CtlDropListOpened"},
        {KEY_UP, 3, "0CtlChanged"},
        {KEY_DOWN, 3, ""},
        {KEY_LEFT, 2, "0CtlChanged"},
        {KEY_ENTER, 2, "0CtlDropListClosed"},
        {KEY_RIGHT, 2, "0CtlDropListOpened"},
        {KEY_RIGHT, 3, "0CtlChanged"},
        {KEY_ESCAPE, 3, "0CtlDropListClosed"},
    };
    for (const Step& step : STEPS)
    {
        Press(step.key);
        Show();
        EXPECT_EQ(CtlDropListGetChosen(list), step.chosen) << &step - STEPS;
        EXPECT_EQ(TakeHeard(), step.heard) << &step - STEPS;
    }
}

// Those of windows that are played beside aren't stops of Tab.
TEST_F(CtlDropListTest, KeysChooseFromAListThatTheMouseHasOpened)
{
    const FrameId other = Add(CtlDefControlProc, {0, 300, 200, 320}, FR_STYLE_TAB_STOP),
                  list = Add(CtlDropListProc, {0, 500, 200, 520});
    for (uint32_t text = 0; text < 4; ++text)
        CtlDropListAddItem(list, Coded(text), text);
    FrSetKeyFocus(other);
    Click(20, 510);
    ASSERT_TRUE(CtlDropListIsOpen(list));
    Press(KEY_DOWN);
    EXPECT_EQ(CtlDropListGetChosen(list), 0);
    Press('V', 1 << KEY_SHIFT);
    EXPECT_EQ(CtlDropListGetChosen(list), 1);
    FrTimerAdvance(1.5f);
    Press('C');
    const int32_t chosen = CtlDropListGetChosen(list);
    EXPECT_EQ(chosen, 2);
    Press(KEY_ENTER);
    EXPECT_FALSE(CtlDropListIsOpen(list));
    Press(KEY_DOWN);
    EXPECT_FALSE(CtlDropListIsOpen(list));
    EXPECT_EQ(CtlDropListGetChosen(list), chosen);

    // So does the one that its owner opens, when it has waited for something.
    FrSendMessage(list, CtlDropListOpenMsg{});
    Press(KEY_DOWN);
    EXPECT_EQ(CtlDropListGetChosen(list), chosen + 1);
    Press(KEY_ENTER);
    EXPECT_FALSE(CtlDropListIsOpen(list));
}

TEST_F(CtlDropListTest, TypedLettersFindAnEntry)
{
    const FrameId list = AddList();
    FrSetKeyFocus(list);
    Press(KEY_DOWN);
    constexpr uint32_t SHIFT = 1 << KEY_SHIFT;
    Press('B');
    EXPECT_EQ(CtlDropListGetChosen(list), 0);
    for (const uint32_t key : {KEY_SHIFT, KEY_F1, KEY_HOME})
        Press(key);
    Press('A', SHIFT);
    EXPECT_EQ(CtlDropListGetChosen(list), 3);
    FrTimerAdvance(1.5f);
    Press('C');
    EXPECT_EQ(CtlDropListGetChosen(list), 2);
    Press('V');
    EXPECT_EQ(CtlDropListGetChosen(list), 2) << "nothing begins with CV";
}

TEST_F(CtlDropListTest, KeysPassEntriesThatCantBeChosen)
{
    const FrameId list = Add(CtlDropListProc, {0, 500, 200, 520}, FR_STYLE_TAB_STOP);
    for (const uint32_t text : {3, 0, 1, 2, 3})
        (text % 2 ? CtlDropListAddItemB : CtlDropListAddItem)(list, Coded(text), 0);
    FrSetKeyFocus(list);
    Press(KEY_DOWN);
    struct Step
    {
        uint32_t key;
        int32_t chosen;
    };
    for (const Step& step :
         std::initializer_list<Step>{{KEY_DOWN, 1}, {KEY_UP, 1}, {KEY_DOWN, 3}, {KEY_DOWN, 3}, {'V', 3}, {KEY_LEFT, 1}})
    {
        Press(step.key);
        EXPECT_EQ(CtlDropListGetChosen(list), step.chosen) << step.key;
    }
}

TEST_F(CtlDropListTest, TheMouseChoosesARow)
{
    const FrameId list = AddList();
    CtlDropListAddItemB(list, Coded(0), 9);
    Move(20, 510);
    Down();
    Show();
    EXPECT_EQ(TakeHeard(), "0CtlDropListOpened");
    const Vec2 second = GetRowPlace(list, 1), barred = GetRowPlace(list, 4);
    Move(barred.x, barred.y);
    Up();
    EXPECT_TRUE(CtlDropListIsOpen(list)) << "the row can't be chosen";
    Move(second.x, second.y);
    EXPECT_EQ(GetLitRow(list), 1);
    Down();
    Up();
    EXPECT_EQ(CtlDropListGetChosen(list), 1);
    EXPECT_EQ(TakeHeard(), "0CtlChanged 0CtlDropListClosed");

    // In one go.
    Move(20, 510);
    Down();
    Show();
    const Vec2 first = GetRowPlace(list, 0);
    Move(first.x, first.y);
    Up();
    EXPECT_EQ(CtlDropListGetChosen(list), 0);
    EXPECT_FALSE(CtlDropListIsOpen(list));
    Click(20, 510);
    Show();
    Click(20, 510);
    EXPECT_FALSE(CtlDropListIsOpen(list));
}

// Frames hear where the mouse is whenever anything has moved, as names over heads do all the time.
TEST_F(CtlDropListTest, KeysChooseWhileTheMouseRestsOnARow)
{
    const FrameId list = AddList();
    Click(20, 510);
    Show();
    const Vec2 second = GetRowPlace(list, 1);
    Move(second.x, second.y);
    Press(KEY_UP);
    Add(CtlDefControlProc, {900, 0, 910, 10});
    EXPECT_EQ(CtlDropListGetChosen(list), 3);
    EXPECT_EQ(GetLitRow(list), 3);
}

TEST_F(CtlDropListTest, NothingIsChosenWhenTheMouseIsTakenAway)
{
    const FrameId list = AddList();
    Move(20, 510);
    Down();
    Show();
    const Vec2 second = GetRowPlace(list, 1);
    Move(second.x, second.y);
    for (const char* way : {"in one go with the press that opened it", "with a press of its own"})
    {
        m_user.LosePressed();
        EXPECT_EQ(CtlDropListGetChosen(list), -1) << way;
        EXPECT_TRUE(CtlDropListIsOpen(list)) << way;
        Down();
    }
    Up();
    EXPECT_EQ(CtlDropListGetChosen(list), 1);
}

// Also while the list is open: a click must take the entry that it hits.
TEST_F(CtlDropListTest, TheChoiceFollowsItsEntryWhenTheyAreSorted)
{
    const FrameId list = Add(CtlDropListProc, {0, 500, 200, 520});
    CtlDropListAddItem(list, Coded(2), 4);
    TextSetLanguage(LANGUAGE_GERMAN);
    for (uint32_t text = 0; text < 4; ++text)
        CtlDropListAddItem(list, Coded(text), text);
    CtlDropListChoose(list, 2);
    FrSendMessage(list, CtlDropListOpenMsg{});
    FrSendMessage(list, CtlDropListOrderMsg{IsBehind});
    StoreFile(LANGUAGE_GERMAN, TextWriteRecord(u"Bruecke") + TextWriteRecord(u"Tal") + TextWriteRecord(u"Schloss") +
                                   TextWriteRecord(u"Bucht"));
    TextUpdate(0);
    Show();

    constexpr uint32_t ORDER[] = {0, 3, 4, 2, 1};
    for (int32_t i = 0; i < 5; ++i)
    {
        EXPECT_EQ(CtlDropListGetValue(list, i), ORDER[i]);
        const std::u16string text = FrSendMessage(list, CtlDropListGetEntryMsg{i}).entry.text;
        EXPECT_TRUE(GetRowText(list, i) == text || ORDER[i] == 4) << "the row is in the present language";
    }
    EXPECT_EQ(CtlDropListGetChosen(list), 4);
    EXPECT_EQ(GetLitRow(list), 4);
}

TEST_F(CtlDropListTest, TheListOpensWhereThereIsRoom)
{
    for (const float y : {500.0f, 5.0f})
    {
        const FrameId list = AddList({0, y, 200, y + 20});
        FrSendMessage(list, CtlDropListOpenMsg{});
        Show();
        const FrMetrics popup = FrGetMetrics(GetPopup(list));
        EXPECT_EQ(popup.position.y, y == 500 ? -popup.size.height : 20);
        EXPECT_GT(popup.size.height, 4 * FrGetFontHeight(list) - 1);
        EXPECT_EQ(popup.size.width, 200);
        FrShow(list, 0);
        EXPECT_FALSE(CtlDropListIsOpen(list));
        FrDestroy(list);
    }
}

// A list that has room on neither side is cut, and the click that opens it chooses nothing.
TEST_F(CtlDropListTest, ALongListStaysBesideItsControl)
{
    for (const float y : {400.0f, 600.0f})
    {
        const FrameId list = AddList({0, y, 200, y + 20});
        for (int i = 0; i < 100; ++i)
            CtlDropListAddItem(list, Coded(0), 0);
        Click(20, y + 10);
        Show();
        EXPECT_TRUE(CtlDropListIsOpen(list));
        EXPECT_EQ(CtlDropListGetChosen(list), -1);
        const FrMetrics popup = FrGetMetrics(GetPopup(list));
        const float bottom = y + popup.position.y, top = bottom + popup.size.height;
        EXPECT_GT(popup.size.height, 300) << y;
        EXPECT_TRUE(bottom >= 0 && top <= SIDE && (top <= y || bottom >= y + 20)) << bottom << " to " << top;
        FrDestroy(list);
    }
}

TEST_F(CtlDropListTest, ItMayEndInEachOfItsNotes)
{
    for (int at = 0; at < 3; ++at)
    {
        const FrameId list = AddList();
        int note = 0;
        ControlsWindow::s_onNote = [&](const FrNotifyMsg&)
        {
            if (note++ == at)
                FrDestroyChildren(m_window);
        };
        FrSetKeyFocus(list);
        for (const uint32_t key : {KEY_DOWN, KEY_DOWN, KEY_ENTER})
            Press(key);
        EXPECT_FALSE(FrIsValid(list)) << at;
        ControlsWindow::s_onNote = nullptr;
    }
}
