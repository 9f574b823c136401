// The deadlock report: where every thread of the process stands.
#pragma once

#include "Platform/Exe/ExeThread.h"

// Suspends the threads, writes their registers and stacks into the crash log, and lets them go on. The caller holds
// the lock of the list.
void EdCheckDeadlock(const ExeThreadList& threads);
