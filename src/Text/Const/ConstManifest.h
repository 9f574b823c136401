// The archive files that the downloader fetches ahead of play.
#pragma once

#include "Base/rtl/Ids.h"

#include <span>

enum ManifestList : uint32_t
{
    MANIFEST_START,     // needed before the log-in
    MANIFEST_GAME,
    MANIFEST_LATER,
    MANIFEST_LISTS
};

std::span<const FileId> ConstManifestGet(uint32_t list);     // in rising order
