// Entries of the character's window: a sign, a name and a bar, with a line between one and the next.
#pragma once

#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Game/Shared/Window/GmLate.h"

enum AttribEntryPart : uint32_t     // its children
{
    ATTRIB_SIGN,
    ATTRIB_NAME,
    ATTRIB_BAR,
    ATTRIB_LINE
};

class AttribBarEntry : public GmLate
{
public:
    static const FrRows SHARED;

    void SetPlace(const struct AttribEntryPlaceMsg& in);
    void Arrange(FrRoom& in);

protected:
    void CreateParts(FrArea sign, CodedText name, uint32_t barKind);     // the sign is the entry's own
    void SetBar(uint32_t value, uint32_t most, CodedText label) const;

private:
    FrArea m_sign;
    bool m_isFirst = true, m_isLast = true;     // of those that are shown
};

// A list that scrolls, in a border. It answers the list.
FrameId AttribCreateList(FrameId page, uint32_t id);

// After entries have come, gone or moved.
void AttribPlaceEntries(FrameId list);
