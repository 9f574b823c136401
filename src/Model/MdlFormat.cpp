#include "Model/MdlFormat.h"

#include "Base/Error/Check.h"

#include <cstring>

namespace
{
constexpr uint32_t BINARY_CONSTANT_SIZE = 8;
constexpr uint32_t BINARY_TRANSFORM_SIZE = 8;

uint32_t ReadCount(std::span<const uint8_t> bytes, uint8_t at, uint8_t size)
{
    ByteReader in(bytes);
    in.Skip(at);
    return size == 1 ? in.U8() : size == 2 ? in.U16() : in.U32();
}
}

uint32_t MdlGetSectionCount(const MdlSection& section, std::span<const uint8_t> header)
{
    return ReadCount(header, section.countAt, section.countSize);
}

bool MdlSetSectionCount(const MdlSection& section, std::span<uint8_t> header, uint32_t count)
{
    if (section.countSize < sizeof count && count >> (8 * section.countSize))
        return false;
    if (!ED_CHECK(section.countAt + section.countSize <= header.size()))
        return false;
    std::memcpy(header.data() + section.countAt, &count, section.countSize);
    return true;
}

std::span<const uint8_t> MdlTakeRecords(ByteReader& in, const MdlShape& shape, uint32_t count)
{
    if (!shape.elements[0].size)
        return in.Bytes(uint64_t{count} * shape.head);

    ByteReader ahead = in;
    for (uint32_t i = 0; i < count && !ahead.HasFailed(); ++i)
    {
        const std::span<const uint8_t> head = ahead.Bytes(shape.head);
        if (head.empty())
            break;
        for (const MdlShape::Elements& elements : shape.elements)
            if (elements.size)
                ahead.Skip(uint64_t{ReadCount(head, elements.countAt, elements.countSize)} * elements.size);
    }
    if (ahead.HasFailed())
    {
        in.Fail();
        return {};
    }
    return in.Bytes(ahead.Position() - in.Position());
}

std::span<const uint8_t> MdlTakeSection(ByteReader& in, const MdlSection& section, uint32_t count)
{
    ByteReader ahead = in;
    if (count > section.most)
        ahead.Fail();
    MdlTakeRecords(ahead, section.record, count);
    if (section.block.head)
        MdlTakeRecords(ahead, section.block, count);
    if (ahead.HasFailed())
    {
        in.Fail();
        return {};
    }
    return in.Bytes(ahead.Position() - in.Position());
}

std::span<const uint8_t> MdlTakeMaterials(ByteReader& in, const MdlGeometryHeader& header)
{
    const uint32_t stageSize = header.hasSlots ? 10 : 9;
    return in.Bytes(header.materialCount * sizeof(MdlFileMaterial) + header.stageCount * stageSize);
}

std::span<const uint8_t> MdlTakeBinaryMaterials(ByteReader& in, const MdlGeometryHeader& header)
{
    const uint32_t stageSize = header.hasSlots ? 4 : 3;
    ByteReader ahead = in;
    ahead.Skip(header.binaryMaterialCount * sizeof(MdlFileBinaryMaterial) + header.binaryStageCount * stageSize +
               header.constantCount * BINARY_CONSTANT_SIZE);
    for (uint32_t name = 0; name < header.constantCount && !ahead.HasFailed(); ++name)
        while (ahead.U8() != 0)
        {
        }
    ahead.Skip(header.binaryTransformCount * BINARY_TRANSFORM_SIZE);
    if (ahead.HasFailed())
    {
        in.Fail();
        return {};
    }
    return in.Bytes(ahead.Position() - in.Position());
}

MdlSkeletonSections MdlSplitSkeleton(std::span<const uint8_t> chunk)
{
    MdlSkeletonSections sections;
    ByteReader in(chunk);
    if (const uint32_t version = in.U32(); in.HasFailed() || version != MDL_VERSION)
        return {MDL_WRONG_VERSION, {}, {}};
    if (chunk.size() < sizeof sections.header)
        return {MDL_CUT_OFF, {}, {}};

    const std::span<const uint8_t> header = chunk.first(sizeof sections.header);
    std::memcpy(&sections.header, header.data(), header.size());
    in = ByteReader(chunk);
    in.Skip(header.size());
    for (size_t i = 0; i < MDL_SKELETON_TABLE.size(); ++i)
    {
        const MdlSection& section = MDL_SKELETON_TABLE[i];
        sections.bytes[i] = MdlTakeSection(in, section, MdlGetSectionCount(section, header));
        if (in.HasFailed())
        {
            sections.result = section.failure;
            return sections;
        }
    }
    if (!in.AtEnd())
        sections.result = MDL_BYTES_LEFT;
    return sections;
}
