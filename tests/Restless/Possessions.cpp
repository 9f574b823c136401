#include "Possessions.h"

#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Platform/Pref/PrApi.h"

#include <cmath>
#include <functional>
#include <sstream>

namespace
{
std::string Utf8(const char16_t* text)
{
    char utf8[4096] = "";
    if (text)
        StrToUtf8(utf8, text, sizeof utf8);
    return utf8;
}

// Coded texts hold what an item is made of. They are compared, not read.
size_t Sum(CodedText text)
{
    const char16_t* words = text;
    return words ? std::hash<std::u16string_view>()(words) : 0;
}

void ListCharacter(std::ostream& list)
{
    const AgentId own = CharCliPlayerGetAgent();
    list << "character " << Utf8(MsCliGetCharacterName()) << '\n'
         << "level " << CharCliCharacterGetLevel(own) << '\n'
         << "professions " << IdNumber(CharCliAgentGetPrimary(own)) << ' ' << IdNumber(CharCliAgentGetSecondary(own))
         << ' ' << CharCliAgentGetSecondaryBits(own) << '\n';
    if (const CharAppearance* appearance = CharCliCharacterGetAppearance(own))
        list << "appearance " << appearance->appearance << '\n';
    for (const AttribEntry& entry : CharCliAttribEnum(own))
        list << "attribute " << IdNumber(entry.attribute) << ": " << entry.rank << '\n';
    list << "points " << CharCliAttribGetFreePoints(own) << " of " << CharCliAttribGetTotalPoints(own) << '\n';
    constexpr uint32_t SLOTS = 8;
    for (uint32_t slot = 0; slot < SLOTS; ++slot)
        list << "skill bar " << slot << ": " << IdNumber(CharCliSkillBarGetSlot(own, slot).skill) << '\n';
    for (const KnownSkill& known : CharCliKnownSkillEnum())
        list << "skill " << IdNumber(known.skill) << " x" << CharCliKnownSkillGetCount(known.skill) << '\n';
    for (const CharCliTitle* title : CharCliTitleEnum())
        list << "title " << IdNumber(title->title) << ": " << title->points << '\n';
    list << "title that is shown " << CharCliPlayerGetTitleTier(PlayerId{}) << '\n';
    for (const QuestId quest : CharCliQuestLogEnum())
        list << "quest " << IdNumber(quest) << '\n';
    list << "quest that is followed " << IdNumber(CharCliQuestGetActive().quest) << '\n';
    for (const HeroData& hero : CharCliHeroPoolEnum())
        list << "hero " << IdNumber(hero.hero) << ": level " << hero.level << ", " << Utf8(hero.name.c_str()) << '\n';
}

void ListThings(std::ostream& list)
{
    for (uint32_t bag = 0; bag < BAG_POSITIONS; ++bag)
        for (const ItemId item : ItCliOwnBagListItems(bag))
        {
            if (!ItCliItemExists(item))
                continue;
            const ItCliItemData& data = ItCliItemGetData(item);
            list << "bag " << bag << '.' << ItCliItemGetSlotIndex(item) << ": " << ItCliItemGetQuantity(item)
                 << " of type " << uint32_t(data.type) << ", model " << data.file << ", dye " << uint32_t(data.dye)
                 << ' ' << data.color << ", flags " << data.flags << ", named " << Sum(ItCliItemGetName(item))
                 << ", described " << Sum(ItCliItemGetDescription(item)) << '\n';
        }
    for (uint32_t slot = 0; slot < ITEM_SLOT_NONE; ++slot)
    {
        const ItCliEquipped worn = ItCliAgentGetEquippedItem(CharCliPlayerGetAgent(), slot);
        if (ItCliItemExists(worn.item))
            list << "worn " << slot << ": model " << ItCliItemGetData(worn.item).file
                 << (worn.isShown ? "" : ", hidden") << '\n';
    }
    const auto model = [](ItemId item) { return ItCliItemExists(item) ? ItCliItemGetData(item).file : 0; };
    for (uint32_t set = 0; set < WEAPON_SETS; ++set)
        list << "weapons " << set << ": " << model(ItCliGetWeaponSet(set).main) << ' '
             << model(ItCliGetWeaponSet(set).off) << '\n';
    list << "weapons in hand: " << ItCliGetActiveWeaponSet() << '\n'
         << "gold " << ItCliGetGold() << ", stored " << ItCliGetStorageGold() << '\n';
}

void ListWindow(std::ostream& list, const char* name, PrWindow row)
{
    PrWindowPlacement place = {};
    PrGetWindowPlacement(row, &place);
    list << "window " << name << ": " << place.flags << " at";
    for (const float edge : {place.left, place.top, place.right, place.bottom})
        list << ' ' << std::lround(edge);
    list << '\n';
}

void ListSettings(std::ostream& list)
{
#define PR_FLAG(name, ...) list << "flag " #name ": " << PrGetFlag(PR_FLAG_##name) << '\n';
#define PR_ENUM(name, ...) list << "choice " #name ": " << PrGetEnum(PR_ENUM_##name) << '\n';
#define PR_STRING(name, ...) list << "text " #name ": " << Utf8(PrGetString(PR_STRING_##name)) << '\n';
#define PR_NUMBER(name, ...) list << "number " #name ": " << PrGetNumber(PR_NUMBER_##name) << '\n';
#define PR_WINDOW(name, ...) ListWindow(list, #name, PR_WINDOW_##name);
#include "Platform/Pref/PrRows.inc"
    for (uint32_t key = 0; key < PR_KEY_COUNT; ++key)
        list << "key " << key << ": " << PrGetKeyMap()[key] << '\n';
}
}

std::string PossessionsList()
{
    std::ostringstream list;
    ListCharacter(list);
    ListThings(list);
    ListSettings(list);
    return list.str();
}
