#include "Client/Account/AcctCliInt.h"

#include "Text/Const/ConstAccount.h"
#include "Text/Const/ConstHero.h"
#include "Text/Const/ConstItemPvp.h"

namespace
{
// Bits from the end on name nothing.
void Load(BitSet& set, std::span<const uint32_t> words, uint32_t end)
{
    std::vector<uint32_t> kept(words.begin(), words.end());
    kept.resize(std::min<size_t>(kept.size(), end / 32 + 1));
    if (kept.size() > end / 32)
        kept.back() &= (1u << end % 32) - 1;
    set.FromBytes(kept.data(), kept.size() * sizeof(uint32_t));
}

void PutPvpItem(AcctPvpItems& items, uint32_t item, std::span<const uint32_t> modifiers)
{
    items.items.Put(item).modifiers.assign(modifiers.begin(), modifiers.end());
    items.bits.SetBits(item, 1, 1);
}

struct Receiver
{
    static void On(const In::AccountFeature& in)
    {
        if (in.feature >= ACCOUNT_FEATURE_KINDS)
            return ClientRefuse(in);
        s_account->features.Put(in.feature) = {in.feature, in.count, in.used};
        GamePost(FeatureChanged{in.feature, in.count, in.used});
    }
    static void On(const In::AccountText& in)
    {
        if (!TextIsCoded(in.text))
            return ClientRefuse(in);
        GamePost(AccountLine{in.text});
    }

    // --- Heroes and skills ---

    static void On(const In::HeroUnlocked& in)
    {
        if (in.hero == HeroId{} || IdNumber(in.hero) >= HERO_COUNT)
            return ClientRefuse(in);
        s_account->heroes.SetBits(IdNumber(in.hero), 1, 1);
        if (!in.quiet)
            GamePost(HeroUnlocked{in.hero, in.a, in.modelFile, in.skinFile});
    }
    static void On(const In::HeroLocked& in)
    {
        s_account->heroes.SetBits(IdNumber(in.hero), 1, 0);
        GamePost(HeroLocked{in.hero});
    }
    static void On(const In::UnlockedHeroes& in)
    {
        Load(s_account->heroes, in.bits, HERO_COUNT);
        GamePost(UnlockedHeroesReplaced{});
    }
    static void On(const In::SkillUnlocked& in)
    {
        if (in.skill == SkillId{} || IdNumber(in.skill) >= SKILL_COUNT)
            return ClientRefuse(in);
        s_account->skills.SetBits(IdNumber(in.skill), 1, 1);
        if (!in.quiet)
            GamePost(SkillUnlocked{in.skill});
    }
    static void On(const In::SkillLocked& in)
    {
        s_account->skills.SetBits(IdNumber(in.skill), 1, 0);
        GamePost(SkillLocked{in.skill});
    }
    static void On(const In::UnlockedSkills& in)
    {
        Load(s_account->skills, in.bits, SKILL_COUNT);
        GamePost(UnlockedSkillsReplaced{});
    }

    // --- Improvements for characters that are made for matches ---

    static void On(const In::PvpItemUnlocked& in)
    {
        if (in.pvpItem >= PVP_UNLOCKS)
            return ClientRefuse(in);
        PutPvpItem(s_account->pvpItems, in.pvpItem, in.words);
        if (in.quiet)
            return;
        constexpr uint32_t SHOWN_OPTIONS = 1;
        const ItCliNames names = AcctCliUnlockGetItemText(in.pvpItem, SHOWN_OPTIONS);
        GamePost(PvpItemUnlocked{in.pvpItem, names.name, names.description, ConstItemPvpGetUnlock(in.pvpItem).valid});
    }
    static void On(const In::PvpItemLocked& in)
    {
        AcctPvpItems& items = s_account->pvpItems;
        if (!items.items.Remove(in.pvpItem))
            return;
        items.bits.SetBits(in.pvpItem, 1, 0);
        GamePost(PvpItemLocked{in.pvpItem});
    }
    static void On(const In::UnlockedPvpItem& in)
    {
        if (in.pvpItem >= PVP_UNLOCKS)
            return ClientRefuse(in);
        PutPvpItem(s_account->staged, in.pvpItem, in.words);
    }
    static void On(const In::UnlockedPvpItemsEnd&)
    {
        s_account->pvpItems = std::exchange(s_account->staged, {});
        s_account->arePvpItemsKnown = true;
        GamePost(UnlockedPvpItemsReplaced{});
    }
};
const GameReceiver<Receiver> s_receiver;
}

// The server tells of features with each connection; what was unlocked stays.
void AcctCliReset()
{
    s_account->features.Clear();
    s_account->staged = {};
}

void AcctCliOnGameConnected()
{
}

uint32_t AcctCliFeatureGetCount(uint32_t feature)
{
    const AcctFeature* found = s_account->features.Find(feature);
    return found ? found->count : 0;
}

uint32_t AcctCliFeatureGetAvailable(uint32_t feature)
{
    const AcctFeature* found = s_account->features.Find(feature);
    return found && found->used < found->count ? found->count - found->used : 0;
}

const BitSet& AcctCliGetSkillUnlocks()
{
    return s_account->skills;
}

const BitSet& AcctCliGetPvpItemUnlocks()
{
    return s_account->pvpItems.bits;
}

bool AcctCliUnlocksReceived()
{
    return s_account->arePvpItemsKnown;
}

ItCliNames AcctCliUnlockGetItemText(uint32_t pvpItem, uint32_t options)
{
    if (!ED_CHECK(pvpItem < PVP_UNLOCKS))
        return {};
    const AcctPvpItem* found = s_account->pvpItems.items.Find(pvpItem);
    return ItCliPvpUnlockGetName(pvpItem, options,
                                 found ? std::span<const uint32_t>(found->modifiers)
                                       : ConstItemPvpGetUnlock(pvpItem).modifiers);
}
