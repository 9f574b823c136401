#include "Base/rtl/Log.h"
#include "Model/MdlInt.h"
#include "Model/ModelLocation.h"

#include <algorithm>

namespace
{
constexpr MdlTime CROSS_FADE = 20000;

// A loop is smoothed so long before its end and after its start, when it is longer than both.
constexpr MdlTime SEAM = 10000;

// Bones of one model, each once for every sequence that moves it. A face has a dozen.
constexpr size_t MOST_DEFORMED = MDL_RECORDS_MAX;

constexpr ModelSequenceId NO_SEQUENCE{0xFFFFFFFF};

// By rising id; empty until they are set.
std::vector<ModelSequenceFallback>& Fallbacks()
{
    static auto& fallbacks = *new std::vector<ModelSequenceFallback>;
    return fallbacks;
}

std::span<const MdlSequence> SequencesOf(const MdlInstance* instance)
{
    return instance ? instance->skeleton->content->sequences : std::span<const MdlSequence>();
}

std::span<const MdlSequence> FindAll(std::span<const MdlSequence> sequences, ModelSequenceId id)
{
    const auto found = std::ranges::equal_range(sequences, id, {}, &MdlSequence::id);
    return {found.begin(), found.end()};
}

const MdlSequence* Find(std::span<const MdlSequence> sequences, ModelSequenceId id)
{
    const std::span<const MdlSequence> found = FindAll(sequences, id);
    return found.empty() ? nullptr : &found.front();
}

// The sequence, its fallback, or else the first one.
const MdlSequence& FindOrReplace(std::span<const MdlSequence> sequences, ModelSequenceId id)
{
    if (const MdlSequence* found = Find(sequences, id))
        return *found;
    const auto fallback = std::ranges::lower_bound(Fallbacks(), id, {}, &ModelSequenceFallback::id);
    if (fallback != Fallbacks().end() && fallback->id == id && fallback->alternative != NO_SEQUENCE)
        if (const MdlSequence* found = Find(sequences, fallback->alternative))
            return *found;
    return sequences.front();
}

template <typename Play>
void ForFollowingChildren(MdlInstance& instance, Play&& play)
{
    for (size_t i = 0; i < instance.locations.size(); ++i)
        for (const GrRef<MdlInstance>& child : instance.locations[i].children)
            if (child->Has(MDL_PLAYS_WITH_PARENT))
                play(*child, ModelLocationId{instance.skeleton->content->locations[i].id});
}

// ---- Blends ---------------------------------------------------------------------------------------------------------

// How much of the partner is seen now.
float WeightOf(const MdlBlendState& blend)
{
    const auto part = [](MdlTime time, MdlTime whole) { return static_cast<float>(time) / static_cast<float>(whole); };
    if (blend.elapsed >= blend.duration)
        return 0;
    if (blend.elapsed < blend.fadeIn)
        return blend.weight * part(blend.elapsed, blend.fadeIn);
    if (blend.elapsed > blend.duration - blend.fadeOut)
        return blend.weight * part(blend.duration - blend.elapsed, blend.fadeOut);
    return blend.weight;
}

void EndBlend(MdlBlendState& blend)
{
    blend = {.partner = blend.partner};
}

// What plays now fades out from the weight that it has. A partner that is seen better stays, and what plays now is gone at
// once.
void FadeOutPrimary(MdlInstance& instance)
{
    MdlBlendState& blend = instance.blend;
    const float partnerWeight = WeightOf(blend);
    if (partnerWeight >= 0.5f)
        return;
    const float weight = blend.isOverlay ? 1 - partnerWeight : 1;
    const auto duration = static_cast<MdlTime>(weight * static_cast<float>(CROSS_FADE));
    blend = {.partner = instance.primary, .duration = duration, .fadeOut = duration, .weight = weight};
}

void PlayOverlay(MdlInstance& instance, const MdlSequence& sequence, const ModelOverlay& overlay)
{
    MdlBlendState& blend = instance.blend;
    if (blend.isOverlay || MdlUnitsOf(overlay.duration) == 0)
        return;
    const auto start = std::min<int64_t>(int64_t{sequence.start} + MdlUnitsOf(overlay.offset), sequence.end);
    blend = {.partner = {0, static_cast<MdlTime>(start), &sequence},
             .duration = MdlUnitsOf(overlay.duration),
             .fadeIn = MdlUnitsOf(overlay.fadeIn),
             .fadeOut = MdlUnitsOf(overlay.fadeOut),
             .weight = overlay.weight,
             .isOverlay = true};
    instance.Set(MDL_DIRTY, true);
    ForFollowingChildren(instance,
                         [&](MdlInstance& child, ModelLocationId)
                         {
                             if (const MdlSequence* same = Find(SequencesOf(&child), sequence.id))
                                 PlayOverlay(child, *same, overlay);
                         });
}

// Near the ends of a loop the other end mixes in, by half at the seam itself.
float SmoothSeam(MdlInstance& instance)
{
    const MdlPlayState& primary = instance.primary;
    const MdlSequence& sequence = *primary.sequence;
    if (primary.flags & (MODEL_PLAY_AT_ONCE | MODEL_PLAY_ONCE) || sequence.loopOffset != 0 ||
        sequence.end - sequence.start <= 2 * SEAM)
        return 0;
    const MdlTime sinceStart = primary.time - sequence.start;
    const MdlTime untilEnd = sequence.end - primary.time;
    const MdlTime distance = std::min(sinceStart, untilEnd);
    if (distance >= SEAM)
        return 0;
    instance.blend.partner = {0, sinceStart < untilEnd ? sequence.end : sequence.start, &sequence};
    return 0.5f * static_cast<float>(SEAM - distance) / static_cast<float>(SEAM);
}

// ---- Steps ----------------------------------------------------------------------------------------------------------

// What happens in a part of the sequence, without its end.
void Pass(MdlInstance& instance, const MdlSequence& sequence, MdlTime from, MdlTime to)
{
    MdlPlaySounds(instance, sequence, from - sequence.start, to - sequence.start);
    MdlAttachModels(instance, sequence, from, to);
}

// Answers whether anything has changed.
bool Step(MdlInstance& instance, MdlPlayState& state, MdlTime units, bool withEvents = true)
{
    const MdlSequence& sequence = *state.sequence;
    if (state.flags & MODEL_PLAY_FROZEN || sequence.start == sequence.end)
        return sequence.start != sequence.end;

    const MdlTime from = state.time;
    const MdlTime loop = sequence.start + sequence.loopOffset;
    const int64_t time = int64_t{from} + units;
    if (time < sequence.end)
        state.time = static_cast<MdlTime>(time);
    else if (time == sequence.end || state.flags & MODEL_PLAY_ONCE || loop == sequence.end)
        state.time = sequence.end;
    else
        state.time = static_cast<MdlTime>(loop + (time - loop) % (sequence.end - loop));

    const bool beganAnew = time > sequence.end && state.time != sequence.end;
    const bool isOver = state.flags & MODEL_PLAY_ONCE || loop == sequence.end;     // others go on with the next step
    const bool stays = from == sequence.end && !beganAnew && isOver;
    if (withEvents)
        Pass(instance, sequence, from, beganAnew ? sequence.end : state.time);
    if (withEvents && beganAnew)
        Pass(instance, sequence, loop, state.time);
    return !stays;
}

// ---- Deformers ------------------------------------------------------------------------------------------------------

auto PlaysSequence(const MdlSequence& sequence)
{
    return [&sequence](const MdlDeformerState& state) { return state.sequence == &sequence; };
}

bool StepDeformers(MdlInstance& instance, MdlTime units)
{
    std::vector<MdlDeformerState>& states = instance.deformers;
    bool hasChanged = false;
    size_t kept = 0;
    for (MdlDeformerState state : states)
    {
        // A sequence that moves several bones still makes its sounds once.
        const auto before = std::span(states).first(kept);
        if (!Step(instance, state, units, std::ranges::none_of(before, PlaysSequence(*state.sequence))))
            continue;
        states[kept++] = state;
        hasChanged = true;
    }
    states.resize(kept);
    return hasChanged;
}
}

// ---- Queries --------------------------------------------------------------------------------------------------------

ModelSequenceRange ModelFindSequences(HModel model, ModelSequenceId id)
{
    const std::span<const MdlSequence> sequences = SequencesOf(MdlGetInstance(model));
    const std::span<const MdlSequence> found = FindAll(sequences, id);
    return {static_cast<uint32_t>(found.data() - sequences.data()), static_cast<uint32_t>(found.size())};
}

ModelSequenceInfo ModelQuerySequence(HModel model, uint32_t index)
{
    const MdlInstance* instance = MdlGetInstance(model);
    const std::span<const MdlSequence> sequences = SequencesOf(instance);
    if (sequences.empty())
        return {};
    if (index >= sequences.size())
    {
        LogPrint(LOG_FAILURE, "Attempt to query invalid sequence %d on model %S", index,
                 FileShownName(instance->skeleton->File()).Text());
        index = 0;
    }
    const MdlSequence& sequence = sequences[index];
    return {sequence.id, static_cast<float>(sequence.end - sequence.start) * MDL_SECONDS_PER_UNIT, sequence.value};
}

void ModelEnumSequenceIds(HModel model, std::vector<ModelSequenceId>& ids)
{
    for (const MdlSequence& sequence : SequencesOf(MdlGetInstance(model)))
        ids.push_back(sequence.id);
}

std::span<const ModelSequenceEvent> ModelGetSequenceEvents(HModel model, uint32_t index)
{
    const std::span<const MdlSequence> sequences = SequencesOf(MdlGetInstance(model));
    return index < sequences.size() ? sequences[index].events : std::span<const ModelSequenceEvent>();
}

void ModelSetSequenceFallbacks(std::span<const ModelSequenceFallback> fallbacks)
{
    if (!ED_CHECK(Fallbacks().empty()))
        return;
    Fallbacks().assign(fallbacks.begin(), fallbacks.end());
    std::ranges::stable_sort(Fallbacks(), {}, &ModelSequenceFallback::id);
}

// ---- Playing --------------------------------------------------------------------------------------------------------

void ModelPlaySequence(HModel model, ModelSequenceId id, uint32_t flags)
{
    if (MdlInstance* instance = MdlGetInstance(model))
        MdlPlaySequenceId(*instance, id, flags);
}

void ModelPlaySequenceIndex(HModel model, uint32_t index, uint32_t flags)
{
    MdlInstance* instance = MdlGetInstance(model);
    const std::span<const MdlSequence> sequences = SequencesOf(instance);
    if (!sequences.empty() && ED_CHECK(index < sequences.size()))
        MdlPlaySequence(*instance, sequences[index], flags);
}

void ModelPlaySequenceBlend(HModel model, uint32_t index, const ModelOverlay& overlay)
{
    MdlInstance* instance = MdlGetInstance(model);
    const std::span<const MdlSequence> sequences = SequencesOf(instance);
    if (sequences.empty() || !ED_CHECK(index < sequences.size()) ||
        !ED_CHECK(overlay.weight > 0 && overlay.weight <= 1) ||
        !ED_CHECK(overlay.duration >= overlay.fadeIn + overlay.fadeOut))
        return;
    PlayOverlay(*instance, sequences[index], overlay);
}

void MdlPlaySequenceId(MdlInstance& instance, ModelSequenceId id, uint32_t flags)
{
    const std::span<const MdlSequence> sequences = SequencesOf(&instance);
    if (!sequences.empty())
        MdlPlaySequence(instance, FindOrReplace(sequences, id), flags);
}

void MdlPlaySequence(MdlInstance& instance, const MdlSequence& sequence, uint32_t flags)
{
    MdlPlayState& primary = instance.primary;
    instance.Set(MDL_DIRTY, true);
    if (flags & MODEL_PLAY_GO_ON && primary.sequence == &sequence)
    {
        primary.flags = flags;
        return;
    }
    if (flags & MODEL_PLAY_AT_ONCE)
        EndBlend(instance.blend);
    else
        FadeOutPrimary(instance);
    primary = {flags, flags & MODEL_PLAY_FROM_END ? sequence.end : sequence.start, &sequence};

    // What stands on the ground goes on.
    ForFollowingChildren(instance,
                         [&sequence](MdlInstance& child, ModelLocationId location)
                         {
                             const bool goesOn = location == MODEL_GROUND || child.Has(MDL_LEAVES_WHEN_DONE);
                             MdlPlaySequenceId(child, sequence.id,
                                               child.primary.flags | (goesOn ? uint32_t{MODEL_PLAY_GO_ON} : 0));
                         });
}

MdlStep MdlStepSequences(MdlInstance& instance, MdlTime units)
{
    MdlStep step;
    step.hasChanged = Step(instance, instance.primary, units);
    MdlBlendState& blend = instance.blend;
    if (blend.duration == 0)
        step.partnerWeight = SmoothSeam(instance);
    else if (units < blend.duration - blend.elapsed)
    {
        blend.elapsed += units;
        step.partnerWeight = WeightOf(blend);
        step.hasChanged |= Step(instance, blend.partner, units);
    }
    else
    {
        // It may have begun in this very frame, and is heard all the same.
        Step(instance, blend.partner, blend.duration - blend.elapsed);
        EndBlend(blend);
    }
    step.hasChanged |= StepDeformers(instance, units);
    return step;
}

// ---- Deformers ------------------------------------------------------------------------------------------------------

void ModelPlayDeformer(HModel model, ModelSequenceId id, float weight, uint32_t flags)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return;
    if (const MdlSequence* sequence = Find(SequencesOf(instance), id))
        return MdlAddDeformer(*instance, *sequence, 0, weight, flags);
    LogPrintW(LOG_DETAIL, u"model %s has no deformers for sequence 0x%x",
              FileShownName(instance->skeleton->File()).Text(), IdNumber(id));
}

void ModelStopDeformer(HModel model, ModelSequenceId id)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (const MdlSequence* sequence = Find(SequencesOf(instance), id))
        if (std::erase_if(instance->deformers, PlaysSequence(*sequence)))
            instance->Set(MDL_DIRTY, true);
}

void ModelSetDeformerPhase(HModel model, ModelSequenceId id, float part)
{
    MdlInstance* instance = MdlGetInstance(model);
    const MdlSequence* sequence = Find(SequencesOf(instance), id);
    if (!sequence)
        return;
    const auto offset = std::clamp(part, 0.0f, 1.0f) * static_cast<float>(sequence->end - sequence->start);
    for (MdlDeformerState& state : instance->deformers)
        if (state.sequence == sequence)
            state.time = std::min(sequence->start + static_cast<MdlTime>(offset), sequence->end);
    instance->Set(MDL_DIRTY, true);
}

void MdlAddDeformer(MdlInstance& instance, const MdlSequence& sequence, uint32_t subIndex, float weight, uint32_t flags)
{
    weight = std::clamp(weight, 0.0f, 1.0f);
    bool plays = false;
    for (MdlDeformerState& state : instance.deformers)
    {
        if (state.sequence != &sequence)
            continue;
        plays = true;
        state.flags = flags;
        state.weight = weight;
        if (!(flags & MODEL_PLAY_GO_ON))
            state.time = sequence.start;
    }
    instance.Set(MDL_DIRTY, true);
    if (plays)
        return;

    const std::span<const MdlDeformer> deformers = instance.Motion(&sequence).deformers;
    const auto found =
        std::ranges::find_if(deformers, [&](const MdlDeformer& deformer)
                             { return deformer.sequence == sequence.id && deformer.subIndex == subIndex; });
    if (found == deformers.end())
    {
        LogPrintW(LOG_DETAIL, u"model %s has no deformers for sequence 0x%x:%d",
                  FileShownName(instance.skeleton->File()).Text(), IdNumber(sequence.id), subIndex);
        return;
    }
    if (found->bones.size() > MOST_DEFORMED - instance.deformers.size())
        return;
    for (const uint32_t bone : found->bones)
        instance.deformers.push_back({{flags, sequence.start, &sequence}, bone, weight});
    std::ranges::stable_sort(instance.deformers, {}, &MdlDeformerState::bone);
}
