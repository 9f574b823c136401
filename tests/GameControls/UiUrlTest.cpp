#include "Ui/GameControls/UiUrl.h"

#include "Events/ControlEvents.h"
#include "Platform/Os/OsUrl.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
std::string s_wanted;

class UiUrl : public testing::Test
{
protected:
    UiUrl()
    {
        s_wanted.clear();
        GameSetPostProc(
            [](const FrType& type, void* event)
            {
                if (&type == &FR_TYPE<UrlWanted>)
                    s_wanted += static_cast<UrlWanted*>(event)->address;
            });
    }
    ~UiUrl() override { GameSetPostProc(nullptr); }
};
}

TEST_F(UiUrl, AddressesAreAskedForAsBytes)
{
    UiOpenUrlWide(u"https://example.org/caf\u00E9");
    EXPECT_EQ(s_wanted, "https://example.org/caf\xC3\xA9");
}

TEST_F(UiUrl, OnlyLinksThatExistAreOpened)
{
    for (uint32_t link = 1; link < OS_URL_LINKS; ++link)
    {
        char address[512];
        OsUrlBuild(link, sizeof address, address);
        s_wanted.clear();
        UiOpenUrlById(link);
        EXPECT_EQ(s_wanted, address) << link;
    }
    CheckRecorder checks;
    s_wanted.clear();
    UiOpenUrlById(0);
    UiOpenUrlById(OS_URL_LINKS);
    EXPECT_EQ(checks.Take(), 2);
    EXPECT_EQ(s_wanted, "");
}
