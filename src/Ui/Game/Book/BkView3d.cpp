#include "Base/rtl/Math.h"
#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Book/BkArt.h"
#include "Ui/Game/Book/BkBook.h"
#include "Ui/Game/Book/BkViews.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/GameControls/Ctl3dModel.h"
#include "Ui/GameControls/UiBackdrop.h"
#include "Ui/GameControls/UiCtlGroupHeader.h"

#include <algorithm>
#include <bit>

namespace
{
constexpr FrArea SIZE = {512, 490};
constexpr float LINE = 14;
constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;

// --- The page that is in the book, or what the one that lies on it would be ---

struct CipherPage
{
    uint32_t page = 0;
    ItemId offered{};     // that may become a page
};
FR_MESSAGE(6, BkOfferTaken);     // the player has taken it away again

// An offered page can be dragged out.
class OfferedPage : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr float MISSING = 0.5f;
        const auto& shown = in.Get<CipherPage>();
        const bool isOffered = shown.offered != ItemId{};
        m_item = shown.offered;
        FrCreate(Frame(), {.proc = &BkPagePictureProc,
                           .style = FR_STYLE_FILL,
                           .parameter = BkPicture{shown.page, false, true, isOffered}});
        FrSetAlpha(Frame(), isOffered ? 1 : MISSING);
    }
    void Measure(FrMeasureMsg& in) { in.needed = {64, 64}; }
    void Press(const FrPressMsg& in)
    {
        if (m_item != ItemId{})
            m_drag.Press(in);
    }
    void Move(const FrMouseMoveMsg& in)
    {
        constexpr FrArea PICTURE = {39, 48};
        if (m_drag.Starts(in))
            m_drag.Begin(Frame(), GmDragItem{m_item},
                         {&GmCtlItemImageProc, PICTURE,
                          GmItemImageParam{INV_IMAGE_DRAGGED, 0, IdNumber(m_item), GmItemKind::ITEM}});
    }
    void Release(const FrReleaseMsg& in) { m_drag.Release(in); }
    void Carry(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag(const FrDragEndMsg& in)
    {
        m_drag.End(Frame());
        if (in.answer != GM_DRAG_REFUSED)
            FrNotifyParent(Frame(), BkOfferTaken{});
    }

private:
    ItemId m_item{};
    GmDragSource m_drag;
};
constexpr FrRow<OfferedPage> OFFERED_ROWS[] = {
    FrOn<FrCreateMsg, &OfferedPage::Create>,   FrOn<FrMeasureMsg, &OfferedPage::Measure>,
    FrOn<FrPressMsg, &OfferedPage::Press>,     FrOn<FrMouseMoveMsg, &OfferedPage::Move>,
    FrOn<FrReleaseMsg, &OfferedPage::Release>, FrOn<FrDragMoveMsg, &OfferedPage::Carry>,
    FrOn<FrDragEndMsg, &OfferedPage::EndDrag>,
};
constinit const FrClass BkOfferedPageProc = {.rows = OFFERED_ROWS};

class Cipher : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_shown = in.Get<CipherPage>();
        const BkTexts texts = BkGetTexts(m_shown.page);
        const bool isOffered = m_shown.offered != ItemId{}, isBound = m_shown.page > 0 && !isOffered;
        CtlTextSetText(BkArtAddText(Frame(), TITLE, TXT_PAPER_HEADER_2, CTL_TEXT_CENTRE),
                       isBound ? BkGetTitle(m_shown.page) : BkGetName());
        FrCreate(Frame(), {.id = DIVIDER, .proc = &UiCtlSeparatorProc, .style = FR_STYLE_ARRANGED});
        const FrameId body = BkArtAddBody(Frame(), BODY);
        if (isBound)
            BkArtSetBody(body, texts.body);
        else
            BkArtSetBody(body, isOffered ? TextJoin(TEXT_BOOK_IN_CIPHER, TEXT_LINE_BREAK, texts.clue)
                                         : CodedText(TEXT_DROP_A_PAGE));
        if (!isBound)     // what the first page would show, as long as there is none
            FrCreate(Frame(), {.id = PICTURE,
                               .proc = &BkOfferedPageProc,
                               .style = FR_STYLE_ARRANGED,
                               .parameter = CipherPage{std::max(m_shown.page, 1u), m_shown.offered}});
        if (isOffered)
            FrCreate(Frame(),
                     {.id = ENTRY, .proc = &BkTocRowProc, .style = FR_STYLE_ARRANGED, .parameter = m_shown.page});
        if (isBound)
            FrCreate(Frame(), {.id = REMOVE,
                               .proc = &UiCtlBtnProc,
                               .style = CTL_BTN_ART | FR_STYLE_ARRANGED,
                               .parameter = TEXT_REMOVE_PAGE});
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (in.Has(LAYER))
            BkArtDrawSheet(Frame(), ART_BOOK_CIPHER, in.outer, LAYER);
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({24, 30, 30, 30}); }
    void Arrange(const FrLayoutMsg& in)
    {
        FrRoom all = in;
        Margins room(all);
        room.Place(Child(TITLE), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        room.Place(Child(DIVIDER), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        room.Place(Child(PICTURE), MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT);
        if (Child(ENTRY) != FrameId{})
        {
            room.Inset(MARGINS_TOP, LINE / 2);
            room.Place(Child(ENTRY), MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT);
            room.Inset(MARGINS_TOP, LINE / 2);
        }
        room.Place(Child(REMOVE), MARGINS_BOTTOM | MARGINS_CENTRE | MARGINS_CUT_HEIGHT);
        room.Place(Child(BODY), MARGINS_FILL);
    }
    void Insert() { FrNotifyParent(Frame(), BkInsertWanted{m_shown.page}); }
    void Remove() { FrNotifyParent(Frame(), BkRemoveWanted{m_shown.page}); }
    void TakeBack(const BkOfferTaken& in) { FrNotifyParent(Frame(), in); }

    enum : uint32_t
    {
        REMOVE,
        DIVIDER,
        BODY,
        PICTURE,
        TITLE,
        ENTRY
    };

private:
    CipherPage m_shown;
};
constexpr FrRow<Cipher> CIPHER_ROWS[] = {
    FrOn<FrCreateMsg, &Cipher::Create>,
    FrOn<FrBuildMsg, &Cipher::Build>,
    FrOn<FrMarginsMsg, &Cipher::GetMargins>,
    FrOn<FrLayoutMsg, &Cipher::Arrange>,
    FrFrom<Cipher::ENTRY, BkInsertWanted, &Cipher::Insert>,
    FrFrom<Cipher::ENTRY, BkPageWanted, &Cipher::Insert>,
    FrFrom<Cipher::REMOVE, CtlClicked, &Cipher::Remove>,
    FrFrom<Cipher::PICTURE, BkOfferTaken, &Cipher::TakeBack>,
};
constinit const FrClass BkTocCipherProc = {.rows = CIPHER_ROWS};

// --- The strip of paper between the cover and the page ---

void DrawStrip(FrameId frame, const FrBuildMsg& in, uint32_t layer)
{
    BkArtDrawSheet(frame, ART_BOOK_STRIP, in.outer, layer);
}
constinit const FrClass BkStripProc = {.rows = UI_BACKDROP<&DrawStrip>};

// --- The book ---

class View3d : public CtlInstance
{
public:
    void Create()
    {
        constexpr FileId BOOK{329762};
        const FrameId model = FrCreate(Frame(), {.id = MODEL, .proc = &Ctl3dModelProc, .style = FR_STYLE_VIEWPORT});
        FrIgnoreMouse(model);
        FrSendMessage(model, Ctl3dModelMsg{BOOK});
        FrSendMessage(model, Ctl3dModelEyeMsg{{0, 200, -39.5f}});     // up is down there
        FrSendMessage(model, Ctl3dModelTargetMsg{{0, 0, -39.5f}});
        FrSendMessage(model, Ctl3dModelLightMsg{{{1, -1, 1}, 0xFFFFFFFF, 0.75f, 0xFFFFFFFF, 0.4f}});
        FrSetPlacement(model, {0, 0, SIZE.width / 2, SIZE.height});
        FrSetDrawOrder(FrCreate(Frame(), {.id = PAGE, .proc = &BkClipProc}), 1);
        FrSetDrawOrder(FrCreate(Frame(), {.id = STRIP, .proc = &BkClipProc}), 1);
        FrSetPlacement(FrCreate(Child(STRIP), {.proc = &BkStripProc}), {0, 0, STRIP_WIDTH, BK_PAGE.height});
        FrSetDrawOrder(FrCreate(Frame(), {.id = CLOSE, .proc = &BkTurnButtonProc, .style = BK_BUTTON_FORWARD}), 2);
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        FrFade(Frame(), FR_FADE_JUMP, 0, 1, FADE_SECONDS);
        Open();
        Refresh();
    }
    void Measure(FrMeasureMsg& in) { in.needed = SIZE; }

    // Another page shows itself after the book has closed over the one before.
    void Refresh()
    {
        const BkBook book = BkGet();
        if (m_offered != ItemId{} && !ItCliItemIsPlaced(m_offered))
            m_offered = {};
        const auto bound = static_cast<uint32_t>(std::bit_width(book.bound));
        const CipherPage wanted = {bound ? bound : BkFindPageOfItem(m_offered), bound ? ItemId{} : m_offered};
        if (wanted.page == m_shown.page && wanted.offered == m_shown.offered && m_hasPage)
            return;
        m_shown = wanted;
        if (m_hasPage)
        {
            constexpr uint32_t SHUTS = 0x30502BC2, AT_ONCE = 4;
            FrSendMessage(Child(MODEL), Ctl3dModelSequenceMsg{SHUTS, AT_ONCE});
            m_opening.target = 0;
        }
        else
            ShowPage();
    }
    void Update(const FrTickMsg& in)
    {
        constexpr float CLOSED = 0.1f;
        if (m_opening.current == m_opening.target)
            return;
        SmoothValueUpdate(m_opening, in.seconds);
        if (m_opening.target == 0 && m_opening.current < CLOSED)
        {
            ShowPage();
            Open();
        }
        Place();
    }

    void Judge(FrDragOverMsg& in) { in.answer = Takes(in) ? GM_DRAG_PUT : GM_DRAG_REFUSED; }
    void Drop(const FrDropMsg& in)
    {
        if (!Takes(in))
            return;
        m_offered = in.As<GmDragItem>()->item;
        Refresh();
    }
    void TakeBack()
    {
        m_offered = {};
        Refresh();
    }
    void Close() { FrNotifyParent(Frame(), BkCloseWanted{}); }
    void Hear(const FrNotifyMsg& in)
    {
        if (in.As<BkOfferTaken>())
            TakeBack();
        else if (in.child == PAGE && in.type->code >= CTL_FIRST_NOTE)
            FrNotifyParent(Frame(), in);
    }

    enum : uint32_t
    {
        CLOSE,
        MODEL,
        PAGE,
        STRIP
    };

private:
    static constexpr float SMOOTHING = 1, FADE_SECONDS = 0.5f, STRIP_WIDTH = SIZE.width / 4;

    // Only while no page is in it.
    bool Takes(const FrAnyMsg& what) const
    {
        const GmDragItem* item = what.As<GmDragItem>();
        return item && BkGet().bound == 0 && item->item != m_offered && BkFindPageOfItem(item->item) > 0;
    }
    void Open()
    {
        m_opening = {SMOOTHING, 0.1f, 1, 0};
        Place();
    }
    void ShowPage()
    {
        FrDestroyChildren(Child(PAGE));
        FrSetPlacement(FrCreate(Child(PAGE), {.proc = &BkTocCipherProc, .parameter = m_shown}),
                       {0, 0, BK_PAGE.width, BK_PAGE.height});
        m_hasPage = true;
    }
    void Place()
    {
        // The page comes out first, then the strip between it and the cover.
        constexpr float BELOW = 20, CLOSE_INSET = 60, LEAST_STRIP = 0.1f, PAGE_PART = 0.75f;
        const float open = std::clamp(m_opening.current, 0.0f, 1.0f);
        const float strip = std::max(open - PAGE_PART, 0.0f) / (1 - PAGE_PART);
        const float width = BK_PAGE.width * std::min(open / PAGE_PART, 1.0f);
        const float x = STRIP_WIDTH * (1 + strip) - 1;
        FrShow(Child(STRIP), strip >= LEAST_STRIP);
        FrSetPlacement(Child(STRIP), {STRIP_WIDTH, BELOW, x + 1, BELOW + BK_PAGE.height});
        FrSetChildOffset(Child(STRIP), {x + 1 - 2 * STRIP_WIDTH, 0});
        FrSetPlacement(Child(PAGE), {x, BELOW, x + width, BELOW + BK_PAGE.height});
        FrSetChildOffset(Child(PAGE), {width - BK_PAGE.width, 0});
        FrSetPlacement(Child(CLOSE), {x + width - CLOSE_INSET, 440, x + width - CLOSE_INSET + 64, 476});
    }

    SmoothValue m_opening{SMOOTHING};
    CipherPage m_shown;
    ItemId m_offered{};
    bool m_hasPage = false;
};
constexpr FrRow<View3d> ROWS[] = {
    FrOn<FrCreateMsg, &View3d::Create>,
    FrOn<FrMeasureMsg, &View3d::Measure>,
    FrOn<BkRefreshMsg, &View3d::Refresh>,
    FrHear<FrTickMsg, &View3d::Update>,
    FrOn<FrDragOverMsg, &View3d::Judge>,
    FrOn<FrDropMsg, &View3d::Drop>,
    FrFrom<View3d::CLOSE, CtlClicked, &View3d::Close>,
    FrOn<FrNotifyMsg, &View3d::Hear>,
};
}

constinit const FrClass BkView3dProc = {.rows = ROWS};
