#pragma once

#include "Win/Hardware.h"
#include "Win/Windows.h"
