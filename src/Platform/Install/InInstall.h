// The product's install: where it is, where the user's files go, and the territory that it was installed for.
//
// InInitialize comes before everything else here.
#pragma once

#include "Win/Com.h"

#include "Base/Crypt/CptSign.h"
#include "Base/rtl/Types.h"

#include <span>

constexpr uint32_t IN_STRING_COUNT = 15;

// The texts are not copied: they stay valid for the life of the process. The id names the product to the system's
// list of games.
void InInitialize(std::span<const char* const, IN_STRING_COUNT> texts, const GUID& gameId);

const char* InStringGet(uint32_t index);
char16_t* InStringGetW(uint32_t index, uint32_t size, char16_t* text);
const char16_t* InGetDisplayName();

// The registry's key for the product; answers the path.
char16_t* InGetProductKey(uint32_t size, char16_t* path);

// Where the install is registered, and so where its values are written.
enum class InWhere
{
    NOWHERE = 0,
    MACHINE = 1,
    USER = 2,
    BOTH = MACHINE | USER     // the same program
};

// Sizes count characters. An absent install gives an empty path.
void InGetInstallPath(uint32_t size, char16_t* path);
InWhere InReadInstallPath(uint32_t size, char16_t* path);
void InGetUserDir(char16_t* path, uint32_t size);

int32_t InGetTerritory();     // -1 when none is stored
void InSetTerritory(int32_t territory);

// The folder of the disc that the game was installed from; empty when there was none.
void InGetCd(char16_t* path, uint32_t size);
void InSetChapter(uint32_t chapter);     // notes that this chapter is installed

// Writes the program to the target path, registers it with the system and hands over to it: true, and the caller ends
// the process. When a step fails, all is as before.
bool InInstall(const CptSignedFile& image, const char16_t* target, bool imageSwitch);

// Takes the installed program off the machine, and tells the player what came of it, also when none is installed. While
// somebody plays, all stays.
void InUninstall();

// With all else that is stored for the product there, and for this user. One for the whole machine stays known beside his own.
void InDeleteProductKey(InWhere where);

// Whether the system's parental control lets this user run the program; yes where it has none.
bool InVerifyAccess();
