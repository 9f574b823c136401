// Not built yet.
#include "Model/MdlInt.h"

void ModelImpostorsCreate()
{
}

void ModelImpostorsRelease()
{
}

uint32_t MdlImpostorRegister(const MdlInstance&)
{
    return 0;
}

void MdlImpostorUnregister(uint32_t)
{
}

void MdlImpostorMove(const MdlInstance&)
{
}

void MdlImpostorUpkeep(int64_t)
{
}

bool MdlImpostorsAreActive()
{
    return false;
}

bool MdlImpostorAnimate(MdlInstance&, std::vector<HGrModel>*, uint32_t)
{
    return false;
}
