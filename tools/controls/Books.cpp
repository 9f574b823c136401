#include "../Support/Pockets.h"
#include "Board.h"
#include "Client/Item/ItCli.h"
#include "Ui/Game/Book/BkMain.h"
#include "Ui/Game/Shared/Window/GmDrag.h"

namespace
{
constexpr uint32_t PAGES = 18, BOUND = 0b10'1011'0111, FIRST_PAGE_KEY = 20481;

// An open book of each kind: they share what is open, so there is a board for each.
class Library : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_server.Enter(InstanceKind::TOWN);
        const uint32_t row = in.Number();
        for (uint32_t page = 0; page < PAGES; ++page)
        {
            In::BookTexts texts{.row = row, .column = page, .texts = {}};
            constexpr uint32_t TITLES = 46600, STORIES = 46610, RIDDLES = 46620, DIFFERENT = 6;
            const uint32_t numbers[] = {TITLES, TITLES, STORIES, RIDDLES};
            for (size_t i = 0; i < std::size(numbers); ++i)
                texts.texts[i] = static_cast<const char16_t*>(CodedText(TextId{numbers[i] + page % DIFFERENT}));
            m_server.Say(texts);
        }
        const ItemId loose = m_pockets.Make({.name = u"Loose Page", .key = FIRST_PAGE_KEY + 3});
        m_pockets.Put(loose, Pockets::BACKPACK, LOOSE_SLOT);
        const ItemId book =
            m_pockets.Make({.type = ITEM_TYPE_BOOK,
                            .name = u"Tales of the Glass Harbor",
                            .modifier = ItemModifier::Word(MODIFIER_BOOK, row),
                            .secondModifier = ItemModifier::Word(MODIFIER_BOOK_PAGES, row == CIPHER ? 0 : BOUND)});
        m_pockets.Put(book, Pockets::BACKPACK, 0);
        FrCreate(Frame(), {.id = BOOK, .proc = &BkMainProc, .style = FR_STYLE_WINDOW});
        FrSendMessage(Child(BOOK), BkOpenMsg{book, FILE_ID_NONE});
        const FrArea size = FrMeasure(Child(BOOK));
        FrSetPlacement(Child(BOOK), {64, 40, 64 + size.width, 40 + size.height});
    }

    static constexpr uint32_t BOOK = 0, CIPHER = 3, LOOSE_SLOT = 1;

private:
    GameServer m_server;
    Pockets m_pockets{m_server};
};
constexpr FrRow<Library> ROWS[] = {FrOn<FrCreateMsg, &Library::Create>};
constinit const FrClass LIBRARY = {.rows = ROWS};

template <uint32_t ROW>
void Build(Board& board)
{
    board.Row(u"");
    const FrameId library = board.Add(LIBRARY, {700, 600}, 0, ROW);
    const auto book = [=] { return FrGetChild(FrGetChild(library, Library::BOOK), 0); };
    board.Play([](User& user) { user.Wait(3); });
    if (ROW == Library::CIPHER)
        board.Play("offered",
                   [=](User& user)
                   {
                       GmDragItem page = {ItCliOwnBagListItems(0)[Library::LOOSE_SLOT]};
                       FrSendMessage(book(), FrDropMsg{{{&FR_TYPE<GmDragItem>, &page}}});
                       user.Wait(5);
                   });
    if (ROW != 0)
        return;
    board.Play("missing",
               [=](User& user)
               {
                   user.Move(book(), {80, 281});     // the fourth page of the contents
                   user.Click();
                   user.Wait(3);
               });
    board.Play("turning",
               [=](User& user)
               {
                   user.Move(book(), {500, 20});
                   user.Press();
                   user.Move(book(), {330, 60});
                   user.Wait(1);
               });
    board.Play("page",
               [=](User& user)
               {
                   user.Move(book(), {60, 60});
                   user.Release();
                   user.Wait(2);
               });
}
const BoardEntry s_turning("book-turning", Build<0>), s_cipher("book-cipher", Build<Library::CIPHER>),
    s_grid("book-grid", Build<2>), s_sheet("book-sheet", Build<1>);
}
