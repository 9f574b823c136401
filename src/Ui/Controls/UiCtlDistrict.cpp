// Not built yet.
#include "Ui/Controls/UiCtlDistrict.h"

constinit const FrClass UiCtlDistrictProc{};
constinit const FrClass UiCtlDistrictDialogProc{};
