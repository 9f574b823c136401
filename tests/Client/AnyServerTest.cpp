// Whatever a server sends, the client goes on: messages with random fields, in any order, and then every question.
#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCliInt.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/ClientFiles.h"
#include "Client/Gadget/GdCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Trade/TrdCli.h"
#include "Events/MissionEvents.h"
#include "Net/Msg/AnyMessage.h"
#include "Support/Allocations.h"

namespace
{
constexpr uint32_t FEW = 63;     // agents, players and so on: messages meet those of others

class AnyServer : public ClientFiles
{
protected:
    // Half of the words are small numbers. A count among them only gets smaller.
    void ReceiveAny(uint32_t id)
    {
        AnyMessage message(Channel().Incoming(id)->format, m_random);
        const std::vector<uint32_t> record = message.Words(FEW + 1, 0.5);
        EXPECT_TRUE(Channel().Incoming(id)->handler(record.data(), nullptr)) << "message " << id;
    }

    static void AskAll(AgentId agent, uint32_t slot)
    {
        const PlayerId player{IdNumber(agent)};
        EXPECT_TRUE(CharCliAgentGetName(agent));
        CharCliAgentGetRelation(agent);
        CharCliAgentGetDefinition(agent);
        CharCliAgentIsValidSkillTarget(5, agent);
        CharCliAgentGetColor(agent);
        CharCliCharacterEnumCompositeData(agent);
        CharCliMinionGetDefinition(agent);
        CharCliPlayerGetName(player);
        CharCliPlayerGetLinkedGroupList(player);
        CharCliTitleTierGetName(IdNumber(agent), 0, true);
        CharCliAttribEnum(agent);
        CharCliAttribIncrease(agent, AttributeId{slot});
        CharCliAttribDecrease(agent, AttributeId{slot});
        CharCliSkillBarEditSwap(agent, slot, 0);
        CharCliSkillBarUse(agent, slot, agent);
        if (agent != AgentId{})
        {
            CharCliSkillBarGetRecharge(agent, slot);
            CharCliSkillBarIsSlotPending(agent, slot);
        }
        CharCliBuffEnumTarget(agent);
        CharCliScoreGetColumnPart(slot, 2);

        CharCliQuestGetDetails(QuestId{slot});
        CharCliQuestSetActive(QuestId{slot});
        CharCliMarkerGet(slot);
        CharCliHeroFindByAgent(agent);
        CharCliMercenarySet(HeroId{1 + slot % 37}, slot);
        CharCliPlayerWalk({1, 0}, 1, 100, 0, true);
        CharCliPlayerTurn(0.5f);
        AcctCliUnlockGetItemText(slot, 1);
        CiCliGetCamera(0.1f);

        const ItemId item{IdNumber(agent)};
        ItCliItemGetNamesEx(item, ~0u, slot, 0);
        EXPECT_TRUE(ItCliItemGetName(item));
        ItCliItemGetDescription(item, 0xFF);
        ItCliItemUpgradeFits(item, ItemId{slot});
        ItCliItemGetBookText(item, slot);
        ItCliItemGetPvpRow(item);
        ItCliAgentListItems(agent);
        ItCliAgentGetEquippedItem(agent, slot);
        ItCliRequestMove(item, BAG_ANY, slot);
        TrdCliWithdrawItem(item);
        GdCliKindGet(slot);
        MsCliMatchGetName(PartyId{slot});
        MsCliMatchGetEmblem(PartyId{slot});
        MsCliTournRequestRound(slot, IdNumber(agent));
        MsCliTournUpdateNotice();

        const PartyId party{slot};
        PyCliRosterFindAgent(party, agent);
        PyCliGetMarkedPlayer(slot);
        PyCliInviteAccept(party);
        PyCliSelectEntryByKey(slot);
        PyCliGetResultText(IdNumber(agent));
        PyCliPlayerSetMark(player, slot);
        const GuildId guild{slot};
        GuCliGuildGetTabard(guild);
        GuCliAllianceGetRank(guild);
        GuCliGetAllianceFaction();
        GuCliAllianceNext(GuCliAllianceNext(nullptr));
        GuCliInviteAccept(slot, 0);
        GuCliMapHolderFind(MapId{slot});
    }

    std::mt19937 m_random{1};
};
}

TEST_F(AnyServer, NeverStopsTheClient)
{
    // Not those of the connection itself, which may end it, nor those that make another one or need the archive.
    constexpr uint32_t OTHERS[] = {In::SealedDeck::ID, In::TransferKeep::ID, In::TransferOrder::ID,
                                   In::ErrorRedirect::ID, In::GuildLinked::ID};
    std::vector<uint32_t> ids;
    for (uint32_t id = 0; id < GAME_IDS_END; ++id)
        if (Channel().Incoming(id) && (id < In::RequestDone::ID || id > In::ServerNotice::ID) &&
            std::ranges::find(OTHERS, id) == std::end(OTHERS))
            ids.push_back(id);
    Heard::Answer<MapWanted>([](MapWanted& wanted) { wanted.isLoaded = true; });

    const size_t before = AllocatedBytes();
    for (int round = 0; round < 300; ++round)
    {
        for (int i = 0; i < 200; ++i)
            ReceiveAny(ids[m_random() % ids.size()]);
        for (uint32_t i = 0; i < 16; ++i)
            AskAll(static_cast<AgentId>(m_random() & FEW), i % SKILL_BAR_SLOTS);
        m_serverClock.Advance(m_serverClock.Now() + 100);
        TextReleaseScratch();
        Heard::Forget();
        ForgetSent();
        if (round == 150)
            CharCliContextReset();
    }
    EXPECT_LT(AllocatedBytes(), before + (size_t{100} << 20));
}
