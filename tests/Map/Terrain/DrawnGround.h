// Ground that is drawn, on a device that notes what it gets.
#pragma once

#include "Core/TestDevice.h"
#include "Engine/Terrain/TrnInt.h"
#include "TerrainFixture.h"

struct DrawnGround
{
    explicit DrawnGround(uint32_t columns = 9, uint32_t rows = 7, uint32_t detail = 1)
        : terrain(BlockRect(columns, rows), 0)
    {
        TrnPrefSet(TrnPref::DETAIL, detail);
        terrain.viewDistance = 3 * MAP_BLOCK;
        ShapeHills(terrain);
    }
    ~DrawnGround() { TrnPrefSet(TrnPref::DETAIL, 2); }

    Vec3 Eye(float column, float row, float height = 300) const     // in blocks
    {
        return {terrain.rect.x0 + column * MAP_BLOCK, terrain.rect.y1 - row * MAP_BLOCK, -height};
    }
    void Update(const Vec3& eye, bool works = true) { TrnUpdateFrame(terrain, eye, eye, works); }
    void Finish(const Vec3& eye)
    {
        Update(eye);
        TrnFlushTasks(terrain);
    }

    TestDevice device;
    Terrain terrain;
};
