#pragma once

#include "Win/Com.h"
#include "Win/Window.h"

// What the compiler doesn't know of text services.
struct ITfCandidateListUIElement : ITfUIElement
{
    virtual HRESULT STDMETHODCALLTYPE GetUpdatedFlags(DWORD* flags) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetDocumentMgr(ITfDocumentMgr** document) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetCount(UINT* count) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetSelection(UINT* selection) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetString(UINT index, BSTR* text) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetPageIndex(UINT* starts, UINT size, UINT* pages) = 0;
    virtual HRESULT STDMETHODCALLTYPE SetPageIndex(UINT* starts, UINT pages) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetCurrentPage(UINT* page) = 0;
};
struct ITfCandidateListUIElementBehavior : ITfCandidateListUIElement
{
    virtual HRESULT STDMETHODCALLTYPE SetSelection(UINT candidate) = 0;
    virtual HRESULT STDMETHODCALLTYPE Finalize() = 0;
    virtual HRESULT STDMETHODCALLTYPE Abort() = 0;
};
struct ITfReadingInformationUIElement : ITfUIElement
{
    virtual HRESULT STDMETHODCALLTYPE GetUpdatedFlags(DWORD* flags) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetContext(ITfContext** context) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetString(BSTR* reading) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetMaxReadingStringLength(UINT* length) = 0;
    virtual HRESULT STDMETHODCALLTYPE GetErrorIndex(UINT* index) = 0;
    virtual HRESULT STDMETHODCALLTYPE IsVerticalOrderPreferred(BOOL* isVertical) = 0;
};
__CRT_UUID_DECL(ITfCandidateListUIElement, 0xEA1EA138, 0x19DF, 0x11D7, 0xA6, 0xD2, 0x00, 0x06, 0x5B, 0x84, 0x43, 0x5C)
__CRT_UUID_DECL(ITfReadingInformationUIElement, 0xEA1EA139, 0x19DF, 0x11D7, 0xA6, 0xD2, 0x00, 0x06, 0x5B, 0x84, 0x43,
                0x5C)
__CRT_UUID_DECL(ITfCandidateListUIElementBehavior, 0x85FAD185, 0x58CE, 0x497A, 0x94, 0x60, 0x35, 0x53, 0x66, 0xB6, 0x4B,
                0x9A)
constexpr DWORD TF_CLUIE_PAGEINDEX = 8;
constexpr DWORD TF_TMAE_UIELEMENTENABLEDONLY = 4;
constexpr HRESULT CONNECT_E_NOCONNECTION = static_cast<HRESULT>(0x80040200);
constexpr HRESULT CONNECT_E_ADVISELIMIT = static_cast<HRESULT>(0x80040201);
constexpr GUID GUID_PROP_MODEBIAS = GuidOf("372E0716-974F-40AC-A088-08CDC92EBFBC");
constexpr GUID TSATTRID_Text_Orientation = GuidOf("6BAB707F-8785-4C39-8B52-96F878303FFB");
constexpr GUID TSATTRID_Text_VerticalWriting = GuidOf("6BBA8195-046F-4EA9-B311-97FD66C4274B");
