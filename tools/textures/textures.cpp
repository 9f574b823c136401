// Paints the textures of sky, ground, water and of what lies around people, in the form that the archive's textures have:
//
//     textures DATA FOLDER     a file for each, named by its id

#include "Agents.h"
#include "Ground.h"
#include "Sky.h"
#include "Water.h"

#include <cstdio>

int main(int argc, char** argv)
{
    if (argc != 3 || argv[1][0] == '-')
    {
        std::fputs("textures DATA FOLDER     writes the textures of the world, named by their file ids; DATA has the\n"
                   "                         palette\n",
                   stderr);
        return 2;
    }
    Palette palette;
    if (!palette.Load(std::string(argv[1]) + "/palette.txt"))
    {
        std::fputs("textures: the palette can't be read\n", stderr);
        return 1;
    }
    const std::string folder = argv[2];
    return MakeSkies(palette, folder) && MakeGroundTextures(palette, folder) && MakeWaterTextures(palette, folder) &&
                   MakeAgentTextures(palette, folder)
               ? 0
               : 1;
}
