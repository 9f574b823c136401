#include "Model/MdlInt.h"
#include "Model/ModelArriving.h"

#include <algorithm>

namespace
{
constexpr size_t MOST_KEPT = 32;

// A file that somebody will need soon. Its stream is open until it has arrived; then an instance that nobody sees keeps the
// data.
struct Preload
{
    FileId id;
    Owned<HFile> file;
    Owned<HModel> model;
};

// The one that was asked for last comes last.
std::vector<Preload>& Preloads()
{
    static std::vector<Preload>& preloads = *new std::vector<Preload>;
    return preloads;
}

// Waits for the file. A damaged one is expanded anew when the model is created.
void Create(Preload& preload)
{
    const FileContent content(std::move(preload.file));
    if (!content.Bytes().empty() || FileArchiveFindStream(nullptr, preload.id, MDL_STREAM_COMPACT))
        preload.model.reset(ModelCreateDefault(preload.id, {}));
}
void CreateIfArrived(Preload& preload)
{
    if (preload.file && FileIsReadComplete(preload.file.get()))
        Create(preload);
}

// What arrived without any data has neither.
bool IsUseless(const Preload& preload)
{
    return !preload.file && !preload.model;
}
}

bool ModelPreload(const FileRef& file)
{
    if (file.id == FILE_ID_NONE)
        return true;
    std::vector<Preload>& preloads = Preloads();
    if (const auto known = std::ranges::find(preloads, file.id, &Preload::id); known != preloads.end())
    {
        // Who asks again needs it now: an arrow that comes later is never seen.
        std::rotate(known, known + 1, preloads.end());
        if (preloads.back().file)
            Create(preloads.back());
    }
    else
    {
        if (ModelFileCacheFind(MdlKind::GEOMETRY, file) ||
            !FileArchiveFindStream(nullptr, file.id, MDL_STREAM_BLOATED_MODEL))
            return true;
        preloads.push_back({file.id, Owned<HFile>(ModelFileRebloat(file, MdlMissing::LEAVE)), nullptr});
        CreateIfArrived(preloads.back());
    }
    return preloads.back().model != nullptr;
}

HFile ModelOpenFile(const FileRef& file)
{
    return ModelFileRebloat(file, MdlMissing::LEAVE);
}

void ModelPreloadUpdate()
{
    std::vector<Preload>& preloads = Preloads();
    for (Preload& preload : preloads)
        CreateIfArrived(preload);
    std::erase_if(preloads, IsUseless);

    size_t tooMany = preloads.size() > MOST_KEPT ? preloads.size() - MOST_KEPT : 0;
    std::erase_if(preloads, [&tooMany](const Preload& preload) { return tooMany > 0 && preload.model && tooMany--; });
}

void ModelPreloadRelease()
{
    Preloads().clear();
}
