#include "Base/rtl/Log.h"
#include "Graphics/Core/GrCloud.h"
#include "Model/MdlInt.h"

#include <algorithm>

namespace
{
// Whether one of them is the other, or hangs on it, however far below.
bool Holds(const MdlInstance& instance, const MdlInstance& sought)
{
    return &instance == &sought ||
           std::ranges::any_of(instance.locations,
                               [&sought](const MdlLinkLocation& location)
                               {
                                   return std::ranges::any_of(location.children,
                                                              [&sought](const GrRef<MdlInstance>& child)
                                                              { return Holds(*child, sought); });
                               });
}

MdlLinkLocation* FindLocation(MdlInstance& instance, ModelLocationId id)
{
    const std::span<const MdlLocation> records = instance.skeleton->content->locations;
    const auto found = std::ranges::find(records, IdNumber(id), &MdlLocation::id);
    const auto place = static_cast<size_t>(found - records.begin());
    return place < instance.locations.size() ? &instance.locations[place] : nullptr;     // a prism may have none
}

template <typename Change>
void ForFadingChildren(MdlInstance& instance, Change&& change)
{
    for (const MdlLinkLocation& location : instance.locations)
        for (const GrRef<MdlInstance>& child : location.children)
            if (child->Has(MDL_FADES_WITH_PARENT))
                change(*child);
}
}

bool ModelLinkObjects(MdlInstance& parent, ModelLocationId id, MdlInstance& child, uint32_t flags)
{
    const FileShownName parentName(parent.skeleton->File());
    const FileShownName childName(child.skeleton->File());
    if (child.Has(MDL_LINKED) || Holds(child, parent))
    {
        LogPrint(LOG_FAILURE, "ModelLink(): Trying to link model that is already linked");
        return false;
    }
    MdlLinkLocation* location = FindLocation(parent, id);
    if (!location)
    {
        LogPrintOnce(LOG_INFO, __FILE__, __LINE__, "Model %S missing link location %#x for model %S", parentName.Text(),
                     IdNumber(id), childName.Text());
        return false;
    }
    const bool isOnce = flags & MODEL_LINK_ONCE;
    if (isOnce && !child.Has(MDL_IS_LOADED))
    {
        LogPrint(LOG_FAILURE, "Model %S: invalid model file cannot be linked", childName.Text());
        return false;
    }

    location->children.emplace_back(&child);
    ++parent.childCount;
    child.Set(MDL_LINKED, true);
    child.Set(MDL_LEAVES_WHEN_DONE, isOnce);
    child.Set(MDL_ALWAYS_MOVES, flags & MODEL_LINK_ALWAYS_MOVES);
    child.Set(MDL_PLACED_BY_LOCATION, flags & MODEL_LINK_PLACED);
    child.Set(MDL_FADES_WITH_PARENT, !(flags & MODEL_LINK_OWN_OPACITY));
    if (child.Has(MDL_FADES_WITH_PARENT))
        MdlSetTargetOpacity(child, parent.targetOpacity);
    child.Set(MDL_PLAYS_WITH_PARENT, !(flags & MODEL_LINK_OWN_SEQUENCES));
    if (child.Has(MDL_PLAYS_WITH_PARENT) && parent.primary.sequence)
        MdlPlaySequenceId(child, parent.primary.sequence->id,
                          isOnce ? MODEL_PLAY_AT_ONCE | MODEL_PLAY_ONCE : MODEL_PLAY_AT_ONCE);
    ModelRebindEmitters(child, &parent);
    parent.Set(MDL_DIRTY, true);
    if (parent.Has(MODEL_FULL_DETAIL))
        child.Set(MODEL_FULL_DETAIL, true);
    return true;
}

void ModelUnlinkObjects(MdlInstance& parent, ModelLocationId id, MdlInstance& child)
{
    MdlLinkLocation* location = child.Has(MDL_LINKED) ? FindLocation(parent, id) : nullptr;
    if (!location)
        return;
    const auto found = std::ranges::find(location->children, &child, &GrRef<MdlInstance>::Get);
    if (found == location->children.end())
        return;

    const GrRef<MdlInstance> kept(&child);     // until the end of this function
    ModelRebindEmitters(child, nullptr);
    *found = std::move(location->children.back());
    location->children.pop_back();
    --parent.childCount;
    child.Set(MDL_LINKED | MDL_LEAVES_WHEN_DONE | MDL_PLACED_BY_LOCATION | MDL_PLAYS_WITH_PARENT |
                  MDL_FADES_WITH_PARENT,
              false);
    child.Set(MDL_DIRTY, true);
}

// Particles that start on a surface take that of the model which wears them.
void ModelRebindEmitters(MdlInstance& child, MdlInstance* parent)
{
    if (!child.Has(MDL_IS_LOADED) ||
        (parent && (!parent->Has(MDL_IS_LOADED) || parent->geometry->content->geosets.empty())))
        return;
    std::vector<uint32_t> parts = {0};
    for (uint32_t part = 1; parent && part < parent->geometry->content->geosets.size(); ++part)
        parts.push_back(part);
    for (const MdlSource& source : child.geometry->content->sources)
        if (source.kind == MDL_SOURCE_SURFACE)
            GrCloudSetEmitterModel(child.emitters[source.emitter].get(), source.rank,
                                   parent ? parent->model.get() : nullptr, parts);
}

// One that is still to come takes it when it is there.
void MdlSetTargetOpacity(MdlInstance& instance, uint8_t opacity)
{
    if (instance.targetOpacity == opacity)
        return;
    instance.targetOpacity = opacity;
    instance.Set(MDL_DIRTY | MDL_COLOR_DIRTY, true);
    ForFadingChildren(instance, [opacity](MdlInstance& child) { MdlSetTargetOpacity(child, opacity); });
}

void MdlApplyOpacity(MdlInstance& instance, uint8_t opacity)
{
    if (!instance.Has(MDL_IS_LOADED))
        return;
    const uint8_t old = std::exchange(instance.opacity, opacity);
    if (old != opacity && (old == 255 || opacity == 255))
        MdlBindMaterials(instance);
    MdlUpdateDepthModel(instance);
    instance.Set(MDL_DIRTY | MDL_COLOR_DIRTY, true);
    ForFadingChildren(instance, [opacity](MdlInstance& child) { MdlApplyOpacity(child, opacity); });
}
