// For tests of whole models: files beside the archive, and a device to draw them.
#pragma once

#include "Core/TestDevice.h"
#include "Model/MdlInt.h"
#include "ModelFile.h"
#include "Support/TestRoot.h"

class SavedModels : public testing::Test
{
protected:
    ~SavedModels() override { ModelDataFlush(); }

    std::u16string Save(const std::string& name, const SkeletonFile& skeleton, const GeometryFile& geometry = {},
                        const std::vector<std::u16string>& attachedModels = {},
                        const std::vector<std::u16string>& materials = {})
    {
        ChunkedFile file(skeleton, geometry);
        if (!attachedModels.empty())
            file.Add(MDL_ATTACHED_MODELS, NamesChunk(attachedModels));
        if (!materials.empty())
            file.Add(MDL_BINARY_MATERIALS, NamesChunk(materials));
        m_root.Write(name, file.Save());
        return u"C:\\" + std::u16string(name.begin(), name.end());
    }
    static Owned<HModel> Create(const std::u16string& name)
    {
        return Owned<HModel>(ModelCreateDefault(name.c_str(), {1, 2, 3}));
    }

    TestDevice m_device;
    TestRoot m_root;
};
