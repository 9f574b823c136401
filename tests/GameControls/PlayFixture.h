// Controls with what runs around them in the game: events of mouse and keyboard, timers, preferences.
#pragma once

#include "GameControls/SkinsFixture.h"
#include "Platform/Evt/EvtFile.h"
#include "Platform/Evt/EvtInt.h"
#include "Platform/Evt/EvtRec.h"
#include "Platform/Pref/PrApi.h"

class PlayTest : public SkinsTest
{
protected:
    explicit PlayTest(Kind kind = EMPTY) : SkinsTest(kind)
    {
        PropSetSlot(PropSlot::EVENTS, &m_context);
        PrInitialize();
    }
    ~PlayTest() override
    {
        FrDestroyChildren(FR_ROOT);     // while they can still tell that they want no more events
        PropSetSlot(PropSlot::EVENTS, nullptr);
    }

    void Happens(EvtType type)
    {
        const EvtMouse event{};
        Happens(type, event);
    }
    template <typename Payload>
    void Happens(EvtType type, const Payload& payload)
    {
        EvtDispatchNow(m_context, type, &payload, sizeof payload, false, true);
    }

private:
    EvtContext m_context;
};
