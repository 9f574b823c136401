#include "AgentView/AvCharQueue.h"
#include "AgentView/AvPerSecond.h"
#include "AgentView/AvProj.h"
#include "Base/rtl/Log.h"
#include "Engine/Map/Map.h"
#include "Messages/GadgetFlags.h"
#include "Messages/GadgetKindFlags.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstEffect.h"

#include <cmath>

namespace
{
constexpr uint32_t SEQUENCE_CLOSED = 921722417, SEQUENCE_OPEN = 904310313, SEQUENCE_LAUNCH = 0x6EBF21C4;
constexpr uint32_t EVENT_DONE = 1;     // in sequences
constexpr ModelLocationId LOCATION_LAUNCH{34894};
constexpr uint32_t RENDER_GROUP = 3;
constexpr float GROUND_RADIUS = 5;
constexpr size_t MOST_WAITING = 500;     // of one gadget, to be launched
constinit AvPerSecond s_launched(200), s_awaited(200);

constexpr uint32_t SELECTABLE = GADGET_KIND_OPENS | GADGET_KIND_TAKES_ITEMS;
constexpr uint32_t COLOR_RING = 0xFF00FF00, COLOR_FAINT_RING = 0x6000FF00;
constexpr uint32_t COLOR_TAG = 0xFFFFFF00, COLOR_NEAR_TAG = 0xC0FFFF00;

class GadgetView final : public IAgentView
{
public:
    GadgetView(AgentId agent, uint32_t kind);
    ~GadgetView() override { AvItemReleaseDrops(agent); }

    AvRing GetSelectionRing(bool isPrimary) const override
    {
        return {isPrimary ? COLOR_RING : COLOR_FAINT_RING, AvRingStyle::DOUBLE};
    }
    AvTag GetTagInfo(AvTagDetail*) const override
    {
        return {.name = g_avServices.getGadgetName ? g_avServices.getGadgetName(agent) : nullptr,
                .color = COLOR_TAG,
                .nearColor = COLOR_NEAR_TAG};
    }
    void Reset() override;
    void CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models) override;
    std::optional<float> MatchesFilter(uint32_t filter) const override
    {
        const bool matches = filter & kind && isSelectable && m_kind.flags & SELECTABLE;
        return matches ? std::optional(0.0f) : std::nullopt;
    }
    void OnTrigger(AvTrigger& trigger) override;

    void Open(uint32_t moveFlags);
    void Close(uint32_t moveFlags);
    void PlayLaunch();
    void Launch(const ActLaunch& launch);
    void Await(uint32_t projectile);
    void SetColour(uint32_t color);
    void SetEmblem(uint32_t partyKey);

    uint32_t KindFlags() const { return m_kind.flags; }
    bool isSelectable = true;

private:
    // Answers the sequence, or -1.
    int32_t Play(uint32_t sequence, bool isWhole, uint32_t moveFlags);
    void LaunchNext();

    const AvGadgetKind m_kind;
    std::vector<ActLaunch> m_launches;     // the oldest first
};

GadgetView::GadgetView(AgentId agent, uint32_t gadgetKind)
    : IAgentView(agent, AV_KIND_GADGET),
      m_kind(g_avServices.getGadgetKind ? g_avServices.getGadgetKind(gadgetKind) : AvGadgetKind())
{
    const Owned<HModel> made(ModelCreate(m_kind.modelFile, position, MODEL_NO_IMPOSTOR));
    SetModel(made.get());
    ModelSetRenderGroup(made.get(), RENDER_GROUP);
    if (m_kind.scale != 100)
        SetScale(static_cast<float>(m_kind.scale) * 0.01f, true);
    Play(SEQUENCE_CLOSED, false, 0);
}

void GadgetView::Reset()
{
    while (HasTriggers())
        SettleTriggers();     // what is launched still has to arrive
}

void GadgetView::CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models)
{
    if (isCulled)
        return;
    Fade();
    if (!Opacity())
        return;
    ModelAnimate(model.get(), &models, seconds);
    flags |= AV_DRAWN;
}

void GadgetView::OnTrigger(AvTrigger& trigger)
{
    if (std::holds_alternative<AtOpened>(trigger.moment))
        AvItemReleaseDrops(agent);
    else if (const auto* arrival = std::get_if<AtArrival>(&trigger.moment))
        AvCharReleaseGlobalAction(arrival->projectile);
    else if (std::holds_alternative<AtGadgetLaunch>(trigger.moment))
        LaunchNext();
}

int32_t GadgetView::Play(uint32_t sequence, bool isWhole, uint32_t moveFlags)
{
    const int32_t index = AvSeqPickSequence(model.get(), sequence, 0);
    const uint32_t once = moveFlags & GADGET_MOVES_ON ? 0u : MODEL_PLAY_ONCE;
    if (index >= 0)
        ModelPlaySequenceIndex(model.get(), static_cast<uint32_t>(index),
                               isWhole ? once : once | MODEL_PLAY_FROM_END | MODEL_PLAY_AT_ONCE);
    return index;
}

void GadgetView::Open(uint32_t moveFlags)
{
    const int32_t index = Play(SEQUENCE_OPEN, moveFlags & GADGET_OPENS, moveFlags);
    const float opened = AvSeqGetEventTime(model.get(), index, EVENT_DONE);
    ScheduleTrigger(std::isfinite(opened) ? opened : 0, AtOpened{});
}

void GadgetView::Close(uint32_t moveFlags)
{
    if (Play(SEQUENCE_CLOSED, moveFlags & GADGET_SHUTS, moveFlags) < 0)
        Play(0, moveFlags & GADGET_SHUTS, moveFlags);
}

void GadgetView::PlayLaunch()
{
    int32_t index = AvSeqPickSequence(model.get(), SEQUENCE_LAUNCH, 0);
    if (index < 0)
    {
        LogPrint(LOG_FAILURE, "Gadget lacks launch animation");
        index = 0;
    }
    ModelPlaySequenceIndex(model.get(), static_cast<uint32_t>(index), MODEL_PLAY_ONCE);
    float leaves = AvSeqGetEventTime(model.get(), index, EVENT_DONE);
    if (!std::isfinite(leaves))
    {
        LogPrint(LOG_FAILURE, "Gadget launch animation lacks execute trigger");
        leaves = 0;
    }
    ScheduleTrigger(leaves, AtGadgetLaunch{});
}

void GadgetView::Launch(const ActLaunch& launch)
{
    if (m_launches.size() >= MOST_WAITING || !s_launched.Take())
        return;
    if (launch.effect < EFFECT_NONE)
        ModelPreload(ConstEffectGet(launch.effect).file);
    m_launches.push_back(launch);
    if (!FindUnfiredTrigger<AtGadgetLaunch>())
        ScheduleTrigger(0, AtGadgetLaunch{});
}

// All that were told for this moment.
void GadgetView::LaunchNext()
{
    for (const ActLaunch& launch : std::exchange(m_launches, {}))
    {
        const PathPos& target = launch.target;
        const Vec3 to = {target.x, target.y, MapGetAltitude(target, GROUND_RADIUS)};
        if (launch.effect < EFFECT_NONE)
            AvProjLaunch(ConstEffectGet(launch.effect).file, GetAttachPoint(LOCATION_LAUNCH), to, launch.seconds, 0, 0);
        ScheduleTrigger(std::min(launch.seconds, PROJ_LONGEST_FLIGHT), AtArrival{{}, launch.projectile});
    }
}

// Each that arrives is looked for among all that are awaited.
void GadgetView::Await(uint32_t projectile)
{
    if (!s_awaited.Take())
        return;
    AvCharAwaitGlobal(projectile);
    const bool isLaunched = std::ranges::any_of(m_launches, [projectile](const ActLaunch& launch)
                                                { return launch.projectile == projectile; });
    if (!isLaunched && !FindArrival(projectile))
        AvCharReleaseGlobalAction(projectile);
}

void GadgetView::SetColour(uint32_t color)
{
    if (const Owned<HGrTexture> texture = AvUtilRestoreTexture(model.get(), {2, 1}); color)
        AvUtilTint(texture.get(), ConstColorGetTeamAdjust(color));
}

void GadgetView::SetEmblem(uint32_t partyKey)
{
    const AvMatchParty party = g_avServices.getMatchParty ? g_avServices.getMatchParty(partyKey) : AvMatchParty();
    const Owned<HGrTexture> texture = party.emblem ? AvUtilRestoreTexture(model.get(), {2}) : nullptr;
    if (texture)
        CompositeApplyEmblemToModel(texture.get(), CompositeResolution::FULL, party.emblem, party.color);
    else
        SetColour(party.color);
}

template <typename... Params, typename... Args>
void With(AgentId agent, void (GadgetView::*function)(Params...), Args... args)
{
    if (auto* view = static_cast<GadgetView*>(AvManagerFindKind(agent, AV_KIND_GADGET)))
        (view->*function)(args...);
}
}

void AvGadgetCreate(AgentId agent, uint32_t kind)
{
    if (AvManagerTakes(agent))
        AvManagerAddView(std::make_unique<GadgetView>(agent, kind));
}

void AvGadgetRemove(AgentId agent)
{
    if (IAgentView* view = AvManagerFindKind(agent, AV_KIND_GADGET))
        AvManagerRemoveView(*view);
}

void AvGadgetOpen(AgentId agent, uint32_t flags)
{
    With(agent, &GadgetView::Open, flags);
}

void AvGadgetClose(AgentId agent, uint32_t flags)
{
    With(agent, &GadgetView::Close, flags);
}

uint32_t AvGadgetGetKindFlags(AgentId agent)
{
    const auto* view = static_cast<const GadgetView*>(AvManagerFindKind(agent, AV_KIND_GADGET));
    return view ? view->KindFlags() : 0;
}

void AvGadgetLaunch(AgentId agent, const PathPos& target, float seconds, EffectId effect, uint32_t projectile)
{
    With(agent, &GadgetView::Launch, ActLaunch{{}, projectile, seconds, effect, target});
}

void AvGadgetAwait(AgentId agent, uint32_t projectile, uint32_t)
{
    With(agent, &GadgetView::Await, projectile);
}

void AvGadgetPlayLaunch(AgentId agent)
{
    With(agent, &GadgetView::PlayLaunch);
}

void AvGadgetSetColour(AgentId agent, uint32_t color)
{
    With(agent, &GadgetView::SetColour, color);
}

void AvGadgetSetEmblem(AgentId agent, uint32_t partyKey)
{
    With(agent, &GadgetView::SetEmblem, partyKey);
}

void AvGadgetSetSelectable(AgentId agent, bool isSelectable)
{
    auto* view = static_cast<GadgetView*>(AvManagerFindKind(agent, AV_KIND_GADGET));
    if (!view)
        return;
    view->isSelectable = isSelectable;
    view->Refilter();
    if (!isSelectable)
        AvSelectOnViewRemoved(agent, false);
}
