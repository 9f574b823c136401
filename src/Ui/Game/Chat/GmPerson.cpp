// Not built yet.
#include "Ui/Game/Chat/GmPerson.h"

void GmPersonSetOtherName(GmPersonNews, const char16_t*, const char16_t*)
{
}

void GmPersonSetThirdName(GmPersonNews, const char16_t*, const char16_t*)
{
}

void GmPersonUpdate(float)
{
}

void GmPersonClear()
{
}
