#include "Ui/Game/Book/BkPages.h"

#include "Base/rtl/File.h"
#include "Client/Mission/MsCli.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Model/CpsApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextBtn.h"
#include "Ui/Game/Book/BkArt.h"
#include "Ui/Game/Book/BkBook.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiCtlGroupHeader.h"

namespace
{
constexpr uint32_t BACK_LAYER = 0, BADGE_LAYER = 1;
constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
constexpr uint32_t MIDDLE = MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT;
constexpr float LINE = 14;

// What all sides share.
class Side : public CtlInstance
{
public:
    static const FrRows SHARED;

    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer(m_isRight ? Rect{18, 30, 24, 26} : Rect{24, 30, 18, 26}); }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(BACK_LAYER))
            BkArtDrawSheet(Frame(),
                           m_isRight      ? ART_BOOK_RIGHT
                           : m_hasPicture ? ART_BOOK_LEFT_PICTURE
                                          : ART_BOOK_LEFT,
                           in.outer, BACK_LAYER);
        if (m_hasBadge && in.Has(BADGE_LAYER))
            BkArtDrawBadge(Frame(), !m_isRight, in.outer, BADGE_LAYER);
    }
    void Measure(FrMeasureMsg& in) { in.needed = BK_PAGE; }
    void Ready() { FrIgnoreMouse(Frame()); }     // the book takes it, to turn its pages
    virtual void Refresh() = 0;

protected:
    explicit Side(bool isRight) : m_isRight(isRight) {}

    bool m_isRight, m_hasPicture = false, m_hasBadge = true;
};
constexpr FrRow<Side> SIDE_ROWS[] = {
    FrOn<FrReadyMsg, &Side::Ready>,     FrOn<FrMarginsMsg, &Side::GetMargins>, FrOn<FrBuildMsg, &Side::Build>,
    FrOn<FrMeasureMsg, &Side::Measure>, FrOn<BkRefreshMsg, &Side::Refresh>,
};

FrameId AddButton(FrameId parent, uint32_t id, TextId label)
{
    return FrCreate(parent,
                    {.id = id, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_ARRANGED, .parameter = label});
}
FrameId AddLine(FrameId parent, uint32_t id)
{
    return FrCreate(parent, {.id = id, .proc = &UiCtlSeparatorProc, .style = FR_STYLE_ARRANGED});
}

// --- The picture of a page, and what can be done with it ---

class InfoPanel : public Side
{
public:
    InfoPanel() : Side(false) {}

    void Create(const FrCreateMsg& in)
    {
        m_page = in.Number();
        AddButton(Frame(), REMOVE, TEXT_REMOVE_PAGE);
        AddButton(Frame(), ACTION, TEXT_HAND_IN);
        AddLine(Frame(), DIVIDER);
        FrCreate(Frame(), {.id = PICTURE,
                           .proc = &BkPagePictureProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = BkPicture{m_page, true}});
        BkArtAddText(Frame(), NAME, TXT_PAPER_HEADER_1, CTL_TEXT_CENTRE);
        Refresh();
    }
    void Refresh() override
    {
        const BkBook book = BkGet();
        const ConstBookPage* entry = book.Entry(m_page);
        const bool has = entry && book.Has(m_page);
        m_hasPicture = has && entry->picture != FILE_ID_NONE;
        CtlTextSetText(Child(NAME), BkGetName());
        FrShow(Child(PICTURE), m_hasPicture);
        FrShow(Child(REMOVE), has && entry->flags & BK_PAGE_REMOVABLE);
        FrShow(Child(ACTION), book.row && book.row->flags & BK_BOOK_HAS_ACTION);
        FrEnable(Child(ACTION), MsCliGetInstanceKind() == InstanceKind::TOWN);
        FrInvalidate(Frame());
        FrInvalidateRect(Frame());
    }
    void Arrange(const FrLayoutMsg& in)
    {
        FrRoom all = in;
        Margins room(all);
        room.Place(Child(NAME), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        room.Place(Child(DIVIDER), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        for (const uint32_t id : {ACTION, REMOVE})
            if (FrIsShown(Child(id)))
                room.Place(Child(id), MARGINS_BOTTOM | MARGINS_CENTRE | MARGINS_CUT_HEIGHT);
        room.Place(Child(PICTURE), MARGINS_CENTRE);
    }
    void Remove() { FrNotifyParent(Frame(), BkRemoveWanted{m_page}); }
    void Act() { FrNotifyParent(Frame(), BkActionWanted{}); }

    enum : uint32_t
    {
        REMOVE,
        ACTION,
        DIVIDER,
        PICTURE,
        NAME
    };

private:
    uint32_t m_page = 0;
};
constexpr FrRow<InfoPanel> INFO_ROWS[] = {
    FrOn<FrCreateMsg, &InfoPanel::Create>,
    FrOn<FrLayoutMsg, &InfoPanel::Arrange>,
    FrFrom<InfoPanel::REMOVE, CtlClicked, &InfoPanel::Remove>,
    FrFrom<InfoPanel::ACTION, CtlClicked, &InfoPanel::Act>,
};

// --- What a page tells, or that it is missing ---

class MissingPicture : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (in.Has(LAYER))
            GmCellAdd(Frame(), ART_BOOK_MISSING, 0, in.rect, LAYER);
    }
    void Measure(FrMeasureMsg& in) { in.needed = {101, 103}; }
};
constexpr FrRow<MissingPicture> MISSING_ROWS[] = {
    FrOn<FrCreateMsg, &MissingPicture::Create>,
    FrOn<FrBuildMsg, &MissingPicture::Build>,
    FrOn<FrMeasureMsg, &MissingPicture::Measure>,
};
constinit const FrClass BkMissingPictureProc = {.rows = MISSING_ROWS};

class TextPanel : public Side
{
public:
    TextPanel() : Side(true) {}

    void Create(const FrCreateMsg& in)
    {
        m_page = in.Number();
        FrCreate(Frame(), {.id = INSERT, .proc = &BkIconButtonProc, .style = FR_STYLE_ARRANGED});
        FrSendMessage(Child(INSERT), BkSignMsg{BkSign::INSERT});
        AddLine(Frame(), DIVIDER);
        FrCreate(Frame(), {.id = PICTURE, .proc = &BkMissingPictureProc, .style = FR_STYLE_ARRANGED});
        BkArtAddBody(Frame(), BODY);
        CtlTextSetText(BkArtAddText(Frame(), HINT, TXT_PAPER_HEADER_1, CTL_TEXT_CENTRE), TEXT_PUT_PAGE_IN);
        FrSetMouseMask(Child(HINT), FR_MOUSE_LEFT);
        BkArtAddText(Frame(), TITLE, TXT_PAPER_HEADER_1, CTL_TEXT_CENTRE);
        CtlTextSetText(BkArtAddText(Frame(), MISSING, TXT_PAPER_HEADER_1, CTL_TEXT_CENTRE), TEXT_PAGE_IS_MISSING);
        CtlTextSetText(BkArtAddText(Frame(), NUMBER, TXT_PAPER_HEADER_2, CTL_TEXT_CENTRE), {TEXT_NUMBER, Num1(m_page)});
        Refresh();
    }
    void Refresh() override
    {
        const BkBook book = BkGet();
        const bool has = book.Has(m_page), canInsert = !has && book.Loose(m_page) != ItemId{};
        m_hasBadge = m_page + 1 < book.Count();
        BkArtSetBody(Child(BODY), has ? BkGetTexts(m_page).body : CodedText());
        CtlTextSetText(Child(TITLE), BkGetTitle(m_page));
        for (const uint32_t id : {DIVIDER, TITLE})
            FrShow(Child(id), has);
        for (const uint32_t id : {INSERT, HINT})
            FrShow(Child(id), canInsert);
        for (const uint32_t id : {PICTURE, MISSING})
            FrShow(Child(id), !has);
        FrInvalidate(Frame());
        FrInvalidateRect(Frame());
    }
    void Arrange(const FrLayoutMsg& in)
    {
        FrRoom all = in;
        Margins room(all);
        room.Place(Child(NUMBER), MARGINS_BOTTOM | MARGINS_CENTRE | MARGINS_CUT_HEIGHT);
        if (FrIsShown(Child(MISSING)))
        {
            room.Inset(MARGINS_TOP, in.height / 8);
            room.Place(Child(PICTURE), MIDDLE);
            room.Inset(MARGINS_TOP, LINE);
            room.Place(Child(MISSING), ROW);
            room.Inset(MARGINS_TOP, LINE);
            room.Place(Child(INSERT), MIDDLE);
            room.Place(Child(HINT), ROW);
            return;
        }
        room.Place(Child(TITLE), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        room.Place(Child(DIVIDER), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        room.Place(Child(BODY), MARGINS_FILL);
    }
    void Insert() { FrNotifyParent(Frame(), BkInsertWanted{m_page}); }

    enum : uint32_t
    {
        INSERT,
        DIVIDER,
        PICTURE,
        BODY,
        HINT,
        TITLE,
        MISSING,
        NUMBER
    };

private:
    uint32_t m_page = 0;
};
constexpr FrRow<TextPanel> TEXT_ROWS[] = {
    FrOn<FrCreateMsg, &TextPanel::Create>,
    FrOn<FrLayoutMsg, &TextPanel::Arrange>,
    FrFrom<TextPanel::INSERT, CtlClicked, &TextPanel::Insert>,
    FrFrom<TextPanel::HINT, FrPressedNote, &TextPanel::Insert>,
};

// --- The contents ---

class TocRow : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t INK = 0xFF054B50, LIT_INK = 0xFF09828B;
        m_page = in.Number();
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.id = SIGN, .proc = &BkIconButtonProc, .style = FR_STYLE_ARRANGED});
        const FrameId title = FrCreate(Frame(), {.id = TITLE, .proc = &CtlTextBtnProc, .style = FR_STYLE_ARRANGED});
        FrSendMessage(title, CtlTextBtnColorMsg{INK});
        FrSendMessage(title, CtlTextBtnHoverColorMsg{LIT_INK});
        CtlTextSetText(BkArtAddText(Frame(), DOTS, TXT_PAPER_BODY, CTL_TEXT_SINGLE_LINE),
                       {TEXT_STRING, Lit1(u" . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . .")});
        CtlTextSetText(BkArtAddText(Frame(), NUMBER, TXT_PAPER_BODY), {TEXT_NUMBER, Num1(m_page)});
        Refresh();
    }
    void Refresh()
    {
        const BkBook book = BkGet();
        const bool isCipher = book.row && book.row->kind == uint32_t(BkKind::CIPHER);
        const BkSign insert = isCipher ? BkSign::INSERT_CIPHER : BkSign::INSERT;
        FrSendMessage(Child(SIGN), BkSignMsg{book.Has(m_page)                 ? BkSign::BOUND
                                             : book.Loose(m_page) != ItemId{} ? insert
                                                                              : BkSign::NONE});
        CtlTextBtnSetValue(Child(TITLE), BkGetTitle(m_page));
        for (const uint32_t id : {DOTS, NUMBER})
            FrShow(Child(id), !isCipher);
    }
    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 4;
        Margins room(in);
        room.Place(Child(SIGN), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_LEFT, GAP);
        room.Place(Child(NUMBER), MARGINS_RIGHT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Place(Child(TITLE), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        if (FrIsShown(Child(DOTS)))
            room.Place(Child(DOTS), MARGINS_FILL_WIDTH | MARGINS_CENTRE);
    }
    void Insert() { FrNotifyParent(Frame(), BkInsertWanted{m_page}); }
    void Open() { FrNotifyParent(Frame(), BkPageWanted{m_page}); }

    enum : uint32_t
    {
        SIGN,
        TITLE,
        DOTS,
        NUMBER
    };

private:
    uint32_t m_page = 0;
};
constexpr FrRow<TocRow> TOC_ROW_ROWS[] = {
    FrOn<FrCreateMsg, &TocRow::Create>,
    FrOn<FrLayoutMsg, &TocRow::Arrange>,
    FrOn<FrMeasureMsg, &TocRow::Arrange>,
    FrOn<BkRefreshMsg, &TocRow::Refresh>,
    FrFrom<TocRow::SIGN, CtlClicked, &TocRow::Insert>,
    FrFrom<TocRow::TITLE, CtlClicked, &TocRow::Open>,
};

class Toc : public Side
{
public:
    Toc() : Side(false) {}

    void Create(const FrCreateMsg& in)
    {
        const auto range = in.Get<BkTocRange>();
        m_isRight = m_hasBadge = range.isRight;
        AddLine(Frame(), DIVIDER);
        CtlTextSetText(BkArtAddText(Frame(), TITLE, TXT_PAPER_HEADER_2, CTL_TEXT_CENTRE), BkGetName());
        if (range.first < range.end)
        {
            const FrameId view = FrCreate(Frame(), {.id = LIST,
                                                    .proc = &BkScrollViewProc,
                                                    .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_ARRANGED,
                                                    .parameter = CtlViewContent{&CtlFrameListProc}});
            FrSetMouseMask(view, FR_MOUSE_WHEEL, FR_MOUSE_LEFT | FR_MOUSE_HOVER);
            FrSetMouseMask(CtlViewGetContent(view), 0, FR_MOUSE_LEFT | FR_MOUSE_HOVER);
            for (uint32_t page = range.first; page < range.end; ++page)
                CtlFrameListAddItem(CtlViewGetContent(view), {.id = page, .proc = &BkTocRowProc, .parameter = page});
            return;
        }
        const BkBook book = BkGet();
        if (book.row && book.row->picture != FILE_ID_NONE)
            FrCreate(Frame(), {.id = PICTURE,
                               .proc = &BkPagePictureProc,
                               .style = FR_STYLE_ARRANGED,
                               .parameter = BkPicture{0, true}});
        if (book.row && book.row->description != TEXT_NONE)
            CtlTextSetText(BkArtAddText(Frame(), DESCRIPTION, TXT_PAPER_BODY, CTL_TEXT_CENTRE), book.row->description);
    }
    void Refresh() override
    {
        if (const FrameId list = CtlViewGetContent(Child(LIST)); FrIsValid(list))
            for (const FrameId row : FrGetChildren(list))
                FrSendMessage(row, BkRefreshMsg{});
    }
    void Arrange(const FrLayoutMsg& in)
    {
        FrRoom all = in;
        Margins room(all);
        room.Place(Child(TITLE), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        room.Place(Child(DIVIDER), ROW);
        room.Inset(MARGINS_TOP, LINE / 2);
        room.Place(Child(PICTURE), MIDDLE);
        room.Place(Child(DESCRIPTION), ROW);
        room.Place(Child(LIST), MARGINS_FILL);
    }
    void HearRow(const CtlFrameListNote& in)
    {
        if (const auto* insert = in.item.As<BkInsertWanted>())
            FrNotifyParent(Frame(), *insert);
        else if (const auto* open = in.item.As<BkPageWanted>())
            FrNotifyParent(Frame(), *open);
    }

    enum : uint32_t
    {
        DIVIDER,
        PICTURE,
        LIST,
        DESCRIPTION,
        TITLE
    };
};
constexpr FrRow<Toc> TOC_ROWS[] = {
    FrOn<FrCreateMsg, &Toc::Create>,
    FrOn<FrLayoutMsg, &Toc::Arrange>,
    FrFrom<Toc::LIST, CtlFrameListNote, &Toc::HearRow>,
};

// --- Pictures ---

class PagePicture : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_picture = in.Get<BkPicture>();
        FrIgnoreMouse(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        const BkBook book = BkGet();
        const ConstBookPage* entry = book.Entry(m_picture.page);
        const FileId file = entry ? entry->picture : book.row ? book.row->picture : FILE_ID_NONE;
        if (!in.Has(LAYER) || file == FILE_ID_NONE)
            return;
        const bool isGrey = !book.Has(m_picture.page) && !m_picture.isOffered;
        const Owned<HGrTexture> texture(Load(file, entry && entry->flags & BK_PAGE_COMPOSITE, isGrey));
        if (!texture)
            return;
        const GrMatLayer layer = {texture.get(), GR_OP_BLEND, GR_LAYER_FADES | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
        const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
        FrContentAddModel(Frame(), material.get(), in.rect, LAYER,
                          IsLarge() ? Rect{0, 0, LARGE.width / 256, LARGE.height / 512} : FR_WHOLE_TEXTURE);
        if (m_picture.isFramed)
            UiArtAdd(Frame(), ART_BOOK_FRAME, in.rect, LAYER + 1);
    }
    void Measure(FrMeasureMsg& in)
    {
        // The large ones are larger than what a side has room for.
        const float scale = IsLarge() ? std::min(1.0f, std::min(in.width / LARGE.width, in.height / LARGE.height)) : 1;
        in.needed = IsLarge() ? FrArea{LARGE.width * scale, LARGE.height * scale} : SMALL;
    }
    void Redraw() { FrInvalidate(Frame()); }

private:
    static constexpr FrArea SMALL = {64, 64}, LARGE = {240, 330};

    bool IsLarge() const
    {
        const ConstBookPage* entry = BkGet().Entry(m_picture.page);
        return m_picture.isLarge && !(entry && entry->flags & BK_PAGE_ICON);
    }
    static HGrTexture Load(FileId file, bool isComposite, bool isGrey)
    {
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(file, name);
        const HGrTexture texture = isComposite
                                       ? ModelFileLoadUiTexture(IdNumber(file), ITEM_COMPOSITE)
                                       : GrTextureLoad(name, GR_TEX_ONE_LEVEL | (isGrey ? +GR_TEX_MODIFIABLE : 0u));
        if (texture && isGrey && !isComposite)
            GrTextureAdjustColors(texture, {.saturation = 0.3f, .value = 0.8f});
        return texture;
    }

    BkPicture m_picture;
};
constexpr FrRow<PagePicture> PICTURE_ROWS[] = {
    FrOn<FrCreateMsg, &PagePicture::Create>,
    FrOn<FrBuildMsg, &PagePicture::Build>,
    FrOn<FrMeasureMsg, &PagePicture::Measure>,
    FrOn<BkRefreshMsg, &PagePicture::Redraw>,
};
}

constinit const FrRows Side::SHARED = SIDE_ROWS;
constinit const FrClass BkPageInfoPanelProc = {.rows = INFO_ROWS};
constinit const FrClass BkPageTextPanelProc = {.rows = TEXT_ROWS};
constinit const FrClass BkTocProc = {.rows = TOC_ROWS};
constinit const FrClass BkTocRowProc = {.rows = TOC_ROW_ROWS};
constinit const FrClass BkPagePictureProc = {.rows = PICTURE_ROWS};
