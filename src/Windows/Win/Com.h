#pragma once

#include "Win/ComObject.h"
#include "Win/Windows.h"
