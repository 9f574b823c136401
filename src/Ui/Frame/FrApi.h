// Frames: every window, panel and control is one. They form a tree below FR_ROOT.
//
// A frame behaves as its classes say (FrClass.h). It may end in any call that sends a message; its id is dead from then
// on, and calls with it do nothing.
#pragma once

#include "Text/TextApi.h"
#include "Ui/Frame/FrMsg.h"

#include <span>

// Bits from 0x400 on belong to the classes.
enum FrStyle : uint32_t
{
    FR_STYLE_HIDDEN = 0x1,        // at first
    FR_STYLE_DISABLED = 0x2,      // at first
    FR_STYLE_POPUP = 0x8,         // closes with a press elsewhere
    FR_STYLE_MODAL = 0x10,        // keeps mouse and keys from all below; a modal window stands in the screen's middle
    FR_STYLE_WINDOW = 0x20,       // is seen beyond its parent, too, and comes to the front when it is activated
    FR_STYLE_VIEWPORT = 0x40,     // clips its children, and draws for itself in FrDrawMsg
    FR_STYLE_FILL = 0x80,         // covers its parent's client area

    // Of a modal window: whatever opens elsewhere waits behind it, and for the keys until it ends.
    FR_STYLE_KEEPS_KEYS = 0x4,

    // When it comes, goes or needs another size, its parent is laid out again, and finds its own size anew.
    FR_STYLE_LAYS_OUT = 0x100,
    FR_STYLE_MEASURES = 0x200,
    FR_STYLE_ARRANGED = FR_STYLE_LAYS_OUT | FR_STYLE_MEASURES,

    FR_STYLE_TAB_STOP = 0x400     // of controls: takes the key focus
};

// A frame's style is a sum of these and of its class's own.
template <typename Style>
concept FrClassStyle = std::is_enum_v<Style> && !std::same_as<Style, FrStyle>;
constexpr uint32_t operator|(FrClassStyle auto own, FrStyle style)
{
    return static_cast<uint32_t>(own) | static_cast<uint32_t>(style);
}
constexpr uint32_t operator|(FrStyle style, FrClassStyle auto own)
{
    return own | style;
}

struct FrNew
{
    uint32_t id = 0;     // among its parent's children
    const FrClass* proc = nullptr;
    uint32_t style = 0;
    FrParam parameter{};
    const char16_t* name = nullptr;     // under which a form places it
};

// None when the parent has ended. The frame may have ended, too, before this returns.
FrameId FrCreate(FrameId parent, const FrNew& frame);

struct FrChild
{
    uint32_t id;
    const char16_t* name;
    const FrClass* proc;
    uint32_t style = 0;
    TextId text = TEXT_NONE;     // the parameter
};

// A form then places them by their names, as FrFormApply does. The log tells which of them it lacks.
void FrCreateChildren(FrameId parent, std::span<const FrChild> children, const char16_t* form = nullptr);

// Asks the frame and its parent first; false when one of them has a veto.
bool FrClose(FrameId frame);

void FrDestroy(FrameId frame);
void FrDestroyChildren(FrameId frame);
bool FrIsValid(FrameId frame);
bool FrIsDestroying(FrameId frame);

uint32_t FrTestStyle(FrameId frame, uint32_t mask);

// One word for the frame's owner, 0 at first.
void FrSetUserValue(FrameId frame, uint32_t value);
uint32_t FrGetUserValue(FrameId frame);

// --- The stack of classes, the lowest one first ---

// Puts a class on top, alone: without its base, its style and a parameter. Answers its index.
uint32_t FrHandlerPush(FrameId frame, const FrClass* proc, uint32_t flags = 0);

void FrHandlerReplace(FrameId frame, uint32_t index, const FrClass* proc, uint32_t flags = 0);

// Only the top one, and without a message.
void FrHandlerPop(FrameId frame, uint32_t index);

bool FrHandlerHas(FrameId frame, const FrClass* proc);
void FrHandlerSetFlags(FrameId frame, const FrClass* proc, uint32_t set, uint32_t clear = 0);

// The lowest class of many controls: fills a part that nobody above has painted with a colour that belongs to the layer.
extern const FrClass FrColorFillProc;
