#include "Text/Rules/AcctTemplate.h"

#include "Base/rtl/BitIo.h"
#include "Base/rtl/Math.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/Rules/CharData.h"

#include <string_view>

namespace
{
constexpr std::string_view LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr uint32_t LETTER_BITS = 6;

// What a code begins with. Older ones have no type, but a version of their own.
constexpr uint32_t TYPE_SKILLS = 14;
constexpr uint32_t TYPE_EQUIPMENT = 15;
constexpr uint32_t OLD_EQUIPMENT = 1;
constexpr uint32_t VERSION = 0;

constexpr uint32_t DYE_UNUSED = 1;
constexpr uint32_t ITEM_BITS = 9;
constexpr uint32_t UPGRADE_BITS = 9;
constexpr uint32_t CODE_SLOTS = 8;     // of the equipment's nine

size_t BitsOf(char16_t letter)     // npos for other characters
{
    return letter < 128 ? LETTERS.find(static_cast<char>(letter)) : std::string_view::npos;
}

// Friends send a code as the chat has it, "[Name;Code]", and editors put marks before the text of a file.
const char16_t* FindCode(const char16_t* text)
{
    constexpr size_t NONE = std::u16string_view::npos;
    const std::u16string_view all = text;
    const size_t end = all.find(u']'), name = end == NONE ? NONE : all.rfind(u';', end);
    text += name == NONE ? 0 : name + 1;
    while (*text && BitsOf(*text) == NONE)
        ++text;
    return text;
}

uint32_t BitsFor(uint32_t largest)
{
    return largest ? MathHighestBit(largest) + 1 : 0;
}

template <typename Number>
uint32_t Largest(std::span<const Number> values)
{
    return values.empty() ? 0 : static_cast<uint32_t>(std::ranges::max(values));
}

// A field's width as a code above its least width.
uint32_t WidthCode(uint32_t largest, uint32_t leastBits)
{
    return std::max(BitsFor(largest), leastBits) - leastBits;
}

bool BelongsTo(const AcctSkillTemplate& build, ProfessionId profession)
{
    return profession == build.primary || profession == build.secondary;
}

bool IsAttributeValid(const AcctSkillTemplate& build, AttributeId attribute, uint32_t rank)
{
    if (attribute >= ATTRIB_NONE || rank > CHAR_MAX_RANK)
        return false;
    const ProfessionId profession = ConstAttribGetProfession(attribute);
    return profession != ATTRIB_PROFESSION_NONE && BelongsTo(build, profession) &&
           (!ConstAttribIsPrimary(attribute) || profession == build.primary);
}

bool IsSkillValid(const AcctSkillTemplate& build, SkillId skill)
{
    if (skill == SkillId{})
        return true;
    if (skill >= SKILL_NONE)
        return false;
    const ConstSkill& row = ConstSkillGet(skill);
    return row.templateClass == 1 && (row.profession == PROFESSION_NONE || BelongsTo(build, row.profession));
}

bool ReadSkills(BitReader& in, AcctSkillTemplate& build, AcctInvalidSkills invalid = AcctInvalidSkills::REFUSED)
{
    build = {};
    const uint32_t professionBits = 2 * in.Read(2) + 4;
    build.primary = ProfessionId{in.Read(professionBits)};
    build.secondary = ProfessionId{in.Read(professionBits)};
    build.attributeCount = in.Read(4);
    bool isValid = build.primary != PROFESSION_NONE && build.primary < PROFESSION_UNKNOWN &&
                   build.secondary < PROFESSION_UNKNOWN && build.attributeCount < TEMPLATE_ATTRIBUTES;
    const uint32_t attributeBits = in.Read(4) + 4;
    for (uint32_t i = 0; i < std::min(build.attributeCount, TEMPLATE_ATTRIBUTES); ++i)
    {
        build.attributes[i] = AttributeId{in.Read(attributeBits)};
        build.ranks[i] = in.Read(4);
        isValid = isValid && IsAttributeValid(build, build.attributes[i], build.ranks[i]);
    }
    const uint32_t skillBits = in.Read(4) + 8;
    for (SkillId& skill : build.skills)
    {
        skill = SkillId{in.Read(skillBits)};
        if (IsSkillValid(build, skill))
            continue;
        isValid = isValid && invalid == AcctInvalidSkills::EMPTIED;
        skill = {};
    }
    return isValid && !in.Failed();
}

bool ReadEquipment(BitReader& in, AcctEquipTemplate& equipment)
{
    equipment = {};
    const uint32_t itemBits = in.Read(4);
    const uint32_t upgradeBits = in.Read(4);
    equipment.count = in.Read(3);
    bool isValid = true;
    for (uint32_t i = 0; i < equipment.count; ++i)
    {
        AcctEquipTemplate::Item& item = equipment.items[i];
        item.slot = in.Read(3);
        item.item = in.Read(itemBits);
        item.upgradeCount = in.Read(2);
        item.color = in.Read(4);
        isValid = isValid && item.item < PVP_ITEMS && item.color < DYE_COUNT && item.color != DYE_UNUSED;
        for (uint32_t upgrade = 0; upgrade < item.upgradeCount; ++upgrade)
        {
            item.upgrades[upgrade] = in.Read(upgradeBits);
            isValid = isValid && item.upgrades[upgrade] < PVP_UNLOCKS;
        }
    }
    return isValid && !in.Failed();
}

// Whether a code of this type goes on with its fields; the version of a typed code comes first.
bool ReadsAs(BitReader& in, uint32_t type, uint32_t wanted, uint32_t other)
{
    return type == wanted ? in.Read(4) == VERSION : type != other;
}

void WriteSkills(const AcctSkillTemplate& build, BitWriter& out)
{
    // Professions have 4, 6, 8 or 10 bits.
    const uint32_t professionCode = (WidthCode(IdNumber(std::max(build.primary, build.secondary)), 4) + 1) / 2;
    out.Write(4, TYPE_SKILLS);
    out.Write(4, VERSION);
    out.Write(2, professionCode);
    out.Write(2 * professionCode + 4, IdNumber(build.primary));
    out.Write(2 * professionCode + 4, IdNumber(build.secondary));

    const uint32_t attributeCode = WidthCode(Largest(std::span(build.attributes).first(build.attributeCount)), 4);
    out.Write(4, build.attributeCount);
    out.Write(4, attributeCode);
    for (uint32_t i = 0; i < build.attributeCount; ++i)
    {
        out.Write(attributeCode + 4, IdNumber(build.attributes[i]));
        out.Write(4, build.ranks[i]);
    }

    const uint32_t skillCode = WidthCode(IdNumber(std::ranges::max(build.skills)), 8);
    out.Write(4, skillCode);
    for (const SkillId skill : build.skills)
        out.Write(skillCode + 8, IdNumber(skill));
}

void WriteEquipment(const AcctEquipTemplate& equipment, BitWriter& out)
{
    out.Write(4, TYPE_EQUIPMENT);
    out.Write(4, VERSION);
    out.Write(4, ITEM_BITS);
    out.Write(4, UPGRADE_BITS);
    const auto items = std::span(equipment.items).first(equipment.count);
    const auto hasRoom = [](const AcctEquipTemplate::Item& item) { return item.slot < CODE_SLOTS; };
    out.Write(3, static_cast<uint32_t>(std::ranges::count_if(items, hasRoom)));
    for (const AcctEquipTemplate::Item& item : items)
    {
        if (!hasRoom(item))
            continue;
        out.Write(3, item.slot);
        out.Write(ITEM_BITS, item.item);
        out.Write(2, item.upgradeCount);
        out.Write(4, item.color);
        for (const uint32_t upgrade : std::span(item.upgrades).first(item.upgradeCount))
            out.Write(UPGRADE_BITS, upgrade);
    }
}

bool CanBeWritten(const AcctSkillTemplate& build)
{
    return build.primary < PROFESSION_UNKNOWN && build.secondary < PROFESSION_UNKNOWN &&
           build.attributeCount < TEMPLATE_ATTRIBUTES &&
           Largest(std::span(build.attributes).first(build.attributeCount)) < ATTRIB_COUNT &&
           Largest(std::span(build.ranks).first(build.attributeCount)) <= CHAR_MAX_RANK &&
           std::ranges::max(build.skills) < SKILL_NONE;
}

bool CanBeWritten(const AcctEquipTemplate& equipment)
{
    return equipment.count <= TEMPLATE_ITEMS &&
           std::ranges::all_of(std::span(equipment.items).first(equipment.count),
                               [](const AcctEquipTemplate::Item& item)
                               {
                                   return item.slot <= CODE_SLOTS && item.item < PVP_ITEMS && item.color < DYE_COUNT &&
                                          item.upgradeCount <= TEMPLATE_UPGRADES &&
                                          Largest(std::span(item.upgrades).first(item.upgradeCount)) < PVP_UNLOCKS;
                               });
}

template <typename Template>
void ToCode(const Template& value, void (*write)(const Template&, BitWriter&), Array<char16_t>& code)
{
    Array<uint8_t> bits;
    if (CanBeWritten(value))
    {
        BitWriter out(bits);
        write(value, out);
        out.Flush();
    }
    Base64BitsToText(bits, code);
}
}

void AcctTemplateSkillToCode(const AcctSkillTemplate& build, Array<char16_t>& code)
{
    ToCode(build, WriteSkills, code);
}

void AcctTemplateEquipToCode(const AcctEquipTemplate& equipment, Array<char16_t>& code)
{
    ToCode(equipment, WriteEquipment, code);
}

bool AcctTemplateSkillFromCode(const char16_t* code, AcctSkillTemplate& build, AcctInvalidSkills invalid)
{
    Array<uint8_t> bits;
    Base64TextToBits(FindCode(code), bits);
    BitReader in(bits);
    return ReadsAs(in, in.Read(4), TYPE_SKILLS, TYPE_EQUIPMENT) && ReadSkills(in, build, invalid);
}

bool AcctTemplateEquipFromCode(const char16_t* code, AcctEquipTemplate& equipment)
{
    Array<uint8_t> bits;
    Base64TextToBits(FindCode(code), bits);
    BitReader in(bits);
    return ReadsAs(in, in.Read(4), TYPE_EQUIPMENT, TYPE_SKILLS) && ReadEquipment(in, equipment);
}

AcctTemplateKind AcctTemplateDecodeAny(BitReader& code, AcctSkillTemplate& build, AcctEquipTemplate& equipment)
{
    const uint32_t type = code.Read(4);
    if ((type == TYPE_SKILLS || type == TYPE_EQUIPMENT) && code.Read(4) != VERSION)
        return AcctTemplateKind::NONE;
    if (type == TYPE_EQUIPMENT || type == OLD_EQUIPMENT)
        return ReadEquipment(code, equipment) ? AcctTemplateKind::EQUIPMENT : AcctTemplateKind::NONE;
    return ReadSkills(code, build) ? AcctTemplateKind::SKILLS : AcctTemplateKind::NONE;
}

bool AcctTemplateUsesSecondary(const AcctSkillTemplate& build)
{
    if (build.secondary == PROFESSION_NONE)
        return false;
    const auto attributes = std::span(build.attributes).first(std::min(build.attributeCount, TEMPLATE_ATTRIBUTES));
    return std::ranges::any_of(
               attributes, [&](AttributeId attribute)
               { return attribute < ATTRIB_NONE && ConstAttribGetProfession(attribute) == build.secondary; }) ||
           std::ranges::any_of(build.skills, [&](SkillId skill)
                               { return skill < SKILL_NONE && ConstSkillGet(skill).profession == build.secondary; });
}

bool AcctTemplateDropUnusedSecondary(AcctSkillTemplate& build)
{
    const bool isUsed = AcctTemplateUsesSecondary(build);
    if (!isUsed)
        build.secondary = PROFESSION_NONE;
    return isUsed;
}

void Base64TextToBits(const char16_t* text, Array<uint8_t>& bits)
{
    BitWriter out(bits);
    for (; *text; ++text)
    {
        const size_t value = BitsOf(*text);
        if (value == std::string_view::npos)
            break;
        out.Write(LETTER_BITS, static_cast<uint32_t>(value));
    }
    out.Flush();
}

void Base64BitsToText(std::span<const uint8_t> bits, Array<char16_t>& text)
{
    text.Clear();
    BitReader in(bits);
    for (size_t left = bits.size() * 8; left;)
    {
        const auto count = static_cast<uint32_t>(std::min<size_t>(left, LETTER_BITS));
        text.Add(static_cast<char16_t>(LETTERS[in.Read(count)]));
        left -= count;
    }
    text.Add(u'\0');
}
