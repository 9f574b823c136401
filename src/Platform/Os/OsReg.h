// Values of the system's registry. A null key stands for no key, and every call takes it; failures are silent.
#pragma once

#include "Win/Registry.h"

HKEY OsRegCreateKey(HKEY root, const char16_t* path, uint32_t access);     // null when it failed
HKEY OsRegOpenKey(HKEY root, const char16_t* path, uint32_t access);
void OsRegDeleteKey(HKEY root, const char16_t* path);
void OsRegCloseKey(HKEY key);

// The size counts characters. A longer text is cut, anything but a text gives an empty one.
void OsRegGetString(HKEY key, const char16_t* name, uint32_t size, char16_t* text);
bool OsRegGetNumber(HKEY key, const char16_t* name, uint32_t* number);     // stores 0 when there is none
void OsRegSetString(HKEY key, const char16_t* name, const char16_t* text);
void OsRegSetNumber(HKEY key, const char16_t* name, uint32_t number);
void OsRegDeleteValue(HKEY key, const char16_t* name);

// A text of the machine's "Software" key, or of the user's when the machine lacks the sub-key.
void OsRegReadSoftwareString(const char16_t* subKey, const char16_t* name, char16_t* text, uint32_t size);
