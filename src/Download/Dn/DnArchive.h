// The data archive beside the program, from its opening before the first event to the end of the process, and how it is
// filled from discs.
#pragma once

#include "Base/rtl/File.h"

// Opens are counted. Without `really` it is only counted; false when it can't be opened, of which the player was told.
bool DnArchiveOpen(bool really);
void DnArchiveClose();
void DnArchiveDropNew();     // at its end, if this process has made it: no program stays here that would use it
HArchive DnArchiveGet();     // null while it isn't open

// Off: its tables are written when this is called again only.
void DnArchiveSetWriteThrough(bool on);

// Copies what the archive lacks from the discs that the game was installed from, if there were any. False when the player
// cancelled it.
bool DnArchiveCopyFromDisc();
