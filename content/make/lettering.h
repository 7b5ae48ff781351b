#pragma once

#include "content/make/painter.h"
#include "content/make/steps.h"

#include <memory>
#include <string>
#include <vector>

// Writes with an installed font into pictures.
class Lettering {
public:
    Lettering(const std::string& fontFile, int pixels);
    ~Lettering();

    // From the left end of the base line on, with so many pixels more between the letters. Gives the end.
    float Write(Canvas& canvas, float x, float baseLine, const std::string& text, const Colour& colour,
                float spacing = 0) const;

private:
    struct Face;
    std::unique_ptr<Face> face;
};

// A screen that shines in this colour, as a file: a title, and three lines, the last of which may be a
// warning.
std::string LitScreen(const std::string& fontFile, const Colour& light, const char* title,
                      std::vector<const char*> lines, const char* warning = nullptr);

// The installed font that one of the game's fonts is made from.
std::string FindFontFile(const Path& content, const std::string& gameFont);
