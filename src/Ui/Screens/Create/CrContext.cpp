#include "Ui/Screens/Create/CrContext.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/Rules/CharData.h"
#include "Text/TextApi.h"
#include "Ui/GameControls/UiIcon.h"
#include "Ui/Screens/Create/CrLooks.h"

#include <array>
#include <bit>
#include <optional>
#include <utility>

namespace
{
constexpr TimeMs PROFESSION_PAUSE = 50, SLOT_PAUSE = 500;     // between two messages of a kind

// Where the item client keeps what a slot shows. Those that it lacks are never sent.
constexpr uint32_t EQUIP_SLOTS[CR_SLOTS] = {ITEM_SLOT_CAP,      ITEM_SLOT_COAT,  ITEM_SLOT_TROUSERS,
                                            ITEM_SLOT_MITTS,    ITEM_SLOT_SHOES, ITEM_SLOT_MAIN_HAND,
                                            ITEM_SLOT_OFF_HAND, ITEM_SLOT_NONE,  ITEM_SLOT_NONE};

struct State
{
    FrameId pregame{};
    uint32_t looks[BODY_SETS][SEXES][PROFESSION_COUNT] = {};     // what each kind of character would look like
    CrState state = CrState::NONE;
    uint32_t variant = 0, sex = 0, chapter = 0;
    ProfessionId profession{1};
    uint32_t flags = 0;
    bool isNameValid = false, isSubmitted = false;

    // --- What the server knows ---
    bool isWaiting = false;     // for the answer to the last message
    ProfessionId pendingProfession = PROFESSION_UNKNOWN;
    TimeMs professionTime = 0, slotTime = 0;
    std::array<ItemId, CR_SLOTS> items = {};
    std::array<uint32_t, CR_SLOTS> colors = {};
    uint32_t pendingSlots = 0, awaitingSlots = 0;     // a bit for each

    // --- What is still to be told: once a frame, however often the server says it ---
    bool hasNewProfession = false;
    uint32_t changedSlots = 0;
};
State s_state;

uint32_t& CurrentLook()
{
    return s_state.looks[s_state.variant][s_state.sex][IdNumber(s_state.profession)];
}

// Tells of the change, if there was one, when it goes.
class ReadyWatch
{
public:
    ReadyWatch() = default;
    ReadyWatch(const ReadyWatch&) = delete;
    ReadyWatch& operator=(const ReadyWatch&) = delete;
    ~ReadyWatch()
    {
        if (CrContextCanCreate() != m_before)
            FrBroadcast(CrReadyChanged{});
    }

private:
    const bool m_before = CrContextCanCreate();
};

void SetWaiting(bool isWaiting)
{
    const ReadyWatch watch;
    s_state.isWaiting = isWaiting;
}

bool HasPassed(TimeMs since, TimeMs pause)
{
    return TimeDiff(TimeGetMs(), since) >= static_cast<int32_t>(pause);
}

// --- Sending ---

void SendSlot(uint32_t slot)
{
    if (EQUIP_SLOTS[slot] == ITEM_SLOT_NONE)
        return;
    s_state.slotTime = TimeGetMs();
    ItCliRequestEquipColor(EQUIP_SLOTS[slot], s_state.colors[slot]);
    if (s_state.items[slot] == ItemId{})
        return;     // nothing would come back
    s_state.awaitingSlots |= 1u << slot;
    SetWaiting(true);
}

void SendProfession(ProfessionId profession)
{
    s_state.pendingProfession = PROFESSION_UNKNOWN;
    s_state.professionTime = TimeGetMs();
    SetWaiting(true);
    CharCliCreationSetProfession(CrContextIsPvp() ? 0 : s_state.chapter, profession);
    for (uint32_t slot = 0; slot < CR_SLOTS; ++slot)
        if (EQUIP_SLOTS[slot] != ITEM_SLOT_NONE)
            ItCliRequestEquipColor(EQUIP_SLOTS[slot], s_state.colors[slot]);
}

void QueueProfession(ProfessionId profession, bool isHeldBack)
{
    if (!isHeldBack)
        return SendProfession(profession);
    const ReadyWatch watch;
    s_state.pendingProfession = profession;
    s_state.professionTime = TimeGetMs();
}

// --- Music that goes with the profession ---

void PlayMusic()
{
    constexpr uint32_t MUSIC[PROFESSION_COUNT] = {0,          3179545506, 3217044200, 2218011830,
                                                  1130549704, 3350808198, 1463000812, 2691222961,
                                                  3525988664, 3177866460, 3200533581};
    constexpr int32_t CREATION = 4;
    if (s_state.state == CrState::PROFESSION)
        SndMusicSetState(CREATION, static_cast<int32_t>(MUSIC[IdNumber(s_state.profession)]));
}

void TellChanges()
{
    if (std::exchange(s_state.hasNewProfession, false))
    {
        FrBroadcast(CrProfessionChanged{});
        FrBroadcast(CrAppearanceChanged{APPEARANCE_PROFESSION});
        PlayMusic();
    }
    const uint32_t changed = std::exchange(s_state.changedSlots, 0);
    for (uint32_t slot = 0; slot < CR_SLOTS; ++slot)
        if (changed >> slot & 1)
            FrBroadcast(CrSlotChanged{slot});
}
}

void CrContextCreate(FrameId pregame)
{
    s_state = State{.pregame = pregame};
    PrSetFlag(PR_FLAG_WEAPON_SET_1, 1);
    PrSetFlag(PR_FLAG_WEAPON_SET_3, 0);
    PrSetFlag(PR_FLAG_WEAPON_SET_4, 0);
    s_state.sex = RandomNext() & 1;
    TextSetPlayerSex(s_state.sex);
    for (uint32_t variant = 0; variant < BODY_SETS; ++variant)
        for (uint32_t sex = 0; sex < SEXES; ++sex)
            for (uint32_t profession = 1; profession < PROFESSION_COUNT; ++profession)
                s_state.looks[variant][sex][profession] = CrAppearanceRandom({variant, sex, ProfessionId{profession}});
    s_state.colors.fill(ConstItemColorGetStarterDye(RandomNext() % STARTER_DYES));
}

void CrContextDestroy()
{
    s_state = State{};
}

FrameId CrContextGetPregame()
{
    return s_state.pregame;
}

// --- What was chosen ---

CrState CrContextGetState()
{
    return s_state.state;
}
uint32_t CrContextGetChapter()
{
    return s_state.chapter;
}
ProfessionId CrContextGetProfession()
{
    return s_state.profession;
}
uint32_t CrContextGetSex()
{
    return s_state.sex;
}
uint32_t CrContextGetVariant()
{
    return s_state.variant;
}
uint32_t CrContextGetAppearance()
{
    return CurrentLook();
}
uint32_t CrContextGetAppearanceForSex(uint32_t sex)
{
    return ED_CHECK(sex < SEXES) ? s_state.looks[s_state.variant][sex][IdNumber(s_state.profession)] : 0;
}
uint32_t CrContextGetAppearanceField(uint32_t field)
{
    return CharDataGetField(field, CurrentLook());
}
bool CrContextIsPvp()
{
    return CrContextTestFlag(CR_IS_PVP);
}
bool CrContextTestFlag(uint32_t flags)
{
    return s_state.flags & flags;
}
bool CrContextIsProfessionAvailable(ProfessionId profession)
{
    const uint32_t chapter = ConstCharGetProfessionChapter(profession);
    return chapter == 0 || chapter == s_state.chapter;
}

bool CrContextIsReady()
{
    return !s_state.isWaiting && !s_state.pendingSlots && s_state.pendingProfession == PROFESSION_UNKNOWN;
}
bool CrContextCanCreate()
{
    return s_state.isNameValid && CrContextIsReady();
}

void CrContextSetState(CrState state)
{
    if (!ED_CHECK(state < CrState::NONE) || s_state.state == state)
        return;
    s_state.state = state;
    PlayMusic();
    FrBroadcast(CrStateChanged{});
}

void CrContextSetPvpMode(bool on)
{
    if (on)
        CrContextSetFlag(CR_IS_PVP);
    else
        CrContextClearFlag(CR_IS_PVP);
    PrSetFlag(PR_FLAG_WEAPON_SET_2, on);
    CrContextSetState(CrState::CHAPTER);
}

void CrContextSetChapter(uint32_t chapter)
{
    if (!ED_CHECK(chapter <= BODY_SETS))
        return;
    s_state.chapter = chapter;
    if (chapter)
    {
        s_state.variant = chapter - 1;
        const bool isThere = CrContextIsProfessionAvailable(s_state.profession);
        QueueProfession(isThere ? s_state.profession : ProfessionId{1}, s_state.isSubmitted || s_state.isWaiting);
    }
    else
    {
        const ReadyWatch watch;
        s_state.pendingProfession = PROFESSION_UNKNOWN;
    }
    FrBroadcast(CrChapterChanged{chapter});
}

void CrContextRequestProfession(ProfessionId profession)
{
    if (ED_CHECK(profession > PROFESSION_NONE && profession < PROFESSION_UNKNOWN))
        QueueProfession(profession, s_state.isSubmitted || s_state.isWaiting ||
                                        !HasPassed(s_state.professionTime, PROFESSION_PAUSE));
}

void CrContextSetSex(uint32_t sex)
{
    if (!ED_CHECK(sex < SEXES) || s_state.sex == sex)
        return;
    s_state.sex = sex;
    TextSetPlayerSex(sex);
    FrBroadcast(CrSexChanged{});
}

void CrContextSetAppearanceField(uint32_t field, uint32_t choice)
{
    const bool isFixed = field == APPEARANCE_PROFESSION || field == APPEARANCE_BODY_SET || field == APPEARANCE_SEX;
    if (!ED_CHECK(field < APPEARANCE_FIELDS && !isFixed))
        return;
    uint32_t& look = CurrentLook();
    const uint32_t value = CrAppearanceIndexToValue(field, choice, {s_state.variant, s_state.sex, s_state.profession});
    const uint32_t changed = (look & ~CharDataMakeField(field, ~0u)) | CharDataMakeField(field, value);
    if (changed == look)
        return;
    look = changed;
    FrBroadcast(CrAppearanceChanged{field});
}

void CrContextSetFlag(uint32_t flags)
{
    if ((s_state.flags & flags) == flags)
        return;
    s_state.flags |= flags;
    FrBroadcast(CrFlagsChanged{});
}
void CrContextClearFlag(uint32_t flags)
{
    if (!(s_state.flags & flags))
        return;
    s_state.flags &= ~flags;
    FrBroadcast(CrFlagsChanged{});
}

void CrContextSetNameValid(bool isValid)
{
    const ReadyWatch watch;
    s_state.isNameValid = isValid;
}

// --- Clothes ---

std::span<const uint32_t> CrContextGetDyes()
{
    static const std::array<uint32_t, STARTER_DYES> dyes = []
    {
        std::array<uint32_t, STARTER_DYES> all{};
        for (uint32_t i = 0; i < STARTER_DYES; ++i)
            all[i] = ConstItemColorGetStarterDye(i);
        return all;
    }();
    return dyes;
}
uint32_t CrContextGetSlotEquip(uint32_t slot)
{
    return ED_CHECK(slot < CR_SLOTS) ? EQUIP_SLOTS[slot] : ITEM_SLOT_NONE;
}
uint32_t CrContextGetSlotColor(uint32_t slot)
{
    return ED_CHECK(slot < CR_SLOTS) ? s_state.colors[slot] : 0;
}
ItemId CrContextGetSlotItem(uint32_t slot)
{
    const uint32_t equipSlot = CrContextGetSlotEquip(slot);
    if (equipSlot == ITEM_SLOT_NONE || !ItCliHasOwnInventory())
        return {};
    return ItCliAgentGetEquippedItem(ItCliGetOwnInventoryAgent(), equipSlot).item;
}
bool CrContextIsSlotBusy(uint32_t slot)
{
    return (s_state.pendingSlots | s_state.awaitingSlots) >> slot & 1;
}

void CrContextSetSlotColor(uint32_t slot, uint32_t dye)
{
    if (!ED_CHECK(slot < CR_SLOTS && dye < DYE_COUNT) || s_state.colors[slot] == dye)
        return;
    s_state.colors[slot] = dye;
    const ReadyWatch watch;
    s_state.pendingSlots &= ~(1u << slot);
    if (s_state.items[slot] == ItemId{} && CrContextIsPvp())
        return;
    if (!s_state.isSubmitted && !s_state.isWaiting && HasPassed(s_state.slotTime, SLOT_PAUSE))
        return SendSlot(slot);
    s_state.pendingSlots |= 1u << slot;
    s_state.slotTime = TimeGetMs();
}

// --- From the window ---

void CrContextConfirmProfession(ProfessionId profession)
{
    if (profession == PROFESSION_NONE || profession >= PROFESSION_UNKNOWN)
        return;     // of a server that errs
    s_state.profession = profession;
    s_state.hasNewProfession = true;
    SetWaiting(false);
}

void CrContextTakeItem(ItemId item)
{
    UiIconItemForget(item);
    const uint32_t equipSlot = ItCliItemGetEquipSlot(item);
    for (uint32_t slot = 0; slot < CR_SLOTS && equipSlot != ITEM_SLOT_NONE; ++slot)
        if (EQUIP_SLOTS[slot] == equipSlot)
        {
            s_state.items[slot] = item;
            s_state.awaitingSlots &= ~(1u << slot);
            s_state.changedSlots |= 1u << slot;
        }
    SetWaiting(false);
}

void CrContextDropItem(ItemId item)
{
    UiIconItemForget(item);
    for (uint32_t slot = 0; slot < CR_SLOTS; ++slot)
        if (item != ItemId{} && s_state.items[slot] == item)
        {
            s_state.items[slot] = {};
            s_state.awaitingSlots &= ~(1u << slot);
            s_state.changedSlots |= 1u << slot;
        }
    SetWaiting(false);
}

void CrContextMarkSubmitted()
{
    s_state.isSubmitted = true;
}

void CrContextUpdate()
{
    TellChanges();
    if (s_state.isSubmitted || s_state.isWaiting)
        return;
    if (s_state.pendingProfession != PROFESSION_UNKNOWN)
    {
        if (HasPassed(s_state.professionTime, PROFESSION_PAUSE))
            SendProfession(s_state.pendingProfession);
        return;
    }
    if (!s_state.pendingSlots || !HasPassed(s_state.slotTime, SLOT_PAUSE))
        return;
    const auto slot = static_cast<uint32_t>(std::countr_zero(s_state.pendingSlots));
    const ReadyWatch watch;
    s_state.pendingSlots &= s_state.pendingSlots - 1;
    SendSlot(slot);
}
