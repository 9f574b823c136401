// Chinese input methods, which don't all tell in the same way what was typed and in which mode they are.
#pragma once

#include "Platform/Ime/ImeInt.h"

struct ImeChineseInfo
{
    uint32_t version = 0;           // major << 24 | minor << 16 | language; 0 when it isn't known
    uint32_t lowVersion = 0;        // the second half of the file's version
    uint32_t subIdentifier = 0;     // which method it is
};

// True for a Chinese method that tells what was typed. The info is filled in any case.
bool ImeGetChineseImeInfo(ImeChineseInfo* info);

void ImeReadReadingString(OsInputEntry* entry);     // attaches it

// Whether the system must not see these notices; the first attaches the reading to its entry.
LRESULT ImeOnPrivate(OsInputEntry* entry);
LRESULT ImeOnCloseCandidate();

// Whether a character comes from the method rather than from the keyboard.
bool ImeChsCharFilter(HWND window, char16_t character);

// The sign of the mode that the method is in.
uint32_t ImeChtIndicator();
uint32_t ImeChsIndicator();
