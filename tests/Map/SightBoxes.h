// Boxes on a map, and what blocks the view there.
#pragma once

#include "../../tools/Support/MapWriter.h"
#include "../Model/ModelFile.h"
#include "Engine/Props/PropsInt.h"

#include <cmath>

constexpr Rect SIGHT_MAP = {-6144, -6144, 6144, 6144};

// A box stands on its place, and may be turned.
struct Box
{
    Vec3 position;
    float turn = 0, scale = 1;
    uint32_t id = 0xFFFFFFFF;
    uint8_t flags = 0;
};
constexpr Vec3 HALF_BOX = {40, 15, 30};

inline Vec3 ForwardOf(const Box& box)
{
    return {std::sin(box.turn), std::cos(box.turn), 0};
}

// The file of its model, with a hull for each kind.
inline std::string BoxModel(std::initializer_list<uint32_t> kinds)
{
    Bytes hulls;
    ByteWriter out(hulls);
    out.U32(1);
    out.U32(static_cast<uint32_t>(kinds.size()));
    for (const uint32_t kind : kinds)
    {
        const GrPlane sides[] = {{1, 0, 0, -HALF_BOX.x},  {-1, 0, 0, -HALF_BOX.x}, {0, 1, 0, -HALF_BOX.y},
                                 {0, -1, 0, -HALF_BOX.y}, {0, 0, 1, -HALF_BOX.z},  {0, 0, -1, -HALF_BOX.z}};
        out.U32(kind);
        out.U32(std::size(sides));
        out.WriteList(std::span<const GrPlane>(sides));
    }
    ChunkedFile file;
    file.Add(MDL_OBSTACLES, hulls);
    return file.Save();
}

// The full form of their sight; empty when it can't be built. Their model is C:\box.mdl.
inline MapBytes ExpandBoxes(std::span<const Box> boxes)
{
    const OwnedProps props = PropsCreate(SIGHT_MAP);
    props->infos.push_back({.name = u"C:\\box.mdl"});
    props->props = std::vector<Prop>(boxes.size());
    for (size_t i = 0; i < boxes.size(); ++i)
    {
        Prop& prop = props->props[i];
        prop.position = boxes[i].position;
        prop.forward = ForwardOf(boxes[i]);
        prop.up = {0, 0, -1};
        prop.scale = boxes[i].scale;
        prop.id = boxes[i].id;
        prop.flags = boxes[i].flags;
        prop.info = &props->infos[0];
    }
    const OwnedZones zones = ZnCreate(SIGHT_MAP);
    MapBytes full;
    ByteWriter out(full);
    return StBloat(SIGHT_MAP, MapJoin(SIGHT_HEADER, MS_CHUNK_END), *props, *zones, out) ? full : MapBytes();
}
