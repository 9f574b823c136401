#include "Text/Rules/ItemName.h"

#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTable.h"

#include <limits>

namespace
{
// How a stat is joined with its value.
constexpr TextId FORM_MORE = 2436;
constexpr TextId FORM_LESS = 2430;
constexpr TextId FORM_MORE_PERCENT = 2437;
constexpr TextId FORM_LESS_PERCENT = 2431;
constexpr TextId FORM_TEXT = 2433;
constexpr TextId FORM_NUMBER = 2438;
constexpr TextId FORM_LABELLED = 2442;

constexpr TextId TEXT_LINE_BREAK = 2;
constexpr TextId TEXT_ANYTHING = 3;
constexpr TextId TEXT_CONDITION = 2472;
constexpr TextId TEXT_NEEDS = 2473;
constexpr TextId TEXT_ARMOR = 2372;
constexpr TextId TEXT_DAMAGE = 2374;
constexpr TextId TEXT_HEALTH = 2383;
constexpr TextId TEXT_ENERGY = 2386;
constexpr TextId TEXT_INSCRIPTION = 56261;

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

constexpr TextId DAMAGE_TYPES[] = {
    TEXT_NONE, 34036, 931,       956,       948, 946, 950, 936,       940,   32224, 960, 32222, 952,   TEXT_NONE, 911,
    944,       942,   TEXT_NONE, TEXT_NONE, 923, 938, 958, TEXT_NONE, 32219, 32220, 954, 38863, 36382, 18450,     51773,
};
static_assert(std::size(DAMAGE_TYPES) == 30);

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
    constexpr TextId FORMATS[] = {2366, 2363, TEXT_NONE, 2364, 2370, 2368, 2371, 65820, 71727};
    return FORMATS[static_cast<uint32_t>(color)];
}
constexpr TextId FORMAT_WARNING = 2369;

// One word of what modifies an item.
class Modifier
{
public:
    explicit Modifier(uint32_t word) : m_word(word) {}

    uint32_t Id() const { return m_word >> 20 & 0x3FF; }
    uint32_t A() const { return m_word >> 8 & 0x3FF; }
    int32_t SignedA() const { return static_cast<int32_t>(A() ^ 0x200) - 0x200; }
    uint32_t B() const { return m_word & 0xFF; }
    uint32_t Long() const { return m_word & 0x3FFFF; }
    bool EndsGroup() const { return m_word >> 19 & 1; }
    bool IsHidden() const { return m_word >> 18 & 1 || m_word >> 30 == 3; }
    bool IsOwnCondition() const { return m_word >> 30 == 2; }

    // Of words that name a part of the item's name.
    bool IsNamePart() const { return Id() == 7 || Id() == 595; }
    bool IsInscription() const { return m_word >> 17 & 1; }
    bool IsSuffix() const { return !IsInscription() && m_word & 1; }
    uint32_t NamePart() const { return m_word >> 1 & 0xFFFF; }

    // Of words that name a skill: its number, and 1 to 3 for an improved one.
    uint32_t Skill() const { return m_word & 0xFFF; }
    uint32_t SkillUpgrade() const { return m_word >> 12 & 3; }

private:
    uint32_t m_word;
};

const char16_t* Text(TextId text)
{
    return TextEncodeString(text);
}

// A text from a table's part that a server chose; null for a part that there isn't.
template <typename Get>
const char16_t* PartText(Get get, uint32_t index, uint32_t count)
{
    const TextId text = index < count ? get(index) : TEXT_NONE;
    return text == TEXT_NONE ? nullptr : Text(text);
}

const char16_t* AttributeName(uint32_t attribute)
{
    return PartText(ConstAttribGetName, attribute, ATTRIB_COUNT);
}

const char16_t* DamageType(uint32_t type)
{
    return PartText([](uint32_t index) { return DAMAGE_TYPES[index]; }, type, std::size(DAMAGE_TYPES));
}

const char16_t* StatText(TextId stat, int32_t value, TextId form)
{
    if (value < 0 && (form == FORM_MORE || form == FORM_MORE_PERCENT))
    {
        form = form == FORM_MORE ? FORM_LESS : FORM_LESS_PERCENT;
        value = -value;
    }
    return TextEncodeStringArgs(form, {TextCoded(10, Text(stat)), TextNum(1, static_cast<uint32_t>(value))});
}

class Builder
{
public:
    explicit Builder(const ItemNameRequest& request)
        : m_item(request), m_base(TextIsCoded(request.baseName) ? request.baseName : Text(TEXT_EMPTY)),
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
    void Emit(Line line, LineColor color, const char16_t* text)
    {
        if (color == LineColor::ITEM)
            color = ItemColor();
        if (Wants(ITEM_NAME_COLORED))
            text = TextEncodeStringArgs(FormatOf(color), {TextCoded(10, text)});
        const char16_t*& lines = m_lines[static_cast<uint32_t>(line)];
        lines = lines ? TextConcat(TextEncodeAppend(lines, TEXT_LINE_BREAK), text) : text;
        if (m_condition)
        {
            const char16_t* condition = TextEncodeStringArgs(TEXT_CONDITION, {TextCoded(10, m_condition)});
            if (Wants(ITEM_NAME_WARN) && m_isNeed)
                condition = TextEncodeStringArgs(FORMAT_WARNING, {TextCoded(10, condition)});
            else if (Wants(ITEM_NAME_COLORED))
                condition = TextEncodeStringArgs(FormatOf(LineColor::DULL), {TextCoded(10, condition)});
            lines = TextConcat(lines, condition);
        }
        ClearCondition();
    }
    void EmitBonus(const char16_t* text) { Emit(Line::BONUS, LineColor::ITEM, text); }

    void ClearCondition()
    {
        m_condition = nullptr;
        m_isNeed = false;
    }

    // Conditions without a text, such as that of an unknown attribute, are left out.
    void AddCondition(const char16_t* condition)
    {
        if (condition)
            m_condition = m_condition ? TextConcat(TextEncodeAppend(m_condition, TEXT_COMMA), condition) : condition;
    }
    void AddCondition(TextId text, const char16_t* about)
    {
        if (about)
            AddCondition(TextEncodeStringArgs(text, {TextCoded(10, about)}));
    }
    void AddNeed(TextId text, const char16_t* what, uint32_t value)
    {
        if (!what)
            return;
        AddCondition(TextEncodeStringArgs(text, {TextCoded(10, what), TextNum(1, value)}));
        m_isNeed = true;
    }

    // --- What the item is ---

    TextId KindText() const
    {
        switch (m_item.type)
        {
        case ITEM_TYPE_SALVAGE:
        case ITEM_TYPE_WRECK:
            return 2461;
        case ITEM_TYPE_UPGRADE:
            return 2454;
        case ITEM_TYPE_MATERIAL:
            if (Is(0x20100))
                return TEXT_NONE;
            return Is(ITEM_RARE_MATERIAL) ? 2458 : 2457;
        case ITEM_TYPE_TROPHY:
            return 2460;
        default:
            return TEXT_NONE;
        }
    }

    void AddKindLines()
    {
        if (Is(ITEM_CUSTOMIZED))
            Emit(Line::BONUS, LineColor::ITEM, Text(2453));
        if (Is(ITEM_TAKES_INSCRIPTION) && !Is(ITEM_OLD_FORM))
            Emit(Line::FOOTER, LineColor::ITEM, Text(55327));
        if (m_item.type && Is(0x2) && Is(0x4000))
            Emit(Line::FOOTER, LineColor::BASIC, Text(70534));
        if (const TextId kind = KindText(); kind != TEXT_NONE && Wants(ITEM_NAME_KIND))
            Emit(Line::MAIN, LineColor::BASIC, Text(kind));
        if (Is(ITEM_TWO_HANDED) && m_item.type != ITEM_TYPE_LONGBOW)
            Emit(Line::FOOTER, LineColor::DULL, Text(m_item.type == ITEM_TYPE_TWIN_KNIVES ? 2451 : 2452));
    }

    TextId HintText() const
    {
        switch (m_item.type)
        {
        case ITEM_TYPE_SALVAGE:
        case ITEM_TYPE_WRECK:
            return 2462;
        case ITEM_TYPE_UPGRADE:
            return 2455;
        case ITEM_TYPE_DYE:
            return 2456;
        case 14:
            return 2459;
        case 31:
            return 2463;
        case 33:
            return 771;
        case 34:
            return 770;
        default:
            return TEXT_NONE;
        }
    }

    const char16_t* PriceLine(TextId label, uint32_t amount) const
    {
        return TextEncodeStringArgs(FORM_LABELLED,
                                    {TextCoded(10, Text(label)), TextCoded(11, ItemNameFormatPrice(amount, true))});
    }

    void AddClosingLines()
    {
        ClearCondition();
        if (Wants(ITEM_NAME_VALUE) && m_item.quantity && Is(ITEM_HAS_VALUE) && m_item.type != ITEM_TYPE_GOLD &&
            m_item.type != ITEM_TYPE_QUEST_ITEM)
        {
            const uint64_t value = uint64_t{m_item.value} * m_item.quantity;
            Emit(Line::FOOTER, LineColor::DULL, PriceLine(2393, static_cast<uint32_t>(std::min<uint64_t>(value, ~0u))));
        }
        if (m_showsTrade)
            Emit(Line::FOOTER, LineColor::TRADE, PriceLine(71728, m_item.tradeValue));
        if (const TextId hint = HintText(); hint != TEXT_NONE && Wants(ITEM_NAME_USE_HINT))
            Emit(Line::FOOTER, LineColor::DULL, Text(hint));
    }

    // --- Modifiers ---

    void AddModifiers()
    {
        std::span<const uint32_t> left = m_item.modifiers;
        while (!left.empty())
        {
            const auto end = std::ranges::find_if(left, [](uint32_t word) { return Modifier(word).EndsGroup(); });
            const auto count = static_cast<size_t>(end - left.begin()) + (end != left.end());
            AddGroup(left.first(count));
            left = left.subspan(count);
        }
    }

    void AddGroup(std::span<const uint32_t> words)
    {
        ClearCondition();
        m_isSuffixGroup = std::ranges::any_of(words, [](uint32_t word)
                                              { return Modifier(word).IsNamePart() && Modifier(word).IsSuffix(); });
        for (const uint32_t word : words)
        {
            const Modifier modifier(word);
            if (modifier.IsHidden())
                continue;
            if (modifier.IsNamePart())
                AddNamePart(modifier);
            else if (modifier.Id() <= 20)
                TakeCondition(modifier);
            else if (!AddSpecial(modifier) && !AddScaled(modifier) && !AddListed(modifier))
                AddStat(modifier);
        }
    }

    // Prefix, suffix and inscription: the first of each counts.
    void AddNamePart(Modifier modifier)
    {
        const uint32_t kind = modifier.IsInscription() ? 1 : modifier.IsSuffix() ? 2 : 4;
        if (Wants(ITEM_NAME_BARE) || m_namedParts & kind)
            return;
        m_namedParts |= kind;
        if (modifier.IsInscription())
        {
            m_inscription = PartText(ConstItemGetNameText2, modifier.NamePart(), ITEM_TEXTS_2);
            if (m_inscription && m_item.type != ITEM_TYPE_UPGRADE)
                EmitBonus(TextEncodeStringArgs(TEXT_INSCRIPTION, {TextCoded(10, m_inscription)}));
            return;
        }
        // Unique items keep the name that they have.
        const char16_t*& part = modifier.IsSuffix() ? m_suffix : m_prefix;
        if (!part && (!Is(ITEM_UNIQUE) || Is(ITEM_FOR_MATCHES)))
            part = PartText(ConstItemGetNameText1, modifier.NamePart(), ITEM_TEXTS_1);
    }

    void TakeCondition(Modifier modifier)
    {
        const uint32_t a = modifier.A();
        const auto number = [a](TextId text) { return TextEncodeStringArgs(text, {TextNum(1, a)}); };
        switch (modifier.Id())
        {
        case 1:
            return AddNeed(TEXT_NEEDS, AttributeName(a), modifier.B());
        case 3:
            return AddCondition(Text(2477));
        case 4:
            return AddCondition(Text(2480));
        case 5:
            return AddCondition(2476, Text(a < 14 ? ConstCharGetNamePartB(a) : TEXT_ANYTHING));
        case 6:
            if (modifier.IsOwnCondition())
                return AddNeed(TEXT_NEEDS, Text(2390), a);
            return Emit(Line::FOOTER, LineColor::DULL,
                        TextEncodeStringArgs(2474, {TextCoded(10, Text(2389)), TextNum(1, a)}));
        case 8:
            return AddCondition(2479, PartText(ConstCharGetNamePartD, a, 12));
        case 9:
            return AddCondition(Text(2484));
        case 10:
            return AddCondition(Text(2496));
        case 11:
            return AddCondition(52124, DamageType(a));
        case 12:
            return AddCondition(Text(2489));
        case 13:
            return AddCondition(Text(2495));
        case 14:
            return AddNeed(2483, AttributeName(a), modifier.B());
        case 15:
            return AddCondition(number(27726));
        case 16:
            return AddCondition(number(31874));
        case 17:
            return AddCondition(Text(2490));
        case 18:
            return AddCondition(Text(52062));
        case 19:
            return AddCondition(Text(52064));
        case 20:
            return AddCondition(52125, DamageType(a));
        default:
            return;
        }
    }

    void AddStat(Modifier modifier)
    {
        const ConstItemStat* stat = modifier.Id() < std::size(ITEM_STAT) ? &ITEM_STAT[modifier.Id()] : nullptr;
        if (!stat || stat->stat == TEXT_NONE)
            return;
        if (stat->condition != TEXT_NONE)
            AddCondition(Text(stat->condition));
        EmitBonus(StatText(stat->stat, ValueOf(modifier, static_cast<StatValue>(stat->value)), stat->form));
    }

    static int32_t ValueOf(Modifier modifier, StatValue value)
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
    void NameAfter(const char16_t* text)
    {
        if (!m_suffix)
            m_suffix = text;
        m_isNamedAfterGift = true;
    }

    // Modifiers with a rule of their own. False for any other.
    bool AddSpecial(Modifier modifier)
    {
        const uint32_t a = modifier.A();
        const uint32_t b = modifier.B();
        switch (modifier.Id())
        {
        case 569:
            if (const char16_t* name = AttributeName(b))
            {
                AddCondition(TextEncodeStringArgs(2439, {TextCoded(10, Text(2376)), TextNum(1, a)}));
                if (m_isSuffixGroup && !m_suffix)
                    m_suffix = name;
                EmitBonus(TextEncodeStringArgs(FORM_TEXT, {TextCoded(10, Text(2392)), TextCoded(11, name)}));
            }
            return true;
        case 573:
            m_condition = Text(51163);
            AddRange(TEXT_ARMOR, a, b);
            return true;
        case 582:
            AddRange(TEXT_DAMAGE, a, b);
            return true;
        case 574:
        case 578:
            AddSkill(modifier);
            return true;
        case 579:
            m_skillAttribute = a;
            m_skillValue = b;
            return true;
        case 580:
            Emit(Line::MAIN, LineColor::BASIC, TextEncodeStringArgs(2464, {TextNum(1, a)}));
            return true;
        case 581:
            Emit(Line::BONUS, LineColor::DULL, StatText(2377, static_cast<int32_t>(modifier.Long()), FORM_NUMBER));
            return true;
        case 589:
            if (const char16_t* gift = a >= 1 && a <= 13 ? PartText(ConstItemGetNameText1, a, ITEM_TEXTS_1) : nullptr)
            {
                if (a == 1)
                    EmitBonus(TextEncodeStringArgs(FORM_LABELLED, {TextCoded(10, Text(2378)), TextCoded(11, gift)}));
                NameAfter(gift);
            }
            return true;
        case 590:
            if (const char16_t* dyes = m_item.type == ITEM_TYPE_DYE ? ConstItemGetDyeNames(modifier.Long()) : nullptr)
                EmitBonus(dyes);
            return true;
        case 603:
            AddTarget(a);
            return true;
        default:
            return false;
        }
    }

    // A stat that depends on the item's level, or its whole range.
    void AddRange(TextId stat, uint32_t high, uint32_t low)
    {
        if (!m_item.level)
            return Emit(Line::MAIN, LineColor::BASIC,
                        TextEncodeStringArgs(2440, {TextCoded(10, Text(stat)), TextNum(1, low), TextNum(2, high)}));
        constexpr int64_t LEVELS = 20;
        const int64_t gain = int64_t{m_item.level} * (int64_t{high} - low) / LEVELS;
        const int64_t value = std::clamp<int64_t>(low + gain, 0, std::numeric_limits<int32_t>::max());
        Emit(Line::MAIN, LineColor::BASIC, StatText(stat, static_cast<int32_t>(value), FORM_NUMBER));
    }

    // A skill that the item improves (578, by the attribute that came before), or one that it gives (574).
    void AddSkill(Modifier modifier)
    {
        if (modifier.Skill() >= SKILL_COUNT || ConstSkillGet(modifier.Skill()).name == TEXT_NONE)
            return;
        const ConstSkill& skill = ConstSkillGet(modifier.Skill());
        if (modifier.Id() == 578)
        {
            if (const char16_t* attribute = AttributeName(m_skillAttribute))
            {
                AddCondition(2494, Text(skill.name));
                EmitBonus(TextEncodeStringArgs(FORM_MORE, {TextCoded(10, attribute), TextNum(1, m_skillValue)}));
            }
            return;
        }

        const uint32_t upgrade = modifier.SkillUpgrade();
        const char16_t* name = Text(skill.name);
        if (upgrade)
            name = TextEncodeStringArgs(2443, {TextCoded(10, name), TextCoded(11, Text(2393 + upgrade))});
        if (m_isSuffixGroup && !m_suffix)
            m_suffix = name;
        if (skill.flags & 0x10000)
            AddCondition(Text(2481));
        if (skill.flags & 0x20000)
            AddCondition(Text(2482));
        EmitBonus(name);
        if (skill.description == TEXT_NONE)
            return;
        const uint32_t rank = upgrade ? (15 * (upgrade - 1) + 1) / 2 : 0;
        const int32_t value = ConstSkillScaleByAttribute(rank, skill.valueA[0], skill.valueA[1]);
        EmitBonus(TextEncodeStringArgs(skill.description, {TextNum(1, static_cast<uint32_t>(value))}));
    }

    // What an improvement goes onto.
    void AddTarget(uint32_t type)
    {
        const TextId text = ItemTypeGetName(type);
        if (text == TEXT_NONE)
            return;
        const char16_t* name = Text(text);
        if (m_item.type == ITEM_TYPE_UPGRADE && Is(ITEM_OLD_FORM))
            name = TextEncodeStringArgs(56363, {TextCoded(10, name)});
        Emit(Line::FOOTER, LineColor::DULL, TextEncodeStringArgs(37404, {TextCoded(10, name)}));
    }

    // Modifiers that count more on larger pieces of armor; what fits all of them tells each.
    bool AddScaled(Modifier modifier)
    {
        const auto line = [&](uint32_t factor) -> const char16_t*
        {
            const auto a = static_cast<int32_t>(modifier.A() * factor);
            switch (modifier.Id())
            {
            case 620:
                return StatText(TEXT_HEALTH, static_cast<int32_t>(modifier.B() * factor), FORM_MORE);
            case 621:
                return StatText(TEXT_ENERGY, a, FORM_MORE);
            case 629:
            case 646:
                if (const char16_t* enemy = PartText(ConstCharGetNamePartB, modifier.B(), 14))
                    return TextEncodeStringArgs(53729, {TextCoded(10, enemy), TextNum(1, static_cast<uint32_t>(a))});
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
                m_condition = Text(51818 - factor);
                EmitBonus(line(factor));
            }
        }
        return true;
    }

    // Armor that grows with steps of its condition: one line for each.
    bool AddListed(Modifier modifier)
    {
        const auto lines = [&](std::initializer_list<uint32_t> steps, auto&& condition)
        {
            for (const uint32_t step : steps)
            {
                m_condition = condition(step);
                EmitBonus(StatText(TEXT_ARMOR, static_cast<int32_t>(modifier.A()), FORM_MORE));
            }
            return true;
        };
        const auto counted = [](TextId text)
        { return [text](uint32_t step) { return TextEncodeStringArgs(text, {TextNum(1, step)}); }; };
        switch (modifier.Id())
        {
        case 622:
            return lines({1, 3, 5}, counted(27726));
        case 623:
            return lines({1, 2, 3}, counted(31874));
        case 626:
            return lines({1, 3, 5}, counted(52063));
        case 625:
            if (const char16_t* type = DamageType(modifier.B()))
                lines({1, 2, 3, 4},
                      [type](uint32_t step) {
                          return TextEncodeStringArgs(52126, {TextCoded(10, type), TextNum(1, step)});
                      });
            return true;
        case 627:
            return lines({80, 60, 40, 20},
                         [](uint32_t step) {
                             return TextEncodeStringArgs(2491, {TextCoded(10, Text(TEXT_ENERGY)), TextNum(1, step)});
                         });
        case 624:
            return lines(
                {2094, 2096, 2100, 2102},
                [&](uint32_t attribute) {
                    return TextEncodeStringArgs(TEXT_NEEDS, {TextCoded(10, Text(attribute)), TextNum(1, modifier.B())});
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
        return m_hasItemColor ? 2367 : 2365;
    }

    // The text that joins the parts of the name.
    TextId NameForm(bool isPlural) const
    {
        if (m_prefix && m_suffix)
            return (isPlural ? 2359 : 2353) + m_isNamedAfterGift;
        if (m_prefix)
            return isPlural ? 2358 : 2352;
        if (m_suffix)
            return (isPlural ? 2361 : 2355) + m_isNamedAfterGift;
        return isPlural ? 2357 : TEXT_NONE;
    }

    const char16_t* Name(uint32_t quantity) const
    {
        const char16_t* name = m_base;
        if (m_item.type == ITEM_TYPE_UPGRADE && m_inscription)
            name = TextEncodeStringArgs(TEXT_INSCRIPTION, {TextCoded(10, m_inscription)});

        const bool isPlural = quantity > 1 || Wants(ITEM_NAME_PLURAL);
        if (const TextId form = NameForm(isPlural); form != TEXT_NONE)
        {
            TextParam params[4];
            size_t count = 0;
            if (isPlural)
                params[count++] = TextNum(1, quantity);
            params[count++] = TextCoded(10, name);
            if (m_prefix)
                params[count++] = TextCoded(11, m_prefix);
            if (m_suffix)
                params[count++] = TextCoded(m_prefix ? 12 : 11, m_suffix);
            name = TextEncodeStringArgs(form, std::span<const TextParam>(params, count));
        }
        if (Wants(ITEM_NAME_COLORED))
            name = TextEncodeStringArgs(NameColor(), {TextCoded(10, name)});
        return m_showsTrade ? TextConcat(name, Text(71729)) : name;
    }

    const char16_t* Description() const
    {
        const char16_t* all = nullptr;
        for (const char16_t* lines : m_lines)
            if (lines)
                all = all ? TextConcat(TextEncodeAppend(all, TEXT_LINE_BREAK), lines) : lines;
        return all;
    }

    const ItemNameRequest& m_item;
    const char16_t* m_base;
    bool m_showsTrade;
    bool m_hasItemColor = false;
    bool m_isNamedAfterGift = false;

    const char16_t* m_lines[static_cast<uint32_t>(Line::COUNT)] = {};
    const char16_t* m_condition = nullptr;     // of the line to come
    bool m_isNeed = false;                     // the condition tells what the character must have
    bool m_isSuffixGroup = false;

    uint32_t m_namedParts = 0;     // the kinds that had their word
    const char16_t* m_prefix = nullptr;
    const char16_t* m_suffix = nullptr;
    const char16_t* m_inscription = nullptr;
    uint32_t m_skillAttribute = ATTRIB_NONE;
    uint32_t m_skillValue = 0;
};
}

ItemNames ItemNameBuild(const ItemNameRequest& request)
{
    return Builder(request).Build();
}

const char16_t* ItemNameFormatPrice(uint32_t amount, bool longForm)
{
    const uint32_t thousands = amount / 1000;
    const uint32_t rest = amount % 1000;
    if (!thousands)
        return TextEncodeStringArgs(2498, {TextNum(1, rest)});
    if (!rest)
        return TextEncodeStringArgs(2499, {TextNum(1, thousands)});
    return TextEncodeStringArgs(longForm ? 2500 : 2501, {TextNum(1, thousands), TextNum(2, rest)});
}
