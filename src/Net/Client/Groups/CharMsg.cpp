#include "Net/Client/Groups/CharMsg.h"

#include "Net/Client/Groups/GameMsg.h"
#include "Text/Rules/CharData.h"

namespace
{
constexpr uint32_t OFFERED_HERO_LEVEL = 20;

CharHero FromData(const MsgHero& in)
{
    return {.hero = in.hero,
            .level = in.level,
            .a = in.a,
            .b = in.b,
            .c = in.c,
            .d = in.d,
            .e = in.e,
            .flags = in.disabled ? CHAR_HERO_DISABLED : 0u};
}

template <typename T>
std::span<const T> AtMost(std::span<const T> values, size_t most)
{
    return values.first(std::min(values.size(), most));
}

// The quantities of a list of items: one of each when the caller names none.
template <uint32_t MAX>
MsgArray<uint8_t, MAX> Quantities(size_t count, const uint8_t* quantities)
{
    MsgArray<uint8_t, MAX> result{static_cast<uint32_t>(count), {}};
    if (quantities)
        std::copy_n(quantities, count, result.items);
    else
        std::fill_n(result.items, count, uint8_t(1));
    return result;
}
}

CharAttributeLists CharReadAttributes(const In::AttributeRanks& in)
{
    const std::span<const uint32_t> all = in.lists;
    const size_t count = all.size() / 3;
    return {all.first(count), all.subspan(count, count), all.subspan(2 * count, count)};
}

CharDefinition CharReadDefinition(const In::NpcDefine& in)
{
    return {.modelFile = in.modelFile,
            .skinFile = in.skinFile,
            .color = in.color,
            .appearance = in.appearance,
            .flags = in.flags,
            .profession = in.profession,
            .level = in.level};
}

CharDefinition CharReadDefinition(const In::PlayerJoin& in)
{
    return {.appearance = in.appearance,
            .flags = in.flags,
            .profession = CharDataGetField(APPEARANCE_PROFESSION, in.appearance),
            .secondaryProfession = in.secondaryProfession};
}

CharHero CharReadHero(const In::HeroDataAdd& in)
{
    return FromData(in.data);
}

CharHero CharReadHero(const In::MercenaryDataAdd& in)
{
    CharHero hero = FromData(in.data);
    hero.appearance = in.appearance;
    hero.components = in.components;
    hero.colors = in.colors;
    hero.name = in.name;
    return hero;
}

CharHero CharReadHero(const In::HeroOffer::Entry& in)
{
    return {.hero = in.hero,
            .level = OFFERED_HERO_LEVEL,
            .a = in.a,
            .c = in.c,
            .d = in.d,
            .flags = in.flag ? CHAR_HERO_OFFER_FLAG : 0u};
}

std::span<const uint32_t> CharReadSkillCopies(const In::SkillBarLoad& in)
{
    return {in.copies.items, in.skills.count};
}

void CharMsgSend16(AgentId agent, std::span<const uint32_t> attributes, std::span<const uint32_t> ranks)
{
    Out::AttributeSetAll out{.agent = agent};
    if (ED_CHECK(attributes.size() == ranks.size()) && out.attributes.Assign(AtMost(attributes, 16)) &&
        out.ranks.Assign(AtMost(ranks, 16)))
        GameSend(out);
}

void CharMsgSend47(uint32_t stroke, std::span<const MsgCell> points)
{
    Out::CompassDraw out{.stroke = stroke};
    if (out.cells.Assign(points))
        GameSend(out);
}

void CharMsgSend56(uint32_t kind, uint32_t value, std::span<const uint32_t> values)
{
    Out::GuildAddService out{.value = value, .kind = kind};
    if (out.values.Assign(values))
        GameSend(out);
}

void CharMsgSend78(uint32_t kind, uint32_t value, std::span<const ItemId> given, const uint8_t* givenQuantities,
                   uint32_t gold, std::span<const ItemId> wanted, const uint8_t* wantedQuantities)
{
    Out::MerchantDealInParts out{.kind = kind, .value = value, .gold = gold};
    if (!out.given.Assign(given) || !out.wanted.Assign(wanted))
        return;
    if (!givenQuantities && !wantedQuantities)
    {
        GameSend(
            Out::MerchantDeal{.kind = kind, .value = value, .given = out.given, .gold = gold, .wanted = out.wanted});
        return;
    }
    out.givenQuantities = Quantities<16>(given.size(), givenQuantities);
    out.wantedQuantities = Quantities<16>(wanted.size(), wantedQuantities);
    GameSend(out);
}

void CharMsgSend80(uint32_t kind, bool flag, uint32_t givenValue, std::span<const ItemId> given, uint32_t wantedValue,
                   std::span<const ItemId> wanted)
{
    Out::MerchantAskPrice out{.kind = kind, .flag = flag, .givenValue = givenValue, .wantedValue = wantedValue};
    if (out.given.Assign(given) && out.wanted.Assign(wanted))
        GameSend(out);
}

void CharMsgSend96(AgentId agent, std::span<const SkillId> skills)
{
    Out::SkillBarSetAll out{.agent = agent};
    if (out.skills.Assign(AtMost(skills, 8)))
        GameSend(out);
}
