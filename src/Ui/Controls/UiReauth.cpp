// Not built yet.
#include "Ui/Controls/UiReauth.h"

constinit const FrClass UiReauthProc{};
