// Not built yet.
#include "Ui/Screens/Character/UiChRename.h"

constinit const FrClass UiChRenameProc{};
constinit const FrClass UiChPaidRenameProc{};
