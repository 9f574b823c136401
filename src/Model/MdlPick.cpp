#include "Graphics/Core/GrModel.h"
#include "Model/MdlInt.h"
#include "Model/ModelPick.h"

bool ModelIsFar(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance && instance->Has(MDL_USES_IMPOSTOR) && MdlIsBeyondImpostor(*instance);
}

static bool IntersectSurface(const MdlInstance& instance, const Vec3& origin, const Vec3& direction, float spread,
                             float& distance)
{
    bool isHit =
        instance.targetOpacity && GrModelIntersectRay(instance.model.get(), origin, direction, spread, distance, 0);
    if (instance.childCount && instance.Has(MDL_IS_LOADED))
        for (const MdlLinkLocation& location : instance.locations)
            if (location.isOn)
                for (const GrRef<MdlInstance>& child : location.children)
                    isHit |= IntersectSurface(*child, origin, direction, spread, distance);
    return isHit;
}

bool ModelIntersectSurface(HModel model, const Vec3& origin, const Vec3& direction, float spread, float& distance)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance && IntersectSurface(*instance, origin, direction, spread, distance);
}
