// Whatever is said to the windows in play, they go on: every event of the game with random fields, in any order.
#include "Client/Character/ChCli.h"
#include "Client/Chat/CtChat.h"
#include "Events/AccountEvents.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/CinematicEvents.h"
#include "Events/ControlEvents.h"
#include "Events/FriendEvents.h"
#include "Events/GadgetEvents.h"
#include "Events/GuildEvents.h"
#include "Events/ItemEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Events/PrefEvents.h"
#include "Events/ShellEvents.h"
#include "Events/TradeEvents.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Net/Msg/AnyMessage.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/View/GmView.h"

#include <random>

namespace
{
constexpr uint32_t NUMBERS = 0x200;     // of events
constexpr int ROUNDS = 30;

std::mt19937 s_random(11);

// --- An event with any fields ---

// What its fields are made from. A record that is pointed to belongs to a client module, whose own messages bring it.
struct AnyField
{
    bool* isWhole;

    template <typename Value>
    operator Value() const;
};

template <typename Record, size_t... FIELDS>
constexpr bool TakesFields(std::index_sequence<FIELDS...>)
{
    return requires
    {
        Record{((void)FIELDS, AnyField{})...};
    };
}
template <typename Record, size_t FIELDS = 16>
constexpr size_t CountFields()
{
    if constexpr (FIELDS == 0 || TakesFields<Record>(std::make_index_sequence<FIELDS>()))
        return FIELDS;
    else
        return CountFields<Record, FIELDS - 1>();
}
template <typename Record, size_t... FIELDS>
Record MakeFrom(bool& isWhole, std::index_sequence<FIELDS...>)
{
    return Record{((void)FIELDS, AnyField{&isWhole})...};
}

template <typename Value>
AnyField::operator Value() const
{
    constexpr uint32_t FEW = 16;
    const uint32_t number = s_random() % 4 ? s_random() % FEW : s_random();
    if constexpr (std::is_same_v<Value, bool>)
        return number & 1;
    else if constexpr (std::is_floating_point_v<Value>)
    {
        constexpr Value VALUES[] = {0, 1, -1, 0.5f, 1000, -INFINITY, INFINITY, NAN};
        return VALUES[s_random() % std::size(VALUES)];
    }
    else if constexpr (std::is_same_v<Value, PrFlag> || std::is_same_v<Value, PrNumber> ||
                       std::is_same_v<Value, PrWindow>)
        return static_cast<Value>(number % FEW);     // they are the client's own
    else if constexpr (std::is_integral_v<Value> || std::is_enum_v<Value>)
        return static_cast<Value>(number);
    else if constexpr (std::is_same_v<Value, const char16_t*>)
        return CodedText(number & 1 ? TextId(TEXT_CANCEL) : TextId(TEXT_EMPTY));
    else if constexpr (std::is_pointer_v<Value>)
    {
        *isWhole = false;
        return nullptr;
    }
    else if constexpr (requires(Value value) { value.size_bytes(); })
        return {};
    else
        return MakeFrom<Value>(*isWhole, std::make_index_sequence<CountFields<Value>()>());
}

template <uint32_t NUMBER>
void PostWithNumber()
{
    if constexpr (requires { GameEventWithNumber(std::integral_constant<uint32_t, NUMBER>()); })
    {
        using Event = std::remove_pointer_t<decltype(GameEventWithNumber(std::integral_constant<uint32_t, NUMBER>()))>;
        bool isWhole = true;
        const Event event = AnyField{&isWhole};
        if (isWhole)
            GamePost(event);
    }
}
template <uint32_t... NUMBER>
constexpr std::array<void (*)(), sizeof...(NUMBER)> MakeTable(std::integer_sequence<uint32_t, NUMBER...>)
{
    return {PostWithNumber<NUMBER>...};
}
constexpr auto EVENTS = MakeTable(std::make_integer_sequence<uint32_t, NUMBERS>());

class AnyWindowTest : public GameWindowTest
{
protected:
    AnyWindowTest()
    {
        CtChatInit();
        GmContextCreate();
    }
    ~AnyWindowTest() override
    {
        FrDestroyChildren(FR_ROOT);
        GmContextDestroy();
        CtChatExit();
        MsgChannelRelease(m_channel);
    }

    // Of the server. Most words are small numbers, so messages meet those of others.
    void ReceiveAny(uint32_t id)
    {
        constexpr uint32_t FEW = 15;
        AnyMessage message(m_channel->Incoming(id)->format, s_random);
        std::vector<uint32_t> record(message.record.size() / sizeof(uint32_t));
        std::memcpy(record.data(), message.record.data(), record.size() * sizeof(uint32_t));
        for (size_t i = 1; i < record.size(); ++i)
            if (s_random() % 4)
                record[i] &= FEW;
        m_channel->Incoming(id)->handler(record.data(), nullptr);
    }

    MsgChannel* const m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
};
}

TEST_F(AnyWindowTest, NoEventStopsTheView)
{
    // Those that need files or another connection, and the map, which the test chooses.
    constexpr uint32_t OTHERS[] = {In::SealedDeck::ID,    In::TransferKeep::ID, In::TransferOrder::ID,
                                   In::ErrorRedirect::ID, In::GuildLinked::ID,  In::InstanceInfo::ID,
                                   In::MapJoin::ID,       In::MapReload::ID};
    std::vector<uint32_t> messages;
    for (uint32_t id = 0; id < GAME_IDS_END; ++id)
        if (m_channel->Incoming(id) && (id < In::RequestDone::ID || id > In::ServerNotice::ID) &&
            std::ranges::find(OTHERS, id) == std::end(OTHERS))
            messages.push_back(id);

    for (const InstanceKind kind : {InstanceKind::TOWN, InstanceKind::FIELD})
    {
        m_server.Enter(kind);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = AgentId(1), .name = u"Ana"});
        FrDestroyChildren(m_window);
        FrCreate(m_window, {.proc = &GmViewProc, .style = FR_STYLE_FILL, .parameter = GmViewParam{}});
        for (int round = 0; round < ROUNDS; ++round)
        {
            GmWindowOpen(GmWindow(s_random() % uint32_t(GmWindow::COUNT)));
            for (int i = 0; i < 50; ++i)
            {
                EVENTS[s_random() % NUMBERS]();
                ReceiveAny(messages[s_random() % messages.size()]);
            }
            ControlsTest::Click(static_cast<float>(s_random() % SIDE), static_cast<float>(s_random() % SIDE));
            m_user.Wait(0.3f);
            TextReleaseScratch();
        }
    }
}
