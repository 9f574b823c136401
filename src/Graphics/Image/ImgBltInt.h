// The routines that convert images, each for one pair of formats and one mode. Only the blit modules include this.
#pragma once

#include "Graphics/Image/ImgBlt.h"
#include "Graphics/Image/ImgFamily.h"

// One level of a source and of a destination, which must not overlap. A pitch runs from one row of blocks to the next.
struct ImgBltArea
{
    uint8_t* to;
    const uint32_t* toPalette;
    const uint8_t* toIndexMap;     // of the destination's palette, see ImgPal.h
    size_t toPitch;
    const uint8_t* from;
    const uint32_t* fromPalette;
    size_t fromPitch;
    ImgSize size;     // in pixels
};

using ImgBltRoutine = void (*)(const ImgBltArea& area);

struct ImgBltKey
{
    uint32_t to;
    uint32_t from;
    uint32_t mode;
    uint32_t Hash() const { return (from << 3 | to) << 3 | mode; }
    bool operator==(const ImgBltKey&) const = default;
};

class ImgBlitter : public ImgFamilyMember<ImgBltKey>
{
public:
    ImgBlitter(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode, ImgBltRoutine routine);
    const ImgBltRoutine routine;
};

extern ImgFamily<ImgBltKey> g_imgBlitters;

// The routines for a conversion. With a second one, the first converts into ARGB 8888 and the second from there.
struct ImgBltSteps
{
    ImgBltRoutine first;
    ImgBltRoutine second;
};
ImgBltSteps ImgBltFind(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode, bool samePalette);
