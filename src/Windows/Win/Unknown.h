#pragma once

#include "Win/Windows.h"

// The identifier of an interface.
template <typename Interface>
inline const GUID& INTERFACE_ID = __uuidof(Interface);
