#include "Fuzz/Fuzz.h"

#include "Fuzz/FuzzArchive.h"
#include "Fuzz/FuzzScreen.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlInt.h"

namespace
{
void Show(const FuzzScreen& screen, std::span<const uint8_t> file)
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
    static const FuzzArchive s_archive;
    static FuzzScreen& screen = *new FuzzScreen;
    ModelSetCacheHold(true);
    Show(screen, input);
    Show(screen, ModelExpand(input, u"fuzz", nullptr).model);
    ModelDataFlush();
    screen.recorder.Take();
}
