// Models as data/models describes them. A line is one of
//
//     model  NAME ID radius R height H     begins a model; its texture has the id 5000 higher
//     bone   NAME PARENT|- X,Y,Z           x to the right, y forward, z up
//     point  ID BONE X,Y,Z                 where others are attached
//     tube   COLOR SIDES BONES X,Y,Z RADIUS[,RADIUS] ...     rings, which follow up to four bones: hips+hips+chest
//     ball   COLOR BONE X,Y,Z RX,RY,RZ
//     box    COLOR BONE X,Y,Z RX,RY,RZ [TAPER]     half its size; the top is that much smaller
//     paint  COLOR X,Y,Z RX,RY,RZ          colours whatever lies in such a ball
//     move   NAME SECONDS [half] [once]    a movement, whose keys follow: 25% BONE AXIS VALUE ... event KEY ...
//
// What belongs to bones whose names end in .l has its mirror image, with .r; in a ring, leg.? is the leg of either side. Axes are x, y and z, in degrees, and right, on
// and up, in units. With "half" each key is mirrored half the time later.
#pragma once

#include "../pictures/Color.h"

#include "Base/rtl/RtlMath.h"

#include <array>
#include <string>
#include <vector>

struct Bone
{
    std::string name;
    int parent;     // -1: none
    Vec3 pivot;
};

struct Point
{
    uint32_t id;
    uint32_t bone;
    Vec3 position;
};

struct Ring
{
    std::array<std::vector<uint8_t>, 3> bones;     // of its left, its middle and its right
    Vec3 centre;
    std::array<float, 2> radius;     // to the side, and across
};

enum class Form
{
    TUBE,
    BALL,
    BOX
};
struct Piece
{
    Form form;
    Color color;
    uint32_t sides;
    std::vector<Ring> rings;     // balls and boxes have one
    Vec3 size;
    float taper;
    bool isMirrored;     // of the piece before, with which it shares its place in the texture
};

struct Paint
{
    Color color;
    Vec3 centre;
    Vec3 size;
};

constexpr size_t AXES = 6;     // three turns, three ways
struct MoveKey
{
    float part;     // of the duration
    float value;
};
struct MoveEvent
{
    float part;
    uint8_t key;
};
struct Move
{
    std::string name;
    float seconds;
    bool isMirrored;
    bool isOnce;
    std::vector<std::array<std::vector<MoveKey>, AXES>> bones;
    std::vector<MoveEvent> events;
};

struct Description
{
    std::string name;
    uint32_t id;
    float radius;
    float height;
    std::vector<Bone> bones;     // each behind its parent, and all that hangs on one before its next brother
    std::vector<Point> points;
    std::vector<Piece> pieces;
    std::vector<Paint> paints;
    std::vector<Move> moves;
};

// Says what is wrong, and where, and answers false.
bool ReadDescriptions(const std::string& path, const Palette& palette, std::vector<Description>& models);
