#include "Ui/Game/Party/GmSelectMission.h"

#include "Base/rtl/Random.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmCtlSelection.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiMissionImage.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{
constexpr MapId ANY{0};     // the first entry, which leaves it to chance

TextId NameOf(MapId map)
{
    return map == ANY ? TextId(TEXT_ANY_MISSION_2) : ConstMissionGet(map).name;
}

uint32_t Choose(size_t count)
{
    return RandomNext() % static_cast<uint32_t>(count);
}

FrameId AddText(FrameId parent, uint32_t id, CodedText text, TxtStyle style = TXT_BODY)
{
    const FrameId frame = FrCreate(
        parent, {.id = id, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED, .parameter = text});
    CtlTextSetLook(frame, {style});
    return frame;
}

// --- A mission in the list ---

class Item : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const MapId map{in.Number()};
        const TextId description = map == ANY ? TextId(TEXT_ANY_MISSION_HELP_2) : ConstMissionGet(map).description;
        FrSetDrawOrder(FrCreate(Frame(), {.id = LIGHT, .proc = &GmCtlSelectionProc, .style = FR_STYLE_FILL}), -1);
        if (map != ANY && ConstMissionGet(map).image != FileId{})
            FrCreate(
                Frame(),
                {.id = PICTURE, .proc = &UiMissionImageProc, .style = UI_MISSION_IMAGE_NO_CAPTION, .parameter = map});
        AddText(Frame(), NAME, NameOf(map), TXT_HEADER_2);
        FrCreate(Frame(), {.id = TEXT, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED, .parameter = description});
        for (const FrameId child : FrGetChildren(Frame()))
            FrIgnoreMouse(child);
    }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float HEIGHT = 56;
        const float inset = FindInset();
        const FrArea text = {std::max(in.width - FindLeft() - inset, 1.0f), 0};
        const float texts = FrMeasure(Child(NAME)).height + FrMeasure(Child(TEXT), text).height + 3 * inset;
        in.needed = {in.width, std::max(FrIsValid(Child(PICTURE)) ? PICTURE_SIZE : HEIGHT, texts)};
    }
    void Arrange(const FrLayoutMsg& in)
    {
        const float inset = FindInset(), left = FindLeft(), right = in.width - inset, top = in.height - inset;
        const FrArea name = FrMeasure(Child(NAME));
        FrSetPlacement(Child(PICTURE), {0, in.height - PICTURE_SIZE, PICTURE_SIZE, in.height});
        FrSetPlacement(Child(NAME), {left, top - name.height, right, top});
        FrSetPlacement(Child(TEXT), {left, 0, right, top - name.height - inset});
    }

    void Hover(const FrHoverMsg& in) { FrSendMessage(Child(LIGHT), GmSelectionHoverMsg{in.isOver}); }
    void Select() { FrSendMessage(Child(LIGHT), GmSelectionChosenMsg{true}); }
    void Deselect() { FrSendMessage(Child(LIGHT), GmSelectionChosenMsg{false}); }
    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            return;
        FrNotifyParent(Frame(), CtlItemWanted{});
        if (in.isDouble)
            FrNotifyParent(Frame(), CtlItemClicked{in});
    }

private:
    enum : uint32_t
    {
        LIGHT,
        PICTURE,
        NAME,
        TEXT
    };

    static constexpr float PICTURE_SIZE = 100;

    float FindInset() const { return std::ceil(FrGetFontHeight(Frame()) / 2); }
    float FindLeft() const { return FindInset() + (FrIsValid(Child(PICTURE)) ? PICTURE_SIZE : 0); }
};

constexpr FrRow<Item> ITEM_ROWS[] = {
    FrOn<FrCreateMsg, &Item::Create>, FrOn<FrMeasureMsg, &Item::Measure>, FrOn<FrLayoutMsg, &Item::Arrange>,
    FrOn<FrHoverMsg, &Item::Hover>,   FrOn<CtlSelectMsg, &Item::Select>,  FrOn<CtlDeselectMsg, &Item::Deselect>,
    FrOn<FrPressMsg, &Item::Press>,
};
constinit const FrClass ITEM = {.rows = ITEM_ROWS};

// --- The dialog ---

enum : uint32_t
{
    OK,
    CANCEL,
    MISSIONS,
    TITLE,
    OPTIONS,
    DESCRIPTION,
    LABEL
};

class SelectMission : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void ShowMission(const CtlFrameListSelected& in) { CtlTextSetText(Child(TITLE), NameOf(MapId{in.id})); }
    void HearList(const CtlFrameListNote& in)
    {
        if (in.item.As<CtlItemClicked>())
            FrSendMessage(Child(OK), CtlBtnClickMsg{});
    }
    void ShowOption()
    {
        const int32_t chosen = CtlDropListGetChosen(Child(OPTIONS));
        CtlTextMlSetText(Child(DESCRIPTION), chosen > 0 ? m_options[static_cast<size_t>(chosen) - 1].description
                                                        : TextId(TEXT_ANY_MISSION_HELP));
    }
    void Confirm();
    void Cancel() { FrDestroy(Frame()); }
    void Arrange(const FrLayoutMsg& in);

private:
    FrameId List() const { return CtlViewGetContent(Child(MISSIONS)); }

    std::vector<MapId> m_maps;
    std::vector<GmMissionOption> m_options;
};

void SelectMission::Create(const FrCreateMsg& in)
{
    const auto& request = in.Get<GmSelectMissionParam>();
    for (const MapId map : request.maps)
        if (map != ANY && map < MISSION_NONE)
            m_maps.push_back(map);
    m_options.assign(request.options.begin(), request.options.end());
    const auto addButton = [&](uint32_t id, TextId label) {
        FrCreate(Frame(),
                 {.id = id, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_LAYS_OUT, .parameter = label});
    };
    addButton(OK, TEXT_TRAVEL_HERE);
    addButton(CANCEL, TEXT_CANCEL);
    FrEnable(Child(OK), !m_maps.empty());

    const FrameId view =
        FrCreate(Frame(), {.id = MISSIONS,
                           .proc = &UiCtlViewProc,
                           .style = CTL_VIEW_BAR_RIGHT,
                           .parameter = CtlViewContent{&CtlFrameListSelectProc, CTL_FRAME_LIST_FIRST}});
    FrHandlerPush(view, &UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER);
    AddText(Frame(), LABEL, TEXT_MISSION);
    AddText(Frame(), TITLE, TEXT_ANY_MISSION_2, TXT_HEADER_2);
    FrCreate(Frame(), {.id = DESCRIPTION, .proc = &CtlTextMlProc, .style = FR_STYLE_LAYS_OUT});
    const FrameId options = FrCreate(Frame(), {.id = OPTIONS, .proc = &UiCtlDropListProc, .style = FR_STYLE_LAYS_OUT});
    CtlDropListAddItem(options, TEXT_ANY_MISSION);
    for (const GmMissionOption& option : m_options)
        CtlDropListAddItem(options, option.name);
    CtlDropListChoose(options, 0);
    ShowOption();
    for (const uint32_t child : {OPTIONS, DESCRIPTION})     // else they speak of any mission, whichever is chosen
        FrShow(Child(child), !m_options.empty());

    CtlFrameListAddItem(List(), {.id = IdNumber(ANY), .proc = &ITEM, .style = FR_STYLE_ARRANGED, .parameter = ANY});
    for (const MapId map : m_maps)
        if (!FrIsValid(CtlFrameListGetItem(List(), IdNumber(map))))
            CtlFrameListAddItem(List(),
                                {.id = IdNumber(map), .proc = &ITEM, .style = FR_STYLE_ARRANGED, .parameter = map});
}

void SelectMission::Confirm()
{
    if (m_maps.empty())
        return;
    const CtlFrameListSelection selected = CtlFrameListGetSelection(List());
    const MapId map =
        selected.isSelected && MapId{selected.id} != ANY ? MapId{selected.id} : m_maps[Choose(m_maps.size())];
    const int32_t chosen = CtlDropListGetChosen(Child(OPTIONS));
    int32_t option = -1;
    if (!m_options.empty())
        option = static_cast<int32_t>(
            m_options[chosen > 0 ? static_cast<size_t>(chosen) - 1 : Choose(m_options.size())].value);
    FrNotifyParent(Frame(), GmMissionSelected{map, option});
    FrDestroy(Frame());
}

void SelectMission::Arrange(const FrLayoutMsg& in)
{
    constexpr float DETAILS = 130, GAP = 6;
    constexpr MarginsConstraints BUTTON = {MARGINS_LEAST_WIDTH, 100, 0};
    FrRoom below = in, all = in;
    Margins buttons(below);
    const float height = FrMeasure(Child(OK)).height + GAP;
    buttons.Place(Child(CANCEL), MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH, BUTTON);
    buttons.Inset(MARGINS_RIGHT, GAP);
    buttons.Place(Child(OK), MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH, BUTTON);

    Margins room(all);
    room.Inset(MARGINS_BOTTOM, height + DETAILS);
    room.Place(Child(MISSIONS), MARGINS_FILL);
    FrRoom details = {{in.width, height + DETAILS - GAP}};
    Margins text(details);
    for (const uint32_t child : {LABEL, TITLE, OPTIONS, DESCRIPTION})
    {
        text.Place(Child(child), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        text.Inset(MARGINS_TOP, GAP / 2);
    }
}

constexpr FrRow<SelectMission> ROWS[] = {
    FrOn<FrCreateMsg, &SelectMission::Create>,
    FrOn<FrLayoutMsg, &SelectMission::Arrange>,
    FrFrom<MISSIONS, CtlFrameListSelected, &SelectMission::ShowMission>,
    FrFrom<MISSIONS, CtlFrameListNote, &SelectMission::HearList>,
    FrFrom<OPTIONS, CtlChanged, &SelectMission::ShowOption>,
    FrFrom<OK, CtlClicked, &SelectMission::Confirm>,
    FrFrom<CANCEL, CtlClicked, &SelectMission::Cancel>,
};
}

constinit const FrClass GmSelectMissionProc = {.rows = ROWS, .base = &CtlDefProc};
