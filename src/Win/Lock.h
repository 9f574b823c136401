// A lock that stands in static objects before any code runs. The thread that holds it may take it again.
#pragma once

#include <mutex>

using WinLock = std::recursive_mutex;
