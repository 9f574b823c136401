#include "Net/Client/Groups/CharMsg.h"

#include "Base/rtl/Str.h"

#include <algorithm>

namespace
{
std::span<const uint32_t> AtMost(std::span<const uint32_t> values, size_t most)
{
    return values.first(std::min(values.size(), most));
}

template <uint32_t ID>
void SendPosition(const GamePosition& position)
{
    GameSend(GameOut<ID>{.point = position.point, .plane = position.plane});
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

void CharMsgSend13(uint32_t agent, uint32_t change, uint32_t attribute)
{
    GameSend(GameOut<13>{.agent = agent, .change = change, .attribute = attribute});
}

void CharMsgSend15(uint32_t agent, uint32_t change, uint32_t attribute)
{
    GameSend(GameOut<15>{.agent = agent, .change = change, .attribute = attribute});
}

void CharMsgSend18(uint32_t quest)
{
    GameSend(GameOut<18>{.quest = quest});
}

void CharMsgSend19(uint32_t quest)
{
    GameSend(GameOut<19>{.quest = quest});
}

void CharMsgSend20()
{
    GameSend(GameOut<20>{});
}

void CharMsgSend22(uint32_t quest, uint32_t noMarker)
{
    GameSend(GameOut<22>{.quest = quest, .noMarker = noMarker});
}

void CharMsgSend23(uint32_t agent, uint32_t mode)
{
    GameSend(GameOut<23>{.agent = agent, .mode = mode});
}

void CharMsgSend24(uint32_t agent, uint32_t target)
{
    GameSend(GameOut<24>{.agent = agent, .target = target});
}

void CharMsgSend25(uint32_t agent)
{
    GameSend(GameOut<25>{.agent = agent});
}

void CharMsgSend28(uint32_t agent, uint32_t slot)
{
    GameSend(GameOut<28>{.agent = agent, .slot = slot});
}

void CharMsgSend32(uint32_t agent, uint32_t skill, uint32_t copy, uint32_t target)
{
    GameSend(GameOut<32>{.agent = agent, .skill = skill, .copy = copy, .target = target});
}

void CharMsgSend33(uint32_t agent, uint32_t skill, uint32_t copy)
{
    GameSend(GameOut<33>{.agent = agent, .skill = skill, .copy = copy});
}

void CharMsgSend34(uint32_t hero)
{
    GameSend(GameOut<34>{.hero = hero});
}

void CharMsgSend35(uint32_t hero)
{
    GameSend(GameOut<35>{.hero = hero});
}

void CharMsgSend36(uint32_t flag)
{
    GameSend(GameOut<36>{.flag = flag});
}

void CharMsgSend37(uint32_t agent, uint32_t buff)
{
    GameSend(GameOut<37>{.agent = agent, .buff = buff});
}

void CharMsgSend38(uint32_t agent, uint32_t skill)
{
    GameSend(GameOut<38>{.agent = agent, .skill = skill});
}

void CharMsgSend39(uint32_t kind, uint32_t agent)
{
    GameSend(GameOut<39>{.kind = kind, .agent = agent});
}

void CharMsgSend40(uint32_t agent, uint32_t value)
{
    GameSend(GameOut<40>{.agent = agent, .value = value});
}

void CharMsgSend41(uint32_t agent, uint32_t first, uint32_t second)
{
    GameSend(GameOut<41>{.agent = agent, .items = {first, second}});
}

void CharMsgSend42(uint32_t agent, uint32_t call)
{
    GameSend(GameOut<42>{.agent = agent, .call = call});
}

void CharMsgSend43(uint32_t skill, uint32_t copy, uint32_t target, uint32_t call)
{
    GameSend(GameOut<43>{.skill = skill, .copy = copy, .target = target, .call = call});
}

void CharMsgSend44()
{
    GameSend(GameOut<44>{});
}

void CharMsgSend45(uint32_t buff)
{
    GameSend(GameOut<45>{.buff = buff});
}

void CharMsgSend48(uint32_t item, uint32_t count)
{
    GameSend(GameOut<48>{.item = item, .count = count});
}

void CharMsgSend50()
{
    GameSend(GameOut<50>{});
}

void CharMsgSend51(uint32_t amount)
{
    GameSend(GameOut<51>{.amount = amount});
}

void CharMsgSend54(uint32_t set)
{
    GameSend(GameOut<54>{.set = set});
}

void CharMsgSend55(uint32_t agent)
{
    GameSend(GameOut<55>{.agent = agent});
}

void CharMsgSend57(uint32_t a, uint32_t b, uint32_t c)
{
    GameSend(GameOut<57>{.a = a, .b = b, .c = c});
}

void CharMsgSend61(uint32_t agent, uint32_t call)
{
    GameSend(GameOut<61>{.agent = agent, .call = call});
}

void CharMsgSend63(uint32_t answer)
{
    GameSend(GameOut<63>{.answer = answer});
}

void CharMsgSend64(uint32_t answer)
{
    GameSend(GameOut<64>{.answer = answer});
}

void CharMsgSend67(uint32_t agent, uint32_t call)
{
    GameSend(GameOut<67>{.agent = agent, .call = call});
}

void CharMsgSend68(float angle, float rate)
{
    GameSend(GameOut<68>{.angle = angle, .rate = rate});
}

void CharMsgSend69(uint32_t agent, uint32_t secondaryProfession)
{
    GameSend(GameOut<69>{.agent = agent, .secondaryProfession = secondaryProfession});
}

void CharMsgSend70(uint32_t agent)
{
    GameSend(GameOut<70>{.agent = agent});
}

void CharMsgSend71(uint32_t marker)
{
    GameSend(GameOut<71>{.marker = marker});
}

void CharMsgSend74(uint32_t skill, uint32_t copy, uint32_t target, uint32_t call)
{
    GameSend(GameOut<74>{.skill = skill, .copy = copy, .target = target, .call = call});
}

void CharMsgSend77(uint32_t agent)
{
    GameSend(GameOut<77>{.agent = agent});
}

void CharMsgSend79(uint32_t kind)
{
    GameSend(GameOut<79>{.kind = kind});
}

void CharMsgSend83(uint32_t equipmentSlot, uint32_t container, uint32_t slot)
{
    GameSend(GameOut<83>{.equipmentSlot = equipmentSlot, .container = container, .slot = slot});
}

void CharMsgSend84(uint32_t agent, uint32_t equipmentSlot, uint32_t container, uint32_t slot)
{
    GameSend(GameOut<84>{.agent = agent, .equipmentSlot = equipmentSlot, .container = container, .slot = slot});
}

void CharMsgSend85(uint32_t agent, uint32_t call)
{
    GameSend(GameOut<85>{.agent = agent, .call = call});
}

void CharMsgSend86(uint32_t agent, uint32_t item)
{
    GameSend(GameOut<86>{.agent = agent, .item = item});
}

void CharMsgSend87(uint32_t value)
{
    GameSend(GameOut<87>{.value = value});
}

void CharMsgSend88(uint32_t appearance)
{
    GameSend(GameOut<88>{.appearance = appearance});
}

void CharMsgSend89(uint32_t hero, uint32_t value)
{
    GameSend(GameOut<89>{.hero = hero, .value = value});
}

void CharMsgSend90(uint32_t bits, uint32_t mask)
{
    GameSend(GameOut<90>{.bits = bits, .mask = mask});
}

void CharMsgSend91(uint32_t title)
{
    GameSend(GameOut<91>{.title = title});
}

void CharMsgSend92()
{
    GameSend(GameOut<92>{});
}

void CharMsgSend93()
{
    GameSend(GameOut<93>{});
}

void CharMsgSend94(uint32_t value)
{
    GameSend(GameOut<94>{.value = value});
}

void CharMsgSend95(uint32_t agent, uint32_t slot, uint32_t skill, uint32_t copy)
{
    GameSend(GameOut<95>{.agent = agent, .slot = slot, .skill = skill, .copy = copy});
}

void CharMsgSend97(uint32_t agent, uint32_t skillA, uint32_t copyA, uint32_t skillB, uint32_t copyB)
{
    GameSend(GameOut<97>{.agent = agent, .skillA = skillA, .copyA = copyA, .skillB = skillB, .copyB = copyB});
}

void CharMsgSend98(uint32_t agent, uint32_t skill, uint32_t copy, uint32_t targetSlot)
{
    GameSend(GameOut<98>{.agent = agent, .skill = skill, .copy = copy, .targetSlot = targetSlot});
}

void CharMsgSend99(uint32_t a, uint32_t b)
{
    GameSend(GameOut<99>{.a = a, .b = b});
}

void CharMsgSend16(uint32_t agent, std::span<const uint32_t> attributes, std::span<const uint32_t> ranks)
{
    GameOut<16> out{.agent = agent};
    if (ED_CHECK(attributes.size() == ranks.size()) && out.attributes.Assign(AtMost(attributes, 16)) &&
        out.ranks.Assign(AtMost(ranks, 16)))
        GameSend(out);
}

void CharMsgSend30(uint32_t agent, const GamePosition& position)
{
    GameSend(GameOut<30>{.agent = agent, .point = position.point, .plane = position.plane});
}

void CharMsgSend31(const GamePosition& position)
{
    SendPosition<31>(position);
}

void CharMsgSend47(uint32_t value, std::span<const GameCell> points)
{
    GameOut<47> out{.value = value};
    if (!ED_CHECK(points.size() <= std::size(out.points.items)))
        return;
    out.points.count = static_cast<uint32_t>(points.size());
    std::transform(points.begin(), points.end(), out.points.items, [](const GameCell& cell) { return cell.Pack(); });
    GameSend(out);
}

void CharMsgSend56(uint32_t kind, uint32_t value, std::span<const uint32_t> values)
{
    GameOut<56> out{.value = value, .kind = kind};
    if (out.values.Assign(values))
        GameSend(out);
}

void CharMsgSend58(uint32_t value, const char16_t* name, const char16_t* tag)
{
    GameOut<58> out{.value = value};
    StrCopyW(out.name, name, std::size(out.name));
    StrCopyW(out.tag, tag, std::size(out.tag));
    GameSend(out);
}

void CharMsgSend60(uint32_t value, std::span<const uint32_t, 7> tabard)
{
    GameOut<60> out{.value = value};
    std::copy(tabard.begin(), tabard.end(), out.tabard);
    GameSend(out);
}

void CharMsgSend65(const GamePosition& position, const MsgPoint& destination, uint32_t directionCode)
{
    GameSend(GameOut<65>{.position = position.point,
                         .plane = position.plane,
                         .destination = destination,
                         .directionCode = directionCode});
}

void CharMsgSend66(const GamePosition& position)
{
    SendPosition<66>(position);
}

void CharMsgSend73(std::span<const uint8_t> bytes)
{
    GameOut<73> out{};
    if (out.bytes.Assign(bytes))
        GameSend(out);
}

void CharMsgSend75(const GamePosition& position)
{
    SendPosition<75>(position);
}

void CharMsgSend76(const GamePosition& position)
{
    SendPosition<76>(position);
}

void CharMsgSend78(uint32_t kind, uint32_t value, std::span<const uint32_t> given, const uint8_t* givenQuantities,
                   uint32_t gold, std::span<const uint32_t> wanted, const uint8_t* wantedQuantities)
{
    GameOut<81> out{.kind = kind, .value = value, .gold = gold};
    if (!out.given.Assign(given) || !out.wanted.Assign(wanted))
        return;
    if (!givenQuantities && !wantedQuantities)
    {
        GameSend(GameOut<78>{.kind = kind, .value = value, .given = out.given, .gold = gold, .wanted = out.wanted});
        return;
    }
    out.givenQuantities = Quantities<16>(given.size(), givenQuantities);
    out.wantedQuantities = Quantities<16>(wanted.size(), wantedQuantities);
    GameSend(out);
}

void CharMsgSend80(uint32_t kind, bool flag, uint32_t givenValue, std::span<const uint32_t> given, uint32_t wantedValue,
                   std::span<const uint32_t> wanted)
{
    GameOut<80> out{.kind = kind, .flag = flag, .givenValue = givenValue, .wantedValue = wantedValue};
    if (out.given.Assign(given) && out.wanted.Assign(wanted))
        GameSend(out);
}

void CharMsgSend82(uint32_t kind, const char16_t* name)
{
    GameOut<82> out{.kind = kind};
    StrCopyW(out.name, name, std::size(out.name));
    GameSend(out);
}

void CharMsgSend96(uint32_t agent, std::span<const uint32_t> skills)
{
    GameOut<96> out{.agent = agent};
    if (out.skills.Assign(AtMost(skills, 8)))
        GameSend(out);
}

void CharMsgSend101(const char16_t* name, uint32_t value)
{
    GameOut<101> out{.value = value};
    StrCopyW(out.name, name, std::size(out.name));
    GameSend(out);
}
