// Files that figures need before they can wear something.
#pragma once

#include "Base/rtl/Ids.h"

#include <span>

// Fetches what the archive lacks; true when it has all of them already.
bool UiChFilesRequest(std::span<const FileId> files);

// Only looks.
bool UiChFilesAreThere(std::span<const FileId> files);
