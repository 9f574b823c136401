#include "Text/Const/ConstTitle.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Title.inc"
static_assert(std::size(TITLE) == TITLE_COUNT);
}

const ConstTitle& ConstTitleGet(TitleId title)
{
    return ConstRow(TITLE, IdNumber(title));
}
