#include "Ui/Game/Shared/Window/GmNotice.h"

#include "Ui/BareControls/CtlProtocol.h"
#include "Ui/Frame/FrScreen.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Window/GmChild.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace
{
constexpr float FADE_SECONDS = 1, HURRY_SECONDS = 4, ROOM_SECONDS = 0.5f;

std::vector<FrameId> s_spared;     // others that notices don't cover

// --- Where no window is covered ---

using Rects = std::vector<Rect>;

Rect FindPlace(FrameId frame)
{
    const FrMetrics now = FrGetMetrics(frame);
    return RectFromPosSize(now.position + FrMapPoint(FrGetParent(frame), {}, GmViewGetFrame()),
                           {now.size.width, now.size.height});
}

void AddPlace(Rects& taken, FrameId frame)
{
    if (!FrIsVisible(frame))
        return;
    const FrMetrics found = FrGetMetrics(frame);
    taken.push_back(RectFromPosSize(found.position, {found.size.width, found.size.height}));
}

// Those that the player opens, and their party.
Rects FindWindows()
{
    Rects taken;
    AddPlace(taken, GmViewFind(GmChild::PARTY));
    for (uint32_t i = 0; i < uint32_t(GmWindow::COUNT); ++i)
        AddPlace(taken, GmViewFind(GmChild(GmChildId(GmWindow(i)))));
    return taken;
}

// What others asked to spare.
void AddSpared(Rects& taken, FrameId notice)
{
    std::erase_if(s_spared, [](FrameId frame) { return !FrIsValid(frame); });
    for (const FrameId frame : s_spared)
        if (frame != notice && FrIsVisible(frame))
            taken.push_back(FindPlace(frame));
}

// Where one sees oneself, as long as the camera is behind.
Rect FindOwnFigure(FrArea view)
{
    constexpr float HALF_WIDTH = 50, FEET = 0.3f, HEAD = 0.52f;
    const float middle = view.width / 2;
    return {middle - HALF_WIDTH, FEET * view.height, middle + HALF_WIDTH, HEAD * view.height};
}

// Which notices cover only when nothing else is left, the last ones first.
void AddInstruments(Rects& taken)
{
    for (const GmChild child : {GmChild::SKILL_BAR, GmChild::HEALTH, GmChild::ENERGY, GmChild::WEAPON_BAR,
                                GmChild::COMPASS, GmChild::TARGET, GmChild::CHAT, GmChild::MISSION_STATUS})
        AddPlace(taken, GmViewFind(child));
    taken.push_back(FindOwnFigure(FrGetSize(GmViewGetFrame())));
}

bool IsFree(const Rects& taken, const Rect& rect)
{
    return std::ranges::none_of(
        taken,
        [&](const Rect& one) { return rect.x0 < one.x1 && one.x0 < rect.x1 && rect.y0 < one.y1 && one.y0 < rect.y1; });
}

// The nearest place beside what is taken, where it touches some of it or an edge of the area.
std::optional<Vec2> FindRoom(const Rects& taken, const Rect& wanted, FrArea area)
{
    const float width = wanted.x1 - wanted.x0, height = wanted.y1 - wanted.y0;
    std::vector<float> columns = {wanted.x0, 0, area.width - width}, rows = {wanted.y0, 0, area.height - height};
    for (const Rect& one : taken)
    {
        columns.insert(columns.end(), {one.x0 - width, one.x1});
        rows.insert(rows.end(), {one.y0 - height, one.y1});
    }
    std::optional<Vec2> nearest;
    float least = 0;
    for (const float x : columns)
        for (const float y : rows)
        {
            const float distance = std::hypot(x - wanted.x0, y - wanted.y0);
            if (x < 0 || y < 0 || x + width > area.width || y + height > area.height ||
                (nearest && distance >= least) || !IsFree(taken, {x, y, x + width, y + height}))
                continue;
            nearest = {x, y};
            least = distance;
        }
    return nearest;
}

// --- Notices ---

// Among the window's own.
enum Timer : uint32_t
{
    STAY = 0x4E000000,
    HURRY,
    FADED,
    ROOM,
    LOOK
};

class Notice : public CtlInstance
{
public:
    void Create() { FrSetAlpha(Frame(), 0); }
    void Ready()
    {
        if (Has(GM_NOTICE_RETURNS) && m_seconds == 0)
            FrNotifyParent(Frame(), CtlTurnDone{});
        if (Has(GM_NOTICE_SHARES))
            GmNoticeSpare(Frame());
    }

    void Stay(const GmNoticeStayMsg& in)
    {
        m_seconds = in.seconds;
        m_isTold = false;
        if (m_isShown || FrNotifyParent(Frame(), CtlTurnIsMine{}).isMine)
            Show();
        else if (Has(GM_NOTICE_RETURNS))
            FrNotifyParent(Frame(), CtlTurnWanted{});
    }
    void End()
    {
        if (m_isShown)
            return FadeOut(true);
        m_seconds = 0;     // nor does it wait any longer
        FrNotifyParent(Frame(), CtlTurnDone{.staysShown = true});
    }

    // --- From the queue ---

    void TakeTurn()
    {
        m_isTold = false;
        if (m_seconds > 0)
            Show();
    }
    FrFlow EndTurn(CtlTurnEndMsg& in)
    {
        in.isHidden = false;
        FadeOut(false);
        return FrFlow::STOP;
    }
    void LetOthers()
    {
        if (Has(GM_NOTICE_HURRY) && m_isShown && m_hasStayed)
            FadeOut(true);
    }

    // Its place is known only now.
    void Placed()
    {
        m_isPlaced = true;
        if (m_waitsForRoom)
            Show();
        else if (m_isShown && !StepAside())
        {
            FrFade(Frame(), FR_FADE_JUMP, 0, 0, 0);
            m_isShown = false;
            WaitForRoom();
        }
    }

    // --- From the player ---

    void Press(const FrPressMsg& in)
    {
        if (!Has(GM_NOTICE_CLICK) || in.button != OsMouseButton::LEFT || !in.isDouble)
            return;
        if (Has(GM_NOTICE_RETURNS))
            Hide();
        else
            FrDestroy(Frame());
    }
    FrFlow Close(FrCloseMsg& in)
    {
        if (!Has(GM_NOTICE_RETURNS))
            return FrFlow::GO_ON;
        in.veto = true;
        Hide();
        return FrFlow::STOP;
    }

    void Tick(const FrTimerMsg& in)
    {
        if (in.timer == STAY)
            FadeOut(true);
        else if (in.timer == ROOM)
            Show();
        else if (in.timer == LOOK)
        {
            FrTimerSet(Frame(), LOOK, ROOM_SECONDS);
            Placed();
        }
        else if (in.timer == FADED)
            FrNotifyParent(Frame(), CtlTurnHidden{});
        else if (in.timer == HURRY)
        {
            m_hasStayed = true;
            if (m_seconds > HURRY_SECONDS && FrNotifyParent(Frame(), CtlTurnOthers{}).areWaiting)
                FadeOut(true);
        }
    }

private:
    bool Has(uint32_t flag) const { return Flags() & flag; }
    void StopTimers()
    {
        m_waitsForRoom = false;
        for (const uint32_t timer : {STAY, HURRY, FADED, ROOM, LOOK})
            FrTimerKill(Frame(), timer);
    }

    void WaitForRoom()
    {
        StopTimers();
        m_waitsForRoom = true;
        FrTimerSet(Frame(), ROOM, ROOM_SECONDS);
    }
    void Show()
    {
        StopTimers();
        if (FrIsValid(GmViewGetFrame()) && !(m_isPlaced && StepAside()))
            return WaitForRoom();
        m_isShown = true;
        m_hasStayed = false;
        FrFade(Frame(), 0, 0, 1, FADE_SECONDS);
        FrTimerSet(Frame(), STAY, m_seconds + FADE_SECONDS);
        FrTimerSet(Frame(), LOOK, ROOM_SECONDS);     // its texts may get their size now, and windows open over it
        if (Has(GM_NOTICE_HURRY))
            FrTimerSet(Frame(), HURRY, HURRY_SECONDS);
        if (Has(GM_NOTICE_FRONT))
            FrActivate(Frame());
        if (!std::exchange(m_isTold, true))
            FrSendMessage(Frame(), GmNoticeShownMsg{});
        if (Has(GM_NOTICE_SHARES))
            FrNotifyParent(Frame(), CtlTurnDone{.staysShown = true});
    }
    // Whether it covers no window now.
    bool StepAside()
    {
        const FrameId view = GmViewGetFrame(), queue = FrGetParent(Frame());
        if (!FrIsAncestor(view, queue))
            return true;
        const Rect place = FindPlace(Frame());
        const FrArea all = FrGetSize(view);
        if (const Vec2 corner = FrGetMetrics(Frame()).position; !m_aside || !IsSamePlace(*m_aside, corner))
        {
            m_usual = corner;     // the queue has placed it
            m_aside.reset();
        }
        Rects taken = FindWindows();
        AddSpared(taken, Frame());
        const Vec2 origin = FrMapPoint(queue, {}, view);
        const Rect usual = RectFromPosSize(origin + m_usual, {place.x1 - place.x0, place.y1 - place.y0});
        if (IsFree(taken, usual))
        {
            if (std::exchange(m_aside, std::nullopt))
                MoveTo(m_usual);
            return true;
        }
        if (m_aside && !m_coversInstruments && IsFree(taken, place))
            return true;

        const size_t windows = taken.size();
        AddInstruments(taken);
        std::optional<Vec2> room = FindRoom(taken, usual, all);
        m_coversInstruments = !room;
        while (!room && taken.size() > windows)
        {
            taken.pop_back();
            room = FindRoom(taken, usual, all);
        }
        if (!room)
            return false;
        m_aside = *room - origin;
        MoveTo(*m_aside);
        return true;
    }
    static bool IsSamePlace(Vec2 a, Vec2 b)     // places are rounded to pixels
    {
        return std::abs(a.x - b.x) <= 1 && std::abs(a.y - b.y) <= 1;
    }
    void MoveTo(Vec2 corner)
    {
        const FrMetrics now = FrGetMetrics(Frame());
        FrSetPlacement(Frame(), RectFromPosSize(corner, {now.size.width, now.size.height}));
    }
    void FadeOut(bool isReported)
    {
        StopTimers();
        const float alpha = m_isShown ? 1 : 0;
        m_isShown = false;
        const bool returns = Has(GM_NOTICE_RETURNS);
        FrFade(Frame(), returns ? 0u : FR_FADE_DESTROY, alpha, 0, FADE_SECONDS);
        if (returns)
            FrTimerSet(Frame(), FADED, FADE_SECONDS);
        if (isReported)
            FrNotifyParent(Frame(), CtlTurnDone{.staysShown = true});
    }
    void Hide()
    {
        StopTimers();
        m_isShown = false;
        FrFade(Frame(), FR_FADE_JUMP, 0, 0, 0);
        FrNotifyParent(Frame(), CtlTurnDone{});
    }

    float m_seconds = 0;     // 0: not known yet
    bool m_isShown = false;
    bool m_isTold = false;     // to its window
    bool m_isPlaced = false;
    bool m_waitsForRoom = false;
    Vec2 m_usual;                         // in its queue, which has placed it there and may move
    std::optional<Vec2> m_aside;          // where it has gone instead, until that place is free again
    bool m_coversInstruments = false;     // there, which it leaves as soon as it can
    bool m_hasStayed = false;             // long enough for others to want its turn
};

constexpr FrRow<Notice> ROWS[] = {
    FrOn<FrCreateMsg, &Notice::Create>,
    FrOn<FrReadyMsg, &Notice::Ready>,
    FrOn<FrPlacedMsg, &Notice::Placed>,
    // from its window
    FrOn<GmNoticeStayMsg, &Notice::Stay>,
    FrOn<GmNoticeEndMsg, &Notice::End>,
    // from the queue
    FrOn<CtlTurnMsg, &Notice::TakeTurn>,
    FrOn<CtlTurnEndMsg, &Notice::EndTurn>,
    FrOn<CtlTurnWaitingMsg, &Notice::LetOthers>,
    // from the player, and by itself
    FrOn<FrPressMsg, &Notice::Press>,
    FrOn<FrCloseMsg, &Notice::Close>,
    FrOn<FrTimerMsg, &Notice::Tick>,
};
}

constinit const FrClass GmNoticeProc = {.rows = ROWS};

void GmNoticeSpare(FrameId frame)
{
    s_spared.push_back(frame);
}

bool GmNoticeHasRoom(const Rect& wanted)
{
    return IsFree(FindWindows(), wanted);
}

Rect GmNoticeFindRoom(const Rect& wanted)
{
    const FrameId view = GmViewGetFrame();
    const Rects taken = FindWindows();
    if (!FrIsValid(view) || IsFree(taken, wanted))
        return wanted;
    const std::optional<Vec2> room = FindRoom(taken, wanted, FrGetSize(view));
    return room ? RectFromPosSize(*room, {wanted.x1 - wanted.x0, wanted.y1 - wanted.y0}) : wanted;
}
