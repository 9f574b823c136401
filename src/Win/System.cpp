// The system's version, machine, languages, code pages and messages.
#include "Win/System.h"
#include "Win/File.h"
#include "Win/KernelInt.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <iconv.h>
#include <string>
#include <unistd.h>

// ------------------------------------------------------------------------------------------------ version, machine

namespace
{
// As GetVersion answers it: low byte major, next byte minor, high word the build.
constexpr DWORD PackVersion(DWORD major, DWORD minor, DWORD build)
{
    return (build & 0x7FFF) << 16 | (minor & 0xFF) << 8 | (major & 0xFF);
}
constinit std::atomic<DWORD> s_version = PackVersion(6, 1, 7601);
}

void WinSetVersion(DWORD major, DWORD minor, DWORD build)
{
    s_version = PackVersion(major, minor, build);
}

DWORD GetVersion()
{
    return s_version;
}

BOOL GetVersionExW(OSVERSIONINFOW* version)
{
    constexpr DWORD NT_FAMILY = 2;
    const DWORD packed = s_version;
    version->dwMajorVersion = packed & 0xFF;
    version->dwMinorVersion = packed >> 8 & 0xFF;
    version->dwBuildNumber = packed >> 16;
    version->dwPlatformId = NT_FAMILY;
    version->szCSDVersion[0] = 0;
    return TRUE;
}

void GetSystemInfo(SYSTEM_INFO* information)
{
    constexpr WORD X86_64 = 9;
    *information = {X86_64,
                    static_cast<DWORD>(sysconf(_SC_PAGESIZE)),
                    reinterpret_cast<void*>(0x10000),
                    reinterpret_cast<void*>(0x7FFF'FFFE'FFFF),
                    static_cast<DWORD>(sysconf(_SC_NPROCESSORS_ONLN)),
                    static_cast<DWORD>(sysconf(_SC_PAGESIZE))};
}

BOOL GetComputerNameW(WCHAR* buffer, DWORD* size)
{
    char host[256] = "";
    if (gethostname(host, sizeof host - 1) != 0)
        return FailWith(ErrorFromErrno(errno));
    const std::u16string name = WinTextFromHost(host);
    const bool fits = name.size() < *size;
    if (fits)
        std::copy_n(name.c_str(), name.size() + 1, buffer);
    *size = static_cast<DWORD>(name.size() + (fits ? 0 : 1));
    return fits ? TRUE : FailWith(ERROR_INSUFFICIENT_BUFFER);
}

DWORD ExpandEnvironmentStringsW(const WCHAR* text, WCHAR* buffer, DWORD size)
{
    const std::u16string_view from = text;
    std::u16string result;
    for (size_t at = 0; at < from.size();)
    {
        const size_t end = from[at] == '%' ? from.find('%', at + 1) : from.npos;
        const char* value =
            end == from.npos ? nullptr : std::getenv(WinTextToHost(from.substr(at + 1, end - at - 1)).c_str());
        if (value)
            result += WinTextFromHost(value);
        else
            result += from[at];
        at = value ? end + 1 : at + 1;
    }
    if (result.size() < size)
        std::copy_n(result.c_str(), result.size() + 1, buffer);
    return static_cast<DWORD>(result.size() + 1);
}

DWORD GetEnvironmentVariableW(const WCHAR* name, WCHAR* buffer, DWORD size)
{
    const char* const value = std::getenv(WinTextToHost(name).c_str());
    if (!value)
        return 0;
    const std::u16string text = WinTextFromHost(value);
    if (text.size() >= size)
        return static_cast<DWORD>(text.size() + 1);
    std::copy_n(text.c_str(), text.size() + 1, buffer);
    return static_cast<DWORD>(text.size());
}

BOOL SetEnvironmentVariableW(const WCHAR* name, const WCHAR* value)
{
    const std::string variable = WinTextToHost(name);
    return (value ? setenv(variable.c_str(), WinTextToHost(value).c_str(), 1) : unsetenv(variable.c_str())) == 0;
}

// ------------------------------------------------------------------------------------------------ languages, text

namespace
{
struct Locale
{
    const char* name;     // or the part before its region
    LANGID language;
    UINT codePage;
};

// With the region first, so that it is found before the language alone.
constexpr Locale LOCALES[] = {
    {"zh_TW", 0x0404, 950}, {"zh_HK", 0x0C04, 950},  {"zh", 0x0804, 936},  {"en_GB", 0x0809, 1252},
    {"en", 0x0409, 1252},   {"fr_CA", 0x0C0C, 1252}, {"fr", 0x040C, 1252}, {"de_AT", 0x0C07, 1252},
    {"de", 0x0407, 1252},   {"it", 0x0410, 1252},    {"es", 0x0C0A, 1252}, {"pt_BR", 0x0416, 1252},
    {"pt", 0x0816, 1252},   {"nl", 0x0413, 1252},    {"sv", 0x041D, 1252}, {"da", 0x0406, 1252},
    {"nb", 0x0414, 1252},   {"fi", 0x040B, 1252},    {"ko", 0x0412, 949},  {"ja", 0x0411, 932},
    {"pl", 0x0415, 1250},   {"cs", 0x0405, 1250},    {"hu", 0x040E, 1250}, {"ru", 0x0419, 1251},
    {"uk", 0x0422, 1251},   {"tr", 0x041F, 1254},    {"el", 0x0408, 1253},
};
constexpr Locale US_ENGLISH = {"en_US", 0x0409, 1252};

const Locale& UserLocale()
{
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
    {
        const char* wanted = std::getenv(variable);
        if (!wanted || !*wanted)
            continue;
        for (const Locale& locale : LOCALES)
        {
            const size_t length = std::strlen(locale.name);     // "fi" isn't the beginning of "fil"
            if (std::strncmp(wanted, locale.name, length) == 0 && !std::isalpha(static_cast<uint8_t>(wanted[length])))
                return locale;
        }
        break;
    }
    return US_ENGLISH;
}

// A converter of the host, kept by each thread for the code page that it used last.
class Converter
{
public:
    ~Converter() { Close(); }

    iconv_t Open(const std::string& to, const std::string& from)
    {
        if (m_handle != NONE && m_to == to && m_from == from)
            return m_handle;
        Close();
        m_handle = iconv_open(to.c_str(), from.c_str());
        m_to = to;
        m_from = from;
        return m_handle;
    }

private:
    static inline const iconv_t NONE = reinterpret_cast<iconv_t>(-1);

    void Close()
    {
        if (m_handle != NONE)
            iconv_close(m_handle);
        m_handle = NONE;
    }

    iconv_t m_handle = NONE;
    std::string m_to;
    std::string m_from;
};

std::string CharsetName(UINT codePage)
{
    return codePage == CP_UTF8 ? "UTF-8" : "CP" + std::to_string(codePage == CP_ACP ? GetACP() : codePage);
}

// Converts all of it, with the substitute for each unit that has no counterpart. False for an unknown code page.
template <typename To, typename From>
bool Convert(iconv_t converter, std::basic_string_view<From> text, To substitute, std::basic_string<To>& result,
             bool& substituted)
{
    if (converter == reinterpret_cast<iconv_t>(-1))
        return false;
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    char* in = const_cast<char*>(reinterpret_cast<const char*>(text.data()));
    size_t inLeft = text.size() * sizeof(From);
    while (inLeft > 0)
    {
        To piece[256];
        char* out = reinterpret_cast<char*>(piece);
        size_t outLeft = sizeof piece;
        const size_t converted = iconv(converter, &in, &inLeft, &out, &outLeft);
        const int error = converted == static_cast<size_t>(-1) ? errno : 0;
        result.append(piece, (sizeof piece - outLeft) / sizeof(To));
        if (error != EILSEQ && error != EINVAL)
            continue;
        result += substitute;
        substituted = true;
        // A pair of UTF-16 units is one character, and gets one substitute.
        const auto* unit = reinterpret_cast<const From*>(in);
        const bool isPair = sizeof(From) == 2 && (static_cast<uint32_t>(*unit) & 0xFC00) == 0xD800 && inLeft >= 4 &&
                            (static_cast<uint32_t>(unit[1]) & 0xFC00) == 0xDC00;
        const size_t skip = std::min(inLeft, sizeof(From) * (isPair ? 2 : 1));
        in += skip;
        inLeft -= skip;
    }
    return true;
}

template <typename To>
int PutResult(const std::basic_string<To>& result, To* buffer, int size)
{
    const int length = static_cast<int>(result.size());
    if (size == 0)
        return length;
    std::copy_n(result.data(), std::min(length, size), buffer);
    if (length <= size)
        return length;
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return 0;
}

template <typename From>
std::basic_string_view<From> Input(const From* text, int length)
{
    // The terminator of a text without a length is converted with it.
    return {text, length < 0 ? std::char_traits<From>::length(text) + 1 : static_cast<size_t>(length)};
}

template <typename From>
bool IsAscii(std::basic_string_view<From> text)
{
    return std::all_of(text.begin(), text.end(), [](From c) { return static_cast<uint32_t>(c) < 0x80; });
}
}

LANGID GetUserDefaultLangID()
{
    return UserLocale().language;
}

UINT GetACP()
{
    return UserLocale().codePage;
}

int MultiByteToWideChar(UINT codePage, DWORD, const char* text, int length, WCHAR* buffer, int size)
{
    const std::string_view input = Input(text, length);
    if (IsAscii(input))
        return PutResult(std::u16string(input.begin(), input.end()), buffer, size);
    thread_local Converter converter;
    std::u16string result;
    bool substituted = false;
    if (!Convert(converter.Open("UTF-16LE", CharsetName(codePage)), input, u'\xFFFD', result, substituted))
        return FailWith(ERROR_INVALID_PARAMETER);
    return PutResult(result, buffer, size);
}

int WideCharToMultiByte(UINT codePage, DWORD, const WCHAR* text, int length, char* buffer, int size,
                        const char* defaultChar, BOOL* usedDefaultChar)
{
    const std::u16string_view input = Input(text, length);
    bool substituted = false;
    std::string result;
    if (IsAscii(input))
        for (const char16_t c : input)
            result += static_cast<char>(c);
    else
    {
        thread_local Converter converter;
        const char substitute = defaultChar ? *defaultChar : '?';
        if (!Convert(converter.Open(CharsetName(codePage), "UTF-16LE"), input, substitute, result, substituted))
            return FailWith(ERROR_INVALID_PARAMETER);
    }
    if (usedDefaultChar)
        *usedDefaultChar = substituted;
    return PutResult(result, buffer, size);
}

DWORD FormatMessageA(DWORD flags, const void*, DWORD message, DWORD, char* buffer, DWORD size, void*)
{
    static constexpr struct
    {
        DWORD error;
        const char* text;
    } TEXTS[] = {
        {ERROR_SUCCESS, "The operation succeeded."},
        {ERROR_FILE_NOT_FOUND, "The file was not found."},
        {ERROR_PATH_NOT_FOUND, "The folder was not found."},
        {ERROR_TOO_MANY_OPEN_FILES, "Too many files are open."},
        {ERROR_ACCESS_DENIED, "Access is denied."},
        {ERROR_INVALID_HANDLE, "The handle is not valid."},
        {ERROR_NOT_ENOUGH_MEMORY, "There is not enough memory."},
        {ERROR_NO_MORE_FILES, "There are no more files."},
        {ERROR_SHARING_VIOLATION, "The file is in use by another program."},
        {ERROR_FILE_EXISTS, "The file exists."},
        {ERROR_INVALID_PARAMETER, "A parameter is not valid."},
        {ERROR_DISK_FULL, "The disk is full."},
        {ERROR_INVALID_NAME, "The name of the file or folder is not valid."},
        {ERROR_DIR_NOT_EMPTY, "The folder is not empty."},
        {ERROR_ALREADY_EXISTS, "It exists already."},
        {ERROR_UNKNOWN_PRODUCT, "It isn't installed."},
    };
    const auto* found = std::find_if(std::begin(TEXTS), std::end(TEXTS),
                                     [message](const auto& entry) { return entry.error == message; });
    if (!(flags & FORMAT_MESSAGE_FROM_SYSTEM) || found == std::end(TEXTS))
        return static_cast<DWORD>(FailWith(ERROR_INVALID_PARAMETER));
    const std::string text = std::string(found->text) + "\r\n";
    if (text.size() >= size)
        return static_cast<DWORD>(FailWith(ERROR_INSUFFICIENT_BUFFER));
    std::memcpy(buffer, text.c_str(), text.size() + 1);
    return static_cast<DWORD>(text.size());
}
