#include "Graphics/Core/GrFvf.h"

#include "Base/Error/Check.h"
#include "Graphics/Core/GrMatrix.h"

#include <array>
#include <cstring>
#include <emmintrin.h>
#include <utility>

namespace
{
constexpr GrFvf TANGENT_FRAME = GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL;

// Where an attribute stands in a vertex: behind all that have a lower bit.
constexpr uint32_t OffsetOf(GrFvf format, GrFvf attribute)
{
    return GrFvfGetSize(format & (attribute - 1));
}

template <typename T>
[[gnu::always_inline]] inline T Read(const uint8_t* at)
{
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

template <typename T>
[[gnu::always_inline]] inline void Write(uint8_t* at, const T& value)
{
    std::memcpy(at, &value, sizeof value);
}

// Four numbers at once.
using Float4 = float __attribute__((vector_size(16)));
using Word4 = uint32_t __attribute__((vector_size(16)));

// With more of the vertex behind the vector, one move reads it.
[[gnu::always_inline]] inline Float4 ReadVector(const uint8_t* at, bool hasMore)
{
    if (hasMore)
        return Read<Float4>(at);
    return Float4{Read<float>(at), Read<float>(at + 4), Read<float>(at + 8), 0};
}

// With more of the vertex behind the vector, one move writes it, and the steps that follow write over the excess.
template <typename Four>
[[gnu::always_inline]] inline void WriteVector(uint8_t* at, Four v, bool hasMore)
{
    if (hasMore)
    {
        Write(at, v);
        return;
    }
    std::memcpy(at, &v, sizeof(Vec2));     // in two moves; twelve bytes would go by way of the stack
    const auto last = v[2];
    Write(at + sizeof(Vec2), last);
}

// A matrix by columns, so that each of a vector's numbers meets a whole column. Sums are formed in the order of
// GrMatrixTransformPoint, and so come out the same to the last bit.
struct Columns
{
    Float4 x, y, z, t;

    void Set(const GrMatrix& matrix)
    {
        const auto& r = matrix.rows;
        x = Float4{r[0][0], r[1][0], r[2][0], 0};
        y = Float4{r[0][1], r[1][1], r[2][1], 0};
        z = Float4{r[0][2], r[1][2], r[2][2], 0};
        t = Float4{r[0][3], r[1][3], r[2][3], 0};
    }
    Float4 Direction(Float4 v) const { return x * v[0] + y * v[1] + z * v[2]; }
    Float4 Point(Float4 p) const { return Direction(p) + t; }
};

// Packs three vectors, a word each; the fourth word is of no use. A byte is the top of the mantissa of a number from
// 1 to 2: no rounding, no conversion.
[[gnu::always_inline]] inline Word4 Pack(Float4 a, Float4 b, Float4 c)
{
    const auto bytes = [](Float4 v) __attribute__((always_inline))
    {
        constexpr float ALMOST_HALF = 0.49999952f;     // so that 1 stays below 2
        const Float4 numbers = __builtin_shufflevector(v, v, 2, 1, 0, 3) * ALMOST_HALF + 1.5f;
        return (__m128i)(std::bit_cast<Word4>(numbers) >> 15 & Word4{0xFF, 0xFF, 0xFF, 0});
    };
    const __m128i last = bytes(c);
    return (Word4)_mm_packus_epi16(_mm_packs_epi32(bytes(a), bytes(b)), _mm_packs_epi32(last, last));
}

// What makes a stretch of the new vertex.
enum class Make : uint8_t
{
    COPY,
    ZERO,
    POINT,
    DIRECTION,
    FRAME,
    FRAME_OF_DIRECTIONS
};

struct Step
{
    Make make;
    uint8_t to, from;     // places in the vertices, in bytes
    uint8_t size;         // of a stretch; for a frame, how far the tangent stands behind the normal
    bool readsMore;       // the source vertex goes on behind the vectors that are read
    bool writesMore;      // the new vertex goes on behind the vector that is written
};

struct Plan
{
    Step steps[16] = {};
    size_t count = 0;

    // Neighbours that are copied, or cleared, are one stretch.
    constexpr void Add(Make make, uint32_t to, uint32_t from, uint32_t size, bool readsMore = false,
                       bool writesMore = false)
    {
        if (count > 0 && (make == Make::COPY || make == Make::ZERO))
        {
            Step& last = steps[count - 1];
            if (last.make == make && (make == Make::ZERO || last.from + last.size == from))
            {
                last.size = static_cast<uint8_t>(last.size + size);
                return;
            }
        }
        steps[count++] = {
            make,      static_cast<uint8_t>(to), static_cast<uint8_t>(from), static_cast<uint8_t>(size), readsMore,
            writesMore};
    }
};

constexpr Plan MakePlan(GrFvf from, GrFvf to, bool transform)
{
    const auto readsMore = [=](uint32_t vector) { return vector + sizeof(Float4) <= GrFvfGetSize(from); };
    Plan plan;
    for (GrFvf attribute = GR_FVF_POSITION; attribute < GR_FVF_TEXCOORD0 << GR_FVF_TEXCOORD_SETS; attribute <<= 1)
    {
        const uint32_t size = GrFvfGetSize(attribute);
        if (!(to & attribute) || size == 0)
            continue;
        const uint32_t toOffset = OffsetOf(to, attribute), fromOffset = OffsetOf(from, attribute);
        const bool writesMore = toOffset + sizeof(Float4) <= GrFvfGetSize(to);
        if (attribute == GR_FVF_PACKED_FRAME && !(from & attribute) && (from & TANGENT_FRAME) == TANGENT_FRAME)
        {
            const uint32_t normal = OffsetOf(from, GR_FVF_NORMAL);
            plan.Add(transform ? Make::FRAME_OF_DIRECTIONS : Make::FRAME, toOffset, normal,
                     OffsetOf(from, GR_FVF_TANGENT) - normal, readsMore(OffsetOf(from, GR_FVF_BINORMAL)), writesMore);
        }
        else if (!(from & attribute))
            plan.Add(Make::ZERO, toOffset, 0, size);
        else if (transform && attribute == GR_FVF_POSITION)
            plan.Add(Make::POINT, toOffset, fromOffset, size, readsMore(fromOffset), writesMore);
        else if (transform && attribute & TANGENT_FRAME)
            plan.Add(Make::DIRECTION, toOffset, fromOffset, size, readsMore(fromOffset), writesMore);
        else
            plan.Add(Make::COPY, toOffset, fromOffset, size);
    }
    return plan;
}

// Packs the three vectors of a frame, each after `change`.
template <typename Change>
[[gnu::always_inline]] inline void PackFrame(uint8_t* to, const Step& step, const uint8_t* normal, Change&& change)
{
    const uint8_t *tangent = normal + step.size, *binormal = tangent + sizeof(Vec3);
    WriteVector(to,
                Pack(change(ReadVector(normal, true)), change(ReadVector(tangent, true)),
                     change(ReadVector(binormal, step.readsMore))),
                step.writesMore);
}

[[gnu::always_inline]] inline void Run(const Step& step, uint8_t* to, const uint8_t* from, const Columns& matrix)
{
    to += step.to;
    from += step.from;
    switch (step.make)
    {
    case Make::COPY:
        std::memcpy(to, from, step.size);
        break;
    case Make::ZERO:
        std::memset(to, 0, step.size);
        break;
    case Make::POINT:
        WriteVector(to, matrix.Point(ReadVector(from, step.readsMore)), step.writesMore);
        break;
    case Make::DIRECTION:
        WriteVector(to, matrix.Direction(ReadVector(from, step.readsMore)), step.writesMore);
        break;
    case Make::FRAME:
        PackFrame(to, step, from, [](Float4 v) { return v; });
        break;
    case Make::FRAME_OF_DIRECTIONS:
        PackFrame(to, step, from, [&](Float4 v) { return matrix.Direction(v); });
        break;
    }
}

// Calls run(to, from, matrix) for each vertex.
template <typename RunSteps>
[[gnu::always_inline]] inline void ForEachVertex(uint8_t* to, GrFvf toFormat, const uint8_t* from, GrFvf fromFormat,
                                                 bool transform, uint32_t count, const GrMatrix* matrices,
                                                 RunSteps&& runSteps)
{
    const uint32_t toSize = GrFvfGetSize(toFormat), fromSize = GrFvfGetSize(fromFormat);
    const bool isIndexed = transform && fromFormat & GR_FVF_MATRIX_INDEX;
    const uint32_t indexOffset = OffsetOf(fromFormat, GR_FVF_MATRIX_INDEX);

    Columns matrix = {};
    uint32_t current = 0;
    if (transform)
        matrix.Set(matrices[current]);
    for (; count > 0; --count, to += toSize, from += fromSize)
    {
        // Vertices stand range by range, so the matrix seldom changes.
        if (isIndexed && from[indexOffset] != current)
            matrix.Set(matrices[current = from[indexOffset]]);
        runSteps(to, from, matrix);
    }
}

void ConvertAny(uint8_t* to, GrFvf toFormat, const uint8_t* from, GrFvf fromFormat, bool transform, uint32_t count,
                const GrMatrix* matrices)
{
    const Plan plan = MakePlan(fromFormat, toFormat, transform);
    ForEachVertex(to, toFormat, from, fromFormat, transform, count, matrices,
                  [&](uint8_t* out, const uint8_t* in, const Columns& matrix)
                  {
                      for (size_t i = 0; i < plan.count; ++i)
                          Run(plan.steps[i], out, in, matrix);
                  });
}

using ConvertProc = void (*)(uint8_t* to, const uint8_t* from, uint32_t count, const GrMatrix* matrices);

// The same with the plan known to the compiler: nothing but its moves and products is left.
template <GrFvf FROM, GrFvf TO, bool TRANSFORM>
[[gnu::always_inline]] inline void ConvertPair(uint8_t* to, const uint8_t* from, uint32_t count,
                                               const GrMatrix* matrices)
{
    static_assert(TRANSFORM || !(FROM & GR_FVF_MATRIX_INDEX) || TO & GR_FVF_MATRIX_INDEX,
                  "dropping the matrix index means using it");
    static constexpr Plan PLAN = MakePlan(FROM, TO, TRANSFORM);
    ForEachVertex(
        to, TO, from, FROM, TRANSFORM, count, matrices,
        [](uint8_t * out, const uint8_t* in, const Columns& matrix) __attribute__((always_inline)) {
            [&]<size_t... I>(std::index_sequence<I...>) __attribute__((always_inline))
            {
                (Run(PLAN.steps[I], out, in, matrix), ...);
            }
            (std::make_index_sequence<PLAN.count>());
        });
}

// The same code for processors that read one number into a whole vector, which saves most of the shuffling. The sums
// stay the same to the last bit.
template <GrFvf FROM, GrFvf TO, bool TRANSFORM>
[[gnu::target("avx2")]] void ConvertPairWide(uint8_t* to, const uint8_t* from, uint32_t count, const GrMatrix* matrices)
{
    ConvertPair<FROM, TO, TRANSFORM>(to, from, count, matrices);
}

template <GrFvf FROM, GrFvf TO, bool TRANSFORM>
void ConvertPairBest(uint8_t* to, const uint8_t* from, uint32_t count, const GrMatrix* matrices)
{
    if (__builtin_cpu_supports("avx2"))
        ConvertPairWide<FROM, TO, TRANSFORM>(to, from, count, matrices);
    else
        ConvertPair<FROM, TO, TRANSFORM>(to, from, count, matrices);
}

struct Converter
{
    GrFvf from, to;
    bool transform;
    ConvertProc convert;
};

template <GrFvf FROM, GrFvf TO, bool TRANSFORM = false>
constexpr Converter Pair()
{
    return {FROM, TO, TRANSFORM, ConvertPairBest<FROM, TO, TRANSFORM>};
}

// The pairs that geosets and device layers convert most. In the formats, 1 is the position, 2 the matrix index,
// 4 the normal, 30 tangent and binormal, 40 the packed frame, and 100, 300, 700, F00 one to four texture sets.
constexpr Converter CONVERTERS[] = {
    Pair<0x005, 0x001>(),       Pair<0x001, 0x005>(),       Pair<0x007, 0x005, true>(), Pair<0x105, 0x101>(),
    Pair<0x101, 0x105>(),       Pair<0x105, 0x105, true>(), Pair<0x103, 0x101, true>(), Pair<0x107, 0x105, true>(),
    Pair<0x305, 0x301>(),       Pair<0x301, 0x305>(),       Pair<0x305, 0x305, true>(), Pair<0x307, 0x305, true>(),
    Pair<0x705, 0x701>(),       Pair<0x701, 0x705>(),       Pair<0x705, 0x705, true>(), Pair<0x707, 0x705, true>(),
    Pair<0xF05, 0xF01>(),       Pair<0xF01, 0xF05>(),       Pair<0xF05, 0xF05, true>(), Pair<0xF07, 0xF05, true>(),
    Pair<0x105, 0x005>(),       Pair<0x305, 0x005>(),       Pair<0x705, 0x005>(),       Pair<0xF05, 0x005>(),
    Pair<0x107, 0x005, true>(), Pair<0x307, 0x005, true>(), Pair<0x707, 0x005, true>(), Pair<0xF07, 0x005, true>(),
    Pair<0x105, 0x705>(),       Pair<0x305, 0x705>(),       Pair<0x305, 0x105>(),       Pair<0x105, 0x705, true>(),
    Pair<0x305, 0x705, true>(), Pair<0x305, 0x105, true>(), Pair<0x135, 0x141>(),       Pair<0x335, 0x341>(),
    Pair<0x337, 0x341, true>(), Pair<0x337, 0x343>(),       Pair<0x735, 0x741>(),       Pair<0x737, 0x741, true>(),
    Pair<0x737, 0x743>(),       Pair<0xF37, 0xF41, true>(), Pair<0xF37, 0xF43>(),       Pair<0xF35, 0xF41>(),
    Pair<0x307, 0x705, true>(),
};

// Where the search for a pair begins in the table below.
constexpr size_t CONVERTER_SLOTS = 128;
constexpr size_t HashPair(GrFvf from, GrFvf to, bool transform)
{
    return (to ^ from << 1 ^ to >> 4 ^ from >> 7 ^ GrFvf(transform)) % CONVERTER_SLOTS;
}

// Indexes into CONVERTERS, 0xFF for free places; a pair stands at its hash or in the next free place.
constexpr auto CONVERTER_INDEX = []
{
    std::array<uint8_t, CONVERTER_SLOTS> index;
    index.fill(0xFF);
    for (uint8_t i = 0; i < std::size(CONVERTERS); ++i)
    {
        size_t slot = HashPair(CONVERTERS[i].from, CONVERTERS[i].to, CONVERTERS[i].transform);
        while (index[slot] != 0xFF)
            slot = (slot + 1) % CONVERTER_SLOTS;
        index[slot] = i;
    }
    return index;
}();

ConvertProc FindConverter(GrFvf from, GrFvf to, bool transform)
{
    for (size_t slot = HashPair(from, to, transform); CONVERTER_INDEX[slot] != 0xFF;
         slot = (slot + 1) % CONVERTER_SLOTS)
    {
        const Converter& converter = CONVERTERS[CONVERTER_INDEX[slot]];
        if (converter.from == from && converter.to == to && converter.transform == transform)
            return converter.convert;
    }
    return nullptr;
}
}

GrFvfLayout GrFvfMake(bool withNormal, uint32_t texCoordSets, uint32_t matrixCount)
{
    if (!ED_CHECK(texCoordSets <= GR_FVF_TEXCOORD_SETS))
        texCoordSets = GR_FVF_TEXCOORD_SETS;
    GrFvf format = GR_FVF_POSITION | ((1u << texCoordSets) - 1) << GR_FVF_TEXCOORD_SHIFT;
    if (withNormal)
        format |= GR_FVF_NORMAL;
    if (matrixCount > 1)
        format |= GR_FVF_MATRIX_INDEX;
    return {format, GrFvfGetSize(format)};
}

void ConvertFvf(void* destination, uint32_t first, GrFvf destinationFormat, const void* source, GrFvf sourceFormat,
                uint32_t count, const GrMatrix* matrices, bool transform)
{
    const uint32_t size = GrFvfGetSize(destinationFormat);
    uint8_t* to = static_cast<uint8_t*>(destination) + size_t(first) * size;
    const auto* from = static_cast<const uint8_t*>(source);
    if (count == 0)
        return;
    if (destinationFormat == sourceFormat && !transform)
    {
        std::memcpy(to, from, size_t(count) * size);
        return;
    }

    // A destination that drops the index has no other way to find its matrices later.
    if (sourceFormat & GR_FVF_MATRIX_INDEX && !(destinationFormat & GR_FVF_MATRIX_INDEX))
        transform = true;
    if (transform && (!ED_CHECK(!(destinationFormat & GR_FVF_MATRIX_INDEX)) || !ED_CHECK(matrices)))
        return;

    if (const ConvertProc convert = FindConverter(sourceFormat, destinationFormat, transform))
        convert(to, from, count, matrices);
    else
        ConvertAny(to, destinationFormat, from, sourceFormat, transform, count, matrices);
}

void DdiConvertFvf(void* destination, GrFvf destinationFormat, const void* source, GrFvf sourceFormat, uint32_t count,
                   const GrMatrix* matrices)
{
    ConvertFvf(destination, 0, destinationFormat, source, sourceFormat, count, matrices, false);
}

void DdiFvfPlaneDistances(float* distances, const void* vertices, GrFvf format, uint32_t count, const GrPlane* planes)
{
    const uint32_t size = GrFvfGetSize(format);
    const auto* vertex = static_cast<const uint8_t*>(vertices);
    for (uint32_t i = 0; i < count; ++i, vertex += size)
    {
        const uint32_t index =
            format & GR_FVF_MATRIX_INDEX ? Read<uint32_t>(vertex + OffsetOf(format, GR_FVF_MATRIX_INDEX)) : 0;
        distances[i] = GrPlaneDistance(planes[index], Read<Vec3>(vertex));
    }
}

void GrFvfTransformTexCoords(void* vertices, uint32_t first, GrFvf format, uint32_t set, uint32_t count,
                             const GrMatrix& transform)
{
    if (!ED_CHECK(set < GrFvfGetTexCoordSets(format)))
        return;
    const auto& m = transform.rows;
    if (transform.flags == 0 && m[0][3] == 0 && m[1][3] == 0)
        return;

    // Without rotation its factors are 0, and without scale 1, whatever the matrix holds.
    const bool isFull = transform.flags & ~GR_MATRIX_SCALED;
    const bool isScaled = transform.flags != 0;
    const float uu = isScaled ? m[0][0] : 1, uv = isFull ? m[0][1] : 0;
    const float vu = isFull ? m[1][0] : 0, vv = isScaled ? m[1][1] : 1;

    const uint32_t size = GrFvfGetSize(format);
    uint8_t* at = static_cast<uint8_t*>(vertices) + size_t(first) * size + OffsetOf(format, GR_FVF_TEXCOORD0) +
                  set * sizeof(Vec2);
    for (; count > 0; --count, at += size)
    {
        const Vec2 uvOld = Read<Vec2>(at);
        Write(at, Vec2{uvOld.x * uu + uvOld.y * uv + m[0][3], uvOld.x * vu + uvOld.y * vv + m[1][3]});
    }
}

uint32_t GrFvfPackVector(const Vec3& v)
{
    const Float4 vector = {v.x, v.y, v.z, 0};
    return Pack(vector, vector, vector)[0];
}
