#include "Fuzz/Fuzz.h"

#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlInt.h"

namespace
{
struct Screen
{
    Screen()
    {
        device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
        GrDeviceSelectSettingBank(device, GrBank::WINDOWED);
        GrDeviceApplySettings(device);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 1.5f, 1000);
    }

    DdiRecorder recorder;
    HGrDevice device;
};

void Show(const Screen& screen, std::span<const uint8_t> file)
{
    const MdlSkeletonRef skeleton(new MdlSkeleton(u"C:\\fuzz.mdl"));
    const MdlGeometryRef geometry(new MdlGeometry(u"C:\\fuzz.mdl"));
    MdlReadFile(file, skeleton->File(), skeleton.Get(), geometry.Get());
    if (skeleton->content->isCompositeBase)
    {
        MdlCombined combined = ModelCombineGeometries(*skeleton, std::array{geometry, geometry}, {}, false, {});
        skeleton->content = std::move(combined.skeleton);
        geometry->SetContent(std::move(combined.geometry));
    }
    const Owned<HModel> model(MdlCreate(*geometry, *skeleton, {}, MODEL_READY_AT_ONCE, {}));
    for (uint32_t frame = 0; frame < 2; ++frame)
    {
        std::vector<HGrModel> list;
        ModelAdvanceTime(0.1f);
        ModelAnimate(model.get(), &list, 0.1f);
        GrModelBindCurrentViewMany(list);
        GrDeviceRenderModels(screen.device, list);
        GrDeviceEndFrame(screen.device);
    }
    float distance = 1000;
    ModelIntersectRay(model.get(), {}, {0, 0, 1}, 0, distance);
}
}

// The input is a model's file, compact or expanded. It is loaded, built and drawn, whatever it says.
void FuzzOne(std::span<const uint8_t> input)
{
    static Screen& screen = *new Screen;
    ModelSetCacheHold(true);
    Show(screen, input);
    Show(screen, ModelExpand(input, u"fuzz", nullptr).model);
    ModelDataFlush();
    screen.recorder.Take();
}
