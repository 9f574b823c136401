// Not built yet.
#include "Ui/Game/Mission/GmVote.h"

constinit const FrClass GmVoteProc{};
