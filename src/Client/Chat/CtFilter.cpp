// Not built yet.
#include "Client/Chat/CtChat.h"

void CtFilterText(char16_t*, uint32_t)
{
}
