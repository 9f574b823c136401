// The view of agents over an empty map, a store that hears a server, and what both tell the windows.
#pragma once

#include "Agent/AgentRun.h"
#include "AgentView/AvCharInt.h"
#include "Core/TestDevice.h"
#include "Engine/Map/Map.h"
#include "Support/TestRoot.h"

class AvRun : public AgentRun
{
protected:
    AvRun()
    {
        {
            const OutsideContext outside;
            m_archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
            FileSetDefaultArchive(m_archive);
        }
        EXPECT_TRUE(MapLoad(u"(null)"));
        AvStartup();
        s_posted.clear();
        GameSetPostProc([](const FrType& type, void*) { s_posted += std::string(type.name) + " "; });
    }
    ~AvRun() override
    {
        GameSetPostProc(nullptr);
        AvShutdown();
        g_avServices = {};
        MapUnload();
        ModelCacheRelease();
        const OutsideContext outside;
        HandleClose(m_archive);
    }

    // Frames as the game has them.
    void Play(float seconds)
    {
        constexpr float FRAME = 1.0f / 64;
        for (; seconds > 0; seconds -= FRAME)
        {
            AvUpdate(FRAME);
            m_models.clear();
            AvCollectModels(m_models, FRAME);
        }
    }

    static std::string Posted() { return std::exchange(s_posted, ""); }

    const TestRoot m_root;
    HArchive m_archive;
    TestDevice m_device;

private:
    // Archives are opened and closed by the program, before there are contexts and after.
    struct OutsideContext
    {
        OutsideContext() { PropSetContext(nullptr); }
        ~OutsideContext() { PropSetContext(context); }
        PropContext* const context = PropGetContext();
    };

    static inline std::string s_posted;
    std::vector<HGrModel> m_models;
};
