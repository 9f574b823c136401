#include "Ui/Shell/UiApi.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/GrPerf.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcGameCmd.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/Const/ConstMission.h"
#include "Text/Rules/GmRegion.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlClick.h"
#include "Ui/Frame/FrMsg.h"

#include <algorithm>

namespace
{
struct
{
    FileId file{};
    TimeMs time = 0;
} s_last;

bool HasJustPlayed()
{
    constexpr uint32_t SAME_MOMENT = 30;     // ms; a clock that was set since then shows another one
    return s_last.file != FILE_ID_NONE && TimeGetMs() - s_last.time <= SAME_MOMENT;
}

// A button whose deed has a sound of its own needs no other.
void PlayClick()
{
    if (!HasJustPlayed())
        UiPlaySound(UI_SOUND_CLICK, true);
}
[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_ctlClickProc = PlayClick;
    g_gcGameServices.getFrameRate = [] { return GrPerfGetCounter(GR_PERF_FRAMES, GrPerfForm::PER_SECOND); };
    return true;
}();
}

void UiPlaySound(FileId file, bool isUnique)
{
    // The same sound twice at once is none that is nicer, only louder.
    if (file == s_last.file && HasJustPlayed())
        return;
    s_last = {file, TimeGetMs()};
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, name);
    SndPlay(name, SND_CATEGORY_INTERFACE | SND_OF_PLAYER | SND_FORGET | (isUnique ? uint32_t{SND_UNIQUE} : 0));
}

UiScreen UiGetState()
{
    // Also asked whenever texts arrive, which a playback may see in another frame. So it doesn't count in its check.
    return static_cast<UiScreen>(FrBroadcast(ScreenAsked{}).screen);
}

bool UiUrlIsWebPage(std::string_view address)
{
    const auto begins = [address](std::string_view with)
    {
        return address.size() > with.size() &&
               std::ranges::equal(address.substr(0, with.size()), with,
                                  [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a + ('a' - 'A') : a) == b; });
    };
    return begins("http://") || begins("https://");
}

bool UiUrlIsWiki(const char* address)
{
    return std::string_view(address).find("wiki.") != std::string_view::npos;
}

TextId UiRegionNameText(int32_t region)
{
    constexpr TextId NAMES[] = {TEXT_REGION_AMERICA, TEXT_REGION_KOREA, TEXT_REGION_EUROPE, TEXT_REGION_TAIWAN,
                                TEXT_REGION_JAPAN,   TEXT_REGION_CHINA, TEXT_REGION_CHINA};
    if (region == REGION_INTERNATIONAL)
        return TEXT_REGION_INTERNATIONAL;
    return static_cast<uint32_t>(region) < std::size(NAMES) ? NAMES[region] : TEXT_NONE;
}

UiDistrictChoice UiChooseDistrict(MapId map)
{
    if (!ED_CHECK(map < MISSION_NONE))
        return {};
    const auto accountRegion = static_cast<int32_t>(GcGetAccountRegion());
    if (ConstMissionGet(map).kind == MISSION_MARKET && GmRegionMatches(accountRegion, REGION_INTERNATIONAL))
        return {REGION_INTERNATIONAL, 0};

    UiDistrictChoice choice;
    for (const uint32_t region : {PrGetNumber(PR_NUMBER_DISTRICT_REGION), GcGetDistrictRegion(), GcGetAccountRegion()})
    {
        choice.region = static_cast<int32_t>(region);
        if (UiIsDistrictRegionValid(choice.region))
            break;
    }
    for (const uint32_t language : {PrGetNumber(PR_NUMBER_DISTRICT_LANGUAGE), MsCliGetDistrictRegion(), 0u})
    {
        choice.language = language;
        if (UiIsDistrictLanguageValid(language, static_cast<uint32_t>(choice.region)))
            break;
    }
    return choice;
}
