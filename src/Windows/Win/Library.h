#pragma once

#include "Win/Windows.h"
#include "Win/Words.h"
