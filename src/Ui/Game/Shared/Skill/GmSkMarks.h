// The marks over the picture of a skill: children of GmCtlSkImageProc, which knows when each of them is there.
#pragma once

#include "Ui/Frame/Frame.h"

// Their numbers among the picture's children.
enum GmSkMark : uint32_t
{
    GM_SK_CROSSED,
    GM_SK_CHARGE,
    GM_SK_FLASH,
    GM_SK_BAR,
    GM_SK_BARRED,
    GM_SK_DIAMOND,
    GM_SK_KEY,
    GM_SK_ARRIVING,
    GM_SK_HOVER,
    GM_SK_WAITING,
    GM_SK_TICKED,
    GM_SK_READY,
    GM_SK_CLOCK,
    GM_SK_SIGNS,
    GM_SK_CHOSEN,
    GM_SK_MARKS
};

struct GmSkMarkKind
{
    const FrClass* proc;
    int32_t order;     // higher ones are drawn over lower ones
    uint32_t style = FR_STYLE_FILL;
};
extern const GmSkMarkKind GM_SK_MARK_KINDS[GM_SK_MARKS];

// --- To those with a state of their own ---

FR_MESSAGE(64, GmSkChargeMsg, float part;);     // 0 to 1
FR_MESSAGE(65, GmSkChargeEndsMsg, float seconds;);
FR_MESSAGE(64, GmSkBarColorMsg, uint32_t color;);
FR_MESSAGE(65, GmSkBarTimeMsg, float remaining, total;);
FR_MESSAGE(64, GmSkKeyMsg, uint32_t key;);
FR_MESSAGE(64, GmSkClockMsg, float remaining, total;);
FR_MESSAGE(6, GmSkClockEnded);     // from the clock

// What kind of skill it is, and what it needs of the target or of the weapon.
struct GmSkSigns
{
    static constexpr uint32_t NO_KIND = 6, NO_NEED = 6, NO_WEAPON = 9;

    uint32_t kind = NO_KIND, need = NO_NEED, weapon = NO_WEAPON;
    bool isUnmet = false;

    bool operator==(const GmSkSigns&) const = default;
};
FR_MESSAGE(65, GmSkSignsMsg, GmSkSigns signs;);
