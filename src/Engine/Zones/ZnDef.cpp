// What may grow in zones, and what its model files tell.
#include "Engine/Zones/ZnInt.h"

#include <cmath>

uint32_t ZnLevelForRadius(float radius)
{
    constexpr float LARGEST = 0.1f;     // of a cell
    uint32_t level = 0;
    while (level + 1 < ZN_LEVELS && !(ZnCellSize(level) * LARGEST > radius))
        ++level;
    return level;
}

float ZnFadeStart(uint32_t level, uint32_t band)
{
    constexpr uint32_t RADII[ZN_LEVELS] = {1920, 4416, 7296, 12288, 15360};
    constexpr uint32_t WIDTHS[] = {500, 1000, 2000};
    const uint32_t radius = RADII[level], width = WIDTHS[band < std::size(WIDTHS) ? band : 1];
    return static_cast<float>(std::max(radius - width, radius / 2));
}

namespace
{
const ZoneModelInfo& ZnModelInfoGet(ZoneContent& content, const char16_t* name)
{
    const auto [known, isNew] = content.infos.try_emplace(name);
    ZoneModelInfo& info = known->second;
    if (!isNew)
        return info;

    // A picture will do where the model is so small on the screen.
    constexpr float FAR_ENOUGH = 1000.0f / 192 * 1.3032253f, FURTHEST_IMPOSTOR = 16000;
    const ModelFileInfo file = content.collisions.ReadFileInfo(name);
    for (const auto& [kind, cylinder] : file.extents)
    {
        if (!(cylinder.radius >= 0 && cylinder.radius <= MAP_FURTHEST && std::isfinite(cylinder.top)))
            continue;
        if (kind == MODEL_CYLINDER_BODY)
        {
            if (info.height == 0)
                info.height = cylinder.top;
            info.reach = cylinder.radius;
            info.impostorDistance = std::clamp(std::max(2 * cylinder.radius, cylinder.top) * FAR_ENOUGH,
                                               ZoneModelInfo().impostorDistance, FURTHEST_IMPOSTOR);
        }
        else if (kind == MODEL_CYLINDER_SELECTION)
        {
            info.radius = cylinder.radius;
            info.height = cylinder.top;
        }
    }
    info.staysOpaque = file.fileFlags & MODEL_FILE_STAYS_OPAQUE;
    return info;
}
}

void ZnModelResolve(ZoneContent& content, ZoneModel& model)
{
    if (!model.info)
        model.info = &ZnModelInfoGet(content, model.name);
}
