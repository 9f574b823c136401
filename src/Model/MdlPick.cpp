#include "Graphics/Core/GrModel.h"
#include "Model/MdlInt.h"
#include "Model/ModelPick.h"

bool ModelIsFar(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance && instance->Has(MDL_USES_IMPOSTOR) && MdlIsBeyondImpostor(*instance);
}

// Visits the model and all that hangs on it, unless it can't be seen.
template <typename Visit>
static void ForEachSurface(const MdlInstance& instance, Visit&& visit)
{
    if (instance.targetOpacity)
        visit(instance.model.get());
    if (instance.childCount && instance.Has(MDL_IS_LOADED))
        for (const MdlLinkLocation& location : instance.locations)
            if (location.isOn)
                for (const GrRef<MdlInstance>& child : location.children)
                    ForEachSurface(*child, visit);
}

bool ModelIntersectSurface(HModel model, const Vec3& origin, const Vec3& direction, float spread, float& distance)
{
    bool isHit = false;
    if (const MdlInstance* instance = MdlGetInstance(model))
        ForEachSurface(*instance, [&](HGrModel surface)
                       { isHit |= GrModelIntersectRay(surface, origin, direction, spread, distance, 0); });
    return isHit;
}

GrSphere ModelGetSurfaceSphere(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance ? instance->surface : GrSphere();
}
