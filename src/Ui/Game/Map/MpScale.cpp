#include "Ui/Game/Map/MpScale.h"

#include <algorithm>
#include <cmath>

MpScale MpScaleFit(const Rect& world, const Rect& screen)
{
    const float width = screen.x1 - screen.x0, height = screen.y1 - screen.y0;
    const float unit = std::max((world.x1 - world.x0) / width, (world.y1 - world.y0) / height);
    const Vec2 middle = {(world.x0 + world.x1) / 2, (world.y0 + world.y1) / 2},
               half = {width * unit / 2, height * unit / 2};
    return {{middle.x - half.x, middle.y - half.y, middle.x + half.x, middle.y + half.y}, screen};
}

MpScale MpScaleEnlarge(const MpScale& scale, Vec2 screen, float factor)
{
    const Vec2 at = scale.ToWorld(screen);
    const auto move = [factor](float edge, float fixed) { return fixed + (edge - fixed) / factor; };
    return {{move(scale.world.x0, at.x), move(scale.world.y0, at.y), move(scale.world.x1, at.x),
             move(scale.world.y1, at.y)},
            scale.screen};
}

Vec2 MpScaleToEdge(const MpScale& scale, Vec2 screen, float margin)
{
    const Vec2 middle = {(scale.screen.x0 + scale.screen.x1) / 2, (scale.screen.y0 + scale.screen.y1) / 2};
    const Vec2 way = screen - middle;
    const float width = (scale.screen.x1 - scale.screen.x0) / 2 - margin,
                height = (scale.screen.y1 - scale.screen.y0) / 2 - margin;
    const float part = std::max({1.0f, std::abs(way.x) / width, std::abs(way.y) / height});
    return middle + way / part;
}
