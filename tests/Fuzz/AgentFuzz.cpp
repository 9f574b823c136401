#include "Fuzz/Fuzz.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Engine/Agent/agint.h"
#include "Engine/Map/Map.h"
#include "Fuzz/FuzzArchive.h"
#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Msg/MsgChannel.h"

#include <bit>
#include <cstring>
#include <vector>

namespace
{
// What a server says of agents: who is where, what they are, do and suffer. Those that come often stand first.
constexpr uint32_t MESSAGES[] = {161, 160, 164, 163, 33, 42, 165, 168, 242, 241, 162, 31, 34, 43,  44,  45,  47, 41,
                                 39,  40,  46,  48,  38, 37, 35,  36,  32,  166, 167, 86, 89, 158, 175, 191, 54, 92};
constexpr uint32_t AGENTS = 4;

class Input
{
public:
    explicit Input(std::span<const uint8_t> bytes) : m_rest(bytes) {}

    bool IsEmpty() const { return m_rest.empty(); }
    uint32_t Byte()
    {
        if (m_rest.empty())
            return 0;
        const uint8_t byte = m_rest[0];
        m_rest = m_rest.subspan(1);
        return byte;
    }
    // Small numbers and usual places mostly, else anything.
    uint32_t Word()
    {
        const uint32_t kind = Byte(), value = Byte();
        switch (kind % 8)
        {
        case 0:
        case 1:
        case 2:
            return value % (2 * AGENTS);
        case 3:
            return value;
        case 4:
            return std::bit_cast<uint32_t>(static_cast<float>(static_cast<int8_t>(value)) / 32);
        case 5:
        case 6:
            return std::bit_cast<uint32_t>(static_cast<float>(static_cast<int8_t>(value)) * 16);
        default:
            return kind << 24 | value << 16 | Byte() << 8 | Byte();
        }
    }

private:
    std::span<const uint8_t> m_rest;
};

// What lasts from one input to the next.
struct Client
{
    Client()
    {
        TimeUseContextClocks(true);
        device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
        GrDeviceSelectSettingBank(device, GrBank::WINDOWED);
        GrDeviceApplySettings(device);
    }

    DdiRecorder recorder;
    HGrDevice device;
};

class Game
{
public:
    Game()
    {
        PropSetContext(m_context);
        TimeSetVirtual(1000, TIME_EPOCH_FILE_TIME);
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        MapLoad(u"(null)");
        AgSetMapBounds(MapGetRect());
        AvStartup();
        Receive(In::NpcDefine{.definition = 1, .modelFile = FileId{1}, .level = 3});
        for (uint32_t agent = 1; agent <= AGENTS; ++agent)
            Spawn(agent);
    }
    ~Game()
    {
        AvShutdown();
        MapUnload();
        MsgChannelRelease(m_channel);
        GcGameUnregister();
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }

    void ReceiveAny(Input& in)
    {
        const MsgEntry* message = m_channel->Incoming(MESSAGES[in.Byte() % std::size(MESSAGES)]);
        std::vector<uint32_t> record(MsgRecordSize(message->format) / sizeof(uint32_t));
        record[0] = message->format[0];
        for (size_t i = 1; i < record.size(); ++i)
            record[i] = in.Word();
        constexpr uint32_t FIRST_EVENT = 160, LAST_EVENT = 164, KINDS = 70;
        if (record[0] >= FIRST_EVENT && record[0] <= LAST_EVENT && record[0] != In::GroundEffect::ID)
            record[1] = in.Byte() % KINDS;
        if (MsgFieldType(message->format.back()) == MsgField::TEXT)
            record.back() = 0;     // where it ends at the latest
        message->handler(record.data(), nullptr);
    }

    void Frame(uint32_t milliseconds)
    {
        TimeAdvance(milliseconds);
        AvUpdate(static_cast<float>(milliseconds) / 1000);
        m_models.clear();
        AvCollectModels(m_models, static_cast<float>(milliseconds) / 1000);
    }

    // Unless it is there.
    void Spawn(uint32_t agent)
    {
        if (AgGetAgentInfo(AgentId{agent}).type != AgentType::NONE)
            return;
        constexpr uint32_t NPC = 0x20000000;
        const Rect map = MapGetRect();
        Receive(In::AgentSpawn{
            .agent = AgentId{agent},
            .spawnValue = NPC + 1,
            .type = 1,
            .place = PathPos{(map.x0 + map.x1) / 2 + 40 * static_cast<float>(agent), (map.y0 + map.y1) / 2},
            .facing = {1, 0},
            .facingMode = 1,
            .speed = 100,
            .speedFactor = 1,
            .radius = 12,
            .groupRadius = 12,
            .baseTime = AgGetServerTime(),
            .goal = AG_NOWHERE,
            .leg = AG_NOWHERE});
    }

private:
    template <typename Message>
    void Receive(const Message& message)
    {
        m_channel->Incoming(Message::ID)->handler(&message.messageId, nullptr);
    }

    PropContext* const m_context = PropContextCreate(PROP_INTERACTIVE);
    MsgChannel* m_channel;
    std::vector<HGrModel> m_models;
};
}

// The input is what a server says of some agents, between the frames in which they are seen.
void FuzzOne(std::span<const uint8_t> input)
{
    static const FuzzArchive s_archive;
    static Client& client = *new Client;
    Game game;
    for (Input in(input); !in.IsEmpty();)
        switch (const uint32_t choice = in.Byte(); choice % 8)
        {
        case 0:
            game.Frame(1 + choice * 4);
            break;
        case 1:
            game.Spawn(1 + choice / 8 % AGENTS);
            break;
        default:
            game.ReceiveAny(in);
        }
    client.recorder.Take();
}
