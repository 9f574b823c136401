#include "Win/Gdi.h"
#include "Win/KernelInt.h"

#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"

#include <algorithm>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>
#include <vector>

// Some fonts come as pictures of one bit a pixel. When there are new ones, another user of the machine may have locked what was known
// before, and keep it so.
TEST(Gdi, DrawsFontsMadeOfPixels)
{
    TestRoot folder;
    folder.Write("box.bdf",
                 "STARTFONT 2.1\nFONT -test-box-medium-r-normal--8-80-75-75-c-80-iso10646-1\nSIZE 8 75 75\n"
                 "FONTBOUNDINGBOX 8 8 0 0\nSTARTPROPERTIES 6\nFAMILY_NAME \"Box\"\n"
                 "CHARSET_REGISTRY \"ISO10646\"\nCHARSET_ENCODING \"1\"\nPIXEL_SIZE 8\nFONT_ASCENT 8\nFONT_DESCENT 0\n"
                 "ENDPROPERTIES\nCHARS 1\nSTARTCHAR A\nENCODING 65\nSWIDTH 1000 0\nDWIDTH 8 0\nBBX 8 8 0 0\n"
                 "BITMAP\nFF\n80\n80\n80\n80\n80\n80\n80\nENDCHAR\nENDFONT\n");
    folder.Write("fonts.conf", "<fontconfig><dir>" + (folder / "").string() + "</dir><cachedir>" +
                                   (folder / "cache").string() + "</cachedir></fontconfig>");
    const auto draw = [&folder]
    {
        return ChildProcess({"/usr/bin/env", "FONTCONFIG_FILE=" + (folder / "fonts.conf").string(),
                             std::filesystem::read_symlink("/proc/self/exe"), "--gtest_also_run_disabled_tests",
                             "--gtest_filter=Gdi.DISABLED_DrawsTheBox"})
            .Wait();
    };
    EXPECT_EQ(draw(), 0);

    folder.Write("new.bdf");
    std::vector<int> locked;
    for (const auto& cache : std::filesystem::directory_iterator(folder / "cache"))
    {
        locked.push_back(open(cache.path().c_str(), O_RDONLY | O_CLOEXEC));
        EXPECT_TRUE(LockByte(locked.back(), 0, F_RDLCK));
    }
    EXPECT_FALSE(locked.empty());
    EXPECT_EQ(draw(), 0);
    std::ranges::for_each(locked, close);
}

TEST(Gdi, DISABLED_DrawsTheBox)
{
    constexpr int SIDE = 8;
    const BITMAPINFO info = {{.biWidth = SIDE, .biHeight = -SIDE, .biBitCount = 32}};
    void* memory = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &info, 0, &memory, nullptr, 0);
    const HFONT font =
        CreateFontW(-SIDE, 0, 0, 0, FW_NORMAL, FALSE, FALSE, FALSE, DEFAULT_CHARSET, 0, 0, 0, 0, nullptr);
    ASSERT_TRUE(font);
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, bitmap);
    SelectObject(dc, font);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, MakeRgb(255, 255, 255));
    EXPECT_TRUE(TextOutW(dc, 0, 0, u"A", 1));
    const auto* pixels = static_cast<const DWORD*>(memory);
    for (int i = 0; i < SIDE * SIDE; ++i)
        EXPECT_EQ(pixels[i], i < SIDE || i % SIDE == 0 ? 0xFFFFFFu : 0u) << i;
    DeleteDC(dc);
    DeleteObject(font);
    DeleteObject(bitmap);
}
