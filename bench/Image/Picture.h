// Pictures for the benchmarks, made by ImageMagick: a photograph, a gradient, text, and a photograph with holes.
#pragma once

#include "Graphics/Image/ImgFmt.h"

#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

struct Picture
{
    const char* name;
    ImgSize size;
    std::vector<uint32_t> pixels;     // ARGB 8888
};

inline Picture MakePicture(const char* name, ImgSize size, const std::string& drawing)
{
    Picture picture = {name, size, std::vector<uint32_t>(size_t{size.width} * size.height)};
    const std::string command = "convert -size " + std::to_string(size.width) + "x" + std::to_string(size.height) +
                                " " + drawing + " -depth 8 bgra:-";
    FILE* pipe = popen(command.c_str(), "r");
    const size_t read = pipe ? fread(picture.pixels.data(), sizeof(uint32_t), picture.pixels.size(), pipe) : 0;
    if (pipe)
        pclose(pipe);
    if (read != picture.pixels.size())
    {
        std::fprintf(stderr, "The benchmark needs ImageMagick: %s\n", command.c_str());
        std::exit(1);
    }
    return picture;
}

// The photograph is small and repeated; its sides are no multiples of 4, so that the repeats fall into other blocks.
inline std::vector<Picture> MakePictures(ImgSize size = {512, 512})
{
    return {
        MakePicture("photograph", size, "tile:rose:"),
        MakePicture("gradient", size, "gradient:'#3060f0'-'#f0d020'"),
        MakePicture("text", size,
                    "xc:'#102030' -fill '#f0e0c0' -font DejaVu-Sans -pointsize 14 "
                    "-annotate +4+16 \"$(seq -f '%g. The quick brown fox jumps over the lazy dog' 1 40)\""),
        MakePicture("alpha", size, "tile:rose: -alpha set -channel A -fx '0.5+0.5*sin(i/9)*cos(j/7)' +channel"),
    };
}
