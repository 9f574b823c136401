// Not built yet.
#include "Ui/Windows/Gold/GmGold.h"

uint32_t GmGoldMaxDeposit()
{
    return 0;
}
uint32_t GmGoldMaxWithdraw()
{
    return 0;
}

constinit const FrClass GmGoldProc{};
