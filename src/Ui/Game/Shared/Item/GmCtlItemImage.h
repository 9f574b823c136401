// One item in its slot, with its count, its key and a tip.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmCtlItemImageProc;

enum class GmItemKind : uint32_t
{
    ITEM,           // ItemId
    PVP_ITEM,       // a row of the items that can be made for matches
    PVP_UNLOCK,     // a row of those that an account unlocks
    NONE
};

enum GmItemImageFlags : uint32_t
{
    GM_ITEM_NO_BACK = 0x3,      // either
    GM_ITEM_INACTIVE = 0x4,     // pale, with a tip
    GM_ITEM_FADED = 0x8,        // pale, without a tip
    GM_ITEM_COUNT = 0x20,
    GM_ITEM_MARK = 0x40,
    GM_ITEM_OTHER_MARK = 0x80,
    GM_ITEM_TIP_BESIDE = 0x100,
    GM_ITEM_HIDDEN = 0x200,     // shows that it is something, not what
    GM_ITEM_NO_TIP = 0x400,
    GM_ITEM_FRAMED = 0x800,
    GM_ITEM_OTHER_BACK = 0x1000
};

struct GmItemImageParam
{
    uint32_t flags = 0;
    uint32_t variant = 0;     // of items for matches
    uint32_t item = 0;        // 0: an empty slot
    GmItemKind kind = GmItemKind::NONE;
};

FR_MESSAGE(64, GmItemImageGetMsg, uint32_t item;);
FR_MESSAGE(65, GmItemImageGetCountMsg, uint32_t count;);
FR_MESSAGE(66, GmItemImageCountMsg, int32_t count;);     // to 250; -1: the item's own
FR_MESSAGE(67, GmItemImageFlagsMsg, uint32_t flags;);
FR_MESSAGE(68, GmItemImageKeyMsg, uint32_t key;);     // a KeyCode; 0: none
FR_MESSAGE(69, GmItemImageItemMsg, uint32_t variant, item; GmItemKind kind;);
FR_MESSAGE(70, GmItemImageSizeMsg, FrArea size;);

struct GmItemModelFile
{
    FileId file = FILE_ID_NONE;
    bool isComposite = false;
};
GmItemModelFile GmItemGetModelFile(uint32_t item, GmItemKind kind);
