#include "Board.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlText.h"

#include <algorithm>

namespace
{
constexpr float EDGE = 16, GAP = 12, ROW_GAP = 8, CAPTION_GAP = 10;     // windows draw a little beyond their frames
}

void Board::Row(PlainText caption)
{
    const FrameId frame = Add(CtlTextProc, {}, uint32_t{CTL_TEXT_SINGLE_LINE}, CodedText(TEXT_STRING, Lit1(caption)));
    FrSetFont(frame, FrTextStyleFind(u"Deemphasis"));
    m_items.back().isCaption = true;
}

FrameId Board::Add(const FrClass& proc, FrArea size, uint32_t style, const FrParam& parameter)
{
    const FrameId frame = FrCreate(Frame(), {.id = static_cast<uint32_t>(m_items.size()),
                                             .proc = &proc,
                                             .style = style | FR_STYLE_LAYS_OUT,
                                             .parameter = parameter});
    m_items.push_back({frame, size, false});
    return frame;
}

void Board::Create(const FrCreateMsg& in)
{
    if (const BoardEntry* entry = in.Get<BoardParam>().entry)
        entry->build(*this);
}

void Board::Build(const FrBuildMsg& in)
{
    if (in.mask & 1)
        UiArtAdd(Frame(), ART_PANEL_PLAIN, in.rect, 0);
}

void Board::Arrange(const FrLayoutMsg& in)
{
    const float right = in.width - EDGE;
    float x = EDGE, top = EDGE, lowest = EDGE;     // from the upper edge down
    const auto breakRow = [&](float gap)
    {
        x = EDGE;
        top = lowest + gap;
    };
    for (const Item& item : m_items)
    {
        const FrArea needed =
            FrMeasure(item.frame, {item.size.width > 0 ? item.size.width : right - EDGE, item.size.height});
        const FrArea size = {item.size.width > 0 ? item.size.width : needed.width,
                             item.size.height > 0 ? item.size.height : needed.height};
        if (item.isCaption)
            breakRow(lowest > EDGE ? CAPTION_GAP : 0);
        else if (x > EDGE && x + size.width > right)
            breakRow(ROW_GAP);
        FrSetPlacement(item.frame, RectFromPosSize({x, in.height - top - size.height}, {size.width, size.height}));
        lowest = std::max(lowest, top + size.height);
        if (item.isCaption)
            breakRow(ROW_GAP);
        else
            x += size.width + GAP;
    }
    m_height = lowest + EDGE;
}

void Board::Update(const FrUpdateMsg& in)
{
    TextUpdate(static_cast<TimeMs>(in.realSeconds * 1000));
    TextReleaseScratch();
}

void Board::Tell(BoardAnswerMsg& in) const
{
    in.height = m_height;
    in.deeds = m_deeds;
}

namespace
{
constexpr FrRow<Board> ROWS[] = {
    FrOn<FrCreateMsg, &Board::Create>,  FrOn<FrBuildMsg, &Board::Build>,     FrOn<FrLayoutMsg, &Board::Arrange>,
    FrOn<BoardAnswerMsg, &Board::Tell>, FrHear<FrUpdateMsg, &Board::Update>,
};
}

constinit const FrClass BoardProc = {.rows = ROWS, .base = &CtlDefProc};

std::vector<const BoardEntry*>& BoardEntry::GetList()
{
    static std::vector<const BoardEntry*> entries;
    return entries;
}

const std::vector<const BoardEntry*>& BoardEntry::GetAll()
{
    std::ranges::sort(GetList(), {}, &BoardEntry::name);
    return GetList();
}
