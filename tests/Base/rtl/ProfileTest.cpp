#include "Base/rtl/Profile.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Setting.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <string>
#include <vector>

namespace
{
using Texts = std::vector<std::u16string>;

class ProfileTest : public testing::Test
{
protected:
    ~ProfileTest() override { HandleClose(profile); }

    bool Parse(const std::u16string& text) { return ProfileParse(profile, u"\uFEFF" + text); }

    // All values up to the first that is missing; empty ones count as missing, except before others.
    Texts Values(const char16_t* section, const char16_t* key)
    {
        Texts values;
        for (uint32_t i = 0; i < 8; ++i)
            values.emplace_back(ProfileGetString(profile, section, key, u"", i));
        while (!values.empty() && values.back().empty())
            values.pop_back();
        return values;
    }

    const HProfile profile = ProfileCreate();
};

std::vector<std::u16string> s_logged;
void KeepLine(uint32_t, const char16_t* text)
{
    s_logged.emplace_back(text);
}
}

TEST_F(ProfileTest, ReadsListsOfValues)
{
    const struct
    {
        const char16_t* line;
        Texts values;
    } cases[] = {
        {u"Key = \"a, b\",c", {u"a, b", u"c"}},
        {u"Key = a,,b", {u"a", u"", u"b"}},
        {u"Key = a,", {u"a"}},
        {u"Key=x;y", {u"x;y"}},
        {u"Key=x ;y", {u"x"}},
        {u"  Key\t=  two words  \t", {u"two words"}},
        {u"Key=\" outer \"", {u" outer "}},
        {u"Key=\"two\r\nlines\"", {u"two\nlines"}},
        {u"key=5\" pipe\" long", {u"5 pipe long"}},
        {u"Key", {}},
        {u"; Key=1", {}},
        {u"Key=\"open", {u"open"}},
    };
    for (const auto& c : cases)
    {
        const HProfile own = ProfileCreate();
        ProfileParse(own, u"\uFEFF[Sec]\r\n" + std::u16string(c.line));
        for (uint32_t i = 0; i < 4; ++i)
            EXPECT_EQ(std::u16string(ProfileGetString(own, u"sec", u"KEY", u"", i)),
                      i < c.values.size() ? c.values[i] : u"")
                << testing::PrintToString(c.line) << " value " << i;
        HandleClose(own);
    }
}

TEST_F(ProfileTest, MergesTextsAndKeepsOrder)
{
    ASSERT_TRUE(Parse(u"first=0\n[Sec]Key=1,2\nOther=x\n[Two]"));
    ASSERT_TRUE(Parse(u"[SEC]\nKEY=9"));
    EXPECT_EQ(Values(u"", u"first"), (Texts{u"0"}));
    EXPECT_EQ(Values(u"Sec", u"Key"), (Texts{u"9", u"2"}));
    EXPECT_FALSE(ProfileParse(profile, u"[Sec]\nKey=5"));

    const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
    Texts names;
    while (const char16_t* name = ProfileSectionEnumNext(sections))
        names.emplace_back(name);
    EXPECT_EQ(names, (Texts{u"", u"Sec", u"Two"}));
    HandleClose(sections);

    const HProfKeyEnum keys = ProfileKeyEnumCreate(profile, u"sec");
    names.clear();
    while (const char16_t* name = ProfileKeyEnumNext(keys))
        names.emplace_back(name);
    EXPECT_EQ(names, (Texts{u"Key", u"Other"}));
    HandleClose(keys);
    const HProfKeyEnum none = ProfileKeyEnumCreate(profile, u"absent");
    EXPECT_FALSE(ProfileKeyEnumNext(none));
    HandleClose(none);
}

// A file server may send settings that would keep the start busy for hours, and fill the memory.
TEST_F(ProfileTest, TakesNoEndlessText)
{
    constexpr int MANY = 40000;
    std::u16string sections, keys = u"[Sec]\n", values = u"[Sec]\nKey=" + std::u16string(MANY, u',');
    for (int i = 0; i < MANY; ++i)
    {
        const std::string number = std::to_string(i);
        const std::u16string name(number.begin(), number.end());
        sections += u"[" + name + u"]\n";
        keys += name + u"=1\n";
    }
    const std::u16string name(MANY, u'a'), longText = u"Key=" + std::u16string(8 * MANY, u'a');
    for (const std::u16string& text : {sections, keys, values, longText})
    {
        EXPECT_FALSE(Parse(text));
        const Owned<HProfSectionEnum> left(ProfileSectionEnumCreate(profile));
        EXPECT_FALSE(ProfileSectionEnumNext(left.get()));
    }
    EXPECT_TRUE(Parse(u"[" + name + u"]\nKey=1"));
    const Owned<HProfSectionEnum> all(ProfileSectionEnumCreate(profile));
    EXPECT_EQ(std::u16string(ProfileSectionEnumNext(all.get())), name.substr(0, 1024));
}

TEST_F(ProfileTest, ReadsNumbersAndTellsWhatIsNone)
{
    Parse(u"[S]\na=12abc\nb=abc\nc=0x10\nd=2.5 \ne=-7");
    s_logged.clear();
    LogAddSink(KeepLine);
    EXPECT_EQ(ProfileGetInt(profile, u"S", u"c", 1), 16);
    EXPECT_EQ(ProfileGetInt(profile, u"S", u"e", 1), -7);
    EXPECT_EQ(ProfileGetFloat(profile, u"S", u"d", 1), 2.5f);
    EXPECT_EQ(ProfileGetUnsigned(profile, u"S", u"missing", 3), 3u);
    EXPECT_TRUE(s_logged.empty());
    EXPECT_EQ(ProfileGetInt(profile, u"S", u"a", 1), 12);
    EXPECT_EQ(ProfileGetUnsigned(profile, u"S", u"b", 4), 4u);
    LogRemoveSink(KeepLine);
    EXPECT_EQ(s_logged, (Texts{u"The profile string [S]:a:'12abc' contains trailing non-whitespace characters.",
                               u"The profile string [S]:b:'abc' is not a valid unsigned integer."}));
}

TEST_F(ProfileTest, ChecksItsArguments)
{
    CheckRecorder checks;
    EXPECT_EQ(ProfileGetInt(profile, nullptr, u"a", 5), 5);
    EXPECT_EQ(ProfileSetString(profile, u"S", u"a", nullptr), nullptr);
    EXPECT_EQ(ProfileGetInt(nullptr, u"S", u"a", 6), 6);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(Setting, ComesFromTheFileHoweverThatIsStoredAndIsEmptyWithout)
{
    const std::string path = testing::TempDir() + "setting.ini";
    const std::string plain = "[Web]\nNews = https://news.example/a?b=1\n";
    std::string wide = "\xFF\xFE", swapped = "\xFE\xFF";
    for (const char c : plain)
    {
        (wide += c) += '\0';
        (swapped += '\0') += c;
    }
    for (const std::string& stored : {plain, "\xEF\xBB\xBF" + plain, wide, swapped})
    {
        std::FILE* const file = std::fopen(path.c_str(), "wb");
        std::fwrite(stored.data(), 1, stored.size(), file);
        std::fclose(file);
        SettingUseFile(std::u16string(path.begin(), path.end()).c_str());
        EXPECT_EQ(std::u16string(SettingGet(u"Web", u"News")), u"https://news.example/a?b=1");
        EXPECT_EQ(std::u16string(SettingGet(u"Web", u"Wiki")), u"");
    }
    SettingUseFile(u"/nowhere/at/all.ini");
    EXPECT_EQ(std::u16string(SettingGet(u"Web", u"News")), u"");
    SettingUseFile(nullptr);
    std::remove(path.c_str());
}

TEST(Setting, TellsDamagedKeys)
{
    const std::string path = testing::TempDir() + "keys.ini";
    const auto areWhole = [&](const std::string& prime, const std::string& check, const std::string& more = "")
    {
        std::ofstream(path) << "[Keys]\nExchangeGenerator = 2\nExchangePrime = " << prime
                            << "\nExchangePublic = 10\nCredentialModulus = A1\nCredentialExponent = 10001\n"
                               "ProgramModulus = B3\nProgramExponent = 10001\nKeyCheck = "
                            << check << '\n'
                            << more;
        SettingUseFile(std::u16string(path.begin(), path.end()).c_str());
        return SettingAreKeysWhole();
    };
    EXPECT_TRUE(areWhole("C5", "3A9AD6C1"));
    EXPECT_FALSE(areWhole("C7", "3A9AD6C1"));
    EXPECT_FALSE(areWhole("C5", "what?"));
    EXPECT_TRUE(areWhole("C7", ""));
    EXPECT_TRUE(areWhole("C5", "3A9AD6C1", "SealPublic = 1F\nSealCheck = 47A59EFE\n"));
    EXPECT_FALSE(areWhole("C5", "3A9AD6C1", "SealPublic = 1E\nSealCheck = 47A59EFE\n"));
    EXPECT_FALSE(areWhole("C5", "3A9AD6C1", "SealCheck = 47A59EFE\n")) << "the number is lost";
    SettingUseFile(nullptr);
    std::remove(path.c_str());
}
