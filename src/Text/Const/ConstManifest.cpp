#include "Text/Const/ConstManifest.h"

#include "Text/Const/ConstTable.h"

namespace
{
struct Manifest
{
    std::span<const FileId> files;
};
#include "Tables/Manifest.inc"
static_assert(std::size(MANIFEST) == MANIFEST_LISTS);
static_assert(std::ranges::all_of(MANIFEST,
                                  [](const Manifest& manifest) {
                                      return std::ranges::adjacent_find(manifest.files, std::greater_equal<>()) ==
                                             manifest.files.end();
                                  }),
              "the files of each list rise");
}

std::span<const FileId> ConstManifestGet(uint32_t list)
{
    return ConstRow(MANIFEST, list, MANIFEST_LATER).files;
}
