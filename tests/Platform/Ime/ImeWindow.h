// A window whose text field an input method serves, and what the game hears of that.
#pragma once

#include "Platform/Ime/ImeInput.h"
#include "Platform/Ime/ImeInt.h"
#include "Win/WindowInt.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <thread>
#include <vector>

constexpr int A_LONG_TIME_MS = 60'000;

// What a record brought, read and freed.
struct Heard
{
    OsInputKind kind;
    int32_t x;
    uint32_t first, second;
    std::u16string text = {};
    std::vector<uint32_t> words = {};     // at the start of what was attached
    std::vector<ImeClause> clauses = {};

    explicit Heard(const OsInputRecord& record)
        : kind(record.kind), x(record.x), first(record.first), second(record.second)
    {
        if (!record.attached)
            return;
        const auto* bytes = static_cast<const uint8_t*>(record.attached);
        const size_t head = kind == OsInputKind::IME_READING ? 4 : 8;
        words.resize(head);
        std::memcpy(words.data(), bytes, head * 4);
        const size_t textBytes = kind == OsInputKind::IME_COMPOSITION ? words[6] : words[head - 1];
        text.resize(textBytes / 2);
        std::memcpy(text.data(), bytes + head * 4, textBytes);
        if (kind == OsInputKind::IME_COMPOSITION)
        {
            text.pop_back();
            clauses.resize(words[5]);
            if (!clauses.empty())
                std::memcpy(clauses.data(), bytes + head * 4 + textBytes, words[7]);
        }
        MemFree(record.attached);
    }
};

class ImeWindow : public testing::Test
{
protected:
    void SetUp() override
    {
        WinInject::MethodPatience(A_LONG_TIME_MS);
        const WNDCLASSW windowClass = {
            .lpfnWndProc = [](HWND window, UINT message, WPARAM first, LPARAM second) -> LRESULT {
                return OsInputWndProc(window, message, first, second) ? 0
                                                                      : DefWindowProcW(window, message, first, second);
            },
            .lpszClassName = u"Composing"};
        RegisterClassW(&windowClass);
    }
    void Open()
    {
        ImeInitialize();
        window = CreateWindowExW(0, u"Composing", u"", WS_POPUP, 200, 100, 640, 480, 0, nullptr, nullptr, nullptr);
        ImeAttachWindow(window);
        WinInject::Focus(window, true);
    }
    void TearDown() override
    {
        WinInject::Focus(window, false);
        ImeShutdown(window);
        Hear();
        DestroyWindow(window);
        Hear();
    }

    void Hear()
    {
        bool quit = false;
        while (OsInputPumpMessage(&quit))
            ;
        for (OsInputRecord record; OsInputGetRecord(&record);)
            heard.emplace_back(record);
    }
    // Until the last record of a kind is as wanted.
    template <typename Wanted>
    bool HearUntil(OsInputKind kind, Wanted wanted)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(A_LONG_TIME_MS);
        while (std::chrono::steady_clock::now() < end)
        {
            Hear();
            if (const Heard* last = Last(kind); last && wanted(*last))
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return false;
    }
    bool HearText(const std::u16string& text)
    {
        return HearUntil(OsInputKind::IME_COMPOSITION, [&](const Heard& last) { return last.text == text; });
    }
    const Heard* Last(OsInputKind kind) const
    {
        for (size_t i = heard.size(); i-- > 0;)
            if (heard[i].kind == kind)
                return &heard[i];
        return nullptr;
    }
    std::u16string Typed() const
    {
        std::u16string typed;
        for (const Heard& each : heard)
            if (each.kind == OsInputKind::CHARACTER)
                typed += static_cast<char16_t>(each.first);
        return typed;
    }
    void Type(int scanCode, const char16_t* text = u"")
    {
        WinInject::Key(window, scanCode, true);
        if (*text)
            WinInject::Text(window, text);
        WinInject::Key(window, scanCode, false);
    }
    // A text field that gets the focus.
    void Enter(std::u16string text, uint32_t caret)
    {
        ImeEnable(window);
        ImeSetFocusedText(text.c_str(), static_cast<uint32_t>(text.size()) + 1);
        ImeSetSelection(caret, caret, caret);
    }
    bool HearKind(ImeKind kind)
    {
        return HearUntil(OsInputKind::IME_STATE,
                         [&](const Heard& state) { return state.second == static_cast<uint32_t>(kind); });
    }

    HWND window = 0;
    std::vector<Heard> heard;
};
