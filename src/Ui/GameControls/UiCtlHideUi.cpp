#include "Ui/GameControls/UiCtlHideUi.h"

#include "Base/rtl/Prop.h"
#include "Base/rtl/Str.h"
#include "Platform/Evt/EvtApi.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiCtlBtn.h"

namespace
{
constexpr uint32_t REST_TIMER = 1;     // the button has 0
constexpr float REST_SECONDS = 1, COUNTDOWN_SECONDS = 10;
constexpr EvtType INPUT[] = {EvtType::MOUSE_MOVE, EvtType::MOUSE_DOWN, EvtType::KEY_DOWN};

class HideUi : public CtlInstance
{
public:
    void Create()
    {
        if (s_current)
            FrDestroy(s_current->Frame());
        s_current = this;
        CtlBtnSetText(Frame(), TEXT_HIDE_INTERFACE);
    }
    void End()
    {
        SetShown(true);
        Watch(false);
        s_current = nullptr;
    }
    void Hear(const FrOwnNoteMsg& in)
    {
        if (const auto* checked = in.As<CtlChecked>())
            Enable(checked->isChecked);
    }
    void Check(const CtlBtnCheckMsg& in) { Enable(in.isChecked); }

    // Nobody has touched mouse and keyboard for a second.
    void Rest(const FrTimerMsg& in)
    {
        if (in.timer != REST_TIMER || !CtlBtnIsChecked(Frame()))
            return;
        m_left = COUNTDOWN_SECONDS;
        ShowLeft();
        m_isCounting = true;
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void Tick(const FrTickMsg& in)
    {
        const auto before = static_cast<uint32_t>(m_left);
        m_left = std::max(m_left - in.seconds, 0.0f);
        if (static_cast<uint32_t>(m_left) != before)
            ShowLeft();
        if (m_left > 0)
            return;
        StopCountdown();
        SetShown(false);
    }

private:
    static void OnInput(const EvtInfo&, const void*)
    {
        if (!ED_CHECK(s_current))
            return;
        s_current->StopCountdown();
        s_current->SetShown(true);
        s_current->AwaitRest();
    }

    void Enable(bool isOn)
    {
        Watch(isOn);
        if (isOn)
            AwaitRest();
        else
            StopCountdown();
    }
    void Watch(bool isOn);
    void AwaitRest()
    {
        FrTimerKill(Frame(), REST_TIMER);
        FrTimerSet(Frame(), REST_TIMER, REST_SECONDS);
    }
    void StopCountdown()
    {
        if (!std::exchange(m_isCounting, false))
            return;
        FrMsgUnsubscribe<FrTickMsg>(*this);
        CtlBtnSetText(Frame(), TEXT_HIDE_INTERFACE);
    }
    void ShowLeft();
    void SetShown(bool isShown)
    {
        if (std::exchange(m_isShown, isShown) == isShown)
            return;
        FrShowInterface(isShown);
        FrCursorShow(isShown);
    }

    static inline HideUi* s_current;

    float m_left = 0;     // seconds until the interface is hidden
    bool m_isCounting = false;
    bool m_isWatching = false;     // mouse and keyboard
    bool m_isShown = true;
};

void HideUi::Watch(bool isOn)
{
    if (std::exchange(m_isWatching, isOn) == isOn || !PropGetContext())
        return;     // at the end of the process there is no input any more
    for (const EvtType type : INPUT)
        if (isOn)
            EvtRegisterHandler(type, OnInput, 1);
        else
            EvtUnregisterHandler(type, OnInput);
}

void HideUi::ShowLeft()
{
    const auto seconds = static_cast<uint32_t>(m_left);
    char16_t minutesText[16], secondsText[16];
    StrPrintfW(minutesText, std::size(minutesText), u"%02u", seconds / 60);
    StrPrintfW(secondsText, std::size(secondsText), u"%02u", seconds % 60);
    const CodedText label = TextConcat(TEXT_HIDE_INTERFACE, {TEXT_STRING, Lit1(u" ")});
    CtlBtnSetText(Frame(), TextConcat(label, {TEXT_MINUTES_SECONDS_2, Lit1(minutesText), Lit2(secondsText)}));
}

constexpr FrRow<HideUi> ROWS[] = {
    FrOn<FrCreateMsg, &HideUi::Create>, FrOn<FrDestroyMsg, &HideUi::End>,      FrOn<FrOwnNoteMsg, &HideUi::Hear>,
    FrOn<FrTimerMsg, &HideUi::Rest>,    FrHearWhile<FrTickMsg, &HideUi::Tick>, FrOn<CtlBtnCheckMsg, &HideUi::Check>,
};
}

constinit const FrClass UiCtlHideUiProc = {.rows = ROWS, .base = &UiCtlBtnProc, .style = CTL_BTN_CHECK};
