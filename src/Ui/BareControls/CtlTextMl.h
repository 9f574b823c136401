// A text with tags (CtlMarkup.h), whose links can be clicked.
#pragma once

#include "Ui/BareControls/CtlMarkup.h"
#include "Ui/BareControls/CtlProtocol.h"

// The parameter is its text. Tells CtlLinkClicked and CtlTextReady.
extern const FrClass CtlTextMlProc;

enum CtlTextMlStyle : uint32_t
{
    CTL_TEXT_ML_SINGLE_LINE = 0x800,
    CTL_TEXT_ML_TAKES_LINKS = 0x1000     // links aren't shown, but told with CtlTextMlLinks
};

void CtlTextMlSetText(FrameId frame, CodedText text);

// Decoded, with its tags; empty until it is there. Lasts until the next change.
const char16_t* CtlTextMlGetLastPart(FrameId frame);
const char16_t* CtlTextMlGetFirstPart(FrameId frame);     // as it was given

FR_MESSAGE(64, CtlTextMlFilterAgainMsg);     // offers the text with CtlTextMlFilter once more
FR_MESSAGE(65, CtlTextMlGetLinkTextMsg, uint32_t link; std::u16string text;);
FR_MESSAGE(66, CtlTextMlGetTextMsg, const char16_t* text = u"";);
FR_MESSAGE(67, CtlTextMlGetStoredMsg, const char16_t* text = u"";);
FR_MESSAGE(68, CtlTextMlLinkColorMsg, uint32_t color;);
FR_MESSAGE(69, CtlTextMlLinkEffectsMsg, uint32_t effects;);
FR_MESSAGE(70, CtlTextMlLinkHoverColorMsg, uint32_t color;);
FR_MESSAGE(71, CtlTextMlColorMsg, uint32_t color;);
FR_MESSAGE(72, CtlTextMlFilterMsg, bool isFiltered;);
FR_MESSAGE(73, CtlTextMlEffectsMsg, uint32_t effects;);
FR_MESSAGE(75, CtlTextMlMsg, CodedText text;);
FR_MESSAGE(76, CtlTextMlImagesMsg, CodedText text; std::span<const char16_t* const> images;);     // names of files

struct CtlTextMlLink
{
    uint32_t link;
    const char16_t* text;
};
FR_MESSAGE(6, CtlTextMlLinks, std::span<const CtlTextMlLink> links;);

// Whoever asked for it may write another text.
FR_MESSAGE(8, CtlTextMlFilter, TextBuffer* text;);

// The mark before list items, for all texts. Null takes it away.
void CtlTextMlSetBullet(HGrTexture texture, const CtlMarkupBullet& bullet = {});
