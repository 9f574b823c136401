#include "Text/Const/ConstTxtStyle.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/TxtStyle.inc"
static_assert(std::size(TXT_STYLE) == TXT_STYLES);
}

const ConstTxtStyle& ConstTxtStyleGet(uint32_t style)
{
    return ConstRow(TXT_STYLE, style);
}
