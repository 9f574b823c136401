// Controls in a window of the test's, which writes down what they tell it.
#pragma once

#include "../../tools/Support/User.h"
#include "Core/TestDevice.h"
#include "Text/LangApi.h"
#include "Text/TextFixture.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlProtocol.h"
#include "Ui/Frame/FrInt.h"

#include <functional>
#include <string>

class ControlsWindow : public CtlInstance
{
public:
    // Notes of frames themselves are left out.
    void Hear(const FrNotifyMsg& in)
    {
        constexpr uint32_t FIRST_OF_CONTROLS = 6;
        if (in.type->code < FIRST_OF_CONTROLS)
            return;
        std::string word = std::to_string(in.child) + in.type->name;
        if (const auto* note = in.As<CtlChecked>())
            word += note->isChecked ? "+" : "-";
        if (const auto* note = in.As<CtlHovered>())
            word += note->isOver ? "+" : "-";
        if (const auto* note = in.As<CtlTextReady>())
            word += std::to_string(note->cookie) + ":" + std::to_string(note->length);
        s_heard += (s_heard.empty() ? "" : " ") + word;
        if (s_onNote)
            s_onNote(in);
    }

    static inline std::string s_heard;
    static inline std::function<void(const FrNotifyMsg&)> s_onNote;
};
inline constexpr FrRow<ControlsWindow> CONTROLS_WINDOW_ROWS[] = {FrOn<FrNotifyMsg, &ControlsWindow::Hear>};
inline constinit const FrClass CONTROLS_WINDOW = {.rows = CONTROLS_WINDOW_ROWS, .base = &CtlDefProc};

// Needs the room that its parameter tells, an FrArea.
class SizedFrame : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { m_needed = in.Get<FrArea>(); }
    void Measure(FrMeasureMsg& in) { in.needed = m_needed; }

private:
    FrArea m_needed;
};
inline constexpr FrRow<SizedFrame> SIZED_ROWS[] = {FrOn<FrCreateMsg, &SizedFrame::Create>,
                                                   FrOn<FrMeasureMsg, &SizedFrame::Measure>};
inline constinit const FrClass SIZED_FRAME = {.rows = SIZED_ROWS};

class ControlsTest : public TextTest
{
protected:
    ControlsTest()
    {
        FrCreateRoot();
        FrSetTextSize(0);     // that of another test
        FrSetScreenSize({SIDE, SIDE});
        SetTexts(LANGUAGE_ENGLISH, {u"Bridge", u"Valley", u"Castle", u"Bay", u"", u"", u"", u"", u"%str1%"});
        SetTexts(LANGUAGE_GERMAN, {});
        m_window = FrCreate(FR_ROOT, {.proc = &CONTROLS_WINDOW, .style = FR_STYLE_FILL});
        FrLayoutPending();
        TakeHeard();
    }
    ~ControlsTest() override
    {
        ControlsWindow::s_onNote = nullptr;
        FrDestroyRoot();
    }

    // A unit is a pixel.
    FrameId Add(const FrClass& proc, const Rect& rect, uint32_t style = 0, const FrParam& parameter = {})
    {
        const FrameId frame =
            FrCreate(m_window, {.id = m_nextId++, .proc = &proc, .style = style, .parameter = parameter});
        FrSetPlacement(frame, rect);
        Show();
        return frame;
    }

    static std::string TakeHeard() { return std::exchange(ControlsWindow::s_heard, {}); }

    // One picture.
    static void Show()
    {
        FrLayoutPending();
        FrContentUpdate(0);
        FrMouseDeferredMove();
    }

    void Move(float x, float y) { m_user.Move(FR_ROOT, {x, y}); }
    void Down() { m_user.Press(); }
    void Up() { m_user.Release(); }
    void Click(float x, float y)
    {
        Move(x, y);
        m_user.Click();
    }

    static void Press(uint32_t key, uint32_t modifiers = 0)
    {
        for (const EvtType type : {EvtType::KEY_DOWN, EvtType::KEY_UP})
        {
            const EvtKey event{key, 0, modifiers};
            FrHandleEvent({.type = type, .size = sizeof event, .live = true}, &event);
        }
    }

    // The German texts are late.
    static void Arrive(std::u16string_view text)
    {
        StoreFile(LANGUAGE_GERMAN, TextWriteRecord(text));
        TextUpdate(0);
    }

    static constexpr uint32_t SIDE = 1000;

    TestDevice m_device;
    FrameId m_window{};

    User m_user;
    uint32_t m_nextId = 0;
};
