// Lists of who did something best. A list that was completed answers for a while.
#include "Client/Mission/MsCliInt.h"

#include "Base/rtl/Time.h"
#include "Events/MissionEvents.h"

namespace
{
constexpr size_t LISTS_MOST = 1024;
constexpr size_t FEATS_MOST = 256;
constexpr uint32_t LIST_LASTS_MS = 60000;

constexpr uint32_t KeyOf(uint32_t set, uint32_t category)
{
    return set << 16 | category;
}

struct Receiver
{
    static void On(const In::Feat& in)
    {
        auto& lists = s_mission->feats;
        const uint32_t key = KeyOf(in.set, in.category);
        if (in.position >= FEATS_MOST || (!lists.Has(key) && lists.Count() >= LISTS_MOST))
            return ClientRefuse(in);
        MsFeatList& list = lists.Put(key);
        if (std::exchange(list.isComplete, false))
            list.feats.Clear();     // another list begins

        MsCliFeat feat{in.set, in.category, in.position, in.hasDetails != 0, in.score, std::u16string(in.name), {}};
        for (const auto& line : in.lines)
            feat.lines.emplace_back(line);
        for (MsCliFeat& old : list.feats)
            if (old.position == in.position)
            {
                old = std::move(feat);
                return;
            }
        list.feats.Add(std::move(feat));
    }
    static void On(const In::FeatsEnd& in)
    {
        MsFeatList* list = s_mission->feats.Find(KeyOf(in.set, in.category));
        if (!list)
            return;
        if (std::exchange(list->isComplete, true))
            list->feats.Clear();
        list->completed = TimeGetMs();
        GamePost(FeatsListed{in.set, in.category});
    }
};
const GameReceiver<Receiver> s_receiver;
}

void MsCliFeatRequest(uint32_t set, uint32_t category)
{
    const MsFeatList* list = s_mission->feats.Find(KeyOf(set, category));
    if (list && list->isComplete && TimeGetMs() - list->completed < LIST_LASTS_MS)
        GamePost(FeatsListed{set, category});
    else
        GameSend(Out::FeatsAsk{.set = set, .category = category});
}

const MsCliFeat* MsCliFeatGet(uint32_t set, uint32_t category, uint32_t position)
{
    if (const MsFeatList* list = s_mission->feats.Find(KeyOf(set, category)))
        for (const MsCliFeat& feat : list->feats)
            if (feat.position == position)
                return &feat;
    return nullptr;
}
