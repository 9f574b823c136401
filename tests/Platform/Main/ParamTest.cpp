#include "Platform/Main/Param.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <string>

TEST(Param, StopsAtTheFirstUnknownOption)
{
    ParamParseLine(u"-Windowed -fps 30 -email a@b.c -foo -mute");
    EXPECT_TRUE(ParamGetSwitch(ParamSlot::WINDOWED));
    EXPECT_EQ(ParamGetInt(ParamSlot::FPS), 30u);
    EXPECT_EQ(std::u16string(ParamGetString(ParamSlot::EMAIL)), u"a@b.c");
    EXPECT_FALSE(ParamGetSwitch(ParamSlot::MUTE));
}

TEST(Param, KeepsSlotsToTheirGroups)
{
    ParamParseLine((u"-password " + std::u16string(300, u'p')).c_str());
    EXPECT_EQ(std::u16string(ParamGetString(ParamSlot::PASSWORD)), std::u16string(259, u'p'));
    ParamForgetString(ParamSlot::PASSWORD);
    EXPECT_EQ(std::u16string(ParamGetString(ParamSlot::PASSWORD)), u"");
    EXPECT_TRUE(ParamSetSwitch(ParamSlot::FQDN, true));
    EXPECT_TRUE(ParamGetSwitch(ParamSlot::FQDN));

    CheckRecorder checks;
    EXPECT_FALSE(ParamGetSwitch(ParamSlot(35)));
    EXPECT_FALSE(ParamSetSwitch(ParamSlot::EMAIL, true));
    EXPECT_EQ(ParamGetString(ParamSlot::FPS), nullptr);
    EXPECT_EQ(ParamGetString(ParamSlot::EXIT), nullptr);
    EXPECT_EQ(ParamGetInt(ParamSlot::RECORD), 0u);
    EXPECT_EQ(ParamGetInt(ParamSlot(50)), 0u);
    EXPECT_EQ(checks.Take(), 6u);
    ParamParseLine(u"");
}
