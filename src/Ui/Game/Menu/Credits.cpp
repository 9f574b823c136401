#include "Ui/Game/Menu/Credits.h"

#include "Graphics/Core/GrFont.h"
#include "Text/Const/ConstChapter.h"
#include "Ui/Game/Shared/Window/GmChild.h"
#include "Ui/GameControls/UiControls.h"

#include <cmath>

namespace
{
// --- The window ---

enum : uint32_t
{
    LIST,
    CHAPTERS
};

class Credits : public CtlInstance
{
public:
    void Create();
    void Choose() { Show({CtlDropListGetChosenValue(Child(CHAPTERS))}); }
    void Show(const CreditsChapterMsg& in);
    void Arrange(const FrLayoutMsg& in);
    void Roll(const FrTickMsg& in);

private:
    bool IsWindow() const { return FrTestStyle(Frame(), CREDITS_WINDOW); }

    float m_way = 0, m_end = 0;     // that the scroll has gone, and that it goes: 0 until it has a place
};

void Credits::Create()
{
    if (!IsWindow())
    {
        FrIgnoreMouse(FrCreate(Frame(), {.id = LIST, .proc = &CtlFrameListProc, .style = FR_STYLE_LAYS_OUT}));
        FrIgnoreMouse(Frame());
        return FrMsgSubscribe<FrTickMsg>(*this);
    }
    FrCreate(Frame(), {.id = LIST,
                       .proc = &UiCtlViewProc,
                       .style = CTL_VIEW_BAR_RIGHT,
                       .parameter = CtlViewContent{&CtlFrameListProc}});
    const FrameId chapters =
        FrCreate(Frame(), {.id = CHAPTERS, .proc = &UiCtlDropListProc, .style = FR_STYLE_LAYS_OUT});
    for (uint32_t chapter = 1; chapter < CHAPTER_COUNT; ++chapter)
        CtlDropListAddItem(chapters, ConstChapterGetName(chapter), chapter);
}

void Credits::Show(const CreditsChapterMsg& in)
{
    CtlDropListChooseValue(Child(CHAPTERS), in.chapter);
    const FrameId list = Child(LIST);
    FrSendMessage(list, CtlFrameListClearMsg{});
    uint32_t rows = 0;
    while (const ConstCredits* row = ConstCreditsNextOfCategory(in.chapter, rows))
        CtlFrameListAddItem(list, {.id = rows, .proc = &CreditsCategoryProc, .parameter = CreditsBlock{row}});
}

void Credits::Arrange(const FrLayoutMsg& in)
{
    if (IsWindow())
    {
        FrRoom all = in;
        Margins room(all);
        room.Place(Child(CHAPTERS), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Place(Child(LIST), MARGINS_FILL);
        return;
    }
    if (in.height <= 0)
        return;                                                            // nobody has placed it yet
    const float height = FrMeasure(Child(LIST), {in.width, 0}).height;     // below the screen at first
    FrSetPlacement(Child(LIST), {0, -height, in.width, 0});
    m_end = height + in.height;
}

void Credits::Roll(const FrTickMsg& in)
{
    constexpr float SPEED = 16;                                      // a second
    if (m_end <= 0 || FrIsValid(GmViewFind(GmChild::WORLD_MAP)))     // which covers them
        return;
    m_way += in.realSeconds * SPEED;
    if (m_way > m_end)
        return FrDestroy(Frame());
    FrSetChildOffset(Frame(), {0, m_way});
}

constexpr FrRow<Credits> ROWS[] = {
    FrOn<FrCreateMsg, &Credits::Create>,
    FrOn<CreditsChapterMsg, &Credits::Show>,
    FrFrom<CHAPTERS, CtlChanged, &Credits::Choose>,
    FrOn<FrLayoutMsg, &Credits::Arrange>,
    FrHearWhile<FrTickMsg, &Credits::Roll>,
};

// --- A block ---

enum : uint32_t
{
    TITLE,
    SUBTITLE,
    FIRST_NAME,
    FIRST_PAIR = 0x1000003     // at the left; the next one stands beside it
};

class Category : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const ConstCredits* row = in.Get<CreditsBlock>().row;
        if (!ED_CHECK(row))
            return;
        const auto& [title, subtitle, names, pairs] = row->columns;
        m_names = names;
        m_pairs = pairs;
        FrIgnoreMouse(Frame());
        if (title != TEXT_NONE)
            CtlTextSetText(AddText<0, 16, 0, 64>(TITLE, TXT_BANNER_SUB, CTL_TEXT_CENTRE), title);
        if (subtitle != TEXT_NONE)
            CtlTextSetText(AddText<0, 8, 0, 32>(SUBTITLE, TXT_HEADER_2, CTL_TEXT_CENTRE), subtitle);
        Ask();
    }
    void Ask()
    {
        if (m_names != TEXT_NONE)
            FrTextRequest(Frame(), m_names, FIRST_NAME);
        if (m_pairs != TEXT_NONE)
            FrTextRequest(Frame(), m_pairs, FIRST_PAIR);
    }
    void Fill(const FrTextMsg& in);
    void Arrange(FrRoom& in);

private:
    template <int LEFT, int BOTTOM, int RIGHT, int TOP>
    FrameId AddText(uint32_t id, TxtStyle style, uint32_t side)
    {
        const FrameId text = FrCreate(Frame(), {.id = id, .proc = &CtlTextProc, .style = side | FR_STYLE_ARRANGED});
        FrHandlerPush(text, &UiMarginsProc<LEFT, BOTTOM, RIGHT, TOP>);
        CtlTextSetLook(text, {style, FNT_EFFECT_GLOW});
        return text;
    }

    static uint32_t SideOf(uint32_t id)     // towards the middle
    {
        if (id < FIRST_PAIR)
            return CTL_TEXT_CENTRE;
        return (id - FIRST_PAIR) % 2 == 0 ? uint32_t{CTL_TEXT_RIGHT} : 0;
    }
    void EndFrom(uint32_t id)     // entries of the last text
    {
        for (; Child(id) != FrameId{}; ++id)
            FrDestroy(Child(id));
    }

    TextId m_names = TEXT_NONE, m_pairs = TEXT_NONE;
};

// Entries stand between semicolons. A single one has no partner, and so stands in the middle.
void Category::Fill(const FrTextMsg& in)
{
    std::u16string_view left = in.text;
    const bool isSingle = m_names == TEXT_NONE && left.find(u';') == left.npos;
    uint32_t id = isSingle ? FIRST_NAME : in.cookie;
    while (!left.empty())
    {
        const std::u16string name(left.substr(0, left.find(u';')));
        left.remove_prefix(std::min(name.size() + 1, left.size()));
        const FrameId text = Child(id) == FrameId{} ? AddText<4, 4, 4, 4>(id, TXT_BODY, SideOf(id)) : Child(id);
        CtlTextSetTextMarked(text, name.c_str());
        ++id;
    }
    EndFrom(id);
    if (m_names == TEXT_NONE)
        EndFrom(isSingle ? FIRST_PAIR : FIRST_NAME);
}

void Category::Arrange(FrRoom& in)
{
    Margins room(in);
    const auto place = [&](Margins& column, uint32_t id)
    {
        const Rect rect = column.Place(Child(id), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        return rect.y1 - rect.y0;
    };
    for (const uint32_t heading : {TITLE, SUBTITLE})
        place(room, heading);
    for (uint32_t id = FIRST_NAME; Child(id) != FrameId{}; ++id)
        place(room, id);

    const float above = in.needed.height;
    Margins left(in), right(in);
    left.Inset(MARGINS_RIGHT, in.width / 2);
    right.Inset(MARGINS_LEFT, in.width / 2);
    left.Inset(MARGINS_TOP, above);
    right.Inset(MARGINS_TOP, above);
    for (uint32_t id = FIRST_PAIR; Child(id) != FrameId{}; id += 2)     // the next pair begins below the higher one
    {
        const float higher = place(left, id) - place(right, id + 1);
        (higher > 0 ? right : left).Inset(MARGINS_TOP, std::abs(higher));
    }
}

constexpr FrRow<Category> CATEGORY_ROWS[] = {
    FrOn<FrCreateMsg, &Category::Create>,   FrOn<FrTextMsg, &Category::Fill>,
    FrHear<FrFontTableMsg, &Category::Ask>, FrOn<FrLayoutMsg, &Category::Arrange>,
    FrOn<FrMeasureMsg, &Category::Arrange>,
};
}

constinit const FrClass CreditsProc = {.rows = ROWS};
constinit const FrClass CreditsCategoryProc = {.rows = CATEGORY_ROWS};
