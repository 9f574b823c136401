#include "Platform/Pref/PrDataUpgrade.h"

#include "Base/rtl/DataUpgrade.h"
#include "Platform/Pref/PrRecord.h"

namespace
{
using Bytes = std::span<const uint8_t>;

// Converts one section whose letter was read; false for a letter or a body that the version doesn't have.
using SectionStep = bool (*)(char letter, ByteReader& in, ByteWriter& out);

// Copies the version, raised by one, and converts section after section.
bool ConvertSections(Bytes record, SectionStep convert, Array<uint8_t>& output)
{
    ByteReader in(record);
    ByteWriter out(output);
    out.U16(static_cast<uint16_t>(in.U16() + 1));
    while (in.Left())
        if (!convert(static_cast<char>(in.U8()), in, out) || in.HasFailed())
            return false;
    return !in.HasFailed();
}

// A body of a count and that many pairs of bytes: remapped keys, or the characters of a string.
Bytes ReadPairs(ByteReader& in)
{
    const Bytes rest = in.Rest();
    const uint8_t count = in.U8();
    in.Bytes(count * size_t{2});
    return in.HasFailed() ? Bytes{} : rest.first(1 + count * size_t{2});
}

void CopyPairs(char letter, ByteReader& in, ByteWriter& out)
{
    out.U8(static_cast<uint8_t>(letter));
    out.Bytes(ReadPairs(in));
}

// Early records hold remapped keys, which stay as they are, and flags.
using FlagStep = void (*)(ByteReader& in, ByteWriter& out);
template <FlagStep CONVERT>
bool ConvertFlags(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    return ConvertSections(
        {data, size},
        [](char letter, ByteReader& in, ByteWriter& out)
        {
            if (letter == 'k')
                CopyPairs(letter, in, out);
            else if (letter == 'f')
            {
                out.U8('f');
                CONVERT(in, out);
            }
            return letter == 'k' || letter == 'f';
        },
        output);
}

size_t EntryCoordinates(uint8_t packed)
{
    return 8 - (packed & PR_PACKED_SHORT_HORIZONTAL ? 2 : 0) - (packed & PR_PACKED_SHORT_VERTICAL ? 2 : 0);
}

// Converts the entries of a placement section, each of which the procedure may change.
template <typename Change>
void CopyPlacements(ByteReader& in, ByteWriter& out, Change&& change)
{
    const uint8_t size = in.U8();
    const Bytes ids = in.Bytes(size);
    out.U8(size);
    out.Bytes(ids);
    for (uint32_t id = 0; id < ids.size() * 8 && !in.HasFailed(); ++id)
    {
        if (!(ids[id / 8] >> id % 8 & 1))
            continue;
        const uint8_t packed = in.U8();
        out.U8(change(id, packed));
        out.Bytes(in.Bytes(EntryCoordinates(packed)));
    }
}

bool RaiseVersion(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    ByteReader in({data, size});
    ByteWriter out(output);
    out.U16(static_cast<uint16_t>(in.U16() + 1));
    out.Bytes(in.Rest());
    return !in.HasFailed();
}

// ------------------------------------------------------------------------------------------------ account

void AccountFlags1To2(ByteReader& in, ByteWriter& out)
{
    constexpr uint16_t KNOWN = 0x0078;
    constexpr uint16_t INVERTED = 0x0040;
    out.U16(KNOWN);
    out.U16((in.U16() ^ INVERTED) & KNOWN);
}

void AccountFlags2To3(ByteReader& in, ByteWriter& out)
{
    out.U8(2);
    out.Bytes(in.Bytes(4));
}

bool Account3To4(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    return ConvertSections(
        {data, size},
        [](char letter, ByteReader& in, ByteWriter& out)
        {
            // These windows were shown by default once and no longer are.
            constexpr uint32_t FIRST_HIDDEN = 44;
            constexpr uint32_t LAST_HIDDEN = 72;
            const size_t start = PrBeginSection(out, letter);
            switch (letter)
            {
            case 'f':
            {
                const uint8_t maskSize = in.U8();
                out.U8(maskSize);
                out.Bytes(in.Bytes(maskSize * size_t{2}));
                break;
            }
            case 'k':
            case 's':
                out.Bytes(ReadPairs(in));
                break;
            case 'w':
                CopyPlacements(in, out,
                               [](uint32_t id, uint8_t packed)
                               {
                                   const bool hide = id >= FIRST_HIDDEN && id <= LAST_HIDDEN;
                                   return static_cast<uint8_t>(hide ? packed & ~PR_PACKED_VISIBLE : packed);
                               });
                break;
            default:
                return false;
            }
            PrEndSection(out, start);
            return true;
        },
        output);
}

// ------------------------------------------------------------------------------------------------ character

bool Character2To3(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    ByteReader in({data, size});
    ByteWriter out(output);
    out.U16(static_cast<uint16_t>(in.U16() + 1));
    constexpr uint16_t FLAGS = 7;
    out.U8('f');
    out.U16(static_cast<uint16_t>((in.U8() & FLAGS) << 3));
    if (const size_t pairs = in.Rest().size() / 2; pairs != 0)
    {
        if (pairs > UINT8_MAX)
            return false;
        out.U8('k');
        out.U8(static_cast<uint8_t>(pairs));
        out.Bytes(in.Bytes(pairs * 2));
    }
    return !in.HasFailed();
}

void CharacterFlags3To4(ByteReader& in, ByteWriter& out)
{
    const uint16_t flags = in.U16();
    out.U16(flags);
    out.U16(flags);
}

bool Character4To5(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    return ConvertSections(
        {data, size},
        [](char letter, ByteReader& in, ByteWriter& out)
        {
            Array<uint8_t> rest;
            ByteWriter dropped(rest);
            if (letter == 'f')
            {
                const size_t start = PrBeginSection(out, 'f');
                out.U8(2);
                out.Bytes(in.Bytes(4));
                PrEndSection(out, start);
            }
            else if (letter == 'k')
                ReadPairs(in);
            else if (letter == 'w')
                CopyPlacements(in, dropped, [](uint32_t, uint8_t packed) { return packed; });
            return letter == 'f' || letter == 'k' || letter == 'w';
        },
        output);
}

// Indexed by the version that they start from.
constexpr DataUpgradeStep ACCOUNT_STEPS[] = {nullptr,
                                             ConvertFlags<AccountFlags1To2>,
                                             ConvertFlags<AccountFlags2To3>,
                                             Account3To4,
                                             RaiseVersion,
                                             RaiseVersion,
                                             RaiseVersion,
                                             RaiseVersion};
constexpr DataUpgradeStep CHARACTER_STEPS[] = {nullptr, nullptr, Character2To3, ConvertFlags<CharacterFlags3To4>,
                                               Character4To5};
}

uint32_t PrDataUpgrade(PrGroup group, std::span<const uint8_t> record, uint32_t storedVersion, uint32_t currentVersion,
                       Array<uint8_t>& upgraded)
{
    return DataUpgrade(static_cast<uint32_t>(record.size()), record.data(), storedVersion, currentVersion,
                       group == PrGroup::ACCOUNT ? ACCOUNT_STEPS : CHARACTER_STEPS, nullptr, upgraded);
}
