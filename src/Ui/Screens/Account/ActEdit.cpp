// Not built yet.
#include "Ui/Screens/Account/ActEdit.h"

constinit const FrClass ActEditProc{};

TextId ActAccountKindNotice()
{
    return TEXT_NONE;
}
