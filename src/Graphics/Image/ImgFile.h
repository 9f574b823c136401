// Image files: for each kind a probe that tells whether bytes are such a file and what it holds, a decoder, a writer.
//
// Files are outside data. A probe refuses what it doesn't know, and sizes that the file can't fill; its decoder then
// reads damaged data without harm and answers false when too much is missing. A view that a probe filled has format,
// size and level count; its owner adds the levels, and the palette for P 8.
#pragma once

#include "Base/rtl/Array.h"
#include "Graphics/Image/ImgBlt.h"

#include <span>

using ImgFileBytes = std::span<const uint8_t>;
using ImgFileProbe = bool (*)(ImgFileBytes file, ImgView& image);
using ImgFileDecode = bool (*)(ImgFileBytes file, const ImgView& image, uint32_t* palette);
using ImgFileWrite = bool (*)(const ImgView& image, Array<uint8_t>& out);

// The archive's texture containers, see ImgAtex.h.
bool ImgAtexProbe(ImgFileBytes file, ImgView& image);
bool ImgAtexDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette);
bool ImgAtexWriteAtex(const ImgView& image, Array<uint8_t>& out);
bool ImgAtexWriteAttx(const ImgView& image, Array<uint8_t>& out);

// DirectDraw surfaces. Cube maps are told apart from flat images; a cube has six images of one size.
enum class ImgDdsKind
{
    FLAT,
    VOLUME,
    CUBE
};
bool ImgDdsProbeKind(ImgFileBytes file, ImgView& image, ImgDdsKind& kind);
bool ImgDdsProbe(ImgFileBytes file, ImgView& image);
bool ImgDdsDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette);
bool ImgDdsDecodeCube(ImgFileBytes file, const ImgView& image, uint8_t*** faces);
bool ImgDdsWrite(const ImgView& image, Array<uint8_t>& out);

// The bare pixels of one level.
bool ImgRawWrite(const ImgView& image, Array<uint8_t>& out);

bool ImgBmpProbe(ImgFileBytes file, ImgView& image);
bool ImgBmpDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette);
bool ImgBmpWritePlain(const ImgView& image, Array<uint8_t>& out);
bool ImgBmpWriteRle(const ImgView& image, Array<uint8_t>& out);

// Several PCX files in one, each a level of the image.
bool ImgDcxProbe(ImgFileBytes file, ImgView& image);
bool ImgDcxDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette);
bool ImgDcxWrite(const ImgView& image, Array<uint8_t>& out);

bool ImgPcxProbe(ImgFileBytes file, ImgView& image);
bool ImgPcxDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette);
bool ImgPcxWrite(const ImgView& image, Array<uint8_t>& out);

bool ImgPsdProbe(ImgFileBytes file, ImgView& image);
bool ImgPsdDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette);
bool ImgPsdWrite(const ImgView& image, Array<uint8_t>& out);

bool ImgTgaProbe(ImgFileBytes file, ImgView& image);
bool ImgTgaDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette);
bool ImgTgaWrite(const ImgView& image, Array<uint8_t>& out);

// Written only, from XRGB 8888.
bool ImgJpegSave(const ImgView& image, Array<uint8_t>& out);
