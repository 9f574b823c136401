// Small windows that say what went wrong while the game can't say it itself. They wait for the player, except where
// nobody can answer: there they print their text.
//
// Texts are embedded ones, or written in the same way (OsStrToShown).
#pragma once

#include "Base/rtl/Types.h"

// The link is one of OsUrl.h: its address stands below the text and opens when it is clicked.
void AlertShow(const char* text, uint32_t link);
bool AlertAsk(const char* text, const char* question, uint32_t link);     // also no when nobody answers

// Of the downloader and the archive.
void DnErrorShow(const char* text);
