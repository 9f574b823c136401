#include "Base/rtl/Time.h"
#include "Graphics/Core/GrModel.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Book/BkArt.h"
#include "Ui/Game/Book/BkBook.h"
#include "Ui/Game/Book/BkTurn.h"
#include "Ui/Game/Book/BkViews.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>
#include <array>

namespace
{
// --- The shade along a fold ---

FR_MESSAGE(64, BkFoldMsg, bool isMirrored; float alpha;);

class Fold : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_isRight = in.Number();
        FrIgnoreMouse(Frame());
    }
    void Set(const BkFoldMsg& in)
    {
        FrSetAlpha(Frame(), in.alpha);
        if (std::exchange(m_isMirrored, in.isMirrored) != in.isMirrored)
            FrInvalidate(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (!in.Has(LAYER))
            return;
        Rect rect = in.rect;
        if (m_isMirrored)
            std::swap(rect.x0, rect.x1);
        BkArtDrawSheet(Frame(), m_isRight == m_isMirrored ? ART_BOOK_FOLD_RIGHT : ART_BOOK_FOLD_LEFT, rect, LAYER);
    }

private:
    bool m_isRight = false, m_isMirrored = false;
};
constexpr FrRow<Fold> FOLD_ROWS[] = {
    FrOn<FrCreateMsg, &Fold::Create>,
    FrOn<BkFoldMsg, &Fold::Set>,
    FrOn<FrBuildMsg, &Fold::Build>,
};
constinit const FrClass BkFoldProc = {.rows = FOLD_ROWS};

// Cuts off what lies beyond it, and hands on what its content tells.
class Clip : public CtlInstance
{
public:
    void Create()
    {
        FrSetChildOffset(Frame(), {});
        FrIgnoreMouse(Frame());
    }
    void HandOn(const FrNotifyMsg& in)
    {
        if (in.type->code >= CTL_FIRST_NOTE)
            FrNotifyParent(Frame(), in);
    }
};
constexpr FrRow<Clip> CLIP_ROWS[] = {FrOn<FrCreateMsg, &Clip::Create>, FrOn<FrNotifyMsg, &Clip::HandOn>};

// --- One spread: the left and the right side of an open book ---

FR_MESSAGE(65, BkSpreadMsg, int32_t page;);                                      // -1: none
FR_MESSAGE(66, BkEdgeMsg, float edge; bool isFront; BkDirection direction;);     // as far as it can be seen

class Spread : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        for (const uint32_t side : {LEFT, RIGHT})
        {
            FrCreate(Frame(), {.id = side, .proc = &BkClipProc});
            FrSetDrawOrder(FrCreate(Frame(), {.id = FOLD + side, .proc = &BkFoldProc, .parameter = side}), 1);
        }
    }
    void Show(const BkSpreadMsg& in)
    {
        if (std::exchange(m_page, in.page) == in.page)
            return;
        for (const uint32_t side : {LEFT, RIGHT})
            FrDestroyChildren(Child(side));
        if (m_page < 0)
            return;
        const auto page = static_cast<uint32_t>(m_page);
        if (page > 0)
        {
            Fill(LEFT, BkPageInfoPanelProc, page);
            return Fill(RIGHT, BkPageTextPanelProc, page);
        }
        constexpr uint32_t IN_COLUMN = 9;
        const uint32_t end = BkGet().Count(), middle = std::min(IN_COLUMN + 1, end);
        Fill(LEFT, BkTocProc, BkTocRange{std::min(1u, end), middle, false});
        Fill(RIGHT, BkTocProc, BkTocRange{middle, std::min(2 * IN_COLUMN + 1, end), true});
    }
    void Refresh(const BkRefreshMsg& in)
    {
        for (const uint32_t side : {LEFT, RIGHT})
            FrSendMessage(FrGetChild(Child(side), 0), in);
    }

    // Of the spread in front all is seen, of the other one what the turning page has uncovered.
    void SetEdge(const BkEdgeMsg& in)
    {
        const bool isForward = in.direction == BkDirection::FORWARD;
        const float width = in.isFront                          ? BK_PAGE.width
                            : in.direction == BkDirection::NONE ? 0
                            : isForward                         ? (BK_WIDTH - in.edge) / 2
                                                                : in.edge / 2;
        const float left = in.isFront || !isForward ? 0 : in.edge, fold = left + width;
        Place(LEFT, left, width, 0);
        Place(RIGHT, fold, width, width - BK_PAGE.width);

        constexpr float FOLD_WIDTH = 128;
        const float strip = std::min(width, FOLD_WIDTH);
        const bool isSeen = !in.isFront && width >= LEAST;
        for (const uint32_t side : {LEFT, RIGHT})
        {
            const FrameId shade = Child(FOLD + side);
            const float x = side == LEFT ? fold - strip : fold;
            FrShow(shade, isSeen);
            FrSetPlacement(shade, {x, 0, x + strip, BK_HEIGHT});
            FrSendMessage(shade, BkFoldMsg{isForward, BkFoldAlpha(in.edge)});
        }
    }
    void Hear(const FrNotifyMsg& in)
    {
        if (in.type->code >= CTL_FIRST_NOTE && in.child <= RIGHT)
            FrNotifyParent(Frame(), in);
    }

private:
    enum : uint32_t
    {
        LEFT,
        RIGHT,
        FOLD
    };
    static constexpr float LEAST = 8;     // that is worth showing

    void Fill(uint32_t side, const FrClass& proc, const FrParam& parameter)
    {
        FrSetPlacement(FrCreate(Child(side), {.proc = &proc, .parameter = parameter}),
                       {0, 0, BK_PAGE.width, BK_PAGE.height});
    }
    void Place(uint32_t side, float x, float width, float offset)
    {
        FrShow(Child(side), width >= LEAST);
        FrSetPlacement(Child(side), {x, 0, x + width, BK_PAGE.height});
        FrSetChildOffset(Child(side), {offset, 0});
    }

    int32_t m_page = -1;
};
constexpr FrRow<Spread> SPREAD_ROWS[] = {
    FrOn<FrCreateMsg, &Spread::Create>, FrOn<BkSpreadMsg, &Spread::Show>, FrOn<BkRefreshMsg, &Spread::Refresh>,
    FrOn<BkEdgeMsg, &Spread::SetEdge>,  FrOn<FrNotifyMsg, &Spread::Hear>,
};
constinit const FrClass BkBookPageProc = {.rows = SPREAD_ROWS};

// --- The book ---

class ViewTurning : public CtlInstance
{
public:
    void Create()
    {
        constexpr ImgPoint PALM = {7, 14};
        for (const uint32_t spread : {0u, 1u})
        {
            const FrameId frame = FrCreate(Frame(), {.id = spread, .proc = &BkBookPageProc});
            FrSetPlacement(frame, {0, 0, BK_WIDTH, BK_HEIGHT});
        }
        for (const uint32_t button : {CLOSE, CONTENTS})
        {
            const FrameId frame = FrCreate(
                Frame(), {.id = button, .proc = &BkTurnButtonProc, .style = button == CLOSE ? BK_BUTTON_FORWARD : 0});
            const float x = button == CLOSE ? 506.0f : -58.0f;
            FrSetPlacement(frame, {x, 380, x + 64, 416});
            FrSetDrawOrder(frame, 2);
        }
        m_turn.play = [](BkTurn::Sound sound)
        {
            constexpr FileId SOUNDS[] = {FileId{332785}, FileId{332789}, FileId{332791}};
            UiPlaySound(SOUNDS[sound]);
        };
        FrCursorSetImage(Frame(), ART_CURSOR_OPEN_HAND.name, PALM);
        Refresh();
    }
    void Refresh()
    {
        m_turn.SetCount(BkGet().Count());
        for (const uint32_t spread : {0u, 1u})
            FrSendMessage(Child(spread), BkRefreshMsg{});
        ShowSpreads();
    }
    void Measure(FrMeasureMsg& in) { in.needed = {BK_WIDTH, BK_HEIGHT}; }

    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT)
            m_turn.Grab({in.x, in.y}, TimeGetMs());
    }
    void Move(const FrMouseMoveMsg& in) { m_turn.Drag({in.x, in.y}); }
    void Release(const FrReleaseMsg& in)
    {
        if (in.button == OsMouseButton::LEFT)
            m_turn.Release({in.x, in.y}, TimeGetMs());
    }
    void Update(const FrTickMsg& in)
    {
        m_turn.Update(in.seconds);
        ShowSpreads();
    }
    void Open(const BkPageWanted& in) { m_turn.JumpTo(in.page); }
    void Hear(const FrNotifyMsg& in)
    {
        if (const auto* page = in.As<BkPageWanted>())
            Open(*page);
        else if (in.child == CLOSE && in.As<CtlClicked>())
            FrNotifyParent(Frame(), BkCloseWanted{});
        else if (in.child == CONTENTS && in.As<CtlClicked>())
            m_turn.JumpTo(0);
        else if (in.child < CLOSE && in.type->code >= CTL_FIRST_NOTE)
            FrNotifyParent(Frame(), in);
    }

private:
    enum : uint32_t
    {
        CLOSE = 2,
        CONTENTS
    };
    struct Shown
    {
        int32_t page = -1, other = -1;
        float edge = -1;

        bool operator==(const Shown&) const = default;
    };

    // The spread that has a page already keeps it, so nothing is built while a page turns.
    void ShowSpreads()
    {
        const Shown now = {m_turn.Current(), m_turn.TurningTo(), m_turn.Edge()};
        if (std::exchange(m_shown, now) == now)
            return;
        if (m_pages[1 - m_front] == now.page)
            m_front = 1 - m_front;
        const auto show = [&](uint32_t spread, int32_t page, bool isFront)
        {
            if (std::exchange(m_pages[spread], page) != page)
                FrSendMessage(Child(spread), BkSpreadMsg{page});
            FrSetDrawOrder(Child(spread), isFront ? 0 : 1);     // the turning page lies over the other one
            FrSendMessage(Child(spread),
                          BkEdgeMsg{now.edge, isFront, now.other < 0 ? BkDirection::NONE : m_turn.Direction()});
        };
        show(m_front, now.page, true);
        show(1 - m_front, now.other < 0 ? m_pages[1 - m_front] : now.other, false);
    }

    BkTurn m_turn;
    std::array<int32_t, 2> m_pages = {-1, -1};
    uint32_t m_front = 0;
    Shown m_shown;
};
constexpr FrRow<ViewTurning> ROWS[] = {
    FrOn<FrCreateMsg, &ViewTurning::Create>,   FrOn<BkRefreshMsg, &ViewTurning::Refresh>,
    FrOn<FrMeasureMsg, &ViewTurning::Measure>, FrOn<FrPressMsg, &ViewTurning::Press>,
    FrOn<FrMouseMoveMsg, &ViewTurning::Move>,  FrOn<FrReleaseMsg, &ViewTurning::Release>,
    FrHear<FrTickMsg, &ViewTurning::Update>,   FrOn<FrNotifyMsg, &ViewTurning::Hear>,
};
}

constinit const FrClass BkClipProc = {.rows = CLIP_ROWS};
constinit const FrClass BkViewTurningProc = {.rows = ROWS};
