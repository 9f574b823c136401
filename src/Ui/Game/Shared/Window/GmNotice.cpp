#include "Ui/Game/Shared/Window/GmNotice.h"

#include "Ui/BareControls/CtlProtocol.h"
#include "Ui/Frame/Frame.h"

namespace
{
constexpr float FADE_SECONDS = 1, HURRY_SECONDS = 4;

// Among the window's own.
enum Timer : uint32_t
{
    STAY = 0x4E000000,
    HURRY,
    FADED
};

class Notice : public CtlInstance
{
public:
    void Create() { FrSetAlpha(Frame(), 0); }
    void Ready()
    {
        if (Has(GM_NOTICE_RETURNS) && m_seconds == 0)
            FrNotifyParent(Frame(), CtlTurnDone{});
    }

    void Stay(const GmNoticeStayMsg& in)
    {
        m_seconds = in.seconds;
        if (FrNotifyParent(Frame(), CtlTurnIsMine{}).isMine)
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
        for (const uint32_t timer : {STAY, HURRY, FADED})
            FrTimerKill(Frame(), timer);
    }

    void Show()
    {
        StopTimers();
        m_isShown = true;
        m_hasStayed = false;
        FrFade(Frame(), 0, 0, 1, FADE_SECONDS);
        FrTimerSet(Frame(), STAY, m_seconds + FADE_SECONDS);
        if (Has(GM_NOTICE_HURRY))
            FrTimerSet(Frame(), HURRY, HURRY_SECONDS);
        if (Has(GM_NOTICE_FRONT))
            FrActivate(Frame());
        FrSendMessage(Frame(), GmNoticeShownMsg{});
    }
    void FadeOut(bool isReported)
    {
        StopTimers();
        m_isShown = false;
        const bool returns = Has(GM_NOTICE_RETURNS);
        FrFade(Frame(), returns ? 0u : FR_FADE_DESTROY, 1, 0, FADE_SECONDS);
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
    bool m_hasStayed = false;     // long enough for others to want its turn
};

constexpr FrRow<Notice> ROWS[] = {
    FrOn<FrCreateMsg, &Notice::Create>,
    FrOn<FrReadyMsg, &Notice::Ready>,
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
