// Not built yet.
#include "Engine/Terrain/TrnTable.h"

const TrnTables& TrnGetTables()
{
    static const TrnTables tables{};
    return tables;
}
