// Not built yet.
#include "Engine/Env/Env.h"

struct EnvSet
{
};

void EnvDestroy(EnvSet* environment)
{
    delete environment;
}

OwnedEnv EnvCreate(const Rect&)
{
    return OwnedEnv(new EnvSet);
}

OwnedEnv EnvImport(const Rect& map, std::span<const uint8_t>, const MsNames&, const Terrain*, MapWater*)
{
    return EnvCreate(map);
}
