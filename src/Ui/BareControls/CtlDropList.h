// A chosen entry, and a list of all that opens to choose another.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is a CtlDropListEntries. Tells CtlChanged with the place of the chosen entry.
extern const FrClass CtlDropListProc;

struct CtlDropListEntries
{
    std::span<const CodedText> texts;
};

enum CtlDropListStyle : uint32_t
{
    CTL_DROP_LIST_SINGLE_LINES = 0x800
};

void CtlDropListAddItem(FrameId list, CodedText text, uint32_t value = 0);
void CtlDropListAddItemB(FrameId list, CodedText text, uint32_t value = 0);     // can't be chosen
void CtlDropListChoose(FrameId list, int32_t index);                            // -1: the last one. Tells nobody
int32_t CtlDropListGetChosen(FrameId list);                                     // -1: none
uint32_t CtlDropListGetCount(FrameId list);
uint32_t CtlDropListGetValue(FrameId list, int32_t index);

// By what the entries stand for. False when none has the value: then the choice stays.
uint32_t CtlDropListGetChosenValue(FrameId list, uint32_t none = 0);
bool CtlDropListChooseValue(FrameId list, uint32_t value);     // tells nobody

// Whether these are all its entries: then it needn't be filled again, which would close it.
bool CtlDropListHolds(FrameId list, std::span<const uint32_t> values);

bool CtlDropListIsOpen(FrameId list);

struct CtlDropListEntry
{
    const char16_t* text = u"";     // decoded; empty until it is
    uint32_t value = 0;
};
// Whether the first one must stand behind the second one.
using CtlDropListSortProc = bool (*)(const CtlDropListEntry& a, const CtlDropListEntry& b);

FR_MESSAGE(64, CtlDropListAddMsg, CodedText text; uint32_t value; bool isDisabled;);     // 65 when it is
FR_MESSAGE(66, CtlDropListClearMsg);
FR_MESSAGE(67, CtlDropListCloseMsg);
FR_MESSAGE(68, CtlDropListGetChosenMsg, int32_t index = -1;);

// Asked of the skin.
struct CtlDropListLook
{
    const FrClass* popup;
    float inset, extraWidth;
    float gapBelow, gapAbove;     // how far up the list is moved when it opens there
};
FR_MESSAGE_LIKE(69, CtlDropListLookMsg, CtlDropListLook);

FR_MESSAGE(70, CtlDropListGetCountMsg, uint32_t count;);
FR_MESSAGE(71, CtlDropListGetEntryMsg, int32_t index; CtlDropListEntry entry;);     // 72, too
FR_MESSAGE(73, CtlDropListOpenMsg);
FR_MESSAGE(74, CtlDropListHeightMsg, float height;);     // of the open list, at most
FR_MESSAGE(75, CtlDropListChooseMsg, int32_t index;);
FR_MESSAGE(76, CtlDropListOrderMsg, CtlDropListSortProc proc;);     // keeps the entries sorted
FR_MESSAGE(77, CtlDropListValueMsg, int32_t index; uint32_t value;);
// 78: CtlDrawTextMsg

FR_MESSAGE(7, CtlDropListClosed);
FR_MESSAGE(8, CtlDropListOpened);
