#include "Win/Imm.h"

#include "Win/InputMethod.h"

#include <algorithm>
#include <cstring>
#include <map>

struct WinInputContext
{
};

namespace
{
WinInputContext s_own;     // the context that each window has from the start

struct Contexts
{
    std::mutex lock;
    std::map<HWND, HIMC> ofWindows;     // that have another one than their own
};
Contexts& TheContexts()
{
    static Contexts& contexts = *new Contexts;
    return contexts;
}

bool IsServed(HIMC context)
{
    return context && context != &s_own;
}

std::vector<HWND> WindowsOf(HIMC context)
{
    Contexts& contexts = TheContexts();
    const std::lock_guard guard(contexts.lock);
    std::vector<HWND> windows;
    for (const auto& [window, used] : contexts.ofWindows)
        if (used == context)
            windows.push_back(window);
    return windows;
}

// The bytes that there are, or as many as fit.
LONG CopyOut(const void* data, size_t bytes, void* buffer, DWORD size)
{
    if (!buffer || !size)
        return static_cast<LONG>(bytes);
    const size_t copied = std::min<size_t>(bytes, size);
    if (copied)
        std::memcpy(buffer, data, copied);
    return static_cast<LONG>(copied);
}
template <typename List>
LONG CopyList(const List& list, void* buffer, DWORD size)
{
    return CopyOut(list.data(), list.size() * sizeof(list[0]), buffer, size);
}
}     // namespace

HIMC ImmCreateContext()
{
    WinMethodStart();
    return new WinInputContext;
}

BOOL ImmDestroyContext(HIMC context)
{
    if (!IsServed(context))
        return FALSE;
    for (const HWND window : WindowsOf(context))
        ImmAssociateContext(window, &s_own);
    delete context;
    return TRUE;
}

HIMC ImmAssociateContext(HWND window, HIMC context)
{
    // What still waits for the window belongs to the context that it had.
    const HIMC before = ImmGetContext(window);
    if (IsServed(before) && !IsServed(context))
        WinMethodServe(window, WinService::NONE);
    {
        Contexts& contexts = TheContexts();
        const std::lock_guard guard(contexts.lock);
        if (context == &s_own)
            contexts.ofWindows.erase(window);
        else
            contexts.ofWindows[window] = context;
    }
    if (!IsServed(before) && IsServed(context))
        WinMethodServe(window, WinService::ALL);
    return before;
}

BOOL ImmAssociateContextEx(HWND window, HIMC, DWORD flags)
{
    if (flags != IACE_DEFAULT)
        return FALSE;
    ImmAssociateContext(window, &s_own);
    WinMethodStart();
    WinMethodServe(window, WinService::RESULTS);
    return TRUE;
}

HIMC ImmGetContext(HWND window)
{
    Contexts& contexts = TheContexts();
    const std::lock_guard guard(contexts.lock);
    const auto found = contexts.ofWindows.find(window);
    return found == contexts.ofWindows.end() ? &s_own : found->second;
}

BOOL ImmReleaseContext(HWND, HIMC)
{
    return TRUE;
}

BOOL ImmGetConversionStatus(HIMC context, DWORD* conversion, DWORD* sentence)
{
    *conversion = ImmGetOpenStatus(context) ? IME_CMODE_NATIVE : 0;
    *sentence = 0;
    return context != nullptr;
}

BOOL ImmGetOpenStatus(HIMC context)
{
    return IsServed(context) && WinMethodIsOpen();
}

LONG ImmGetCompositionStringW(HIMC context, DWORD part, void* buffer, DWORD size)
{
    if (!IsServed(context))
        return 0;
    const WinComposing shown = WinMethodTaken();
    switch (part)
    {
    case GCS_COMPSTR:
        return CopyList(shown.text, buffer, size);
    case GCS_COMPATTR:
        return CopyList(shown.attributes, buffer, size);
    case GCS_COMPCLAUSE:
        return CopyList(shown.clauses, buffer, size);
    case GCS_CURSORPOS:
        return static_cast<LONG>(shown.caret);
    case GCS_RESULTSTR:
        return CopyList(shown.result, buffer, size);
    default:
        return 0;
    }
}

DWORD ImmGetCandidateListW(HIMC context, DWORD list, CANDIDATELIST* buffer, DWORD size)
{
    const WinComposing shown = IsServed(context) && list == 0 ? WinMethodTaken() : WinComposing{};
    if (shown.candidates.empty())
        return 0;
    const size_t count = shown.candidates.size();
    const size_t head = offsetof(CANDIDATELIST, dwOffset) + count * sizeof(DWORD);
    std::u16string texts;
    std::vector<DWORD> offsets;
    for (const std::u16string& candidate : shown.candidates)
    {
        offsets.push_back(static_cast<DWORD>(head + texts.size() * sizeof(WCHAR)));
        (texts += candidate) += u'\0';
    }
    const DWORD needed = static_cast<DWORD>(head + texts.size() * sizeof(WCHAR));
    if (!buffer || size < needed)
        return buffer ? 0 : needed;

    const DWORD page = std::max(shown.pageSize, 1u);
    *buffer = {needed, 0, static_cast<DWORD>(count), shown.selected, shown.selected / page * page, shown.pageSize, {}};
    std::memcpy(buffer->dwOffset, offsets.data(), count * sizeof(DWORD));
    std::memcpy(reinterpret_cast<uint8_t*>(buffer) + head, texts.data(), texts.size() * sizeof(WCHAR));
    return needed;
}

UINT ImmGetIMEFileNameA(HKL, char* name, UINT size)
{
    const std::string engine = WinMethodName();
    if (engine.empty())
        return 0;
    const std::string file = engine + ".ime";
    if (!name || !size)
        return static_cast<UINT>(file.size());
    const size_t length = std::min<size_t>(file.size(), size - 1);
    std::copy_n(file.data(), length, name);
    name[length] = 0;
    return static_cast<UINT>(length);
}

UINT ImmGetVirtualKey(HWND)
{
    return WinQueue::Mine().MethodKey();
}

BOOL ImmNotifyIME(HIMC context, DWORD action, DWORD index, DWORD value)
{
    if (!IsServed(context))
        return FALSE;
    switch (action)
    {
    case NI_CLOSECANDIDATE:
        WinMethodCloseCandidates();
        return TRUE;
    case NI_SELECTCANDIDATESTR:
        WinMethodChoose(value);
        return TRUE;
    case NI_SETCANDIDATE_PAGESTART:
        WinMethodTurnTo(value);
        return TRUE;
    case NI_COMPOSITIONSTR:
        if (index != CPS_COMPLETE && index != CPS_CANCEL)
            return FALSE;
        WinMethodEndComposition(index == CPS_COMPLETE);
        return TRUE;
    default:
        return FALSE;
    }
}

BOOL ImmSetCompositionWindow(HIMC context, COMPOSITIONFORM* form)
{
    if (!IsServed(context))
        return FALSE;
    const std::vector<HWND> windows = WindowsOf(context);
    POINT corner = {form->rcArea.left, form->rcArea.top};
    if (windows.empty() || !ClientToScreen(windows[0], &corner))
        return FALSE;
    WinMethodPlace({corner.x, corner.y, corner.x + form->rcArea.right - form->rcArea.left,
                    corner.y + form->rcArea.bottom - form->rcArea.top});
    return TRUE;
}

UINT GetReadingString(HIMC context, UINT size, WCHAR* reading, int* errorIndex, BOOL* isVertical, UINT* mostCharacters)
{
    constexpr UINT MOST_CHARACTERS = 255;
    const std::u16string text = IsServed(context) ? WinMethodTaken().reading.substr(0, MOST_CHARACTERS) : u"";
    *errorIndex = static_cast<int>(text.size());     // the end: nothing is wrong
    *isVertical = FALSE;
    *mostCharacters = MOST_CHARACTERS;
    if (reading)
        std::copy_n(text.data(), std::min<size_t>(size, text.size()), reading);
    return static_cast<UINT>(text.size());
}

// The service shows none of its own while a program shows it.
BOOL ShowReadingWindow(HIMC, BOOL)
{
    return TRUE;
}
