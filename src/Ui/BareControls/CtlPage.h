// Pages, of which one is shown, and a tab for each.
//
// What a page tells goes to the control's parent.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// Tells CtlChanged with the page that the user chose.
extern const FrClass CtlPageProc;

enum CtlPageStyle : uint32_t
{
    CTL_PAGE_NO_SINGLE_TAB = 0x800,
    CTL_PAGE_OWN_HEIGHT = 0x2000,     // as high as the shown page, not the highest one
    CTL_PAGE_OWN_WIDTH = 0x4000,
    CTL_PAGE_ROWS = 0x8000     // of tabs, when one has no room for them
};

// The page's id is its number, and its place among the tabs is that of its coming. Answers the page.
FrameId CtlPageAdd(FrameId pages, CodedText label, const FrNew& page);
void CtlPageShow(FrameId pages, int32_t page);     // tells nobody
int32_t CtlPageGetShown(FrameId pages);            // -1: there is none
FrameId CtlPageGet(FrameId pages, int32_t page);

FR_MESSAGE_LIKE(64, CtlPageAddMsg, FrNew, CodedText label{}; FrameId page{};);
FR_MESSAGE(65, CtlPageDisableMsg, int32_t page;);
FR_MESSAGE(66, CtlPageEnableMsg, int32_t page;);
FR_MESSAGE(67, CtlPageGetShownMsg, int32_t page = -1;);
FR_MESSAGE(68, CtlPageGetMsg, int32_t page; FrameId frame;);
FR_MESSAGE(69, CtlPageOfTabMsg, uint32_t tab; int32_t page;);     // a child's id
FR_MESSAGE(70, CtlPageIsEnabledMsg, int32_t page; bool isEnabled;);
FR_MESSAGE(71, CtlPageShowMsg, int32_t page;);

// Asked of the skin.
struct CtlPageLook
{
    const FrClass* page = nullptr;     // pushed on each of them
    const FrClass* tab = nullptr;
    float indent = 0;     // of the first tab
    float gap = 1;        // behind each tab
    float gapBelowTabs = 0;
    float tabHeight = 20;
    float tabWidth = 0;     // at least
};
FR_MESSAGE_LIKE(72, CtlPageLookMsg, CtlPageLook, bool hasTabs;);
