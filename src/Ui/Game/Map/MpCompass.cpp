#include "Ui/Game/Map/MpCompass.h"

#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/CinematicEvents.h"
#include "Events/PartyEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstKey.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Map/MpFlags.h"
#include "Ui/Game/Map/MpSigns.h"
#include "Ui/Game/Map/MpView.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
// --- A flag that waits for its place ---

class FlagSign : public CtlInstance     // under the mouse
{
public:
    void Create(const FrCreateMsg& in) { m_flag = in.Number(); }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            GmCellAdd(Frame(), ART_MAP_SIGNS, static_cast<uint32_t>(MpSign::FLAG) + m_flag, in.rect, 0);
    }

private:
    uint32_t m_flag = 0;
};
constexpr FrRow<FlagSign> SIGN_ROWS[] = {
    FrOn<FrCreateMsg, &FlagSign::Create>,
    FrOn<FrBuildMsg, &FlagSign::Build>,
};
constinit const FrClass FLAG_SIGN = {.rows = SIGN_ROWS};

FR_MESSAGE(64, TakeFlagMsg);
FR_MESSAGE(65, PutFlagBackMsg);

class FlagButton : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_flag = in.Number();
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        UiTipSetText(Frame(),
                     TextJoin(ConstKeyGetName(ACTION_FLAG_ALL + m_flag), TEXT_LINE_BREAK, TEXT_FLAG_GOES_BACK));
    }
    void Press(const FrPressMsg& in) { m_drag.Press(in); }
    void Move(const FrMouseMoveMsg& in)
    {
        if (m_drag.Starts(in))
            m_drag.Begin(Frame(), MpDragFlag{m_flag}, {&FLAG_SIGN, FrGetSize(Frame()), m_flag});
    }
    void Release(const FrReleaseMsg& in)
    {
        if (m_drag.Release(in))
            Take();
    }
    // The next press drops it.
    void Take()
    {
        const FrArea size = FrGetSize(Frame());
        FrDragCancel();
        FrDragImageCreate(&FLAG_SIGN, m_flag, size, {size.width / 2, size.height / 2});
        FrDragBegin(Frame(), OsMouseButton::LEFT, FrDragMode::NEXT_PRESS, MpDragFlag{m_flag});
        m_isTaken = true;
    }
    void PutBack()
    {
        if (m_isTaken || m_drag.IsDragging())
            FrDragCancel();
    }
    void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    // Where it came from, it calls the heroes back.
    void Judge(FrDragOverMsg& in)
    {
        if (in.As<MpDragFlag>())
            in.answer = GM_DRAG_TAKEN;
    }
    void Drop(const FrDropMsg& in)
    {
        if (const auto* drag = in.As<MpDragFlag>())
            MpFlagTakeBack(drag->flag);
    }
    void EndDrag()
    {
        m_isTaken = false;
        m_drag.End(Frame());
    }

private:
    uint32_t m_flag = 0;
    bool m_isTaken = false;
    GmDragSource m_drag;
};
constexpr FrRow<FlagButton> BUTTON_ROWS[] = {
    FrOn<FrCreateMsg, &FlagButton::Create>,
    // the mouse
    FrOn<FrPressMsg, &FlagButton::Press>,
    FrOn<FrMouseMoveMsg, &FlagButton::Move>,
    FrOn<FrReleaseMsg, &FlagButton::Release>,
    FrOn<FrDragMoveMsg, &FlagButton::Drag>,
    FrOn<FrDragOverMsg, &FlagButton::Judge>,
    FrOn<FrDropMsg, &FlagButton::Drop>,
    FrOn<FrDragEndMsg, &FlagButton::EndDrag>,
    // from the compass
    FrOn<TakeFlagMsg, &FlagButton::Take>,
    FrOn<PutFlagBackMsg, &FlagButton::PutBack>,
};
constinit const FrClass FLAG_BUTTON = {.rows = BUTTON_ROWS, .base = &FLAG_SIGN};

// --- The compass ---

enum : uint32_t
{
    FLAGS,     // one child each
    VIEW = FLAGS + MP_FLAGS
};
constexpr FrChild CHILDREN[] = {
    {VIEW, u"View", &MpViewProc},
};
constexpr const char16_t* FLAG_NAMES[MP_FLAGS] = {u"FlagAll", u"Flag1", u"Flag2", u"Flag3"};

class Compass : public GmPlain
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());     // where it shows no flags, the world can be clicked
        FrCreateChildren(Frame(), CHILDREN);
        for (uint32_t flag = 0; flag < MP_FLAGS; ++flag)
            FrCreate(Frame(), {.id = FLAGS + flag, .proc = &FLAG_BUTTON, .parameter = flag, .name = FLAG_NAMES[flag]});
        FrFormApply(Frame(), u"Compass");
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr float FLAGS_HEIGHT = 28;     // below the map
        if (in.Has(0))
            UiArtAdd(Frame(), ART_PANEL_POPUP, {in.rect.x0, in.rect.y0 + FLAGS_HEIGHT, in.rect.x1, in.rect.y1}, 0);
    }
    void Measure(FrMeasureMsg& in) { in.needed = in; }     // as large as the player wants it
    void Refresh() override
    {
        for (uint32_t flag = 0; flag < MP_FLAGS; ++flag)
            FrShow(Child(FLAGS + flag), MpFlagIsOffered(flag));
        MpFlagShowInWorld();
    }

    void TakeFlag(const MpCompassFlagMsg& in)
    {
        if (in.flag < MP_FLAGS && MpFlagIsOffered(in.flag))
            FrSendMessage(Child(FLAGS + in.flag), TakeFlagMsg{});
        for (uint32_t flag = 0; in.flag == MP_FLAG_CANCEL && flag < MP_FLAGS; ++flag)
            FrSendMessage(Child(FLAGS + flag), PutFlagBackMsg{});
    }
    void TakeFlagsBack()
    {
        for (uint32_t flag = 0; flag < MP_FLAGS; ++flag)
            MpFlagTakeBack(flag);
    }
};
constexpr FrRow<Compass> ROWS[] = {
    FrOn<FrCreateMsg, &Compass::Create>,
    FrOn<FrBuildMsg, &Compass::Build>,
    FrOn<FrMeasureMsg, &Compass::Measure>,
    FrOn<MpCompassFlagMsg, &Compass::TakeFlag>,
    FrOn<MpCompassFlagsBackMsg, &Compass::TakeFlagsBack>,
    // flags, and those whom they send; during a scene none are seen
    FrHear<HeroFlagMoved, &Compass::Later>,
    FrHear<PartyFlagMoved, &Compass::Later>,
    FrHear<HeroActivated, &Compass::Later>,
    FrHear<HeroDeactivated, &Compass::Later>,
    FrHear<HeroAdded, &Compass::Later>,
    FrHear<HeroRenumbered, &Compass::Later>,
    FrHear<PartyHeroAdded, &Compass::Later>,
    FrHear<PartyHeroRemoved, &Compass::Later>,
    FrHear<CinematicEnded, &Compass::Later>,
};
}

constinit const FrClass MpCompassProc = {.rows = ROWS};
