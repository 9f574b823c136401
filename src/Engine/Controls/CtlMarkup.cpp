// Not built yet.
#include "Engine/Controls/CtlMarkup.h"

void CtlMarkup(std::u16string_view, const Rect&, const CtlMarkupStyle&, uint32_t, CtlMarkupRuler&, CtlMarkupLayout&)
{
}
