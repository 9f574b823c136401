// A part of the valley with characters in it, as the view of agents shows them: the frame for scenes of what they do.
#pragma once

#include "Scene.h"

#include "AgentView/AvServices.h"
#include "Base/rtl/Time.h"
#include "Engine/Agent/agint.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/PostProc.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Msg/MsgChannel.h"
#include "Text/Rules/CharData.h"

#include <cmath>

constexpr ImgSize AGENTS_SIZE = {1000, 640};
constexpr FileId VALLEY{410000}, EFFECTS{206255}, COMPOSITES{13290};
constexpr float FAR = 50000;     // beyond the sky
constexpr Vec2 MIDDLE = {-700, -300};
constexpr float WALK = 100, RUN = 288;

enum Kind : uint32_t
{
    PERSON = 1,
    WOLF,
    BEAR,
    GUARD,
    FIRST_PLAYER = 100     // more by the profession
};
constexpr FileId FILES[] = {FILE_ID_NONE, FileId{420000}, FileId{420100}, FileId{420110}, FileId{420060}};

constexpr AvItem ITEMS[] = {{},
                            {420500, 27, 0, 57400, 0},
                            {420590, 24, 0, 57400, 0},
                            {420530, 5, 0, 57400, 0},
                            {420550, 26, 0, 57400, 0},
                            {420520, 15, 0, 57400, 0},
                            {420510, 2, 0, 57400, 0},
                            {420580, 32, 0, 57400, 0},
                            {420540, 22, 0, 57400, 0},
                            {420560, 35, 0, 57400, 0},
                            {420570, 36, 0, 57400, 0}};
constexpr ItemId NO_ITEM{0}, BLADE{1}, SHIELD{2}, BOW{3}, STAFF{4}, MAUL{5}, CLUB{6}, KNIVES{7}, ROD{8}, GLAIVE{9},
    JAVELIN{10};

inline const CharDefinition* GetDefinition(DefinitionId id)
{
    static CharDefinition s_definition;
    const uint32_t number = IdNumber(id);
    s_definition = {.flags = CHAR_SELECTABLE_DEAD, .level = 5};
    if (number < std::size(FILES))
        s_definition.modelFile = FILES[number];
    else
    {
        const uint32_t profession = number - FIRST_PLAYER;
        s_definition.profession = ProfessionId{profession};
        s_definition.appearance =
            CharDataMakeField(APPEARANCE_PROFESSION, profession) | CharDataMakeField(APPEARANCE_SEX, profession & 1) |
            CharDataMakeField(APPEARANCE_FACE, profession) | CharDataMakeField(APPEARANCE_HAIR_STYLE, profession) |
            CharDataMakeField(APPEARANCE_HAIR_COLOR, profession) | CharDataMakeField(APPEARANCE_SKIN_COLOR, profession);
    }
    return &s_definition;
}

// A server that talks to the store of agents, and client modules that know what it needs.
class Agents : public Scene
{
public:
    void Draw(HGrDevice, float seconds) override
    {
        m_before = std::exchange(m_seconds, m_seconds + seconds);
        const auto milliseconds = static_cast<uint32_t>(std::lround(seconds * 1000));
        TimeAdvance(milliseconds);
        Receive(In::ClockStep{.milliseconds = milliseconds});
        Play();
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, m_angle, FAR);
        GrTransLookAt(GR_TRANS_VIEW, m_eye, m_target, {0, 0, -1});
        AvSetCamera(m_eye, m_target);
        AvUpdate(seconds);
        GrDeviceFlush(nullptr);     // the map prepares materials, and draws what the water mirrors
        const Vec3 direction = MapUpdate(m_eye, m_target, seconds);
        ModelAdvanceTime(seconds);
        ModelViewChanged(m_eye, direction);
        m_models.clear();
        AvCollectModels(m_models, seconds);
        MapRender(m_models, seconds);
        GrModelBindCurrentViewMany(m_models);     // no longer as the water sees them
        GrModelSetLightZone(m_models, MapGetLightZone(EnvLightZone::AGENTS));
        const MapBackground background = MapRenderLayers(m_models, nullptr, seconds);
        PostProcRender(m_models, nullptr, true, background.argb);
    }

protected:
    // Places count from the middle, heights upward from its ground.
    Agents(const Vec3& eye, const Vec3& target)
    {
        PropSetContext(m_context);
        TimeSetVirtual(1, TIME_EPOCH_FILE_TIME);
        PostProcEnable();
        ModelSetCacheHold(true);
        ModelEffectsInitialize(EFFECTS);
        CompositeInitialize(COMPOSITES);
        MapLoad(VALLEY);
        const float ground = MapQueryTerrainAltitude(MIDDLE);
        m_eye = {MIDDLE.x + eye.x, MIDDLE.y + eye.y, ground - eye.z};
        m_target = {MIDDLE.x + target.x, MIDDLE.y + target.y, ground - target.z};
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        AgSetMapBounds(MapGetRect());
        AgRegisterAgentType(AgentType::CHARACTER,
                            [](AgentId, uint32_t) { return AgMade{.proc = [](const AgNotice&) {}}; });
        g_modelServices.getDefinition = [](uint32_t definition)
        { return ModelCharacter{.modelFile = GetDefinition(DefinitionId{definition})->modelFile}; };
        g_modelServices.getItem = [](ItemId item)
        {
            const AvItem& is = ITEMS[IdNumber(item) % std::size(ITEMS)];
            return ModelItem{is.id, is.type, is.dye, is.color, is.flags};
        };
        g_avServices.getDefinition = GetDefinition;
        g_avServices.getItem = [](ItemId item) { return std::optional(ITEMS[IdNumber(item) % std::size(ITEMS)]); };
        g_avServices.getAllegiance = [](AgentId agent)
        { return IdNumber(agent) % 2 ? Allegiance::FRIEND : Allegiance::ENEMY; };
        g_avServices.isPartyPlayer = [](PlayerId) { return true; };     // whose steps are seen and heard
        g_avServices.isInTown = [] { return false; };
        AvStartup();
    }
    ~Agents() override
    {
        AvShutdown();
        g_avServices = {};
        g_modelServices = {};
        MsgChannelRelease(m_channel);
        GcGameUnregister();
        MapUnload();
        CompositeShutdown();
        ModelCacheRelease();
        ModelSetCacheHold(false);
        PostProcDisable();
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }

    // What happens; once for each moment.
    virtual void Play() {}
    void Look(const Vec3& eye, const Vec3& target) { m_eye = eye, m_target = target; }     // at places of the map
    void LookAsInPlay() { m_angle = 1.309f; }
    bool IsNow(float seconds) const { return m_before < seconds && m_seconds >= seconds; }

    template <uint32_t ID>
    void Receive(const GameIn<ID>& message)
    {
        m_channel->Incoming(message.messageId)->handler(&message.messageId, nullptr);
    }

    static PathPos At(const Vec2& place) { return {MIDDLE.x + place.x, MIDDLE.y + place.y}; }

    // Nobody that is seen yet.
    AgentId Spawn(const Vec2& place, const Vec2& facing = {0, -1}, float speed = 0)
    {
        const AgentId agent{++m_agents};
        Receive(In::AgentSpawn{.agent = agent,
                               .type = 1,
                               .place = At(place),
                               .facing = facing,
                               .facingMode = 1,
                               .speed = speed,
                               .speedFactor = 1,
                               .radius = 12,
                               .groupRadius = 12,
                               .baseTime = AgGetServerTime(),
                               .goal = AG_NOWHERE,
                               .leg = AG_NOWHERE});
        return agent;
    }
    AgentId Add(uint32_t kind, const Vec2& place, const Vec2& facing = {0, -1}, float speed = 0)
    {
        const AgentId agent = Spawn(place, facing, speed);
        if (kind > FIRST_PLAYER)
            AvCharCreatePlayer(agent, DefinitionId{kind}, PlayerId{m_agents});
        else
            AvCharCreate(agent, DefinitionId{kind});
        if (speed > 0)
            Receive(In::AgentMove{
                .agent = agent,
                .goal = PathPos{MIDDLE.x + place.x + facing.x * 2000, MIDDLE.y + place.y + facing.y * 2000}});
        return agent;
    }

private:
    const Owned<HArchive> m_archive = OpenArchive();     // textures are loaded when they are first seen
    PropContext* const m_context = PropContextCreate(PROP_INTERACTIVE);
    MsgChannel* m_channel = nullptr;
    Vec3 m_eye, m_target;
    float m_angle = 0.8f;
    float m_seconds = 0, m_before = 0;
    uint32_t m_agents = 0;
    std::vector<HGrModel> m_models;
};
