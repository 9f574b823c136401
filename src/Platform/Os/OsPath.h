// Paths as the system knows them: the program's own, full and relative ones, their parts, folders and searches.
//
// Paths are at most 260 characters long with the terminator, and sizes count characters. A function that fails
// leaves an empty text. The current folder belongs to the whole process: SetDir and PathGetFullFrom are for one
// thread at a time.
#pragma once

#include "Base/rtl/Types.h"

template <typename T>
class Array;

constexpr size_t PATH_SIZE = 260;
constexpr size_t PATH_PART_SIZE = 256;

// The file name of a module; null stands for the program itself.
void GetModuleName(void* module, char16_t* out, size_t size);

// The full path; out and path may be the same buffer. False when it can't be made or doesn't fit.
bool PathGetFull(char16_t* out, const char16_t* path, size_t size);

// As the user finds it, whose system may write paths another way than the program does. For texts only.
void PathForUser(char16_t* out, const char16_t* path, size_t size);

// The full path as seen from the base folder.
bool PathGetFullFrom(char16_t* out, const char16_t* path, size_t size, const char16_t* baseFolder);

// The parts of a path, each into a buffer of PATH_PART_SIZE characters; one that isn't wanted is null. The drive
// may be a server and share, the folder ends with its separator, the extension starts with its dot.
void PathSplit(const char16_t* path, char16_t* drive, char16_t* folder, char16_t* name, char16_t* extension);

// A path from its parts, null for none, with the separator and the dot that are missing between them.
void PathMake(char16_t* out, size_t size, const char16_t* drive, const char16_t* folder, const char16_t* name,
              const char16_t* extension);

enum PathRelativeFlags : uint32_t
{
    PATH_IS_FOLDER = 2     // else it is a file, and its folder counts
};

// The way from one path to another; false when they have nothing in common or it doesn't fit.
bool PathMakeRelative(char16_t* out, uint32_t fromFlags, const char16_t* from, uint32_t toFlags, const char16_t* to,
                      size_t size);

// How many characters of leading components two paths share; 3 for a drive alone.
size_t PathCommonPrefix(const char16_t* a, const char16_t* b);
const char16_t* PathNextComponent(const char16_t* path);
bool PathIsRelative(const char16_t* path);
const char16_t* PathGetFileName(const char16_t* path);
const char16_t* PathGetExtension(const char16_t* path);     // from its dot on

void GetDir(char16_t* out, size_t size);
bool SetDir(const char16_t* path);
bool SetDirToExeFolder();

// The temporary folder and its length; "C:\temp\" and 0 when the system has none.
size_t PathGetTemp(char16_t* out, size_t size);
void GetPersonalDir(char16_t* out, size_t size);

enum PathFindFlags : uint32_t
{
    PATH_FIND_FILES = 1,
    PATH_FIND_FOLDERS = 2,
    PATH_FIND_HIDDEN = 4,
    PATH_FIND_SYSTEM = 8,
    PATH_FIND_BELOW = 0x10     // in all subfolders too
};

struct PathFoundFile
{
    uint32_t kind;     // of PathFindFlags: file or folder, hidden, system
    uint64_t size;
    uint64_t written;     // file time
    char16_t path[PATH_SIZE];
};

// Appends what the pattern finds. "**" searches subfolders: "C:\data\**\*.txt" every folder below C:\data.
void PathFindFiles(Array<PathFoundFile>& found, const char16_t* pattern, uint32_t flags);

enum PathFolderFlags : uint32_t
{
    PATH_FOLDER_CHAIN = 1,             // create every missing folder on the way; remove emptied parents too
    PATH_FOLDER_MUST_BE_NEW = 2,       // an existing folder is an error
    PATH_FOLDER_SYSTEM_ERRORS = 4,     // answer the system's error numbers
    PATH_FOLDER_OF_FILE = 8            // the path names a file; its folder is meant
};

enum PathFolderResult : uint32_t
{
    PATH_FOLDER_OK,
    PATH_FOLDER_FAILED,
    PATH_FOLDER_DENIED,
    PATH_FOLDER_IS_FILE,
    PATH_FOLDER_EXISTS
};

// 0, or a PathFolderResult, or with PATH_FOLDER_SYSTEM_ERRORS the system's error.
uint32_t PathCreateDirectory(const char16_t* path, uint32_t flags);
void PathRemoveDirectory(const char16_t* path, uint32_t flags);

bool PathIsFile(const char16_t* path);
bool PathDeleteFile(const char16_t* path);
