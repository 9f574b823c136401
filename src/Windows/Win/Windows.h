// The system's own headers: those that more than one source needs.
#pragma once

#include "Win/Types.h"

// What they include of the standard library comes before, with its own wchar_t.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <cwchar>
#include <io.h>
#include <malloc.h>
#include <memory>
#include <mutex>
#include <process.h>
#include <string>
#include <sys/stat.h>
#include <thread>
#include <vector>
#include <x86intrin.h>

#define WIN32_LEAN_AND_MEAN
#define UNICODE
#define MMNOSOUND
#define __STRALIGN_H_     // functions that work on wchar_t
// clang-format off
#include "Win/HeadersBegin.h"
#include <winsock2.h>
#include <windows.h>
#include <mmsystem.h>
#include <objbase.h>
#include <shellapi.h>
#include <imm.h>
#include <wininet.h>
#include <dsound.h>
#include <d3d9.h>
#include <msctf.h>
#include <textstor.h>
#include "Win/HeadersEnd.h"
// clang-format on
