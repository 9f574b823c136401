// The objects of the library, as far as they are called here. The order of their functions is the library's.
#pragma once

#include <cstdint>

struct PePoint
{
    int32_t x, y, z;
};
struct PePosition
{
    int32_t x, y;
    int32_t cell;     // of the mesh; -1 beside it
};
struct PeLine
{
    int32_t x0, y0, x1, y1;
};

// Ours, for the library to call.
class PeErrorHandler
{
public:
    virtual void Destroy(uint32_t flags) = 0;
    virtual uint32_t Handle(const char16_t* type, const char16_t* description, const void* attributes) = 0;

protected:
    ~PeErrorHandler() = default;
};

struct PeShape;     // of what walks

class PeObstacle
{
public:
    virtual void Release() = 0;
    virtual void GetLine(PeLine& line) const = 0;

protected:
    ~PeObstacle() = default;
};

class PePath
{
public:
    virtual void Release() = 0;
    virtual uint32_t Size() const = 0;
    virtual const PePosition* Positions() const = 0;

protected:
    ~PePath() = default;
};

class PeMesh
{
public:
    virtual void PositionForPoint(PePosition& position, const PePoint& point) const = 0;
    virtual float HeightAtPosition(const PePosition& position) const = 0;
    virtual void PrepareForCollision(const PeShape* shape, const void* options) = 0;
    virtual void PrepareForPaths(const PeShape* shape, const void* options) = 0;
    virtual PeObstacle* FirstObstacle(const PeShape* shape, const void* context, const PePosition& from, int32_t x,
                                      int32_t y, int32_t& cell) const = 0;
    virtual PePath* ShortestPath(const PeShape* shape, const void* context, const PePosition& from,
                                 const PePosition& to) const = 0;
    virtual PePath* SmoothedPath(const PeShape* shape, const PePath* path, uint32_t, uint32_t, uint32_t, uint32_t steps,
                                 float first, float second) const = 0;

protected:
    ~PeMesh() = default;
};

class PeRoot
{
public:
    virtual const PeShape* MakeShape(uint32_t corners, const int32_t* coordinates) = 0;
    virtual PeMesh* LoadMesh(const char* format, const void* bytes, uint32_t size, const void* options) = 0;
    virtual void ReleaseAll() = 0;

protected:
    ~PeRoot() = default;
};

constexpr const char* PE_LIBRARY = "PathEngine.dll";     // on Windows, in the system's folder: src/Windows/Library.cpp
constexpr uint16_t PE_ENTRY = 1;                         // the number of the export
using PeEntryProc = PeRoot* (*)(PeErrorHandler* errors);
