#pragma once

#include "Win/Kernel.h"
#include "Win/Words.h"
