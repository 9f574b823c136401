// A button that opens a menu. Its owner fills the menu each time.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is a UiCtlDropMenuButton.
extern const FrClass UiCtlDropMenuProc;

struct UiCtlDropMenuButton
{
    const FrClass* proc = nullptr;
    FrParam parameter{};
};

struct UiCtlDropMenuEntry
{
    uint32_t value = 0;
    CodedText label{};
    const FrClass* icon = nullptr;
    FrParam iconParameter{};
    const FrClass* proc = nullptr;     // in place of the usual entry
};

FR_MESSAGE_LIKE(64, UiCtlDropMenuAddMsg, UiCtlDropMenuEntry, bool isDisabled = false;);     // 65 when it is
FR_MESSAGE(66, UiCtlDropMenuLineMsg, const FrClass* proc;);                                 // null: the usual one
FR_MESSAGE(67, UiCtlDropMenuGetButtonMsg, FrameId button;);
FR_MESSAGE(68, UiCtlDropMenuRefillMsg);
FR_MESSAGE(69, UiCtlDropMenuIconMsg, uint32_t icon;);

inline FrameId UiCtlDropMenuGetButton(FrameId menu)     // it covers the menu, so tips belong to it
{
    return FrSendMessage(menu, UiCtlDropMenuGetButtonMsg{}).button;
}

FR_MESSAGE(6, UiCtlDropMenuOpened);     // add the entries now
FR_MESSAGE(7, UiCtlDropMenuChosen, uint32_t value;);

// An entry; the parameter is a UiCtlDropMenuEntry. It lights up under the mouse, or when UiCtlMenuToggleHoverMsg says so, and
// tells its icon with the same message.
extern const FrClass UiCtlDropMenuEntryProc;

// A button with the states off and on. Tells CtlChecked.
extern const FrClass UiCtlMenuToggleProc;
constexpr uint32_t UI_CTL_MENU_TOGGLE_PLAIN = 0x400;     // a style: no background, and no mouse
FR_MESSAGE(64, UiCtlMenuToggleHoverMsg, bool isOver;);
FR_MESSAGE(65, UiCtlMenuToggleIconMsg, uint32_t icon;);
FR_MESSAGE(66, UiCtlMenuToggleMsg, bool isOn;);

enum UiCtlMenuTogglePart : uint32_t
{
    UI_CTL_MENU_BACK_ON = 1,
    UI_CTL_MENU_BACK_OFF = 2,
    UI_CTL_MENU_LIGHT = 3,
    UI_CTL_MENU_ICON_ON = 4,     // with the icon as its value
    UI_CTL_MENU_ICON_OFF = 5
};

// A text box that offers words.
extern const FrClass UiCtlAutoCompleteSkinProc;
