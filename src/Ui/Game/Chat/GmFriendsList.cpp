// Not built yet.
#include "Ui/Game/Chat/GmFriendsList.h"

constinit const FrClass GmFriendsProc{};
