// The locations of people, and of most others that walk, as model files name them.
#pragma once

#include "Model/ModelApi.h"

constexpr ModelLocationId MODEL_LEFT_HAND{0x0932B878};
constexpr ModelLocationId MODEL_RIGHT_HAND{0x5F19EA9B};
constexpr ModelLocationId MODEL_SHIELD_ARM{0x002AE38F};
constexpr ModelLocationId MODEL_LEFT_FOOT{0x0932A411};
constexpr ModelLocationId MODEL_RIGHT_FOOT{0x5F19F6F2};
constexpr ModelLocationId MODEL_HEAD{0x9A20};
constexpr ModelLocationId MODEL_CHEST{0x64B0B3FA};
constexpr ModelLocationId MODEL_GROUND{0x8EBF};     // where they stand
