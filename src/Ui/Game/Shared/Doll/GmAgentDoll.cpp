#include "Ui/Game/Shared/Doll/GmAgentDoll.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Events/GuildEvents.h"
#include "Events/ItemEvents.h"
#include "Events/WindowEvents.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/Game/Shared/Item/GmGold.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Window/GmCtlSelection.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiTip.h"

#include <utility>

namespace
{
enum : uint32_t
{
    BORDER,
    DOLL,
    SELECTION
};
constexpr uint32_t BLACK = 0xFF000000;

// What of the own character the player doesn't want to be seen here.
uint32_t GetHidden(bool hasOtherEmblem)
{
    constexpr std::pair<CharCliPiece, uint32_t> HIDES[] = {{CharCliPiece::CAPE, GM_DOLL_HIDE_EMBLEM},
                                                           {CharCliPiece::HEADGEAR, GM_DOLL_HIDE_HELMET},
                                                           {CharCliPiece::COSTUME, GM_DOLL_HIDE_COSTUME},
                                                           {CharCliPiece::HEAD_COSTUME, GM_DOLL_HIDE_COSTUME_HEAD}};
    constexpr uint32_t COSTUMES = GM_DOLL_HIDE_COSTUME | GM_DOLL_HIDE_COSTUME_HEAD;
    const InstanceKind kind = MsCliGetInstanceKind();
    const uint32_t map = MsCliGetMapFlags();
    uint32_t hidden = 0;
    if (kind != InstanceKind::NONE)
        for (const auto& [piece, hides] : HIDES)
            if (!CharCliIsVisibilityFlagSet(CharCliVisibilityBit(piece, kind == InstanceKind::TOWN)))
                hidden |= hides;
    if (kind == InstanceKind::FIELD && map & MISSION_HAS_MATCHES && !(map & MISSION_ALLOWS_COSTUMES))
        hidden |= COSTUMES;
    return hasOtherEmblem ? (hidden & ~uint32_t{GM_DOLL_HIDE_EMBLEM}) | COSTUMES : hidden;
}

class AgentDoll : public GmFollower
{
public:
    void Create()
    {
        if (FrTestStyle(Frame(), GM_AGENT_DOLL_BORDER))
        {
            const FrameId border = FrCreate(Frame(), {.id = BORDER, .proc = &CtlDefProc, .style = FR_STYLE_FILL});
            FrHandlerPush(border, &UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER);
            FrSetDrawOrder(border, 1);
            FrIgnoreMouse(border);
        }
        const bool hasBackdrop = FrTestStyle(Frame(), GM_AGENT_DOLL_BACKDROP);
        FrCreate(Frame(), {.id = DOLL,
                           .proc = &GmDollProc,
                           .style = FR_STYLE_ARRANGED | FR_STYLE_HIDDEN | GM_DOLL_ONE_HEIGHT |
                                    (hasBackdrop ? uint32_t{GM_DOLL_BACKDROP} : 0)});
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
    }
    void Arrange(const FrLayoutMsg& in)
    {
        const float inset = FrIsValid(Child(BORDER)) ? 2 : 0;     // to within its line
        FrSetPlacement(Child(DOLL), {inset, inset, in.width - inset, in.height - inset});
    }
    void Refresh() override;

    // --- What changes about the agent ---
    void RefreshModel();
    void RefreshEmblem()
    {
        std::optional<EmblemDesign> design = m_emblem;
        if (!design && IsOwn())
            if (const EmblemDesign* own = GuCliGuildGetTabard(GuCliGetOwnGuildId()))
                design = *own;
        Tell(GmDollEmblemMsg{design});
    }
    void RefreshHidden()
    {
        if (IsOwn())
            Tell(GmDollHideMsg{UINT32_MAX, GetHidden(m_emblem.has_value())});
    }
    void HearEquipped(const ItemEquipped& in)
    {
        if (in.agent == Owner())
            Tell(GmDollItemMsg{in.isShown ? in.item : ItemId{}, in.slot});
    }
    void HearUnequipped(const ItemUnequipped& in)
    {
        if (in.agent == Owner())
            Tell(GmDollItemMsg{{}, in.slot});
    }

    // --- From its owner ---
    void SetColor(const GmAgentDollColorMsg& in)
    {
        if (ED_CHECK(FrTestStyle(Frame(), GM_AGENT_DOLL_BACKDROP)))
            Tell(GmDollColorMsg{in.color, in.isAtOnce});
    }
    void SetHover(const GmAgentDollHoverMsg& in) { FrSendMessage(Selection(), GmSelectionHoverMsg{in.isOver}); }
    void SetChosen(const GmAgentDollChosenMsg& in) { FrSendMessage(Selection(), GmSelectionChosenMsg{in.isChosen}); }
    void SetMouse(const GmAgentDollMouseMsg& in) { Tell(GmDollMouseMsg{in}); }
    void SetEmblem(const GmAgentDollEmblemMsg& in)
    {
        m_emblem = in.design;
        RefreshEmblem();
        RefreshHidden();
    }
    void Focus(const GmAgentDollFocusMsg& in)
    {
        constexpr uint32_t BELOW_HEAD = 0xFFFFFF70;     // components that a portrait doesn't show
        Tell(GmDollFocusMsg{in.preset, in.isAtOnce});
        Tell(GmDollHiddenPartsMsg{in.isAtOnce && in.preset == GmDollPreset::HEAD ? BELOW_HEAD : 0});
    }

    // --- The player ---
    void HearPress(const GmDollPressed& in) { FrNotifyParent(Frame(), GmAgentDollPressed{in}); }
    void HearHover(const GmDollHovered& in) { FrNotifyParent(Frame(), GmAgentDollHovered{in.isOver}); }
    void DragOver(FrDragOverMsg& in) { in.answer = AnswerTo(in); }
    void Drop(FrDropMsg& in)
    {
        in.answer = AnswerTo(in);
        if (in.answer == GM_DRAG_EQUIP)
            GamePost(EquipWanted{in.As<GmDragItem>()->item, Agent()});
    }

    // Without anybody, or with somebody out of sight, it is a black box.
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (!FrIsShown(Child(DOLL)) && FrTestStyle(Frame(), GM_AGENT_DOLL_BACKDROP) && in.Has(LAYER))
            FrContentAddRect(Frame(), in.rect, BLACK, LAYER);
    }

private:
    bool IsOwn() const { return Agent() != AgentId{} && Agent() == CharCliPlayerGetAgent(); }
    AgentId Owner() const { return GmItemHelpersAgentToOwner(Agent()); }

    template <typename Message>
    void Tell(const Message& message) const
    {
        FrSendMessage(Child(DOLL), message);
    }
    void ShowDoll(bool isShown) const
    {
        FrShow(Child(DOLL), isShown);
        FrInvalidate(Frame());
    }
    FrameId Selection()
    {
        if (Child(SELECTION) == FrameId{})
        {
            FrSetDrawOrder(FrCreate(Frame(), {.id = SELECTION, .proc = &GmCtlSelectionProc, .style = FR_STYLE_FILL}),
                           2);
            FrIgnoreMouse(Child(SELECTION));
        }
        return Child(SELECTION);
    }

    uint32_t AnswerTo(const FrDrag& in) const
    {
        if (const auto* money = in.As<GmDragMoney>())
            return money->isStored && IsOwn() && GmGoldMaxWithdraw() > 0 ? GM_DRAG_TAKEN : GM_DRAG_REFUSED;
        const auto* dragged = in.As<GmDragItem>();
        if (!dragged || dragged->isBag || Owner() == AgentId{} || !ItCliItemIsEquippable(dragged->item))
            return GM_DRAG_REFUSED;
        const bool isArmor = GmItemHelpersIsArmorSlotMask(ItCliItemGetSlotMask(dragged->item));
        return isArmor && CharCliHeroFindByAgent(Agent()) ? GM_DRAG_REFUSED : GM_DRAG_EQUIP;
    }

    std::optional<EmblemDesign> m_emblem;     // in place of the guild's
};

void AgentDoll::Refresh()
{
    const FrameId doll = Child(DOLL);
    FrTipClear(doll);
    if (Agent() == AgentId{})
        return ShowDoll(false);

    for (uint32_t slot = 0; slot < COMPOSITE_EQUIPMENT_SLOTS; ++slot)
        Tell(GmDollItemMsg{{}, slot});
    RefreshModel();
    RefreshEmblem();
    Tell(GmDollHideMsg{UINT32_MAX, 0});
    RefreshHidden();
    // What other players wear belongs to their appearance.
    const uint32_t slots = CharCliCharacterGetAppearance(Agent()) && !IsOwn() ? 2 : COMPOSITE_EQUIPMENT_SLOTS;
    for (uint32_t slot = 0; slot < slots; ++slot)
        if (const ItCliEquipped worn = ItCliAgentGetEquippedItem(Owner(), slot); worn.isShown)
            Tell(GmDollItemMsg{worn.item, slot});
    // A bundle is carried in place of the weapons.
    if (const ItemId bundle = CharCliAgentGetBundle(Agent()); bundle != ItemId{} && Owner() != AgentId{})
        Tell(GmDollItemMsg{bundle, 0});
    if (FrTestStyle(Frame(), GM_AGENT_DOLL_NAME_TIP))
    {
        UiTipSetText(doll, CharCliAgentGetName(Agent()));
        FrTipSetPlacement(doll, FR_TIP_RIGHT, FR_TIP_LEFT);
    }
}

void AgentDoll::RefreshModel()
{
    constexpr HeroId GIANT{16};     // too large to be seen from as near as others
    constexpr uint32_t NUMBER = 0xFFFF;
    ShowDoll(true);
    if (IsOwn())
    {
        const std::optional<CompositeItems> worn = CompositePlayerGetItems(nullptr);
        Tell(GmDollCompositeMsg{});
        return Tell(GmDollAppearanceMsg{worn ? worn->appearance : 0});
    }
    if (const CharAppearance* look = CharCliCharacterGetAppearance(Agent()))
    {
        Tell(GmDollCompositeMsg{});
        Tell(GmDollAppearanceMsg{look->appearance});
        for (size_t i = 0; i < look->components.size(); ++i)
            if (const uint32_t component = look->components[i]; component & NUMBER)
                Tell(GmDollComponentMsg{component & NUMBER, component >> 16, look->componentData[i]});
        return;
    }

    const AvModelCopy copy = AvCharCreateModelCopy(Agent());
    const HeroActive* hero = CharCliHeroFindByAgent(Agent());
    if (!copy.model)
        return ShowDoll(false);
    if (hero && hero->hero == GIANT)
        Tell(GmDollFarCompositeMsg{copy.composite.get(), copy.model.get()});
    else
        Tell(GmDollCompositeMsg{copy.composite.get(), copy.model.get()});
}

constexpr FrRow<AgentDoll> ROWS[] = {
    FrOn<FrCreateMsg, &AgentDoll::Create>,
    FrOn<FrLayoutMsg, &AgentDoll::Arrange>,
    FrOn<FrBuildMsg, &AgentDoll::Build>,
    FrOn<FrDragOverMsg, &AgentDoll::DragOver>,
    FrOn<FrDropMsg, &AgentDoll::Drop>,
    FrFrom<DOLL, GmDollPressed, &AgentDoll::HearPress>,
    FrFrom<DOLL, GmDollHovered, &AgentDoll::HearHover>,
    // what changes about the agent
    GmAbout<AgentShown, &AgentDoll::RefreshModel>,
    GmAbout<HeroValueChanged, &AgentDoll::RefreshModel>,
    FrHear<VisibilityChanged, &AgentDoll::RefreshHidden>,
    FrHear<OwnGuildSet, &AgentDoll::RefreshEmblem>,
    FrHear<OwnGuildCleared, &AgentDoll::RefreshEmblem>,
    FrHear<GuildEmblemChanged, &AgentDoll::RefreshEmblem>,
    FrHear<ItemEquipped, &AgentDoll::HearEquipped>,
    FrHear<ItemUnequipped, &AgentDoll::HearUnequipped>,
    // from its owner
    FrOn<GmAgentDollColorMsg, &AgentDoll::SetColor>,
    FrOn<GmAgentDollHoverMsg, &AgentDoll::SetHover>,
    FrOn<GmAgentDollChosenMsg, &AgentDoll::SetChosen>,
    FrOn<GmAgentDollMouseMsg, &AgentDoll::SetMouse>,
    FrOn<GmAgentDollEmblemMsg, &AgentDoll::SetEmblem>,
    FrOn<GmAgentDollFocusMsg, &AgentDoll::Focus>,
};
}

constinit const FrClass GmAgentDollProc = {.rows = ROWS};
