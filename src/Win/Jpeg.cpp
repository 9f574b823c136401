#include "Win/Jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>

namespace
{
// The library ends the process when something fails, unless it is led out by a jump.
struct ErrorExit
{
    jpeg_error_mgr errors;
    std::jmp_buf out;
};

void LeaveOnError(j_common_ptr info)
{
    std::longjmp(reinterpret_cast<ErrorExit*>(info->err)->out, 1);
}

void KeepQuiet(j_common_ptr)
{
}
}

bool PlatJpegEncode(const uint8_t* pixels, uint32_t width, uint32_t height, size_t pitch, int quality,
                    PlatJpegTake take, void* context)
{
    ErrorExit error = {};
    jpeg_compress_struct info = {};
    unsigned char* volatile file = nullptr;
    unsigned long fileBytes = 0;
    info.err = jpeg_std_error(&error.errors);
    error.errors.error_exit = LeaveOnError;
    error.errors.output_message = KeepQuiet;
    if (setjmp(error.out))
    {
        jpeg_destroy_compress(&info);
        std::free(file);
        return false;
    }

    jpeg_create_compress(&info);
    jpeg_mem_dest(&info, const_cast<unsigned char**>(&file), &fileBytes);
    info.image_width = width;
    info.image_height = height;
    info.input_components = 4;
    info.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    // Colours as fine as brightness: texts on screenshots stay readable.
    info.comp_info[0].h_samp_factor = 1;
    info.comp_info[0].v_samp_factor = 1;
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < height)
    {
        auto row = const_cast<JSAMPROW>(pixels + info.next_scanline * pitch);
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    take(context, file, fileBytes);
    std::free(file);
    return true;
}
