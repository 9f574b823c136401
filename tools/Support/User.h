// Somebody at mouse and keyboard, for boards of controls and for tests.
//
// Each deed goes to the frames as the events that it would be, and what it brings about is there when the call returns.
// Only waiting takes time.
#pragma once

#include "Platform/Evt/EvtOs.h"
#include "Ui/Frame/FrInt.h"

class User
{
public:
    // --- The mouse ---

    void Move(FrameId to)
    {
        const FrArea size = FrGetSize(to);
        Move(to, {size.width / 2, size.height / 2});
    }
    // From the lower left corner of the whole frame.
    void Move(FrameId to, Vec2 point)
    {
        const FrFrame* frame = FrFind(to);
        if (!ED_CHECK(frame))
            return;
        const FrArea screen = FrGetScreenSize();
        m_mouse.x = (frame->outer.x0 + point.x) / screen.width;
        m_mouse.y = (frame->outer.y0 + point.y) / screen.height;
        Send(EvtType::MOUSE_MOVE, m_mouse);
    }

    void Press(OsMouseButton button = OsMouseButton::LEFT, bool isDouble = false)
    {
        m_mouse.held |= 1u << static_cast<uint32_t>(button);
        SendButton(EvtType::MOUSE_DOWN, button, isDouble ? EVT_MOUSE_DOUBLE : 0);
    }
    void Release(OsMouseButton button = OsMouseButton::LEFT) { Up(button, 0); }
    void LosePressed(OsMouseButton button = OsMouseButton::LEFT) { Up(button, EVT_MOUSE_TAKEN_AWAY); }
    void Click(OsMouseButton button = OsMouseButton::LEFT)
    {
        Press(button);
        Release(button);
    }
    void Click(FrameId on)
    {
        Move(on);
        Click();
    }
    void DoubleClick(FrameId on)
    {
        Click(on);
        Press(OsMouseButton::LEFT, true);
        Release();
    }

    // Above 0 away from the user.
    void Wheel(int32_t notches)
    {
        constexpr int32_t NOTCH = 120;
        EvtMouse event = m_mouse;
        event.button = static_cast<uint32_t>(notches * NOTCH);
        Send(EvtType::MOUSE_WHEEL, event);
    }

    // --- The keyboard ---

    // The modifiers are held meanwhile: KEY_ALT, KEY_CTRL, KEY_SHIFT.
    void Key(uint32_t key, std::initializer_list<KeyCode> modifiers = {})
    {
        for (const KeyCode modifier : modifiers)
            KeyDown(modifier);
        KeyDown(key);
        KeyUp(key);
        for (const KeyCode modifier : modifiers)
            KeyUp(modifier);
    }
    void KeyDown(uint32_t key)
    {
        if (key <= KEY_SHIFT)
            m_mouse.modifiers |= 1u << key;
        Send(EvtType::KEY_DOWN, EvtKey{key, 0, m_mouse.modifiers});
    }
    void KeyUp(uint32_t key)
    {
        if (key <= KEY_SHIFT)
            m_mouse.modifiers &= ~(1u << key);
        Send(EvtType::KEY_UP, EvtKey{key, 0, m_mouse.modifiers});
    }
    void Type(std::u16string_view text)
    {
        for (const char16_t character : text)
        {
            const uint32_t key = KeyOf(character);
            KeyDown(key);
            Send(EvtType::CHARACTER, EvtChar{character, 0, 0, m_mouse.modifiers});
            KeyUp(key);
        }
    }

    // --- Time ---

    static void Wait(float seconds)
    {
        constexpr float STEP = 0.1f;
        for (; seconds > 0; seconds -= STEP)
            Step(std::min(seconds, STEP));
    }

private:
    static uint32_t KeyOf(char16_t character)
    {
        if (character == u' ')
            return KEY_SPACE;
        const char16_t upper = character >= u'a' && character <= u'z' ? char16_t(character - u'a' + u'A') : character;
        const bool hasKey = (upper >= u'A' && upper <= u'Z') || (upper >= u'0' && upper <= u'9');
        return hasKey ? upper : uint32_t{KEY_UNKNOWN};
    }

    void Up(OsMouseButton button, uint32_t second)
    {
        m_mouse.held &= ~(1u << static_cast<uint32_t>(button));
        SendButton(EvtType::MOUSE_UP, button, second);
    }
    void SendButton(EvtType type, OsMouseButton button, uint32_t second)
    {
        EvtMouse event = m_mouse;
        event.button = static_cast<uint32_t>(button);
        event.second = second;
        Send(type, event);
    }

    // The next event meets what this one has brought about.
    template <typename Payload>
    static void Send(EvtType type, const Payload& payload)
    {
        EvtOsTrack(type, &payload);
        FrHandleEvent({.type = type, .size = sizeof payload, .live = true}, &payload);
        FrLayoutPending();
        FrMouseDeferredMove();
        FrContentUpdate(0);
    }

    // One picture, and all that goes before it.
    static void Step(float seconds)
    {
        EvtFrame frame{};
        FrBroadcast(FrTickMsg{seconds, seconds});
        FrBroadcast(FrUpdateMsg{seconds, seconds, &frame});
        FrTimerAdvance(seconds);
        FrRender(seconds);
    }

    EvtMouse m_mouse{};
};
