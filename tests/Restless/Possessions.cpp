#include "Possessions.h"

#include "Base/rtl/Str.h"
#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Friend/Friend.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Model/CpsApi.h"
#include "Net/Client/GcAccount.h"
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

std::string DescribeItem(ItemId item)
{
    const ItCliItemData& data = ItCliItemGetData(item);
    std::ostringstream text;
    text << ItCliItemGetQuantity(item) << " of type " << uint32_t(data.type) << ", model " << data.file << ", dye "
         << uint32_t(data.dye) << ' ' << data.color << ", flags " << data.flags << ", named "
         << Sum(ItCliItemGetName(item)) << ", described " << Sum(ItCliItemGetDescription(item));
    return text.str();
}

void ListBits(std::ostream& list, const char* name, std::span<const uint32_t> words)
{
    for (size_t word = 0; word < words.size(); ++word)
        if (words[word])
            list << name << ' ' << word << ": " << words[word] << '\n';
}

// What the player and heroes alike have.
void ListPerson(std::ostream& list, const std::string& who, AgentId agent)
{
    list << who << "professions " << IdNumber(CharCliAgentGetPrimary(agent)) << ' '
         << IdNumber(CharCliAgentGetSecondary(agent)) << ' ' << CharCliAgentGetSecondaryBits(agent) << '\n';
    for (const AttribEntry& entry : CharCliAttribEnum(agent))
        list << who << "attribute " << IdNumber(entry.attribute) << ": " << entry.rank << '\n';
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        list << who << "skill bar " << slot << ": " << IdNumber(CharCliSkillBarGetSlot(agent, slot).skill)
             << (CharCliSkillBarIsSlotToggled(agent, slot) ? ", not by itself" : "") << '\n';
    for (uint32_t slot = 0; slot < ITEM_SLOT_NONE; ++slot)
        if (const ItCliEquipped worn = ItCliAgentGetEquippedItem(agent, slot); ItCliItemExists(worn.item))
            list << who << "worn " << slot << ": " << DescribeItem(worn.item) << (worn.isShown ? "" : ", hidden")
                 << '\n';
}

void ListCharacter(std::ostream& list)
{
    const AgentId own = CharCliPlayerGetAgent();
    list << "character " << Utf8(MsCliGetCharacterName()) << '\n' << "level " << CharCliCharacterGetLevel(own) << '\n';
    ListPerson(list, "", own);
    if (const CharAppearance* appearance = CharCliCharacterGetAppearance(own))
        list << "appearance " << appearance->appearance << '\n';
    list << "clothes that are shown " << CharCliGetVisibilityFlags() << '\n'
         << "points " << CharCliAttribGetFreePoints(own) << " of " << CharCliAttribGetTotalPoints(own) << '\n';
    for (uint32_t counter = 0; counter < POINT_COUNTERS; ++counter)
        list << "counter " << counter << ": " << CharCliGetPointCounter(counter) << '\n';
    for (const KnownSkill& known : CharCliKnownSkillEnum())
        list << "skill " << IdNumber(known.skill) << " x" << CharCliKnownSkillGetCount(known.skill) << '\n';
    for (const CharCliTitle* title : CharCliTitleEnum())
        list << "title " << IdNumber(title->title) << ": " << title->points << '\n';
    list << "title that is shown " << CharCliPlayerGetTitleTier(PlayerId{}) << '\n';
}

void ListQuests(std::ostream& list)
{
    for (const QuestId quest : CharCliQuestLogEnum())
        list << "quest " << IdNumber(quest) << '\n';
    list << "quest that is followed " << IdNumber(CharCliQuestGetActive().quest) << '\n';
    ListBits(list, "quests done", CharCliQuestGetCompletedBits().Words());
    constexpr uint32_t FLAG_SETS = 6;     // missions, and how far they were played
    for (uint32_t set = 1; set <= FLAG_SETS; ++set)
        ListBits(list, ("flags " + std::to_string(set)).c_str(), CharCliFlagSetGet(set).Words());
    ListBits(list, "seen of the map", CharCliExploreMapGet().words);
}

void ListCompany(std::ostream& list)
{
    for (const HeroData& hero : CharCliHeroPoolEnum())
        list << "hero " << IdNumber(hero.hero) << ": level " << hero.level << ", looks " << hero.appearance << ", "
             << Utf8(hero.name.c_str()) << '\n';
    for (const HeroActive& hero : CharCliHeroEnumActive())
    {
        const std::string who = "hero " + std::to_string(IdNumber(hero.hero)) + "'s ";
        list << who << "orders " << hero.mode << '\n';
        ListPerson(list, who, hero.agent);
    }
    for (const PetData& pet : CharCliPetEnum())
    {
        const HeroActive* hero = CharCliHeroFindByAgent(pet.owner);
        list << "pet of hero " << (hero ? IdNumber(hero->hero) : 0) << ": " << std::hash<std::u16string>()(pet.name)
             << ", orders " << pet.mode << '\n';
    }
}

void ListGuild(std::ostream& list)
{
    const GuildId own = GuCliGetOwnGuildId();
    list << "guild " << Utf8(GuCliGuildGetName(own)) << " [" << Utf8(GuCliGuildGetTag(own)) << "], rank "
         << GuCliGetOwnRank() << '\n'
         << "guild's message " << Utf8(GuCliGetMotd()) << " by " << Utf8(GuCliGetMotdAuthor()) << '\n';
    if (const EmblemDesign* cape = GuCliGuildGetTabard(own))
        list << "cape " << cape->background << ' ' << cape->patternColor << ' ' << cape->designColor << ' '
             << cape->shape << ' ' << cape->pattern << ' ' << cape->design << ' ' << cape->border << '\n';
    uint32_t cursor = 0;
    while (const GuCliMember* member = GuCliMemberNext(cursor))
        list << "member " << Utf8(member->name.c_str()) << ": rank " << member->rank << '\n';
    cursor = 0;
    while (const GuCliInvitation* invitation = GuCliInviteNext(cursor))
        list << "invitation " << uint32_t(invitation->kind) << " of " << Utf8(invitation->name.c_str()) << '\n';
    for (const GuCliAlly* ally = nullptr; (ally = GuCliAllianceNext(ally));)
        list << "ally " << Utf8(GuCliGuildGetName(ally->guild)) << ": rank " << ally->rank << '\n';
}

void ListAccount(std::ostream& list)
{
    uint32_t cursor = 0;
    while (const FriendEntry* other = FriendListEnum(cursor))
        if (other->kind == FriendKind::FRIEND || other->kind == FriendKind::IGNORED)
            list << (other->kind == FriendKind::FRIEND ? "friend " : "ignored ") << Utf8(other->name) << '\n';
    for (const GcCharacterSummary& character : GcGetAccount().characters)
        list << "on the account: " << Utf8(character.name) << '\n';
    for (const GcFeature& feature : GcGetAccount().features)
        list << "feature " << feature.id << ": " << AcctCliFeatureGetAvailable(feature.id) << " of "
             << AcctCliFeatureGetCount(feature.id) << '\n';
    ListBits(list, "unlocked skills", AcctCliGetSkillUnlocks().Words());
    ListBits(list, "unlocked for matches", AcctCliGetPvpItemUnlocks().Words());
}

void ListTemplates(std::ostream& list)
{
    for (const AcctTemplateKind kind : {AcctTemplateKind::SKILLS, AcctTemplateKind::EQUIPMENT})
    {
        AcctCliTemplateLoad(kind);
        for (uint32_t id = 0; (id = AcctCliTemplateNext(kind, u"", id));)
        {
            AcctSkillTemplate build = {};
            AcctEquipTemplate equipment = {};
            Array<char16_t> code;
            if (kind == AcctTemplateKind::SKILLS && AcctCliTemplateGetSkill(id, build) == AcctTemplateResult::DONE)
                AcctTemplateSkillToCode(build, code);
            if (kind == AcctTemplateKind::EQUIPMENT &&
                AcctCliTemplateGetEquipment(id, equipment) == AcctTemplateResult::DONE)
                AcctTemplateEquipToCode(equipment, code);
            list << "template " << Utf8(AcctCliTemplateGetName(id)) << ": "
                 << Utf8(code.IsEmpty() ? u"unreadable" : code.Data()) << '\n';
        }
    }
}

void ListThings(std::ostream& list)
{
    for (uint32_t bag = 0; bag < BAG_POSITIONS; ++bag)
        for (const ItemId item : ItCliOwnBagListItems(bag))
            if (ItCliItemExists(item))
                list << "bag " << bag << '.' << ItCliItemGetSlotIndex(item) << ": " << DescribeItem(item) << '\n';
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
    ListQuests(list);
    ListCompany(list);
    ListThings(list);
    ListGuild(list);
    ListAccount(list);
    ListTemplates(list);
    ListSettings(list);
    return list.str();
}
