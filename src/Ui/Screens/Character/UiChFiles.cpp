#include "Ui/Screens/Character/UiChFiles.h"

#include "Base/rtl/File.h"
#include "Download/Dn/DnApi.h"

#include <algorithm>

bool UiChFilesRequest(std::span<const FileId> files)
{
    if (UiChFilesAreThere(files))
        return true;
    DnRequestFiles(files, DN_HIGH);
    return false;
}

bool UiChFilesAreThere(std::span<const FileId> files)
{
    return std::ranges::all_of(files, [](FileId file) { return FileArchiveFindStream(nullptr, file, 0); });
}
