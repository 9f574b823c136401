// A town square in an empty map: everybody stands in sight, and a server says so.
#pragma once

#include "../../tests/Support/TestRoot.h"
#include "AgentView/AvCharInt.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrTrans.h"
#include "Messages/Game.h"
#include "Model/PersonFile.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Msg/MsgChannel.h"
#include "Support/Figure.h"

inline constexpr FileId PERSON{420000};
inline constexpr float FRAME = 1.0f / 60;

class Square
{
public:
    explicit Square(uint32_t people) : m_people(people)
    {
        m_layer.keepsPackets = false;
        WritePerson();
        PropSetContext(m_context);
        TimeSetVirtual(1, TIME_EPOCH_FILE_TIME);
        Require(MapLoad(u"(null)"), "an empty map");
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        AgSetMapBounds(MapGetRect());
        AgRegisterAgentType(AgentType::CHARACTER,
                            [](AgentId, uint32_t) { return AgMade{.proc = [](const AgNotice&) {}}; });
        g_modelServices.getDefinition = [](uint32_t) { return ModelCharacter{.modelFile = PERSON}; };
        AvStartup();
        for (uint32_t i = 1; i <= m_people; ++i)
            Add(AgentId{i}, {static_cast<float>(i % 20) * 50 - 500, static_cast<float>(i / 20) * 50 + 100});
        AvSetCamera({0, -500, -300}, {0, 0, -100});
    }
    ~Square()
    {
        AvShutdown();
        g_modelServices = {};
        MsgChannelRelease(m_channel);
        GcGameUnregister();
        MapUnload();
        ModelCacheRelease();
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }

    void Play()
    {
        TimeAdvance(static_cast<uint32_t>(FRAME * 1000));
        m_models.clear();
        AvUpdate(FRAME);
        AvCollectModels(m_models, FRAME);
    }
    void OnlyAnimate()
    {
        m_models.clear();
        for (uint32_t i = 1; i <= m_people; ++i)
            ModelAnimate(AvManagerFindCharView(AgentId{i})->model.get(), &m_models, FRAME);
    }
    size_t Seen() const { return m_models.size(); }

private:
    const uint32_t m_people;

    static void WritePerson()
    {
        constexpr uint32_t POSITIONS = 0x1, RANGES = 0x2;
        const MdlFileGeoset geoset = {0, 0, {3, 3, 3}, PERSON_BONES, POSITIONS | RANGES, PERSON_BONES, PERSON_BONES, 0};
        const Array<uint8_t> file = MakePersonFile(MakePersonSkeleton(), MakeGeometry(geoset, 0));
        for (const uint8_t stream : {MDL_STREAM_COMPACT, MDL_STREAM_BLOATED_MODEL})
        {
            const Owned<HFile> entry(FileOpenArchiveEntry(nullptr, PERSON, stream, FILE_ACCESS_WRITE));
            Require(FileWrite(entry.get(), file.Data(), file.Count()), "a person's model");
        }
    }

    void Add(AgentId agent, const Vec2& place)
    {
        const In::AgentSpawn spawn{.agent = agent,
                                   .type = 1,
                                   .place = PathPos{place.x, place.y},
                                   .facing = {0, -1},
                                   .facingMode = 1,
                                   .speedFactor = 1,
                                   .radius = 12,
                                   .groupRadius = 12};
        Require(m_channel->Incoming(spawn.messageId)->handler(&spawn.messageId, nullptr), "an agent");
        AvCharCreate(agent, DefinitionId{1});
    }

    const TestRoot m_root;
    const Owned<HArchive> m_archive{[]
                                    {
                                        const HArchive archive =
                                            FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
                                        FileSetDefaultArchive(archive);
                                        return archive;
                                    }()};
    DdiRecorder m_layer;
    const Owned<HGrDevice> m_device{GrDeviceCreate(GrApi::DIRECT3D_9, 0)};
    PropContext* const m_context = PropContextCreate(PROP_INTERACTIVE);
    MsgChannel* m_channel;
    std::vector<HGrModel> m_models;
};
