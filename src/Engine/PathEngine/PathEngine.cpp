// Not built yet.
#include "Engine/PathEngine/PathEngine.h"

struct PeBridge
{
};

void PeDestroy(PeBridge* bridge)
{
    delete bridge;
}

OwnedPathEngine PeCreate()
{
    return OwnedPathEngine(new PeBridge);
}

OwnedPathEngine PeImport(std::span<const uint8_t>)
{
    return PeCreate();
}

bool PeIsLoaded(const PeBridge&)
{
    return false;
}

std::optional<float> PeQueryAltitude(const PeBridge&, const Vec2&)
{
    return std::nullopt;
}

size_t PeQueryPath(const PeBridge&, const PathPos&, const PathPos&, bool, std::span<PathPos>)
{
    return 0;
}

size_t PeTraceDirection(const PeBridge&, const PathPos&, const Vec2&, bool, std::span<PathPos>)
{
    return 0;
}
