#include "Platform/Ime/ImeInput.h"

#include "Platform/Ime/Ctf.h"
#include "Platform/Ime/ImeChinese.h"
#include "Win/System.h"

#include <cstring>
#include <vector>

ImeState g_ime;

namespace
{
// Layouts from here on belong to input methods of the older kind.
constexpr uint32_t FIRST_METHOD_LAYOUT = 0x20000000;
constexpr uint32_t FIRST_METHOD_LAYOUT_CHANGED = 0xE0000000;

constexpr LPARAM FIRST_LIST = 1;     // notices name lists by their bits

// ---------------------------------------------------------------------------------------- the system's library

template <typename Function>
void Find(const char* name, Function& function)
{
    function = reinterpret_cast<Function>(GetProcAddress(g_ime.imm.library, name));
}

// Its own bar would lie over the game. A bar that the user has put away comes back as it was.
void HideLanguageBar()
{
    constexpr DWORD WAS_SHOWN = 1;
    if (!g_ime.imm.hideLanguageBar || !g_ime.imm.restoreLanguageBar)
        return;
    g_ime.languageBar = g_ime.imm.hideLanguageBar();
    g_ime.hidesLanguageBar = g_ime.languageBar & WAS_SHOWN;
    if (!g_ime.hidesLanguageBar)
        g_ime.imm.restoreLanguageBar(g_ime.languageBar);
}

bool LoadImm()
{
    ImmLibrary& imm = g_ime.imm;
    if (imm.library)
        return true;
    imm.library = LoadLibraryA("imm32.dll");
    if (!imm.library)
        return false;
    Find("ImmCreateContext", imm.createContext);
    Find("ImmDestroyContext", imm.destroyContext);
    Find("ImmAssociateContext", imm.associateContext);
    Find("ImmGetContext", imm.getContext);
    Find("ImmReleaseContext", imm.releaseContext);
    Find("ImmGetConversionStatus", imm.getConversionStatus);
    Find("ImmGetOpenStatus", imm.getOpenStatus);
    Find("ImmGetCompositionStringW", imm.getCompositionString);
    Find("ImmGetCandidateListW", imm.getCandidateList);
    Find("ImmGetIMEFileNameA", imm.getFileName);
    Find("ImmGetVirtualKey", imm.getVirtualKey);
    Find("ImmNotifyIME", imm.notify);
    Find("ImmSetCompositionWindow", imm.setCompositionWindow);
    Find("ImmDisableTextFrameService", imm.disableTextFrameService);
    Find("CtfImmHideToolbarWnd", imm.hideLanguageBar);
    Find("CtfImmRestoreToolbarWnd", imm.restoreLanguageBar);
    if (!g_ime.hasFramework)
    {
        constexpr DWORD ALL_THREADS = ~0u;
        ImmCall(imm.disableTextFrameService, ALL_THREADS);
        HideLanguageBar();
    }
    return true;
}

void FreeMethodLibrary()
{
    g_ime.getReading = nullptr;
    g_ime.showReading = nullptr;
    FreeLibrary(std::exchange(g_ime.methodLibrary, nullptr));
}

// The library of the method behind a layout. Without one, the last one stays loaded.
void LoadMethodLibrary(HKL layout)
{
    const std::string file = ImeFileName(layout);
    g_ime.getReading = nullptr;
    g_ime.showReading = nullptr;
    if (file.empty())
        return;
    FreeMethodLibrary();
    g_ime.methodLibrary = LoadLibraryA(file.c_str());
    g_ime.getReading =
        reinterpret_cast<decltype(g_ime.getReading)>(GetProcAddress(g_ime.methodLibrary, "GetReadingString"));
    g_ime.showReading =
        reinterpret_cast<decltype(g_ime.showReading)>(GetProcAddress(g_ime.methodLibrary, "ShowReadingWindow"));
}

// ---------------------------------------------------------------------------------------- contexts

// The window's own context is kept aside, so that no input method serves the game until a text field wants it.
void DetachWindow(HWND window)
{
    if (g_ime.isDetached)
        return;
    g_ime.windowContext = ImmCall(g_ime.imm.associateContext, window, HIMC{});
    g_ime.isDetached = true;
}

void AttachWindowAgain(HWND window)
{
    if (std::exchange(g_ime.isDetached, false))
        ImmCall(g_ime.imm.associateContext, window, std::exchange(g_ime.windowContext, nullptr));
}

void CreateContext()
{
    if (!g_ime.context)
        g_ime.context = ImmCall(g_ime.imm.createContext);
}

void DestroyContext()
{
    if (g_ime.context)
        ImmCall(g_ime.imm.destroyContext, std::exchange(g_ime.context, nullptr));
}

// ---------------------------------------------------------------------------------------- the layout

ImeKind SetLayout(HKL layout)
{
    constexpr uint32_t NUMBERS_FROM_0 = 6;
    std::string method = ImeFileName(layout);
    if (layout == g_ime.layout && method == g_ime.method)
        return g_ime.kind;
    g_ime.layout = layout;
    g_ime.method = std::move(method);
    g_ime.firstNumber = 1;
    g_ime.kind = ImeKindFromLayout(ImeLayoutWord(layout));
    ImeChineseInfo info;
    switch (g_ime.kind)
    {
    case ImeKind::KOREAN:
        g_ime.isVertical = false;
        break;
    case ImeKind::TRADITIONAL_CHINESE:
        g_ime.isVertical = true;
        g_ime.firstNumber = ImeDeviceOf(ImeLayoutWord(layout)) == NUMBERS_FROM_0 ? 0 : 1;
        break;
    case ImeKind::SIMPLIFIED_CHINESE:
        g_ime.isVertical = !ImeGetChineseImeInfo(&info);
        break;
    case ImeKind::JAPANESE:
        g_ime.isVertical = true;
        break;
    case ImeKind::NONE:
        break;
    }
    return g_ime.kind;
}

bool MakeStateRecord(HWND window, OsInputRecord* record, bool isNewLayout, HKL layout)
{
    ImeKind kind = ImeKind::NONE;
    bool isOpen = false;
    if (const ImeContextUse context(window); context)
    {
        DWORD conversion = 0, sentence = 0;
        isOpen = ImmCall(g_ime.imm.getOpenStatus, context.Get());
        ImmCall(g_ime.imm.getConversionStatus, context.Get(), &conversion, &sentence);
        kind = isNewLayout ? SetLayout(layout) : g_ime.kind;
        if (!(conversion & IME_CMODE_NATIVE) && kind != ImeKind::JAPANESE && kind != ImeKind::NONE)
            isOpen = false;
    }
    const uint32_t indicator = !isOpen                                ? 0
                               : kind == ImeKind::TRADITIONAL_CHINESE ? ImeChtIndicator()
                               : kind == ImeKind::SIMPLIFIED_CHINESE  ? ImeChsIndicator()
                                                                      : 0;
    *record = {OsInputKind::IME_STATE,      0,      0, indicator << 16 | static_cast<uint32_t>(isOpen),
               static_cast<uint32_t>(kind), nullptr};
    return true;
}

// ---------------------------------------------------------------------------------------- compositions

// At most as much as a composition may have.
std::u16string ReadString(HIMC context, DWORD part)
{
    char16_t text[IME_TEXT_SIZE - 1];
    const LONG bytes = ImmCall(g_ime.imm.getCompositionString, context, part, static_cast<void*>(text),
                               static_cast<DWORD>(sizeof(text)));
    return {text, std::min<size_t>(static_cast<size_t>(std::max<LONG>(bytes, 0)) / sizeof(char16_t), std::size(text))};
}

std::u16string ReadWhole(HIMC context, DWORD part)
{
    const LONG bytes = ImmCall(g_ime.imm.getCompositionString, context, part, static_cast<void*>(nullptr), DWORD{0});
    std::u16string text(static_cast<size_t>(std::max<LONG>(bytes, 0)) / sizeof(char16_t), u'\0');
    if (!text.empty())
        ImmCall(g_ime.imm.getCompositionString, context, part, static_cast<void*>(text.data()),
                static_cast<DWORD>(bytes));
    return text;
}

void ReadClauses(HIMC context, uint32_t length)
{
    uint8_t attributes[IME_MOST_CLAUSES];
    uint32_t offsets[IME_MOST_CLAUSES];
    const auto read = [context](DWORD part, auto& list)
    {
        const LONG bytes = ImmCall(g_ime.imm.getCompositionString, context, part, static_cast<void*>(list),
                                   static_cast<DWORD>(sizeof(list)));
        return std::min(static_cast<size_t>(std::max<LONG>(bytes, 0)) / sizeof(list[0]), std::size(list));
    };
    const size_t attributeCount = read(GCS_COMPATTR, attributes);
    const size_t offsetCount = read(GCS_COMPCLAUSE, offsets);

    Array<ImeClause> clauses;
    size_t attribute = 0;
    for (size_t i = 0; i < offsetCount && offsets[i] < length; ++i)
    {
        if (i + 1 == offsetCount)
        {
            clauses.Append({offsets[i], length, 0});
            break;
        }
        // The method's word alone stands for these.
        if (offsets[i + 1] <= offsets[i] || offsets[i + 1] > length || attribute >= attributeCount)
            break;
        clauses.Append({offsets[i], offsets[i + 1], std::min<uint32_t>(attributes[attribute], IME_OTHER_ATTRIBUTE)});
        attribute += offsets[i + 1] - offsets[i];
    }
    ImeTextSetClauses(*g_ime.text, clauses);
}

// Some methods for Traditional Chinese compose what others call a reading, and the game shows it as one.
bool IsReading()
{
    ImeChineseInfo info;
    return g_ime.kind == ImeKind::TRADITIONAL_CHINESE && !ImeGetChineseImeInfo(&info);
}

void OnComposition(const OsInputEntry& entry)
{
    const ImeContextUse context(entry.window);
    if (!context || !g_ime.text)
        return;
    if (entry.second & GCS_RESULTSTR)
        ImeTextSetResult(*g_ime.text, ReadString(context.Get(), GCS_RESULTSTR));
    if (!(entry.second & GCS_COMPSTR))
        return;

    if (IsReading())
    {
        const std::u16string text = ReadWhole(context.Get(), GCS_COMPSTR);
        OsInputPostEntry({entry.window, IME_POST_READING_OF_COMPOSITION, 0, 0, ImeMakeReading(true, text, -1)});
        return;
    }
    const std::u16string text = ReadString(context.Get(), GCS_COMPSTR);
    const LONG cursor =
        ImmCall(g_ime.imm.getCompositionString, context.Get(), GCS_CURSORPOS, static_cast<void*>(nullptr), DWORD{0});
    ImeTextSetComposition(*g_ime.text, text, static_cast<uint32_t>(std::max<LONG>(cursor, 0)),
                          g_ime.kind == ImeKind::KOREAN);
    if (g_ime.kind == ImeKind::JAPANESE)
        ReadClauses(context.Get(), static_cast<uint32_t>(text.size()));
}

// ---------------------------------------------------------------------------------------- candidates

// As a method gives them, and never trusted: every text ends within the list.
class CandidateList
{
public:
    explicit CandidateList(HIMC context)
    {
        const DWORD size =
            ImmCall(g_ime.imm.getCandidateList, context, DWORD{0}, static_cast<CANDIDATELIST*>(nullptr), DWORD{0});
        if (size < sizeof(CANDIDATELIST))
            return;
        m_words.resize((size + sizeof(DWORD) - 1) / sizeof(DWORD) + 1);     // ends with a terminator
        const DWORD read = ImmCall(g_ime.imm.getCandidateList, context, DWORD{0},
                                   reinterpret_cast<CANDIDATELIST*>(m_words.data()), size);
        m_bytes = std::min(read, size);
        std::memcpy(&m_head, m_words.data(), sizeof(m_head));
        const size_t room = (size - offsetof(CANDIDATELIST, dwOffset)) / sizeof(DWORD);
        m_isGood = m_bytes >= sizeof(CANDIDATELIST) && m_head.dwCount <= room;
    }

    bool IsGood() const { return m_isGood; }
    const CANDIDATELIST& Head() const { return m_head; }
    const char16_t* Text(uint32_t index) const
    {
        const DWORD offset = m_words[offsetof(CANDIDATELIST, dwOffset) / sizeof(DWORD) + index];
        return offset < m_bytes && offset % sizeof(char16_t) == 0
                   ? reinterpret_cast<const char16_t*>(reinterpret_cast<const uint8_t*>(m_words.data()) + offset)
                   : u"";
    }

private:
    std::vector<DWORD> m_words;
    CANDIDATELIST m_head = {};
    DWORD m_bytes = 0;
    bool m_isGood = false;
};

struct Page
{
    uint32_t first;
    uint32_t size;
};

// Pages of as many candidates as have room in a line: that is how some methods number them.
Page PageByLength(const CandidateList& list)
{
    constexpr size_t ROOM = 9;
    Page page = {0, 0};
    size_t length = 0;
    uint32_t i = 0;
    for (; i < list.Head().dwCount; ++i)
    {
        const size_t added = std::char_traits<char16_t>::length(list.Text(i));
        length += added;
        if (length <= ROOM)
            continue;
        if (i > list.Head().dwSelection)
            break;
        page.first = i;
        length = added;
    }
    page.size = std::min(i - page.first, IME_PAGE_SIZE);
    return page;
}

Page PageOf(const CandidateList& list, bool isRecognised, const ImeChineseInfo& info)
{
    constexpr uint32_t OLDER_METHOD = 4;
    const CANDIDATELIST& head = list.Head();
    // Methods of unknown version keep their own pages, or their digits would choose something else.
    if (g_ime.kind == ImeKind::SIMPLIFIED_CHINESE &&
        ((isRecognised && info.version) || info.subIdentifier == OLDER_METHOD))
        return PageByLength(list);
    const uint32_t size = std::min<uint32_t>(head.dwPageSize, IME_PAGE_SIZE);
    const bool followsSelection = g_ime.kind == ImeKind::JAPANESE && head.dwSelection != head.dwPageStart && size;
    return {followsSelection ? head.dwSelection / size * size : head.dwPageStart, size};
}

LRESULT OnCandidateList(OsInputEntry* entry)
{
    const ImeContextUse context(entry->window);
    if (!context)
        return 0;
    const CandidateList list(context.Get());
    if (!list.IsGood())
        return 0;
    ImeCandidateRecord* record = ImeMakeCandidates();
    entry->attached = record;
    ImeChineseInfo info;
    const bool isRecognised = ImeGetChineseImeInfo(&info);
    const Page page = PageOf(list, isRecognised, info);

    uint32_t written = 0;
    for (uint32_t i = 0; i < page.size && page.first + uint64_t{i} < list.Head().dwCount; ++i, ++record->count)
        written += ImeCopyCandidateString(record->texts + written, list.Text(page.first + i));
    const bool isChinese = g_ime.kind == ImeKind::TRADITIONAL_CHINESE || g_ime.kind == ImeKind::SIMPLIFIED_CHINESE;
    const bool hidesSelection = g_ime.kind == ImeKind::KOREAN || (isChinese && !isRecognised);
    record->isVertical = g_ime.isVertical;
    record->total = list.Head().dwCount;
    record->firstNumber = g_ime.firstNumber;
    record->selected = hidesSelection ? -1 : static_cast<int32_t>(list.Head().dwSelection);
    record->first = page.first;
    record->pageSize = page.size;
    record->textBytes = written * static_cast<uint32_t>(sizeof(char16_t));
    return 1;
}

LRESULT OnNotice(OsInputEntry* entry)
{
    const bool isPopup = GetWindowLongPtr(entry->window, GWL_STYLE) & WS_POPUP;
    switch (entry->first)
    {
    case IMN_CLOSESTATUSWINDOW:
    case IMN_OPENSTATUSWINDOW:
    case IMN_SETCONVERSIONMODE:
    case IMN_SETOPENSTATUS:
        return isPopup;
    case IMN_CHANGECANDIDATE:
    case IMN_OPENCANDIDATE:
        return entry->second == FIRST_LIST ? OnCandidateList(entry) : 0;
    case IMN_CLOSECANDIDATE:
        return entry->second == FIRST_LIST ? ImeOnCloseCandidate() : 0;
    case IMN_PRIVATE:
        return ImeOnPrivate(entry);
    default:
        return 1;
    }
}

// ---------------------------------------------------------------------------------------- input records

bool Attached(const OsInputEntry& entry, OsInputKind kind, OsInputRecord* record)
{
    *record = {kind, 0, 0, 0, 0, entry.attached};
    return entry.attached != nullptr;
}

bool Snapshot(OsInputRecord* record)
{
    if (g_ime.text)
        *record = {OsInputKind::IME_COMPOSITION, 0, 0, 0, 0, ImeTextSnapshot(*g_ime.text)};
    return g_ime.text != nullptr;
}

bool TranslateNotice(const OsInputEntry& entry, OsInputRecord* record)
{
    switch (entry.first)
    {
    case IMN_CHANGECANDIDATE:
        return Attached(entry, OsInputKind::IME_CANDIDATES_CHANGED, record);
    case IMN_OPENCANDIDATE:
        return Attached(entry, OsInputKind::IME_CANDIDATES_OPENED, record);
    case IMN_CLOSECANDIDATE:
        *record = {OsInputKind::IME_CANDIDATES_CLOSED, 0, 0, 0, 0, nullptr};
        return true;
    case IMN_SETCONVERSIONMODE:
    case IMN_SETOPENSTATUS:
        return MakeStateRecord(entry.window, record, false, 0);
    case IMN_PRIVATE:
        return Attached(entry, OsInputKind::IME_READING, record);
    default:
        return false;
    }
}

// Text services serve plain layouts, and input methods of the older kind their own. False when the former do now.
bool ChooseMode(const OsInputEntry& entry)
{
    if (!g_ime.hasFramework)
        return true;
    g_ime.usesFramework = static_cast<uint32_t>(entry.second) < FIRST_METHOD_LAYOUT_CHANGED;
    if (g_ime.usesFramework)
    {
        AttachWindowAgain(entry.window);
        DestroyContext();
        FreeMethodLibrary();
        g_ime.isEnabled ? CtfEnable() : CtfDisable();
        return false;
    }
    LoadImm();
    DetachWindow(entry.window);
    CreateContext();
    ImmCall(g_ime.imm.associateContext, entry.window, g_ime.isEnabled ? g_ime.context : nullptr);
    return true;
}

bool ChangeLayout(const OsInputEntry& entry, OsInputRecord* record)
{
    if (!ChooseMode(entry))
        return false;
    const HKL layout = reinterpret_cast<HKL>(entry.second);
    LoadMethodLibrary(layout);
    if (g_ime.showReading)
        if (const ImeContextUse context(entry.window); context)
            g_ime.showReading(context.Get(), FALSE);
    return MakeStateRecord(entry.window, record, true, layout);
}

// ---------------------------------------------------------------------------------------- keys and commands

// Keys that would open the method's own windows or change how it works.
bool IsSuppressedKey(HWND window)
{
    constexpr struct
    {
        bool ctrl, shift;
        int key;
    } KEYS[] = {
        {true, false, VK_BACK},    {true, false, '8'},        {true, false, 'Y'},        {true, false, VK_SPACE},
        {true, false, VK_DELETE},  {false, false, VK_APPS},   {false, false, VK_F1 + 1}, {false, false, VK_F1 + 2},
        {false, false, VK_F1 + 3}, {false, false, VK_F1 + 4}, {false, true, VK_F1 + 5},  {true, false, VK_F1 + 6},
        {false, true, VK_F1 + 6},  {false, true, VK_F1 + 7},  {true, false, VK_F1 + 8},  {true, false, VK_F1 + 9},
        {true, true, VK_F1 + 9},   {true, false, VK_F1 + 10}, {true, false, VK_F1 + 11},
    };
    static_assert(std::size(KEYS) == 19);
    const int pressed = static_cast<int>(ImmCall(g_ime.imm.getVirtualKey, window));
    const bool ctrl = GetKeyState(VK_CONTROL) < 0, shift = GetKeyState(VK_SHIFT) < 0;
    return std::ranges::any_of(KEYS, [=](const auto& key)
                               { return key.key == pressed && key.ctrl == ctrl && key.shift == shift; });
}

void Notify(HWND window, DWORD action, DWORD index, DWORD value)
{
    if (const ImeContextUse context(window); context)
        ImmCall(g_ime.imm.notify, context.Get(), action, index, value);
}

void PressKey(BYTE key)
{
    keybd_event(key, 0, 0, 0);
    keybd_event(key, 0, KEYEVENTF_KEYUP, 0);     // or it would count as held, for every program
}
}     // namespace

// ---------------------------------------------------------------------------------------- for this folder

ImeKind ImeKindFromLayout(uint32_t layout)
{
    constexpr WORD CHINESE = 0x04, JAPANESE = 0x11, KOREAN = 0x12;
    const LANGID language = static_cast<LANGID>(layout);
    switch (PRIMARYLANGID(language))
    {
    case KOREAN:
        return ImeKind::KOREAN;
    case JAPANESE:
        return ImeKind::JAPANESE;
    case CHINESE:
        return SUBLANGID(language) == 1   ? ImeKind::TRADITIONAL_CHINESE
               : SUBLANGID(language) == 2 ? ImeKind::SIMPLIFIED_CHINESE
                                          : ImeKind::NONE;
    default:
        return ImeKind::NONE;
    }
}

std::string ImeFileName(HKL layout)
{
    char name[260] = "";
    const UINT length =
        ImmCall(g_ime.imm.getFileName, layout, static_cast<char*>(name), static_cast<UINT>(sizeof(name)));
    return {name, std::min<size_t>(length, sizeof(name))};
}

ImeCandidateRecord* ImeMakeCandidates()
{
    return static_cast<ImeCandidateRecord*>(MemAlloc(sizeof(ImeCandidateRecord), MEM_ZERO));
}

ImeReadingRecord* ImeMakeReading(bool isHorizontal, std::u16string_view text, int32_t errorPosition)
{
    const uint32_t bytes = static_cast<uint32_t>(text.size()) * 4;
    auto* record = static_cast<ImeReadingRecord*>(MemAlloc(sizeof(ImeReadingRecord) + bytes));
    record->isHorizontal = isHorizontal;
    record->count = static_cast<uint32_t>(text.size());
    record->errorPosition = errorPosition;
    record->textBytes = bytes;
    for (size_t i = 0; i < text.size(); ++i)
        record->characters[i] = {text[i], 0};
    return record;
}

uint32_t ImeCopyCandidateString(char16_t* destination, const char16_t* source)
{
    uint32_t length = 0;
    for (; length < IME_TEXT_SIZE - 1 && source[length] > u' '; ++length)
        destination[length] = source[length];
    destination[length] = 0;
    return length + 1;
}

// ---------------------------------------------------------------------------------------- start and stop

void ImeInitialize()
{
    constexpr DWORD FIRST_WITH_TEXT_SERVICES = 6;
    OSVERSIONINFOW version = {sizeof(version)};
    g_ime.hasFramework =
        GetVersionExW(&version) && version.dwMajorVersion >= FIRST_WITH_TEXT_SERVICES && CtfInitialize();
    g_ime.usesFramework = g_ime.hasFramework && ImeLayoutWord(GetKeyboardLayout(0)) < FIRST_METHOD_LAYOUT;
    if (!g_ime.usesFramework)
    {
        LoadImm();
        LoadMethodLibrary(GetKeyboardLayout(0));
    }
    g_ime.text = std::make_unique<ImeTextContext>();
}

void ImeAttachWindow(HWND window)
{
    g_ime.window = window;
    if (g_ime.hasFramework)
        CtfAttachWindow(window);
    if (g_ime.usesFramework)
        return;
    DetachWindow(window);
    CreateContext();
}

void ImeShutdown(HWND window)
{
    AttachWindowAgain(window);
    CtfShutdown();
    DestroyContext();
    FreeMethodLibrary();
    if (g_ime.hidesLanguageBar)
        g_ime.imm.restoreLanguageBar(g_ime.languageBar);
    FreeLibrary(g_ime.imm.library);
    g_ime = {};
}

// ---------------------------------------------------------------------------------------- messages

LRESULT ImeWndProcHook(OsInputEntry* entry)
{
    if (!ED_CHECK(entry) || g_ime.usesFramework)
        return 0;
    switch (entry->message)
    {
    case WM_IME_ENDCOMPOSITION:
        // At once, since the next composition may begin before this message is translated.
        if (g_ime.text)
            ImeTextEndComposition(*g_ime.text);
        return 1;
    case WM_IME_STARTCOMPOSITION:
    case WM_INPUTLANGCHANGE:
        return 1;
    case WM_IME_COMPOSITION:
        OnComposition(*entry);
        return 1;
    case WM_CHAR:
        if (g_ime.kind == ImeKind::SIMPLIFIED_CHINESE &&
            ImeChsCharFilter(entry->window, static_cast<char16_t>(entry->first)))
            OsInputPostEntry({entry->window, IME_POST_CHARACTER, entry->first, entry->second, nullptr});
        return 0;
    case WM_IME_SETCONTEXT:
        return (GetWindowLongPtr(entry->window, GWL_STYLE) & WS_POPUP) != 0;
    case WM_IME_NOTIFY:
        return OnNotice(entry);
    default:
        return 0;
    }
}

bool ImePeekMessage(MSG* message)
{
    BOOL result = FALSE;
    if (g_ime.usesFramework)
        return CtfPumpPeek(message, &result) && result;
    return PeekMessage(message, 0, 0, 0, PM_NOREMOVE);
}

bool ImeGetMessage(MSG* message, bool* suppress)
{
    *suppress = false;
    if (g_ime.usesFramework)
    {
        *message = {};
        BOOL result = TRUE;
        CtfPumpGet(message, &result);
        *suppress = (message->message == WM_KEYDOWN && CtfKeyDown(*message)) ||
                    (message->message == WM_KEYUP && CtfKeyUp(*message));
        return result;
    }
    const bool goesOn = GetMessage(message, 0, 0, 0);
    if ((message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN) && message->wParam == VK_PROCESSKEY)
        *suppress = IsSuppressedKey(message->hwnd);
    return goesOn;
}

bool ImeEditsField(const MSG& message)
{
    if (g_ime.usesFramework)
        return message.message == WM_KEYDOWN && ImeKindFromLayout(ImeLayoutWord(GetKeyboardLayout(0))) != ImeKind::NONE;
    return message.message >= WM_IME_STARTCOMPOSITION && message.message <= WM_IME_COMPOSITION;
}

bool ImeTranslate(const OsInputEntry& entry, OsInputRecord* record)
{
    if (entry.message == WM_INPUTLANGCHANGE)
        return ChangeLayout(entry, record);
    if (entry.message == IME_POST_READING_OF_COMPOSITION)
        return Attached(entry, OsInputKind::IME_READING, record);
    if (g_ime.usesFramework)
        return false;
    switch (entry.message)
    {
    case WM_IME_SETCONTEXT:
        return entry.first && MakeStateRecord(entry.window, record, true, GetKeyboardLayout(0));
    case WM_IME_COMPOSITION:
    case WM_IME_ENDCOMPOSITION:
        return Snapshot(record);
    case WM_IME_NOTIFY:
        return TranslateNotice(entry, record);
    default:
        return false;
    }
}

bool ImeTranslatePrivate(const OsInputEntry& entry, OsInputRecord* record)
{
    switch (entry.message)
    {
    case IME_POST_RECORD:
        if (!entry.attached)
            return false;
        *record = *static_cast<const OsInputRecord*>(entry.attached);
        MemFree(entry.attached);
        return true;
    case IME_POST_COMPOSITION:
        return Attached(entry, OsInputKind::IME_COMPOSITION, record);
    case IME_POST_CANDIDATES_OPENED:
        return Attached(entry, OsInputKind::IME_CANDIDATES_OPENED, record);
    case IME_POST_CANDIDATES_CHANGED:
        return Attached(entry, OsInputKind::IME_CANDIDATES_CHANGED, record);
    case IME_POST_CANDIDATES_CLOSED:
        *record = {OsInputKind::IME_CANDIDATES_CLOSED, 0, 0, 0, 0, nullptr};
        return true;
    case IME_POST_READING:
        return Attached(entry, OsInputKind::IME_READING, record);
    case IME_POST_READING_CLOSED:
        *record = {OsInputKind::IME_READING_CLOSED, 0, 0, 0, 0, nullptr};
        return true;
    default:
        return false;
    }
}

void ImeOnSetFocus(HWND)
{
    if (g_ime.usesFramework)
        CtfFocusDocument();
    else if (g_ime.hidesLanguageBar)
        g_ime.imm.hideLanguageBar();
}

void ImeOnKillFocus(HWND)
{
    if (!g_ime.usesFramework && g_ime.hidesLanguageBar)
        g_ime.imm.restoreLanguageBar(g_ime.languageBar);
}

// ---------------------------------------------------------------------------------------- the focused text field

void ImeSetFocusedText(const char16_t* text, uint32_t count)
{
    if (!ED_CHECK(text && count))
        return;
    if (g_ime.usesFramework)
        CtfSetText(text, count);
    else if (g_ime.text)
        ImeTextSetText(*g_ime.text, {text, count - 1});
}

void ImeSetSelection(uint32_t caret, uint32_t start, uint32_t end)
{
    if (g_ime.usesFramework)
        CtfSetSelection(caret, start, end);
    else if (g_ime.text)
        ImeTextSetSelection(*g_ime.text, caret, start, end);
}

void ImeSetTextExtent(int32_t left, int32_t top, int32_t right, int32_t bottom)
{
    if (g_ime.usesFramework)
        return CtfSetTextExtent({left, top, right, bottom});
    // Some methods show windows of their own all the same, and keep them clear of the text.
    COMPOSITIONFORM form = {CFS_RECT, {left, top}, {left, top, right, bottom}};
    if (g_ime.context)
        ImmCall(g_ime.imm.setCompositionWindow, g_ime.context, &form);
}

// ---------------------------------------------------------------------------------------- commands

void ImeDisable(HWND window)
{
    g_ime.isEnabled = false;
    if (g_ime.usesFramework)
        CtfDisable();
    else
        ImmCall(g_ime.imm.associateContext, window, HIMC{});
}

void ImeEnable(HWND window)
{
    g_ime.isEnabled = true;
    if (g_ime.usesFramework)
        CtfEnable();
    else
        ImmCall(g_ime.imm.associateContext, window, g_ime.context);
}

void ImeCloseCandidates(HWND window, uint32_t list)
{
    if (g_ime.usesFramework)
        CtfAbortCandidates();
    else
        Notify(window, NI_CLOSECANDIDATE, list, 0);
}

void ImeSelectCandidate(HWND window, uint32_t list, uint32_t candidate)
{
    if (g_ime.usesFramework)
        CtfSelectCandidate(candidate);
    else
        Notify(window, NI_SELECTCANDIDATESTR, list, candidate);
}

void ImeSelectCandidatePage(HWND window, uint32_t list, uint32_t candidate)
{
    if (g_ime.usesFramework)
        return;
    Notify(window, NI_SELECTCANDIDATESTR, list, candidate);
    Notify(window, NI_SETCANDIDATE_PAGESTART, list, candidate);
}

void ImeCancelComposition(HWND window)
{
    if (g_ime.usesFramework)
        CtfTerminateComposition();
    else
        Notify(window, NI_COMPOSITIONSTR, CPS_CANCEL, 0);
}

void ImeCompleteComposition(HWND window)
{
    if (g_ime.usesFramework)
        CtfTerminateComposition();
    else
        Notify(window, NI_COMPOSITIONSTR, CPS_COMPLETE, 0);
}

void ImeSetSystemUi(bool gameDraws)
{
    if (g_ime.usesFramework)
        CtfSetSystemUi(gameDraws);
}

void ImePressPageDown()
{
    PressKey(VK_NEXT);
}
void ImePressPageUp()
{
    PressKey(VK_PRIOR);
}
