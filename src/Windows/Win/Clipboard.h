#pragma once

#include "Win/Windows.h"
