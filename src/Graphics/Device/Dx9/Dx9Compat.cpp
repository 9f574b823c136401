#include "Base/rtl/Str.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Win/System.h"

#include <iterator>

namespace
{
struct Maker
{
    uint32_t vendorId;
    uint32_t maker;
    const char16_t* name;
};
constexpr Maker MAKERS[] = {
    {0x121A, 1, u""},       {0x3D3D, 2, u"3dlabs"}, {0x1002, 3, u"ati"}, {0x8086, 4, u"intel"}, {0x102B, 5, u"matrox"},
    {0x10DE, 6, u"nvidia"}, {0x12D2, 6, u"nvidia"}, {0x5333, 7, u""},    {0x1039, 8, u"sis"},   {0x1023, 9, u""},
};

struct Chip
{
    uint32_t vendorId;
    uint32_t firstDevice;
    uint32_t lastDevice;
    uint32_t chip;
};

struct ChipValues
{
    uint32_t chip;
    uint32_t value19;
    uint32_t value20;
};

// The low words of GetVersion: major version, then minor.
constexpr uint32_t SYSTEMS[] = {0x0004, 0x0A04, 0x5A04, 0x0005, 0x0105, 0x0006};

constexpr uint64_t Version(uint64_t a, uint64_t b, uint64_t c, uint64_t d)
{
    return a << 48 | b << 32 | c << 16 | d;
}
constexpr uint64_t OPEN = UINT64_MAX;

struct DriverRule
{
    uint32_t maker;
    uint32_t chip;
    uint32_t system;
    uint64_t from;
    uint64_t below;
    uint32_t compat;
    bool isOnlyFor9 = false;

    constexpr bool Holds(uint32_t hasMaker, uint32_t hasChip, uint32_t hasSystem, uint64_t version) const
    {
        const auto fits = [](uint32_t wanted, uint32_t has) { return wanted == 0 || wanted == has; };
        return fits(maker, hasMaker) && fits(chip, hasChip) && fits(system, hasSystem) && version >= from &&
               version < below;
    }
};

#include "Graphics/Device/Dx9/Dx9Chips.inc"

// Numbered from 1; 0 for a system that no rule names. Those after the last one have its kind of drivers.
uint32_t FindSystem()
{
    constexpr uint32_t LAST = SYSTEMS[std::size(SYSTEMS) - 1];
    const uint32_t major = GetVersion() & 0xFF;
    const uint32_t version = major >= LAST ? LAST : GetVersion() & 0xFFFF;
    for (uint32_t i = 0; i < std::size(SYSTEMS); ++i)
        if (SYSTEMS[i] == version)
            return i + 1;
    return 0;
}

uint32_t FindChip(uint32_t vendorId, uint32_t deviceId)
{
    for (const Chip& row : CHIPS)
        if (row.vendorId == vendorId && row.firstDevice <= deviceId && deviceId <= row.lastDevice)
            return row.chip;
    return 0;
}
}

void Dx9CompatDetect(IDirect3D9* root, Dx9Adapter& adapter)
{
    adapter.compat = 0;
    adapter.value19 = adapter.value20 = g_dx9Version->unknownValue;
    const bool is9 = g_dx9Version->number == 9;
    if (adapter.type != D3DDEVTYPE_HAL)
        return;

    D3DADAPTER_IDENTIFIER9 identifier = {};
    Dx9Check(root->GetAdapterIdentifier(adapter.ordinal, 0, &identifier));
    adapter.deviceId = identifier.DeviceId;
    adapter.vendorId = identifier.VendorId;

    uint32_t maker = 0;
    for (const Maker& row : MAKERS)
        if (row.vendorId == adapter.vendorId)
        {
            maker = row.maker;
            StrCopyW(adapter.vendor, row.name, DX9_VENDOR_NAME_SIZE);
        }
    const uint32_t chip = FindChip(adapter.vendorId, adapter.deviceId);
    const uint32_t system = FindSystem();
    for (const DriverRule& rule : DRIVER_RULES)
        if ((is9 || !rule.isOnlyFor9) &&
            rule.Holds(maker, chip, system, static_cast<uint64_t>(identifier.DriverVersion.QuadPart)))
            adapter.compat |= rule.compat;
    // Planes in clip space are worth nothing to hardware, so the projection carries them everywhere.
    if (is9)
        adapter.compat |= DX9_CLIP_IN_PROJECTION;

    for (const ChipValues& row : CHIP_VALUES)
        if (row.chip == chip)
        {
            adapter.value19 = row.value19;
            adapter.value20 = row.value20;
        }
}
