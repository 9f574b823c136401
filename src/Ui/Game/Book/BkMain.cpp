#include "Ui/Game/Book/BkMain.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Events/PrefEvents.h"
#include "Ui/Game/Book/BkBook.h"
#include "Ui/Game/Book/BkViews.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr const FrClass* VIEWS[] = {&BkViewTurningProc, &BkView3dProc, &BkViewGridProc, &BkViewSheetProc};
static_assert(std::size(VIEWS) == size_t(BkKind::COUNT));

void PlaySound(FileId file)
{
    constexpr uint32_t BY_PLAYER = 4;
    if (file != FILE_ID_NONE)
        AvCharPlaySound(CharCliPlayerGetAgent(), file, BY_PLAYER);
}

class BkMain : public GmPlain
{
public:
    ~BkMain() override { BkSetOpen({}); }

    void Create()
    {
        FrIgnoreMouse(Frame());
        UpdateEscape();
    }
    void UpdateEscape() { UiCtlDlgUpdateEscape(Frame()); }
    void KeyDown(const FrKeyDownMsg& in)
    {
        if (in.key == KEY_ESCAPE)
            Close();
    }
    void Open(const BkOpenMsg& in)
    {
        if (!BkIsBook(in.book) || in.book == BkGet().item)
            return Close();
        PlaySound(in.soundFile);
        BkSetOpen(in.book);
        m_book = in.book;
        FrDestroy(Child(VIEW));
        FrCreate(Frame(), {.id = VIEW, .proc = VIEWS[BkGet().row->kind], .style = FR_STYLE_FILL | FR_STYLE_MEASURES});
        FrUpdateRect(Frame());
    }
    void Measure(FrMeasureMsg& in) { in.needed = FrMeasure(Child(VIEW), in); }
    void Refresh() override
    {
        if (m_book != ItemId{} && !ItCliItemIsPlaced(m_book))
            Close();
        else
            FrSendMessage(Child(VIEW), BkRefreshMsg{});
    }
    void Close() { FrClose(Frame()); }

    // --- What the player does ---
    void Act() { ItCliRequestBookOpen(BkGet().item); }
    void Remove(const BkRemoveWanted& in)
    {
        if (in.page > 0 && BkGet().Has(in.page))
            ItCliRequestBookPage(BkGet().item, in.page - 1, BAG_ANY, ~0u);
    }
    void Insert(const BkInsertWanted& in)
    {
        const BkBook book = BkGet();
        if (const ItemId loose = book.Loose(in.page); loose != ItemId{} && !book.Has(in.page))
            ItCliRequestBookItem(book.item, loose, in.page - 1);
    }

    // --- What the server tells ---
    void HearClosed(const BookClosed& in)
    {
        PlaySound(in.soundFile);
        Close();
    }
    void HearChanged(const ItemChanged& in)
    {
        if (in.item == m_book)
            Refresh();
    }

private:
    static constexpr uint32_t VIEW = 0;

    ItemId m_book{};
};
constexpr FrRow<BkMain> ROWS[] = {
    FrOn<FrCreateMsg, &BkMain::Create>,
    FrOn<FrKeyDownMsg, &BkMain::KeyDown>,
    FrOn<BkOpenMsg, &BkMain::Open>,
    FrOn<FrMeasureMsg, &BkMain::Measure>,
    FrHear<FlagChanged, &BkMain::UpdateEscape>,
    // what the player does
    FrFrom<0, BkCloseWanted, &BkMain::Close>,
    FrFrom<0, BkActionWanted, &BkMain::Act>,
    FrFrom<0, BkRemoveWanted, &BkMain::Remove>,
    FrFrom<0, BkInsertWanted, &BkMain::Insert>,
    // what the server tells
    FrHear<ItemPlaced, &BkMain::Later>,
    FrHear<ItemLeft, &BkMain::Later>,     // when it is only moved, it lies somewhere else by then
    FrHear<ItemChanged, &BkMain::HearChanged>,
    FrHear<BookClosed, &BkMain::HearClosed>,
};
}

constinit const FrClass BkMainProc = {.rows = ROWS};
