// Input methods: what is typed in languages with more characters than keys.
//
// Game thread only. The game draws all that belongs to them: this layer mirrors the focused text field, lets the input
// method compose into the mirror, and reports texts, candidates, readings and states as input records. Without an input
// method characters arrive as typed.
#pragma once

#include "Platform/Os/OsInput.h"
#include "Win/Window.h"

// The device layers call these when they create and destroy the game window.
void ImeInitialize();
void ImeAttachWindow(HWND window);
void ImeShutdown(HWND window);

// The window procedure and the message loop of OsInput. The hook may attach a record to the entry; 1 keeps the
// message from the system's default processing.
LRESULT ImeWndProcHook(OsInputEntry* entry);
bool ImePeekMessage(MSG* message);
bool ImeGetMessage(MSG* message, bool* suppress);     // false for the quit message
bool ImeEditsField(const MSG& message);               // once it is taken, without asking the field
bool ImeTranslate(const OsInputEntry& entry, OsInputRecord* record);
bool ImeTranslatePrivate(const OsInputEntry& entry, OsInputRecord* record);
void ImeOnSetFocus(HWND window);
void ImeOnKillFocus(HWND window);

// The focused text field.
void ImeSetFocusedText(const char16_t* text, uint32_t count);
void ImeSetSelection(uint32_t caret, uint32_t start, uint32_t end);
void ImeSetTextExtent(int32_t left, int32_t top, int32_t right, int32_t bottom);

// Commands of the user interface.
void ImeDisable(HWND window);
void ImeEnable(HWND window);
void ImeCloseCandidates(HWND window, uint32_t list);
void ImeSelectCandidate(HWND window, uint32_t list, uint32_t candidate);
void ImeSelectCandidatePage(HWND window, uint32_t list, uint32_t candidate);
void ImeCancelComposition(HWND window);
void ImeCompleteComposition(HWND window);
void ImeSetSystemUi(bool gameDraws);

// Page through the candidates, as if the key had been pressed.
void ImePressPageDown();
void ImePressPageUp();
