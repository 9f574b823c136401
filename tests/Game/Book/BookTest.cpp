#include "../../../tools/Support/Pockets.h"
#include "GameControls/WindowFixture.h"
#include "Ui/Game/Book/BkMain.h"
#include "Ui/Game/Book/BkTurn.h"
#include "Ui/Game/Shared/Item/InvSlot.h"

#include <random>

namespace
{
constexpr float STEP = 1 / 60.0f;

void Rest(BkTurn& turn)
{
    for (int i = 0; i < 2000 && !turn.IsStill(); ++i)
        turn.Update(STEP);
    turn.Update(STEP);
}
}

TEST(BkTurnTest, PagesTurnWhenTheyWerePulledFarEnough)
{
    struct Case
    {
        const char* what;
        int32_t from;
        Vec2 grab, release;
        int32_t to;
    };
    constexpr Case CASES[] = {
        {"a click on the right corner", 2, {500, 10}, {500, 10}, 3},
        {"a click on the left corner", 2, {10, 440}, {10, 440}, 1},
        {"a click on the right side", 2, {400, 200}, {400, 200}, 2},
        {"a page that falls back", 2, {500, 10}, {333, 10}, 2},
        {"one that goes on", 2, {500, 10}, {332, 10}, 3},
        {"back, not far enough", 2, {10, 10}, {179, 200}, 2},
        {"back", 2, {10, 10}, {180, 200}, 1},
        {"before the first one", 0, {10, 10}, {500, 10}, 0},
        {"behind the last one", 4, {500, 10}, {10, 10}, 4},
    };
    for (const Case& c : CASES)
    {
        BkTurn turn;
        turn.SetCount(5);
        turn.GoTo(static_cast<uint32_t>(c.from), true);
        turn.Grab(c.grab, 0);
        turn.Drag(c.release);
        for (int i = 0; i < 10; ++i)
            turn.Update(STEP);
        turn.Release(c.release, 100);
        Rest(turn);
        EXPECT_EQ(turn.Current(), c.to) << c.what;
    }
}

// Else the shade would vanish at once when the page has turned.
TEST(BkTurnTest, ThePageLiesFlatAtBothEndsOfItsWay)
{
    EXPECT_EQ(BkFoldAlpha(0), 0);
    EXPECT_EQ(BkFoldAlpha(52), 0.5f);
    EXPECT_EQ(BkFoldAlpha(256), 1);
    EXPECT_EQ(BkFoldAlpha(460), 0.5f);
    EXPECT_EQ(BkFoldAlpha(BK_WIDTH), 0);
}

TEST(BkTurnTest, AlwaysRestsOnAPageThatExists)
{
    BkTurn turn;
    std::mt19937 random{3};
    const auto pick = [&](uint32_t count) { return static_cast<uint32_t>(random() % count); };
    uint32_t count = 19, now = 0;
    turn.SetCount(count);
    for (int i = 0; i < 20000; ++i)
    {
        const Vec2 point = {static_cast<float>(pick(560)) - 24, static_cast<float>(pick(490)) - 20};
        now += pick(400);
        switch (pick(9))
        {
        case 0:
            turn.Grab(point, now);
            break;
        case 1:
            turn.Drag(point);
            break;
        case 2:
            turn.Release(point, now);
            break;
        case 3:
            turn.JumpTo(pick(24));
            break;
        case 4:
            if (pick(20) == 0)
                turn.SetCount(count = 1 + pick(19));
            break;
        default:
            turn.Update(STEP * static_cast<float>(pick(20)));
        }
        const auto last = static_cast<int32_t>(count) - 1;
        ASSERT_TRUE(turn.Current() >= 0 && turn.Current() <= last && turn.TurningTo() <= last) << "after step " << i;
    }
    turn.Release({}, now);
    Rest(turn);
    EXPECT_TRUE(turn.IsStill());
    EXPECT_EQ(turn.TurningTo(), -1);
}

namespace
{
class BookTest : public WindowTest
{
protected:
    static FrameId FindText(FrameId frame, std::string_view text)
    {
        if (FrIsVisible(frame) && Read(frame) == text)
            return frame;
        for (const FrameId child : FrGetChildren(frame))
            if (const FrameId found = FindText(child, text); found != FrameId{})
                return found;
        return {};
    }

    GameServer m_server;
    Pockets m_pockets{m_server};
};
}

TEST_F(BookTest, TheContentsLeadToAPageThatIsMissingAndItsWordsPutItIn)
{
    constexpr uint32_t TALES = 0, PAGE = 4, PAGE_KEY = 20484;
    const ItemId page = m_pockets.Add({.name = u"Loose Page", .key = PAGE_KEY});
    In::BookTexts texts{.row = TALES, .column = PAGE - 1, .texts = {}};
    texts.texts[0] = texts.texts[1] = static_cast<const char16_t*>(CodedText(TEXT_CANCEL));
    m_server.Say(texts);
    const ItemId book = m_pockets.Add({.type = ITEM_TYPE_BOOK,
                                       .modifier = ItemModifier::Word(MODIFIER_BOOK, TALES),
                                       .secondModifier = ItemModifier::Word(MODIFIER_BOOK_PAGES, 1)});
    const FrameId window = Open(BkMainProc, FR_STYLE_WINDOW, {}, {BK_WIDTH, BK_HEIGHT});
    FrSendMessage(window, BkOpenMsg{book, FILE_ID_NONE});
    Settle();
    for (int time = 0; time < 2; ++time)
    {
        EXPECT_EQ(Read(window).find("missing"), std::string::npos);
        Click(FindText(window, "Cancel"));
        m_user.Wait(5);
        Settle();
        EXPECT_NE(Read(window).find("missing"), std::string::npos) << Read(window);
        Click(FindText(window, "Click to put this page in."));
        EXPECT_EQ(GameServer::Sent<Out::BookInsertPage>().otherItem, page);
        Click(FrGetChild(FrGetChild(window, 0), 3));     // back to the contents
        m_user.Wait(5);
        Settle();
    }
}

TEST_F(BookTest, AnOfferedPageCanBePutInOrDraggedOutAgain)
{
    constexpr uint32_t CIPHER = 3, FIRST_PAGE_KEY = 20481;
    const ItemId page = m_pockets.Add({.name = u"Loose Page", .key = FIRST_PAGE_KEY});
    In::BookTexts texts{.row = CIPHER, .column = 0, .texts = {}};
    texts.texts[0] = static_cast<const char16_t*>(CodedText(TEXT_CANCEL));
    m_server.Say(texts);
    const ItemId book = m_pockets.Add({.type = ITEM_TYPE_BOOK,
                                       .modifier = ItemModifier::Word(MODIFIER_BOOK, CIPHER),
                                       .secondModifier = ItemModifier::Word(MODIFIER_BOOK_PAGES, 0)});
    const FrameId window = Open(BkMainProc, FR_STYLE_WINDOW, {}, {BK_WIDTH, BK_HEIGHT});
    FrSendMessage(window, BkOpenMsg{book, FILE_ID_NONE});
    const FrameId pocket = FrCreate(m_window, {.proc = &InvSlotProc});
    FrSetPlacement(pocket, {0, 0, 50, 60});
    FrSendMessage(pocket, InvSlotFlagsMsg{INV_SLOT_TAKES_ITEMS});
    const auto wait = [&]
    {
        m_user.Wait(5);
        Settle();
    };
    const auto isEmpty = [&] { return Read(window).find("Drop a page") != std::string::npos; };
    const auto dragTo = [&](FrameId to)
    {
        constexpr uint32_t PAGE = 2, PICTURE = 3;
        const FrameId picture = FrGetChild(FrGetChild(FrGetChild(FrGetChild(window, 0), PAGE), 0), PICTURE);
        m_user.Move(picture);
        m_user.Press();
        m_user.Move(picture, {2, 2});
        m_user.Move(to);
        m_user.Release();
        wait();
    };
    wait();
    EXPECT_TRUE(isEmpty());
    GmDragItem dragged = {page};
    FrSendMessage(FrGetChild(window, 0), FrDropMsg{{{&FR_TYPE<GmDragItem>, &dragged}}});
    wait();
    EXPECT_FALSE(isEmpty());
    Click(FindText(window, "Cancel"));     // its title
    EXPECT_EQ(GameServer::Sent<Out::BookInsertPage>().otherItem, page);
    wait();
    dragTo(window);
    EXPECT_FALSE(isEmpty()) << "the book has it already";
    dragTo(pocket);
    EXPECT_TRUE(isEmpty());
}

TEST_F(BookTest, ABookStaysOpenWhileItLiesInABag)
{
    const ItemId book =
        m_pockets.Add({.type = ITEM_TYPE_BOOK, .modifier = ItemModifier::Word(MODIFIER_BOOK, 0), .secondModifier = 0});
    const FrameId window = Open(BkMainProc, FR_STYLE_WINDOW, {}, {BK_WIDTH, BK_HEIGHT});
    FrSendMessage(window, BkOpenMsg{book, FILE_ID_NONE});
    m_pockets.Put(book, Pockets::POUCH, 3);
    m_user.Wait(0.1f);
    EXPECT_TRUE(FrIsValid(window));
    m_pockets.Take(book);
    m_user.Wait(0.1f);
    EXPECT_FALSE(FrIsValid(window));
}
