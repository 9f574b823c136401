#include "Ui/Game/Shared/Window/GmFollow.h"

namespace
{
constexpr FrRow<GmFollower> ROWS[] = {FrOn<GmAgentMsg, &GmFollower::Follow>};
}
constinit const FrRows GmFollower::SHARED = ROWS;
