// A model with a camera and a light of its own, and one that follows the mouse while it is dragged.
#pragma once

#include "Model/ModelApi.h"
#include "Ui/Frame/Frame.h"

// Needs a model, an eye, a target and a light to show anything.
extern const FrClass Ctl3dModelProc;

FR_MESSAGE(64, Ctl3dModelEyeMsg, Vec3 eye;);

struct Ctl3dModelLight
{
    Vec3 direction;
    uint32_t color;
    float intensity;
    uint32_t secondColor;
    float secondIntensity;     // with both 0 there is no light, and nothing is seen
};
FR_MESSAGE_LIKE(65, Ctl3dModelLightMsg, Ctl3dModelLight);

FR_MESSAGE(67, Ctl3dModelMsg, FileId model;);
FR_MESSAGE(68, Ctl3dModelSequenceMsg, uint32_t sequence; uint32_t playFlags;);
FR_MESSAGE(69, Ctl3dModelTargetMsg, Vec3 target;);
FR_MESSAGE(70, Ctl3dModelGetMsg, HModel model;);

// The parameter is a CtlDragModel.
extern const FrClass CtlDragModelProc;

struct CtlDragModel
{
    HGrModel model = nullptr;     // the frame keeps it alive
};
FR_MESSAGE_LIKE(64, CtlDragModelMsg, CtlDragModel);
