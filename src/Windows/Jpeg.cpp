#include "Win/Jpeg.h"

#include "Win/Com.h"

// clang-format off
#include "Win/HeadersBegin.h"
#include <wincodec.h>
#include "Win/HeadersEnd.h"
// clang-format on

namespace
{
// Colours as fine as brightness: texts on screenshots stay readable.
bool SetQuality(IPropertyBag2& options, int quality)
{
    WCHAR qualityName[] = u"ImageQuality", samplingName[] = u"JpegYCrCbSubsampling";
    PROPBAG2 names[2] = {};
    names[0].pstrName = qualityName;
    names[1].pstrName = samplingName;
    VARIANT values[2] = {};
    values[0].vt = VT_R4;
    values[0].fltVal = static_cast<float>(quality) / 100;
    values[1].vt = VT_UI1;
    values[1].bVal = WICJpegYCrCbSubsampling444;
    return SUCCEEDED(options.Write(2, names, values)) || SUCCEEDED(options.Write(1, names, values));
}

bool WriteRows(IWICBitmapFrameEncode& frame, const uint8_t* pixels, uint32_t width, uint32_t height, size_t pitch)
{
    constexpr UINT BYTES = 3;
    std::vector<uint8_t> row(size_t{width} * BYTES);
    for (uint32_t y = 0; y < height; ++y)
    {
        for (uint32_t x = 0; x < width; ++x)
            std::copy_n(pixels + y * pitch + x * 4, BYTES, row.data() + x * BYTES);
        const auto size = static_cast<UINT>(row.size());
        if (FAILED(frame.WritePixels(1, size, size, row.data())))
            return false;
    }
    return true;
}
}

bool PlatJpegEncode(const uint8_t* pixels, uint32_t width, uint32_t height, size_t pitch, int quality,
                    PlatJpegTake take, void* context)
{
    void* created = nullptr;
    CoInitialize(nullptr);
    if (FAILED(CoCreateInstance(CLSID_WICImagingFactory, nullptr, CLSCTX_INPROC_SERVER, __uuidof(IWICImagingFactory),
                                &created)))
        return false;
    const Com<IWICImagingFactory> factory(static_cast<IWICImagingFactory*>(created));
    IStream* newStream = nullptr;
    IWICBitmapEncoder* newEncoder = nullptr;
    if (FAILED(CreateStreamOnHGlobal(nullptr, TRUE, &newStream)))
        return false;
    const Com<IStream> stream(newStream);
    if (FAILED(factory->CreateEncoder(GUID_ContainerFormatJpeg, nullptr, &newEncoder)))
        return false;
    const Com<IWICBitmapEncoder> encoder(newEncoder);

    IWICBitmapFrameEncode* newFrame = nullptr;
    IPropertyBag2* newOptions = nullptr;
    if (FAILED(encoder->Initialize(stream.get(), WICBitmapEncoderNoCache)) ||
        FAILED(encoder->CreateNewFrame(&newFrame, &newOptions)))
        return false;
    const Com<IWICBitmapFrameEncode> frame(newFrame);
    const Com<IPropertyBag2> options(newOptions);
    WICPixelFormatGUID format = GUID_WICPixelFormat24bppBGR;
    if (!SetQuality(*options, quality) || FAILED(frame->Initialize(options.get())) ||
        FAILED(frame->SetSize(width, height)) || FAILED(frame->SetPixelFormat(&format)) ||
        format != GUID_WICPixelFormat24bppBGR || !WriteRows(*frame, pixels, width, height, pitch) ||
        FAILED(frame->Commit()) || FAILED(encoder->Commit()))
        return false;

    HGLOBAL memory = nullptr;
    STATSTG state = {};
    if (FAILED(GetHGlobalFromStream(stream.get(), &memory)) || FAILED(stream->Stat(&state, STATFLAG_NONAME)))
        return false;
    take(context, static_cast<const uint8_t*>(GlobalLock(memory)), static_cast<size_t>(state.cbSize.QuadPart));
    GlobalUnlock(memory);
    return true;
}
