#include "Ui/Game/Shared/Window/GmLate.h"

namespace
{
constexpr FrRow<GmLate> ROWS[] = {GM_LATE_ROW};
}
constinit const FrRows GmLate::SHARED = ROWS;
