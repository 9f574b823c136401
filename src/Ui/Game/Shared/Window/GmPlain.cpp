#include "Ui/Game/Shared/Window/GmPlain.h"

namespace
{
constexpr FrRow<GmPlain> ROWS[] = {FrOn<FrReadyMsg, &GmPlain::RefreshNow>, FrOn<FrTimerMsg, &GmPlain::MissAnswer>,
                                   FrHear<ServerSilence, &GmPlain::HearSilence>, GM_LATE_ROW};
}
constinit const FrRows GmPlain::SHARED = ROWS;
