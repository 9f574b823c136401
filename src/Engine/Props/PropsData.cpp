// Reads props, and expands them from how they are shipped.
#include "Engine/Props/PropsInt.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr uint8_t OLD_VERSION = 17, NEW_VERSION = 18;     // they don't differ
constexpr float ANGLE_STEP = 2 * std::numbers::pi_v<float> / 256;
constexpr float LOWEST_SCALE = 1.0f / 128;
constexpr float SCALE_STEP = (2 - LOWEST_SCALE) / 256;

bool ReadHeader(ByteReader& in)
{
    const auto header = in.Read<PropsHeader>();
    return header.magic == PropsHeader().magic && (header.version == OLD_VERSION || header.version == NEW_VERSION);
}

// --- The full form ---

// Whatever comes from here is never checked again.
bool IsSound(const PropFull& stored)
{
    const Vec3 up = stored.up, forward = stored.forward;
    const float scale = stored.scale, radius = stored.radius;
    return MapIsPlace(stored.position) && std::isfinite(up.x + up.y + up.z) &&
           std::isfinite(forward.x + forward.y + forward.z) && scale > 0 && scale < MODEL_SCALE_END && radius >= 0 &&
           radius <= MAP_FURTHEST;
}

bool ReadProps(ByteReader& in, PropSet& set, const MsNames& names)
{
    if (!MsChunkExpect(MsMode::BLOATED, in, PROPS_CHUNK_PROPS))
        return false;
    const uint32_t count = in.U16();
    if (in.HasFailed() || count > in.Left() / sizeof(PropFull))
        return false;
    for (const char16_t* name : names)
        set.infos.push_back({.name = name});
    set.props = std::vector<Prop>(count);
    for (Prop& prop : set.props)
    {
        const auto stored = in.Read<PropFull>();
        in.Skip(stored.footprint * sizeof(Vec2));     // only obstacles are made of it
        if (in.HasFailed() || !names.At(stored.model) || !IsSound(stored))
            return false;
        prop.position = stored.position;
        prop.up = stored.up;
        prop.forward = stored.forward;
        prop.scale = stored.scale;
        prop.flags = stored.flags;
        prop.info = &set.infos[stored.model];
        if (prop.flags & MAP_PROP_ALWAYS_NEAR)
            set.alwaysNear.push_back(&prop);
        set.Place(prop, stored.radius);
    }
    return true;
}

template <typename Record>
bool ReadObstacles(ByteReader& in, uint8_t id, bool keeps, std::vector<Record>& records)
{
    if (!MsChunkExpect(MsMode::BLOATED, in, id))
        return false;
    const uint64_t count = in.U32();
    if (keeps)
        records = in.ReadList<Record>(count);
    else
        in.Skip(count * sizeof(Record));
    return !in.HasFailed();
}

bool ReadIds(ByteReader& in, PropSet& set)
{
    if (!MsChunkExpect(MsMode::BLOATED, in, PROPS_CHUNK_IDS))
        return false;
    set.ids = in.ReadList<PropStoredId>(in.U16());
    for (const PropStoredId& stored : set.ids)
    {
        if (stored.prop >= set.props.size())
            return false;
        Prop& prop = set.props[stored.prop];
        prop.id = stored.id;
        if (!(prop.flags & MAP_PROP_ID_IS_PLAIN))
            prop.flags |= MAP_PROP_HAS_ID;
    }
    std::ranges::stable_sort(set.ids, {}, [](const PropStoredId& stored) { return uint16_t{stored.id}; });
    return !in.HasFailed();
}

bool ReadTextures(ByteReader& in, PropSet& set, const MsNames& names)
{
    if (!MsChunkIsNext(in, PROPS_CHUNK_TEXTURES))
        return true;
    if (!MsChunkExpect(MsMode::BLOATED, in, PROPS_CHUNK_TEXTURES) || in.U8())
        return false;
    for (const PropStoredTexture& stored : in.ReadList<PropStoredTexture>(in.U16()))
    {
        if (stored.prop >= set.props.size())
            return false;
        set.props[stored.prop].texture = names.At(stored.texture);
    }
    return !in.HasFailed();
}

// --- The compact form ---

void SetAxes(PropFull& prop, const PropCompact& stored)
{
    const auto angle = [](uint8_t code) { return static_cast<float>(code) * ANGLE_STEP; };
    const float a = angle(stored.pitch), b = angle(stored.roll), c = angle(stored.turn);
    const float sinA = std::sin(a), cosA = std::cos(a), sinB = std::sin(b), cosB = std::cos(b);
    const float sinC = std::sin(c), cosC = std::cos(c);
    prop.forward = Vec3{sinC * cosB - sinA * sinB * cosC, cosA * cosC, -sinB * sinC - sinA * cosB * cosC};
    prop.up = Vec3{-cosA * sinB, -sinA, -cosA * cosB};
}

bool ReadCompactProps(ByteReader& in, const MsNames& names, std::vector<PropExpanded>& props)
{
    if (!MsChunkExpect(MsMode::STRIPPED, in, PROPS_CHUNK_PROPS))
        return false;
    for (uint32_t count = in.U16(); count && !in.HasFailed(); --count)
    {
        const auto stored = in.Read<PropCompact>();
        PropExpanded& prop = props.emplace_back();
        prop.model = names.At(stored.model);
        prop.stored = {.model = stored.model,
                       .position = stored.position,
                       .scale = static_cast<float>(stored.scale) * SCALE_STEP + LOWEST_SCALE,
                       .flags = stored.flags,
                       .footprint = stored.footprint};
        SetAxes(prop.stored, stored);
        const Vec3 position = stored.position;
        if (!prop.model || !MapIsPlace(position))
            return false;
        for (const auto& [dx, dy] : in.ReadList<std::array<int16_t, 2>>(stored.footprint))
            prop.footprint.push_back({position.x + dx, position.y + dy});
    }
    return !in.HasFailed();
}

void WriteProps(std::span<const PropExpanded> props, ByteWriter& out)
{
    const size_t start = MsChunkBegin(MsMode::BLOATED, PROPS_CHUNK_PROPS, 0, out);
    out.U16(static_cast<uint16_t>(props.size()));
    for (const PropExpanded& prop : props)
    {
        out.Write(prop.stored);
        out.WriteList(prop.footprint);
    }
    MsChunkEnd(MsMode::BLOATED, start, out);
}

template <typename Record>
void WriteObstacles(uint8_t id, const std::vector<Record>& records, ByteWriter& out)
{
    const size_t start = MsChunkBegin(MsMode::BLOATED, id, 0, out);
    out.U32(static_cast<uint32_t>(records.size()));
    out.WriteList(records);
    MsChunkEnd(MsMode::BLOATED, start, out);
}

// Both forms have the same body: bytes before the count, the count, and the records.
bool CopyList(ByteReader& in, uint8_t id, size_t before, size_t recordSize, ByteWriter& out)
{
    if (!MsChunkExpect(MsMode::STRIPPED, in, id))
        return false;
    ByteReader body = in;
    body.Skip(before);
    const size_t size = before + sizeof(uint16_t) + body.U16() * recordSize;
    MsChunkBegin(MsMode::BLOATED, id, static_cast<uint32_t>(size), out);
    out.Bytes(in.Bytes(size));
    return !in.HasFailed();
}

bool CopyTextures(ByteReader& in, ByteWriter& out)
{
    constexpr size_t zero = 1;
    if (!MsChunkIsNext(in, PROPS_CHUNK_TEXTURES))
        return true;
    return in.Left() > zero && in.Rest()[zero] == 0 &&
           CopyList(in, PROPS_CHUNK_TEXTURES, zero, sizeof(PropStoredTexture), out);
}
}

OwnedProps PropsImport(const Rect& map, std::span<const uint8_t> bytes, const MsNames& names, bool keepsObstacles)
{
    OwnedProps set = PropsCreate(map);
    ByteReader in(bytes);
    PropObstacles& obstacles = set->obstacles;
    const bool isSound = ReadHeader(in) && ReadProps(in, *set, names) &&
                         ReadObstacles(in, PROPS_CHUNK_OBSTACLES, keepsObstacles, obstacles.outlines) &&
                         ReadObstacles(in, PROPS_CHUNK_PARTS, keepsObstacles, obstacles.parts) &&
                         ReadObstacles(in, PROPS_CHUNK_SEGMENTS, keepsObstacles, obstacles.segments) &&
                         ReadIds(in, *set) && ReadTextures(in, *set, names) &&
                         MsChunkExpect(MsMode::BLOATED, in, MS_CHUNK_END);
    return isSound ? std::move(set) : nullptr;
}

bool PropsBloat(std::span<const uint8_t> bytes, const MsNames& names, MsProgress& progress, ByteWriter& out)
{
    ByteReader in(bytes);
    std::vector<PropExpanded> props;
    if (!ReadHeader(in) || !ReadCompactProps(in, names, props))
        return false;
    PropObstacles obstacles;
    if (!PropObstaclesDerive(props, progress, obstacles))
        return false;

    out.Write(PropsHeader());
    WriteProps(props, out);
    WriteObstacles(PROPS_CHUNK_OBSTACLES, obstacles.outlines, out);
    WriteObstacles(PROPS_CHUNK_PARTS, obstacles.parts, out);
    WriteObstacles(PROPS_CHUNK_SEGMENTS, obstacles.segments, out);
    if (!CopyList(in, PROPS_CHUNK_IDS, 0, sizeof(PropStoredId), out) || !CopyTextures(in, out) ||
        !MsChunkExpect(MsMode::STRIPPED, in, MS_CHUNK_END))
        return false;
    MsChunkBegin(MsMode::BLOATED, MS_CHUNK_END, 0, out);
    return true;
}
