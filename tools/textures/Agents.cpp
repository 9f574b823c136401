#include "Agents.h"

#include "../Support/Noise.h"
#include "Save.h"

#include <cmath>
#include <cstdio>

namespace
{
constexpr FileId BLOB{9087}, BAR{95099}, MARKER{104587}, FOOTPRINTS{87548}, LIT_FOOTPRINTS{191423};

// --- Shapes, by the distance to their edge in pixels, which is below 0 inside ---

float BoxDistance(const Vec2& from, const Vec2& half, float corner)
{
    const float x = std::abs(from.x) - half.x + corner, y = std::abs(from.y) - half.y + corner;
    return std::hypot(std::max(x, 0.0f), std::max(y, 0.0f)) + std::min(std::max(x, y), 0.0f) - corner;
}

// One that points down.
float ArrowDistance(const Vec2& from, float size)
{
    const float side = std::abs(from.x) * 0.87f + from.y * 0.5f;
    return std::max(side, -from.y) - size;
}

float Inside(float distance)
{
    return std::clamp(0.5f - distance, 0.0f, 1.0f);
}

Color WithAlpha(Color color, float alpha)
{
    color.alpha *= alpha;
    return color;
}

Color Grey(float value)
{
    return {value, value, value};
}

// --- The bar over a head: its frame, that of who is chosen, the full and the empty part ---

struct BarColors
{
    Color edge, chosen, empty;
};
Color PaintBar(const Vec2& place, const BarColors& colors)
{
    constexpr float WIDTH = 256, ROW = 32, CORNER = 6, FRAME = 3;
    const float y = place.y * 128;
    const int row = static_cast<int>(y / ROW);
    const Vec2 from = {(place.x - 0.5f) * WIDTH, y - (static_cast<float>(row) + 0.5f) * ROW};
    const float distance = BoxDistance(from, {126, 14}, CORNER);
    const float edge = Inside(std::abs(distance + FRAME / 2) - FRAME / 2);
    if (row < 2)
        return WithAlpha(row ? colors.chosen : colors.edge, edge);
    const float light = 0.86f - from.y / ROW * 0.3f;     // from above
    return WithAlpha(row == 2 ? Grey(light) : colors.empty, Inside(distance));
}

// --- The marker of the target: its edge, and its body, which is tinted ---

Color PaintMarker(const Vec2& place, const Color& edge)
{
    constexpr float SIDE = 64, SIZE = 14, FRAME = 4;
    const bool isBody = place.x >= 0.5f;
    const Vec2 from = {(std::fmod(place.x * 2, 1.0f) - 0.5f) * SIDE, place.y * SIDE - 22};
    const float distance = ArrowDistance(from, SIZE);
    if (isBody)
        return WithAlpha(Grey(0.9f - from.y / SIDE * 0.4f), Inside(distance));
    return WithAlpha(edge, Inside(std::abs(distance - FRAME / 2) - FRAME / 2));
}

// --- Footprints: four beside each other, of two kinds of shoes, and lighter ones above deeper ones ---

constexpr ImgSize FOOTPRINT_SIZE = {256, 128};
constexpr float FOOT_LENGTH = 14;     // units that a print covers; it is half as wide

// How deep the ground is there, from 0 to 1; a little below 0 where it was pressed aside.
float FootDepth(const Vec2& place)
{
    const int column = static_cast<int>(place.x * 4);
    const Vec2 at = {(std::fmod(place.x * 4, 1.0f) - 0.5f) * FOOT_LENGTH / 2,
                     (std::fmod(place.y * 2, 1.0f) - 0.5f) * FOOT_LENGTH};
    const float slim = column < 2 ? 1 : 0.85f, turn = column % 2 ? 0.12f : -0.05f;
    const auto part = [&](const Vec2& centre, const Vec2& radius)
    {
        const Vec2 from = {(at.x - centre.x - turn * at.y) / (radius.x * slim), (at.y - centre.y) / radius.y};
        return std::hypot(from.x, from.y) - 1;
    };
    const float ragged = 0.14f * Billows(at * 1.3f, static_cast<uint32_t>(column) + 50, 2);
    const float distance = std::min(part({0.15f, -2}, {1.75f, 3.3f}), part({0, 3.9f}, {1.3f, 1.6f})) + ragged;
    const float rim = SmoothStep(0.5f, 0.2f, distance) * SmoothStep(-0.05f, 0.2f, distance);
    return SmoothStep(0.08f, -0.22f, distance) - 0.25f * rim;
}

// What lies below is multiplied by it, twice.
Color PaintFootprint(const Vec2& place)
{
    const float strength = place.y < 0.5f ? 0.2f : 0.12f;
    return Grey(0.5f - strength * FootDepth(place));
}

// Which way the ground leans there; and, as its alpha, how bright it is.
Color PaintFootNormal(const Vec2& place)
{
    constexpr float STEP = 1.0f / 256;
    const float steep = place.y < 0.5f ? 0.35f : 0.6f;
    const auto depth = [&](float x, float y) { return FootDepth({place.x + x * STEP, place.y + y * STEP * 2}); };
    const float x = (depth(1, 0) - depth(-1, 0)) * steep, y = (depth(0, 1) - depth(0, -1)) * steep;
    const float length = std::hypot(x, y, 1.0f);
    return {0.5f + x / length / 2, 0.5f + y / length / 2, 0.5f + 1 / length / 2,
            1 - 0.22f * std::max(FootDepth(place), 0.0f)};
}
}

bool MakeAgentTextures(const Palette& palette, const std::string& folder)
{
    const Color *shadow = palette.Find("shadow"), *brass = palette.Find("brass.light"), *dark = palette.Find("slate");
    if (!shadow || !brass || !dark)
    {
        std::fputs("textures: the palette lacks a colour of bars\n", stderr);
        return false;
    }
    const BarColors colors = {*shadow, *brass, WithAlpha(*dark, 0.8f)};
    const auto blob = [](const Vec2& place)
    { return Grey(SmoothStep(0.5f, 0.15f, std::hypot(place.x - 0.5f, place.y - 0.5f))); };
    return SavePainted({64, 64}, BLOB, folder, blob) &&
           SavePainted({256, 128}, BAR, folder, [&](const Vec2& place) { return PaintBar(place, colors); }) &&
           SavePainted({128, 64}, MARKER, folder, [&](const Vec2& place) { return PaintMarker(place, *shadow); }) &&
           SavePainted(FOOTPRINT_SIZE, FOOTPRINTS, folder, PaintFootprint) &&
           SavePainted(FOOTPRINT_SIZE, LIT_FOOTPRINTS, folder, PaintFootNormal);
}
