// What the preferences' values and their storage share.
#pragma once

#include "Platform/Pref/PrApi.h"

// Whether a change is to be saved. What a loader stores or what is a default isn't.
enum class PrSave
{
    NO,
    YES,
};

// These store a value that may come from outside: it is bounded, not checked. Each does nothing when nothing changes.
void PrStoreFlag(PrFlag row, uint32_t value, PrSave save);
void PrStoreNumber(PrNumber row, uint32_t value, PrSave save);
void PrStoreChoice(PrEnum row, uint32_t index, PrSave save);
void PrStoreString(PrString row, const char16_t* text, PrSave save);
void PrStorePlacement(PrWindow row, const PrWindowPlacement& placement, PrSave save);
void PrStoreKeyMap(const uint32_t* keys, PrSave save);

uint32_t PrGetStoredCode(PrNumber number);
uint32_t PrGetChoiceIndex(PrEnum row);
PrWindowPlacement PrGetDefaultPlacement(PrWindow row);
const uint32_t* PrGetDefaultKeyMap();

// Applies a record from a server to the preferences of its group, ACCOUNT or CHARACTER. Never fails: what is damaged
// is left as it is.
void PrDataLoad(PrGroup group, uint32_t size, const void* data);

// Builds the group's record and hands it to the connection. False when nobody takes it now.
bool PrDataSave(PrGroup group);

// The local group, as a profile in the data archive.
void PrLoadLocalProfile();
void PrSaveLocalProfile();
