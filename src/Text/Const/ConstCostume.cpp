#include "Text/Const/ConstCostume.h"

#include "Text/Const/ConstTable.h"

namespace
{
struct ConstCostume
{
    uint32_t aura;
    uint32_t hides;
    uint32_t pieces[COSTUME_PIECES][COSTUME_SLOTS];
};
struct ConstHeadCostume
{
    uint32_t aura;
    uint32_t hides;
    uint32_t models[COSTUME_SLOTS];
};
#include "Tables/Costume.inc"
#include "Tables/HeadCostume.inc"
static_assert(std::size(COSTUME) == COSTUME_COUNT && std::size(HEAD_COSTUME) == HEAD_COSTUME_COUNT);
}

uint32_t ConstCostumeGetAura(uint32_t costume)
{
    return ED_CHECK(costume) ? ConstRow(COSTUME, costume).aura : COSTUME[0].aura;
}

uint32_t ConstCostumeGetHidden(uint32_t costume)
{
    return ConstRow(COSTUME, costume).hides;
}

uint32_t ConstCostumeGetFile(uint32_t costume, uint32_t piece, uint32_t slot)
{
    const bool known = ED_CHECK(costume) && ConstHasRow(costume, COSTUME_COUNT) && ConstHasRow(piece, COSTUME_PIECES) &&
                       ConstHasRow(slot, COSTUME_SLOTS);
    return known ? COSTUME[costume].pieces[piece][slot] : 0;
}

uint32_t ConstCostumeFind(uint32_t model, uint32_t slot)
{
    if (!model || !ConstHasRow(slot, COSTUME_SLOTS))
        return 0;
    for (uint32_t costume = 1; costume < COSTUME_COUNT; ++costume)
        if (COSTUME[costume].pieces[0][slot] == model)
            return costume;
    return 0;
}

uint32_t ConstCostumeGetAura2(uint32_t headCostume)
{
    return ED_CHECK(headCostume) ? ConstRow(HEAD_COSTUME, headCostume).aura : HEAD_COSTUME[0].aura;
}

uint32_t ConstCostumeGetHidden2(uint32_t headCostume)
{
    return ConstRow(HEAD_COSTUME, headCostume).hides;
}

uint32_t ConstCostumeGetFile2(uint32_t headCostume, uint32_t slot)
{
    const bool known =
        ED_CHECK(headCostume) && ConstHasRow(headCostume, HEAD_COSTUME_COUNT) && ConstHasRow(slot, COSTUME_SLOTS);
    return known ? HEAD_COSTUME[headCostume].models[slot] : 0;
}

uint32_t ConstCostumeFind2(uint32_t model, uint32_t slot)
{
    if (!model || !ConstHasRow(slot, COSTUME_SLOTS))
        return 0;
    for (uint32_t costume = 1; costume < HEAD_COSTUME_COUNT; ++costume)
        if (HEAD_COSTUME[costume].models[slot] == model)
            return costume;
    return 0;
}
