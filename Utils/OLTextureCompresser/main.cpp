/*
 * Starts the texture tool and hands back its exit code.
 */
#include "Utils/OLTextureCompresser/texture_tool.h"

int main(int count, char** arguments) { return TextureToolMain(count, arguments); }
