#include "Platform/Ime/ImeChinese.h"

#include <cctype>
#include <vector>

namespace
{
constexpr WORD TRADITIONAL = 0x0404, SIMPLIFIED = 0x0804;

// Methods that were added to the system, by the start of their files' names.
constexpr uint32_t LAST_OF_SYSTEM = 5;
constexpr struct
{
    std::string_view file;
    uint32_t subIdentifier;
} KNOWN_FILES[] = {
    {"winabc.ime", 16}, {"chenhu4.ime", 32}, {"pyjj4.ime", 33}, {"unispim.ime", 34}, {"unispim5.ime", 34}};

// Methods that are known by their version, with the notices of their own that mean a change of what was typed.
constexpr uint32_t OLD_VERSIONS[] = {0x04010804, 0x04020404, 0x04020804, 0x04030404, 0x04040404};
constexpr LPARAM OLD_NOTICES[] = {1, 2};
constexpr uint32_t NEW_VERSIONS[] = {0x05000404, 0x05010404, 0x05020404, 0x05030804, 0x06000404, 0x06000804};
constexpr LPARAM NEW_NOTICES[] = {16, 17, 26, 27, 28};

bool Has(const auto& list, auto value)
{
    return std::ranges::find(list, value) != std::end(list);
}

bool StartsAlike(std::string_view a, std::string_view b)
{
    constexpr size_t COMPARED = 5;
    const auto same = [](unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); };
    return std::ranges::equal(a.substr(0, COMPARED), b.substr(0, COMPARED), same);
}

struct FileVersion
{
    uint32_t signature, structure, high, low;     // how the record begins
};

// False when the file can't be a method's. A file without a version has 0.
bool ReadVersion(const std::string& file, FileVersion* version)
{
    constexpr DWORD MOST_BYTES = 8192;
    const HMODULE library = LoadLibraryA("version.dll");
    const auto getSize =
        reinterpret_cast<DWORD (*)(const char*, DWORD*)>(GetProcAddress(library, "GetFileVersionInfoSizeA"));
    const auto read =
        reinterpret_cast<BOOL (*)(const char*, DWORD, DWORD, void*)>(GetProcAddress(library, "GetFileVersionInfoA"));
    const auto query =
        reinterpret_cast<BOOL (*)(const void*, const char*, void**, UINT*)>(GetProcAddress(library, "VerQueryValueA"));
    *version = {};
    DWORD ignored = 0;
    const DWORD size = ImmCall(getSize, file.c_str(), &ignored);
    std::vector<uint8_t> data(std::min(size, MOST_BYTES));
    void* found = nullptr;
    UINT foundSize = 0;
    if (size && size <= MOST_BYTES && ImmCall(read, file.c_str(), DWORD{0}, size, static_cast<void*>(data.data())) &&
        ImmCall(query, static_cast<const void*>(data.data()), "\\", &found, &foundSize) &&
        foundSize >= sizeof(*version))
        *version = *static_cast<const FileVersion*>(found);
    FreeLibrary(library);
    return size <= MOST_BYTES;
}

bool Recognise(HKL layout, const std::string& file, ImeChineseInfo* info)
{
    const WORD language = static_cast<WORD>(ImeLayoutWord(layout));
    if (language != TRADITIONAL && language != SIMPLIFIED)
        return false;
    info->subIdentifier = ImeDeviceOf(ImeLayoutWord(layout));
    if (file.empty())
        return false;
    if (info->subIdentifier > LAST_OF_SYSTEM)
        for (const auto& known : KNOWN_FILES)
            if (StartsAlike(known.file, file))
            {
                info->subIdentifier = known.subIdentifier;
                break;
            }
    // Methods without that call kept what was typed in memory of their own, which no other program reads any more.
    FileVersion version;
    if (!g_ime.getReading || !ReadVersion(file, &version))
        return false;
    if (version.high)
        info->version = (version.high >> 16) << 24 | (version.high & 0xFF) << 16 | language;
    info->lowVersion = version.low;
    return true;
}
}     // namespace

bool ImeGetChineseImeInfo(ImeChineseInfo* info)
{
    static struct
    {
        HKL layout = nullptr;
        std::string file;
        decltype(&GetReadingString) getReading = nullptr;
        ImeChineseInfo info;
        bool isRecognised = false;
    } s_last;
    const HKL layout = GetKeyboardLayout(0);
    std::string file = ImeFileName(layout);
    if (layout != s_last.layout || file != s_last.file || g_ime.getReading != s_last.getReading)
    {
        s_last = {layout, file, g_ime.getReading, {}, false};
        s_last.isRecognised = Recognise(layout, file, &s_last.info);
    }
    *info = s_last.info;
    return s_last.isRecognised;
}

void ImeReadReadingString(OsInputEntry* entry)
{
    const ImeContextUse context(entry->window);
    if (!context || !g_ime.getReading)
        return;
    int errorIndex = 0;
    BOOL isVertical = FALSE;
    UINT most = 0;
    std::u16string text(g_ime.getReading(context.Get(), 0, nullptr, &errorIndex, &isVertical, &most), u'\0');
    const UINT length = text.empty() ? 0
                                     : g_ime.getReading(context.Get(), static_cast<UINT>(text.size()), text.data(),
                                                        &errorIndex, &isVertical, &most);
    text.resize(std::min<size_t>(text.size(), length));
    const bool hasError = errorIndex >= 0 && static_cast<size_t>(errorIndex) < text.size();
    entry->attached = ImeMakeReading(!isVertical, text, hasError ? errorIndex : -1);
}

LRESULT ImeOnPrivate(OsInputEntry* entry)
{
    ImeChineseInfo info;
    if (!ImeGetChineseImeInfo(&info))
        return 0;
    ImeReadReadingString(entry);
    return (Has(OLD_VERSIONS, info.version) && Has(OLD_NOTICES, entry->second)) ||
           (Has(NEW_VERSIONS, info.version) && Has(NEW_NOTICES, entry->second));
}

LRESULT ImeOnCloseCandidate()
{
    constexpr uint32_t CLOSED_BY_SYSTEM = 16;
    ImeChineseInfo info;
    return g_ime.kind != ImeKind::SIMPLIFIED_CHINESE || !ImeGetChineseImeInfo(&info) ||
           info.subIdentifier != CLOSED_BY_SYSTEM;
}

bool ImeChsCharFilter(HWND window, char16_t character)
{
    constexpr uint32_t LAST_PLAIN_LAYOUT = 0x1FFFFFFF;
    constexpr DWORD FULL_SHAPE_SYMBOLS = 0x500;
    constexpr int TO_PAD_SIGN = VK_MULTIPLY - '*', TO_PAD_DIGIT = VK_NUMPAD0 - '0';
    ImeChineseInfo info;
    if (!ED_CHECK(g_ime.kind == ImeKind::SIMPLIFIED_CHINESE) ||
        ImeLayoutWord(GetKeyboardLayout(0)) <= LAST_PLAIN_LAYOUT || ImeGetChineseImeInfo(&info))
        return false;
    if (info.subIdentifier == 33 || info.subIdentifier == 34 || GetKeyState(VK_SHIFT) < 0)
        return false;

    const bool isSign = character >= '*' && character <= '/' && GetKeyState(character + TO_PAD_SIGN) < 0;
    const bool isDigit = character >= '0' && character <= '9' && GetKeyState(character + TO_PAD_DIGIT) < 0;
    if (info.subIdentifier == 4)
    {
        if (isSign)
            return false;
        if (GetKeyState(VK_CAPITAL) & 1)
            return true;
    }
    if (info.subIdentifier == 5 && (isSign || isDigit))
        return false;

    const ImeContextUse context(window);
    DWORD conversion = 0, sentence = 0;
    if (!context)
        return false;
    ImmCall(g_ime.imm.getConversionStatus, context.Get(), &conversion, &sentence);
    return ImmCall(g_ime.imm.getOpenStatus, context.Get()) && conversion != FULL_SHAPE_SYMBOLS;
}

uint32_t ImeChtIndicator()
{
    if (!ED_CHECK(g_ime.kind == ImeKind::TRADITIONAL_CHINESE))
        return 0;
    const uint32_t device = ImeDeviceOf(ImeLayoutWord(GetKeyboardLayout(0)));
    if (device == 31 || device == 32)
        return device - 21;
    return device <= 9 ? device : 0;
}

uint32_t ImeChsIndicator()
{
    constexpr struct
    {
        uint32_t subIdentifier, indicator;
    } OTHERS[] = {{14, 6}, {16, 4}, {33, 7}, {34, 8}};
    if (!ED_CHECK(g_ime.kind == ImeKind::SIMPLIFIED_CHINESE))
        return 0;
    ImeChineseInfo info;
    ImeGetChineseImeInfo(&info);
    for (const auto& other : OTHERS)
        if (other.subIdentifier == info.subIdentifier)
            return other.indicator;
    return info.subIdentifier <= LAST_OF_SYSTEM ? info.subIdentifier : 0;
}
