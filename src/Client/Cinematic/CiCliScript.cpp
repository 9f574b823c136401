// Scenes come from the server as scripts, in pieces. They are read whole, and start when it says so.
#include "Client/Cinematic/CiCliInt.h"

#include "Base/rtl/ByteReader.h"
#include "Download/Dn/DnApi.h"
#include "Engine/Map/Map.h"
#include "Text/Rules/CiCommand.h"

#include <numbers>

namespace
{
constexpr size_t SCRIPT_MOST = 1 << 20;     // bytes
constexpr size_t COMMANDS_MOST = 4096;      // all are looked at for each scene

// --- Reading ---

// Degrees as radians within half a turn.
float Angle(int32_t degrees)
{
    constexpr float PI = std::numbers::pi_v<float>;
    return std::remainder(static_cast<float>(degrees) * PI / 180, 2 * PI);
}

CiWord FromFloat(float value)
{
    return {std::bit_cast<uint32_t>(value)};
}

CiWord ReadValue(ByteReader& in, CiEncoding encoding, std::vector<std::u16string>& texts)
{
    switch (encoding)
    {
    case CiEncoding::BYTE:
        return {in.U8()};
    case CiEncoding::WORD:
        return {in.U16()};
    case CiEncoding::STRING:
        texts.push_back(BufReadStrW(in));
        return {static_cast<uint32_t>(texts.size() - 1)};
    default:
        return {in.U32()};
    }
}

void Store(CiScriptCommand& command, CiTarget target, CiWord value)
{
    const auto number = static_cast<int32_t>(value.number);
    auto& [a, b, c, d] = command.values;
    switch (target)
    {
    case CiTarget::COMMAND:
        command.command = SceneCommand{value.number};
        return;
    case CiTarget::OPTIONAL:
        command.channel = value.number;
        return;
    case CiTarget::SLOT_1:
        command.scene = value.number;
        return;
    case CiTarget::TIME:
        command.time = static_cast<float>(value.number) * 0.001f;
        return;
    case CiTarget::A_FLOAT:
        a = FromFloat(static_cast<float>(number));
        return;
    case CiTarget::A_ANGLE_8:
        a = FromFloat(Angle(static_cast<int8_t>(number)));
        return;
    case CiTarget::A_14:
    case CiTarget::A:
    case CiTarget::A_19:
        a = value;
        return;
    case CiTarget::B_ANGLE_16:
        b = FromFloat(Angle(static_cast<int16_t>(number)));
        return;
    case CiTarget::B_FLOAT:
        b = FromFloat(static_cast<float>(number));
        return;
    case CiTarget::B_12:
    case CiTarget::B_13:
    case CiTarget::B:
        b = value;
        return;
    case CiTarget::C_ANGLE_8:
        c = FromFloat(Angle(static_cast<int8_t>(number)));
        return;
    case CiTarget::C_FLOAT:
        c = FromFloat(static_cast<float>(number));
        return;
    case CiTarget::C_15:
    case CiTarget::C:
        c = value;
        return;
    case CiTarget::D:
        d = value;
        return;
    case CiTarget::D_FLOAT:
        d = FromFloat(static_cast<float>(number));
        return;
    }
}

// Places aren't carried out; the other commands name them.
bool KeepPlace(CiScript& script, const CiScriptCommand& command)
{
    using enum SceneCommand;
    if (command.command != PLACE && command.command != PLACE_ON_GROUND)
        return false;
    const auto& [token, x, y, z] = command.values;
    const Vec2 point{x.Float(), y.Float()};
    script.places.Put(token.number).place = {point.x, point.y,
                                             command.command == PLACE ? z.Float() : MapQueryTerrainAltitude(point)};
    return true;
}

// --- Beginnings and ends ---

void Stop(bool tells)
{
    if (!s_cinematic->player)
        return;
    const std::unique_ptr<CiPlayer> player = std::move(s_cinematic->player);
    player->End();
    if (tells)
        GamePost(CinematicEnded{});
    DnSetSuspended(false);
}

// Before another one comes.
void StopLast()
{
    if (!s_cinematic->player)
        return;
    LogPrint(LOG_FAILURE, "Cinematic already running (map #%d)", IdNumber(MapGetId()));
    Stop(true);
}

// The whole screen changes for each: a server may not begin them by the thousand before the next picture.
bool MayBegin()
{
    constexpr uint32_t MOST = 16;
    return ++s_cinematic->unseen <= MOST;
}

void Start(bool hasScript)
{
    s_cinematic->player->Start();
    GamePost(CinematicStarted{hasScript});
    DnSetSuspended(true);
}

struct Receiver
{
    static void On(const In::CinematicPiece& in)
    {
        std::vector<uint8_t>& received = s_cinematic->received;
        if (!in.bytes.count && !MayBegin())
        {
            received = {};
            return ClientRefuse(in);
        }
        StopLast();
        if (!in.bytes.count)
        {
            s_cinematic->player = std::make_unique<CiPlayer>(CiScriptRead(std::exchange(received, {})));
            return;
        }
        if (received.size() + in.bytes.count > SCRIPT_MOST)
        {
            received = {};
            return ClientRefuse(in);
        }
        received.insert(received.end(), in.bytes.begin(), in.bytes.end());
    }
    static void On(const In::CinematicStartEmpty& in)
    {
        if (!MayBegin())
            return ClientRefuse(in);
        StopLast();
        s_cinematic->player = std::make_unique<CiPlayer>(CiScript{});
        s_cinematic->received = {};
        Start(false);
        if (in.announce)
            GamePost(CinematicAnnounced{});
    }

    // The others need a script.
    static void On(const In::CinematicActor& in)
    {
        if (IsThere(in))
            s_cinematic->player->AddActor(in.token, in.agent, in.name);
    }
    static void On(const In::CinematicStart& in)
    {
        if (!s_cinematic->player || s_cinematic->player->IsPlaying())
            return ClientRefuse(in);
        Start(true);
    }
    static void On(const In::CinematicScene& in)
    {
        if (IsThere(in))
            s_cinematic->player->StartScene(in.scene);
    }
    static void On(const In::CinematicMayEnd& in)
    {
        if (IsThere(in))
            s_cinematic->player->MayEnd();
    }
    static void On(const In::CinematicSkipped&)
    {
        if (s_cinematic->player)
            s_cinematic->player->Skip();
    }
    static void On(const In::Cinematic256& in)
    {
        if (s_cinematic->player)
            GamePost(CinematicSkipVotes{in.a, in.b});
    }
    template <typename Message>
    static bool IsThere(const Message& in)
    {
        if (!s_cinematic->player)
            ClientRefuse(in);
        return s_cinematic->player != nullptr;
    }
};
const GameReceiver<Receiver> s_receiver;
}

CiScript CiScriptRead(std::span<const uint8_t> bytes)
{
    CiScript script;
    ByteReader in(bytes);
    const bool hasChannels = in.U8();
    while (in.Left() && script.commands.size() < COMMANDS_MOST)
    {
        CiScriptCommand command;
        const uint8_t id = in.Rest().front();
        const std::span<const CiArgument> arguments =
            id < CI_COMMANDS ? CiCommandGet(id) : std::span<const CiArgument>();
        for (const auto& [target, encoding] : arguments)
            if (target != CiTarget::OPTIONAL || hasChannels)
                Store(command, target, ReadValue(in, encoding, script.texts));
        if (arguments.empty())
            in.Fail();
        if (!in.HasFailed() && !KeepPlace(script, command))
            script.commands.push_back(command);
    }
    if (in.HasFailed())
        LogPrint(LOG_FAILURE, "Invalid cinematic script received");
    return script;
}

// Some agents only stand in scenes.
void CiContext::Begin()
{
    AgRegisterAgentType(AgentType::ACTOR,
                        [](AgentId, uint32_t)
                        {
                            return AgMade{.proc = [](const AgNotice& notice)
                                          {
                                              if (notice.kind == AgNoticeKind::CREATED)
                                                  s_cinematic->actor = notice.agent;
                                              if (notice.kind == AgNoticeKind::REMOVED)
                                                  s_cinematic->actor = {};
                                          }};
                        });
}

bool CiCliIsRunning()
{
    return s_cinematic && s_cinematic->player;
}

void CiCliRequestSkip()
{
    if (CiCliIsRunning())
        GameSend(Out::CinematicSkip{});
}

void CiCliReset()
{
    Stop(false);
    s_cinematic->received = {};
    s_cinematic->actor = {};
}

void CiCliHold(bool isHeld)
{
    if (s_cinematic)
        s_cinematic->isHeld = isHeld;
}

CiCliCamera CiCliGetCamera(float seconds)
{
    if (s_cinematic)
        s_cinematic->unseen = 0;
    if (!CiCliIsRunning())
        return {};
    const CiCliCamera camera = s_cinematic->player->Advance(s_cinematic->isHeld ? 0 : seconds);
    if (camera.hasEnded)
        Stop(true);
    return camera;
}
