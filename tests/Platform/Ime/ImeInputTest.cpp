#include "Platform/Ime/ImeInput.h"

#include "Platform/Ime/ImeChinese.h"
#include "Platform/Ime/ImeWindow.h"
#include "Platform/Ime/InputService.h"
#include "Support/OnDisplay.h"
#include "Win/InputMethod.h"

namespace
{
using enum OsInputKind;

constexpr int SCAN_1 = 0x02, SCAN_Q = 0x10, SCAN_A = 0x1E, SCAN_SPACE = 0x39, SCAN_ENTER = 0x1C;

// Letters compose; a digit takes a candidate, and page keys turn to others.
class Pinyin
{
public:
    bool operator()(InputService& service, const InputService::Key& key)
    {
        constexpr uint32_t PAGE_UP = 0xFF55, PAGE_DOWN = 0xFF56, PAGE = 2;
        const std::vector<std::u16string> candidates = {u"\u4F60", u"\u5C3C", u"\u6CE5", u"\u62DF", u"\u9006"};
        if (key.symbol >= 'a' && key.symbol <= 'z')
        {
            m_letters += static_cast<char16_t>(key.symbol);
            service.Preedit(m_letters, static_cast<uint32_t>(m_letters.size()));
            service.Auxiliary(m_letters + u" |");
            service.Candidates(candidates, PAGE, m_selected);
            return true;
        }
        if (!key.symbol)
            m_letters.clear();
        if (m_letters.empty())
            return false;
        if (key.symbol == PAGE_DOWN || key.symbol == PAGE_UP)
        {
            m_selected = key.symbol == PAGE_DOWN ? m_selected + PAGE : m_selected - PAGE;
            service.Candidates(candidates, PAGE, m_selected);
            return true;
        }
        if (key.symbol < '1' || key.symbol >= '1' + PAGE)
            return false;
        service.Commit(candidates[m_selected / PAGE * PAGE + key.symbol - '1']);
        service.Preedit(u"", 0);
        service.Auxiliary(u"");
        service.Candidates({}, PAGE, 0);
        m_letters.clear();
        m_selected = 0;
        return true;
    }

private:
    std::u16string m_letters;
    uint32_t m_selected = 0;
};
}     // namespace

TEST_F(ImeWindow, ChineseIsComposedInTheFieldAndChosen)
{
    InputService service("libpinyin", "zh_CN", Pinyin());
    Open();
    Enter(u"ab", 1);
    ASSERT_TRUE(HearKind(ImeKind::SIMPLIFIED_CHINESE));
    EXPECT_EQ(Last(IME_STATE)->first, 0x10001u);

    Type(0x31, u"n");
    Type(0x17, u"i");
    ASSERT_TRUE(HearText(u"anib"));
    EXPECT_EQ(Last(IME_COMPOSITION)->words, (std::vector<uint32_t>{1, 3, 3, 1, 0, 0, 10, 0}));
    ASSERT_TRUE(HearUntil(IME_CANDIDATES_CHANGED, [](const Heard&) { return true; }));
    EXPECT_EQ(Last(IME_CANDIDATES_OPENED)->text, std::u16string(u"\u4F60\0\u5C3C\0", 4));
    EXPECT_EQ(Last(IME_READING)->text, std::u16string(u"n\0i\0 \0|\0", 8));

    // By the mouse: another page first, then its second one.
    ImeSelectCandidatePage(window, 0, 2);
    ASSERT_TRUE(HearUntil(IME_CANDIDATES_CHANGED, [](const Heard& list) { return list.words[4] == 2; }));
    ImeSelectCandidate(window, 0, 3);
    ImeCloseCandidates(window, 0);
    ASSERT_TRUE(HearText(u"a\u62DFb"));
    ASSERT_TRUE(HearUntil(IME_READING, [](const Heard& reading) { return reading.text.empty(); }));
    EXPECT_EQ(Last(IME_COMPOSITION)->words[3], 0u);

    // By a key.
    Type(SCAN_Q, u"q");
    Type(SCAN_1, u"1");
    EXPECT_TRUE(HearText(u"a\u62DF\u4F60b"));
    EXPECT_EQ(Typed(), u"");
}

TEST_F(ImeWindow, JapaneseShowsItsClauses)
{
    constexpr uint32_t UNDERLINE = 1, BACKGROUND = 3;
    InputService service(
        "anthy", "ja",
        [](InputService& shown, const InputService::Key& key)
        {
            if (!key.symbol)
                return false;
            // The first character takes two units here.
            shown.Preedit(u"\xD842\xDFB7\u91CE\u5BB6\u3067", 2, {{UNDERLINE, 0, 4}, {BACKGROUND, 1, 3}});
            return true;
        });
    Open();
    Enter(u"x", 1);
    ASSERT_TRUE(HearKind(ImeKind::JAPANESE));
    Type(SCAN_SPACE, u" ");
    ASSERT_TRUE(HearText(u"x\xD842\xDFB7\u91CE\u5BB6\u3067"));
    const std::vector<ImeClause> wanted = {
        {1, 3, ATTR_CONVERTED}, {3, 5, ATTR_TARGET_CONVERTED}, {5, 6, ATTR_CONVERTED}};
    const auto& clauses = Last(IME_COMPOSITION)->clauses;
    ASSERT_EQ(clauses.size(), wanted.size());
    for (size_t i = 0; i < wanted.size(); ++i)
    {
        EXPECT_EQ(clauses[i].start, wanted[i].start);
        EXPECT_EQ(clauses[i].end, wanted[i].end);
        EXPECT_EQ(clauses[i].attribute, wanted[i].attribute);
    }
    EXPECT_EQ(Last(IME_COMPOSITION)->words[2], 4u);
}

// A syllable is done when the next one begins, and a key that ends it is typed behind it.
TEST_F(ImeWindow, KoreanSyllablesAndPlainKeysKeepTheirOrder)
{
    InputService service("hangul", "ko",
                         [syllables = 0](InputService& shown, const InputService::Key& key) mutable
                         {
                             if (key.symbol == ' ')
                             {
                                 shown.Preedit(u"", 0);
                                 shown.Commit(u"\uAD6D");
                                 return false;
                             }
                             if (!key.symbol)
                                 return false;
                             if (syllables++)
                                 shown.Commit(u"\uD55C");
                             shown.Preedit(syllables == 1 ? u"\uD55C" : u"\uAD6D", 1);
                             return true;
                         });
    Open();
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::KOREAN));
    Type(SCAN_A, u"a");
    Type(SCAN_Q, u"q");
    ASSERT_TRUE(HearText(u"\uD55C\uAD6D"));
    EXPECT_EQ(Last(IME_COMPOSITION)->words[4], 1u);
    heard.clear();
    Type(SCAN_SPACE, u" ");
    ASSERT_TRUE(HearUntil(CHARACTER, [](const Heard& typed) { return typed.first == ' '; }));
    // the key that was let go of before may still come in between
    const auto first = std::ranges::find_if(heard, [](const Heard& each)
                                            { return each.kind == IME_COMPOSITION || each.kind == CHARACTER; });
    ASSERT_NE(first, heard.end());
    EXPECT_EQ(first->kind, IME_COMPOSITION);
    EXPECT_EQ(Last(IME_COMPOSITION)->text, u"\uD55C\uAD6D");
    EXPECT_EQ(Last(IME_COMPOSITION)->words[3], 0u);
}

TEST_F(ImeWindow, WhatEndsACompositionIsInTheFieldAtOnce)
{
    for (const bool keeps : {true, false})
    {
        InputService service("libpinyin", "zh_CN", Pinyin());
        Open();
        Enter(u"ab", 1);
        ASSERT_TRUE(HearKind(ImeKind::SIMPLIFIED_CHINESE));
        Type(SCAN_Q, u"q");
        ASSERT_TRUE(HearText(u"aqb"));
        keeps ? ImeCompleteComposition(window) : ImeCancelComposition(window);
        EXPECT_EQ(std::u16string(g_ime.text->text.Data()), keeps ? u"aqb" : u"ab");

        // The next field isn't touched by what is still on its way.
        ImeDisable(window);
        Enter(u"next", 0);
        ImeSetSelection(4, 0, 4);
        ASSERT_TRUE(HearText(u"next"));
        EXPECT_EQ(g_ime.text->end, 4u);
        if (keeps)
            TearDown();
        heard.clear();
    }
}

TEST_F(ImeWindow, ASleepingServiceCostsNoKeys)
{
    InputService service("libpinyin", "zh_CN", Pinyin());
    Open();
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::SIMPLIFIED_CHINESE));

    service.Sleep(true);
    WinInject::MethodPatience(20);
    Type(SCAN_A, u"a");
    Type(SCAN_Q, u"q");
    Type(SCAN_ENTER);
    ASSERT_TRUE(HearUntil(OsInputKind::KEY_UP, [](const Heard& key) { return key.first == KEY_ENTER; }));
    EXPECT_EQ(Typed(), u"aq");

    // What it makes of them afterwards is void, and then it serves again.
    WinInject::MethodPatience(A_LONG_TIME_MS);
    const int engines = service.Calls("GetEngine");
    service.Sleep(false);
    while (service.Calls("GetEngine") == engines)
        Hear();
    while (!Last(IME_COMPOSITION))
    {
        Type(0x2C, u"z");
        Hear();
    }
    EXPECT_EQ(Last(IME_COMPOSITION)->text.find_first_not_of(u'z'), std::u16string::npos);
}

TEST_F(ImeWindow, KeysKeepTheirOrderWhereTheServiceDoesNot)
{
    InputService service("libpinyin", "zh_CN", Pinyin());
    Open();
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::SIMPLIFIED_CHINESE));
    service.Sleep(true);
    service.Mix();
    for (const auto& [scanCode, letter] : {std::pair{0x31, u"n"}, {0x17, u"i"}, {0x23, u"h"}, {SCAN_A, u"a"}})
        Type(scanCode, letter);
    Hear();
    service.Sleep(false);
    ASSERT_TRUE(HearUntil(IME_COMPOSITION, [](const Heard& last) { return last.text.size() == 4; }));
    EXPECT_EQ(Last(IME_COMPOSITION)->text, u"niha");
}

// Typed once, though the method makes something of it when the next field has the focus.
TEST_F(ImeWindow, ALetterOfTheLastFieldIsNotDoubledInTheNext)
{
    InputService service("hangul", "ko",
                         [](InputService& shown, const InputService::Key& key)
                         {
                             if (key.symbol == 'a')
                                 shown.Preedit(u"A", 1);
                             else if (key.symbol)
                                 shown.Commit(u"Q");
                             else
                                 shown.Commit(u"A");     // what it composed, when it is reset
                             return key.symbol != 0;
                         });
    Open();
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::KOREAN));
    Hear();
    service.Sleep(true);
    Type(SCAN_A, u"a");
    Hear();
    ImeDisable(window);
    Enter(u"next", 4);
    service.Sleep(false);
    Type(SCAN_Q, u"q");
    ASSERT_TRUE(HearUntil(IME_COMPOSITION, [](const Heard& last) { return last.text.ends_with(u'Q'); }));
    EXPECT_EQ(Last(IME_COMPOSITION)->text, u"nextQ");
    EXPECT_EQ(Typed(), u"a");
}

TEST_F(ImeWindow, AResultThatWaitsBelongsToTheFieldThatIsLeft)
{
    InputService service("libpinyin", "zh_CN",
                         [](InputService& shown, const InputService::Key& key)
                         {
                             if (key.symbol)
                                 shown.Commit(u"\uFF0C");
                             return key.symbol != 0;
                         });
    Open();
    Enter(u"ab", 1);
    ASSERT_TRUE(HearKind(ImeKind::SIMPLIFIED_CHINESE));
    Type(0x33, u",");
    for (MSG message; !PeekMessage(&message, window, WM_IME_COMPOSITION, WM_IME_COMPOSITION, PM_NOREMOVE);)
        std::this_thread::yield();
    ImeDisable(window);
    EXPECT_EQ(std::u16string(g_ime.text->text.Data()), u"a\uFF0Cb");
}

TEST_F(ImeWindow, AClickWaitsForTheKeysBeforeIt)
{
    InputService service("libpinyin", "zh_CN",
                         [](InputService& shown, const InputService::Key& key)
                         {
                             if (key.symbol)
                                 shown.Commit(u"\uFF0C");
                             return key.symbol != 0;
                         });
    Open();
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::SIMPLIFIED_CHINESE));
    heard.clear();
    service.Sleep(true);
    Type(0x33, u",");
    WinInject::MouseMove(window, 9, 9);
    WinInject::MouseButton(window, WinInject::Button::LEFT, true);
    WinInject::MouseWheel(window, 120);
    Hear();
    EXPECT_FALSE(Last(OsInputKind::MOUSE_DOWN) || Last(OsInputKind::MOUSE_WHEEL));
    service.Sleep(false);
    ASSERT_TRUE(HearUntil(OsInputKind::MOUSE_WHEEL, [](const Heard&) { return true; }));
    ASSERT_TRUE(Last(IME_COMPOSITION) && Last(OsInputKind::MOUSE_DOWN));
    EXPECT_LT(Last(IME_COMPOSITION), Last(OsInputKind::MOUSE_DOWN));
    EXPECT_LT(Last(OsInputKind::MOUSE_DOWN), Last(OsInputKind::MOUSE_WHEEL));
    EXPECT_EQ(Last(IME_COMPOSITION)->text, u"\uFF0C");
}

// The accent alone would be a quotation mark to the method.
TEST_F(ImeWindow, AccentsComeWithTheirLetters)
{
    std::vector<uint32_t> symbols;
    InputService service("libpinyin", "zh_CN",
                         [&](InputService&, const InputService::Key& key)
                         {
                             if (key.symbol)
                                 symbols.push_back(key.symbol);
                             return false;
                         });
    Open();
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::SIMPLIFIED_CHINESE));
    Type(0x28);
    Type(0x12, u"\u00E9");
    ASSERT_TRUE(HearUntil(CHARACTER, [](const Heard&) { return true; }));
    EXPECT_EQ(Typed(), u"\u00E9");
    EXPECT_EQ(symbols, std::vector<uint32_t>{0xE9});
}

TEST_F(ImeWindow, AMethodThatAnswersLateIsKnownInTheNextField)
{
    InputService service("anthy", "ja", [](InputService&, const InputService::Key&) { return false; });
    service.Sleep(true);
    Open();
    service.Sleep(false);
    while (!service.Calls("SetCapabilities"))
        Hear();
    service.Sleep(true);
    Enter(u"", 0);
    Hear();
    ImeDisable(window);
    service.Sleep(false);
    while (WinMethodName().empty())
        Hear();
    EXPECT_FALSE(g_ime.getReading);
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::JAPANESE));
    EXPECT_TRUE(g_ime.getReading);
}

// As in dialogs that show no compositions.
TEST_F(ImeWindow, AWindowsOwnContextBringsResultsAsCharacters)
{
    InputService service("libpinyin", "zh_CN",
                         [](InputService& shown, const InputService::Key& key)
                         {
                             if (key.symbol == 'a')
                                 shown.Commit(u"\u554A");
                             return key.symbol == 'a';
                         });
    Open();
    ImeShutdown(window);
    ASSERT_TRUE(ImmAssociateContextEx(window, nullptr, IACE_DEFAULT));
    while (service.Calls("SetCapabilities") < 2)
        Hear();
    Type(SCAN_A, u"a");
    Type(SCAN_Q, u"q");
    ASSERT_TRUE(HearUntil(CHARACTER, [](const Heard& typed) { return typed.first == 'q'; }));
    EXPECT_EQ(Typed(), u"\u554Aq");
    EXPECT_FALSE(Last(IME_COMPOSITION));
}

TEST_F(ImeWindow, WhatIsNotUnderstoodIsPassedOver)
{
    InputService service("hangul", "ko",
                         [](InputService& shown, const InputService::Key& key)
                         {
                             if (!key.symbol)
                                 return false;
                             shown.Nonsense();
                             shown.Preedit(u"\uD55C", 4'000'000'000, {{3, 4'000'000'000, 5}, {3, 0, 4'000'000'000}});
                             shown.Forward({'k', 0x25, 0});
                             return true;
                         });
    Open();
    Enter(u"", 0);
    ASSERT_TRUE(HearKind(ImeKind::KOREAN));
    Type(SCAN_A, u"a");
    EXPECT_TRUE(HearText(u"\uD55C"));
    ASSERT_TRUE(HearUntil(CHARACTER, [](const Heard&) { return true; }));
    EXPECT_EQ(Typed(), u"k");
}

// Languages without a composition of their own, and fields that want none.
TEST_F(ImeWindow, OthersTypeAsEver)
{
    InputService service("unikey", "vi",
                         [](InputService& shown, const InputService::Key& key)
                         {
                             if (key.symbol == 'a')
                                 shown.Commit(u"\u1EA1");
                             return key.symbol == 'a';
                         });
    Open();
    Type(SCAN_A, u"a");
    ASSERT_TRUE(HearUntil(CHARACTER, [](const Heard&) { return true; }));
    Enter(u"", 0);
    ASSERT_TRUE(HearUntil(IME_STATE, [](const Heard&) { return true; }));
    while (service.Calls("SetCapabilities") < 2)
        Hear();
    Type(SCAN_A, u"a");
    Type(SCAN_Q, u"Q");
    ASSERT_TRUE(HearUntil(CHARACTER, [](const Heard& typed) { return typed.first == 'Q'; }));
    EXPECT_EQ(Typed(), u"a\u1EA1Q");
}

TEST_F(ImeWindow, WithoutABusKeysGoOnAtOnce)
{
    setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/tmp/no/bus", true);
    Open();
    Enter(u"", 0);
    Type(SCAN_A, u"a");
    Hear();
    EXPECT_EQ(Typed(), u"a");
    unsetenv("DBUS_SESSION_BUS_ADDRESS");
}

TEST_F_ON_DISPLAY(ImeWindow, KeysGoOnWhereAMethodIsOnlyNamed, "export XMODIFIERS=@im=nobody")
{
    Open();
    ShowWindow(window, SW_SHOW);
    Enter(u"", 0);
    std::thread user([] { std::system("xdotool search --sync --name ^$ sleep 0.5 type --delay 50 ab"); });
    EXPECT_TRUE(HearUntil(CHARACTER, [](const Heard& typed) { return typed.first == 'b'; }));
    EXPECT_EQ(Typed(), u"ab");
    user.join();
}

// ---------------------------------------------------------------------------------------- methods as Windows has them

namespace
{
// What the played library answers.
struct Played
{
    std::vector<std::u16string> candidates;
    DWORD selection, pageStart, pageSize;
    const char* file;
    DWORD version;
    std::vector<uint8_t> attributes;
    std::vector<DWORD> clauses;
};
Played s_played;

HIMC PlayedContext(HWND)
{
    return reinterpret_cast<HIMC>(&s_played);
}
BOOL PlayedYes(HIMC)
{
    return TRUE;
}
UINT PlayedFile(HKL, char* name, UINT size)
{
    return static_cast<UINT>(std::snprintf(name, size, "%s", s_played.file));
}
BOOL PlayedConversion(HIMC, DWORD* conversion, DWORD*)
{
    *conversion = IME_CMODE_NATIVE;
    return TRUE;
}
LONG PlayedString(HIMC, DWORD part, void* buffer, DWORD)
{
    const auto copy = [buffer](const auto& list)
    {
        if (buffer && !list.empty())
            std::memcpy(buffer, list.data(), list.size() * sizeof(list[0]));
        return static_cast<LONG>(list.size() * sizeof(list[0]));
    };
    return part == GCS_COMPSTR      ? copy(std::u16string_view(u"abcd"))
           : part == GCS_COMPATTR   ? copy(s_played.attributes)
           : part == GCS_COMPCLAUSE ? copy(s_played.clauses)
                                    : 0;
}
DWORD PlayedCandidates(HIMC, DWORD, CANDIDATELIST* list, DWORD size)
{
    const DWORD count = static_cast<DWORD>(s_played.candidates.size());
    const DWORD needed = 24 + count * 4 + count * 32;
    if (!list || size < needed)
        return needed;
    *list = {needed, 0, count, s_played.selection, s_played.pageStart, s_played.pageSize, {}};
    for (DWORD i = 0; i < count; ++i)
    {
        reinterpret_cast<DWORD*>(list)[6 + i] = 24 + count * 4 + i * 32;
        std::memcpy(reinterpret_cast<uint8_t*>(list) + 24 + count * 4 + i * 32, s_played.candidates[i].c_str(),
                    s_played.candidates[i].size() * 2 + 2);
    }
    return needed;
}
DWORD PlayedVersionSize(const char*, DWORD*)
{
    return 16;
}
BOOL PlayedVersion(const char*, DWORD, DWORD, void* data)
{
    const DWORD words[] = {0, 0, s_played.version, 0};
    std::memcpy(data, words, sizeof(words));
    return TRUE;
}
BOOL PlayedQuery(const void* data, const char*, void** found, UINT* size)
{
    *found = const_cast<void*>(data);
    *size = 16;
    return TRUE;
}

class ImeOfSystem : public ImeWindow
{
protected:
    void SetUp() override
    {
        static const WinFunction INPUT_METHODS[] = {
            {"ImmGetContext", reinterpret_cast<FARPROC>(PlayedContext)},
            {"ImmGetOpenStatus", reinterpret_cast<FARPROC>(PlayedYes)},
            {"ImmGetConversionStatus", reinterpret_cast<FARPROC>(PlayedConversion)},
            {"ImmGetCompositionStringW", reinterpret_cast<FARPROC>(PlayedString)},
            {"ImmGetCandidateListW", reinterpret_cast<FARPROC>(PlayedCandidates)},
            {"ImmGetIMEFileNameA", reinterpret_cast<FARPROC>(PlayedFile)},
        };
        static const WinFunction VERSIONS[] = {
            {"GetFileVersionInfoSizeA", reinterpret_cast<FARPROC>(PlayedVersionSize)},
            {"GetFileVersionInfoA", reinterpret_cast<FARPROC>(PlayedVersion)},
            {"VerQueryValueA", reinterpret_cast<FARPROC>(PlayedQuery)},
        };
        WinProvideLibrary("imm32.dll", INPUT_METHODS);
        WinProvideLibrary("version.dll", VERSIONS);
        ImeWindow::SetUp();
        Open();
    }
    void TearDown() override
    {
        ImeWindow::TearDown();
        WinInject::Layout(nullptr);
        WinProvideLibrary("imm32.dll", {});
        WinProvideLibrary("version.dll", {});
    }
    // The state that it reports.
    uint32_t Choose(uintptr_t layout, const char* file, DWORD version)
    {
        s_played.file = file;
        s_played.version = version;
        WinInject::Layout(reinterpret_cast<HKL>(layout));
        PostMessage(window, WM_INPUTLANGCHANGE, 0, static_cast<LPARAM>(layout));
        Hear();
        return Last(IME_STATE)->first;
    }
    LRESULT Notice(WPARAM command, LPARAM value)
    {
        OsInputEntry entry = {window, WM_IME_NOTIFY, command, value, nullptr};
        const LRESULT result = ImeWndProcHook(&entry);
        MemFree(entry.attached);
        return result;
    }
};
}     // namespace

TEST_F(ImeOfSystem, PagesAreThoseThatTheDigitsOfTheMethodMean)
{
    const std::vector<std::u16string> lengths = {u"abc", u"abcd", u"ab", u"abcde"};
    const std::vector<std::u16string> many(25, u"a b");
    const struct
    {
        uintptr_t layout;
        DWORD version;
        std::vector<std::u16string> candidates;
        DWORD selection, pageStart, pageSize;
        uint32_t first, size;
        int32_t selected;
    } cases[] = {
        {0xE0010804, 0x00050003, lengths, 3, 0, 9, 3, 1, 3},     // by length
        {0xE0010804, 0x00050003, lengths, 0, 0, 9, 0, 3, 0},
        {0xE0010804, 0, lengths, 3, 0, 9, 0, 9, 3},     // a method that nobody knows
        {0xE0010411, 0, many, 20, 9, 9, 18, 9, 20},
        {0xE0010411, 0, many, 20, 9, 0, 9, 0, 20},
        {0xE0010412, 0, many, 20, 9, 12, 9, 10, -1},
        {0xE0010404, 0, many, 24, 4'000'000'000, 9, 4'000'000'000, 9, 24},
    };
    for (const auto& each : cases)
    {
        const char* file = each.version ? "known.ime" : "some.ime";
        Choose(each.layout, file, each.version);
        s_played = {each.candidates, each.selection, each.pageStart, each.pageSize, file, each.version, {}, {}};
        PostMessage(window, WM_IME_NOTIFY, IMN_OPENCANDIDATE, 1);
        Hear();
        const Heard* list = Last(IME_CANDIDATES_OPENED);
        ASSERT_TRUE(list);
        EXPECT_EQ(list->words[4], each.first);
        EXPECT_EQ(list->words[5], each.size);
        EXPECT_EQ(static_cast<int32_t>(list->words[3]), each.selected);
        const bool hasText = list->words[6] != 0;
        EXPECT_EQ(hasText, each.size && each.first < each.candidates.size());
        EXPECT_TRUE(!hasText || each.candidates != many || list->text.starts_with(std::u16string_view(u"a\0", 2)));
    }
}

TEST_F(ImeOfSystem, ChineseMethodsAreToldApart)
{
    EXPECT_EQ(Choose(0xE01F0404, "some.ime", 0x00050001) >> 16, 10u);
    EXPECT_EQ(Choose(0xE0090404, "some.ime", 0x00050001) >> 16, 9u);
    EXPECT_EQ(Notice(IMN_PRIVATE, 16), 1);
    EXPECT_EQ(Notice(IMN_PRIVATE, 3), 0);
    EXPECT_EQ(Choose(0xE0210804, "PYJJ4.IME", 0) >> 16, 7u);
    EXPECT_EQ(Notice(IMN_CLOSECANDIDATE, 1), 1);
    EXPECT_EQ(Choose(0xE0210804, "winabc.ime", 0) >> 16, 4u);
    EXPECT_EQ(Notice(IMN_CLOSECANDIDATE, 1), 0);
}

TEST_F(ImeOfSystem, ClausesEndWhereTheMethodErrs)
{
    const struct
    {
        std::vector<DWORD> offsets;
        std::vector<uint32_t> ends;
    } cases[] = {
        {{0, 2, 4}, {2, 4}}, {{0, 2}, {2, 4}}, {{0, 2, 1, 4}, {2}}, {{0, 9}, {}}, {{}, {}}, {{7, 8}, {}},
    };
    Choose(0xE0010411, "some.ime", 0);
    for (const auto& each : cases)
    {
        s_played.attributes = {1, 1, 200, 200};
        s_played.clauses = each.offsets;
        ImeSetFocusedText(u"", 1);
        PostMessage(window, WM_IME_COMPOSITION, 0, GCS_COMPSTR);
        Hear();
        std::vector<uint32_t> ends;
        for (const ImeClause& clause : Last(IME_COMPOSITION)->clauses)
            ends.push_back(clause.end);
        EXPECT_EQ(ends, each.ends);
    }
}

// While a frame takes long, much is typed: the field has to hear of a space before the next word is composed behind it.
TEST_F(ImeOfSystem, WhatIsTypedIsInTheFieldBeforeTheNextComposition)
{
    Choose(0xE0010412, "some.ime", 0);
    Enter(u"one", 3);
    heard.clear();
    PostMessage(window, WM_CHAR, u' ', 1);
    PostMessage(window, WM_IME_COMPOSITION, 0, GCS_COMPSTR);
    Hear();
    EXPECT_EQ(Typed(), u" ");
    EXPECT_FALSE(Last(IME_COMPOSITION));
    Enter(u"one ", 4);
    Hear();
    ASSERT_TRUE(Last(IME_COMPOSITION));
    EXPECT_EQ(Last(IME_COMPOSITION)->text, u"one abcd");
}
