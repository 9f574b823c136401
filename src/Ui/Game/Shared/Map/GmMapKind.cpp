#include "Ui/Game/Shared/Map/GmMapKind.h"

#include "Text/TextApi.h"

#include <iterator>

namespace
{
#include "Tables/MapKind.inc"
}

const GmMapKind& GmMapKindGet(uint32_t kind)
{
    static constexpr GmMapKind UNKNOWN = {TEXT_NONE, TEXT_NONE, TEXT_NONE};
    return kind < std::size(MAP_KIND) ? MAP_KIND[kind] : UNKNOWN;
}
