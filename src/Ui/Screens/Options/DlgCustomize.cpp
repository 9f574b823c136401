#include "Ui/Screens/Options/DlgCustomize.h"

#include "Events/ControlEvents.h"
#include "Events/PrefEvents.h"
#include "Events/ShellEvents.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlPlace.h"

#include <algorithm>
#include <string>
#include <vector>

namespace
{
enum : uint32_t
{
    RESTORE,
    UNDO,
    DRAG_HELP,
    HIDE_HELP,
    HEADER,
    PARTS
};

constexpr FrChild CHILDREN[] = {
    {RESTORE, nullptr, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_LAYS_OUT, TEXT_RESTORE_DEFAULTS},
    {UNDO, nullptr, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_LAYS_OUT | FR_STYLE_DISABLED, TEXT_UNDO_CHANGES},
    {DRAG_HELP, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_DRAG_PARTS_HELP},
    {HIDE_HELP, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_HIDE_PARTS_HELP},
    {HEADER, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_INTERFACE},
    {PARTS, nullptr, &UiCtlViewProc, CTL_VIEW_BAR_RIGHT},
};

class Page : public CtlInstance
{
public:
    void Create()
    {
        FrCreateChildren(Frame(), CHILDREN);
        CtlTextSetLook(Child(HEADER), {TXT_HEADER_2});
        CtlViewSetContent(Child(PARTS), {&CtlFrameListProc});
    }
    void Turn(const FrShowMsg& in)
    {
        if (in.isShown)
            Begin();
        else
            End();
    }
    void End()
    {
        if (std::exchange(m_isOpen, false))
            GamePost(CustomisingEnded{});
    }

    void Restore()
    {
        for (const Part& part : m_parts)
            PrResetWindowPlacement(part.place);
    }
    void Undo()
    {
        for (const Part& part : m_parts)
            PrSetWindowPlacement(part.place, part.before);
    }
    void ChangeShown(const CtlFrameListNote& in)
    {
        if (const auto* checked = in.item.As<CtlChecked>())
            PrSetWindowVisible(static_cast<PrWindow>(in.item.child), checked->isChecked);
    }
    void Follow(const PlacementChanged& in);

    void Arrange(const FrLayoutMsg& in);

private:
    struct Part
    {
        PrWindow place;
        PrWindowPlacement before;     // when the page was opened
    };
    void Begin();
    void AddPart(const CustomTableAsked& table, uint32_t number);
    void CheckButtons() const;

    std::vector<Part> m_parts;
    bool m_isOpen = false;
};

void Page::Begin()
{
    m_isOpen = true;
    m_parts.clear();
    const CustomTableAsked table = GamePost(CustomTableAsked{});
    FrSendMessage(Child(PARTS), CtlFrameListClearMsg{});
    for (uint32_t i = 0; i < table.parts.size(); ++i)
        AddPart(table, i);
    CheckButtons();
}

void Page::AddPart(const CustomTableAsked& table, uint32_t number)
{
    const CustomPart& part = table.parts[number];
    Part& kept = m_parts.emplace_back(Part{part.place, {}});
    PrGetWindowPlacement(part.place, &kept.before);
    const FrameId window = FrGetChild(table.view, part.child);
    if (!FrIsValid(window))
        return;     // not on this map
    FrCreate(table.view, {.id = table.firstHandle + number,
                          .proc = &UiCtlPlaceProc,
                          .style = FR_STYLE_HIDDEN,
                          .parameter = UiCtlPlaceTarget{part.child, part.place}});
    if (part.isAlwaysShown)
        return;
    const std::u16string label = FrGetLabel(window);
    const FrameId box = CtlFrameListAddItem(Child(PARTS), {.id = part.place,
                                                           .proc = &UiCtlBtnProc,
                                                           .style = CTL_BTN_CHECK | FR_STYLE_ARRANGED,
                                                           .parameter = CodedText(TEXT_STRING, Lit1(label.c_str()))});
    CtlBtnSetChecked(box, PrIsWindowVisible(part.place));
}

void Page::Follow(const PlacementChanged& in)
{
    CtlBtnSetChecked(CtlFrameListGetItem(Child(PARTS), in.row), PrIsWindowVisible(in.row));
    CheckButtons();
}

void Page::CheckButtons() const
{
    const auto hasDefault = [](const Part& part) { return PrIsWindowPlacementDefault(part.place); };
    const auto isAsBefore = [](const Part& part)
    {
        PrWindowPlacement now;
        PrGetWindowPlacement(part.place, &now);
        return PrWindowPlacementEqual(now, part.before);
    };
    FrEnable(Child(RESTORE), !std::ranges::all_of(m_parts, hasDefault));
    FrEnable(Child(UNDO), !std::ranges::all_of(m_parts, isAsBefore));
}

void Page::Arrange(const FrLayoutMsg& in)
{
    constexpr float SIDE_WIDTH = 210, BUTTON_WIDTH = 140;
    constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    if (in.width == 0 || in.height == 0)
        return;
    const float line = FrGetFontHeight(Frame());
    FrRoom all = in;
    Margins room(all);
    room.Place(Child(HEADER), ROW);
    room.Inset(MARGINS_TOP, line / 2);
    const float side = std::min(room.Free().x1 - room.Free().x0, SIDE_WIDTH);
    Margins column = room;
    column.Inset(MARGINS_LEFT, column.Free().x1 - column.Free().x0 - side);
    for (const uint32_t help : {DRAG_HELP, HIDE_HELP})
    {
        column.Place(Child(help), ROW);
        column.Inset(MARGINS_TOP, line);
    }
    for (const uint32_t button : {RESTORE, UNDO})
    {
        column.Place(Child(button), MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT,
                     {MARGINS_LEAST_WIDTH, BUTTON_WIDTH, 0});
        column.Inset(MARGINS_TOP, line / 2);
    }
    room.Inset(MARGINS_RIGHT, side + line / 2);
    room.Place(Child(PARTS), MARGINS_FILL);
}

constexpr FrRow<Page> ROWS[] = {
    FrOn<FrCreateMsg, &Page::Create>,        FrOn<FrShowMsg, &Page::Turn>,
    FrOn<FrDestroyMsg, &Page::End>,          FrFrom<RESTORE, CtlClicked, &Page::Restore>,
    FrFrom<UNDO, CtlClicked, &Page::Undo>,   FrFrom<PARTS, CtlFrameListNote, &Page::ChangeShown>,
    FrHear<PlacementChanged, &Page::Follow>, FrOn<FrLayoutMsg, &Page::Arrange>,
};
}

constinit const FrClass DlgCustomizeProc = {.rows = ROWS};
