#include "Ui/Game/Shared/Window/GmFollow.h"

namespace
{
constexpr FrRow<GmFollower> ROWS[] = {FrOn<GmAgentMsg, &GmFollower::Follow>, GM_LATE_ROW};
}
constinit const FrRows GmFollower::SHARED = ROWS;
