// What the layers above let one hear of a clicked button, once its parent has done what it wants. Null: nothing.
#pragma once

using CtlClickProc = void (*)();
inline constinit CtlClickProc g_ctlClickProc = nullptr;
