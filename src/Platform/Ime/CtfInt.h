// What the sources of the text services share.
#pragma once

#include "Platform/Ime/Ctf.h"
#include "Platform/Ime/CtfCompartment.h"
#include "Platform/Ime/CtfStore.h"

// What single input methods call theirs: the mode of Korean ones, and profiles whose lists look in another way.
constexpr GUID COMPARTMENT_KOREAN_CONVERSION = GuidOf("91656349-4BA9-4143-A1AE-7FBC20B631BC");
constexpr GUID PROFILE_HORIZONTAL_CANDIDATES = GuidOf("414AC301-8D95-43C8-99D0-3F25E4076945");
constexpr GUID PROFILE_NUMBERS_FROM_0 = GuidOf("037B2C25-480C-4D7F-B027-D6CA6B69788A");

struct CtfState
{
    bool isShutDown = true;        // nothing is reported any more
    bool isEnabled = false;        // a text field has the focus
    bool usesSystemUi = false;     // methods show their own windows

    Com<ITfThreadMgr> threadMgr;
    TfClientId client = 0;
    Com<ITfCategoryMgr> categoryMgr;
    Com<ITfKeystrokeMgr> keystrokeMgr;
    Com<ITfMessagePump> messagePump;
    Com<ITfDisplayAttributeMgr> displayAttributeMgr;
    Com<ITfInputProcessorProfiles> profiles;

    Com<ITfDocumentMgr> gameDocument;
    Com<ITfDocumentMgr> emptyDocument;     // has the focus while no text field wants any input
    Com<CoTextStoreACP> store;
    Com<ITfContext> context;
    TfEditCookie editCookie = 0;

    struct Sink
    {
        Com<IUnknown> object;
        Com<ITfSource> source;     // null while it isn't advised
        DWORD cookie = 0;
    };
    Sink textEditSink;
    Sink elementSink;
    Sink profileSink;
    Com<CtfCompartment> compartments;

    // Lists of candidates
    uint32_t openLists = 0;
    bool hasReportedList = false;     // since the list opened
    DWORD list = 0;                   // the one that was seen last
    bool isListVertical = false;
    uint32_t firstNumber = 1;
};
extern CtfState g_ctf;

void CtfPost(UINT message, void* attached);     // to the game, which frees what is attached
void CtfPostRecord(const OsInputRecord& record);
