#pragma once

#include "Win/Com.h"
#include "Win/Eax.h"
#include "Win/Hardware.h"

// The two forms of DSBUFFERDESC, as their sizes name them: with and without the algorithm.
constexpr DWORD DSBUFFERDESC_SIZE = sizeof(DSBUFFERDESC);
constexpr DWORD DSBUFFERDESC1_SIZE = sizeof(DSBUFFERDESC1);
