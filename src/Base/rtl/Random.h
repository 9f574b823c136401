// Random numbers for the game, not for secrets.
//
// RandomNext and its relatives draw from the generator of the current module context, so that a replay draws what
// the game drew. RandomMinStd is a small generator for a module's own sequences.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"

// Two multiply-with-carry streams.
struct RandomGen
{
    uint32_t seedA;
    uint32_t seedB;
    uint32_t stateA;
    uint32_t stateB;
};

// A seed of 0 stands for the stream's own default.
void RandomGenInit(RandomGen& random, uint32_t seedA = 0, uint32_t seedB = 0);
void RandomGenSeed(RandomGen& random, uint32_t seedA, uint32_t seedB);
void RandomGenReset(RandomGen& random);     // back to the start of the sequence
uint32_t RandomGenNext(RandomGen& random);
float RandomGenFloat(RandomGen& random);     // 0 <= x < 1

struct RandomMinStd
{
    uint32_t seed = 0;
    uint32_t state = 0;
};

// The sequence for a seed is part of map data and sound scripts: it never changes.
void RandomMinStdSeed(RandomMinStd& random, uint32_t seed);
void RandomMinStdReset(RandomMinStd& random);
uint32_t RandomMinStdNext(RandomMinStd& random);                                   // 1 to 2^31 - 1
float RandomMinStdFloat(RandomMinStd& random);                                     // 0 < x <= 1
uint32_t RandomMinStdRange(RandomMinStd& random, uint32_t low, uint32_t high);     // both included

// The current context's generator.
void RandomSeed(uint32_t seedA, uint32_t seedB);
uint32_t RandomNext();
uint32_t RandomRange(uint32_t low, uint32_t high);     // high excluded; low when they are equal
float RandomFloat();                                   // 0 <= x < 1
float RandomFloatRange(float low, float high);

// What clouds, lightning, fireworks and other effects draw from: 0 to RANDOM_EFFECT_MAX, the same sequence in every
// run, and one for each thread.
constexpr uint32_t RANDOM_EFFECT_MAX = 32767;
uint32_t RandomEffectNext();

// Random vectors, from the same sequence. With a base of 0 they are points spread evenly over a ball of the radius
// `spread`; else their directions are random and their lengths lie between base and base + spread.
struct RandomVecRange
{
    float base = 0;
    float spread = 0;
};
Vec3 RandomVecRangePick(const RandomVecRange& range);
Vec3 RandomVecRangePickFacing(const RandomVecRange& range, const Vec3& normal);     // turned to the normal's side
