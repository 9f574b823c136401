#include "Ui/Game/Item/InvSalvage.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Messages/KitKind.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/GmItemUses.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Item/GmTipPair.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>

namespace
{
constexpr float LINE = 12;
constexpr uint32_t MATERIALS = 3;     // behind three parts

// --- One choice ---

struct Choice
{
    ItemId item{};     // none: plain materials
};

class SalvageChoice : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_item = in.Get<Choice>().item;
        m_texts.Create(Frame());
        if (m_item != ItemId{})
        {
            FrCreate(Frame(), {.id = IMAGE,
                               .proc = &GmCtlItemImageProc,
                               .parameter = GmItemImageParam{GM_ITEM_NO_TIP, 0, IdNumber(m_item), GmItemKind::ITEM}});
            FrIgnoreMouse(Child(IMAGE));
            FrTipSet(Frame(), &GmTipItemProc, GmTipItemParam{IdNumber(m_item)});
        }
        if (m_item == ItemId{} || ItCliItemGetData(m_item).flags & ITEM_STACKS)
            return m_texts.SetTexts(Frame(), TEXT_CRAFTING_MATERIALS, nullptr);
        const ItCliNames names = ItCliItemGetNames(m_item, ITEM_NAME_COLORED, 1);
        m_texts.SetTexts(Frame(), names.name, names.description);
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t BACK_LAYER = 0, LAYER = 1;
        const float top = in.rect.y1 - LINE / 2;
        const Rect place = {LINE / 2, top - SIZE.height, LINE / 2 + SIZE.width, top};
        if (in.Has(BACK_LAYER))
            UiArtDrawHighlight(Frame(), in.rect, BACK_LAYER, m_isChosen, FrIsHovered(Frame()));
        if (!in.Has(LAYER))
            return;
        if (m_isChosen)
            GmCellAdd(Frame(), InvSlotGetArt(), uint32_t(InvBack::CHOSEN), place, LAYER);
        if (m_item == ItemId{})
            GmCellAdd(Frame(), ART_SALVAGE_SIGNS, MATERIALS, {place.x0, place.y0 + 4, place.x1, place.y1 - 5},
                      LAYER + 1);
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Inset(MARGINS_TOP | MARGINS_LEFT, LINE / 2);
        if (m_item != ItemId{})
            room.Place(Child(IMAGE), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                       {MARGINS_WIDTH | MARGINS_HEIGHT, SIZE.width, SIZE.height});
        else
            room.Inset(MARGINS_LEFT, SIZE.width);
        room.Inset(MARGINS_LEFT, LINE / 2);
        m_texts.Place(Frame(), room);
        if (in.isMeasured)
            in.needed.height = std::max(in.needed.height + LINE / 2, SIZE.height + LINE);
    }
    void Press() { FrNotifyParent(Frame(), CtlItemWanted{}); }
    void Select() { Choose(true); }
    void Deselect() { Choose(false); }
    void Redraw() { FrInvalidate(Frame()); }

private:
    static constexpr uint32_t IMAGE = 0;
    static constexpr FrArea SIZE = {39, 48};

    void Choose(bool isChosen)
    {
        m_isChosen = isChosen;
        FrSendMessage(Child(IMAGE), GmItemImageFlagsMsg{GM_ITEM_NO_TIP | (isChosen ? +GM_ITEM_NO_BACK : 0u)});
        FrInvalidate(Frame());
    }

    ItemId m_item{};
    bool m_isChosen = false;
    GmTipPair m_texts{1, 2};
};
constexpr FrRow<SalvageChoice> CHOICE_ROWS[] = {
    FrOn<FrCreateMsg, &SalvageChoice::Create>,  FrOn<FrBuildMsg, &SalvageChoice::Build>,
    FrOn<FrLayoutMsg, &SalvageChoice::Arrange>, FrOn<FrMeasureMsg, &SalvageChoice::Arrange>,
    FrOn<FrPressMsg, &SalvageChoice::Press>,    FrOn<FrHoverMsg, &SalvageChoice::Redraw>,
    FrOn<CtlSelectMsg, &SalvageChoice::Select>, FrOn<CtlDeselectMsg, &SalvageChoice::Deselect>,
};
constinit const FrClass InvSalvageChoiceProc = {.rows = CHOICE_ROWS};

// --- The window ---

enum : uint32_t
{
    SURE,
    CANCEL,
    SALVAGE,
    CHANCE,
    QUESTION,
    CHOICES
};

// In 100, that the item is destroyed when a part is taken out of it. Two titles make it less.
uint32_t GetRisk()
{
    constexpr TitleId TITLES[] = {TitleId{45}, TitleId{46}};
    constexpr double FACTOR = 0.03f, MOST = 0.5;
    uint32_t ranks = 0;
    for (const TitleId title : TITLES)
        if (const CharCliTitle* own = CharCliTitleHas(title) ? CharCliTitleGet(title) : nullptr)
            if (const CharCliTitleTier* tier = CharCliTitleTierGet(own->tier))
                ranks += tier->rank;
    return static_cast<uint32_t>(std::max((MOST - FACTOR * ranks) * 100, 0.0));
}

class InvSalvage : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void End()
    {
        if (!m_isStack)
            GamePost(SalvageKitChosen{});
    }
    FrFlow Close(FrCloseMsg& in)
    {
        in.veto = true;
        Cancel();
        return FrFlow::STOP;
    }
    void Arrange(FrRoom& in);
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (m_choice == MATERIALS && FrIsValid(Child(CHANCE)) && in.Has(LAYER))
            UiArtAdd(Frame(), ART_MESSAGE_SIGNS, m_sign, LAYER);
    }

    void Choose(const CtlFrameListSelected& in);
    void Salvage();
    void SalvageAll(const UiAnswered& in)
    {
        if (in.yes)
            GetMaterials();
    }
    void Cancel()
    {
        ItCliSalvageCancel();
        FrDestroy(Frame());
    }
    void LoseItem(const ItemLeft& in)
    {
        if (in.item == m_param.kit || in.item == m_param.target)
            FrDestroy(Frame());
    }

private:
    bool HasParts() const
    {
        return std::ranges::any_of(m_param.components, [](ItemId part) { return part != ItemId{}; });
    }
    // The server says whether there is more to be had of a stack; until then only cancelling makes sense.
    void GetMaterials()
    {
        ItCliSalvageMaterials();
        if (!m_isStack)
            return FrDestroy(Frame());
        FrEnable(Child(CHOICES), false);
        FrEnable(Child(SALVAGE), false);
    }

    InvSalvageParam m_param;
    bool m_isStack = false;
    uint32_t m_choice = MATERIALS;
    Rect m_sign{};     // beside what is said of materials
};

void InvSalvage::Create(const FrCreateMsg& in)
{
    m_param = in.Get<InvSalvageParam>();
    const auto& [item, components, target, kit] = m_param;
    m_isStack = ItCliItemGetQuantity(target) > 1;
    constexpr uint32_t BUTTON = CTL_BTN_ART | FR_STYLE_ARRANGED;
    FrCreate(Frame(),
             {.id = CANCEL, .proc = &UiCtlBtnProc, .style = BUTTON | CTL_BTN_CANCEL, .parameter = TEXT_CANCEL});
    FrCreate(Frame(),
             {.id = SALVAGE, .proc = &UiCtlBtnProc, .style = BUTTON | CTL_BTN_DEFAULT, .parameter = TEXT_SALVAGE});
    // Nothing is said of armour that a hero wears.
    const uint32_t worn = ItCliItemGetEquipSlot(target);
    if (!GmItemHelpersIsArmorSlotMask(worn < EQUIPMENT_SLOTS ? 1u << worn : 0) ||
        ItCliItemGetOwner(target) == ItCliGetOwnInventoryAgent())
        FrCreate(Frame(), {.id = CHANCE, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
    const auto about = Str1(ItCliItemGetName(item, ITEM_NAME_COLORED));
    FrCreate(Frame(), {.id = QUESTION,
                       .proc = &CtlTextMlProc,
                       .style = FR_STYLE_ARRANGED,
                       .parameter = m_isStack    ? CodedText(TEXT_SALVAGES_ONE_OF, about)
                                    : HasParts() ? CodedText(TEXT_SALVAGE_WHAT, about)
                                                 : CodedText(TEXT_ONLY_FOR_MATERIALS, about)});

    const FrameId list = FrCreate(
        Frame(), {.id = CHOICES, .proc = &CtlFrameListSelectProc, .style = CTL_FRAME_LIST_STAYS | FR_STYLE_ARRANGED});
    const auto add = [&](uint32_t id, ItemId shown)
    { CtlFrameListAddItem(list, {.id = id, .proc = &InvSalvageChoiceProc, .parameter = Choice{shown}}); };
    for (uint32_t i = 0; i < components.size(); ++i)
        if (components[i] != ItemId{})
            add(i, components[i]);
    if (InvSalvageJudge(item).givesMaterials && ItCliItemGetKitKind(kit) != KIT_SALVAGES_PARTS)
        add(MATERIALS, ItCliItemGetData(target).flags & ITEM_STACKS ? target : ItemId{});
    if (const CtlFrameListPlace first = FrSendMessage(list, CtlFrameListFindMsg{{FrRelative::FIRST}});
        FrIsValid(first.item))
    {
        FrSendMessage(list, CtlFrameListSelectMsg{first.id});
        Choose({first.id});
    }
}

void InvSalvage::Choose(const CtlFrameListSelected& in)
{
    m_choice = in.id;
    const auto item = Str1(ItCliItemGetName(m_param.target, ITEM_NAME_COLORED));
    const uint32_t risk = ItCliItemGetKitKind(m_param.kit) == KIT_SALVAGES_PARTS ? 0 : GetRisk();
    CtlTextMlSetText(Child(CHANCE), in.id == MATERIALS ? CodedText(TEXT_GIVES_MATERIALS)
                                    : risk == 0        ? CodedText(TEXT_ITEM_STAYS_WHOLE)
                                                       : CodedText(TEXT_SALVAGE_MAY_DESTROY, Num1(risk), item));
    FrUpdateRect(Frame());
    FrInvalidate(Frame());
}

void InvSalvage::Salvage()
{
    if (m_choice == MATERIALS && HasParts())
    {
        const CodedText name = ItCliItemGetName(m_param.item, ITEM_NAME_COLORED);
        UiAsk(Frame(), SURE, {TEXT_DESTROYS_SURE, Str1(name)});
    }
    else if (m_choice == MATERIALS)
        GetMaterials();
    else
    {
        ItCliSalvageComponent(m_choice);
        FrDestroy(Frame());
    }
}

void InvSalvage::Arrange(FrRoom& in)
{
    constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr uint32_t BUTTON = MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH;
    constexpr MarginsConstraints WIDE = {MARGINS_LEAST_WIDTH, 100};
    constexpr float WIDTH = 320, SIGN = 32;
    if (in.isMeasured)
        in.width = WIDTH;
    Margins room(in);
    room.Place(Child(QUESTION), ROW);
    room.Inset(MARGINS_TOP, LINE / 2);
    room.Place(Child(CHOICES), ROW);
    room.Inset(MARGINS_TOP, LINE / 2);
    const float left = m_choice == MATERIALS ? LINE + SIGN : 0;
    room.Inset(MARGINS_LEFT, left);
    const Rect text = room.Free();
    m_sign = {text.x0 - SIGN - LINE / 2, text.y1 - SIGN, text.x0 - LINE / 2, text.y1};
    room.Place(Child(CHANCE), ROW, {.flags = MARGINS_LEAST_HEIGHT, .height = 3 * LINE});
    room.Inset(MARGINS_LEFT, -left);
    room.Inset(MARGINS_TOP, LINE / 2);
    room.Place(Child(CANCEL), BUTTON, WIDE);
    room.Place(Child(SALVAGE), BUTTON, WIDE);
    if (in.isMeasured)
        in.needed.width = WIDTH;
}

constexpr FrRow<InvSalvage> ROWS[] = {
    FrOn<FrCreateMsg, &InvSalvage::Create>,
    FrOn<FrDestroyMsg, &InvSalvage::End>,
    FrOn<FrCloseMsg, &InvSalvage::Close>,
    FrOn<FrLayoutMsg, &InvSalvage::Arrange>,
    FrOn<FrMeasureMsg, &InvSalvage::Arrange>,
    FrOn<FrBuildMsg, &InvSalvage::Build>,
    FrFrom<CHOICES, CtlFrameListSelected, &InvSalvage::Choose>,
    FrFrom<SALVAGE, CtlClicked, &InvSalvage::Salvage>,
    FrFrom<SURE, UiAnswered, &InvSalvage::SalvageAll>,
    FrFrom<CANCEL, CtlClicked, &InvSalvage::Cancel>,
    FrHear<ItemLeft, &InvSalvage::LoseItem>,
};
}

constinit const FrClass InvSalvageProc = {.rows = ROWS, .base = &CtlDefProc};
