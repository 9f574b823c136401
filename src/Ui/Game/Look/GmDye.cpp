#include "Ui/Game/Look/GmDye.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Game/Look/GmDyeMix.h"
#include "Ui/Game/Look/GmOwnLook.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/GmItemUses.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiApi.h"

#include <array>
#include <utility>

namespace
{
constexpr uint32_t NO_COLOR = 14;     // of dyes without one

uint32_t DyeOf(ItemId item)
{
    const uint32_t dye = item != ItemId{} && ItCliItemExists(item) && ItCliItemGetData(item).type == ITEM_TYPE_DYE
                             ? ItCliItemGetDye(item)
                             : 0;
    return dye == NO_COLOR ? 0 : dye;
}

// --- A slot for a dye ---

FR_MESSAGE(71, DyeSlotSetMsg, ItemId dye;);     // tells nobody
FR_MESSAGE(6, DyeSlotChanged, ItemId dye;);     // by the player

class DyeSlot : public GmPlain
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        FrSendMessage(Frame(), GmItemImageFlagsMsg{GM_ITEM_NO_TIP});     // it has its own
        FrTipSetPlacement(Frame(), FR_TIP_TOP | FR_TIP_RIGHT, FR_TIP_BOTTOM | FR_TIP_LEFT, {-20, -20});
    }
    void Set(const DyeSlotSetMsg& in)
    {
        m_dye = in.dye;
        FrSendMessage(Frame(), GmItemImageItemMsg{0, IdNumber(m_dye), GmItemKind::ITEM});
        if (const CodedText names = m_dye != ItemId{} ? ConstItemGetDyeNames(DyeOf(m_dye)) : CodedText())
            UiTipSetText(Frame(), names);
        else
            FrTipClear(Frame());
    }
    void Press(const FrPressMsg& in)
    {
        constexpr FrArea SIZE = {52, 64};
        if (in.button != OsMouseButton::LEFT || m_dye == ItemId{})
            return;
        const ItemId dye = m_dye;
        m_drag.Begin(Frame(), GmDragDye{dye},
                     {&GmCtlItemImageProc, SIZE,
                      GmItemImageParam{GM_ITEM_NO_BACK | GM_ITEM_FADED, 0, IdNumber(dye), GmItemKind::ITEM}});
        Change({});
    }
    void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag() { m_drag.End(Frame()); }
    void DragOver(FrDragOverMsg& in)
    {
        const bool takes = DyeIn(in) != ItemId{};
        in.answer = takes ? GM_DRAG_PUT : GM_DRAG_REFUSED;
        SetLit(takes);
    }
    void Leave() { SetLit(false); }
    void Drop(FrDropMsg& in)
    {
        const ItemId dye = DyeIn(in);
        in.answer = dye != ItemId{} ? GM_DRAG_PUT : GM_DRAG_REFUSED;
        if (dye != ItemId{})
            Change(dye);
    }
    void Refresh() override     // once something has left its place: it may only have been moved
    {
        if (m_dye != ItemId{} && !ItCliItemIsPlaced(m_dye))
            Change({});
    }

private:
    static ItemId DyeIn(const FrDrag& in)
    {
        const auto* item = in.As<GmDragItem>();
        const auto* dye = in.As<GmDragDye>();
        const ItemId dragged = item ? item->item : dye ? dye->dye : ItemId{};
        return DyeOf(dragged) ? dragged : ItemId{};
    }
    void SetLit(bool isLit)
    {
        if (std::exchange(m_isLit, isLit) != isLit)
            FrSendMessage(Frame(), GmItemImageFlagsMsg{GM_ITEM_NO_TIP | (isLit ? uint32_t{GM_ITEM_FRAMED} : 0)});
    }
    void Change(ItemId dye)
    {
        Set({dye});
        FrNotifyParent(Frame(), DyeSlotChanged{dye});
    }

    ItemId m_dye{};
    bool m_isLit = false;     // under a dye that it takes
    GmDragSource m_drag;
};
constexpr FrRow<DyeSlot> SLOT_ROWS[] = {
    FrAfter<FrCreateMsg, &DyeSlot::Create>, FrOn<DyeSlotSetMsg, &DyeSlot::Set>,
    FrOn<FrPressMsg, &DyeSlot::Press>,      FrOn<FrDragMoveMsg, &DyeSlot::Drag>,
    FrOn<FrDragEndMsg, &DyeSlot::EndDrag>,  FrOn<FrDragOverMsg, &DyeSlot::DragOver>,
    FrOn<FrDropTargetMsg, &DyeSlot::Leave>, FrOn<FrDropMsg, &DyeSlot::Drop>,
    FrHear<ItemLeft, &DyeSlot::Later>,
};
constinit const FrClass DYE_SLOT = {.rows = SLOT_ROWS, .base = &GmCtlItemImageProc};

// --- The own character, on whom things are dropped ---

FR_MESSAGE(8, DyeTargetDropped, ItemId item;);

class DyeFigure : public CtlInstance
{
public:
    void Create() { FrSetMouseMask(Frame(), FR_MOUSE_DROP); }
    void DragOver(FrDragOverMsg& in) const { in.answer = Takes(in) ? GM_DRAG_PUT : GM_DRAG_REFUSED; }
    void Drop(FrDropMsg& in)
    {
        in.answer = Takes(in) ? GM_DRAG_PUT : GM_DRAG_REFUSED;
        if (in.answer)
            FrNotifyParent(Frame(), DyeTargetDropped{in.As<GmDragItem>()->item});
    }

private:
    static bool Takes(const FrDrag& in)
    {
        const auto* dragged = in.As<GmDragItem>();
        return dragged && !dragged->isBag && GmDyeTakes(dragged->item);
    }
};
constexpr FrRow<DyeFigure> FIGURE_ROWS[] = {
    FrAfter<FrCreateMsg, &DyeFigure::Create>,
    FrOn<FrDragOverMsg, &DyeFigure::DragOver>,
    FrOn<FrDropMsg, &DyeFigure::Drop>,
};
constinit const FrClass DYE_FIGURE = {.rows = FIGURE_ROWS, .base = &GmDollProc};

// --- The window ---

enum : uint32_t
{
    APPLY,
    CANCEL,
    FIRST_DYE,
    PREVIEW = FIRST_DYE + GM_DYES,
    WARNING
};
constexpr FrChild CHILDREN[] = {
    {APPLY, u"Apply", &UiCtlBtnProc, CTL_BTN_ART, TEXT_DYE_TITLE},
    {CANCEL, u"Cancel", &UiCtlBtnProc, CTL_BTN_ART, TEXT_CANCEL},
    {FIRST_DYE, u"Dye1", &DYE_SLOT},
    {FIRST_DYE + 1, u"Dye2", &DYE_SLOT},
    {FIRST_DYE + 2, u"Dye3", &DYE_SLOT},
    {FIRST_DYE + 3, u"Dye4", &DYE_SLOT},
    {PREVIEW, u"Preview", &DYE_FIGURE, GM_DOLL_BACKDROP | GM_DOLL_ONE_HEIGHT},
    {WARNING, u"MixWarning", &CtlTextProc, CTL_TEXT_CENTRE},
};

class Dye : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    template <uint32_t SLOT>
    void PutDye(const DyeSlotChanged& in);
    void PutTarget(const DyeTargetDropped& in)
    {
        m_target = in.item;
        Update();
    }
    void Refresh() override
    {
        if (m_target != ItemId{} && !ItCliItemIsPlaced(m_target))
            PutTarget({});
    }
    void Apply();
    void Close() { FrDestroy(Frame()); }

private:
    uint32_t Mix() const
    {
        uint32_t mix = 0;
        for (const ItemId dye : m_dyes)
            mix = GmDyeMixAdd(mix, DyeOf(dye));
        return mix;
    }
    void Update();
    void ShowTarget(uint32_t mix);

    std::array<ItemId, GM_DYES> m_dyes{};
    ItemId m_target{}, m_seen{};     // the second one is where the camera looks
};

void Dye::Create(const FrCreateMsg& in)
{
    constexpr uint32_t WARNING_COLOR = 0xFFFC423B;
    // The view hands on what was asked for, or another window its own wish.
    const auto& asked = in.Get<DyeWanted>();
    const auto& param = in.Get<GmDyeParam>();
    const ItemId dye = asked.dye != ItemId{} ? asked.dye : param.dye;
    m_target = asked.target != ItemId{} ? asked.target : param.target;
    if (!GmDyeTakes(m_target))
        m_target = {};
    constexpr FrArea LARGEST = {400, 600};
    FrCreateChildren(Frame(), CHILDREN, u"GmView-Dye");
    FrSetMaxSize(Frame(), LARGEST);
    FrSendMessage(Child(WARNING), CtlTextColorMsg{WARNING_COLOR});
    for (uint32_t slot = 0; slot < GM_DYES; ++slot)
        FrSendMessage(Child(FIRST_DYE + slot), DyeSlotSetMsg{slot == 0 && DyeOf(dye) ? dye : ItemId{}});
    if (DyeOf(dye))
        m_dyes[0] = dye;
    const FrameId preview = Child(PREVIEW);
    FrSendMessage(preview, GmDollAppearanceMsg{GmOwnLookGet()});
    FrSendMessage(preview, GmDollColorMsg{GM_PREVIEW_COLOR, true});
    FrSendMessage(preview, GmDollFocusMsg{GmDollPreset::WHOLE, true});
    Update();
}

// A stack fills as many slots as it has pieces; the newest one counts.
template <uint32_t SLOT>
void Dye::PutDye(const DyeSlotChanged& in)
{
    if (in.dye != ItemId{})
    {
        uint32_t used = 1;
        for (uint32_t slot = 0; slot < GM_DYES; ++slot)
            if (slot != SLOT && m_dyes[slot] == in.dye && used++ >= ItCliItemGetQuantity(in.dye))
            {
                m_dyes[slot] = {};
                FrSendMessage(Child(FIRST_DYE + slot), DyeSlotSetMsg{});
            }
    }
    m_dyes[SLOT] = in.dye;
    Update();
}

void Dye::Update()
{
    const uint32_t mix = Mix();
    GmDyeJob job = {.hasTarget = m_target != ItemId{}, .mix = mix};
    for (const ItemId dye : m_dyes)
        if (const uint32_t colors = DyeOf(dye))
            (GmDyeIsMixture(colors) ? job.hasMixtures : job.hasPlain) = true;
    if (job.hasTarget && ItCliItemGetFlags(m_target) & ITEM_DYED)
        job.targetMix = ItCliItemGetData(m_target).color;
    const CodedText refusal = GmDyeMixRefuse(job);
    CtlTextSetText(Child(WARNING), refusal ? refusal : CodedText(TEXT_EMPTY));
    FrEnable(Child(APPLY), !refusal);
    ShowTarget(mix);
}

void Dye::ShowTarget(uint32_t mix)
{
    constexpr GmDollPreset VIEWS[COMPOSITE_EQUIPMENT_SLOTS] = {
        GmDollPreset::MAIN_HAND, GmDollPreset::OFF_HAND, GmDollPreset::CHEST, GmDollPreset::LEGS,  GmDollPreset::HELMET,
        GmDollPreset::FEET,      GmDollPreset::GLOVES,   GmDollPreset::CHEST, GmDollPreset::HELMET};
    const FrameId preview = Child(PREVIEW);
    const uint32_t slot =
        m_target == ItemId{} ? COMPOSITE_EQUIPMENT_SLOTS : ItCliItemTypeGetSlot(ItCliItemGetData(m_target).type);
    GmOwnLookWear(preview, slot < COMPOSITE_EQUIPMENT_SLOTS ? 1u << slot : 0);
    const uint32_t shade = GmDyeMixColor(mix) >> 1 & 0x7F7F7F;     // the full color outshines what is dyed
    FrSendMessage(preview, GmDollColorMsg{0xFF000000 | shade, false});
    const bool isBow = slot < COMPOSITE_EQUIPMENT_SLOTS && ItCliItemGetData(m_target).type == ITEM_TYPE_LONGBOW;
    const GmDollPreset view = isBow                              ? GmDollPreset::OFF_HAND     // which holds it
                              : slot < COMPOSITE_EQUIPMENT_SLOTS ? VIEWS[slot]
                                                                 : GmDollPreset::WHOLE;
    if (slot < COMPOSITE_EQUIPMENT_SLOTS)
        FrSendMessage(preview, GmDollItemMsg{m_target, slot, mix});
    FrSendMessage(preview, GmDollMouseMsg{{.turns = true, .hasCursor = true, .zoom = view}});
    FrSetMouseMask(preview, FR_MOUSE_DROP);
    std::optional<float> side;
    if (m_target != std::exchange(m_seen, m_target))
    {
        constexpr float LEFT = GM_DOLL_FRONT + 1;     // where one sees more than a shield's edge
        const bool isShield = m_target != ItemId{} && ItCliItemGetData(m_target).type == ITEM_TYPE_SHIELD;
        side = isShield ? LEFT : GM_DOLL_FRONT;
    }
    FrSendMessage(preview, GmDollFocusMsg{view, false, side});
}

void Dye::Apply()
{
    constexpr FileId DYED{91632};
    std::vector<ItemId> dyes;
    for (const ItemId dye : m_dyes)
        if (dye != ItemId{})
            dyes.push_back(dye);
    if (m_target == ItemId{} || dyes.empty())
        return;
    ItCliRequestDye(m_target, dyes);
    UiPlaySound(DYED);
    Close();
}

constexpr FrRow<Dye> ROWS[] = {
    FrOn<FrCreateMsg, &Dye::Create>,
    FrFrom<FIRST_DYE, DyeSlotChanged, &Dye::PutDye<0>>,
    FrFrom<FIRST_DYE + 1, DyeSlotChanged, &Dye::PutDye<1>>,
    FrFrom<FIRST_DYE + 2, DyeSlotChanged, &Dye::PutDye<2>>,
    FrFrom<FIRST_DYE + 3, DyeSlotChanged, &Dye::PutDye<3>>,
    FrFrom<PREVIEW, DyeTargetDropped, &Dye::PutTarget>,
    FrFrom<APPLY, CtlClicked, &Dye::Apply>,
    FrFrom<CANCEL, CtlClicked, &Dye::Close>,
    FrHear<ItemLeft, &Dye::Later>,
};
}

constinit const FrClass GmDyeProc = {.rows = ROWS, .base = &CtlDefProc};
