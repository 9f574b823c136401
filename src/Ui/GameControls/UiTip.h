// Tips with texts in the game's look.
//
// A tip that shows something of the game stays right while it is open:
//
//     UiTipSetLive<&GetGoldText, GoldChanged>(frame, storage);     // CodedText GetGoldText(const Storage& storage)
#pragma once

#include "Ui/BareControls/CtlTextMl.h"

// The parameter is the text.
extern const FrClass UiTipTextProc;

enum UiTipStyle : uint32_t     // 400 wide at most without these
{
    UI_TIP_NARROW = 0x400,     // 200
    UI_TIP_WIDE = 0x800        // 600
};

void UiTipSetText(FrameId frame, CodedText text, uint32_t style = 0);

// What the template below stands on.
void UiTipShowText(FrameId tip, CodedText text);

template <auto TEXT, typename Data>
class UiTipLive : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        if constexpr (std::is_integral_v<Data> || std::is_enum_v<Data>)
            m_data = static_cast<Data>(in.Number());
        else
            m_data = in.Get<Data>();
        Refresh();
    }
    void Refresh() { UiTipShowText(Frame(), TEXT(m_data)); }

private:
    Data m_data{};
};

template <auto TEXT, typename Data, typename... Events>
inline constexpr FrRow<UiTipLive<TEXT, Data>> UiTipLiveRows[] = {
    FrOn<FrCreateMsg, &UiTipLive<TEXT, Data>::Create>,
    FrHear<Events, &UiTipLive<TEXT, Data>::Refresh>...,
};
template <auto TEXT, typename Data, typename... Events>
inline constexpr FrClass UiTipLiveProc = {.rows = UiTipLiveRows<TEXT, Data, Events...>, .base = &UiTipTextProc};

// The text is asked for when the tip opens, and at each of the events. The data is a number, or a record that can be
// copied byte by byte.
template <auto TEXT, typename... Events, typename Data>
void UiTipSetLive(FrameId frame, const Data& data, uint32_t style = 0)
{
    FrTipSet(frame, &UiTipLiveProc<TEXT, Data, Events...>, data, style);
}
