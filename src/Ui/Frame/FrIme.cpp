// What input methods tell, for the frame with the key focus, which shows it.
#include "Ui/Frame/FrInt.h"

#include "Base/rtl/ByteReader.h"
#include "Graphics/Core/GrDev.h"

namespace
{
uint32_t s_mode = 0;

// The events begin with these; texts and clauses follow.
struct CandidatesWords
{
    uint32_t isVertical, total, firstLabel;
    int32_t selected;
    uint32_t pageStart, pageSize, count, textBytes;
};
struct ReadingWords
{
    uint32_t isHorizontal, count;
    int32_t selected;
    uint32_t textBytes;
};
struct StateWords
{
    uint32_t isFromTextServices, language, mode;
};
struct SelectionWords
{
    uint32_t caret, start, end;
};
struct CompositionWords
{
    uint32_t caret, anchor, unused, isComposing, isTargetMode, clauses, textBytes, clauseBytes, bytes;
};

// One behind the other, each with its end.
std::u16string ReadTexts(ByteReader& in, uint32_t count)
{
    std::u16string texts;
    for (; count && !in.HasFailed(); --count)
        (texts += BufReadStrW(in)) += u'\0';
    return texts;
}

template <typename Message>
void SendCandidates(FrameId to, ByteReader& in)
{
    const auto words = in.Read<CandidatesWords>();
    const std::u16string texts = ReadTexts(in, words.count);
    if (!in.HasFailed())
        FrSendMessage(to, Message{{words.isVertical != 0, words.total, words.firstLabel, words.selected,
                                   words.pageStart, words.pageSize, words.count, texts.c_str()}});
}

void SendReading(FrameId to, ByteReader& in)
{
    const auto words = in.Read<ReadingWords>();
    const std::u16string texts = ReadTexts(in, words.count);
    if (!words.count)
        FrSendMessage(to, FrReadingEndMsg{});
    else if (!in.HasFailed())
        FrSendMessage(to, FrReadingMsg{words.isHorizontal != 0, words.count, words.selected, texts.c_str()});
}

void SendComposition(FrameId to, ByteReader& in)
{
    const auto words = in.Read<CompositionWords>();
    ByteReader textBytes(in.Bytes(words.textBytes));
    const std::u16string text = BufReadStrW(textBytes);
    const std::vector<FrClause> clauses = in.ReadList<FrClause>(words.clauses);
    if (!in.HasFailed())
        FrSendMessage(to, FrCompositionMsg{words.caret, words.anchor, words.isComposing != 0, words.isTargetMode != 0,
                                           text, clauses});
}

// Input methods for simplified Chinese draw over a full screen by themselves, if its back buffer lets them.
void PrepareDevice(const StateWords& words)
{
    constexpr uint32_t SIMPLIFIED_CHINESE = 3;
    if (words.mode != SIMPLIFIED_CHINESE || words.isFromTextServices ||
        GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_LOCKABLE))
        return;
    GrDeviceSetSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_LOCKABLE, 1);
    GrDeviceSetSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_MULTISAMPLE, 0);
}

void ChangeState(ByteReader& in)
{
    const auto words = in.Read<StateWords>();
    PrepareDevice(words);
    const uint32_t before = std::exchange(s_mode, words.mode);
    if (const FrFrame* focus = FrKeyGetReceiver())
        FrSendMessage(focus->id, FrImeStateMsg{words.language, words.mode});
    if (words.mode != before)
        FrBroadcast(FrImeModeMsg{before, words.mode});
}
}

void FrImeEvent(const EvtInfo& info, const void* payload)
{
    ByteReader in({static_cast<const uint8_t*>(payload), info.size});
    if (info.type == EvtType::IME_STATE)
        return ChangeState(in);
    const FrFrame* focus = FrKeyGetReceiver();
    if (!focus)
        return;
    const FrameId to = focus->id;
    switch (info.type)
    {
    case EvtType::IME_CHARACTER:
    {
        const auto event = in.Read<EvtChar>();
        FrSendMessage(to, FrCharMsg{event.character, event.repeat != 0, event.modifiers});
        break;
    }
    case EvtType::IME_CANDIDATES_CHANGED:
        SendCandidates<FrCandidatesMsg>(to, in);
        break;
    case EvtType::IME_CANDIDATES_OPENED:
        SendCandidates<FrCandidatesOpenMsg>(to, in);
        break;
    case EvtType::IME_CANDIDATES_CLOSED:
        FrSendMessage(to, FrCandidatesEndMsg{});
        break;
    case EvtType::IME_READING:
        SendReading(to, in);
        break;
    case EvtType::IME_READING_CLOSED:
        FrSendMessage(to, FrReadingEndMsg{});
        break;
    case EvtType::IME_SELECTION:
    {
        const auto words = in.Read<SelectionWords>();
        FrSendMessage(to, FrSelectionMsg{words.caret, words.start, words.end});
        break;
    }
    case EvtType::IME_COMPOSITION:
        SendComposition(to, in);
        break;
    default:
        break;
    }
}
