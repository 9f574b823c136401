#include "Base/rtl/Log.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrStreak.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlInt.h"
#include "Model/ModelSounds.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr MdlTime CLOUD_STEP = 500;     // particles don't move in smaller ones
constexpr float GRAVITY = 980;

float SecondsOf(MdlTime units)
{
    return static_cast<float>(units) * MDL_SECONDS_PER_UNIT;
}

// ---- Tracks ---------------------------------------------------------------------------------------------------------

// Tracks that don't go by the sequence run on and on. Animation files may lack those.
template <auto TRACKS>
auto ValueOf(const MdlInstance& instance, uint32_t id, bool bySequence)
{
    const auto* found = MdlFindTrack(instance.Motion(instance.primary.sequence).*TRACKS, id);
    if (!found && !bySequence)
        found = MdlFindTrack(instance.Motion(nullptr).*TRACKS, id);
    using Value = std::remove_cvref_t<decltype(found->track.values[0])>;
    if (!found)
        return std::optional<Value>();
    const MdlTrack<Value>& track = found->track;
    return std::optional(
        track.At(bySequence ? instance.primary.time : MdlGetLoopTime(track.times.back() - track.times.front())));
}

uint32_t WithOpacity(const MdlColorBytes& color, uint8_t opacity)
{
    const auto [blue, green, red, alpha] = color;
    return static_cast<uint32_t>(alpha * opacity / 255) << 24 | static_cast<uint32_t>(red) << 16 |
           static_cast<uint32_t>(green) << 8 | blue;
}

std::optional<uint32_t> TrackColor(const MdlInstance& instance, uint32_t track, bool bySequence)
{
    const auto color = ValueOf<&MdlMotion::colorTracks>(instance, track, bySequence);
    return color ? std::optional(WithOpacity(*color, instance.opacity)) : std::nullopt;
}

GrVector4 ValueOf(const MdlInstance& instance, const MdlConstant& constant)
{
    const bool bySequence = constant.flags & MDL_CONSTANT_SEQUENCE_TIME;
    const auto all = [](float value) { return GrVector4{value, value, value, value}; };
    switch (constant.flags & MDL_CONSTANT_KIND)
    {
    case MDL_CONSTANT_FLOAT:
        return all(ValueOf<&MdlMotion::floatTracks>(instance, constant.track, bySequence).value_or(0));
    case MDL_CONSTANT_BYTE:
        return all(ValueOf<&MdlMotion::byteTracks>(instance, constant.track, bySequence).value_or(0) / 255.0f);
    case MDL_CONSTANT_RGBA:
        return ValueOf<&MdlMotion::rgbaTracks>(instance, constant.track, bySequence).value_or(GrVector4{});
    }
    const auto [blue, green, red, alpha] =
        ValueOf<&MdlMotion::colorTracks>(instance, constant.track, bySequence).value_or(MdlColorBytes{});
    return {red / 255.0f, green / 255.0f, blue / 255.0f, alpha / 255.0f};
}

// ---- Parts ----------------------------------------------------------------------------------------------------------

void ShowPart(const MdlInstance& instance, MdlRun run, uint32_t index, bool isVisible)
{
    const uint32_t part = instance.geometry->parts->firstPart[run] + index;
    GrModelShowPart(instance.model.get(), part, isVisible);
    if (run == MDL_RUN_GEOSETS && instance.secondModel && instance.Has(MDL_SECOND_FOLLOWS))
        GrModelShowPart(instance.secondModel.get(), part, isVisible);
    if (instance.depthModel && (run == MDL_RUN_GEOSETS || run == MDL_RUN_CLOTH))
        GrModelShowPart(
            instance.depthModel.get(),
            index + (run == MDL_RUN_CLOTH ? static_cast<uint32_t>(instance.geometry->content->geosets.size()) : 0),
            isVisible);
}

// The state changes at each time, but not at the first.
bool IsOn(const MdlVisibilityGroup& group, MdlTime time)
{
    const auto passed = std::ranges::upper_bound(group.times, time) - group.times.begin();
    const bool state = passed > 0 ? (passed - 1) % 2 != 0 : group.times.empty() && group.isOnByDefault;
    return state != group.isOnByDefault;
}

// What isn't a part.
void Switch(MdlInstance& instance, const MdlVisibilityAction& action, bool on)
{
    if (action.kind == MdlVisibilityKind::LIGHT)
        (on ? GrLightEnable : GrLightDisable)(instance.lights[action.index].get());
    else if (action.kind == MdlVisibilityKind::EMITTER)
        instance.emitterIsOn[action.index] = on;
    else if (action.kind == MdlVisibilityKind::LOCATION)
        instance.locations[action.index].isOn = on;
}

// ---- Places ---------------------------------------------------------------------------------------------------------

// From the world to what follows a bone; -1: to what stays in the world.
GrMatrix ToBone(const MdlInstance& instance, int32_t bone)
{
    if (bone < 0)
        return GR_MATRIX_IDENTITY;
    GrModelLoadTransform(instance.model.get(), static_cast<uint32_t>(bone));
    GrMatrix matrix = GrTransGetMatrix(GR_TRANS_MODEL);
    if (matrix.flags & GR_MATRIX_NONUNIFORM)
        GrMatrixInvert(matrix);
    else
        GrMatrixInvertRigid(matrix);
    return matrix;
}

// Where a bolt starts or ends, in the world.
struct BoltEnd
{
    Vec3 position;
    bool isOn = true;
};
BoltEnd PlaceBolt(const MdlInstance& instance, const GrMatrix& place, const auto& end, uint32_t effectColor)
{
    const GrVector4& color = instance.effectColors[effectColor];
    const Vec3 byEffect = GrMatrixTransformPoint(place, {color.x, color.y, color.z});
    if (end.flags & MDL_LIGHTNING_PLACE_BY_EFFECT)
        return {byEffect};
    const MdlLinkLocation& location = instance.locations[end.location];
    BoltEnd bolt = {GrMatrixGetTranslation(location.matrix), location.isOn};
    if (end.flags & MDL_LIGHTNING_HEIGHT_BY_EFFECT)
        bolt.position.z = byEffect.z;
    return bolt;
}

// ---- Sounds and attached models -------------------------------------------------------------------------------------

// How much the movements of all models may begin in one frame. A file can name thousands for each moment, and even what
// isn't heard or seen in the end takes its time.
class FrameBudget
{
public:
    bool Take()
    {
        constexpr uint32_t MOST = 4096;     // a crowd in battle begins a few hundred
        if (std::exchange(m_frame, MdlGetClock()) != MdlGetClock())
            m_taken = 0;
        return m_taken++ < MOST;
    }

private:
    int64_t m_frame = 0;
    uint32_t m_taken = 0;
};
constinit FrameBudget s_soundBudget, s_attachmentBudget;

void PlaySound(MdlInstance& instance, const MdlSound& sound, uint32_t sndFlags, std::vector<MdlPlacedSound>& sounds)
{
    const MdlNames names = instance.skeleton->content->soundNames;
    const Vec3 position = GrMatrixTransformPoint(MdlGetPlacement(instance), sound.offset);
    Owned<HSound> played(SndPlay3d(MdlResolveName(names[sound.name], instance.skeleton->File()).c_str(),
                                   SND_CATEGORY_EFFECT | SND_MOVABLE | sndFlags, position, sound.range));
    if (!played)
        return;
    for (const MdlSoundSignal& signal : instance.soundSignals)
        SndScriptSignal(played.get(), signal.id, signal.value);
    sounds.push_back({std::move(played), sound.offset});
    instance.Set(MDL_HAS_SOUNDS, true);
}

void MoveSounds(const GrMatrix& placement, std::vector<MdlPlacedSound>& sounds)
{
    for (size_t i = sounds.size(); i-- > 0;)
    {
        if (SndSetPosition(sounds[i].sound.get(), GrMatrixTransformPoint(placement, sounds[i].offset)))
            continue;
        std::swap(sounds[i], sounds.back());
        sounds.pop_back();
    }
}

const MdlSkeletonRef& FileOf(const MdlInstance& instance)
{
    return instance.base ? instance.base : instance.skeleton;
}

bool Carries(const MdlInstance& instance, const MdlSkeletonRef& attached)
{
    const auto isIt = [&attached](const GrRef<MdlInstance>& child)
    { return !child->attachedBy.empty() && child->skeleton.Get() == attached.Get(); };
    return std::ranges::any_of(instance.locations, [&isIt](const MdlLinkLocation& location)
                               { return std::ranges::any_of(location.children, isIt); });
}

void Attach(MdlInstance& instance, const MdlMotion& motion, const MdlAttachment& attachment, uint32_t linkFlags)
{
    // Each may bring many, and each of those many more: files of a few lines could ask for millions.
    constexpr uint32_t MOST_ATTACHED = 2048;     // a crowd in battle has a few hundred
    constexpr size_t DEEPEST = 8;                // one by another
    if (attachment.kind != MDL_ATTACHMENT_MODEL || MdlCountAttached() >= MOST_ATTACHED ||
        instance.attachedBy.size() >= DEEPEST)
        return;
    const std::u16string name = MdlResolveName(motion.attachedModels[attachment.name], instance.skeleton->File());
    const MdlFileRecords records = ModelFileLoad(name.c_str());
    const ModelLocationId location = records.skeleton->content->ownLocation;
    const bool isLasting = !(linkFlags & MODEL_LINK_ONCE);
    if (location == MODEL_LOCATION_NONE || (isLasting && Carries(instance, records.skeleton)))
        return;     // when a model is put together anew, it still has what it had

    // One that brings itself, be it by way of others, would never come to an end.
    std::vector<MdlSkeletonRef> attachedBy = instance.attachedBy;
    attachedBy.push_back(FileOf(instance));
    if (std::ranges::find(attachedBy, records.skeleton.Get(), &MdlSkeletonRef::Get) != attachedBy.end())
    {
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Model: '%S' would attach itself",
                     FileShownName(name.c_str()).Text());
        return;
    }
    const Owned<HModel> child(
        MdlCreate(*records.geometry, *records.skeleton, {}, MODEL_NO_IMPOSTOR, {}, std::move(attachedBy)));
    ModelLinkObjects(instance, location, *MdlGetInstance(child.get()), linkFlags);
}
}

// ---- Colours and constants ------------------------------------------------------------------------------------------

uint32_t MdlGetColor(const MdlInstance& instance)
{
    return MdlPackColor(instance.effectColors[MDL_COLOR_WHOLE], instance.opacity);
}

void MdlUpdateColors(MdlInstance& instance)
{
    const bool isDirty = instance.Has(MDL_COLOR_DIRTY);
    instance.Set(MDL_COLOR_DIRTY, false);
    if (instance.Has(MDL_OPAQUE_ONLY) || !(isDirty || instance.Has(MDL_HAS_COLOR_TRACKS)))
        return;
    const MdlGeometryContent& geometry = *instance.geometry->content;
    const MdlGeometryParts& parts = *instance.geometry->parts;
    const uint32_t plain = MdlGetColor(instance);
    for (uint32_t run = MDL_RUN_GEOSETS; run < MDL_RUN_STREAKS; ++run)
        for (uint32_t part = parts.firstPart[run]; part < parts.firstPart[run + 1]; ++part)
        {
            const MdlMaterialBase& material = geometry.Material(parts.materials[part]);
            const bool colorsByAge = run == MDL_RUN_EMITTERS || run == MDL_RUN_LIGHTNING;
            if (colorsByAge && material.options & MDL_MATERIAL_LIT)
                continue;
            const std::optional<uint32_t> color =
                TrackColor(instance, material.colorTrack, material.options & MDL_MATERIAL_SEQUENCE_TIME);
            if (color || isDirty)
                GrModelSetPartColor(instance.model.get(), part, color.value_or(plain));
        }
}

void MdlUpdateMaterialTracks(MdlInstance& instance)
{
    if (!instance.Has(MDL_HAS_MATERIAL_TRACKS))
        return;
    const std::span<const MdlConstant> constants = instance.geometry->content->constants;
    const std::vector<uint32_t>& materials = instance.geometry->parts->materials;
    const ModelMaterialSet& set = MdlGetMaterials(instance);
    static std::vector<GrVector4>& values = *new std::vector<GrVector4>;     // which parts share; keeps its storage
    values.clear();
    for (const uint32_t parameter : set.parameters)
        values.push_back(ValueOf(instance, constants[parameter]));
    for (uint32_t part = 0; part < materials.size(); ++part)
    {
        const ModelMaterialSet::Slot& slot = set.slots[materials[part]];
        for (uint32_t i = slot.firstParameter; i < slot.endParameter; ++i)
            GrModelSetPartConstant(instance.model.get(), part, constants[set.parameters[i]].constant, values[i]);
    }
}

// ---- Visibility -----------------------------------------------------------------------------------------------------

void MdlUpdateVisibility(MdlInstance& instance)
{
    const std::span<const MdlVisibilityGroup> groups = instance.Motion(instance.primary.sequence).visibilityGroups;
    const auto actions = instance.geometry->content->visibilityActions;
    const uint32_t before = instance.visibilityGroups;
    uint32_t& mask = instance.visibilityGroups;
    for (uint32_t i = 0; i < groups.size(); ++i)
    {
        const uint32_t bit = 1u << i;
        const bool isOn = mask & 1u << groups[i].control && IsOn(groups[i], instance.primary.time);
        if (isOn == ((mask & bit) != 0))
            continue;
        mask ^= bit;
        if (i < actions.size())
            for (const MdlVisibilityAction& action : actions[i])
                Switch(instance, action, isOn);
    }
    if (mask != before)
        MdlShowParts(instance);
}

void MdlShowParts(MdlInstance& instance)
{
    const MdlGeometryContent& geometry = *instance.geometry->content;
    const bool isCoarse = instance.detail & MDL_DETAIL_COARSE;
    const bool showsGeosets = !(instance.detail & MDL_DETAIL_NO_GEOSETS);
    const bool showsParticles = !(instance.detail & MDL_DETAIL_NO_PARTICLES);
    for (uint32_t i = 0; i < geometry.geosets.size(); ++i)
        ShowPart(instance, MDL_RUN_GEOSETS, i, showsGeosets && !(isCoarse && geometry.geosets[i].isDetail));
    for (uint32_t i = 0; i < geometry.emitters.size(); ++i)
        ShowPart(instance, MDL_RUN_EMITTERS, i, showsParticles);
    for (uint32_t i = 0; i < geometry.cloth.size(); ++i)
        ShowPart(instance, MDL_RUN_CLOTH, i, showsGeosets);

    for (uint32_t group = 0; group < geometry.visibilityActions.size(); ++group)
    {
        if (instance.visibilityGroups & 1u << group)
            continue;
        for (const MdlVisibilityAction& action : geometry.visibilityActions[group])
            if (action.kind == MdlVisibilityKind::GEOSET || action.kind == MdlVisibilityKind::GEOSET_TOO)
                ShowPart(instance, MDL_RUN_GEOSETS, action.index, false);
            else if (action.kind == MdlVisibilityKind::CLOTH)
                ShowPart(instance, MDL_RUN_CLOTH, action.index, false);
    }
}

// ---- Particles, cloth, bolts, streaks, lights -----------------------------------------------------------------------

void MdlUpdateEmitters(MdlInstance& instance, MdlTime units)
{
    if (instance.emitters.empty())
        return;
    instance.cloudTime += units;
    if (instance.cloudTime < CLOUD_STEP)
        return;
    const float seconds = SecondsOf(std::exchange(instance.cloudTime, 0));
    const MdlGeometryContent& geometry = *instance.geometry->content;
    bool hasParticles = false;
    for (uint32_t i = 0; i < instance.emitters.size(); ++i)
    {
        const HGrCloud cloud = instance.emitters[i].get();
        const GrMatrix toBone = ToBone(instance, geometry.emitters[i].bone);
        std::array<uint32_t, MDL_SOURCES_MAX> emits;
        for (const MdlSource& source : geometry.sources)
        {
            if (source.emitter != i)
                continue;
            const MdlLinkLocation& location = instance.locations[source.location];
            emits[source.rank] = instance.emitterIsOn[i] && location.isOn;
            GrTransLoadMatrix(GR_TRANS_MODEL,
                              GrMatrixMultiply(toBone, GrMatrixTranslateLocal(location.matrix, source.offset)));
            GrCloudSetEmitterTransform(cloud, source.rank);
        }
        hasParticles |= GrCloudUpdate(cloud, seconds, std::span(emits).first(geometry.emitters[i].sourceCount));
    }
    instance.Set(MDL_HAS_PARTICLES, hasParticles);
}

void MdlUpdateCloth(MdlInstance& instance, MdlTime units, bool maySwitch)
{
    const std::span<const MdlCloth> descriptions = instance.geometry->content->cloth;
    const bool isCoarse = instance.detail & (MDL_DETAIL_MIDDLE | MDL_DETAIL_COARSE);
    const bool switches = maySwitch && isCoarse != ((instance.detail & MDL_DETAIL_COARSE_CLOTH) != 0);
    if (switches)
        instance.detail ^= MDL_DETAIL_COARSE_CLOTH;
    for (uint32_t i = 0; i < descriptions.size(); ++i)
    {
        const HGrCloth cloth = instance.cloth[i].get();
        if (switches)
            GrClothSetLevel(cloth, isCoarse);
        const float weight = descriptions[i].drag;
        const Vec3 wind = weight != 0 ? MdlGetWind() / weight : Vec3();
        GrClothUpdate(cloth, instance.model.get(), instance.geometry->parts->firstPart[MDL_RUN_CLOTH] + i,
                      {descriptions[i].iterations, SecondsOf(units), wind + Vec3{0, 0, GRAVITY * weight}, weight});
    }
}

void MdlUpdateLightning(MdlInstance& instance, const GrMatrix& place, MdlTime units)
{
    const MdlGeometryContent& geometry = *instance.geometry->content;
    std::span<const MdlLightningSource> sources = geometry.lightningSources;
    std::span<const MdlLightningTarget> targets = geometry.lightningTargets;
    for (uint32_t i = 0; i < geometry.lightning.size(); ++i)
    {
        const MdlLightning& description = geometry.lightning[i];
        const HGrLightning lightning = instance.lightning[i].get();
        const GrMatrix toBone = ToBone(instance, static_cast<int32_t>(description.bone));
        uint32_t sourcesOn = 0, targetsOn = 0;
        for (uint32_t n = 0; n < description.sourceCount; ++n)
        {
            const BoltEnd end = PlaceBolt(instance, place, sources[n], MDL_COLOR_SOURCE);
            GrLightningSetSource(lightning, n,
                                 MdlLightningSourceOf(sources[n], GrMatrixTransformPoint(toBone, end.position)));
            if (end.isOn && n < GR_LIGHTNING_TARGETS && !instance.Has(MDL_RETIRING))
                sourcesOn |= 1u << n;
        }
        for (uint32_t n = 0; n < description.targetCount; ++n)
        {
            const BoltEnd end = PlaceBolt(instance, place, targets[n], MDL_COLOR_TARGET);
            GrLightningSetTarget(lightning, n,
                                 MdlLightningTargetOf(targets[n], GrMatrixTransformPoint(toBone, end.position)));
            if (end.isOn && n < GR_LIGHTNING_TARGETS)
                targetsOn |= 1u << n;
        }
        GrLightningUpdate(lightning, SecondsOf(units), sourcesOn, targetsOn);
        sources = sources.subspan(description.sourceCount);
        targets = targets.subspan(description.targetCount);
    }
}

void MdlUpdateStreaks(MdlInstance& instance, MdlTime units)
{
    const MdlGeometryContent& geometry = *instance.geometry->content;
    std::span<const MdlStreak> streaks = geometry.streaks;
    for (uint32_t i = 0; i < geometry.streakSets.size(); ++i)
    {
        const MdlStreakSet& description = geometry.streakSets[i];
        const HGrStreak set = instance.streaks[i].get();
        const GrMatrix toBone = ToBone(instance, description.bone);
        for (uint32_t n = 0; n < description.count; ++n)
        {
            const MdlStreak& streak = streaks[n];
            const GrMatrix matrix = GrMatrixMultiply(toBone, instance.locations[streak.location].matrix);
            GrStreakUpdate(
                set, n, SecondsOf(units),
                {GrMatrixTransformPoint(matrix, streak.ends[0]), GrMatrixTransformVector(matrix, streak.drifts[0]),
                 GrMatrixTransformPoint(matrix, streak.ends[1]), GrMatrixTransformVector(matrix, streak.drifts[1])});
            if (const auto color = TrackColor(instance, streak.colorTrack, streak.flags & MDL_STREAK_SEQUENCE_TIME))
                GrStreakSetColor(set, n, *color);
        }
        GrStreakUpdateBound(set);
        streaks = streaks.subspan(description.count);
    }
}

void MdlUpdateLights(MdlInstance& instance)
{
    const MdlGeometryContent& geometry = *instance.geometry->content;
    const auto valueOf = [&instance](const auto& track, auto otherwise)
    { return track.HasKeys() ? track.At(instance.primary.time) : otherwise; };
    for (const MdlLightAnimation& animation : geometry.lightAnimations)
    {
        const MdlLight& light = geometry.lights[animation.light];
        const HGrLight handle = instance.lights[animation.light].get();
        const auto [red, green, blue] = valueOf(animation.color, MdlLightColor{light.red, light.green, light.blue});
        GrLightSetColor(handle, WithOpacity({blue, green, red, 255}, 255),
                        valueOf(animation.intensity, light.intensity));
        const float end = valueOf(animation.end, light.end);
        if (end != 0 && light.kind != MDL_LIGHT_DIRECTIONAL)
            GrLightSetRange(handle, valueOf(animation.start, light.start), end);
    }
}

// ---- Leaving --------------------------------------------------------------------------------------------------------

float ModelRetire(HModel model, bool retire)
{
    MdlInstance* instance = MdlGetInstance(model);
    return instance ? MdlRetire(*instance, retire) : 0;
}

float MdlRetire(MdlInstance& instance, bool retire)
{
    if (retire)
        instance.Set(MDL_RETIRING | MDL_DIRTY, true);
    float seconds = 0;
    for (const Owned<HGrCloud>& cloud : instance.emitters)
        seconds = std::max(seconds, (retire ? GrCloudStopEmitters : GrCloudGetRemainingLife)(cloud.get()));
    for (const MdlLinkLocation& location : instance.locations)
        for (const GrRef<MdlInstance>& child : location.children)
            seconds = std::max(seconds, MdlRetire(*child, retire));
    return seconds;
}

// ---- Sounds ---------------------------------------------------------------------------------------------------------

void MdlPlaySounds(MdlInstance& instance, const MdlSequence& sequence, MdlTime from, MdlTime to)
{
    const MdlSkeletonContent& skeleton = *instance.skeleton->content;
    const auto index = static_cast<uint32_t>(&sequence - skeleton.sequences.data());
    const uint32_t flags = instance.Has(MODEL_INTERFACE_SOUNDS) ? uint32_t{SND_OF_PLAYER} : 0;
    for (const MdlSound& sound : std::ranges::equal_range(skeleton.sounds, index, {}, &MdlSound::sequence))
        if (sound.time >= from && sound.time < to && s_soundBudget.Take())
            PlaySound(instance, sound, flags, instance.sounds);
}

void MdlPlayAmbientSounds(MdlInstance& instance)
{
    const MdlSkeletonContent& skeleton = *instance.skeleton->content;
    instance.ambientSounds.clear();
    for (const MdlSound& sound : skeleton.sounds)
        if (sound.sequence >= skeleton.sequences.size() && s_soundBudget.Take())
            PlaySound(instance, sound, SND_LOOP, instance.ambientSounds);
}

void ModelSetAmbientSounds(HModel model, bool areOn)
{
    constexpr uint32_t FADE_MS = 500;
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance || instance->Has(MODEL_NO_AMBIENT_SOUNDS))
        return;
    for (const MdlPlacedSound& sound : instance->ambientSounds)
        SndClose(sound.sound.get(), FADE_MS);
    instance->ambientSounds.clear();
    if (areOn)
        MdlPlayAmbientSounds(*instance);
}

void MdlUpdateSounds(MdlInstance& instance)
{
    const GrMatrix placement = MdlGetPlacement(instance);
    MoveSounds(placement, instance.sounds);
    MoveSounds(placement, instance.ambientSounds);
    instance.Set(MDL_HAS_SOUNDS, !instance.sounds.empty() || !instance.ambientSounds.empty());
}

void ModelSetSoundSignal(HModel model, uint32_t signal, uint32_t value)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return;
    std::vector<MdlSoundSignal>& signals = instance->soundSignals;
    const auto found = std::ranges::lower_bound(signals, signal, {}, &MdlSoundSignal::id);
    if (found == signals.end() || found->id != signal)
        signals.insert(found, {signal, value});
    else if (std::exchange(found->value, value) == value)
        return;
    for (const std::vector<MdlPlacedSound>* sounds : {&instance->sounds, &instance->ambientSounds})
        for (const MdlPlacedSound& sound : *sounds)
            SndScriptSignal(sound.sound.get(), signal, value);
}

// ---- Attached models ------------------------------------------------------------------------------------------------

void MdlAttachModels(MdlInstance& instance, const MdlSequence& sequence, MdlTime from, MdlTime to)
{
    const MdlMotion& motion = instance.Motion(&sequence);
    const auto first = std::ranges::lower_bound(motion.attachments, from, {}, &MdlAttachment::time);
    for (auto it = first; it != motion.attachments.end() && it->time < to && s_attachmentBudget.Take(); ++it)
        Attach(instance, motion, *it, MODEL_LINK_ONCE);
}

void MdlAttachFirstModel(MdlInstance& instance)
{
    const MdlMotion& motion = instance.Motion(nullptr);
    if (!motion.attachments.empty() && motion.attachments.back().time == MDL_TIME_MAX)
        Attach(instance, motion, motion.attachments.back(), 0);
}
