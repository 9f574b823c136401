// Not built yet.
#include "Download/Dn/DnApi.h"

void DnRequestFiles(std::span<const FileId>, uint32_t)
{
}

void DnReleaseRequests()
{
}

void DnSetSuspended(bool)
{
}

void DnUpdate()
{
}

// Nothing is on its way.
void DnAddCallback(DnDoneProc done, bool)
{
    done();
}

void DnRemoveCallback(DnDoneProc)
{
}

bool DnIsBusy()
{
    return {};
}

void DnRequestManifest1()
{
}

void DnRequestGameManifests()
{
}

void DnSetMode(DnMode)
{
}

DnProgress DnGetProgressInfo()
{
    return {};
}

void DnTrackBegin(bool, bool)
{
}

void DnTrackEnd()
{
}

bool DnIsTrackMarked()
{
    return {};
}
