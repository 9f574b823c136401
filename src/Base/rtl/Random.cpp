#include "Base/rtl/Random.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"

#include <cfloat>

namespace
{
// What stands in for a seed or state of 0, from which a stream would never get away.
constexpr uint32_t DEFAULT_A = 521288629;
constexpr uint32_t DEFAULT_B = 362436069;
constexpr uint32_t DEFAULT_MIN_STD_SEED = 0x2545F491;
constexpr uint32_t DEFAULT_MIN_STD_STATE = 0x1B56C4E9;

// The largest float below 2^-32, so that the largest word still gives less than 1.
constexpr float WORD_TO_FLOAT = 0x1.FFFFFEp-33f;

constexpr uint32_t OrDefault(uint32_t value, uint32_t standIn)
{
    return value != 0 ? value : standIn;
}

constexpr RandomGen UNSEEDED = {DEFAULT_A, DEFAULT_B, DEFAULT_A, DEFAULT_B};
constinit RandomGen s_default = UNSEEDED;

void* Create()
{
    return new RandomGen(UNSEEDED);
}

void Destroy(void* state)
{
    if (state != &s_default)
        delete static_cast<RandomGen*>(state);
}

const PropModule s_module(PropSlot::RANDOM, Create, Destroy);

// Threads without a context of their own draw from the default record's generator.
const bool s_installed = (PropSetSlot(PropSlot::RANDOM, &s_default), true);

RandomGen* Current()
{
    RandomGen* random = PropGet<RandomGen>(PropSlot::RANDOM);
    return ED_CHECK(random != nullptr) ? random : nullptr;
}

// A point of the cube from -side to side. The first number drawn decides z.
Vec3 RandomInCube(float side)
{
    constexpr float TO_PLACE = 2.0f / RANDOM_EFFECT_MAX;
    const auto next = [side] { return static_cast<float>(RandomEffectNext()) * (side * TO_PLACE) - side; };
    const float z = next(), y = next(), x = next();
    return {x, y, z};
}

uint32_t NextStream(uint32_t state, uint32_t multiplier, uint32_t standIn)
{
    return OrDefault((state >> 16) + (state & 0xFFFF) * multiplier, standIn);
}
}

void RandomGenInit(RandomGen& random, uint32_t seedA, uint32_t seedB)
{
    RandomGenSeed(random, seedA, seedB);
}

void RandomGenSeed(RandomGen& random, uint32_t seedA, uint32_t seedB)
{
    random.seedA = OrDefault(seedA, DEFAULT_A);
    random.seedB = OrDefault(seedB, DEFAULT_B);
    RandomGenReset(random);
}

void RandomGenReset(RandomGen& random)
{
    random.stateA = random.seedA;
    random.stateB = random.seedB;
}

uint32_t RandomGenNext(RandomGen& random)
{
    random.stateB = NextStream(random.stateB, 36969, DEFAULT_B);
    random.stateA = NextStream(random.stateA, 18000, DEFAULT_A);
    return random.stateA + (random.stateB << 16);
}

float RandomGenFloat(RandomGen& random)
{
    return static_cast<float>(RandomGenNext(random)) * WORD_TO_FLOAT;
}

void RandomMinStdSeed(RandomMinStd& random, uint32_t seed)
{
    random.seed = OrDefault(seed, DEFAULT_MIN_STD_SEED);
    RandomMinStdReset(random);
}

void RandomMinStdReset(RandomMinStd& random)
{
    random.state = random.seed;
}

uint32_t RandomMinStdNext(RandomMinStd& random)
{
    // 48271 * state modulo 2^31 - 1 without 64-bit products, but for one thing: a negative remainder gets 2^31
    // added, not the modulus. Ground cover and server choice are made from this very sequence.
    constexpr uint32_t MULTIPLIER = 48271;
    constexpr uint32_t QUOTIENT = 44488;
    constexpr uint32_t REMAINDER = 3399;
    uint32_t next = MULTIPLIER * (random.state % QUOTIENT) - REMAINDER * (random.state / QUOTIENT);
    if (next & 0x80000000)
        next += 0x80000000;
    random.state = OrDefault(next, DEFAULT_MIN_STD_STATE);
    return random.state;
}

float RandomMinStdFloat(RandomMinStd& random)
{
    return static_cast<float>(RandomMinStdNext(random)) * 0x1p-31f;
}

uint32_t RandomMinStdRange(RandomMinStd& random, uint32_t low, uint32_t high)
{
    const uint32_t next = RandomMinStdNext(random);
    const uint32_t count = high - low + 1;
    return count != 0 ? low + next % count : next;
}

void RandomSeed(uint32_t seedA, uint32_t seedB)
{
    if (RandomGen* random = Current())
        RandomGenSeed(*random, seedA, seedB);
}

uint32_t RandomNext()
{
    RandomGen* random = Current();
    return random ? RandomGenNext(*random) : 0;
}

uint32_t RandomRange(uint32_t low, uint32_t high)
{
    const uint32_t next = RandomNext();
    return high != low ? low + next % (high - low) : low;
}

float RandomFloat()
{
    RandomGen* random = Current();
    return random ? RandomGenFloat(*random) : 0;
}

float RandomFloatRange(float low, float high)
{
    return low + RandomFloat() * (high - low);
}

uint32_t RandomEffectNext()
{
    thread_local uint32_t state = 1;
    state = state * 214013 + 2531011;
    return state >> 16 & RANDOM_EFFECT_MAX;
}

Vec3 RandomVecRangePick(const RandomVecRange& range)
{
    Vec3 v;
    if (range.base == 0)
    {
        // No point would ever pass for a radius whose square is 0 or no finite number.
        const float most = range.spread * range.spread;
        if (!(most > 0 && most <= FLT_MAX))
            return {};
        do
            v = RandomInCube(range.spread);
        while (Vec3LengthSquared(v) > most);
        return v;
    }

    float squared;
    do
    {
        v = RandomInCube(1);
        squared = Vec3LengthSquared(v);
    } while (!(squared > 0 && squared <= 1));
    float length = range.base;
    if (range.spread != 0)
        length += static_cast<float>(RandomEffectNext()) * range.spread * (1.0f / RANDOM_EFFECT_MAX);
    return v * (length / MathFastSqrt(squared));
}

Vec3 RandomVecRangePickFacing(const RandomVecRange& range, const Vec3& normal)
{
    const Vec3 v = RandomVecRangePick(range);
    return Vec3Dot(v, normal) < 0 ? -v : v;
}
