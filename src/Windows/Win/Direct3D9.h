#pragma once

#include "Win/Windows.h"

#undef D3DDECL_END
constexpr D3DVERTEXELEMENT9 D3DDECL_END{0xFF, 0, D3DDECLTYPE_UNUSED, 0, 0, 0};
