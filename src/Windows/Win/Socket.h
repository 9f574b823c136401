#pragma once

#include "Win/Hosts.h"
#include "Win/Windows.h"
