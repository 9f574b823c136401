#include "Ui/Game/Character/AttribEntry.h"

#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiCtlGroupHeader.h"
#include "Ui/GameControls/UiCtlList.h"
#include "Ui/GameControls/UiCtlProgress.h"

#include <utility>
#include <vector>

FR_MESSAGE(64, AttribEntryPlaceMsg, bool isFirst, isLast;);

namespace
{
constexpr FrRow<AttribBarEntry> ROWS[] = {
    FrOn<FrLayoutMsg, &AttribBarEntry::Arrange>,
    FrOn<FrMeasureMsg, &AttribBarEntry::Arrange>,
    FrOn<AttribEntryPlaceMsg, &AttribBarEntry::SetPlace>,
    GM_LATE_ROW,
};
}
constinit const FrRows AttribBarEntry::SHARED = ROWS;

void AttribBarEntry::CreateParts(FrArea sign, CodedText name, uint32_t barKind)
{
    constexpr float PALE = 0.5f;
    m_sign = sign;
    const FrameId text = FrCreate(Frame(), {.id = ATTRIB_NAME,
                                            .proc = &CtlTextProc,
                                            .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED,
                                            .parameter = name});
    FrSendMessage(text, CtlTextColorMsg{CTL_COLOR_LABEL});
    const FrameId bar =
        FrCreate(Frame(), {.id = ATTRIB_BAR, .proc = &UiCtlProgressStatusProc, .style = FR_STYLE_ARRANGED});
    FrIgnoreMouse(bar);
    FrSendMessage(bar, UiCtlProgressKindMsg{barKind});
    const FrameId line = FrCreate(
        Frame(), {.id = ATTRIB_LINE, .proc = &UiCtlSeparatorProc, .style = FR_STYLE_ARRANGED | FR_STYLE_HIDDEN});
    FrIgnoreMouse(line);
    FrSetAlpha(line, PALE);
}

void AttribBarEntry::SetBar(uint32_t value, uint32_t most, CodedText label) const
{
    CtlProgressSet(Child(ATTRIB_BAR), std::min(value, most), most);
    FrSendMessage(Child(ATTRIB_BAR), CtlProgressLabelMsg{label});
}

void AttribBarEntry::SetPlace(const AttribEntryPlaceMsg& in)
{
    if (std::exchange(m_isFirst, in.isFirst) == in.isFirst && m_isLast == in.isLast)
        return;
    m_isLast = in.isLast;
    FrShow(Child(ATTRIB_LINE), !m_isLast);
    FrInvalidateRect(Frame());
    FrUpdateRect(Frame());
}

void AttribBarEntry::Arrange(FrRoom& in)
{
    constexpr float GAP = 6, BESIDE_SIGN = 6;
    constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    const float above = m_isFirst ? 0 : GAP;
    const auto height = [](const Rect& rect) { return rect.y1 - rect.y0; };

    Margins room(in);
    room.Inset(MARGINS_TOP, above);
    room.Place(Child(ATTRIB_SIGN), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
               {MARGINS_WIDTH | MARGINS_HEIGHT, m_sign.width, m_sign.height});
    room.Inset(MARGINS_LEFT, BESIDE_SIGN);
    float used = height(room.Place(Child(ATTRIB_NAME), ROW));
    used += height(room.Place(Child(ATTRIB_BAR), ROW));
    if (m_isLast)
        return;

    Margins line(in);
    line.Inset(MARGINS_TOP, above + std::max(used, m_sign.height) + GAP);
    line.Place(Child(ATTRIB_LINE), ROW);
}

FrameId AttribCreateList(FrameId page, uint32_t id)
{
    const FrameId view = FrCreate(page, {.id = id,
                                         .proc = &UiCtlViewProc,
                                         .style = FR_STYLE_FILL | CTL_VIEW_BAR_RIGHT,
                                         .parameter = CtlViewContent{&CtlFrameListProc}});
    FrHandlerPush(view, &UiCtlFrameArtProc, UI_CTL_FRAME_ART_PLAIN);
    return CtlViewGetContent(view);
}

void AttribPlaceEntries(FrameId list)
{
    std::vector<FrameId> shown;
    for (auto place = FrSendMessage(list, CtlFrameListFindShownMsg{{FrRelative::FIRST, 0}}); place.item != FrameId{};
         place = FrSendMessage(list, CtlFrameListFindShownMsg{{FrRelative::NEXT, place.id}}))
        shown.push_back(place.item);
    for (const FrameId entry : shown)
        FrSendMessage(entry, AttribEntryPlaceMsg{entry == shown.front(), entry == shown.back()});
}
