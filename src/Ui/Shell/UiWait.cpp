#include "Ui/Shell/UiWait.h"

#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/Shell/UiError.h"

// --- Asking ---

namespace
{
class Ask : public CtlInstance
{
public:
    void Hear(FrOwnNoteMsg& in)
    {
        const DlgMsgAnswered* answered = in.As<DlgMsgAnswered>();
        if (!answered)
            return;
        in.isAnswered = true;
        const DlgMsgButton button = answered->button;
        const bool isChecked =
            FrTestStyle(Frame(), DLG_MSG_CHECK_BOX) && FrSendMessage(Frame(), DlgMsgGetCheckedMsg{}).isChecked;
        FrNotifyParent(Frame(), UiAnswered{button == DlgMsgButton::OK || button == DlgMsgButton::YES,
                                           button == DlgMsgButton::CANCEL, isChecked});
    }
};
constexpr FrRow<Ask> ASK_ROWS[] = {FrOn<FrOwnNoteMsg, &Ask::Hear>};
constinit const FrClass AskProc = {.rows = ASK_ROWS, .base = &UiCtlDlgMsgProc};
}

FrameId UiAsk(FrameId asker, uint32_t child, CodedText question, const UiAnswers& answers)
{
    FrDestroy(FrGetChild(asker, child));
    uint32_t style = answers.style;
    if (answers.no)
        style |= answers.cancel ? DLG_MSG_YES | DLG_MSG_NO | DLG_MSG_CANCEL : DLG_MSG_YES | DLG_MSG_NO;
    else
        style |= DLG_MSG_OK;
    if (answers.checkBox)
        style |= DLG_MSG_CHECK_BOX;

    const FrameId box = FrCreate(asker, {.id = child, .proc = &AskProc, .style = style, .parameter = question});
    FrHandlerPush(box, &UiCtlDlgProc);
    DlgMsgSetLabel(box, answers.no ? DlgMsgButton::YES : DlgMsgButton::OK, answers.yes);
    if (answers.no)
        DlgMsgSetLabel(box, DlgMsgButton::NO, answers.no);
    if (answers.no && answers.cancel)
        DlgMsgSetLabel(box, DlgMsgButton::CANCEL, answers.cancel);
    if (answers.checkBox)
    {
        FrSendMessage(box, DlgMsgCheckLabelMsg{answers.checkBox});
        FrSendMessage(box, DlgMsgCheckMsg{answers.isChecked});
    }
    return box;
}

FrameId UiTell(FrameId teller, uint32_t child, CodedText text, uint32_t style)
{
    return UiAsk(teller, child, text, {.yes = TEXT_OK, .no = nullptr, .style = style});
}

// --- The box of those who wait ---

namespace
{
class NetCancel : public CtlInstance
{
public:
    void Create()
    {
        constexpr float SECONDS = 3;
        FrSendMessage(Frame(), DlgMsgTextMsg{TEXT_PLEASE_WAIT});
        DlgMsgSetLabel(Frame(), DlgMsgButton::CANCEL, TEXT_CANCEL);
        FrTimerSet(Frame(), 0, SECONDS);
        FrHandlerPush(Frame(), &UiCtlDlgProc);
    }
    void Show()
    {
        FrShow(Frame(), true);
        FrSetKeyFocus(Frame());
    }
    void Hear(FrOwnNoteMsg& in)
    {
        if (!in.As<DlgMsgAnswered>())
            return;
        in.isAnswered = true;
        FrNotifyParent(Frame(), UiWaitGivenUp{});
    }
};
constexpr FrRow<NetCancel> NET_CANCEL_ROWS[] = {
    FrOn<FrCreateMsg, &NetCancel::Create>,
    FrOn<FrTimerMsg, &NetCancel::Show>,
    FrOn<FrOwnNoteMsg, &NetCancel::Hear>,
};
}

constinit const FrClass DlgNetCancelProc = {
    .rows = NET_CANCEL_ROWS, .base = &UiCtlDlgMsgProc, .style = DLG_MSG_CANCEL | DLG_MSG_STAYS | FR_STYLE_HIDDEN};

// --- Waiting for a reply ---

namespace
{
enum : uint32_t
{
    BOX,
    ERROR_DIALOG
};

struct WaitParam
{
    GcEvent event;
    GcKind kind;
    CodedText text;
};

class Wait : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& param = in.Get<WaitParam>();
        m_event = param.event;
        m_kind = param.kind;
        FrIgnoreMouse(Frame());
        FrEnable(FrGetParent(Frame()), false);
        FrSendMessage(FrCreate(Frame(), {.id = BOX, .proc = &DlgNetCancelProc}), DlgMsgTextMsg{param.text});
    }
    void Release()
    {
        if (std::exchange(m_isWaiting, false))
            FrEnable(FrGetParent(Frame()), true);
    }

    void GiveUp()
    {
        FrEnable(Child(BOX), false);     // until the request tells that it has ended
        GcCancelRequests(m_kind);
    }
    void Hear(const FrAppMsg& in);
    void CloseError() { Fail(false); }
    void RetryError() { Fail(true); }

private:
    // The window may wait anew in its handler, or end.
    template <typename Note>
    void Finish(const Note& note)
    {
        Release();
        FrNotifyParent(Frame(), note);
        FrDestroy(Frame());
    }
    void Fail(bool wantsAgain) { Finish(UiWaitFailed{m_result, wantsAgain}); }

    GcEvent m_event{};
    GcKind m_kind{};
    uint32_t m_result = GC_PENDING;
    bool m_isWaiting = true;
};

void Wait::Hear(const FrAppMsg& in)
{
    if (in.event->code != static_cast<uint32_t>(m_event) || m_result != GC_PENDING)
        return;
    m_result = UiFailure(in.event).Result();
    if (m_result == GC_SUCCESS)
        return Finish(UiWaitDone{in.event});
    FrDestroy(Child(BOX));
    if (m_result == GC_CANCELLED)
        return Fail(false);
    if (FrNotifyParent(Frame(), UiWaitRefused{m_result, in.event, false}).isMended)
    {
        Release();
        return FrDestroy(Frame());
    }
    UiErrorCreateRequestDialog(Frame(), ERROR_DIALOG, in.event);
}

constexpr FrRow<Wait> WAIT_ROWS[] = {
    FrOn<FrCreateMsg, &Wait::Create>,
    FrOn<FrDestroyMsg, &Wait::Release>,
    FrHear<FrAppMsg, &Wait::Hear>,
    FrFrom<BOX, UiWaitGivenUp, &Wait::GiveUp>,
    FrFrom<ERROR_DIALOG, UiErrorClosed, &Wait::CloseError>,
    FrFrom<ERROR_DIALOG, UiErrorRetried, &Wait::RetryError>,
};
constinit const FrClass WaitProc = {.rows = WAIT_ROWS};
}

FrameId UiWaitFor(FrameId waiting, uint32_t child, GcEvent event, GcKind kind, CodedText text)
{
    FrDestroy(FrGetChild(waiting, child));
    return FrCreate(waiting, {.id = child, .proc = &WaitProc, .parameter = WaitParam{event, kind, text}});
}
