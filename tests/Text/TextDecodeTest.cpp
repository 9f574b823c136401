#include "Base/Crypt/CptApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"
#include "Text/TextFixture.h"

#include <chrono>
#include <string>
#include <thread>
#include <vector>

namespace
{
using std::u16string;
using namespace std::string_view_literals;

const u16string NOTHING = u"(nothing came)";

void Receive(uintptr_t target, const char16_t* text)
{
    *reinterpret_cast<u16string*>(target) = text;
}

uintptr_t ParamOf(const u16string& target)
{
    return reinterpret_cast<uintptr_t>(&target);
}

class TextDecode : public TextTest
{
protected:
    // What arrives before the call returns.
    static u16string Decode(const char16_t* coded)
    {
        u16string text = NOTHING;
        TextDecodeStart(coded, Receive, ParamOf(text));
        TextDecodeCancel(Receive, ParamOf(text));
        return text;
    }
};
}

TEST_F(TextDecode, PutsTextsIntoOneAnother)
{
    SetTexts(LANGUAGE_ENGLISH, {u"", u"%str1% finds %num1% coin[s] and %str2%.", u"[an] %str1%", u"axe", u"%num1%!",
                                u"100%% %foo%%NUM1%%num2%%", u"Ünïcode 剣"});
    const CodedText axe = Coded(2, {Str1(Coded(3))});
    const struct
    {
        const char16_t* coded;
        u16string text;
    } cases[] = {
        {Coded(1, {Lit1(u"[Bo]"), Num1(1234567), Str2(axe)}), u"[Bo] finds 1,234,567 coins and an axe."},
        {Coded(1, {Lit1(u"%num1%"), Num1(1), Str2(CodedText(u"\x3two\x1\x3 axes\x1"))}),
         u"%num1% finds 1 coin and two axes."},
        {TextEncodeAppend(Coded(4, {Num1(0)}), TextId{4}, {Num1(12)}), u"0!12!"},
        {Coded(5, {Num1(7)}), u"100% 7"},
        {Coded(6), u"Ünïcode 剣"},
        {Coded(1000), u""},     // no file has it
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(Decode(c.coded), c.text);
        EXPECT_EQ(Decode(c.coded), c.text);     // simple ones now take the short way
    }
}

// Controls read the tags of texts; names have none, whoever sends them.
TEST_F(TextDecode, WhatIsTypedBeginsNeitherTagsNorLines)
{
    SetTexts(LANGUAGE_ENGLISH, {u"<b>%str1%</b>\n", u"%str1%"});
    const u16string shown = {u'<', u'b', u'>', u'I', u' ', TYPED_LESS, u'3', u' ', u'<', u'/', u'b', u'>', u'\n'};
    const CodedText names[] = {Coded(0, {Lit1(u"I <3\n")}), Coded(0, {Str1(Coded(1, {Lit1(u"I <3\n")}))}),
                               CodedText(u"\x100\x107I <3\n\x1")};
    for (const CodedText name : names)
        for (int time = 0; time < 2; ++time)     // simple ones take the short way then
            EXPECT_EQ(Decode(name), shown);
    EXPECT_EQ(TypedGetPlain(shown), u"<b>I <3 </b>\n");
}

TEST_F(TextDecode, ATextThatWasShownBeforeComesOutTheSame)
{
    SetTexts(LANGUAGE_ENGLISH, {u"%str1% has joined, %num1%%str2%."});
    const struct
    {
        u16string params;
        u16string text;
    } cases[] = {
        {u"", u" has joined, ."},
        {u"\x101\x8101\x100\x107one\x1\x101\x105\x107two\x1", u"one has joined, 32,512."},     // the first counts
        {u"\x10D\x105\x108!\x1", u" has joined, !."},
        {u"\x107\u4E00\u4E01\u015B\x1", u"\u4E00\u4E01\u015B has joined, ."},     // low bytes that aren't plain
        {u"\x107[an] owl\x1", u"an owl has joined, ."},
        {u"\x107x\\]\x1", u"x] has joined, ."},
        {u"\x107x\ry\x1", u""},
        {u"\x10A\x3in\x1\x1", u"in has joined, ."},
        {u"\x3more\x1", u" has joined, .more"},
    };
    Decode(u"\x100");
    for (const auto& c : cases)
        EXPECT_EQ(Decode((u"\x100" + c.params).c_str()), c.text);

    // Up to more than the short way has room for.
    for (u16string name; name.size() < 600; name += static_cast<char16_t>(u'a' + name.size() % 26))
        ASSERT_EQ(Decode((u"\x100\x107" + name + u"\x1").c_str()), name + u" has joined, .");

    // Showing it keeps it.
    for (int i = 0; i < 2; ++i)
    {
        TextUpdate(40000);
        EXPECT_EQ(Decode(u"\x100"), cases[0].text);
    }
}

TEST_F(TextDecode, ReadsRecordsOfEveryKind)
{
    const auto record = [](const char(&header)[7], std::string_view data)
    {
        std::string bytes(header, 6);
        bytes[0] = static_cast<char>(6 + data.size());
        return bytes + std::string(data);
    };
    SetTexts(LANGUAGE_ENGLISH, {});
    StoreFile(LANGUAGE_ENGLISH, record("\0\0\0\0\5\0", "\x28\x01"sv) +              // codes 8, 9
                                    record("\0\0A\0\7\0", "\xA0\x10"sv) +           // codes 32 and 33, base A
                                    record("\0\0\0\0\x10\0", "A\0\x01\x4E"sv) +     // UTF-16
                                    record("\0\0\0\0\x10\0", "\x61\0\x08"sv) +      // an odd size: codes again
                                    record("\0\0\0\0\0\0", "ab"sv) +                // no bits: no text
                                    record("\0\0\0\0\x10\0", "A\0\3\0"sv));     // a character that strings can't hold
    const u16string expected[] = {u"st", u"AB", u"A\u4E01", u"As", u"", u""};
    for (uint32_t text = 0; text < std::size(expected); ++text)
        EXPECT_EQ(Decode(Coded(text)), expected[text]) << text;
}

TEST_F(TextDecode, TakesInNothingThatHoldsFarTooMuch)
{
    std::string record(0xFFFF, '\xFF');     // half a million characters of one bit
    record.replace(0, 6, "\xFF\xFF\0\0\1\0"sv);
    SetTexts(LANGUAGE_ENGLISH, {});
    for (const std::string& file : {record, TextWriteRecord(u"short") + std::string(5 << 20, '\0')})
    {
        StoreFile(LANGUAGE_ENGLISH, file);
        EXPECT_TRUE(Context().cache.groups[LANGUAGE_ENGLISH].files[0].places.empty());
    }
}

TEST_F(TextDecode, DeciphersWithTheKeyThatTheServerSends)
{
    // 0x0123456789ABCDEF, lowest byte first.
    constexpr uint8_t KEY[] = {0xEF, 0xCD, 0xAB, 0x89, 0x67, 0x45, 0x23, 0x01};
    std::string record = TextWriteRecord(u"A secret");
    const HCryptKey key = CptCreateKey(CptKeyType::RC4, CptDeriveKey(CptKeyType::RC4, KEY));
    Array<uint8_t> enciphered;
    CptCrypt(key, enciphered, {reinterpret_cast<const uint8_t*>(record.data()) + 6, record.size() - 6});
    HandleClose(key);
    std::copy(enciphered.begin(), enciphered.end(), record.begin() + 6);
    SetTexts(LANGUAGE_ENGLISH, {});
    StoreFile(LANGUAGE_ENGLISH, record);

    u16string digits;
    for (uint64_t rest = 0x0123456789ABCDEF; rest; rest /= 0x7F00)
        digits.insert(digits.begin(), static_cast<char16_t>((0x100 + rest % 0x7F00) | (digits.empty() ? 0 : 0x8000)));
    EXPECT_EQ(Decode((u"\x100" + digits).c_str()), u"A secret");
    EXPECT_NE(Decode(u"\x100"), u"A secret");
}

TEST_F(TextDecode, NeverLetsThroughControlCharacters)
{
    SetTexts(LANGUAGE_ENGLISH, {u"%str1%", u"two\nlines"});
    EXPECT_EQ(Decode(CodedText(u"\x100\x107"
                               u"a\rb\x1")),
              u"");
    EXPECT_EQ(Decode(Coded(1)), u"two\nlines");
}

// Each level would double the text.
TEST_F(TextDecode, RefusesTextsThatGrowWithoutEnd)
{
    SetTexts(LANGUAGE_ENGLISH, {u"%str1%%str1%", u"ha"});
    for (const int depth : {15, 40})
    {
        u16string coded = u"\x101";
        for (int i = 0; i < depth; ++i)
            coded = u"\x100\x10A" + coded + u"\x1";
        ASSERT_TRUE(TextIsCoded(coded.c_str()));
        EXPECT_EQ(Decode(coded.c_str()), u"");
    }
}

// Each would copy the whole string.
TEST_F(TextDecode, RefusesToPutInThousandsOfTexts)
{
    SetTexts(LANGUAGE_ENGLISH, {u"text"});
    u16string coded = u"\x100";
    for (char16_t text = 0x101; text < 10'000; ++text)
        coded += {u'\x2', text};
    EXPECT_EQ(Decode(coded.c_str()), u"");
}

TEST_F(TextDecode, ShowsATextOfAnyLength)
{
    const u16string text(20'000, u'a');
    SetTexts(LANGUAGE_ENGLISH, {text, u"[b]\n", u"* %str1%"});
    EXPECT_EQ(Decode(u"\x100"), text);

    u16string lines, shown;
    for (int i = 0; i < 100; ++i)
    {
        const u16string line(100, static_cast<char16_t>(u'a' + i % 26));
        lines += (i ? u"\x2\x101\x2\x102\x107" : u"\x102\x107") + line + u"\x1";
        shown += (i ? u"\n* " : u"* ") + line;
    }
    EXPECT_EQ(Decode(lines.c_str()), shown);
}

TEST_F(TextDecode, KeepsTheLanguageAndSexThatItBeganWith)
{
    SetTexts(LANGUAGE_ENGLISH, {u"hero[f:\"heroine\"]"});
    SetTexts(LANGUAGE_GERMAN, {});
    u16string text = NOTHING;
    TextSetLanguage(LANGUAGE_GERMAN);
    TextSetPlayerSex(1);
    TextDecodeStart(Coded(0), Receive, ParamOf(text));
    TextSetLanguage(LANGUAGE_ENGLISH);
    TextSetPlayerSex(0);
    EXPECT_EQ(text, NOTHING);
    EXPECT_EQ(Decode(Coded(0)), u"hero");

    StoreFile(LANGUAGE_GERMAN, TextWriteRecord(u"Held[f:\"Heldin\"]"));
    TextUpdate(0);
    EXPECT_EQ(text, u"Heldin");
}

// --- Callbacks that use the service ---

namespace
{
// What a callback does, and what came of it.
struct Busy
{
    const char16_t* coded;
    u16string* neighbour;
    u16string text = NOTHING;
    u16string again = NOTHING;
};

void DecodeAgain(uintptr_t param, const char16_t* text)
{
    Busy& busy = *reinterpret_cast<Busy*>(param);
    TextDecodeCancel(DecodeAgain, param);     // itself
    TextDecodeCancel(Receive, ParamOf(*busy.neighbour));
    TextDecodeStart(busy.coded, Receive, ParamOf(busy.again));
    TextUpdate(100000);     // old enough for everything to be forgotten
    busy.text = text;
}
}

TEST_F(TextDecode, CallbacksMayStartAndCancelDecodes)
{
    SetTexts(LANGUAGE_ENGLISH, {});
    const u16string coded(Coded(3));
    u16string cancelled = NOTHING;
    u16string other = NOTHING;
    Busy busy[] = {{coded.c_str(), &cancelled}, {coded.c_str(), &cancelled}};

    // The last one to ask is the first to be answered.
    TextDecodeStart(coded.c_str(), Receive, ParamOf(cancelled));
    TextDecodeStart(coded.c_str(), Receive, ParamOf(other));
    for (Busy& one : busy)
        TextDecodeStart(coded.c_str(), DecodeAgain, reinterpret_cast<uintptr_t>(&one));
    StoreFile(LANGUAGE_ENGLISH,
              TextWriteRecord(u"") + TextWriteRecord(u"") + TextWriteRecord(u"") + TextWriteRecord(u"three"));
    TextUpdate(0);

    EXPECT_EQ(cancelled, NOTHING);
    EXPECT_EQ(other, u"three");
    for (const Busy& one : busy)
    {
        EXPECT_EQ(one.text, u"three");
        EXPECT_EQ(one.again, u"three");
    }
    EXPECT_TRUE(Context().active.IsEmpty());
}

TEST_F(TextDecode, CancelsAllWithThePair)
{
    SetTexts(LANGUAGE_ENGLISH, {});
    u16string text = NOTHING;
    for (int i = 0; i < 2; ++i)
        TextDecodeStart(Coded(1), Receive, ParamOf(text));
    TextDecodeCancel(Receive, ParamOf(text));
    StoreFile(LANGUAGE_ENGLISH, TextWriteRecord(u"") + TextWriteRecord(u"one"));
    TextUpdate(0);
    EXPECT_EQ(text, NOTHING);
    EXPECT_TRUE(Context().active.IsEmpty());     // it ran to its end
}

TEST_F(TextDecode, ManyThatAreCancelledDontWaitOn)
{
    constexpr int MANY = 5000;
    SetTexts(LANGUAGE_ENGLISH, {});
    u16string text = NOTHING, awaited = NOTHING;
    TextDecodeStart(Coded(1), Receive, ParamOf(awaited));
    for (int i = 0; i < MANY; ++i)
    {
        TextDecodeStart(Coded(1), Receive, ParamOf(text));
        TextDecodeCancel(Receive, ParamOf(text));
    }
    int waiting = 0;
    for ([[maybe_unused]] const TextDecodeRequest& request : Context().active)
        ++waiting;
    EXPECT_LT(waiting, MANY / 2);
    StoreFile(LANGUAGE_ENGLISH, TextWriteRecord(u"") + TextWriteRecord(u"one"));
    TextUpdate(0);
    EXPECT_EQ(text, NOTHING);
    EXPECT_EQ(awaited, u"one");
    EXPECT_TRUE(Context().active.IsEmpty());
}

// --- The cache and its files ---

TEST_F(TextDecode, ForgetsWhatNobodyUses)
{
    SetTexts(LANGUAGE_ENGLISH, {});
    std::vector<const char16_t*> names(10, u"C:\\none");
    TextSetGroupFiles(LANGUAGE_FRENCH, names);
    u16string never;
    TextSetLanguage(LANGUAGE_FRENCH);
    TextDecodeStart(Coded(5), Receive, ParamOf(never));     // waits, and lies before the others
    std::string file;
    for (uint32_t i = 0; i < STRINGS; ++i)
        file += TextWriteRecord(u"text");
    for (uint32_t i = 1; i <= 5; ++i)
        TextCacheStoreFile(Context().cache, Context().cache.groups[LANGUAGE_FRENCH].files[i],
                           {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    EXPECT_EQ(Context().cache.strings.Count(), 1u) << "texts that nobody asked for take next to nothing";
    for (uint32_t text = STRINGS; text < 6 * STRINGS; ++text)
        EXPECT_EQ(Decode(Coded(text)), u"text");

    const auto countAfter = [](TimeMs elapsed)
    {
        TextUpdate(elapsed);
        return Context().cache.strings.Count();
    };
    EXPECT_EQ(countAfter(60000), 321u);
    EXPECT_EQ(Decode(Coded(STRINGS)), u"text");
    EXPECT_EQ(countAfter(1), 193u);     // 128 in one update
    EXPECT_EQ(countAfter(1), 65u);
    EXPECT_EQ(countAfter(1), 2u);
    const TextFile& unused = Context().cache.groups[LANGUAGE_FRENCH].files[2];
    EXPECT_EQ(unused.records.capacity() + unused.places.capacity(), 0u) << "the files leave the memory, too";
    EXPECT_EQ(Decode(Coded(2 * STRINGS)), NOTHING);
    EXPECT_EQ(countAfter(60000), 2u);     // those that wait
    TextDecodeCancel(Receive, ParamOf(never));
}

TEST_F(TextDecode, TextsThatServersNameWithoutEndFillNoMemory)
{
    constexpr uint32_t TEXTS = 20'000, MOST = 1 << 14;
    SetTexts(LANGUAGE_ENGLISH, {u"text"});
    for (uint32_t text = 0; text < TEXTS; ++text)
        Decode(Coded(STRINGS + text));
    TextUpdate(1);
    EXPECT_LE(Context().cache.strings.Count(), MOST);
    EXPECT_EQ(Decode(Coded(0)), u"text");
}

namespace
{
std::vector<FileId> s_asked;

class TextFiles : public TextDecode
{
protected:
    ~TextFiles() override { ExeShutdown(); }

    // Frames pass until the condition holds.
    template <typename Condition>
    static void Await(Condition&& condition)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        while (!condition() && std::chrono::steady_clock::now() < end)
        {
            TextUpdate(33);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_TRUE(condition());
    }

    // The default archive belongs to no context.
    template <typename Work>
    static void WithoutContext(Work&& work)
    {
        PropContext* const context = PropGetContext();
        PropSetContext(nullptr);
        work();
        PropSetContext(context);
    }

    const TestRoot root;
};
}

TEST_F(TextFiles, LoadsWhatIsWantedAsSoonAsItIsThere)
{
    const char16_t* const names[] = {u"C:\\0", u"C:\\1"};
    TextSetLoadCallback(nullptr, 2);
    TextSetGroupFiles(LANGUAGE_ENGLISH, names);
    u16string texts[] = {NOTHING, NOTHING, NOTHING};
    for (uint32_t i = 0; i < 3; ++i)
        TextDecodeStart(Coded(i), Receive, ParamOf(texts[i]));
    root.Write("0", TextWriteRecord(u"zero") + TextWriteRecord(u""));
    Await([&] { return texts[0] != NOTHING; });
    EXPECT_EQ(texts[0], u"zero");
    EXPECT_EQ(texts[1], u"");
    EXPECT_EQ(texts[2], NOTHING);

    // Damaged behind its first record: whoever waits for the second one gets an empty text.
    u16string damaged = NOTHING;
    TextDecodeStart(Coded(3), Receive, ParamOf(damaged));
    root.Write("1", TextWriteRecord(u"two") + TextWriteRecord(u"three").substr(0, 7));
    Await([&] { return texts[2] != NOTHING && damaged != NOTHING; });
    EXPECT_EQ(texts[2], u"two");
    EXPECT_EQ(damaged, u"");
}

// Asking for a file may lead to more texts being wanted, and to files being read in the midst of it.
TEST_F(TextFiles, TheLoadCallbackMayUseTheService)
{
    const HArchive archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
    WithoutContext([&] { FileSetDefaultArchive(archive); });
    char16_t names[3][FILE_ID_NAME_SIZE];
    for (uint32_t i = 0; i < 3; ++i)
        FileIdToName(FileId{410001 + i}, 0, names[i]);
    const char16_t* const list[] = {names[0], names[1], names[2], u"C:\\3"};
    root.Write("3", TextWriteRecord(u"three"));
    static u16string s_texts[4];
    s_texts[3] = NOTHING;
    s_asked.clear();
    TextSetLoadCallback(
        [](FileId file)
        {
            s_asked.push_back(file);
            for (uint32_t text = 1; text < 4; ++text)
                TextDecodeStart(Coded(text), Receive, ParamOf(s_texts[text]));
            TextUpdate(200);
        },
        1);
    TextSetGroupFiles(LANGUAGE_ENGLISH, list);
    TextDecodeStart(Coded(0), Receive, ParamOf(s_texts[0]));
    Await([] { return s_texts[3] != NOTHING; });
    EXPECT_EQ(s_texts[3], u"three");
    EXPECT_EQ(s_asked, (std::vector<FileId>{FileId{410001}, FileId{410002}, FileId{410003}}));
    for (const u16string& text : s_texts)
        TextDecodeCancel(Receive, ParamOf(text));
    WithoutContext([&] { HandleClose(archive); });
}

TEST_F(TextFiles, AsksOnceForAFileThatTheArchiveLacks)
{
    const HArchive archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
    WithoutContext([&] { FileSetDefaultArchive(archive); });
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToName(FileId{400001}, 0, name);
    const char16_t* const names[] = {name};
    s_asked.clear();
    TextSetLoadCallback([](FileId file) { s_asked.push_back(file); }, 1);
    TextSetGroupFiles(LANGUAGE_ENGLISH, names);

    u16string text = NOTHING;
    TextDecodeStart(Coded(0), Receive, ParamOf(text));
    for (int i = 0; i < 10; ++i)
        TextUpdate(100);
    EXPECT_EQ(s_asked, std::vector{FileId{400001}});

    const std::string content = TextWriteRecord(u"arrived");
    const HFile file = FileOpen(name, FILE_ACCESS_WRITE);
    EXPECT_TRUE(FileWrite(file, content.data(), content.size()));
    HandleClose(file);
    Await([&] { return text != NOTHING; });
    EXPECT_EQ(text, u"arrived");
    EXPECT_EQ(s_asked.size(), 1u);
    WithoutContext([&] { HandleClose(archive); });
}
