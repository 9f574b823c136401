// Skins: classes above a control that give it the game's look. Most are a table and no code:
//
//     constexpr UiLook BACK[] = {{CTL_OPEN, ART_DROP_OPEN}, {CTL_DISABLED, ART_DROP_OFF}, {0, ART_DROP}};
//     constexpr UiTextLook TEXT[] = {{CTL_DISABLED, 0xFFA0A0A0}, {0, 0xFFFFFFFF}};
//     constexpr UiSkin SKIN = {.margins = {14, 9, 36, 11}, .back = BACK, .text = TEXT};
//     constinit const FrClass UiCtlDropListProc = {.rows = UiSkinRows<SKIN>, .base = &CtlDropListProc};
//
// Of each table the first line counts whose states (CtlState) all hold. ART_NONE paints nothing, and keeps those below from
// painting. Controls that choose between several skins, or do more, derive from UiSkinned.
#pragma once

#include "Graphics/Core/GrFont.h"
#include "Ui/BareControls/CtlProtocol.h"
#include "Ui/GameControls/UiArt.h"

#include <optional>

struct UiLook
{
    uint32_t state;
    UiArt art;
    uint32_t cell = 0;
};

struct UiTextLook
{
    uint32_t state;
    uint32_t color;
    uint32_t effects = 0;     // besides those that the control asks for
};

struct UiShift
{
    uint32_t state;
    Rect margins;     // added to the usual ones
};

// Parts of a control other than its background.
struct UiPartLook
{
    uint32_t part;
    std::span<const UiLook> looks;
};

// What a control asks its skin, with the record that answers it.
class UiAnswer
{
public:
    template <typename Record>
    constexpr UiAnswer(const Record& record)
        : m_type(&FR_TYPE<Record>), m_record(&record),
          m_copy([](const void* from, void* to) { *static_cast<Record*>(to) = *static_cast<const Record*>(from); })
    {
    }

    // False when it was asked something else.
    bool Give(FrAnyMsg& question) const
    {
        if (question.type != m_type)
            return false;
        m_copy(m_record, question.record);
        return true;
    }

private:
    const FrType* m_type;
    const void* m_record;
    void (*m_copy)(const void* from, void* to);
};

struct UiSkin
{
    std::optional<Rect> margins{};     // left, bottom, right, top; none: the control's own
    std::span<const UiShift> shifts{};
    std::span<const UiLook> back{};
    bool lightsUp = false;     // the background, under the mouse
    float lightInset = 0;      // from its edges
    std::span<const UiPartLook> parts{};
    std::span<const UiTextLook> text{};
    uint32_t textFlags = 0;     // FrTextFlags besides those that the control asks for
    std::span<const UiAnswer> answers{};
};

class UiSkinned : public CtlInstance
{
public:
    static const FrRows SHARED;

    FrFlow GetMargins(FrMarginsMsg& in);
    FrFlow Paint(FrPaintMsg& in);
    void Mark(const FrBuildMsg& in);     // what lies over the background
    FrFlow DrawText(CtlDrawTextMsg& in);
    FrFlow Answer(FrAnyMsg& in);
    void Invalidate() { FrInvalidate(Frame()); }

protected:
    static constexpr uint32_t MARKS = 1;     // their layer

    virtual const UiSkin& Skin() const = 0;
};

template <const UiSkin& SKIN>
class UiSkinOf : public UiSkinned
{
protected:
    const UiSkin& Skin() const override { return SKIN; }
};

// All other rows are shared.
template <const UiSkin& SKIN>
inline constexpr FrRow<UiSkinOf<SKIN>> UiSkinRows[] = {FrRest<&UiSkinned::Answer>};

// Gives a frame other margins:  FrHandlerPush(title, &UiMarginsProc<0, 16, 0, 64>);
template <int LEFT, int BOTTOM, int RIGHT, int TOP>
inline constexpr UiSkin UI_MARGINS = {.margins = Rect{LEFT, BOTTOM, RIGHT, TOP}};
template <int LEFT, int BOTTOM, int RIGHT, int TOP>
inline constexpr FrClass UiMarginsProc = {.rows = UiSkinRows<UI_MARGINS<LEFT, BOTTOM, RIGHT, TOP>>};
