// Product settings: what differs between products and places (web addresses, server names, the mail host, public
// keys), read once from the profile file beside the program, "Ky.ini". None of it is built into the program.
#pragma once

#include <cstdint>
#include <span>

// The text of a setting, kept for the whole run; empty when the file lacks it. Any thread may ask.
const char16_t* SettingGet(const char16_t* section, const char16_t* key);

// Reads a number of the section "Keys", in hexadecimal digits as people write them, into bytes with the lowest first.
// False, and zeros, when it is missing, zero, too large or no number.
bool SettingReadKey(const char16_t* name, std::span<uint8_t> bytes);

// False when a key isn't the one that whoever sets up servers has written there: one digit is enough, and nobody would
// answer. True without their check.
bool SettingAreKeysWhole();

// Reads another file from now on, or the program's own again for null. For tests.
void SettingUseFile(const char16_t* path);
