#include "Platform/Os/OsUrl.h"

#include "Base/rtl/Setting.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace
{
// The product settings are those of the test while it runs.
class OsUrl : public testing::Test
{
protected:
    OsUrl()
    {
        m_root.Write("own.ini", "[Web]\nSupport=https://s\nNews=https://n\nWiki=https://w\nStore=https://shop\n"
                                "AccountHelp=https://help\nAccountHelp-fr=https://aide\n");
        SettingUseFile(u"C:\\own.ini");
    }
    ~OsUrl() override
    {
        SettingUseFile(nullptr);
        OsUrlSetLanguage(0);
    }

    static std::string Link(uint32_t link, const char* parameter = "")
    {
        char address[256];
        OsUrlBuildWithParam(link, parameter, sizeof(address), address);
        return address;
    }

    TestRoot m_root;
};
}

TEST_F(OsUrl, BuildsLinksInTheLanguageSet)
{
    const struct
    {
        uint32_t language, link;
        const char* address;
    } cases[] = {
        {0, 17, "https://s/support/support.html"},
        {2, 17, "https://s/support/support-fr.html"},
        {12, 1, "https://s/support/3d-init-failure.html"},     // no such language: English
        {8, 51, "https://n/herald/default.php?id=23&lang=jpn"},
        {3, 20, "https://w/wiki/Main_Page"},
        {3, 18, "https://help"},
        {2, 18, "https://aide"},
        {0, 29, "https://shop"},
        {0, 10, ""},     // not among the settings
    };
    for (const auto& c : cases)
    {
        OsUrlSetLanguage(c.language);
        EXPECT_EQ(Link(c.link), c.address);
    }

    CheckRecorder checks;
    EXPECT_EQ(Link(0), "");
    EXPECT_EQ(Link(52), "");
    EXPECT_EQ(Link(17, "x"), "");
    EXPECT_EQ(checks.Take(), 3u);
}

TEST_F(OsUrl, EncodesWhatPeopleType)
{
    char encoded[64];
    OsUrlEncode(encoded, "a b/\xC3\xBC", sizeof(encoded));
    EXPECT_STREQ(encoded, "a+b%2F%C3%BC");
    OsUrlEncode(encoded, "ab%", 5);     // no half of an escape at the end
    EXPECT_STREQ(encoded, "ab");

    char address[64];
    OsUrlWikiSearch(u"&lang=\u00FC", sizeof(address), address);
    EXPECT_STREQ(address, "https://w/wiki/?search=%26lang%3D%C3%BC");
}

TEST(OsUrlSettings, GiveEveryLinkAnAddress)
{
    for (uint32_t link = 1; link < OS_URL_LINKS; ++link)
    {
        char address[256];
        OsUrlBuild(link, sizeof(address), address);
        EXPECT_TRUE(std::string(address).starts_with("https://")) << link;
    }
}

TEST_F(OsUrl, WhatNoProgramOpensIsToldToTheCaller)
{
    const std::string path = std::getenv("PATH");
    setenv("PATH", (m_root / "").string().c_str(), 1);
    EXPECT_FALSE(OsShellOpen("https://s"));
    std::filesystem::create_symlink("/bin/true", m_root / "xdg-open");
    EXPECT_TRUE(OsShellOpen("https://s"));
    setenv("PATH", path.c_str(), 1);
}
