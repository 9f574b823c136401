#include "Text/Rules/CharSummary.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/DataUpgrade.h"
#include "Text/Rules/CharData.h"

#include <cstring>

namespace
{
constexpr uint16_t VERSION = 6;

// The records as they are stored; items follow each header.
#pragma pack(push, 1)
struct Header3
{
    uint16_t version;
    uint16_t map;
    uint32_t missionWord;
    uint32_t character;
    uint32_t dropped;
    uint32_t guildKey[4];
    uint8_t itemCount;
};
struct Header     // from version 4 on
{
    uint16_t version;
    uint16_t map;
    uint32_t missionWord;
    uint32_t character;
    uint32_t guildKey[4];
    uint32_t packed;
    uint8_t itemCount;
    uint32_t reserved;
};
struct Item     // from version 6 on; before, it ended with the colour
{
    uint16_t id;
    uint16_t color;
    uint8_t flags;
};
#pragma pack(pop)
constexpr size_t OLD_ITEM = offsetof(Item, flags);
static_assert(sizeof(Header3) == 33 && sizeof(Header) == 37 && sizeof(Item) == 5);

// The packed word.
constexpr uint32_t FLAG_PVP = 1 << 9;
constexpr uint32_t FLAG_SHOWS_ALL = 1 << 14;

// The header of a record. One with too many items fails, and then has none.
template <typename H>
H ReadHeader(ByteReader& in)
{
    const H header = in.Read<H>();
    if (header.itemCount <= SUMMARY_ITEMS)
        return header;
    in.Fail();
    return {};
}

bool CharSummaryUpgrade3(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    ByteReader in({data, size});
    const auto old = ReadHeader<Header3>(in);
    const uint32_t profession = CharDataGetField(APPEARANCE_PROFESSION, old.character);
    Header header = {
        4, old.map, old.missionWord, old.character, {}, profession == 7 || profession == 8 ? 2u : 1u, old.itemCount, 0};
    std::memcpy(header.guildKey, old.guildKey, sizeof(header.guildKey));
    ByteWriter out(output);
    out.Write(header);
    out.Bytes(in.Bytes(old.itemCount * OLD_ITEM));
    return !in.HasFailed();
}

bool CharSummaryUpgrade4(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    ByteReader in({data, size});
    auto header = ReadHeader<Header>(in);
    header.version = 5;
    header.packed = (header.packed & (FLAG_SHOWS_ALL - 1)) | FLAG_SHOWS_ALL;
    ByteWriter out(output);
    out.Write(header);
    out.Bytes(in.Bytes(header.itemCount * OLD_ITEM));
    return !in.HasFailed();
}

bool CharSummaryUpgrade5(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    ByteReader in({data, size});
    auto header = ReadHeader<Header>(in);
    header.version = 6;
    header.packed &= (FLAG_SHOWS_ALL << 1) - 1;
    ByteWriter out(output);
    out.Write(header);
    for (uint32_t i = 0; i < header.itemCount; ++i)
    {
        out.Bytes(in.Bytes(OLD_ITEM));
        out.U8(0);
    }
    return !in.HasFailed();
}

constexpr DataUpgradeStep UPGRADES[VERSION] = {
    nullptr, nullptr, nullptr, CharSummaryUpgrade3, CharSummaryUpgrade4, CharSummaryUpgrade5};
}

void CharSummaryWrite(const CharSummary& summary, Array<uint8_t>& record)
{
    if (!ED_CHECK(summary.itemCount <= SUMMARY_ITEMS))
        return;
    Header header = {};
    header.version = VERSION;
    header.map = summary.map;
    header.missionWord = summary.missionWord;
    header.character = summary.character;
    std::memcpy(header.guildKey, summary.guildKey, sizeof(header.guildKey));
    header.packed = (summary.chapter & 15u) | (summary.level & 31u) << 4 | (summary.isPvp ? FLAG_PVP : 0u) |
                    (summary.secondProfession & 15u) << 10 | (summary.showsAll ? FLAG_SHOWS_ALL : 0u);
    header.itemCount = static_cast<uint8_t>(summary.itemCount);
    ByteWriter out(record);
    out.Write(header);
    for (uint32_t i = 0; i < summary.itemCount; ++i)
        out.Write(Item{summary.items[i].id, summary.items[i].color, summary.items[i].flags});
}

bool CharSummaryRead(std::span<const uint8_t> record, CharSummary& summary, bool* wasOlder)
{
    ByteReader in(record);
    const uint16_t version = in.U16();
    if (in.HasFailed() || version > VERSION)
        return false;

    if (wasOlder)
        *wasOlder = version < VERSION;
    Array<uint8_t> upgraded;
    if (version < VERSION)
    {
        if (DataUpgrade(static_cast<uint32_t>(record.size()), record.data(), version, VERSION, UPGRADES, nullptr,
                        upgraded) != VERSION)
            return false;
        record = upgraded;
    }

    in = ByteReader(record);
    const auto header = ReadHeader<Header>(in);
    const uint32_t packed = header.packed;
    summary = {};
    summary.character = header.character;
    summary.map = header.map;
    summary.missionWord = header.missionWord;
    std::memcpy(summary.guildKey, header.guildKey, sizeof(header.guildKey));
    summary.chapter = packed & 15;
    summary.level = packed >> 4 & 31;
    summary.secondProfession = packed >> 10 & 15;
    summary.isPvp = packed & FLAG_PVP;
    summary.showsAll = packed & FLAG_SHOWS_ALL;
    summary.itemCount = header.itemCount;
    for (uint32_t i = 0; i < header.itemCount; ++i)
    {
        const Item item = in.Read<Item>();
        summary.items[i] = {item.id, item.color, item.flags};
    }
    return !in.HasFailed();
}
