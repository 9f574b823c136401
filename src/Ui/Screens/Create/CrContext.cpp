// Not built yet.
#include "Ui/Screens/Create/CrContext.h"

void CrContextCreate(FrameId)
{
}
void CrContextDestroy()
{
}
FrameId CrContextGetPregame()
{
    return {};
}
CrState CrContextGetState()
{
    return CrState::NONE;
}
uint32_t CrContextGetChapter()
{
    return 0;
}
uint32_t CrContextGetProfession()
{
    return 1;
}
uint32_t CrContextGetSex()
{
    return 0;
}
uint32_t CrContextGetVariant()
{
    return 0;
}
uint32_t CrContextGetAppearance()
{
    return 0;
}
uint32_t CrContextGetAppearanceForSex(uint32_t)
{
    return 0;
}
uint32_t CrContextGetAppearanceField(uint32_t)
{
    return 0;
}
bool CrContextIsPvp()
{
    return false;
}
bool CrContextIsProfessionAvailable(uint32_t)
{
    return false;
}
bool CrContextTestFlag(uint32_t)
{
    return false;
}
bool CrContextIsReady()
{
    return false;
}
bool CrContextCanCreate()
{
    return false;
}
void CrContextSetState(CrState)
{
}
void CrContextSetPvpMode(bool)
{
}
void CrContextSetChapter(uint32_t)
{
}
void CrContextRequestProfession(uint32_t)
{
}
void CrContextSetSex(uint32_t)
{
}
void CrContextSetAppearanceField(uint32_t, uint32_t)
{
}
void CrContextSetFlag(uint32_t)
{
}
void CrContextClearFlag(uint32_t)
{
}
void CrContextSetNameValid(bool)
{
}
std::span<const uint8_t> CrContextGetDyes()
{
    return {};
}
uint32_t CrContextGetSlotEquip(uint32_t)
{
    return 9;
}
uint32_t CrContextGetSlotColor(uint32_t)
{
    return 0;
}
ItemId CrContextGetSlotItem(uint32_t)
{
    return {};
}
bool CrContextIsSlotBusy(uint32_t)
{
    return false;
}
void CrContextSetSlotColor(uint32_t, uint32_t)
{
}
void CrContextConfirmProfession(uint32_t)
{
}
void CrContextTakeItem(ItemId)
{
}
void CrContextDropItem(ItemId)
{
}
void CrContextMarkSubmitted()
{
}
void CrContextUpdate()
{
}
