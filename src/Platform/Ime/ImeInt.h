// What the sources of the input-method layer share: the state of the one input method, and records that they post.
#pragma once

#include "Platform/Ime/ImeText.h"
#include "Platform/Os/OsInput.h"
#include "Win/Imm.h"
#include "Win/Library.h"

#include <memory>
#include <string>

// By the language of the keyboard layout.
enum class ImeKind : uint32_t
{
    NONE,
    KOREAN,
    TRADITIONAL_CHINESE,
    SIMPLIFIED_CHINESE,
    JAPANESE
};
inline uint32_t ImeLayoutWord(HKL layout)     // the language in its low half
{
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(layout));
}
ImeKind ImeKindFromLayout(uint32_t layout);

// Which of the methods for its language it is, for those that come with the system.
constexpr uint32_t ImeDeviceOf(uint32_t layout)
{
    return layout >> 16 & 0x1FFF;
}

constexpr uint32_t IME_PAGE_SIZE = 10;
constexpr uint32_t IME_TEXT_SIZE = 256;     // of a composition, a result or a candidate, with its terminator

struct ImeCandidateRecord
{
    uint32_t isVertical;
    uint32_t total;
    uint32_t firstNumber;     // of the labels: 0 or 1
    int32_t selected;         // -1 for none
    uint32_t first;           // on the page
    uint32_t pageSize;
    uint32_t count;     // of the texts that follow, each with its end
    uint32_t textBytes;
    char16_t texts[IME_PAGE_SIZE * IME_TEXT_SIZE];
};
static_assert(sizeof(ImeCandidateRecord) == 5152);

struct ImeReadingRecord
{
    uint32_t isHorizontal;
    uint32_t count;
    int32_t errorPosition;     // -1 for none
    uint32_t textBytes;
    struct
    {
        char16_t character;
        char16_t end;
    } characters[];
};

// Allocated with MemAlloc: whoever takes them from an input record frees them.
ImeCandidateRecord* ImeMakeCandidates();
ImeReadingRecord* ImeMakeReading(bool isHorizontal, std::u16string_view text, int32_t errorPosition);

// Up to the first blank. What was written, with the terminator.
uint32_t ImeCopyCandidateString(char16_t* destination, const char16_t* source);

// Messages of this layer, which wait among those of the window and become input records in their turn.
constexpr UINT IME_POST_READING_OF_COMPOSITION = 0x8002;     // a reading
constexpr UINT IME_POST_CHARACTER = 0x8003;
constexpr UINT IME_POST_RECORD = 0x8004;     // a whole input record
constexpr UINT IME_POST_COMPOSITION = 0x8005;
constexpr UINT IME_POST_CANDIDATES_OPENED = 0x8006;
constexpr UINT IME_POST_CANDIDATES_CHANGED = 0x8007;
constexpr UINT IME_POST_CANDIDATES_CLOSED = 0x8008;
constexpr UINT IME_POST_READING = 0x8009;
constexpr UINT IME_POST_READING_CLOSED = 0x800A;

// The calls of the system's library, found by name. What the system lacks is null and answers zero.
struct ImmLibrary
{
    HMODULE library = nullptr;
    decltype(&ImmCreateContext) createContext = nullptr;
    decltype(&ImmDestroyContext) destroyContext = nullptr;
    decltype(&ImmAssociateContext) associateContext = nullptr;
    decltype(&ImmGetContext) getContext = nullptr;
    decltype(&ImmReleaseContext) releaseContext = nullptr;
    decltype(&ImmGetConversionStatus) getConversionStatus = nullptr;
    decltype(&ImmGetOpenStatus) getOpenStatus = nullptr;
    decltype(&ImmGetCompositionStringW) getCompositionString = nullptr;
    decltype(&ImmGetCandidateListW) getCandidateList = nullptr;
    decltype(&ImmGetIMEFileNameA) getFileName = nullptr;
    decltype(&ImmGetVirtualKey) getVirtualKey = nullptr;
    decltype(&ImmNotifyIME) notify = nullptr;
    decltype(&ImmSetCompositionWindow) setCompositionWindow = nullptr;
    BOOL (*disableTextFrameService)(DWORD thread) = nullptr;
    DWORD (*hideLanguageBar)() = nullptr;
    void (*restoreLanguageBar)(DWORD state) = nullptr;
};

template <typename Result, typename... Parameters, typename... Args>
Result ImmCall(Result (*function)(Parameters...), Args... args)
{
    return function ? function(args...) : Result();
}

struct ImeState
{
    HWND window = 0;
    std::unique_ptr<ImeTextContext> text;

    HKL layout = nullptr;
    std::string method;     // the file behind the layout when that was looked at
    ImeKind kind = ImeKind::NONE;
    bool isVertical = false;
    uint32_t firstNumber = 1;

    bool hasFramework = false;      // text services could be started
    bool usesFramework = false;     // they serve the current layout

    ImmLibrary imm;
    HIMC context = nullptr;           // of this layer
    HIMC windowContext = nullptr;     // the window's own, kept while it is detached
    bool isDetached = false;
    bool isEnabled = false;
    bool hidesLanguageBar = false;
    DWORD languageBar = 0;     // its state before

    HMODULE methodLibrary = nullptr;
    decltype(&GetReadingString) getReading = nullptr;
    decltype(&ShowReadingWindow) showReading = nullptr;
};
extern ImeState g_ime;

std::string ImeFileName(HKL layout);     // of the method behind a layout; empty for none

// The context of a window while it is looked at. Null when the window has none.
class ImeContextUse
{
public:
    explicit ImeContextUse(HWND window) : m_window(window), m_context(ImmCall(g_ime.imm.getContext, window)) {}
    ~ImeContextUse()
    {
        if (m_context)
            ImmCall(g_ime.imm.releaseContext, m_window, m_context);
    }
    ImeContextUse(const ImeContextUse&) = delete;
    ImeContextUse& operator=(const ImeContextUse&) = delete;

    explicit operator bool() const { return m_context != nullptr; }
    HIMC Get() const { return m_context; }

private:
    HWND m_window;
    HIMC m_context;
};
