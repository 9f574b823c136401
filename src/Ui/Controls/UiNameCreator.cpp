// Not built yet.
#include "Ui/Controls/UiNameCreator.h"

constinit const FrClass UiNameCreatorProc{};
constinit const FrClass UiNameRuleProc{};
