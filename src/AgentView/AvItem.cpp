#include "AgentView/AvCharInt.h"
#include "AgentView/AvFiles.h"
#include "AgentView/AvSound.h"
#include "Base/rtl/Log.h"
#include "Model/ModelLocation.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/Const/ConstTable.h"
#include "Text/TextNames.h"

#include <algorithm>

namespace
{
constexpr ModelSequenceId SEQUENCE_LIES{809390854};
constexpr uint32_t SEQUENCE_FALLS = 0;

constexpr uint8_t TYPES_IN_SCENES[] = {ITEM_TYPE_BUNDLE, ITEM_TYPE_TROPHY};

constexpr uint32_t COLOR_RING = 0xFF00FF00, COLOR_FAINT_RING = 0x6000FF00;
constexpr uint32_t COLOR_RESERVED = 0xFF808080;
constexpr float HIT_RADIUS = 1.5f, LEAST_HEIGHT = 25;     // so that small things can be clicked

struct ItemSoundRow
{
    FileId drop, pickup;
};
#include "Tables/ItemSound.inc"

struct Pair
{
    AgentId item, other;
};
struct State
{
    std::vector<Pair> drops;       // what whoever drops it still holds back
    std::vector<Pair> pickups;     // what somebody bends down for
};
State s_state;

class ItemView final : public IAgentView
{
public:
    ItemView(AgentId agent, ItemId item);
    ~ItemView() override
    {
        std::erase_if(s_state.pickups, [this](const Pair& pair) { return pair.item == agent; });
    }

    AvRing GetSelectionRing(bool isPrimary) const override
    {
        return {isPrimary ? COLOR_RING : COLOR_FAINT_RING, AvRingStyle::DOUBLE};
    }
    AvTag GetTagInfo(AvTagDetail* detail) const override;
    void Update(float seconds) override
    {
        if (!isPickedUp)
            IAgentView::Update(seconds);
    }
    bool HitTest(const Vec3& origin, const Vec3& direction, float& distance) const override
    {
        const float top = position.z - std::max(Height(), LEAST_HEIGHT);
        return HitCylinder(origin, direction, {HIT_RADIUS * Radius(), top, position.z}, distance);
    }
    void CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models) override;
    std::optional<float> MatchesFilter(uint32_t filter) const override;
    void OnTrigger(AvTrigger& trigger) override;

    void BuildModel();
    void Appear(bool isAnimated);
    void Reserve(AgentId forAgent);
    void UpdateTagRule();
    void PlaySound(FileId ItemSoundRow::*sound) const;

    const ItemId item;
    bool isPickedUp = false;

private:
    std::optional<AvItem> Data() const { return g_avServices.getItem ? g_avServices.getItem(item) : std::nullopt; }
    bool IsReserved() const;     // for somebody else
    bool Fall();
    void Land();

    AgentId m_assignee{};
    bool m_isShown = false;
    Owned<HModel> m_carrier, m_glint;
};

ItemView::ItemView(AgentId agent, ItemId item) : IAgentView(agent, AV_KIND_ITEM), item(item)
{
    BuildModel();
    if (std::ranges::none_of(s_state.drops, [agent](const Pair& pair) { return pair.item == agent; }))
        Appear(false);
}

void ItemView::BuildModel()
{
    const std::optional<AvItem> data = Data();
    if (!data)
        return;
    const bool isComposite = data->flags & ITEM_COMPOSITE;
    const Owned<HModel> made(isComposite ? CompositeCreateItemModel(item, position)
                                         : ModelCreate(FileId{data->id}, position, MODEL_NO_IMPOSTOR));
    if (!made)
        return;
    if (!isComposite && !ConstItemColorIsNeutral(data->color, data->flags))
        AvUtilTint(AvUtilRestoreTexture(made.get(), {1}).get(),
                   ConstItemColorDecodeAny(data->color, data->flags, data->dye));
    SetModel(made.get());
    ModelPlaySequence(made.get(), SEQUENCE_LIES, MODEL_PLAY_FROM_END | MODEL_PLAY_AT_ONCE);
}

bool ItemView::IsReserved() const
{
    return m_assignee != AgentId{} && m_assignee != AvGetViewAgent() &&
           AgGetAgentInfo(m_assignee).type == AgentType::CHARACTER;
}

AvTag ItemView::GetTagInfo(AvTagDetail* detail) const
{
    const bool isReserved = IsReserved();
    const CodedText name = g_avServices.getItemName ? g_avServices.getItemName(item, !isReserved) : nullptr;
    if (!name)
        return {};
    if (detail)
    {
        const CodedText about = g_avServices.getItemDescription ? g_avServices.getItemDescription(item) : nullptr;
        const CodedText owner = isReserved && g_avServices.getName ? g_avServices.getName(m_assignee) : nullptr;
        detail->text = owner ? TextJoin(about, TEXT_LINE_BREAK, {TEXT_RESERVED_FOR, Str1(owner)}) : about;
    }
    const uint32_t color = isReserved ? COLOR_RESERVED : 0;
    return {.name = name, .isFull = true, .color = color, .nearColor = color};
}

std::optional<float> ItemView::MatchesFilter(uint32_t filter) const
{
    const bool matches = filter & kind && !isPickedUp && !(filter & FILTER_NOT_RESERVED && IsReserved());
    return matches ? std::optional(0.0f) : std::nullopt;
}

void ItemView::CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models)
{
    if (isCulled || !m_isShown || !model)
        return;
    if (AvIsCinematic())
        if (const std::optional<AvItem> data = Data(); !data || !std::ranges::count(TYPES_IN_SCENES, data->type))
            return;
    Fade();
    if (!Opacity())
        return;
    ModelAnimate(m_carrier ? m_carrier.get() : model.get(), &models, seconds);
    if (m_glint)
        ModelAnimate(m_glint.get(), &models, seconds);
    flags |= AV_DRAWN;
}

// --- How it gets to the ground ---

void ItemView::Appear(bool isAnimated)
{
    m_isShown = true;
    if (!isAnimated || !Fall())
        Land();
}

bool ItemView::Fall()
{
    if (!model)
        return false;
    Owned<HModel> carrier(ModelCreate(FILE_ITEM_CARRIER, position, MODEL_NO_IMPOSTOR));
    const int32_t index = AvSeqPickSequence(carrier.get(), SEQUENCE_FALLS, 0);
    if (index < 0 || !ModelLink(carrier.get(), MODEL_GROUND, model.get()))
        return false;
    ModelPlaySequenceIndex(carrier.get(), static_cast<uint32_t>(index), MODEL_PLAY_AT_ONCE | MODEL_PLAY_ONCE);
    m_carrier = std::move(carrier);
    ScheduleTrigger(AvSeqGetDuration(m_carrier.get(), index), AtLanded{});
    return true;
}

void ItemView::OnTrigger(AvTrigger&)
{
    if (!m_carrier)
        return;
    if (model)
        ModelUnlink(m_carrier.get(), MODEL_GROUND, model.get());
    AvManagerReleaseLater(std::move(m_carrier));
    PlaceModel();
    Land();
}

void ItemView::Land()
{
    const std::optional<AvItem> data = Data();
    if (!m_glint && data && !(data->flags & ITEM_ASSIGNED))
        m_glint.reset(ModelCreate(FILE_ITEM_GLINT, position, MODEL_NO_IMPOSTOR));
    PlaySound(&ItemSoundRow::drop);
    UpdateTagRule();
}

void ItemView::PlaySound(FileId ItemSoundRow::*sound) const
{
    if (const std::optional<AvItem> data = Data(); data && data->type < std::size(ITEM_SOUND))
        AvSoundPlay(ITEM_SOUND[data->type].*sound, position, false);
}

void ItemView::Reserve(AgentId forAgent)
{
    m_assignee = forAgent;
    AvSelectRefreshAgent(agent);
    UpdateTagRule();
}

void ItemView::UpdateTagRule()
{
    const std::optional<AvItem> data = Data();
    SetFlag(AV_NO_NEAR_TAG, (data && data->flags & ITEM_NO_NEAR_TAG) || IsReserved());
    RefreshTag();
}

ItemView* Find(AgentId agent)
{
    return static_cast<ItemView*>(AvManagerFindKind(agent, AV_KIND_ITEM));
}

// What this one held back falls now.
template <typename Test>
void Release(Test isReleased)
{
    for (size_t i = 0; i < s_state.drops.size();)
    {
        const Pair pair = s_state.drops[i];
        if (!isReleased(pair.other))
        {
            ++i;
            continue;
        }
        s_state.drops.erase(s_state.drops.begin() + static_cast<ptrdiff_t>(i));
        if (ItemView* view = Find(pair.item))
            view->Appear(true);
    }
}
}

void AvItemCreate(AgentId agent, ItemId item)
{
    if (!AvManagerTakes(agent))
        return;
    if (const AvKind former = AvAgentGetKind(agent); former != AV_KIND_NONE)
        LogPrint(LOG_FAILURE, "Agentview type %d replaced by item", former);
    AvManagerAddView(std::make_unique<ItemView>(agent, item));
}

void AvItemRemove(AgentId agent)
{
    if (ItemView* view = Find(agent); view && !view->isPickedUp)
        AvManagerRemoveView(*view);
}

void AvItemAppear(AgentId agent, bool isAnimated)
{
    if (ItemView* view = Find(agent))
        view->Appear(isAnimated);
}

void AvItemDropFrom(AgentId itemAgent, AgentId source)
{
    if (itemAgent != AgentId{} && AvManagerFindView(source))
        s_state.drops.push_back({itemAgent, source});
}

void AvItemPickup(AgentId agent, AgentId taker)
{
    ItemView* view = Find(agent);
    if (!view || view->isPickedUp)
        return;
    if (!AvManagerFindCharView(taker))
    {
        AvManagerRemoveView(*view);
        return;
    }
    s_state.pickups.push_back({agent, taker});
    view->isPickedUp = true;
    AvSelectOnViewRemoved(agent, false);
    view->Refilter();
}

void AvItemRebuildModel(AgentId agent)
{
    ItemView* view = Find(agent);
    if (!view)
        return;
    if (view->model)
        view->DetachModel();
    view->BuildModel();
    view->UpdateTagRule();
}

void AvItemSetAssignee(AgentId agent, AgentId assignee)
{
    if (ItemView* view = Find(agent))
        view->Reserve(assignee);
}

ItemId AvItemGetId(AgentId agent)
{
    const ItemView* view = Find(agent);
    return view ? view->item : ItemId{};
}

// --- For the other modules ---

void AvItemPickupReached(AgentId taker)
{
    for (;;)
    {
        const auto pair = std::ranges::find(s_state.pickups, taker, &Pair::other);
        if (pair == s_state.pickups.end())
            return;
        ItemView& view = *Find(pair->item);     // whose end takes the pair along
        if (taker == AvGetViewAgent())
        {
            view.PlaySound(&ItemSoundRow::pickup);
            GameShow(ItemTaken{view.item, taker});
        }
        AvManagerRemoveView(view);
    }
}

void AvItemReleaseDrops(AgentId source)
{
    Release([source](AgentId other) { return other == source; });
}

void AvItemUpdate()
{
    // Characters let things fall once all is seen that came before.
    Release(
        [](AgentId source)
        {
            const CharView* view = AvManagerFindCharView(source);
            return view ? view->IsIdle() && !view->isDeathPending : !AvManagerFindView(source);
        });
    for (size_t i = 0; i < s_state.pickups.size();)
        if (AvManagerFindCharView(s_state.pickups[i].other))
            ++i;
        else
            AvManagerRemoveView(*Find(s_state.pickups[i].item));     // nobody takes it any more
}

void AvItemViewAgentChanged()
{
    AvManagerForEach(
        [](IAgentView& view)
        {
            if (view.kind == AV_KIND_ITEM)
                static_cast<ItemView&>(view).UpdateTagRule();
        });
}

void AvItemShutdown()
{
    s_state = {};
}
