#include "Ui/Frame/FrInt.h"

#include "Graphics/Core/GrTrans.h"

#include <cmath>

namespace
{
constexpr ImgSize DESIGNED = {792, 536};      // windows as small as this show everything, in pixels
constexpr uint64_t SMALL_DIAGONAL = 1280;     // below it there are a tenth more units
constexpr float SMALL_SCALE = 0.9f;
constexpr float TOLERANCE = 0.01f;                   // of a pixel: so little doesn't reach into the next one
constexpr float DEPTH = 1000, CONTENT_DEPTH = 1;     // of what is drawn flat

ImgSize s_window;     // in pixels
FrArea s_screen = {1024, 768};
float s_pixel = 1;

// The pixels that a rectangle touches. An empty one stays empty.
Rect ToWholePixels(const Rect& rect)
{
    if (rect.x0 >= rect.x1 || rect.y0 >= rect.y1)
        return rect;
    const auto down = [](float value) { return std::floor(value / s_pixel + TOLERANCE) * s_pixel; };
    return {down(rect.x0), down(rect.y0), std::min(FrSnapToPixel(rect.x1), s_screen.width),
            std::min(FrSnapToPixel(rect.y1), s_screen.height)};
}

// Where the corner of the client area becomes the origin.
void BeginDraw(const FrFrame& frame, const Rect& window)
{
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    if (window.x0 < window.x1 && window.y0 < window.y1)
        GrTransOrtho(GR_TRANS_PROJECTION, window, DEPTH);
    const Vec2 origin = FrSnapPointToPixel(FrCornerOf(frame.client));
    GrTransTranslate(GR_TRANS_VIEW, {origin.x, origin.y, CONTENT_DEPTH});
}
}

// --- The screen ---

FrArea FrGetScreenSize()
{
    return s_screen;
}

float FrGetPixelSize()
{
    return s_pixel;
}

void FrSetScreenSize(ImgSize window)
{
    const auto width = static_cast<float>(window.width), height = static_cast<float>(window.height);
    float scale = FrGetTextScale();
    s_screen = {width, height};
    if (window.width < DESIGNED.width || window.height < DESIGNED.height)
    {
        const float part =
            std::min(width / static_cast<float>(DESIGNED.width), height / static_cast<float>(DESIGNED.height));
        if (part > 0)
            s_screen = {width / part, height / part};
    }
    else if (uint64_t{window.width} * window.width + uint64_t{window.height} * window.height <
             SMALL_DIAGONAL * SMALL_DIAGONAL)
        scale *= SMALL_SCALE;
    s_pixel = 1 / scale;
    s_screen = {s_screen.width / scale, s_screen.height / scale};

    if (std::exchange(s_window, window) != window)
        FrBroadcast(FrScreenSizeMsg{});
}

// --- Pixels ---

float FrSnapToPixel(float value)
{
    return std::ceil(value / s_pixel - TOLERANCE) * s_pixel;
}

Vec2 FrSnapPointToPixel(Vec2 point)
{
    return {std::nearbyint(point.x / s_pixel) * s_pixel, std::nearbyint(point.y / s_pixel) * s_pixel};
}

Rect FrGetClipRect(const FrFrame& frame)
{
    if (!frame.parent || frame.style & FR_STYLE_WINDOW)
        return {0, 0, s_screen.width, s_screen.height};
    return ToWholePixels(frame.parent->seen);
}

Rect FrGetSeenRect(const FrFrame& frame)
{
    return ToWholePixels(frame.seen);
}

// --- From one frame to another ---

Vec2 FrPointToScreen(const FrFrame& frame, Vec2 point)
{
    return point + FrCornerOf(frame.client);
}

Vec2 FrPointFromScreen(const FrFrame& frame, Vec2 point)
{
    return point - FrCornerOf(frame.client);
}

Vec2 FrMapPoint(FrameId from, Vec2 point, FrameId to)
{
    const FrFrame *source = FrFind(from), *target = FrFind(to);
    if (!source || !target || !ED_CHECK(source != target))
        return {};
    return FrPointFromScreen(*target, FrPointToScreen(*source, point));
}

Vec2 FrPointToNormalized(const FrFrame& frame, Vec2 point)
{
    const FrArea area = FrAreaOf(frame.client);
    return {area.width > 0 ? point.x / area.width * 2 - 1 : 0, area.height > 0 ? point.y / area.height * 2 - 1 : 0};
}

Vec2 FrPointFromNormalized(FrameId id, Vec2 point)
{
    const FrFrame* frame = FrFind(id);
    if (!frame)
        return {};
    const FrArea area = FrAreaOf(frame->client);
    return {(point.x + 1) * area.width / 2, (point.y + 1) * area.height / 2};
}

// --- Transforms ---

void FrSetViewProjection(FrameId id, float radians, float distance)
{
    const FrFrame* frame = FrFind(id);
    if (!frame || !ED_CHECK(radians > 0 && distance > 0))
        return;
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    const FrArea area = FrAreaOf(frame->seen);
    if (area.width <= 0 || area.height <= 0)
        return;
    const float aspect = area.width / area.height;
    const float half = std::tan(radians / 2) * distance / std::sqrt(aspect * aspect + 1);
    GrTransFrustum(GR_TRANS_PROJECTION, {-aspect * half, -half, aspect * half, half}, distance);
}

void FrBeginDrawClient(const FrFrame& frame)
{
    BeginDraw(frame, FrGetSeenRect(frame));
}

void FrBeginDrawClip(const FrFrame& frame)
{
    BeginDraw(frame, FrGetClipRect(frame));
}
