#include "Model/MdlData.h"

#include "Base/rtl/Time.h"
#include "Model/MdlInt.h"

namespace
{
constexpr TimeMs KEPT_UNUSED = 1000;
}

// Records without a reference, the one that is due first in front.
struct MdlUnusedRecords
{
    List<MdlRecord, &MdlRecord::m_unused> list;

    // Ending one may let go of others, which then come last.
    void EndUntil(TimeMs now)
    {
        while (MdlRecord* first = list.First())
        {
            if (TimeDiff(now, first->m_due) < 0)
                return;
            delete first;
        }
    }
    void EndAll()
    {
        while (MdlRecord* first = list.First())
            delete first;
    }

    static MdlUnusedRecords& Get()
    {
        static MdlUnusedRecords& records = *new MdlUnusedRecords;     // outlives all handles
        return records;
    }
};

void ModelDataAddRef(MdlRecord& record)
{
    record.m_unused.Unlink();
    ++record.m_references;
}

void ModelDataRelease(MdlRecord& record, bool endsNow)
{
    if (!ED_CHECK(record.m_references > 0) || --record.m_references > 0)
        return;
    if (endsNow)
    {
        delete &record;
        return;
    }
    record.m_due = TimeGetMs() + KEPT_UNUSED;
    MdlUnusedRecords::Get().list.Append(record);
}

void ModelDataExpire()
{
    MdlUnusedRecords::Get().EndUntil(TimeGetMs());
}

void ModelDataFlush()
{
    MdlUnusedRecords::Get().EndAll();
    ModelMaterialSetsFreeReleased();
    ModelEffectsClear();
    ModelMaterialDefaultsFree();
}

MdlSkeleton::MdlSkeleton(const FileRef& file)
    : MdlRecord(MdlKind::SKELETON, file), content(std::make_shared<MdlSkeletonContent>())
{
}

MdlGeometry::MdlGeometry(const FileRef& file)
    : MdlRecord(MdlKind::GEOMETRY, file), content(std::make_shared<MdlGeometryContent>())
{
}

MdlGeometry::~MdlGeometry() = default;

void MdlGeometry::SetContent(std::shared_ptr<const MdlGeometryContent> newContent)
{
    collision.clear();
    parts.reset();
    textures.reset();
    materialSets.clear();
    diagnostics.reset();
    content = std::move(newContent);
}
