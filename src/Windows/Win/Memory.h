#pragma once

#include "Win/Process.h"
#include "Win/Windows.h"
