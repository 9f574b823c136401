// The languages that the client knows, by the ids that string files, preferences and servers use.
#pragma once

#include "Messages/LangId.h"
#include "Text/TextApi.h"

constexpr uint32_t LANGUAGE_IDS = 18;     // one past the last; 11 to 16 have neither texts nor names

// How many languages there are to choose from, and each of them: the user's own one first.
uint32_t LangGetCount();
uint32_t LangGetOrdered(uint32_t index);

bool LangIsTextLanguage(uint32_t language);
bool LangIsAudioLanguage(uint32_t language);

// The language itself when it is spoken; else the user's own one, else English.
uint32_t LangValidateAudio(uint32_t language);

// The language's name and its second one; TEXT_NONE for an unknown language.
TextId LangGetNameText(uint32_t language);
TextId LangGetAltNameText(uint32_t language);
