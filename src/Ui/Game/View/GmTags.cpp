#include "Ui/Game/View/GmTags.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/CinematicEvents.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/Game/Tag/AtName.h"
#include "Ui/Game/Tag/AtTags.h"
#include "Ui/Game/View/GmTools.h"

#include <map>
#include <string>
#include <utility>

namespace
{
// Children of one kind have the numbers from here on. Those that float may share theirs.
enum TagKind : uint32_t
{
    FLOATING = 0x1000000,
    BUBBLE = 0x2000000,
    NAME = 0x3000000,
    PARTY = 0x4000000
};
constexpr uint32_t ChildOf(TagKind kind, AgentId agent)
{
    return kind + IdNumber(agent) % AGENT_IDS_END;
}

class GmTags : public GmLate
{
public:
    // Whose tags there are already.
    void Create()
    {
        constexpr uint32_t OTHERS = FILTER_PLAYERS | FILTER_NOT_VIEW_AGENT;
        m_isScene = CiCliIsRunning();
        for (const AgentId agent : AvEnumAgents(MsCliIsObserving() ? FILTER_PLAYERS : OTHERS))
            MarkParty(AvCharGetPlayerNumber(agent));
    }

    void ShowName(const TagShown& in)
    {
        const TagNews& news = in;
        End(NAME, in.agent);
        Add(NAME, in.agent, AtNameProc, news, static_cast<int32_t>(in.order));
    }
    void ChangeName(const TagChanged& in) { FrSendMessage(Child(ChildOf(NAME, in.agent)), AtNameMsg{in}); }
    void HideName(const TagHidden& in) { End(NAME, in.agent); }

    // Of all that somebody says before the next picture, the last is shown.
    void Say(const Bubble& in)
    {
        EndBubble({in.agent});
        if (m_isScene || !in.text || !AtHasRoomForBubbles(m_said.size() + 1))
            return;
        m_said[in.agent] = {in.text, in.milliseconds, in.isShort};
        Later();
    }
    void Refresh() override
    {
        for (const auto& [agent, said] : std::exchange(m_said, {}))
        {
            End(BUBBLE, agent);
            Add(BUBBLE, agent, AtMonologProc, Bubble{agent, said.text.c_str(), said.milliseconds, said.isShort});
        }
    }
    void SaySpeaker(const SpeakerLine& in)
    {
        constexpr uint32_t SAID = 1 << CHAT_PARTY_2 | 1 << CHAT_PARTY;
        if (!in.noBubble && HasBubble(in.channel, SAID))
            Say({in.agent, in.text, BUBBLE_MILLISECONDS, false});
    }
    void SayPlayer(const PlayerLine& in)
    {
        constexpr uint32_t SAID = 1 << CHAT_PARTY_2 | 1 << CHAT_ALL | 1 << CHAT_PARTY;
        const AgentId agent = CharCliPlayerGetAgentId(in.player);
        if (agent != AgentId{} && HasBubble(in.channel, SAID))
            Say({agent, in.text, BUBBLE_MILLISECONDS, true});
    }
    void EndBubble(const BubbleEnded& in)
    {
        m_said.erase(in.agent);
        End(BUBBLE, in.agent);
    }
    void BeginScene() { m_isScene = true; }
    void EndScene() { m_isScene = false; }

    void FloatWords(const FloatText& in)
    {
        if (in.text)
            Add(FLOATING, in.agent, AtFloatProc, in);
    }
    void FloatAmount(const FloatNumber& in) { Add(FLOATING, in.agent, AtModelNumberProc, in); }
    void FloatNews(const FloatMessage& in)
    {
        if (in.text)
            Add(FLOATING, in.agent, AtModelTextProc, in);
    }
    void EndWords(const FloatTextEnded& in) { End(FLOATING, in.agent); }
    void EndAmounts(const FloatNumberEnded& in) { End(FLOATING, in.agent); }
    void EndNews(const FloatMessageEnded& in) { End(FLOATING, in.agent); }

    void ChangeParty(const PlayerGroupChanged& in) { MarkParty(in.player); }
    void MeetPlayer(const AgentShown& in)
    {
        if (const PlayerId player = AvCharGetPlayerNumber(in.agent); player != PlayerId{})
            MarkParty(player);
    }

private:
    static constexpr uint32_t BUBBLE_MILLISECONDS = 3000;

    static bool HasBubble(uint32_t channel, uint32_t channels)
    {
        return channel < CHAT_CHANNELS && channels >> channel & 1 &&
               !(MsCliGetInstanceKind() == InstanceKind::FIELD && MsCliGetMapFlags() & MISSION_HAS_MATCHES);
    }

    template <typename Record>
    void Add(TagKind kind, AgentId agent, const FrClass& proc, const Record& record, int32_t order = -7)
    {
        if (kind == FLOATING && !AtHasRoom())
            return;
        const FrameId tag = FrCreate(Frame(), {.id = ChildOf(kind, agent), .proc = &proc, .parameter = record});
        FrSetDrawOrder(tag, order);
    }
    void End(TagKind kind, AgentId agent)
    {
        for (FrameId tag; tag = Child(ChildOf(kind, agent)), FrIsValid(tag);)
            FrDestroy(tag);
    }

    static bool AreMarksAllowed()
    {
        constexpr uint32_t KINDS = 1 << MISSION_MARKET | 1 << MISSION_TOWN;
        constexpr uint32_t FLAGS = MISSION_HIDES_LEADERS | MISSION_HAS_BATTLES;
        const MapId map = MsCliGetMapId();
        if (map == MISSION_NONE || MsCliGetInstanceKind() != InstanceKind::TOWN)
            return false;
        const ConstMission& mission = ConstMissionGet(map);
        return mission.worldMap != 1 && !(KINDS >> mission.kind & 1) && !(mission.flags & FLAGS);
    }

    // Those who lead others, with their number, and those who are alone.
    void MarkParty(PlayerId player)
    {
        const AgentId agent = CharCliPlayerGetAgentId(player);
        End(PARTY, agent);
        const PlayerGroup* group = CharCliPlayerGetLinkedGroupList(player);
        if (AreMarksAllowed() && AvAgentIsValid(agent) && player != MsCliGetPlayerNumber() && group &&
            group->members[0] == player)
            Add(PARTY, agent, AtPartyProc, AtPartyParam{agent, player, group->value});
    }

    struct Said
    {
        std::u16string text;
        uint32_t milliseconds;
        bool isShort;
    };
    std::map<AgentId, Said> m_said;
    bool m_isScene = false;
};

constexpr FrRow<GmTags> ROWS[] = {
    FrOn<FrCreateMsg, &GmTags::Create>,
    // names
    FrHear<TagShown, &GmTags::ShowName>,
    FrHear<TagChanged, &GmTags::ChangeName>,
    FrHear<TagHidden, &GmTags::HideName>,
    // what they say
    FrHear<Bubble, &GmTags::Say>,
    FrHear<BubbleEnded, &GmTags::EndBubble>,
    FrHear<SpeakerLine, &GmTags::SaySpeaker>,
    FrHear<PlayerLine, &GmTags::SayPlayer>,
    FrHear<CinematicStarted, &GmTags::BeginScene>,
    FrHear<CinematicEnded, &GmTags::EndScene>,
    // what rises from them
    FrHear<FloatText, &GmTags::FloatWords>,
    FrHear<FloatNumber, &GmTags::FloatAmount>,
    FrHear<FloatMessage, &GmTags::FloatNews>,
    FrHear<FloatTextEnded, &GmTags::EndWords>,
    FrHear<FloatNumberEnded, &GmTags::EndAmounts>,
    FrHear<FloatMessageEnded, &GmTags::EndNews>,
    // parties
    FrHear<PlayerGroupChanged, &GmTags::ChangeParty>,
    FrHear<AgentShown, &GmTags::MeetPlayer>,
};
}

constinit const FrClass GmTagsProc = {.rows = ROWS, .base = &GmToolsProc};
