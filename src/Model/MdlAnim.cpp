// Not built yet.
#include "Model/MdlInt.h"

void ModelAdvanceTime(float)
{
}

void ModelViewChanged(const Vec3&, const Vec3&)
{
}

void ModelViewPush()
{
}

void ModelViewPop()
{
}

const MdlView& MdlGetView()
{
    static const MdlView view = {
        {}, {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}};
    return view;
}

int64_t MdlGetClock()
{
    return 0;
}

uint32_t ModelSuspendImpostors(bool)
{
    return 0;
}

void ModelForceFullDetail(bool)
{
}

void ModelToggleDebugDraw()
{
}

void ModelSetWind(const Vec3&)
{
}

void ModelSetPosition(HModel, const Vec3&, const Vec3&)
{
}

void ModelSetPositionUp(HModel, const Vec3&, const Vec3&, const Vec3&)
{
}

void ModelSetDirections(HModel, const Vec3&, const Vec3&, const Vec3&)
{
}

void ModelSetLocation(HModel, const Vec3&)
{
}

float ModelGetScale(HModel)
{
    return 1;
}

void ModelSetScale(HModel, float)
{
}

GrMatrix ModelBuildPlacementMatrix(const Vec3&, const Vec3&, const Vec3&, float)
{
    return GR_MATRIX_IDENTITY;
}

void MdlLoadPlacement(MdlInstance&, bool)
{
}

void ModelAnimate(HModel, std::vector<HGrModel>*, float, uint32_t)
{
}
