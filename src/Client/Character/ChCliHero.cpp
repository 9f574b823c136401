#include "Client/Character/ChCliInt.h"

#include "Client/Item/ItCli.h"
#include "Text/Const/ConstCostume.h"
#include "Text/Const/ConstHero.h"

namespace
{
constexpr uint32_t OFFERED_HERO_LEVEL = 20;
constexpr size_t NAME_MOST = 19;

HeroData FromData(const MsgHero& in)
{
    return {.hero = in.hero,
            .level = in.level,
            .profession = in.profession,
            .secondaryProfession = in.secondaryProfession,
            .c = in.c,
            .d = in.d,
            .isWoman = in.isWoman != 0,
            .flags = in.disabled ? HERO_IS_DISABLED : 0u};
}

bool IsHero(HeroId hero)
{
    return hero != HeroId{} && IdNumber(hero) < HERO_COUNT;
}

HeroData* FindHero(HeroId hero)
{
    return s_client->heroes.pool.Find(hero);
}

void SetDisabled(HeroData& hero, bool isDisabled)
{
    hero.flags = (hero.flags & ~HERO_IS_DISABLED) | (isDisabled ? HERO_IS_DISABLED : 0u);
    if (isDisabled)
        GamePost(HeroDisabled{&hero});
    else
        GamePost(HeroEnabled{&hero});
}

// --- Mercenaries wear what the own character does ---

struct Wear
{
    uint32_t component = 0;     // with the dye in its upper half
    uint32_t color = 0;
};
Wear DyedLike(uint32_t model, ItemId item)
{
    const ItCliItemData& data = ItCliItemGetData(item);
    return {model | uint32_t{data.dye} << 16, data.color};
}

std::array<Wear, 5> WhatOwnWears()
{
    const auto equipped = [agent = ItCliGetOwnInventoryAgent()](uint32_t slot)
    {
        const ItemId item = ItCliAgentGetEquippedItem(agent, slot).item;
        return ItCliItemExists(item) ? item : ItemId{};
    };
    const auto isSeen = [](CharCliPiece piece)
    { return CharCliIsVisibilityFlagSet(CharCliVisibilityBit(piece, false)); };

    std::array<Wear, 5> wear;
    for (uint32_t i = 0; i < wear.size(); ++i)
        if (const ItemId item = equipped(ITEM_SLOT_COAT + i); item != ItemId{})
            wear[i] = DyedLike(ItCliItemGetData(item).file, item);

    const uint32_t profession = IdNumber(CharCliAgentGetPrimary(CharCliPlayerGetAgent())) - 1;
    if (profession >= COSTUME_SLOTS)
        return wear;
    if (const ItemId item = equipped(ITEM_SLOT_COSTUME); item != ItemId{} && isSeen(CharCliPiece::COSTUME))
        if (const uint32_t costume = ConstCostumeFind(ItCliItemGetData(item).file, 0))
            for (const auto& [component, piece] : {std::pair(0u, 3u), {1, 1}, {3, 0}, {4, 2}})
                wear[component] = DyedLike(ConstCostumeGetFile(costume, piece, profession), item);
    if (const ItemId item = equipped(ITEM_SLOT_HEAD_COSTUME); item != ItemId{} && isSeen(CharCliPiece::HEAD_COSTUME))
        if (const uint32_t costume = ConstHeadCostumeFind(ItCliItemGetData(item).file, 0))
            wear[2] = DyedLike(ConstHeadCostumeGetFile(costume, profession), item);
    return wear;
}

void SetMercenary(HeroId hero, uint32_t appearance)
{
    HeroData* data = FindHero(hero);
    if (!data)
        return LogPrint(LOG_FAILURE, "HeroMercenarySet (hero %d): Hero not in hero pool", IdNumber(hero));
    data->appearance = appearance;
    data->level = appearance ? CharCliGetPointCounter(COUNTER_LEVEL) : 0;
    const std::array<Wear, 5> wear = appearance ? WhatOwnWears() : std::array<Wear, 5>();
    std::ranges::transform(wear, data->components.begin(), &Wear::component);
    std::ranges::transform(wear, data->colors.begin(), &Wear::color);
    const char16_t* name = appearance ? CharCliPlayerGetAccountName(MsCliGetPlayerNumber()) : nullptr;
    data->name = std::u16string(name ? name : u"").substr(0, NAME_MOST);
}

// --- Messages ---

template <typename Message>
void AddToPool(const Message& in)
{
    HeroData hero = CharReadHero(in);
    if (!IsHero(hero.hero))
        return ClientRefuse(in);
    if (FindHero(hero.hero))
        return LogPrint(LOG_FAILURE, "HeroDataAdd (hero %d, level %d): Hero already added", IdNumber(hero.hero),
                        hero.level);
    HeroData& added = s_client->heroes.pool.Put(hero.hero) = std::move(hero);
    GamePost(HeroAdded{&added});
}

bool Deactivate(AgentId agent)
{
    const HeroActive* found = CharCliHeroFindByAgent(agent);
    if (!found)
        return false;
    const HeroActive hero = *found;
    if (HeroData* data = FindHero(hero.hero); data && data->agent == agent)     // else it has come back as another one
        data->agent = {};
    s_client->heroes.active.Remove(agent);
    GamePost(HeroDeactivated{&hero});
    return true;
}

struct Receiver
{
    static void On(const In::HeroDataAdd& in) { AddToPool(in); }
    static void On(const In::MercenaryDataAdd& in) { AddToPool(in); }
    static void On(const In::HeroActivate& in)
    {
        HeroData* data = FindHero(in.hero);
        if (!data || in.mode >= HERO_MODES)
            return ClientRefuse(in);
        if (CharCliHeroFindByAgent(in.agent))
            return LogPrint(LOG_FAILURE,
                            "HeroActivate (hero %d, agent %d, inventoryId %d, aiMode %d): Hero already activated",
                            IdNumber(in.hero), IdNumber(in.agent), in.inventory, in.mode);
        HeroActive* hero = CharPutRecord(s_client->heroes.active, in.agent);
        if (!hero)
            return ClientRefuse(in);
        data->agent = in.agent;
        hero->hero = in.hero;
        hero->inventory = AgentId{in.inventory};
        hero->mode = in.mode;
        GamePost(HeroActivated{hero});
    }
    static void On(const In::HeroDeactivate& in)
    {
        if (!Deactivate(in.agent))
            LogPrint(LOG_FAILURE, "HeroDeactivate (agent %d): Hero not activated", IdNumber(in.agent));
    }

    static void On(const In::HeroDisable& in)
    {
        if (HeroData* hero = FindHero(in.hero))
            return SetDisabled(*hero, true);
        LogPrint(LOG_FAILURE, "HeroDisable (hero %d): Hero not in hero pool", IdNumber(in.hero));
    }
    static void On(const In::HeroEnable& in)
    {
        if (HeroData* hero = FindHero(in.hero))
            return SetDisabled(*hero, false);
        LogPrint(LOG_FAILURE, "HeroEnable (hero %d): Hero not in hero pool", IdNumber(in.hero));
    }
    static void On(const In::HeroValue& in)
    {
        HeroData* hero = FindHero(in.hero);
        if (!hero)
            return ClientRefuse(in);
        hero->d = in.d;
        GamePost(HeroValueChanged{hero->agent, hero});
    }
    static void On(const In::HeroOffer& in)
    {
        std::vector<HeroData> heroes;
        for (const In::HeroOffer::Entry& entry : in.heroes)
            if (IsHero(entry.hero))
                heroes.push_back(CharReadHero(entry));
        GamePost(HeroesOffered{in.kind, static_cast<uint32_t>(heroes.size()), heroes.data()});
    }

    // --- Orders, as the server took them: heroes and pets share these messages ---

    static void On(const In::CommanderMode& in)
    {
        if (in.mode >= HERO_MODES)
            return ClientRefuse(in);
        if (HeroActive* hero = s_client->heroes.active.Find(in.agent))
        {
            hero->mode = in.mode;
            GamePost(HeroModeChanged{hero});
        }
        PetSetMode(in.agent, in.mode);
    }
    static void On(const In::CommanderTarget& in)
    {
        if (HeroActive* hero = s_client->heroes.active.Find(in.agent))
        {
            hero->target = in.target;
            GamePost(HeroTargetChanged{hero});
        }
        PetSetTarget(in.agent, in.target);
    }
    static void On(const In::HeroFlag& in)
    {
        HeroActive* hero = s_client->heroes.active.Find(in.agent);
        if (!hero)
            return LogPrint(LOG_FAILURE, "CommandMoveToPoint (agent %d, point %f, %f): Hero not activated",
                            IdNumber(in.agent), static_cast<double>(in.place.point.x),
                            static_cast<double>(in.place.point.y));
        if (!CharIsPlace(in.place))
            return ClientRefuse(in);
        hero->flag = in.place;
        GamePost(HeroFlagMoved{in.agent, hero->flag});
    }
};
const GameReceiver<Receiver> s_receiver;
}

HeroData CharReadHero(const In::HeroDataAdd& in)
{
    return FromData(in.data);
}

HeroData CharReadHero(const In::MercenaryDataAdd& in)
{
    HeroData hero = FromData(in.data);
    hero.appearance = in.appearance;
    hero.components = in.components;
    hero.colors = in.colors;
    if (in.appearance)
        hero.name = in.name;
    return hero;
}

HeroData CharReadHero(const In::HeroOffer::Entry& in)
{
    return {.hero = in.hero,
            .level = OFFERED_HERO_LEVEL,
            .profession = in.profession,
            .c = in.c,
            .d = in.d,
            .flags = in.flag ? HERO_IS_MARKED : 0u};
}

void HeroAgentRemove(AgentId agent)
{
    Deactivate(agent);
}

void HeroSetLevelByAgent(AgentId agent, uint32_t level)
{
    const HeroActive* active = CharCliHeroFindByAgent(agent);
    if (HeroData* hero = active ? FindHero(active->hero) : nullptr)
        hero->level = level;
}

std::span<const HeroActive> CharCliHeroEnumActive()
{
    return s_client->heroes.active;
}

std::span<const HeroData> CharCliHeroPoolEnum()
{
    return s_client->heroes.pool;
}

size_t CharCliHeroActiveCount()
{
    return s_client->heroes.active.Count();
}

size_t CharCliHeroPoolCount()
{
    return s_client->heroes.pool.Count();
}

const HeroData* CharCliHeroFind(HeroId hero)
{
    return FindHero(hero);
}

const HeroActive* CharCliHeroFindByAgent(AgentId agent)
{
    return s_client->heroes.active.Find(agent);
}

bool CharCliHeroIsDisabled(HeroId hero)
{
    const HeroData* data = FindHero(hero);
    return data && data->flags & HERO_IS_DISABLED;
}

void CharCliMercenarySet(HeroId hero, uint32_t voice)
{
    SetMercenary(hero, CharCliPlayerGetRecord(MsCliGetPlayerNumber()).appearance);
    CharCliHeroKick(hero);
    GameSend(Out::MercenarySet{.hero = hero, .voicePlusOne = voice + 1});
}

void CharCliMercenaryClear(HeroId hero)
{
    if (HeroData* data = FindHero(hero))
        SetDisabled(*data, true);
    SetMercenary(hero, 0);
    CharCliHeroKick(hero);
    GameSend(Out::MercenarySet{.hero = hero, .voicePlusOne = 0});
}
