// Text services: input methods that edit the focused text field themselves, through a store that stands for it.
//
// Game thread only. What they do comes as messages that ImeInput turns into input records. On a system without them
// nothing starts, and the input methods of Win/Imm.h serve every layout.
#pragma once

#include "Win/Window.h"

bool CtfInitialize();
void CtfAttachWindow(HWND window);
void CtfShutdown();     // also after a start that failed half-way

void CtfEnable();
void CtfDisable();
void CtfFocusDocument();     // when the window gets the focus

bool CtfSelectCandidate(uint32_t candidate);     // false when its list has gone
void CtfAbortCandidates();
void CtfSetSystemUi(bool gameDraws);
void CtfTerminateComposition();

// The message loop while text services serve the layout. The result is 0 for the quit message, as GetMessage has it.
bool CtfPumpPeek(MSG* message, BOOL* result);
bool CtfPumpGet(MSG* message, BOOL* result);
bool CtfKeyDown(const MSG& message);     // whether they took the key
bool CtfKeyUp(const MSG& message);

// The focused text field.
void CtfSetText(const char16_t* text, uint32_t count);     // the count includes the terminator
void CtfSetSelection(uint32_t caret, uint32_t oneEnd, uint32_t otherEnd);
void CtfSetTextExtent(const RECT& extent);     // in window coordinates
