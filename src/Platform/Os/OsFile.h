// Who may use a file.
#pragma once

void OsFileGrantEveryone(const char16_t* path);     // every user of the machine has full access from now on
bool OsFileAllowRunning(const char16_t* path);      // its owner may change it, everyone may run it
