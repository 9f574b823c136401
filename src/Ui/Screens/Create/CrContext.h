// All that has been chosen for the character that is being made, and what the game server knows of it.
//
// Pages read and change it only here, and hear of changes through the events below. Choices go to the server at once, or
// when it has answered the last one: of those made meanwhile only the latest is sent. There is one at a time.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/Const/ConstChar.h"
#include "Ui/Frame/Frame.h"

enum class CrState : uint32_t
{
    CHAPTER,
    PROFESSION,
    SEX,
    APPEARANCE,
    BODY,
    NAME,
    NONE     // before the first step
};

void CrContextCreate(FrameId pregame);
void CrContextDestroy();
FrameId CrContextGetPregame();

// --- What was chosen ---

CrState CrContextGetState();
uint32_t CrContextGetChapter();     // 0: none yet
ProfessionId CrContextGetProfession();
uint32_t CrContextGetSex();
uint32_t CrContextGetVariant();        // the body set
uint32_t CrContextGetAppearance();     // a character's data word
uint32_t CrContextGetAppearanceForSex(uint32_t sex);
uint32_t CrContextGetAppearanceField(uint32_t field);
bool CrContextIsPvp();
bool CrContextIsProfessionAvailable(ProfessionId profession);

enum CrFlags : uint32_t
{
    CR_SHOWS_HEAD = 0x1,     // what is worn on it
    CR_IS_PVP = 0x2
};
bool CrContextTestFlag(uint32_t flags);

bool CrContextIsReady();       // the server knows all of it
bool CrContextCanCreate();     // the server knows all of it, and there is a name

void CrContextSetState(CrState state);
void CrContextSetPvpMode(bool on);     // begins with the first step
void CrContextSetChapter(uint32_t chapter);
void CrContextRequestProfession(ProfessionId profession);
void CrContextSetSex(uint32_t sex);
void CrContextSetAppearanceField(uint32_t field, uint32_t choice);     // as CrAppearanceIndexToValue counts
void CrContextSetFlag(uint32_t flags);
void CrContextClearFlag(uint32_t flags);
void CrContextSetNameValid(bool isValid);

// --- Clothes, by nine slots from the head down ---

constexpr uint32_t CR_SLOTS = 9;
constexpr uint32_t CR_COLOR_SLOTS = 5;     // those whose colours can be chosen
std::span<const uint32_t> CrContextGetDyes();
uint32_t CrContextGetSlotEquip(uint32_t slot);     // or ITEM_SLOT_NONE
uint32_t CrContextGetSlotColor(uint32_t slot);
ItemId CrContextGetSlotItem(uint32_t slot);
bool CrContextIsSlotBusy(uint32_t slot);     // the server hasn't answered yet
void CrContextSetSlotColor(uint32_t slot, uint32_t dye);

// --- From the window ---

void CrContextConfirmProfession(ProfessionId profession);
void CrContextTakeItem(ItemId item);
void CrContextDropItem(ItemId item);
void CrContextMarkSubmitted();     // nothing is sent any more
void CrContextUpdate();            // each frame

// --- Events ---

FR_MESSAGE(0x20000000, CrAppearanceChanged, uint32_t field;);
FR_MESSAGE(0x20000001, CrSexChanged);
FR_MESSAGE(0x20000002, CrChapterChanged, uint32_t chapter;);
FR_MESSAGE(0x20000003, CrReadyChanged);
FR_MESSAGE(0x20000004, CrSlotChanged, uint32_t slot;);
FR_MESSAGE(0x20000005, CrFlagsChanged);
FR_MESSAGE(0x20000006, CrProfessionChanged);
FR_MESSAGE(0x20000008, CrStateChanged);
