// The least that any client does between "Play" and the first step, as a rival for ours: it goes the same way into the same
// realm, reads the same files, which lie in the folder KY_MEASURE_READS, and shows 60 pictures a second. There is no world.

#include "Measured/Report.h"
#include "Support/Figure.h"

#include "Base/rtl/File.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Agent/Agent.h"
#include "Events/ControlEvents.h"
#include "Events/MissionEvents.h"
#include "Messages/TransferKind.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcGameCmd.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/Param.h"

#include <array>
#include <fcntl.h>
#include <filesystem>
#include <thread>
#include <unistd.h>

namespace
{
constexpr std::chrono::microseconds PICTURE{1'000'000 / 60};
constinit double s_start = 0;

// What is pressed behind a picture is taken with the next one.
void WaitForPicture()
{
    std::this_thread::sleep_for(PICTURE);
}

// As cat does.
void ReadFiles()
{
    static std::array<char, 128 << 10> s_bytes;
    for (const auto& entry : std::filesystem::directory_iterator(Variable("KY_MEASURE_READS")))
    {
        const int file = open(entry.path().c_str(), O_RDONLY);
        Require(file >= 0, "a file that the client has read");
        while (read(file, s_bytes.data(), s_bytes.size()) > 0)
            ;
        close(file);
    }
}

void Play(const GcLoginReply& login)
{
    Require(login.result == GC_SUCCESS, "a log-in");
    MsCliSetCharacterName(login.character);
    MsCliSetCharacterKey(login.characterBlock);
    s_start = Now();
    WaitForPicture();
    RedirectMission(TRANSFER_ANYWHERE, MapId{}, GC_REGION_CURRENT, 0, ~0u);
}

void Step(uintptr_t, float)
{
    const AgentId own = CharCliPlayerGetAgent();
    const Vec2 place = AgGetAgentPoint(own);
    CharCliPlayerWalk({1, 0}, 1, 100, 0, true);
    WaitForPicture();
    AgAdvanceTime(static_cast<uint32_t>(PICTURE.count() / 1000));
    Require(AgGetAgentPoint(own) != place, "a step");
    Report("arrival", Now() - s_start);
    GcGameLeave();
}

void OnPost(const FrType& type, void* event)
{
    if (&type == &FR_TYPE<MapWanted>)
    {
        ReadFiles();
        static_cast<MapWanted*>(event)->isLoaded = true;
    }
    else if (&type == &FR_TYPE<ControlGained>)
        EvtTimerAdd(Step, 0, 0);
    else if (&type == &FR_TYPE<GameConnectionClosed>)
        EvtRequestQuit();
}

bool Start(const MainStartRecord& start)
{
    GameSetPostProc(OnPost);
    MsCliRegisterEvents();
    EvtRegisterHandler(
        EvtType::APPLICATION,
        [](const EvtInfo&, const void* payload)
        {
            if (const auto* login = GcEventAs<GcLoginReply>(payload))
                Play(*login);
        },
        0);
    GcRequestLogin(start.email, u"throw-away", start.character, u"", false);
    return true;
}
}

int main()
{
    g_mainServices.checkContent = []
    {
        FileSetDefaultArchive(FileOpenArchive(u"C:\\Visitor.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
        return true;
    };
    // The archive is empty, and stays so.
    g_mainServices.enableDownloader = nullptr;
    g_mainServices.startDownloader = nullptr;
    g_mainServices.stopDownloader = nullptr;
    g_mainServices.loadComposites = nullptr;
    g_mainServices.startInterface = Start;
    return ExeMain();
}
