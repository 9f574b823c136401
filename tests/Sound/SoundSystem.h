// The whole sound system without its thread. Its clock goes on as the test says, and the test hears what it plays.
#pragma once

#include "Platform/Exe/ExeTime.h"
#include "Platform/Main/MainCli.h"
#include "Sound/SndInt.h"

#include "Support/Hearing.h"

#include <chrono>
#include <thread>

class SoundSystem
{
public:
    explicit SoundSystem(MainSoundDevice device = MainSoundDevice::AUTOMATIC)
    {
        SoundCaptureStart(RATE);
        ExeTimeSetMs(0xFFFFFF00);     // it wraps soon
        SndResetOptions();
        SndSetDeviceSetting(device);
        SndSetWindow(reinterpret_cast<HWND>(uintptr_t{1}));
        SndThreadUseNone(true);
        SndInit(1);
        SndUpdate();
    }
    ~SoundSystem()
    {
        SoundFailNothing();
        SndShutdown();
        SndSetDeviceSetting(MainSoundDevice::AUTOMATIC);
        SndThreadUseNone(false);
        SoundCaptureEnd();
    }
    SoundSystem(const SoundSystem&) = delete;

    // Whatever the decode thread has to do by now, and the next frame.
    void Step(uint32_t ms = 16)
    {
        ExeTimeSetMs(ExeTimeGetMs() + ms);
        SndThreadPass();
        SndUpdate();
    }

    // Files are read by threads of their own, so what waits for one takes real time. False when it takes too long.
    template <typename Condition>
    bool Until(Condition&& holds)
    {
        constexpr int MOST_MS = 100'000;
        for (int i = 0; i < MOST_MS && !holds(); ++i)
        {
            Step(0);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return holds();
    }

    // Many frames; answers what was heard meanwhile.
    std::vector<float> Play(uint32_t ms, uint32_t frameMs = 10)
    {
        std::vector<float> heard;
        for (uint32_t played = 0; played < ms; played += frameMs)
        {
            Step(frameMs);
            const std::vector<float> more = SoundCaptureRead(frameMs * RATE / 1000);
            heard.insert(heard.end(), more.begin(), more.end());
        }
        return heard;
    }
};
