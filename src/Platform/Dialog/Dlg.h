// Plain dialogs that paint themselves: alerts, the splash, the installer's pages. They need neither frames nor the
// graphics core, so they serve before these are there and after they failed.
//
// A dialog belongs to the thread that created it. Its texts are in the system's code page, as the embedded ones are;
// what stands in it are the controls of DlgControls.h:
//
//     struct Question : Dlg
//     {
//         Question() : Dlg(u"Kyrovan", 512, 360, true)
//         {
//             DlgAddControls(*this, {DlgText(0, {16, 16, 496, 80}, DLG_BLACK, DLG_TEXT_WRAP, "Go on?"),
//                                    DlgButton(YES, {208, 320, 304, 344}, DLG_FACE, "Yes")});
//         }
//         void OnCommand(uint32_t id) override { isDone = id == YES; }
//     };
//     Question question;
//     const bool isYes = DlgRun(question);
#pragma once

#include "Platform/Dialog/DlgCanvas.h"

#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

enum DlgFlags : uint32_t
{
    DLG_CLICKABLE = 0x001,     // Enter and Space press it
    DLG_FALLBACK = 0x004,      // Enter presses it when the focus is on nothing clickable
    DLG_HOVERS = 0x008,        // shows when the pointer is over it, and takes the focus when that stays
    DLG_TAB_STOP = 0x010,
    // what it is at the moment
    DLG_IS_DEFAULT = 0x020,
    DLG_PRESSED = 0x040,
    DLG_FOCUSED = 0x080,
    DLG_HOVERED = 0x100
};

struct DlgControl
{
    void (*draw)(DlgCanvas& canvas, const DlgControl& control) = nullptr;
    uint32_t id = 0;     // what OnCommand gets when it is clicked; 0: it tells nothing
    OsRect rect = {};
    uint32_t flags = 0;
    uint32_t textFlags = 0;
    std::vector<uint32_t> colors;
    std::string text;
    uint32_t value = 0;                                 // of bars
    std::shared_ptr<const struct DlgPixels> pixels;     // of pictures
};

class Dlg : public OsWindow
{
public:
    Dlg(const char16_t* title, int width, int height, bool closeBox);
    ~Dlg() override;
    Dlg(const Dlg&) = delete;
    Dlg& operator=(const Dlg&) = delete;

    virtual void OnCommand(uint32_t id) = 0;
    virtual void OnDeviceArrival() {}     // such as a disc

    void OnIdle() override;     // repaints when it is dirty
    void OnInput(const OsInputRecord& input) override;
    void OnPaint(uint8_t* pixels, int width) override;

    const int height;
    std::array<uint32_t, DLG_FONTS> fonts;
    std::vector<DlgControl> controls;     // in the order in which they are drawn
    bool isDirty = true;
    bool isDone = false;     // ends DlgRun
};

// Handles messages until the dialog is done; false when its window was closed before.
bool DlgRun(Dlg& dialog);

// Where nobody can answer a dialog: prints its text to standard error and is true. Then there should be none.
bool DlgPrintUnattended(const char* text);

void DlgAddControls(Dlg& dialog, std::initializer_list<DlgControl> controls);
void DlgClearControls(Dlg& dialog);

// A pointer lasts until controls come or go; null when there is none.
DlgControl* DlgFindById(Dlg& dialog, uint32_t id);
DlgControl* DlgFindByFlags(Dlg& dialog, uint32_t mask, uint32_t value);     // the first whose masked flags are these
DlgControl* DlgControlAt(Dlg& dialog, int x, int y);                        // the uppermost

void DlgSetControlText(Dlg& dialog, uint32_t id, const char* text);
void DlgSetControlValue(Dlg& dialog, uint32_t id, uint32_t value);

void DlgPress(Dlg& dialog, DlgControl* control);
enum class DlgMove
{
    NONE,     // finds the focus and the default anew
    FORWARDS,
    BACKWARDS
};
void DlgMoveFocus(Dlg& dialog, DlgMove move);
