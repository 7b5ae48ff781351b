#pragma once

// Rewrites the textures of a list at smaller sizes, once, for machines whose video card has little memory.
// Each line of the list names a width, a height and a file: "256 256 Textures\hull.tga". The file is replaced
// by its mip level of that size. A size that halving doesn't reach leaves the file alone.
//
// A card with 200 MB or more gets nothing done. Where the card doesn't tell how much it has, or to overrule
// it, set the environment variable VIDEO_MEMORY_MB to a whole number:
//
//     VIDEO_MEMORY_MB=128 ./OLTextureCompresser list.txt
int TextureToolMain(int count, char** arguments);

enum TextureToolExit {
    ToolDone = 0,
    ToolNoList = -1,
    ToolListMissing = -2,
    ToolMemoryUnknown = -3,
    ToolTextureFailed = -5,
    ToolUnknownFile = -6
};
