#include "Picture.h"

#include <cmath>

namespace
{
// How a picture is used inside another one.
struct Look
{
    const Paint* ink = nullptr;
    float scale = 1;        // pixels to a unit
    Point up = {0, -1};     // where the light comes from
    bool isSunken = false, isLit = false, isGrey = false;
};

// Multiplied by its alpha.
struct Pixel
{
    float red = 0, green = 0, blue = 0, alpha = 0;

    void Over(const Pixel& below)
    {
        const float rest = 1 - alpha;
        red += below.red * rest, green += below.green * rest, blue += below.blue * rest, alpha += below.alpha * rest;
    }
};

Pixel ToPixel(const Color& color, float coverage)
{
    const float alpha = color.alpha * coverage;
    return {color.red * alpha, color.green * alpha, color.blue * alpha, alpha};
}

constexpr Color SHADOW = {0.02f, 0.03f, 0.04f};

Color Resolve(const Paint& paint, const Look& look, bool isEdge)
{
    Color color = paint.color;
    float brightness = paint.brightness;
    if (paint.isInk && look.ink)
    {
        color = look.ink->color;
        color.alpha *= paint.color.alpha;
        brightness *= look.ink->brightness;
    }
    color = Brighten(color, brightness);
    if (look.isGrey)
    {
        const float light = 0.3f * color.red + 0.55f * color.green + 0.15f * color.blue;
        // What is off has no edge that calls for attention.
        color = Brighten(Mix(color, {light * 0.95f, light, light * 1.06f, color.alpha}, 0.85f), isEdge ? 0.5f : 0.8f);
    }
    if (look.isLit)
        color = Brighten(Mix(color, {1, 0.95f, 0.8f, color.alpha}, 0.08f), 1.2f);
    if (look.isSunken && !isEdge)
        color = Brighten(color, 0.8f);
    return color;
}

// A point of a picture inside another one, as that one counts.
struct Inner
{
    Point at;
    Point up;
    float scale;     // units of the outer picture to one of the inner
};

Inner ToPicture(const Layer& layer, Size outer, Point at, Point up)
{
    if (layer.isFolded)
    {
        const auto width = static_cast<float>(outer.width), height = static_cast<float>(outer.height);
        if (at.x > width / 2)
            at.x = width - at.x, up.x = -up.x;
        if (at.y > height / 2)
            at.y = height - at.y, up.y = -up.y;
    }
    const Size& size = layer.picture->cell;
    const auto width = static_cast<float>(size.width), height = static_cast<float>(size.height);
    const Box& box = layer.box;
    const float scale = std::min((box.x1 - box.x0) / width, (box.y1 - box.y0) / height);
    const float angle = -layer.turn * 3.14159265f / 180, sine = std::sin(angle), cosine = std::cos(angle);
    const auto turn = [&](Point point)
    {
        const float x = point.x * cosine - point.y * sine;
        return Point{layer.isFlipped ? -x : x, point.x * sine + point.y * cosine};
    };
    at = turn({(at.x - (box.x0 + box.x1) / 2) / scale, (at.y - (box.y0 + box.y1) / 2) / scale});
    return {{at.x + width / 2, at.y + height / 2}, turn(up), scale};
}

// To the filled form; an edge counts as the box that it goes around.
float DistanceTo(const Layer& layer, Point at)
{
    switch (layer.kind)
    {
    case Layer::BOX:
    case Layer::EDGE:
    case Layer::HOLLOW:
    case Layer::HALO:
    case Layer::MIST:
    case Layer::LAND:
        return DistanceToBox(at, layer.box, layer.round);
    case Layer::LINE:
    case Layer::CURVE:
        return layer.path.DistanceToLine(at) - layer.width / 2;
    case Layer::SHAPE:
    case Layer::BLOB:
    case Layer::COAST:
    case Layer::GLYPH:
        return layer.path.DistanceToArea(at) - layer.round;
    case Layer::DOT:
    case Layer::GLOW:
        return DistanceToPie(at, layer.arc);
    case Layer::RING:
        return DistanceToArc(at, layer.arc) - layer.width / 2;
    default:
        return 1e9f;
    }
}

float DistanceToAll(const Cell& cell, Size size, Point at)
{
    float distance = 1e9f;
    for (const Layer& layer : cell)
        if (layer.picture)
        {
            const Inner inner = ToPicture(layer, size, at, {});
            distance =
                std::min(distance, DistanceToAll(layer.picture->cells[0], layer.picture->cell, inner.at) * inner.scale);
        }
        else if (layer.kind != Layer::HOLLOW && layer.kind != Layer::HALO && layer.kind != Layer::MIST &&
                 layer.kind != Layer::GLOW)
            distance = std::min(distance, DistanceTo(layer, at));
    return distance;
}

float Soft(float distance, float size)
{
    const float rest = 1 - std::clamp(distance / size, 0.0f, 1.0f);
    return rest * rest * (3 - 2 * rest);
}

// Points that a layer leaves empty keep a trace of its colour: textures are filtered, and would have dark fringes.
float Coverage(float distance, float scale)
{
    const float pixels = distance * scale;
    return std::max(std::clamp(0.5f - pixels, 0.0f, 1.0f), 1e-6f / (1 + pixels * pixels));
}

// 1 where the form faces the light, -1 where it faces away from it.
float FacesLight(const Layer& layer, Point at, Point up)
{
    constexpr float STEP = 0.25f;
    const Point step = {up.x * STEP, up.y * STEP};
    const float change =
        DistanceTo(layer, {at.x + step.x, at.y + step.y}) - DistanceTo(layer, {at.x - step.x, at.y - step.y});
    return std::clamp(change / (2 * STEP), -1.0f, 1.0f);
}

Pixel PaintCoast(const Layer& layer, Point at, const Look& look)
{
    constexpr float EDGE = 1.2f, SHALLOW = 12;     // farther away, distances are rough
    const float distance = DistanceTo(layer, at);
    const Color land = Resolve(*layer.paint, look, false);
    Pixel pixel = ToPixel(Brighten(land, 0.45f), Coverage(std::abs(distance) - EDGE, look.scale));
    pixel.Over(ToPixel(land, Coverage(distance, look.scale)));
    pixel.Over(ToPixel(Resolve(*layer.below, look, false), 0.7f * Soft(distance, SHALLOW)));
    return pixel;
}

Pixel PaintLayer(const Layer& layer, Point at, const Look& look)
{
    if (layer.kind == Layer::COAST)
        return PaintCoast(layer, at, look);
    const float distance = DistanceTo(layer, at);
    const bool isEdge = layer.kind == Layer::EDGE;
    const Paint ink = {.isInk = true};
    Color color = Resolve(layer.paint.value_or(layer.kind == Layer::HOLLOW ? Paint{SHADOW} : ink), look, isEdge);
    if (layer.below)
    {
        const float share = (at.y - layer.box.y0) / (layer.box.y1 - layer.box.y0);
        color = Mix(color, Resolve(*layer.below, look, isEdge), std::clamp(share, 0.0f, 1.0f));
    }
    switch (layer.kind)
    {
    case Layer::EDGE:
        return ToPixel(Brighten(color, 1 + 0.3f * FacesLight(layer, at, look.up)),
                       Coverage(std::abs(distance + layer.width / 2) - layer.width / 2, look.scale));
    case Layer::HOLLOW:
    {
        // The light comes from above, so more of it is missing there.
        const float depth = -DistanceTo(layer, {at.x, at.y - layer.soft / 4});
        return ToPixel(color, 0.6f * Soft(depth, layer.soft) * Coverage(distance, look.scale));
    }
    case Layer::HALO:
        return ToPixel(color, Soft(std::abs(distance), layer.soft));
    case Layer::MIST:
        return ToPixel(color, Soft(distance, layer.soft));
    case Layer::LAND:
    {
        const float width = layer.box.x1, height = layer.box.y1;
        return ToPixel(PaintLand(layer.land, {at.x / width, at.y / height}, width / height, 1 / (height * look.scale)),
                       Coverage(distance, look.scale));
    }
    case Layer::FIGURE:
    {
        const Bitmap& figure = *layer.figure;
        const float scale = figure.Height() / layer.numbers[2];
        return ToPixel(figure.At({(at.x - layer.numbers[0]) * scale + figure.Width() / 2,
                                  (at.y - layer.numbers[1]) * scale + figure.Height()}),
                       1);
    }
    case Layer::GLOW:
        return ToPixel(color, Soft(distance + layer.arc.radius, layer.arc.radius));
    default:
        if (layer.bevel > 0)
            color = Brighten(color, 1 + 0.4f * FacesLight(layer, at, look.up) * Soft(-distance, layer.bevel));
        return ToPixel(color, Coverage(distance, look.scale));
    }
}

// Light on the upper third, shade on the lower one; nothing changes between them, where pictures are stretched.
void Shine(Pixel& pixel, const Layer& layer, Size size, float y, bool isSunken)
{
    const float strength = layer.numbers.empty() ? 0.3f : layer.numbers[0];
    const auto height = static_cast<float>(size.height), third = std::floor(height / 3);
    const float light = Soft(y, third) - Soft(height - y, third);
    const float factor = 1 + (isSunken ? -strength : strength) * light;
    pixel.red = std::min(pixel.red * factor, pixel.alpha);
    pixel.green = std::min(pixel.green * factor, pixel.alpha);
    pixel.blue = std::min(pixel.blue * factor, pixel.alpha);
}

Pixel PaintCell(const Cell& cell, Size size, Point at, const Look& look);

Pixel PaintPicture(const Layer& layer, Size size, Point at, const Look& outer)
{
    const Inner inner = ToPicture(layer, size, at, outer.up);
    // Nothing of a picture reaches farther than its own size beyond it.
    const auto width = static_cast<float>(layer.picture->cell.width),
               height = static_cast<float>(layer.picture->cell.height);
    if (std::abs(inner.at.x - width / 2) > 1.5f * width || std::abs(inner.at.y - height / 2) > 1.5f * height)
        return {};
    Look look = outer;
    look.up = inner.up;
    Paint ink;
    if (layer.paint)
    {
        ink = *layer.paint;
        if (ink.isInk && outer.ink)
        {
            ink.color = outer.ink->color;
            ink.brightness *= outer.ink->brightness;
        }
        look.ink = &ink;
    }
    look.scale *= inner.scale;
    look.isSunken |= layer.isSunken;
    look.isLit |= layer.isLit;
    look.isGrey |= layer.isGrey;
    return PaintCell(layer.picture->cells[0], layer.picture->cell, inner.at, look);
}

Pixel PaintCell(const Cell& cell, Size size, Point at, const Look& look)
{
    Pixel pixel;
    for (const Layer& layer : cell)
    {
        if (layer.kind == Layer::SHINE)
            Shine(pixel, layer, size, at.y, look.isSunken);
        else if (layer.kind != Layer::RIM && layer.kind != Layer::SHADOW)
        {
            Pixel top = layer.picture ? PaintPicture(layer, size, at, look) : PaintLayer(layer, at, look);
            top.Over(pixel);
            pixel = top;
        }
    }
    constexpr float OPAQUE = 0.998f;     // nothing below is seen
    for (const Layer& layer : cell)
        if (layer.kind == Layer::RIM && pixel.alpha < OPAQUE)
        {
            const Color color = layer.paint ? Resolve(*layer.paint, look, false) : SHADOW;
            pixel.Over(ToPixel(color, Coverage(DistanceToAll(cell, size, at) - layer.numbers[0], look.scale)));
        }
    for (const Layer& layer : cell)
        if (layer.kind == Layer::SHADOW && pixel.alpha < OPAQUE)
        {
            const float soft = layer.numbers[0], distance = DistanceToAll(cell, size, at);
            const float toCaster = DistanceToAll(cell, size, {at.x, at.y - soft / 4});
            // None inside, where pictures may be open.
            const float outside = std::clamp(1.5f + distance * look.scale, 0.0f, 1.0f);
            pixel.Over(ToPixel(layer.paint ? Resolve(*layer.paint, look, false) : SHADOW,
                               0.55f * outside * Soft(toCaster, soft)));
        }
    return pixel;
}
}

Color PaintPoint(const Cell& cell, Size size, Point at)
{
    const Pixel pixel = PaintCell(cell, size, at, {});
    if (pixel.alpha <= 0)
        return {0, 0, 0, 0};
    return {pixel.red / pixel.alpha, pixel.green / pixel.alpha, pixel.blue / pixel.alpha, pixel.alpha};
}
