#include "Board.h"

#include "Ui/GameControls/Ctl3dModel.h"

namespace
{
void BuildModels(Board& board)
{
    constexpr FileId PERSON{420000}, SCHOLAR{420050}, WOLF{420100}, ARRIVING{1};
    constexpr uint32_t STAND = 0x8985FC36, WALK = 0x365BE353;
    constexpr uint32_t LIGHT = 0xFFF2DCB0, SHADE = 0xFFA6ADB8;
    const auto add = [&](FileId model, uint32_t movement, const Vec3& eye, float intensity)
    {
        const Vec3 target = {0, 0, eye.z};
        const FrameId frame = board.Add(Ctl3dModelProc, {160, 160});
        FrSendMessage(frame, Ctl3dModelMsg{model});
        FrSendMessage(frame, Ctl3dModelSequenceMsg{movement, MODEL_PLAY_AT_ONCE});
        FrSendMessage(frame, Ctl3dModelEyeMsg{eye});
        FrSendMessage(frame, Ctl3dModelTargetMsg{target});
        FrSendMessage(frame, Ctl3dModelLightMsg{{target - eye, LIGHT, intensity, SHADE, intensity * 0.8f}});
    };
    board.Row(
        u"From the side, from the front, and a beast; nothing is seen without a light, or before the model is there");
    add(PERSON, STAND, {260, 0, -40}, 1.15f);
    add(SCHOLAR, WALK, {60, 250, -40}, 1.15f);
    add(WOLF, STAND, {180, -180, -30}, 1.15f);
    add(PERSON, STAND, {260, 0, -40}, 0);
    add(ARRIVING, STAND, {260, 0, -40}, 1.15f);
}
const BoardEntry s_models("models", BuildModels);
}
