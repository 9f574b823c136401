#include "Ui/Shell/UiApi.h"

#include <gtest/gtest.h>

TEST(UiUrl, OnlyWebPagesAreOpened)
{
    for (const char* page : {"http://a", "HTTPS://example.org/?file:///x"})
        EXPECT_TRUE(UiUrlIsWebPage(page)) << page;
    for (const char* other : {"", "http://", "/bin/sh", "C:\\Windows\\cmd.exe", "file:///etc/passwd", "httpx://a",
                              " http://a", "javascript:http://a", "ftp://a", "example.org"})
        EXPECT_FALSE(UiUrlIsWebPage(other)) << other;
}
