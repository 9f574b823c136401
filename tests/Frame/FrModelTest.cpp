#include "Ui/Frame/FrModel.h"

#include "Core/TestModel.h"
#include "Support/TestRoot.h"

namespace
{
const HandleObject* ObjectOf(const Owned<HGrMaterial>& material)
{
    return HandleGetRecObject(HandleToRec(material.get()), HANDLE_ANY_KEY);
}
}

// One texture is loaded however its name is written, and materials that are alike are one object.
TEST(FrModel, TexturesAreSharedByName)
{
    const TestDevice device;
    const TestRoot root;
    const Owned<HGrMaterial> lower = FrModelTextureMaterial({u"C:\\panel.tga", {32, 32}});
    EXPECT_EQ(ObjectOf(lower), ObjectOf(FrModelTextureMaterial({u"C:\\PANEL.tga", {32, 32}})));
    EXPECT_NE(ObjectOf(lower), ObjectOf(FrModelTextureMaterial({u"C:\\other.tga", {32, 32}})));
    EXPECT_NE(ObjectOf(lower), ObjectOf(FrModelTextureMaterial({u"C:\\panel.tga", {32, 32}, GR_OP_MULTIPLY})));
    FrModelFlushTextureCache();
    EXPECT_TRUE(FrModelTextureQuad({0, 0, 10, 10}, {u"C:\\panel.tga", {32, 32}}, {0, 0, 8, 8}));
    FrModelFlushTextureCache();
}
