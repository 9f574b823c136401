#include "Graphics/Core/DdiRecorder.h"

#include "Base/Error/Check.h"
#include "Graphics/Core/GrFvf.h"

#include <algorithm>

namespace
{
// Entries have no context, so there can be only one recorder.
constinit DdiRecorder* s_recorder = nullptr;

bool BelongsToBatch(DdiOp op)
{
    return op == DdiOp::TEXTURE_SET || op == DdiOp::MATERIAL || op == DdiOp::DRAW_DYNASET || op == DdiOp::DRAW_GEOSET;
}
}

DdiRecorder::DdiRecorder(GrApi api) : m_api(api), m_former(DdiSetLayer(api, Execute))
{
    ED_CHECK(!s_recorder);
    s_recorder = this;
}

DdiRecorder::~DdiRecorder()
{
    DdiSetLayer(m_api, m_former);
    s_recorder = nullptr;
}

std::vector<DdiRecorder::Packet> DdiRecorder::Take(DdiOp op)
{
    std::vector<Packet> packets = Take();
    std::erase_if(packets, [op](const Packet& packet) { return packet.Op() != op; });
    return packets;
}

DdiResult DdiRecorder::Execute(uint32_t device, uint32_t byteCount, const void* packets)
{
    DdiRecorder& recorder = *s_recorder;
    ++recorder.m_submissions;
    recorder.m_batchEnd = 0;

    const auto* bytes = static_cast<const uint8_t*>(packets);
    DdiResult worst = DdiResult::OK;
    for (size_t at = 0; at < byteCount;)
    {
        const auto& packet = *reinterpret_cast<const DdiPacket*>(bytes + at);
        const bool fits = byteCount - at >= sizeof(DdiPacket) && packet.size >= sizeof(DdiPacket) &&
                          packet.size % DDI_PACKET_ALIGN == 0 && packet.size <= byteCount - at;
        if (!ED_CHECK(fits))
            return DdiResult::FAILED;

        if (recorder.m_batchEnd <= at)
            recorder.m_batchEnd = 0;
        if (packet.op == DdiOp::DRAW_BATCH)
            recorder.m_batchEnd = at + DdiAs<DdiDrawBatch>(packet).totalSize;
        else
            ED_CHECK(BelongsToBatch(packet.op) == (recorder.m_batchEnd != 0));
        ED_CHECK(recorder.m_batchEnd <= byteCount);

        if (const DdiResult result = recorder.Run(device, packet); result != DdiResult::OK)
            worst = result;
        at += packet.size;
    }
    return worst;
}

DdiResult DdiRecorder::Run(uint32_t device, const DdiPacket& packet)
{
    if (keepsPackets)
    {
        Packet copy{device, m_submissions, std::vector<uint64_t>(packet.size / sizeof(uint64_t))};
        std::memcpy(copy.words.data(), &packet, packet.size);
        m_packets.push_back(std::move(copy));
    }

    switch (packet.op)
    {
    case DdiOp::CREATE_DEVICE:
        m_callbacks = DdiAs<DdiCreateDevice>(packet).callbacks;
        break;
    case DdiOp::ENUMERATE:
        // Good enough for the core to choose this API.
        if (uint32_t* caps = DdiAs<DdiEnumerate>(packet).caps)
            *caps = DDI_CAP_VERTEX_SHADERS;
        break;
    case DdiOp::CAPTURE:
    {
        // Nothing was drawn, so there is nothing to read back.
        const auto& capture = DdiAs<DdiCapture>(packet);
        if (!answer)
            capture.proc(capture, nullptr, capture.format, 0, 0, 0);
        break;
    }
    case DdiOp::DRAW_DYNASET:
    case DdiOp::DRAW_GEOSET:
        if (keepsPackets && m_callbacks)
            ReadDraw(packet);
        break;
    default:
        break;
    }
    return answer ? answer(device, packet) : DdiResult::OK;
}

// Asks for all that the part is drawn from.
void DdiRecorder::ReadDraw(const DdiPacket& packet)
{
    const auto& part = static_cast<const DdiDrawPart&>(packet);
    const DdiCallbacks& core = *m_callbacks;
    if (!core.idExists(GR_ID_MODEL, part.model))
        return;

    core.modelGetId(part.model);
    ED_CHECK(core.modelGetTransforms(part.model, part.part));
    if (part.view != GR_ID_NONE)
    {
        DdiViewMatrices matrices;
        core.viewGetMatrices(part.view, matrices);
    }

    if (packet.op == DdiOp::DRAW_GEOSET)
    {
        const DdiGeosetIndices indices = core.geosetGetIndices(part.geometry);
        const DdiGeosetVertices vertices = core.geosetGetVertices(part.vertices);
        ED_CHECK(indices.vertexCount <= vertices.vertexCount);
        ED_CHECK(std::all_of(indices.indices, indices.indices + indices.indexCount,
                             [&](uint16_t index) { return index < indices.vertexCount; }));
        return;
    }

    DdiDynamicOutput output = {};
    output.vertexCount = core.dynamicGetVertexCount(part.geometry);
    output.format = core.dynamicGetVertexFormat(part.geometry);
    output.indexCount = core.dynamicGetIndexCount(part.geometry);
    output.matrices = core.modelGetTransforms(part.model, part.part);
    std::vector<uint8_t> vertices(output.vertexCount * size_t(GrFvfGetSize(output.format)));
    std::vector<uint16_t> indices(output.indexCount);
    output.vertices = vertices.data();
    output.indices = indices.data();
    core.dynamicOutputVertices(part.geometry, part.view, output);
    ED_CHECK(std::all_of(indices.begin(), indices.end(), [&](uint16_t index) { return index < output.vertexCount; }));
}
