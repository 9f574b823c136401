// The skeleton chunk of a compact model file: bones, places to link others to, movements and what comes with them.
#pragma once

#include "Describe.h"

#include "Base/rtl/Ids.h"

#include <cstdint>

struct SkeletonOptions
{
    bool isBase = false;            // people are put together on it
    bool mayBeImpostor = false;     // far away
    uint32_t ownLocation = 0;       // where the model is linked to others
    float reach = 0, top = 0;       // of the surface, if it has one
};
std::vector<Point> SortPoints(const Description& model);     // as files number them

// Which skeletons fit together: those of models that share movements do.
uint32_t IdentityOf(const Description& model);

// What the movements name, each once.
std::vector<FileId> SoundsOf(const Description& model);
std::vector<FileId> AttachedModelsOf(const Description& model);

// The one time line of the file, which all movements share.
struct PlacedMove
{
    const Move* move;
    int32_t start, end;     // MdlTime
};
std::vector<PlacedMove> PlaceMoves(const Description& model);

// A smooth curve through the keys, which go round unless the movement ends.
float ValueAt(std::vector<MoveKey> keys, float part, bool isOnce);

float SecondsOfAllMoves(const Description& model);     // on the one time line of the file

std::vector<uint8_t> MakeSkeletonChunk(const Description& model, const SkeletonOptions& options);

// Files count z downward.
constexpr Vec3 Turned(const Vec3& v)
{
    return {v.x, v.y, -v.z};
}
