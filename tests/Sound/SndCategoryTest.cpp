#include "SoundSystem.h"

#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
// Two of the names are one: some letters count alike.
constexpr const char* CATEGORIES = "[default]\nMinSounds = 2\nMaxSounds = 10\n"
                                   "[feet]\nVolume = -300\nEffects = -500\nSoundType = 1\n3DMode = 2\n"
                                   "[jab]\nMaxSounds = 3\n[kab]\nMaxSounds = 5\nMinSounds = 5\n"
                                   "[muchtoolong]\nMaxSounds = 1\n"
                                   "[any]\nMaxSounds = -1\nSoundType = 12\n"
                                   "[huge]\nMaxSounds = 2147483647\nMinSounds = -2147483648\n"
                                   "[quiet]\nMute = 1\n"
                                   "[loud]\nVolume = 2147483647\n[soft]\nVolume = -2147483648\n";

SndCategoryRecord& Find(const char* name)
{
    return *SndCategoryFind(SndNameCode(name));
}
}

TEST(SndCategory, ReadsItsFile)
{
    TestRoot root;
    root.Write("categories.ini", CATEGORIES);
    const SoundSystem system(MainSoundDevice::MUTE);
    SndLoadCategoryFile(u"C:\\categories.ini");

    const SndCategoryRecord& feet = Find("feet");
    EXPECT_EQ(feet.volume.hundredths, -300);
    EXPECT_EQ(feet.effects, -500);
    EXPECT_EQ(feet.soundType, 1u);
    EXPECT_EQ(feet.placeMode, 2u);
    EXPECT_EQ(feet.limit, 8u);
    EXPECT_EQ(Find("jab").limit, 5u) << "the later section counts";
    EXPECT_EQ(&Find("muchtoolong"), &Find("default"));
    EXPECT_EQ(&Find("unknown"), &Find("default"));
    EXPECT_EQ(Find("any").soundType, 0u) << "there are five volumes";
    EXPECT_EQ(Find("any").limit, ~0u);
    EXPECT_EQ(Find("quiet").limit, 0u);
    EXPECT_EQ(Find("loud").volume.hundredths, 10000);
    EXPECT_EQ(Find("soft").volume.hundredths, -10000);
    SndCategoryUpdateLimits();
    EXPECT_EQ(Find("huge").limit, 2147483647u);
    EXPECT_EQ(SndCategoryGet(SndNameCode("new"))->limit, 0u) << "beside a file, what it lacks allows no sound";

    root.Write("solo.ini", "[feet]\nSolo = 1\n");
    SndLoadCategoryFile(u"C:\\solo.ini");
    SndCategoryUpdateLimits();
    EXPECT_EQ(Find("default").limit, 0u);
    EXPECT_EQ(Find("feet").limit, 8u);
}

TEST(SndCategory, AllowsAFewSoundsWithoutAFile)
{
    TestRoot root;
    const SoundSystem system(MainSoundDevice::MUTE);
    for (const char16_t* file : {u"", u"C:\\absent.ini"})
    {
        SndLoadCategoryFile(file);
        const SndCategoryRecord& category = Find("default");
        EXPECT_EQ(category.limit, 8u);
        EXPECT_EQ(category.leastSounds, 4);
        EXPECT_EQ(category.mostSounds, 12);
        SndCategoryFreeAll();
    }
}
