// Not built yet.
#include "Ui/Shell/UiError.h"

#include "Text/TextNames.h"
#include "Ui/Shell/UiWait.h"

#include <cstring>

namespace
{
class Plain : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { UiTell(Frame(), 0, in.Text()); }
    void Close()
    {
        FrNotifyParent(Frame(), UiErrorClosed{});
        FrDestroy(Frame());
    }
};
constexpr FrRow<Plain> PLAIN_ROWS[] = {FrOn<FrCreateMsg, &Plain::Create>, FrFrom<0, UiAnswered, &Plain::Close>};
constinit const FrClass PlainProc = {.rows = PLAIN_ROWS};
}

UiFailure::UiFailure(const EvtApp* event)
    : event(static_cast<GcEvent>(event->code)), data(reinterpret_cast<const uint8_t*>(event + 1), event->size)
{
}

uint32_t UiFailure::Result() const
{
    uint32_t result = GC_PENDING;
    if (data.size() >= sizeof result)
        std::memcpy(&result, data.data(), sizeof result);
    return result;
}

CodedText UiErrorResultText(uint32_t result)
{
    return {TEXT_ERROR_WITH_CODE, Str1(TEXT_SOMETHING_WENT_WRONG), Str2({TEXT_NUMBER, Num1(result)})};
}

UiErrorWords UiErrorRequestText(const UiFailure& failure)
{
    return {UiErrorResultText(failure.Result()), failure.Result()};
}

FrameId UiErrorCreateDialog(FrameId parent, uint32_t child, CodedText text, uint32_t flags)
{
    return FrCreate(parent, {.id = child, .proc = &PlainProc, .style = flags, .parameter = text});
}

FrameId UiErrorCreateRequestDialog(FrameId parent, uint32_t child, const UiFailure& failure)
{
    return UiErrorCreateResultDialog(parent, child, UiErrorRequestText(failure));
}

FrameId UiErrorCreateCodeDialog(FrameId parent, uint32_t child, uint32_t result)
{
    return UiErrorCreateResultDialog(parent, child, {UiErrorResultText(result), result});
}

FrameId UiErrorCreateResultDialog(FrameId parent, uint32_t child, const UiErrorWords& words)
{
    return UiErrorCreateDialog(parent, child, words.text);
}

FrameId UiErrorCreateNameDialog(FrameId parent, uint32_t child, uint32_t result, const char16_t*)
{
    return UiErrorCreateCodeDialog(parent, child, result);
}

FrameId UiErrorCreateReauthDialog(FrameId parent, uint32_t child)
{
    return UiErrorCreateCodeDialog(parent, child, GC_CONNECTION_ENDS);
}
