#include "Base/rtl/BitIo.h"
#include "Text/Rules/AcctTemplate.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
// A soldier with something of a hunter's; the skills are of the two or of nobody.
AcctSkillTemplate ExampleBuild()
{
    AcctSkillTemplate build = {.primary = ProfessionId{1},
                               .secondary = ProfessionId{2},
                               .attributeCount = 2,
                               .attributes = {AttributeId{17}, AttributeId{22}},
                               .ranks = {12, 3}};
    uint32_t slot = 0;
    for (uint32_t id = SKILL_COUNT - 1; id && slot < SKILL_BAR_SLOTS; --id)
        if (const ConstSkill& row = ConstSkillGet(SkillId{id});
            row.templateClass == 1 && row.profession == ProfessionId{2})
            build.skills[slot++] = row.id;
    build.skills[7] = SkillId{};
    return build;
}

AcctEquipTemplate ExampleEquipment()
{
    return {.count = 2, .items = {{0, 339, 3, {389, 0, 7}, 13}, {1, 0, 0, {}, 0}}};
}
}

TEST(AcctTemplate, CodesHaveTheirFixedForm)
{
    // Type 14 is the O; of profession 3 the two lowest bits end the second letter, a w; all else is 0, 94 bits in all.
    const AcctSkillTemplate plain = {.primary = ProfessionId{3}, .secondary = ProfessionId{0}};
    Array<char16_t> code;
    AcctTemplateSkillToCode(plain, code);
    EXPECT_EQ(std::u16string(code.Data()), u"OwAAAAAAAAAAAAAA");
    // What friends send has more around it, or the mark of an editor's file.
    for (const auto& [before, behind] :
         {std::pair(u"", u"== and more"), std::pair(u" \r\n", u"\r\n"), std::pair(u"\xEF\xBB\xBF", u""),
          std::pair(u"try [Tank; 2;", u"]; it is good")})
    {
        AcctSkillTemplate read;
        EXPECT_TRUE(AcctTemplateSkillFromCode((before + std::u16string(code.Data()) + behind).c_str(), read));
        EXPECT_EQ(read, plain);
    }
}

TEST(AcctTemplate, CodesAreReadWholeOrNotAtAll)
{
    const AcctSkillTemplate build = ExampleBuild();
    const AcctEquipTemplate equipment = ExampleEquipment();
    Array<char16_t> code;
    AcctSkillTemplate readBuild;
    AcctEquipTemplate readEquipment;

    AcctTemplateSkillToCode(build, code);
    std::u16string text = code.Data();
    EXPECT_TRUE(AcctTemplateSkillFromCode(text.c_str(), readBuild));
    EXPECT_EQ(readBuild, build);
    EXPECT_FALSE(AcctTemplateEquipFromCode(text.c_str(), readEquipment));
    for (size_t length = 0; length + 1 < text.size(); ++length)
        EXPECT_FALSE(AcctTemplateSkillFromCode(text.substr(0, length).c_str(), readBuild)) << length;

    AcctTemplateEquipToCode(equipment, code);
    text = code.Data();
    EXPECT_TRUE(AcctTemplateEquipFromCode(text.c_str(), readEquipment));
    EXPECT_EQ(readEquipment, equipment);
    EXPECT_FALSE(AcctTemplateSkillFromCode(text.c_str(), readBuild));

    Array<uint8_t> bits;
    Base64TextToBits(text.c_str(), bits);
    BitReader any(bits);
    EXPECT_EQ(AcctTemplateDecodeAny(any, readBuild, readEquipment), AcctTemplateKind::EQUIPMENT);
}

TEST(AcctTemplate, BuildsThatNoCharacterCouldHaveAreRefused)
{
    const struct
    {
        const char* what;
        void (*change)(AcctSkillTemplate& build);
    } cases[] = {
        {"no profession", [](AcctSkillTemplate& build) { build.primary = ProfessionId{0}; }},
        {"attribute of another profession", [](AcctSkillTemplate& build) { build.attributes[0] = AttributeId{0}; }},
        {"primary attribute of the secondary profession",
         [](AcctSkillTemplate& build) { build.attributes[1] = AttributeId{23}; }},
        {"attribute of nobody", [](AcctSkillTemplate& build) { build.attributes[0] = AttributeId{26}; }},
        {"skill of another profession",
         [](AcctSkillTemplate& build) { build.secondary = ProfessionId{3}, build.attributeCount = 1; }},
    };
    for (const auto& c : cases)
    {
        AcctSkillTemplate build = ExampleBuild();
        c.change(build);
        Array<char16_t> code;
        AcctTemplateSkillToCode(build, code);
        EXPECT_FALSE(AcctTemplateSkillFromCode(code.Data(), build)) << c.what;
    }
}

TEST(AcctTemplate, WhatAPlayerKeptLosesOnlyWhatIsGone)
{
    AcctSkillTemplate build = ExampleBuild(), read;
    const SkillId kept = build.skills[1];
    build.skills[0] = SkillId{1};
    while (ConstSkillGet(build.skills[0]).templateClass == 1)
        build.skills[0] = SkillId{IdNumber(build.skills[0]) + 1};
    Array<char16_t> code;
    AcctTemplateSkillToCode(build, code);
    EXPECT_FALSE(AcctTemplateSkillFromCode(code.Data(), read));
    EXPECT_TRUE(AcctTemplateSkillFromCode(code.Data(), read, AcctInvalidSkills::EMPTIED));
    EXPECT_EQ(read.skills[0], SkillId{});
    EXPECT_EQ(read.skills[1], kept);

    // Codes have no room for the last slot.
    AcctEquipTemplate equipment = ExampleEquipment(), readEquipment;
    equipment.items[0].slot = 8;
    AcctTemplateEquipToCode(equipment, code);
    EXPECT_TRUE(AcctTemplateEquipFromCode(code.Data(), readEquipment));
    EXPECT_EQ(readEquipment.count, 1u);
    EXPECT_EQ(readEquipment.items[0], equipment.items[1]);
}

TEST(AcctTemplate, OldCodesHaveNoType)
{
    Array<uint8_t> bits;
    BitWriter out(bits);
    for (const uint32_t nibble : {0, 0xC, 0, 0, 0, 0})     // version, widths, profession 3
        out.Write(4, nibble);
    for (int i = 0; i < 9; ++i)
        out.Write(8, 0);
    out.Flush();
    Array<char16_t> code;
    Base64BitsToText(bits, code);
    AcctSkillTemplate build;
    EXPECT_TRUE(AcctTemplateSkillFromCode(code.Data(), build));
    EXPECT_EQ(build.primary, ProfessionId{3});
}

TEST(AcctTemplate, AnUnusedSecondaryProfessionIsDropped)
{
    AcctSkillTemplate build = ExampleBuild();
    EXPECT_TRUE(AcctTemplateDropUnusedSecondary(build));
    build.attributeCount = 1;
    EXPECT_TRUE(AcctTemplateDropUnusedSecondary(build));
    std::ranges::fill(build.skills, SkillId{});
    EXPECT_FALSE(AcctTemplateDropUnusedSecondary(build));
    EXPECT_EQ(build.secondary, ProfessionId{});
}
