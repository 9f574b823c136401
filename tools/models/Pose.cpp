#include "Pose.h"

#include <cmath>
#include <numbers>

float Radians(float degrees)
{
    return degrees * std::numbers::pi_v<float> / 180;
}

namespace
{
Turn TurnedBy(float aboutX, float aboutY, float aboutZ)
{
    const auto sine = [](float degrees) { return std::sin(Radians(degrees)); };
    const auto cosine = [](float degrees) { return std::cos(Radians(degrees)); };
    const Turn x = {{1, 0, 0}, {0, cosine(aboutX), sine(aboutX)}, {0, -sine(aboutX), cosine(aboutX)}};
    const Turn y = {{cosine(aboutY), 0, -sine(aboutY)}, {0, 1, 0}, {sine(aboutY), 0, cosine(aboutY)}};
    const Turn z = {{cosine(aboutZ), sine(aboutZ), 0}, {-sine(aboutZ), cosine(aboutZ), 0}, {0, 0, 1}};
    return z * y * x;
}
}

std::vector<Place> FindPose(const Description& model, const Move& move)
{
    std::vector<Place> places;
    for (size_t i = 0; i < model.bones.size(); ++i)
    {
        const Bone& bone = model.bones[i];
        std::array<float, AXES> values{};
        for (size_t axis = 0; axis < AXES; ++axis)
            if (const std::vector<MoveKey>& keys = move.bones[i][axis]; !keys.empty())
                values[axis] = std::ranges::min(keys, {}, &MoveKey::part).value;
        Place place = {TurnedBy(values[0], values[1], values[2]), {}};
        place.way = bone.pivot + Vec3{values[3], values[4], values[5]} - place.turn * bone.pivot;
        if (bone.parent >= 0)
        {
            const Place& parent = places[static_cast<size_t>(bone.parent)];
            place = {parent.turn * place.turn, parent * place.way};
        }
        places.push_back(place);
    }
    return places;
}

void PoseMesh(Mesh& mesh, const std::vector<Place>& places)
{
    size_t first = 0;
    for (const VertexRange& range : mesh.ranges)
    {
        for (size_t i = first; i < first + range.count; ++i)
        {
            Vertex& vertex = mesh.vertices[i];
            Vec3 position, normal;
            for (const uint8_t bone : range.bones)
            {
                position += places[bone] * vertex.position;
                normal += places[bone].turn * vertex.normal;
            }
            vertex.position = position / static_cast<float>(range.bones.size());
            vertex.normal = Unit(normal);
        }
        first += range.count;
    }
}

namespace
{
// What several bones do together, and back again.
Place Mean(const BoneNumbers& bones, const std::vector<Place>& places)
{
    Place mean = {{{}, {}, {}}, {}};
    const float share = 1 / static_cast<float>(bones.size());
    for (const uint8_t bone : bones)
    {
        const Place& place = places[bone];
        mean.turn = {mean.turn.x + place.turn.x * share, mean.turn.y + place.turn.y * share,
                     mean.turn.z + place.turn.z * share};
        mean.way += place.way * share;
    }
    return mean;
}
Turn Inverse(const Turn& turn)
{
    const Vec3 yz = Vec3Cross(turn.y, turn.z), zx = Vec3Cross(turn.z, turn.x), xy = Vec3Cross(turn.x, turn.y);
    const float size = Vec3Dot(turn.x, yz);
    return {Vec3{yz.x, zx.x, xy.x} / size, Vec3{yz.y, zx.y, xy.y} / size, Vec3{yz.z, zx.z, xy.z} / size};
}

void TakeBack(Mesh& mesh, const std::vector<Place>& places)
{
    size_t next = 0;
    for (const VertexRange& range : mesh.ranges)
    {
        const Place mean = Mean(range.bones, places);
        const Turn back = Inverse(mean.turn);
        for (uint16_t i = 0; i < range.count; ++i)
        {
            Vertex& vertex = mesh.vertices[next++];
            vertex.position = back * (vertex.position - mean.way);
            vertex.normal = Unit(back * vertex.normal);
        }
    }
}
}

Shape MakeShapeOf(const Description& model, const Part& part, const ShapeOptions& options)
{
    const auto spread = std::ranges::find(model.moves, SPREAD, &Move::name);
    if (spread == model.moves.end())
        return MakeShape(part, options);
    const std::vector<Place> places = FindPose(model, *spread);
    Part posed = part;
    for (Piece& piece : posed.pieces)
        for (Ring& ring : piece.rings)
            ring.centre = Mean(ring.bones[1], places) * ring.centre;
    Shape shape = MakeShape(posed, options);
    TakeBack(shape.mesh, places);
    TakeBack(shape.skin, places);
    for (Mesh& group : shape.groups)
        TakeBack(group, places);
    for (Sheet& sheet : shape.sheets)
        TakeBack(sheet.mesh, places);
    return shape;
}
