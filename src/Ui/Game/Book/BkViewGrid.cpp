#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Book/BkArt.h"
#include "Ui/Game/Book/BkBook.h"
#include "Ui/Game/Book/BkViews.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constexpr float TILE = 64;
constexpr uint32_t COLUMNS = 3;

// --- A page, which can be dragged out ---

class Tile : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_page = in.Number();
        FrCreate(Frame(),
                 {.id = PICTURE, .proc = &BkPagePictureProc, .style = FR_STYLE_FILL, .parameter = BkPicture{m_page}});
        Refresh();
    }
    void Refresh()
    {
        constexpr float MISSING = 0.5f;
        const BkBook book = BkGet();
        const bool has = book.Has(m_page);
        FrSendMessage(Child(PICTURE), BkRefreshMsg{});
        FrSetAlpha(Frame(), has ? 1 : MISSING);
        if (has)
            UiTipSetText(Frame(), BkGetTitle(m_page));
        else if (const ItemId loose = book.Loose(m_page); loose != ItemId{})
            FrTipSet(Frame(), &GmTipItemProc, GmTipItemParam{IdNumber(loose)});
        else
            FrTipClear(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 8;
        if (in.Has(LAYER))
            GmCellAdd(Frame(), ART_BOOK_TILE, 0, in.rect, LAYER);
    }
    void Press(const FrPressMsg& in)
    {
        const BkBook book = BkGet();
        const ConstBookPage* entry = book.Entry(m_page);
        if (entry && book.Has(m_page) && entry->flags & BK_PAGE_REMOVABLE)
            m_drag.Press(in);
    }
    void Move(const FrMouseMoveMsg& in)
    {
        if (m_drag.Starts(in))
            m_drag.Begin(Frame(), GmDragPage{BkGet().item, m_page - 1},
                         {&BkPagePictureProc, {TILE, TILE}, BkPicture{m_page}});
    }
    void Release(const FrReleaseMsg& in) { m_drag.Release(in); }
    void Carry(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag() { m_drag.End(Frame()); }

private:
    static constexpr uint32_t PICTURE = 0;

    uint32_t m_page = 0;
    GmDragSource m_drag;
};
constexpr FrRow<Tile> TILE_ROWS[] = {
    FrOn<FrCreateMsg, &Tile::Create>,  FrOn<BkRefreshMsg, &Tile::Refresh>, FrOn<FrBuildMsg, &Tile::Build>,
    FrOn<FrPressMsg, &Tile::Press>,    FrOn<FrMouseMoveMsg, &Tile::Move>,  FrOn<FrReleaseMsg, &Tile::Release>,
    FrOn<FrDragMoveMsg, &Tile::Carry>, FrOn<FrDragEndMsg, &Tile::EndDrag>,
};
constinit const FrClass BkTileProc = {.rows = TILE_ROWS};

// --- The grid ---

class ViewGrid : public CtlInstance
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        Refresh();
    }
    void Dress()
    {
        UiCtlDlgDress(Frame(), BkGetName(), UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION | UI_CTL_DLG_KEEPS_STILL);
    }
    void Refresh()
    {
        const uint32_t count = BkGet().Count();
        for (uint32_t page = 1; page < std::max(count, m_count); ++page)
            if (page >= count)
                FrDestroy(Child(page));
            else if (const FrameId tile = Child(page); FrIsValid(tile))
                FrSendMessage(tile, BkRefreshMsg{});
            else
                FrCreate(Frame(), {.id = page, .proc = &BkTileProc, .parameter = page});
        m_count = count;
        FrInvalidateRect(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 2;     // over the window's own body
        if (in.Has(LAYER))
            GmCellAdd(Frame(), ART_BOOK_GRID, 0, in.rect, LAYER, 0.5f);
    }
    void Place(const FrLayoutMsg& in)
    {
        const float edge = (in.width - TILE * COLUMNS) / 2;
        for (uint32_t page = 1; page < m_count; ++page)
        {
            const float x = edge + TILE * static_cast<float>((page - 1) % COLUMNS);
            const float top = in.height - edge - TILE * static_cast<float>((page - 1) / COLUMNS);
            FrSetPlacement(Child(page), {x, top - TILE, x + TILE, top});
        }
    }
    void Measure(FrMeasureMsg& in) { in.needed = {256, 256}; }
    FrFlow Close(FrCloseMsg& in)
    {
        in.veto = true;     // the window closes with it
        FrNotifyParent(Frame(), BkCloseWanted{});
        return FrFlow::STOP;
    }

    void Judge(FrDragOverMsg& in) { in.answer = FindPage(in) ? GM_DRAG_PUT : GM_DRAG_REFUSED; }
    void Drop(const FrDropMsg& in)
    {
        if (const uint32_t page = FindPage(in))
            FrNotifyParent(Frame(), BkInsertWanted{page});
    }

private:
    // That is missing, and would come from the item.
    static uint32_t FindPage(const FrAnyMsg& what)
    {
        const GmDragItem* item = what.As<GmDragItem>();
        const uint32_t page = item ? BkFindPageOfItem(item->item) : 0;
        return page && !BkGet().Has(page) ? page : 0;
    }

    uint32_t m_count = 0;
};
constexpr FrRow<ViewGrid> ROWS[] = {
    FrOn<FrCreateMsg, &ViewGrid::Create>, FrOn<FrReadyMsg, &ViewGrid::Dress>,    FrOn<BkRefreshMsg, &ViewGrid::Refresh>,
    FrOn<FrBuildMsg, &ViewGrid::Build>,   FrOn<FrLayoutMsg, &ViewGrid::Place>,   FrOn<FrMeasureMsg, &ViewGrid::Measure>,
    FrOn<FrCloseMsg, &ViewGrid::Close>,   FrOn<FrDragOverMsg, &ViewGrid::Judge>, FrOn<FrDropMsg, &ViewGrid::Drop>,
};
}

constinit const FrClass BkViewGridProc = {.rows = ROWS};
