// The ids that the rules of the game give, each a type of its own as those of Ids.h are.
#pragma once

#include "Base/rtl/Ids.h"

enum class ProfessionId : uint32_t
{
};
enum class AttributeId : uint32_t     // what characters raise to make skills stronger
{
};
enum class TitleId : uint32_t     // a track of ranks; what each rank is called has numbers of its own
{
};
enum class EffectId : uint32_t     // what skills and servers let one see, by the table of effects
{
};
