// Amounts of gold, shown with coins: 1000 gold are 1 platinum.
#pragma once

#include "Ui/Frame/Frame.h"

constexpr uint32_t GM_PLATINUM = 1000;
constexpr uint32_t GM_GOLD_MOST_CARRIED = 100'000, GM_GOLD_MOST_STORED = 1'000'000;

// How much can go into the storage, and out of it.
uint32_t GmGoldMaxDeposit();
uint32_t GmGoldMaxWithdraw();

extern const FrClass GmGoldProc;

enum GmGoldStyle : uint32_t
{
    GM_GOLD_LEFT = 0x400,
    GM_GOLD_PLATINUM_TOO = 0x800,     // also while there is none
    GM_GOLD_NO_DRAG = 0x1000,
    GM_GOLD_CARRIED = 0x2000,     // follows what the player carries
    GM_GOLD_STORED = 0x4000,
    GM_GOLD_RED_ABOVE_CARRIED = 0x8000,     // when the player has less
    GM_GOLD_RED_ABOVE_ALL = 0x10000,
    GM_GOLD_ONE_NUMBER = 0x20000
};

FR_MESSAGE(64, GmGoldMsg, uint32_t gold;);

// A coin alone, with a tip. It can be dragged away when it stands for gold that the player has.
enum class GmCoinSource : uint32_t
{
    NONE,
    CARRIED,
    STORED
};
struct GmCoinParam
{
    bool isPlatinum = false;
    GmCoinSource source = GmCoinSource::NONE;
};
extern const FrClass GmCoinProc;

// To the parent, when a coin that was dragged away has been dropped.
FR_MESSAGE_LIKE(6, GmGoldDropped, FrDrag);
