// Not built yet.
#include "Ui/Controls/UiUrl.h"

void UiOpenUrl(const char*)
{
}

void UiOpenUrlWide(const char16_t*)
{
}

void UiOpenUrlById(uint32_t)
{
}
