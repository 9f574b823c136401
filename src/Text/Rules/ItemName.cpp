#include "Text/Rules/ItemName.h"

#include "Messages/KitKind.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTable.h"
#include "Text/Rules/ItemModifier.h"
#include "Text/TextNames.h"

#include <limits>

namespace
{
// What the words of ItemStat.txt take their values from.
enum class StatValue : uint32_t
{
    A,
    SIGNED_A,
    B,
    HUNDRED_LESS_A
};
struct ConstItemStat
{
    TextId condition;
    TextId stat;     // TEXT_NONE for modifiers that aren't shown by the table
    uint32_t value;
    TextId form;
};
#include "Tables/ItemStat.inc"

constexpr TextId SKILL_TYPES[] = {
    TEXT_NONE,
    TEXT_SKILL_SCROLL,
    TEXT_SKILL_FAVOR,
    TEXT_SKILL_AFFLICTION,
    TEXT_SKILL_BLESSING,
    TEXT_SKILL_CURSE,
    TEXT_SKILL_SIGIL,
    TEXT_SKILL_SPELL,
    TEXT_SKILL_SEAL,
    TEXT_SKILL_SPRING,
    TEXT_SKILL_SUMMONING,
    TEXT_SKILL_CIRCLE,
    TEXT_SKILL_SNARE,
    TEXT_NONE,
    TEXT_SKILL_ATTACK,
    TEXT_SKILL_CALL,
    TEXT_SKILL_POSTURE,
    TEXT_NONE,
    TEXT_NONE,
    TEXT_SKILL_BEAST_ATTACK,
    TEXT_SKILL_FOCUS,
    TEXT_SKILL_BEAST,
    TEXT_NONE,
    TEXT_SKILL_WEATHER,
    TEXT_SKILL_WEAPON_CHARM,
    TEXT_SKILL_SONG,
    TEXT_SKILL_RELIC,
    TEXT_SKILL_REFRAIN,
    TEXT_SKILL_SHAPE,
    TEXT_SKILL_MASK,
};

enum class Line : uint32_t
{
    MAIN,
    BONUS,
    FOOTER,
    COUNT
};

enum class LineColor : uint32_t
{
    DULL,
    BASIC,
    ITEM,     // by what the item is
    BONUS,
    UNCOMMON,
    RARE,
    UNIQUE,
    UNIQUE_FOR_MATCHES,
    TRADE
};

// The text that gives its parameter the colour.
constexpr TextId FormatOf(LineColor color)
{
    constexpr TextId FORMATS[] = {
        TEXT_COLOR_DULL,     TEXT_COLOR_BASIC, TEXT_NONE,         TEXT_COLOR_BONUS,
        TEXT_COLOR_UNCOMMON, TEXT_COLOR_RARE,  TEXT_COLOR_UNIQUE, TEXT_COLOR_UNIQUE_FOR_MATCHES,
        TEXT_COLOR_CUSTOM};
    return FORMATS[static_cast<uint32_t>(color)];
}

TextId KitText(uint32_t kit)
{
    switch (kit)
    {
    case KIT_IDENTIFIES:
        return TEXT_KIND_MAGNIFYING_GLASS;
    case KIT_SALVAGES:
        return TEXT_KIND_KIT_FOR_ALL;
    case KIT_SALVAGES_MATERIALS:
        return TEXT_KIND_KIT_FOR_MATERIALS;
    case KIT_SALVAGES_PARTS:
        return TEXT_KIND_KIT_FOR_IMPROVEMENTS;
    default:
        return TEXT_NONE;
    }
}

// A text from a table's part that a server chose; null for a part that there isn't.
template <typename Get>
CodedText PartText(Get get, uint32_t index, uint32_t count)
{
    const TextId text = index < count ? get(index) : TEXT_NONE;
    return text == TEXT_NONE ? nullptr : CodedText(text);
}

CodedText AttributeName(uint32_t attribute)
{
    return PartText([](uint32_t index) { return ConstAttribGetName(AttributeId{index}); }, attribute, ATTRIB_COUNT);
}

CodedText SkillTypeText(uint32_t type)
{
    return PartText([](uint32_t index) { return SKILL_TYPES[index]; }, type, std::size(SKILL_TYPES));
}

CodedText StatText(TextId stat, int32_t value, TextId form)
{
    if (value < 0 && (form == TEXT_STAT_MORE || form == TEXT_STAT_MORE_PERCENT))
    {
        form = form == TEXT_STAT_MORE ? TEXT_STAT_LESS : TEXT_STAT_LESS_PERCENT;
        value = -value;
    }
    return TextEncodeString(form, {Str1(stat), Num1(static_cast<uint32_t>(value))});
}

class Builder
{
public:
    explicit Builder(const ItemNameRequest& request)
        : m_item(request), m_base(TextIsCoded(request.baseName) ? request.baseName : TEXT_EMPTY),
          m_showsTrade(request.options & ITEM_NAME_TRADE_VALUE && request.tradeValue)
    {
    }

    ItemNames Build()
    {
        AddKindLines();
        // Nobody needs to know what a wreck once did.
        if (!(m_item.type == ITEM_TYPE_WRECK && Wants(ITEM_NAME_KIND)))
            AddModifiers();
        AddClosingLines();
        const uint32_t counted = m_item.type == ITEM_TYPE_GOLD ? m_item.value : m_item.quantity;
        return {Name(counted), Name(1), Description()};
    }

private:
    bool Wants(uint32_t option) const { return m_item.options & option; }
    bool Is(uint32_t flag) const { return m_item.flags & flag; }

    // --- Lines ---

    LineColor ItemColor()
    {
        m_hasItemColor = true;
        if (Is(ITEM_UNIQUE))
            return Is(ITEM_FOR_MATCHES) ? LineColor::UNIQUE_FOR_MATCHES : LineColor::UNIQUE;
        if (Is(ITEM_UNCOMMON))
            return LineColor::UNCOMMON;
        return Is(ITEM_RARE) ? LineColor::RARE : LineColor::BONUS;
    }

    // Adds a line with the condition that the words before it told.
    void Emit(Line line, LineColor color, CodedText text)
    {
        if (color == LineColor::ITEM)
            color = ItemColor();
        if (Wants(ITEM_NAME_COLORED))
            text = TextEncodeString(FormatOf(color), {Str1(text)});
        CodedText& lines = m_lines[static_cast<uint32_t>(line)];
        lines = TextJoin(lines, TEXT_LINE_BREAK, text);
        if (m_condition)
        {
            CodedText condition = {TEXT_CONDITION, Str1(m_condition)};
            if (Wants(ITEM_NAME_WARN) && m_isNeed)
                condition = {TEXT_COLOR_WARNING, Str1(condition)};
            else if (Wants(ITEM_NAME_COLORED))
                condition = TextEncodeString(FormatOf(LineColor::DULL), {Str1(condition)});
            lines = TextConcat(lines, condition);
        }
        ClearCondition();
    }
    void EmitBonus(CodedText text) { Emit(Line::BONUS, LineColor::ITEM, text); }

    void ClearCondition()
    {
        m_condition = nullptr;
        m_isNeed = false;
    }

    // Conditions without a text, such as that of an unknown attribute, are left out.
    void AddCondition(CodedText condition) { m_condition = TextJoin(m_condition, TEXT_LIST_COMMA, condition); }
    void AddCondition(TextId text, CodedText about)
    {
        if (about)
            AddCondition(TextEncodeString(text, {Str1(about)}));
    }
    void AddNeed(TextId text, CodedText what, uint32_t value)
    {
        if (!what)
            return;
        AddCondition(TextEncodeString(text, {Str1(what), Num1(value)}));
        m_isNeed = true;
    }

    // --- What the item is ---

    TextId KindText() const
    {
        switch (m_item.type)
        {
        case ITEM_TYPE_SALVAGE:
        case ITEM_TYPE_WRECK:
            return TEXT_KIND_SALVAGE;
        case ITEM_TYPE_UPGRADE:
            return TEXT_KIND_UPGRADE;
        case ITEM_TYPE_MATERIAL:
            if (Is(ITEM_RARE | ITEM_STAYS))
                return TEXT_NONE;
            return Is(ITEM_RARE_MATERIAL) ? TEXT_KIND_RARE_MATERIAL : TEXT_KIND_MATERIAL;
        case ITEM_TYPE_TROPHY:
            return Is(ITEM_USABLE) ? TEXT_NONE : TextId(TEXT_KIND_TROPHY);
        case ITEM_TYPE_BAG:
            return TEXT_KIND_BAG;
        default:
            return TEXT_NONE;
        }
    }

    void AddKindLines()
    {
        if (Is(ITEM_CUSTOMIZED))
            Emit(Line::BONUS, LineColor::ITEM, TEXT_CUSTOMIZED);
        if (Is(ITEM_TAKES_INSCRIPTION) && !Is(ITEM_OLD_FORM))
            Emit(Line::FOOTER, LineColor::ITEM, TEXT_TAKES_INSCRIPTION);
        if (m_item.type && Is(ITEM_ARMOR) && Is(ITEM_PREFIX_CLOSED))
            Emit(Line::FOOTER, LineColor::BASIC, TEXT_FOR_TOURNAMENTS);
        if (const TextId kind = KindText(); kind != TEXT_NONE && Wants(ITEM_NAME_KIND))
            Emit(Line::MAIN, LineColor::BASIC, kind);
        if (Is(ITEM_TWO_HANDED) && m_item.type != ITEM_TYPE_LONGBOW)
            Emit(Line::FOOTER, LineColor::DULL,
                 CodedText(m_item.type == ITEM_TYPE_TWIN_KNIVES ? TEXT_TWO_HANDED : TEXT_HELD_IN_BOTH_HANDS));
    }

    TextId HintText() const
    {
        switch (m_item.type)
        {
        case ITEM_TYPE_SALVAGE:
        case ITEM_TYPE_WRECK:
            return TEXT_HINT_SALVAGE;
        case ITEM_TYPE_UPGRADE:
            return TEXT_HINT_UPGRADE;
        case ITEM_TYPE_DYE:
            return TEXT_HINT_DYE;
        case ITEM_TYPE_FOR_THE_WORLD:
            return TEXT_HINT_DRAG;
        case ITEM_TYPE_SCROLL:
        case ITEM_TYPE_USABLE:
            return TEXT_HINT_USE;
        case ITEM_TYPE_TICKET:
        case ITEM_TYPE_BOOK:
            return TEXT_HINT_READ;
        case ITEM_TYPE_FIGURINE:
            return TEXT_HINT_OPEN;
        case ITEM_TYPE_KIT:
            return m_kitHint;
        case ITEM_TYPE_TROPHY:     // such as a key
            return Is(ITEM_USABLE) ? TextId(TEXT_HINT_USE_THERE) : TEXT_NONE;
        default:
            return TEXT_NONE;
        }
    }

    CodedText PriceLine(TextId label, uint32_t amount) const
    {
        return {TEXT_STAT_OF_ITEM, Str1(label), Str2(ItemNameFormatPrice(amount, true))};
    }

    void AddClosingLines()
    {
        ClearCondition();
        if (Wants(ITEM_NAME_VALUE) && m_item.quantity && Is(ITEM_HAS_VALUE) && m_item.type != ITEM_TYPE_GOLD &&
            m_item.type != ITEM_TYPE_BAG)
        {
            const uint64_t value = uint64_t{m_item.value} * m_item.quantity;
            Emit(Line::FOOTER, LineColor::DULL,
                 PriceLine(TEXT_STAT_VALUE, static_cast<uint32_t>(std::min<uint64_t>(value, ~0u))));
        }
        if (m_showsTrade)
            Emit(Line::FOOTER, LineColor::TRADE, PriceLine(TEXT_STAT_TRADE_VALUE, m_item.tradeValue));
        if (const TextId hint = HintText(); hint != TEXT_NONE && Wants(ITEM_NAME_USE_HINT))
            Emit(Line::FOOTER, LineColor::DULL, hint);
    }

    // --- Modifiers ---

    void AddModifiers()
    {
        std::span<const uint32_t> left = m_item.modifiers;
        while (!left.empty())
        {
            const auto end = std::ranges::find_if(left, [](uint32_t word) { return ItemModifier(word).EndsGroup(); });
            const auto count = static_cast<size_t>(end - left.begin()) + (end != left.end());
            AddGroup(left.first(count));
            left = left.subspan(count);
        }
    }

    void AddGroup(std::span<const uint32_t> words)
    {
        ClearCondition();
        m_isSuffixGroup = std::ranges::any_of(
            words, [](uint32_t word) { return ItemModifier(word).IsNamePart() && ItemModifier(word).IsSuffix(); });
        for (const uint32_t word : words)
        {
            const ItemModifier modifier(word);
            if (modifier.IsHidden())
                continue;
            if (modifier.IsNamePart())
                AddNamePart(modifier);
            else if (modifier.Kind() <= MODIFIER_WHILE_USING_SKILL)
                TakeCondition(modifier);
            else if (!AddSpecial(modifier) && !AddScaled(modifier) && !AddListed(modifier))
                AddStat(modifier);
        }
    }

    // Prefix, suffix and inscription: the first of each counts.
    void AddNamePart(ItemModifier modifier)
    {
        const uint32_t kind = modifier.IsInscription() ? 1 : modifier.IsSuffix() ? 2 : 4;
        if (Wants(ITEM_NAME_BARE) || m_namedParts & kind)
            return;
        m_namedParts |= kind;
        if (modifier.IsInscription())
        {
            m_inscription = PartText(ConstItemGetInscriptionText, modifier.NamePart(), ITEM_TEXTS_2);
            if (m_inscription && m_item.type != ITEM_TYPE_UPGRADE)
                EmitBonus({TEXT_INSCRIPTION, Str1(m_inscription)});
            return;
        }
        // Unique items keep the name that they have.
        CodedText& part = modifier.IsSuffix() ? m_suffix : m_prefix;
        if (!part && (!Is(ITEM_UNIQUE) || Is(ITEM_FOR_MATCHES)))
            part = PartText(ConstItemGetImprovementText, modifier.NamePart(), ITEM_TEXTS_1);
    }

    void TakeCondition(ItemModifier modifier)
    {
        const uint32_t a = modifier.A();
        const auto number = [a](TextId text) { return TextEncodeString(text, {Num1(a)}); };
        switch (modifier.Kind())
        {
        case MODIFIER_NEEDS_OLD:
            return AddNeed(TEXT_NEEDS, AttributeName(a), modifier.B());
        case MODIFIER_WHILE_BLESSED:
            return AddCondition(TEXT_WHILE_BLESSED);
        case MODIFIER_WHILE_CURSED:
            return AddCondition(TEXT_WHILE_CURSED);
        case MODIFIER_AGAINST_KIND:
            return AddCondition(TEXT_AGAINST_KIND, CodedText(a < 14 ? ConstCharGetFoeName(a) : TEXT_UNNAMED));
        case MODIFIER_RANK:
            if (modifier.IsOwnCondition())
                return AddNeed(TEXT_NEEDS, TEXT_STAT_RANK_NEEDED, a);
            return Emit(Line::FOOTER, LineColor::DULL, {TEXT_RANK_OF_ITEM, Str1(TEXT_STAT_RANK), Num1(a)});
        case MODIFIER_AGAINST_DAMAGE:
            return AddCondition(TEXT_AGAINST_DAMAGE, PartText(ConstCharGetDamageName, a, 12));
        case MODIFIER_WHILE_ATTACKING:
            return AddCondition(TEXT_WHILE_ATTACKING);
        case MODIFIER_WHILE_IN_POSTURE:
            return AddCondition(TEXT_WHILE_IN_POSTURE);
        case MODIFIER_WHILE_UNDER_SKILL:
            return AddCondition(TEXT_WHILE_UNDER_SKILL, SkillTypeText(a));
        case MODIFIER_WHILE_HEALTH_IS_LOW:
            return AddCondition(TEXT_WHILE_HEALTH_IS_LOW);
        case MODIFIER_WHILE_STANDING:
            return AddCondition(TEXT_WHILE_STANDING);
        case MODIFIER_IF_ATTRIBUTE:
            return AddNeed(TEXT_IF_ATTRIBUTE, AttributeName(a), modifier.B());
        case MODIFIER_WHILE_COMMANDING:
            return AddCondition(number(TEXT_WHILE_COMMANDING));
        case MODIFIER_WHILE_BLESSED_OFTEN:
            return AddCondition(number(TEXT_WHILE_BLESSED_OFTEN));
        case MODIFIER_WHILE_MOVING:
            return AddCondition(TEXT_WHILE_MOVING);
        case MODIFIER_WHILE_HOLDING:
            return AddCondition(TEXT_WHILE_HOLDING);
        case MODIFIER_WHILE_SPIRIT_IS_NEAR:
            return AddCondition(TEXT_WHILE_SPIRIT_IS_NEAR);
        case MODIFIER_WHILE_USING_SKILL:
            return AddCondition(TEXT_WHILE_USING_SKILL, SkillTypeText(a));
        default:
            return;
        }
    }

    void AddStat(ItemModifier modifier)
    {
        const ConstItemStat* stat = modifier.Kind() < std::size(ITEM_STAT) ? &ITEM_STAT[modifier.Kind()] : nullptr;
        if (!stat || stat->stat == TEXT_NONE)
            return;
        if (stat->condition != TEXT_NONE)
            AddCondition(CodedText(stat->condition));
        EmitBonus(StatText(stat->stat, ValueOf(modifier, static_cast<StatValue>(stat->value)), stat->form));
    }

    static int32_t ValueOf(ItemModifier modifier, StatValue value)
    {
        switch (value)
        {
        case StatValue::SIGNED_A:
            return modifier.SignedA();
        case StatValue::B:
            return static_cast<int32_t>(modifier.B());
        case StatValue::HUNDRED_LESS_A:
            return std::max(100 - static_cast<int32_t>(modifier.A()), 0);
        default:
            return static_cast<int32_t>(modifier.A());
        }
    }

    // What an item gives besides numbers becomes part of its name.
    void NameAfter(CodedText text)
    {
        if (!m_suffix)
            m_suffix = text;
        m_isNamedAfterGift = true;
    }

    // Modifiers with a rule of their own. False for any other.
    bool AddSpecial(ItemModifier modifier)
    {
        const uint32_t a = modifier.A();
        const uint32_t b = modifier.B();
        switch (modifier.Kind())
        {
        case MODIFIER_CHANCE_OF_ATTRIBUTE:
            if (CodedText name = AttributeName(b))
            {
                AddCondition({TEXT_STAT_PERCENT, Str1(TEXT_STAT_CHANCE), Num1(a)});
                if (m_isSuffixGroup && !m_suffix)
                    m_suffix = name;
                EmitBonus({TEXT_STAT_IS_TEXT, Str1(TEXT_STAT_ATTRIBUTE), Str2(name)});
            }
            return true;
        case MODIFIER_ARMOR:
            m_condition = TEXT_AGAINST_PHYSICAL_DAMAGE;
            AddRange(TEXT_STAT_ARMOR, a, b);
            return true;
        case MODIFIER_DAMAGE:
            AddRange(TEXT_STAT_DAMAGE, a, b);
            return true;
        case MODIFIER_GIVES_SKILL:
        case MODIFIER_IMPROVES_SKILL:
            AddSkill(modifier);
            return true;
        case MODIFIER_ATTRIBUTE_OF_SKILL:
            m_skillAttribute = a;
            m_skillValue = b;
            return true;
        case MODIFIER_USES_LEFT:
            Emit(Line::MAIN, LineColor::BASIC, {TEXT_USES_LEFT, Num1(a)});
            return true;
        case MODIFIER_CHARGES:
            Emit(Line::BONUS, LineColor::DULL,
                 StatText(TEXT_STAT_CHARGES, static_cast<int32_t>(modifier.Long()), TEXT_STAT_IS_NUMBER));
            return true;
        case MODIFIER_GIFT:
            if (CodedText gift = a >= 1 && a <= 13 ? PartText(ConstItemGetImprovementText, a, ITEM_TEXTS_1) : nullptr)
            {
                if (a == 1)
                    EmitBonus({TEXT_STAT_OF_ITEM, Str1(TEXT_STAT_IMPROVES), Str2(gift)});
                NameAfter(gift);
            }
            return true;
        case MODIFIER_DYE:
            if (CodedText dyes = m_item.type == ITEM_TYPE_DYE ? ConstItemGetDyeNames(modifier.Long()) : nullptr)
                EmitBonus(dyes);
            return true;
        case MODIFIER_UPGRADES:
            AddTarget(a);
            return true;
        case MODIFIER_KIT:
            m_kitHint = a == KIT_OPENS ? TEXT_HINT_OPEN : TEXT_HINT_USE_ON;
            if (const TextId kind = KitText(a); kind != TEXT_NONE && Wants(ITEM_NAME_KIND))
                Emit(Line::MAIN, LineColor::BASIC, kind);
            return true;
        case MODIFIER_BOOK_PAGES:
            if (m_item.type == ITEM_TYPE_MATERIAL && Wants(ITEM_NAME_KIND))
                Emit(Line::MAIN, LineColor::BASIC, TEXT_KIND_PAGE);
            return true;
        case MODIFIER_PLACES:
            Emit(Line::MAIN, LineColor::BASIC, {TEXT_STAT_IS_NUMBER, Str1(TEXT_STAT_PLACES), Num1(a)});
            return true;
        default:
            return false;
        }
    }

    // A stat that depends on the item's level, or its whole range.
    void AddRange(TextId stat, uint32_t high, uint32_t low)
    {
        if (!m_item.level)
            return Emit(Line::MAIN, LineColor::BASIC, {TEXT_STAT_RANGE, Str1(stat), Num1(low), Num2(high)});
        constexpr int64_t LEVELS = 20;
        const int64_t gain = int64_t{m_item.level} * (int64_t{high} - low) / LEVELS;
        const int64_t value = std::clamp<int64_t>(low + gain, 0, std::numeric_limits<int32_t>::max());
        Emit(Line::MAIN, LineColor::BASIC, StatText(stat, static_cast<int32_t>(value), TEXT_STAT_IS_NUMBER));
    }

    // A skill that the item improves, by the attribute that came before, or one that it gives.
    void AddSkill(ItemModifier modifier)
    {
        if (modifier.Skill() >= SKILL_NONE || ConstSkillGet(modifier.Skill()).name == TEXT_NONE)
            return;
        const ConstSkill& skill = ConstSkillGet(modifier.Skill());
        if (modifier.Kind() == MODIFIER_IMPROVES_SKILL)
        {
            if (CodedText attribute = AttributeName(m_skillAttribute))
            {
                AddCondition(TEXT_FOR_SKILL, skill.name);
                EmitBonus({TEXT_STAT_MORE, Str1(attribute), Num1(m_skillValue)});
            }
            return;
        }

        const uint32_t upgrade = modifier.SkillUpgrade();
        CodedText name = skill.name;
        if (upgrade)
            name = {TEXT_SKILL_OF_GRADE, Str1(name), Str2(TEXT_GRADE_1 + (upgrade - 1))};
        if (m_isSuffixGroup && !m_suffix)
            m_suffix = name;
        if (skill.flags & SKILL_FOR_MAINTAINED)
            AddCondition(TEXT_IF_MAINTAINED);
        if (skill.flags & SKILL_FOR_SUMMONINGS)
            AddCondition(TEXT_IF_SUMMONING);
        EmitBonus(name);
        if (skill.description == TEXT_NONE)
            return;
        const uint32_t rank = upgrade ? (15 * (upgrade - 1) + 1) / 2 : 0;
        const int32_t value = ConstSkillScaleByAttribute(rank, skill.valueA[0], skill.valueA[1]);
        EmitBonus(TextEncodeString(skill.description, {Num1(static_cast<uint32_t>(value))}));
    }

    // What an improvement goes onto.
    void AddTarget(uint32_t type)
    {
        const TextId text = ItemTypeGetName(type);
        if (text == TEXT_NONE)
            return;
        CodedText name = text;
        if (m_item.type == ITEM_TYPE_UPGRADE && Is(ITEM_OLD_FORM))
            name = {TEXT_OF_OLD_FORM, Str1(name)};
        Emit(Line::FOOTER, LineColor::DULL, {TEXT_ONLY_FOR, Str1(name)});
    }

    // Modifiers that count more on larger pieces of armor; what fits all of them tells each.
    bool AddScaled(ItemModifier modifier)
    {
        const auto line = [&](uint32_t factor) -> CodedText
        {
            const auto a = static_cast<int32_t>(modifier.A() * factor);
            switch (modifier.Kind())
            {
            case MODIFIER_HEALTH:
                return StatText(TEXT_STAT_HEALTH, static_cast<int32_t>(modifier.B() * factor), TEXT_STAT_MORE);
            case MODIFIER_ENERGY:
                return StatText(TEXT_STAT_ENERGY, a, TEXT_STAT_MORE);
            case MODIFIER_AGAINST_ENEMY:
            case MODIFIER_AGAINST_ENEMY_2:
                if (CodedText enemy = PartText(ConstCharGetFoeName, modifier.B(), 14))
                    return {TEXT_MORE_AGAINST, Str1(enemy), Num1(static_cast<uint32_t>(a))};
                return nullptr;
            default:
                return nullptr;
            }
        };
        if (!line(1))
            return false;
        switch (m_item.type)
        {
        case ITEM_TYPE_SHOES:
        case ITEM_TYPE_MITTS:
        case ITEM_TYPE_CAP:
            EmitBonus(line(1));
            break;
        case ITEM_TYPE_TROUSERS:
            EmitBonus(line(2));
            break;
        case ITEM_TYPE_COAT:
            EmitBonus(line(3));
            break;
        default:
            for (uint32_t factor = 3; factor; --factor)
            {
                m_condition = TEXT_ON_CHEST + (3 - factor);
                EmitBonus(line(factor));
            }
        }
        return true;
    }

    // Armor that grows with steps of its condition: one line for each.
    bool AddListed(ItemModifier modifier)
    {
        const auto lines = [&]<typename Step>(std::initializer_list<Step> steps, auto&& condition)
        {
            for (const Step step : steps)
            {
                m_condition = condition(step);
                EmitBonus(StatText(TEXT_STAT_ARMOR, static_cast<int32_t>(modifier.A()), TEXT_STAT_MORE));
            }
            return true;
        };
        const auto counted = [](TextId text)
        { return [text](uint32_t step) { return TextEncodeString(text, {Num1(step)}); }; };
        switch (modifier.Kind())
        {
        case MODIFIER_ARMOR_WHILE_COMMANDING:
            return lines({1, 3, 5}, counted(TEXT_WHILE_COMMANDING));
        case MODIFIER_ARMOR_WHILE_BLESSED:
            return lines({1, 2, 3}, counted(TEXT_WHILE_BLESSED_OFTEN));
        case MODIFIER_ARMOR_BY_SPIRITS:
            return lines({1, 3, 5}, counted(TEXT_WITH_SPIRITS));
        case MODIFIER_ARMOR_AFTER_SKILLS:
            if (CodedText type = SkillTypeText(modifier.B()))
                lines({1, 2, 3, 4},
                      [type](uint32_t step) -> CodedText {
                          return {TEXT_AFTER_SKILLS, Str1(type), Num1(step)};
                      });
            return true;
        case MODIFIER_ARMOR_BY_ENERGY:
            return lines({80, 60, 40, 20},
                         [](uint32_t step) -> CodedText {
                             return {TEXT_WHILE_ABOVE, Str1(TEXT_STAT_ENERGY), Num1(step)};
                         });
        case MODIFIER_ARMOR_BY_ELEMENT:
            return lines({TEXT_ATTRIBUTE_WIND, TEXT_ATTRIBUTE_STONE, TEXT_ATTRIBUTE_FIRE, TEXT_ATTRIBUTE_FROST},
                         [&](TextId attribute) -> CodedText {
                             return {TEXT_NEEDS, Str1(attribute), Num1(modifier.B())};
                         });
        default:
            return false;
        }
    }

    // --- Results ---

    // Unlike in its lines, rare goes before uncommon.
    TextId NameColor() const
    {
        if (Is(ITEM_UNIQUE))
            return FormatOf(Is(ITEM_FOR_MATCHES) ? LineColor::UNIQUE_FOR_MATCHES : LineColor::UNIQUE);
        if (Is(ITEM_RARE))
            return FormatOf(LineColor::RARE);
        if (Is(ITEM_UNCOMMON))
            return FormatOf(LineColor::UNCOMMON);
        return m_hasItemColor ? TEXT_COLOR_ENHANCED : TEXT_COLOR_COMMON;
    }

    // The text that joins the parts of the name.
    TextId NameForm(bool isPlural) const
    {
        if (m_prefix && m_suffix)
            return (isPlural ? TextId(TEXT_ITEMS_PREFIX_SUFFIX) : TEXT_ITEM_PREFIX_SUFFIX) + m_isNamedAfterGift;
        if (m_prefix)
            return isPlural ? TextId(TEXT_ITEMS_PREFIX) : TEXT_ITEM_PREFIX;
        if (m_suffix)
            return (isPlural ? TextId(TEXT_ITEMS_SUFFIX) : TEXT_ITEM_SUFFIX) + m_isNamedAfterGift;
        return isPlural ? TEXT_ITEMS : TEXT_NONE;
    }

    CodedText Name(uint32_t quantity) const
    {
        CodedText name = m_base;
        if (m_item.type == ITEM_TYPE_UPGRADE && m_inscription)
            name = {TEXT_INSCRIPTION, Str1(m_inscription)};

        const bool isPlural = quantity > 1 || Wants(ITEM_NAME_PLURAL);
        if (const TextId form = NameForm(isPlural); form != TEXT_NONE)
        {
            TextParam params[4];
            size_t count = 0;
            if (isPlural)
                params[count++] = Num1(quantity);
            params[count++] = Str1(name);
            if (m_prefix)
                params[count++] = Str2(m_prefix);
            if (m_suffix)
                params[count++] = m_prefix ? TextParam(Str3(m_suffix)) : Str2(m_suffix);
            name = TextEncodeString(form, std::span<const TextParam>(params, count));
        }
        if (Wants(ITEM_NAME_COLORED))
            name = TextEncodeString(NameColor(), {Str1(name)});
        return m_showsTrade ? TextConcat(name, TEXT_TRADED) : name;
    }

    CodedText Description() const
    {
        CodedText all = nullptr;
        for (CodedText lines : m_lines)
            all = TextJoin(all, TEXT_LINE_BREAK, lines);
        return all;
    }

    const ItemNameRequest& m_item;
    CodedText m_base;
    bool m_showsTrade;
    bool m_hasItemColor = false;
    bool m_isNamedAfterGift = false;

    CodedText m_lines[static_cast<uint32_t>(Line::COUNT)] = {};
    CodedText m_condition = nullptr;     // of the line to come
    bool m_isNeed = false;               // the condition tells what the character must have
    bool m_isSuffixGroup = false;

    uint32_t m_namedParts = 0;     // the kinds that had their word
    CodedText m_prefix = nullptr;
    CodedText m_suffix = nullptr;
    CodedText m_inscription = nullptr;
    uint32_t m_skillAttribute = ATTRIB_COUNT;
    uint32_t m_skillValue = 0;
    TextId m_kitHint = TEXT_NONE;
};
}

ItemNames ItemNameBuild(const ItemNameRequest& request)
{
    return Builder(request).Build();
}

CodedText ItemNameFormatPrice(uint32_t amount, bool longForm)
{
    const uint32_t thousands = amount / 1000;
    const uint32_t rest = amount % 1000;
    if (!thousands)
        return {TEXT_PRICE_GOLD, Num1(rest)};
    if (!rest)
        return {TEXT_PRICE_PLATINUM, Num1(thousands)};
    return TextEncodeString(longForm ? TEXT_PRICE_LONG : TEXT_PRICE_SHORT, {Num1(thousands), Num2(rest)});
}
