// The client behind windows in play, with one text. Usually there are no pictures; whoever shows people takes the client's
// own content.
#pragma once

#include "../../tools/Support/Server.h"
#include "Base/rtl/Time.h"
#include "Graphics/Core/EvtGr.h"
#include "Platform/Pref/PrApi.h"
#include "Support/BenchDevice.h"
#include "Support/BenchText.h"
#include "Support/Content.h"
#include "Support/EmptyArchive.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/Shared/Window/GmContext.h"

#include <imgui/imgui.h>

inline constexpr ImgSize SCREEN = {1920, 1080};
inline constexpr float PICTURE = 1.0f / 60;
inline constexpr AgentId OWN{7};

inline void ShowFrame()
{
    TimeAdvance(17);
    FrTimerAdvance(PICTURE);
    FrBroadcast(FrUpdateMsg{PICTURE, PICTURE, nullptr});
    FrBroadcast(FrTickMsg{PICTURE, PICTURE});
    FrRender(PICTURE);
}

template <typename Archive>
class PlayWith
{
public:
    explicit PlayWith(InstanceKind kind)
    {
        FrInit(m_device.device.get());
        FrSetScreenSize(SCREEN);
        BenchSetText(u"Thing");
        PrInitialize();
        GmContextCreate();
        server.Enter(kind);
        server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    }
    ~PlayWith()
    {
        FrDestroyChildren(FR_ROOT);
        GmContextDestroy();
        FrShutdown();
        EvtGrReleaseDevice();
    }

private:
    struct Context
    {
        Context()
        {
            PropSetContext(context);
            PropFillSlots();
            TimeSetVirtual(TimeGetRealMs(), TIME_EPOCH_FILE_TIME);
        }
        ~Context()
        {
            PropSetContext(nullptr);
            PropContextDestroy(context);
        }
        PropContext* const context = PropContextCreate(PROP_INTERACTIVE);
    };

    const Archive m_archive;
    const Context m_context;
    const BenchDevice m_device;

public:
    GameServer server;
};
using Play = PlayWith<EmptyArchive>;

// Dear ImGui on a screen of its own, for as long as the object lives.
class Rival
{
public:
    Rival()
    {
        ImGui::CreateContext();
        ImGuiIO& io = ImGui::GetIO();
        io.IniFilename = nullptr;
        io.DisplaySize = {float(SCREEN.width), float(SCREEN.height)};
        unsigned char* pixels = nullptr;
        int width = 0, height = 0;
        io.Fonts->GetTexDataAsRGBA32(&pixels, &width, &height);
    }
    ~Rival() { ImGui::DestroyContext(); }
    Rival(const Rival&) = delete;
    Rival& operator=(const Rival&) = delete;

    template <typename Fill>
    static void Draw(const Fill& fill)
    {
        ImGui::GetIO().DeltaTime = PICTURE;
        ImGui::NewFrame();
        ImGui::SetNextWindowPos({0, 0});
        ImGui::SetNextWindowSize({float(SCREEN.width), float(SCREEN.height)});
        ImGui::Begin("All", nullptr, ImGuiWindowFlags_NoDecoration);
        fill();
        ImGui::End();
        ImGui::Render();
    }
};
