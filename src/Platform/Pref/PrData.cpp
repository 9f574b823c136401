// Records that the servers keep.
//
// A record is its version and then sections, {letter, body length, body}. Ids, not rows, name the values in it.

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/BitIo.h"
#include "Base/rtl/Math.h"
#include "Platform/Pref/PrDataUpgrade.h"
#include "Platform/Pref/PrInt.h"
#include "Platform/Pref/PrRecord.h"

#include <algorithm>
#include <bit>
#include <vector>

namespace
{
constexpr uint16_t ACCOUNT_VERSION = 8;
constexpr uint16_t CHARACTER_VERSION = 5;
constexpr size_t MAX_RECORD_SIZE = 1024;      // that the authentication server takes
constexpr uint32_t MAX_STORED_TEXT = 254;     // characters: the count byte includes the terminator

uint16_t VersionOf(PrGroup group)
{
    return group == PrGroup::ACCOUNT ? ACCOUNT_VERSION : CHARACTER_VERSION;
}

// ------------------------------------------------------------------------------------------------ id masks

// A set of storage ids, in whole 32-bit words.
class IdMask
{
public:
    void Set(uint32_t id)
    {
        if (id / 8 >= m_bytes.size())
            m_bytes.resize((id / 32 + 1) * 4);
        m_bytes[id / 8] |= static_cast<uint8_t>(1 << id % 8);
    }
    void ResizeLike(const IdMask& other) { m_bytes.resize(other.m_bytes.size()); }
    const std::vector<uint8_t>& Bytes() const { return m_bytes; }

private:
    std::vector<uint8_t> m_bytes;
};

bool IsSet(std::span<const uint8_t> mask, uint32_t bit)
{
    return bit / 8 < mask.size() && mask[bit / 8] >> bit % 8 & 1;
}

// Calls the procedure with each id of the mask, ascending, for as long as it answers true. False when it stopped.
template <typename Visit>
bool ForEachId(std::span<const uint8_t> mask, Visit&& visit)
{
    for (uint32_t id = 0; id < mask.size() * 8; ++id)
        if (IsSet(mask, id) && !visit(id))
            return false;
    return true;
}

// ------------------------------------------------------------------------------------------------ reading
// Each reads one section and answers whether all of it was there; what came before the damage counts.

bool ReadFlags(PrGroup group, ByteReader& in)
{
    const uint8_t size = in.U8();
    const std::span<const uint8_t> ids = in.Bytes(size);
    const std::span<const uint8_t> values = in.Bytes(size);
    if (in.HasFailed())
        return false;
    return ForEachId(ids,
                     [&](uint32_t id)
                     {
                         const PrFlag row = PrConstFindFlagById(id);
                         if (row < PR_FLAG_COUNT && PrConstGetFlag(row)->group == group)
                             PrStoreFlag(row, IsSet(values, id), PrSave::NO);
                         return true;
                     });
}

// Older records hold the lowest eight bits of the first actions that a byte has no room for. None is taken for a key, as no key
// stands for another one.
uint32_t ReadAction(uint8_t index, uint8_t value)
{
    constexpr uint32_t CUT_ACTIONS = 6;
    return value < CUT_ACTIONS && value != index ? PR_FIRST_ACTION_ABOVE + value : PrActionFromByte(value);
}

// What players can choose: an action, or that the key does nothing. A map in which keys stand for others would leave none for
// the actions, at each log-in.
bool CanStandFor(uint8_t index, uint32_t action)
{
    constexpr uint32_t NO_KEY = PR_KEY_COUNT - 1;
    return action < PR_FIRST_ACTION ? action == index || action == NO_KEY : action < g_prServices.actionEnd;
}

bool ReadKeys(PrGroup group, ByteReader& in)
{
    uint32_t keys[PR_KEY_COUNT];
    std::copy_n(PrGetKeyMap(), PR_KEY_COUNT, keys);
    bool ok = true;
    for (uint8_t left = in.U8(); left != 0 && ok; --left)
    {
        const uint8_t index = in.U8();
        const uint8_t value = in.U8();
        ok = !in.HasFailed() && index < PR_KEY_COUNT;
        if (const uint32_t action = ReadAction(index, value); ok && CanStandFor(index, action))
            keys[index] = action;
    }
    if (group == PrGroup::ACCOUNT)
        PrStoreKeyMap(keys, PrSave::NO);
    return ok && !in.HasFailed();
}

bool ReadStrings(PrGroup group, ByteReader& in)
{
    for (PrString row{}; (row = PrNextStringOfGroup(group, row)) < PR_STRING_COUNT; ++row)
    {
        const uint8_t count = in.U8();
        char16_t text[PR_STRING_LENGTH]{};
        for (uint32_t i = 0; i < count; ++i)
            text[i] = static_cast<char16_t>(in.U16());
        if (in.HasFailed())
            return false;
        if (count != 0)
            PrStoreString(row, text, PrSave::NO);
    }
    return true;
}

bool ReadNumbers(PrGroup group, ByteReader& in)
{
    const std::span<const uint8_t> ids = in.Bytes(in.U8());
    if (in.HasFailed())
        return false;
    BitReader bits(in.Rest());
    const bool ok = ForEachId(ids,
                              [&](uint32_t id)
                              {
                                  const uint32_t width = 4u << bits.Read(2);
                                  const uint32_t stored = bits.Read(width);
                                  if (bits.Failed())
                                      return false;
                                  const PrNumber row = PrConstFindNumberById(id);
                                  if (row < PR_NUMBER_COUNT && PrConstGetNumber(row)->group == group)
                                      PrStoreNumber(row, PrStoredToClient(row, stored), PrSave::NO);
                                  return true;
                              });
    in.Bytes(bits.BytesUsed());
    return ok;
}

// Two edges, of which the window keeps its distance to one or to none.
struct EdgePair
{
    float low;     // left or top
    float high;
};

EdgePair ReadPair(ByteReader& in, bool isShort, bool atLow, bool atHigh)
{
    const int32_t place = isShort ? static_cast<int8_t>(in.U8()) : static_cast<int16_t>(in.U16());
    const int32_t extent = isShort ? in.U8() : static_cast<int16_t>(in.U16());
    const float a = static_cast<float>(place);
    const float b = static_cast<float>(extent);
    if (atLow)
        return {a, b + a};
    return atHigh ? EdgePair{b + a, a} : EdgePair{a, b - a};
}

// A window that is hidden where it is by default is stored without a place.
bool HasPlace(const PrWindowPlacement& placement)
{
    return placement.flags & ~uint32_t{PR_PLACEMENT_VISIBLE} || placement.left != 0 || placement.top != 0 ||
           placement.right != 0 || placement.bottom != 0;
}

bool ReadPlacements(PrGroup group, ByteReader& in)
{
    const std::span<const uint8_t> ids = in.Bytes(in.U8());
    return ForEachId(
               ids,
               [&](uint32_t id)
               {
                   const uint8_t packed = in.U8();
                   const uint32_t flags = PrUnpackPlacementFlags(packed);
                   const EdgePair horizontal = ReadPair(in, packed & PR_PACKED_SHORT_HORIZONTAL,
                                                        flags & PR_PLACEMENT_LEFT, flags & PR_PLACEMENT_RIGHT);
                   const EdgePair vertical = ReadPair(in, packed & PR_PACKED_SHORT_VERTICAL, flags & PR_PLACEMENT_TOP,
                                                      flags & PR_PLACEMENT_BOTTOM);
                   if (in.HasFailed())
                       return false;
                   PrWindowPlacement placement = {flags, horizontal.low, vertical.low, horizontal.high, vertical.high};
                   if (!HasPlace(placement))
                       placement.flags |= PR_PLACEMENT_DEFAULT;
                   const PrWindow row = PrConstFindPlacementById(id);
                   if (row < PR_WINDOW_COUNT && PrConstGetPlacement(row)->group == group)
                       PrStorePlacement(row, placement, PrSave::NO);
                   return true;
               }) &&
           !in.HasFailed();
}

bool ReadSections(PrGroup group, ByteReader& in)
{
    while (in.Left())
    {
        const uint8_t letter = in.U8();
        const uint16_t length = in.U16();
        bool ok = !in.HasFailed();
        switch (ok ? letter : 0)
        {
        case 'f':
            ok = ReadFlags(group, in);
            break;
        case 'k':
            ok = ReadKeys(group, in);
            break;
        case 's':
            ok = ReadStrings(group, in);
            break;
        case 'v':
            ok = ReadNumbers(group, in);
            break;
        case 'w':
            ok = ReadPlacements(group, in);
            break;
        default:     // of a later version
            in.Bytes(length);
            ok = !in.HasFailed();
        }
        if (!ok)
            return false;
    }
    return true;
}

// Windows whose meaning changed after a version lose the place that it stored.
void ResetChangedPlacements(uint16_t storedVersion)
{
    constexpr struct
    {
        uint16_t version;
        PrWindow window;
    } CHANGED[] = {{4, PR_WINDOW_OBSERVE_AUTO},
                   {4, PR_WINDOW_DECK_BUILDER},
                   {5, PR_WINDOW_COMPASS},
                   {6, PR_WINDOW_PARTY_SEARCH},
                   {7, PR_WINDOW_TOURNAMENT}};
    for (const auto& changed : CHANGED)
        if (changed.version == storedVersion)
            PrStorePlacement(changed.window, PrGetDefaultPlacement(changed.window), PrSave::NO);
}

// ------------------------------------------------------------------------------------------------ writing

void WriteFlags(PrGroup group, ByteWriter& out)
{
    IdMask ids;
    IdMask values;
    for (PrFlag row{}; (row = PrNextFlagOfGroup(group, row)) < PR_FLAG_COUNT; ++row)
    {
        ids.Set(PrConstGetFlag(row)->id);
        if (PrGetFlag(row))
            values.Set(PrConstGetFlag(row)->id);
    }
    values.ResizeLike(ids);
    out.U8(static_cast<uint8_t>(ids.Bytes().size()));
    out.Bytes(ids.Bytes());
    out.Bytes(values.Bytes());
}

void WriteKeys(PrGroup, ByteWriter& out)
{
    const uint32_t* keys = PrGetKeyMap();
    const uint32_t* byDefault = PrGetDefaultKeyMap();
    const size_t start = out.Position();
    uint8_t count = 0;
    out.U8(0);
    for (uint32_t i = 0; i < PR_KEY_COUNT; ++i)
        if (keys[i] != byDefault[i])
        {
            out.U8(static_cast<uint8_t>(i));
            out.U8(PrActionToByte(keys[i]));
            ++count;
        }
    out.Put(start, count);
}

void WriteStrings(PrGroup group, ByteWriter& out)
{
    for (PrString row{}; (row = PrNextStringOfGroup(group, row)) < PR_STRING_COUNT; ++row)
    {
        const std::u16string_view text = std::u16string_view(PrGetString(row)).substr(0, MAX_STORED_TEXT);
        out.U8(static_cast<uint8_t>(text.size() + 1));
        for (const char16_t unit : text)
            out.U16(unit);
        out.U16(0);
    }
}

void WriteNumbers(PrGroup group, ByteWriter& out)
{
    std::vector<std::pair<uint32_t, uint32_t>> codes;     // by id, as the mask lists them
    IdMask ids;
    for (PrNumber row{}; (row = PrNextNumberOfGroup(group, row)) < PR_NUMBER_COUNT; ++row)
    {
        ids.Set(PrConstGetNumber(row)->id);
        codes.emplace_back(PrConstGetNumber(row)->id, PrGetStoredCode(row));
    }
    std::sort(codes.begin(), codes.end());
    out.U8(static_cast<uint8_t>(ids.Bytes().size()));
    out.Bytes(ids.Bytes());

    Array<uint8_t> packed;
    BitWriter bits(packed);
    for (const auto& [id, code] : codes)
    {
        // The smallest width of 4, 8, 16 and 32 whose top bit stays clear.
        uint32_t width = 0;
        while (width < 3 && static_cast<uint32_t>(std::bit_width(code)) >= 4u << width)
            ++width;
        bits.Write(2, width);
        bits.Write(4u << width, code);
    }
    bits.Flush();
    out.Bytes({packed.Data(), packed.Count()});
}

struct StoredPair
{
    int32_t place;
    int32_t extent;
    bool isShort;
};

StoredPair StorePair(float lowEdge, float highEdge, bool atLow, bool atHigh)
{
    constexpr int32_t MOST = INT16_MAX;
    const int32_t low = std::clamp(MathRoundToInt(lowEdge), -MOST, MOST);
    const int32_t high = std::clamp(MathRoundToInt(highEdge), -MOST, MOST);
    const int32_t place = !atLow && atHigh ? high : low;
    int32_t extent = atLow ? high - low : atHigh ? low - high : low + high;
    if (static_cast<int16_t>(extent) < 0)
        extent = 0;
    return {place, extent, extent < 255 && place >= -126 && place <= 126};
}

void WritePair(ByteWriter& out, const StoredPair& pair)
{
    if (pair.isShort)
    {
        out.U8(static_cast<uint8_t>(pair.place));
        out.U8(static_cast<uint8_t>(pair.extent));
    }
    else
    {
        out.U16(static_cast<uint16_t>(pair.place));
        out.U16(static_cast<uint16_t>(pair.extent));
    }
}

void WritePlacement(ByteWriter& out, const PrWindowPlacement& placement)
{
    const StoredPair horizontal = StorePair(placement.left, placement.right, placement.flags & PR_PLACEMENT_LEFT,
                                            placement.flags & PR_PLACEMENT_RIGHT);
    const StoredPair vertical = StorePair(placement.top, placement.bottom, placement.flags & PR_PLACEMENT_TOP,
                                          placement.flags & PR_PLACEMENT_BOTTOM);
    out.U8(static_cast<uint8_t>(PrPackPlacementFlags(placement.flags) |
                                (horizontal.isShort ? PR_PACKED_SHORT_HORIZONTAL : 0) |
                                (vertical.isShort ? PR_PACKED_SHORT_VERTICAL : 0)));
    WritePair(out, horizontal);
    WritePair(out, vertical);
}

void WritePlacements(PrGroup group, ByteWriter& out)
{
    std::vector<std::pair<uint32_t, PrWindow>> rows;     // by id
    for (PrWindow row{}; (row = PrNextPlacementOfGroup(group, row)) < PR_WINDOW_COUNT; ++row)
    {
        constexpr uint32_t UNTOUCHED = PR_PLACEMENT_VISIBLE | PR_PLACEMENT_DEFAULT;
        PrWindowPlacement placement;
        PrGetWindowPlacement(row, &placement);
        const PrPlacementDef& described = *PrConstGetPlacement(row);
        if ((placement.flags & UNTOUCHED) != UNTOUCHED || !described.visibleByDefault)
            rows.emplace_back(described.id, row);
    }
    std::sort(rows.begin(), rows.end());

    // Windows that the server's record has no room for start at their default place.
    constexpr size_t MAX_MASK_SIZE = 16;
    IdMask ids;
    std::vector<uint8_t> entries;
    ByteWriter entry(entries);
    for (const auto& [id, row] : rows)
    {
        PrWindowPlacement placement;
        PrGetWindowPlacement(row, &placement);
        const size_t before = entries.size();
        WritePlacement(entry, placement);
        if (out.Position() + 1 + MAX_MASK_SIZE + entries.size() > MAX_RECORD_SIZE)
        {
            entries.resize(before);
            break;
        }
        ids.Set(id);
    }
    out.U8(static_cast<uint8_t>(ids.Bytes().size()));
    out.Bytes(ids.Bytes());
    out.Bytes(entries);
}
}

void PrDataLoad(PrGroup group, uint32_t size, const void* data)
{
    if (!ED_CHECK(group == PrGroup::ACCOUNT || group == PrGroup::CHARACTER))
        return;
    const uint16_t current = VersionOf(group);
    ByteReader in({static_cast<const uint8_t*>(data), data ? size : 0});
    const uint16_t version = in.U16();
    if (in.HasFailed() || version > current)
        return;

    Array<uint8_t> upgraded;
    if (version < current)
    {
        if (PrDataUpgrade(group, {static_cast<const uint8_t*>(data), size}, version, current, upgraded) != current)
            return;
        in = ByteReader({upgraded.Data(), upgraded.Count()});
        if (!ED_CHECK(in.U16() == current))
            return;
    }
    if (ReadSections(group, in) && group == PrGroup::ACCOUNT)
        ResetChangedPlacements(version);
}

bool PrDataSave(PrGroup group)
{
    if (!ED_CHECK(group == PrGroup::ACCOUNT || group == PrGroup::CHARACTER))
        return true;
    constexpr struct
    {
        char letter;
        bool ofAccountOnly;
        void (*write)(PrGroup group, ByteWriter& out);
    } SECTIONS[] = {
        {'f', false, WriteFlags},   {'k', true, WriteKeys},        {'s', false, WriteStrings},
        {'v', false, WriteNumbers}, {'w', false, WritePlacements},
    };
    std::vector<uint8_t> record;
    ByteWriter out(record);
    out.U16(VersionOf(group));
    for (const auto& section : SECTIONS)
    {
        if (section.ofAccountOnly && group != PrGroup::ACCOUNT)
            continue;
        const size_t start = PrBeginSection(out, section.letter);
        section.write(group, out);
        PrEndSection(out, start);
    }

    const auto store = group == PrGroup::ACCOUNT ? g_prServices.storeAccountSettings : g_prServices.sendCharacterPrefs;
    return !store || store(static_cast<uint32_t>(record.size()), record.data());
}
