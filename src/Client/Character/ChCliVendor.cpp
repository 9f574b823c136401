// Vendors: the server sends what they offer in lists, and then a message that opens a window with them.
#include "Client/Character/ChCliInt.h"
#include "Messages/DealKind.h"
#include "Messages/LessonFlags.h"

namespace
{
using Values = Array<uint32_t>;

Values TakeA()
{
    return std::exchange(s_client->vendor.listA, {});
}

Values TakeB()
{
    return std::exchange(s_client->vendor.listB, {});
}

template <typename Message>
void Add(const Message& in, Values& list)
{
    if (list.Count() + in.values.count > STAGED_MOST)
    {
        list.Free();
        return ClientRefuse(in);
    }
    list.Append(std::span<const uint32_t>(in.values));
}

// The vendor that the player spoke to last.
void Show(VendorShown shown)
{
    shown.agent = s_client->vendor.agent;
    shown.isNew = std::exchange(s_client->vendor.isNew, false);
    GamePost(shown);
}

struct Receiver
{
    // --- Lists ---

    static void On(const In::VendorListA& in) { Add(in, s_client->vendor.listA); }
    static void On(const In::SkillCaptureListA& in) { Add(in, s_client->vendor.listA); }
    static void On(const In::VendorListB& in) { Add(in, s_client->vendor.listB); }
    static void On(const In::SkillCaptureListB& in) { Add(in, s_client->vendor.listB); }
    static void On(const In::VendorListAdd& in)
    {
        Add(in, in.list == VENDOR_LIST_B ? s_client->vendor.listB : s_client->vendor.listA);
    }

    static void On(const In::VendorShow133& in)
    {
        const Values a = TakeA();
        GamePost(VendorList{in.a, a});
    }
    static void On(const In::VendorShow134& in)
    {
        const Values a = TakeA(), b = TakeB();
        if (a.Count() != b.Count())
            return ClientRefuse(in);
        GamePost(VendorPairs{in.a, a, b});
    }
    static void On(const In::VendorShow226& in)
    {
        const Values a = TakeA(), b = TakeB();
        GamePost(VendorLists{in.a, a, b});
    }
    static void On(const In::SkillCaptureOffer&)
    {
        const Values a = TakeA(), b = TakeB();
        GamePost(SkillCaptureOffered{b, a});
    }
    static void On(const In::SkillCaptureEnd&) { GamePost(SkillCaptureEnded{}); }

    // --- Windows ---

    static void On(const In::VendorAgent& in)
    {
        s_client->vendor.agent = in.agent;
        s_client->vendor.isNew = true;
        if (s_client->own)
            CharAgentFace(*s_client->own, in.agent);
    }
    static void On(const In::VendorOpen& in) { Show({.kind = in.kind, .value = in.value}); }
    static void On(const In::VendorValues& in) { Show({.kind = in.kind, .value = in.b, .values = in.values}); }
    static void On(const In::VendorNumbers& in) { Show({.kind = in.kind, .b = in.b, .c = in.c}); }
    static void On(const In::VendorByte& in) { Show({.kind = in.kind, .b = in.b}); }

    // The first value isn't one of the list.
    static void On(const In::VendorText& in)
    {
        const Values a = TakeA();
        if (a.IsEmpty() || !TextIsCoded(in.text))
            return ClientRefuse(in);
        Show({.kind = in.kind,
              .b = a.First(),
              .factor = 1,
              .values = std::span<const uint32_t>(a).subspan(1),
              .text = in.text});
    }
    static void On(const In::VendorGoods& in)
    {
        const Values a = TakeA();
        Show({.kind = in.kind, .b = in.b, .values = a});
    }
    static void On(const In::VendorSkills& in)
    {
        const Values a = TakeA();
        if (DealKind{in.kind} != DealKind::TRAIN)
            return;
        std::vector<VendorSkill> skills;
        for (const uint32_t value : a)
            if (const SkillId skill{value & ~LESSON_IS_MARKED}; IdNumber(skill) < SKILL_COUNT)
                skills.push_back({skill, (value & LESSON_IS_MARKED) != 0});
        Show({.kind = in.kind, .skills = skills});
    }
    static void On(const In::Vendor206& in)
    {
        if (DealKind{in.kind} == DealKind::TRADE_BUY)
            Show({.kind = in.kind, .b = in.b, .c = in.c, .d = in.d});
        if (DealKind{in.kind} == DealKind::TRADE_SELL)
            Show({.kind = in.kind, .b = in.b, .c = in.c});
    }

    static void On(const In::VendorPrice& in) { GamePost(VendorPrice{in.kind, in.price}); }
    static void On(const In::VendorRefused& in) { GamePost(VendorRefused{in.a}); }
    static void On(const In::Vendor207& in)
    {
        constexpr uint32_t OF_207 = 15;
        GamePost(VendorNotice{OF_207, in.a, in.b});
    }
};
const GameReceiver<Receiver> s_receiver;
}
