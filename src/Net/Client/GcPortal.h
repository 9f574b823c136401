// The portal, where accounts of the publisher log in: a signed library in the data archive. Where it is missing, all log-ins
// are direct.
//
// Everybody else goes through GcApi.h. These fill in g_gcPortalServices.
#pragma once

#include "Base/rtl/Ids.h"

constexpr FileId PORTAL_LIBRARY_FILE{376457};

bool PortalStart(const char16_t* address);     // of a portal other than the library's own; may be empty
void PortalStop();
void PortalUnload();

// What the library calls, on any thread.
void GcPortalNotify(uint32_t code, const void* record);
