/*
 * Compresses 32-bit pixels into a JPEG in memory with libjpeg. PlatJpegEncode holds the compressor
 * and the output pointers, and Encode makes the library calls that may fail. An error inside them
 * comes back through longjmp as false, and the caller then gets an empty vector.
 */
#include "Platform/PlatJpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>  // needs <cstdio> before it

namespace {

struct ErrorManager {
    // Must stay the first member: the library hands LeaveEncoder a pointer to base, which is cast
    // back to the whole ErrorManager.
    jpeg_error_mgr base;
    std::jmp_buf onError;
};

// The library would end the program.
[[noreturn]] void LeaveEncoder(j_common_ptr info) {
    std::longjmp(reinterpret_cast<ErrorManager*>(info->err)->onError, 1);
}

// Nothing in here may have a destructor: an error jumps out.
bool Encode(jpeg_compress_struct& info, const u32* pixels, u32 width, u32 height, u32 quality, unsigned char** file,
            unsigned long* bytes) {
    ErrorManager errors;
    info.err = jpeg_std_error(&errors.base);
    errors.base.error_exit = LeaveEncoder;
    errors.base.output_message = [](j_common_ptr) {};
    if (setjmp(errors.onError)) return false;
    jpeg_create_compress(&info);
    jpeg_mem_dest(&info, file, bytes);
    info.image_width = width;
    info.image_height = height;
    info.input_components = 4;
    // On a little-endian machine the word 0x00FF8040 lies in memory as 40 80 FF 00: blue, green,
    // red and a byte to skip.
    info.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, static_cast<int>(quality), TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < height) {
        const u32* pixelRow = pixels + std::size_t{info.next_scanline} * width;
        JSAMPROW row = reinterpret_cast<JSAMPROW>(const_cast<u32*>(pixelRow));
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    return true;
}

}  // namespace

std::vector<u8> PlatJpegEncode(const u32* pixels, u32 width, u32 height, u32 quality) {
    // Zeroed, so that jpeg_destroy_compress finds nothing to release if jpeg_create_compress
    // itself failed.
    jpeg_compress_struct info = {};
    unsigned char* file = nullptr;
    unsigned long bytes = 0;
    std::vector<u8> answer;
    if (Encode(info, pixels, width, height, quality, &file, &bytes)) answer.assign(file, file + bytes);
    jpeg_destroy_compress(&info);
    std::free(file);
    return answer;
}
