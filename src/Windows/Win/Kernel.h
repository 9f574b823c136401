#pragma once

#include "Win/Process.h"
#include "Win/Windows.h"
#include "Win/Words.h"
