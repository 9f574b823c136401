#include "Net/Client/DnsName.h"

#include "Base/rtl/Setting.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

TEST(DnsName, NamesServersOfTheDomainInTheSettings)
{
    const TestRoot root;
    root.Write("Ky.ini", "[Servers]\nDomain=kyrovan\nTopLevel=test\n");
    SettingUseFile(u"C:\\Ky.ini");
    const auto build = [](const char16_t* prefix, uint32_t number, uint32_t variant, size_t size, bool isFull)
    {
        char16_t name[64];
        DnsNameBuild(0, prefix, number, variant, size, name, isFull);
        return std::u16string(name);
    };
    EXPECT_EQ(build(u"Auth", 1, 1, 64, true), u"Auth1.kyrovan.test.");
    EXPECT_EQ(build(u"File", 12, 3, 64, false), u"File12.3.kyrovan.test");
    EXPECT_EQ(build(u"Auth", 1, 1, 8, true), u"Auth1.k");

    root.Write("Other.ini", "[Servers]\nDomain=kyrovan\n");
    SettingUseFile(u"C:\\Other.ini");
    EXPECT_EQ(build(u"Auth", 1, 1, 64, true), u"") << "half a name would be looked up elsewhere";
    SettingUseFile(nullptr);
}
