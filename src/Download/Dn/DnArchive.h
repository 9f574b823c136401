// The data archive beside the program, from its opening before the first event to the end of the process, and how it is
// filled from discs.
#pragma once

#include "Base/rtl/File.h"

// Opens are counted. Without `really` it is only counted; false when it can't be opened, of which the player was told.
//
// A program that installs another needs an archive only while it runs. When there is none, it gets one that goes at its end,
// with a name of its own: what a killed process leaves would make the next one believe that the game is installed here. It
// lies among temporary files, since nobody may write beside a program on a disc or a share.
bool DnArchiveOpen(bool really, bool isForInstall = false);
void DnArchiveClose();
HArchive DnArchiveGet();                             // null while it isn't open
void DnArchiveTellFailure(const char16_t* path);     // it can't be opened
void DnArchiveTellRunning();                         // another client has it
void DnArchiveTellLack();                            // of what every start needs
const char* DnArchiveLackText();                     // a heading, and in the last line what happened and what to do

// Off: its tables are written when this is called again only.
void DnArchiveSetWriteThrough(bool on);

bool DnArchiveHasDisc();

// Copies what the archive lacks from the discs that the game was installed from, if there were any. False when the player
// cancelled it.
bool DnArchiveCopyFromDisc();
