#include "Ui/Shell/DnStat.h"

#include "Client/Mission/MsCli.h"
#include "Download/Dn/DnApi.h"
#include "Events/AgentEvents.h"
#include "Graphics/Core/GrPerf.h"
#include "Net/Client/GcApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/GameControls/UiArt.h"
#include "Ui/GameControls/UiTip.h"

#include <cstring>
#include <limits>

namespace
{
bool s_isEnabled = false, s_isTracking = false;

void Track(bool isTracking)
{
    if (std::exchange(s_isTracking, isTracking) == isTracking)
        return;
    if (isTracking)
        DnTrackBegin(false, false);
    else
        DnTrackEnd();
}

enum class Link : uint32_t     // the cells of the light
{
    GOOD,
    SLOW,
    BAD,
    NONE
};
Link Judge(uint32_t ping, uint32_t average, bool isSilent)
{
    constexpr uint32_t SLOW_MS = 250, BAD_MS = 750;
    if (!ping && !average)
        return Link::NONE;
    if (isSilent)
        return Link::BAD;     // the last values are from before
    return ping < SLOW_MS ? Link::GOOD : ping < BAD_MS ? Link::SLOW : Link::BAD;
}

class Stat : public CtlInstance
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), FR_MOUSE_HOVER, FR_MOUSE_DROP | FR_MOUSE_WHEEL);
        FrTipSetPlacement(Frame(), FR_TIP_BOTTOM | FR_TIP_LEFT, FR_TIP_RIGHT | FR_TIP_TOP);
        m_bytes = DnPollProgress();
        FrTimerSet(Frame(), 0, 1);
    }
    void OnSecond()
    {
        FrTimerSet(Frame(), 0, 1);
        m_ping = m_average = 0;
        if (MsCliIsGameConnected())     // the last game's values stay
            GcGetLatency(&m_ping, &m_average);
        const Link link = Judge(m_ping, m_average, m_isSilent);
        if (std::exchange(m_link, link) != link)
            FrInvalidate(Frame());
        WriteTip();
    }
    void HearSilence(const ServerSilence& in) { m_isSilent = in.isSilent; }
    void Follow(const FrTickMsg& in);
    void WriteTip();
    FrFlow Measure(FrMeasureMsg& in)
    {
        constexpr float SIDE = 16;
        in.needed = {SIDE, SIDE};
        return FrFlow::STOP;
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0) && m_link != Link::NONE)
            UiArtAdd(Frame(), ART_LINK_LIGHTS, in.rect, 0, static_cast<uint32_t>(m_link));
        if (in.Has(SIGN_LAYER) && m_isSignShown)
            UiArtAdd(Frame(), ART_DOWNLOADING, in.rect, SIGN_LAYER);
    }

private:
    static constexpr uint32_t SIGN_LAYER = 1;

    uint32_t m_ping = 0, m_average = 0;
    Link m_link = Link::NONE;
    bool m_isSilent = false;     // the game's server
    uint32_t m_bytes = 0;
    float m_sinceChange = std::numeric_limits<float>::infinity();
    bool m_isSignShown = false;
};

// The sign stays for a moment, or it would flicker.
void Stat::Follow(const FrTickMsg& in)
{
    constexpr float STAYS_SECONDS = 3;
    m_sinceChange += in.seconds;
    bool isShown = false, hasChanged = false;
    if (s_isEnabled && (s_isTracking || DnIsBusy()))
    {
        if (!s_isTracking)
            m_sinceChange = 0;
        Track(true);
        const uint32_t bytes = DnPollProgress();
        hasChanged = std::exchange(m_bytes, bytes) != bytes;
        isShown = hasChanged || m_sinceChange <= STAYS_SECONDS || DnIsBusy();
    }
    if (std::exchange(m_isSignShown, isShown) != isShown)
    {
        FrInvalidateMask(Frame(), 1 << SIGN_LAYER);
        if (!isShown)
            Track(false);
    }
    if (hasChanged)
    {
        m_sinceChange = 0;
        WriteTip();
    }
}

void Stat::WriteTip()
{
    if (!FrIsHovered(Frame()))
        return;     // nobody reads it
    const auto join = [](CodedText first, CodedText second)
    { return TextJoin(TextJoin(first, TEXT_LINE_BREAK, TEXT_EMPTY), TEXT_LINE_BREAK, second); };

    CodedText tip = {TEXT_FRAMES_PER_SECOND, Num1(GrPerfGetCounter(GR_PERF_FRAMES, GrPerfForm::PER_SECOND))};
    if (m_link != Link::NONE)
        tip = join(tip, {TEXT_PING, Num1(m_ping), Num2(m_average)});

    if (const ExeAddress server = MsCliGetServerAddress(); server.ip && MsCliIsGameConnected())
    {
        char16_t address[32];
        ExeAddrToString(server, address, std::size(address), ExeAddrStyle::IP_AND_PORT);
        tip = join(tip, {TEXT_SERVER, Str1({TEXT_STRING, Lit1(address)})});
    }
    if (m_bytes)
    {
        constexpr uint32_t KILOBYTE = 1024, MEGABYTE = 1000 * KILOBYTE;
        tip = m_bytes < MEGABYTE
                  ? join(tip, {TEXT_KILOBYTES_LOADED, Num1(m_bytes / KILOBYTE)})
                  : join(tip, {TEXT_MEGABYTES_LOADED, Num1(m_bytes / MEGABYTE), Num2(m_bytes / (MEGABYTE / 10) % 10)});
    }
    UiTipSetText(Frame(), tip);
}

constexpr FrRow<Stat> ROWS[] = {
    FrOn<FrCreateMsg, &Stat::Create>,          FrOn<FrTimerMsg, &Stat::OnSecond>, FrHear<FrTickMsg, &Stat::Follow>,
    FrOn<FrMeasureMsg, &Stat::Measure>,        FrOn<FrBuildMsg, &Stat::Build>,    FrOn<FrHoverMsg, &Stat::WriteTip>,
    FrHear<ServerSilence, &Stat::HearSilence>,
};
}

constinit const FrClass DnStatProc = {.rows = ROWS, .base = &CtlDefProc};

void DnStatEnable(bool isEnabled)
{
    s_isEnabled = isEnabled;
    if (!isEnabled)
        Track(false);
}
