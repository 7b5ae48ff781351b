/*
 * Loads a picture file into a TextureImage and logs how it went. LoadFile gets the bytes, Read
 * picks a reader by the extension alone and Assign checks the mipmaps before it takes the picture
 * over. A failure at any of these steps calls Init and returns false.
 */
#include "engine/core/file_trouble.h"
#include "engine/render/image_readers.h"
#include "engine/render/load_log.h"
#include "engine/render/texture_image.h"
#include "platform/files.h"

#include <algorithm>

namespace {

constexpr struct {
    std::string_view extension;
    ImageFileType type;
} Extensions[] = {
    {"BMP", ImageFileBMP},  {"DIB", ImageFileBMP},  {"TGA", ImageFileTGA},   {"JPG", ImageFileJPEG},
    {"JPE", ImageFileJPEG}, {"JIF", ImageFileJPEG}, {"JPEG", ImageFileJPEG}, {"JFIF", ImageFileJPEG},
    {"TXB", ImageFileTXB},  {"DDS", ImageFileDDS},
};

bool ReadPicture(std::string_view file, ImageFileType type, TextureImage& image) {
    const ByteReader reader(file);
    switch (type) {
    case ImageFileBMP:
        return ReadBmpImage(reader, image);
    case ImageFileTGA:
        return ReadTgaImage(reader, image);
    case ImageFileJPEG:
        return ReadJpegImage(reader, image);
    case ImageFileTXB:
        return ReadTxbImage(reader, image);
    // DDS is a known type but has no reader here, so it ends as a bad file, like an unknown
    // extension.
    default:
        return false;
    }
}

std::string LoadLine(const char* path) { return std::string("[LOAD TEXTURE] Load: ") + path + "\n"; }

} // namespace

ImageFileType GetImageFileType(const char* path) {
    std::string extension = path;
    // "a/b.txb" leaves "txb". Without a dot the search gives npos, and npos + 1 wraps to 0, so
    // nothing is erased.
    extension.erase(0, extension.find_last_of('.') + 1); // no dot: all of it
    for (char& letter : extension)
        letter = letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter;
    const auto* found = std::find_if(std::begin(Extensions), std::end(Extensions),
                                     [&](const auto& known) { return known.extension == extension; });
    return found == std::end(Extensions) ? ImageFileOther : found->type;
}

bool TextureImage::LoadFile(const char* newPath) {
    const std::optional<std::string> file = ReadWholeFile(newPath);
    if (file)
        return Read(*file, newPath);
    Init(newPath);
    NoteMissingFile(newPath);
    LogText(LoadLine(newPath) + "[LOAD TEXTURE] Error: Can not open file\n");
    return false;
}

bool TextureImage::Read(std::string_view file, const char* newPath) {
    LogText(LoadLine(newPath));
    // The reader fills a local picture, so a file that fails halfway leaves none of its pixels in
    // this object.
    TextureImage picture;
    if (!ReadPicture(file, GetImageFileType(newPath), picture)) {
        Init(newPath);
        LogText("[LOAD TEXTURE] Error: Bad File\n");
        return false;
    }
    // Has to be set before Assign, which uses the source's path when it refuses the picture.
    picture.path = newPath;
    return Assign(std::move(picture));
}

bool TextureImage::Assign(TextureImage source) {
    if (source.mipCount > FullMipCount(source.width, source.height)) {
        Init(source.path.c_str());
        LogText("[LOAD TEXTURE] Error: Wrong mipmap level\n");
        return false;
    }
    *this = std::move(source);
    // Reads the members, because source has been moved from by now.
    LogText("[LOAD TEXTURE] Done: " + std::to_string(width) + "x" + std::to_string(height) + "\n");
    return true;
}
