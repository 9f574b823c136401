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
    uint16_t valueF;
    uint32_t valueG;
    uint32_t character;
    uint32_t dropped;
    uint32_t values[4];
    uint8_t itemCount;
};
struct Header     // from version 4 on
{
    uint16_t version;
    uint16_t valueF;
    uint32_t valueG;
    uint32_t character;
    uint32_t values[4];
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
constexpr uint32_t FLAG_C = 1 << 9;
constexpr uint32_t FLAG_E = 1 << 14;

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
        4, old.valueF, old.valueG, old.character, {}, profession == 7 || profession == 8 ? 2u : 1u, old.itemCount, 0};
    std::memcpy(header.values, old.values, sizeof(header.values));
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
    header.packed = (header.packed & (FLAG_E - 1)) | FLAG_E;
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
    header.packed &= (FLAG_E << 1) - 1;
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
    header.valueF = summary.valueF;
    header.valueG = summary.valueG;
    header.character = summary.character;
    std::memcpy(header.values, summary.values, sizeof(header.values));
    header.packed = (summary.valueA & 15u) | (summary.valueB & 31u) << 4 | (summary.flagC ? FLAG_C : 0u) |
                    (summary.valueD & 15u) << 10 | (summary.flagE ? FLAG_E : 0u);
    header.itemCount = static_cast<uint8_t>(summary.itemCount);
    ByteWriter out(record);
    out.Write(header);
    for (uint32_t i = 0; i < summary.itemCount; ++i)
        out.Write(Item{summary.items[i].id, summary.items[i].color, summary.items[i].flags});
}

bool CharSummaryRead(std::span<const uint8_t> record, CharSummary& summary)
{
    ByteReader in(record);
    const uint16_t version = in.U16();
    if (in.HasFailed() || version > VERSION)
        return false;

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
    summary.valueF = header.valueF;
    summary.valueG = header.valueG;
    std::memcpy(summary.values, header.values, sizeof(header.values));
    summary.valueA = packed & 15;
    summary.valueB = packed >> 4 & 31;
    summary.valueD = packed >> 10 & 15;
    summary.flagC = packed & FLAG_C;
    summary.flagE = packed & FLAG_E;
    summary.itemCount = header.itemCount;
    for (uint32_t i = 0; i < header.itemCount; ++i)
    {
        const Item item = in.Read<Item>();
        summary.items[i] = {item.id, item.color, item.flags};
    }
    return !in.HasFailed();
}
