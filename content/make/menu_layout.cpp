/*
 * Turns short text lines into .ini layouts of keys and values. MakeMenuLayouts collects the
 * sources and WriteLines reads them into a Sheet: a line that is no section header becomes a
 * short-lived Element, which parses its words, finds the writer for its kind and appends keys to
 * the sheet's text. Lines share the Sheet, and with it the origin that a window sets for the lines
 * after it, so their order matters. The pictures must already lie in the game folder, as their
 * names are checked and some sizes are read from them.
 */
#include "content/make/steps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <sstream>

// Writes the layout files of the menus from the short lines in text/menu and text/hudmenu, whose form
// README.md tells there.

namespace {

const std::string MainPictures = "Resources/MainMenu/", FlightPictures = "Resources/HudMenu/";

// Rounds to four decimals, after which the stream keeps at most six significant digits: 2.03 / 6
// gives 0.3383 and 14 stays 14, but 1234.5678 comes out as 1234.57.
std::string Number(double value) {
    std::ostringstream text;
    text << std::round(value * 10000) / 10000;
    return text.str();
}

// Gives at least one part and keeps empty ones: an empty list gives one empty string, and "a,,b"
// gives three parts. Caption relies on this when it takes the first part unasked.
std::vector<std::string> Split(const std::string& list) {
    std::vector<std::string> parts(1);
    for (const char c : list)
        if (c == ',')
            parts.emplace_back();
        else
            parts.back() += c;
    return parts;
}

struct Size {
    int width, height;
};

// Reads a TGA header, which is 18 bytes long and holds width and height as two-byte numbers, low
// byte first, at 12 and 14. The casts keep bytes above 127 from turning negative. 0x2C, 0x01 gives
// 44 + 256 = 300.
Size PictureSize(const Path& file) {
    const std::string bytes = ReadText(file);
    if (bytes.size() < 18)
        throw std::runtime_error(file.string() + " is no picture");
    const auto word = [&](std::size_t at) {
        return static_cast<unsigned char>(bytes[at]) | static_cast<unsigned char>(bytes[at + 1]) << 8;
    };
    return {word(12), word(14)};
}

// A file while it is written.
struct Sheet {
    const Path& game;
    std::string ini;
    bool inPixels = false;
    bool fromWindow = false;  // elements count from their window's corner, not from where that counts from
    double left = 0, top = 0; // from where they count, for elements that are written from the window's corner
};

// One line, for one of its elements.
class Element {
public:
    // After the name, options, count and numbers may be mixed; only the order of the numbers
    // matters. The equals sign is looked for first, so an option's name may begin with x. A
    // repeated option keeps its last value. A word that is none of these makes std::stod throw.
    Element(Sheet& sheet, const std::string& line)
        : sheet(sheet)
        , ini(sheet.ini)
        , game(sheet.game) {
        std::istringstream stream(line);
        stream >> kind;
        if (kind != "streaks" && kind != "corners") // have fixed names
            stream >> name;
        for (std::string word; stream >> word;) {
            if (const std::size_t equals = word.find('='); equals != word.npos)
                options[word.substr(0, equals)] = word.substr(equals + 1);
            else if (word[0] == 'x')
                SetCount(word.substr(1));
            else
                numbers.push_back(std::stod(word));
        }
    }

    void Write() {
        const auto writer = writers.find(kind);
        if (writer == writers.end())
            throw std::runtime_error("there is no element \"" + kind + "\"");
        // The writers are not told which element they write but read index, so it must be set
        // before each call.
        for (index = first; index < first + count; ++index)
            writer->second(*this);
    }

private:
    // ---- What the line says

    // "6", or "7-13" for those that go on where another line ended.
    void SetCount(const std::string& text) {
        // "6" gives first 0 and count 6. "7-13" gives first 7, as std::stoi stops at the dash, and
        // count 13 - 7 + 1 = 7, as both ends are meant.
        const std::size_t dash = text.find('-');
        first = dash == text.npos ? 0 : std::stoi(text);
        count = dash == text.npos ? std::stoi(text) : std::stoi(text.substr(dash + 1)) - first + 1;
    }
    // Only the first two numbers are moved by the sheet's origin and the step; the rest come back
    // as written. Steps count from the line's first element: with 100 200, step=0,40 and x7-13,
    // index 9 lies at 100 and 200 + 2 * 40 = 280, if the origin is 0.
    double At(std::size_t number) const {
        if (number >= numbers.size())
            throw std::runtime_error("numbers are missing");
        if (number >= 2)
            return numbers[number];
        const std::vector<std::string> step = Split(Option("step", "0,0"));
        return (number == 0 ? sheet.left : sheet.top) + numbers[number] +
               (index - first) * std::stod(step.at(number));
    }
    std::string Option(const std::string& option, const std::string& otherwise = {}) const {
        const auto found = options.find(option);
        return found == options.end() ? otherwise : Numbered(found->second, index);
    }
    // Of several captions or hints, this element's.
    std::string Caption(int number, const std::string& option = "caption") const {
        // number counts from the start of the line, unlike index: with x7-9, "a,b,c" gives element
        // 8 the caption b, and a single "key%d" gives key0 to key2. Option is passed by because it
        // would already put index into the text. A list of several that is too short makes at()
        // throw.
        const std::vector<std::string> captions = Split(options.contains(option) ? options.at(option) : "");
        return Numbered(captions.size() > 1 ? captions.at(static_cast<std::size_t>(number)) : captions[0],
                        number);
    }
    std::string Prefix() const { return Numbered(name, index); }
    static std::string Numbered(std::string text, int number) {
        if (const std::size_t place = text.find("%d"); place != text.npos)
            text.replace(place, 2, std::to_string(number));
        return text;
    }

    // ---- Groups of keys

    void Key(const std::string& key, const std::string& value) {
        // An empty value leaves the key out, so callers need not check for missing captions, hints
        // or options. Numbers are never empty, so a zero is written.
        if (!value.empty())
            ini += key + "=" + value + "\n";
    }
    void Key(const std::string& key, double value) { Key(key, Number(value)); }

    void Corner(const std::string& prefix, double left, double top) {
        Key(prefix + "on_screen_left", left);
        Key(prefix + "on_screen_top", top);
    }
    void Place(const std::string& prefix, double left, double top, double width, double height) {
        Corner(prefix, left, top);
        Key(prefix + "on_screen_right", left + width);
        Key(prefix + "on_screen_bottom", top + height);
    }
    void OwnPlace() { Place(Prefix(), At(0), At(1), At(2), At(3)); }
    void Part(const std::string& prefix, double left, double top, double right, double bottom) {
        Key(prefix + "on_texture_left", left);
        Key(prefix + "on_texture_top", top);
        Key(prefix + "on_texture_right", right);
        Key(prefix + "on_texture_bottom", bottom);
    }
    void WholePart(const std::string& prefix) { Part(prefix, 0, 0, 1, 1); }
    // The menus in flight use pictures of the main menu, too.
    std::string FindFile(const std::string& look) const {
        // Outside the flight menus both entries are the same folder. An empty result means not
        // found; File turns that into an error, while Button asks here for a picture that may be
        // missing.
        for (const std::string& folder : {sheet.inPixels ? FlightPictures : MainPictures, MainPictures})
            if (std::filesystem::exists(game / (folder + look + ".tga")))
                return folder + look + ".tga";
        return "";
    }
    std::string File(const std::string& look) {
        const std::string file = FindFile(look);
        if (file.empty())
            throw std::runtime_error("there is no picture \"" + look + "\"");
        return file;
    }
    // All texels, for elements as large as their picture.
    void PixelPart(const std::string& prefix, const std::string& look) {
        const Size size = PictureSize(game / File(look));
        // These are texels, whereas WholePart and ArrowPart give fractions from 0 to 1.
        Part(prefix, 0, 0, size.width, size.height);
    }
    void Picture(const std::string& key) { Key(key, File(Option("look"))); }
    void States(const std::string& prefix, const std::string& look, const std::string& endings) {
        for (const std::string& ending : Split(endings))
            Key(prefix + "texture_" + ending, File(look + "_" + ending));
    }
    void OtherOptions() {
        // Options without a meaning here pass through as keys, so a line can set keys that this
        // code does not know.
        for (const auto& [option, value] : options)
            if (option != "look" && option != "caption" && option != "step")
                Key(Prefix() + option, Numbered(value, index));
    }

    // ---- Elements

    void Panel() {
        OwnPlace();
        WholePart(Prefix());
        Picture(Prefix() + "texture_name");
        OtherOptions();
    }
    // A window of the menus in flight. Its place counts from a point of the screen.
    void Window() {
        // The old origin must go before OwnPlace, or this window would be shifted by the one
        // before it. Then its own corner becomes the origin: after a window at 100, 50, an element
        // at 10, 20 is written as 110, 70. With fromWindow the origin stays 0, and it is written
        // as 10, 20.
        sheet.left = sheet.top = 0;
        OwnPlace();
        const std::vector<std::string> anchor = Split(Option("anchor"));
        Key("menu_scale_x", anchor.at(0));
        Key("menu_scale_y", anchor.at(1));
        Picture("texture_name");
        if (!sheet.fromWindow) {
            sheet.left = numbers[0];
            sheet.top = numbers[1];
        }
    }
    void Spot() {
        Key(Prefix() + "on_screen_x", At(0));
        Key(Prefix() + "on_screen_y", At(1));
    }
    // Of a frame, each a square. The picture is the left upper one.
    void Corners() {
        const double size = At(4);
        for (const bool right : {false, true})
            for (const bool down : {false, true}) {
                const std::string corner =
                    std::string("Panel_") + (right ? "right_" : "left_") + (down ? "down_" : "up_");
                Place(corner + "position_", At(0) + (right ? At(2) - size : 0),
                      At(1) + (down ? At(3) - size : 0), size, size);
                // Swapped edges mirror the picture: the right upper corner gets left 1 and right
                // 0, but top 0 and bottom 1. In a frame of 200 by 100 with size 16, the right
                // lower square starts 184 and 84 from the frame's corner.
                Part(corner + "position_", right, down, !right, !down);
                Picture(corner + "texture_name");
            }
    }
    // Takes the numbers raw, without the origin and step that At would add.
    void Inset() { Place(Prefix(), numbers.at(0), numbers.at(1), numbers.at(2), numbers.at(3)); }
    void Page() {
        OwnPlace();
        WholePart(Prefix());
        Picture("texture_name");
    }
    void Mover() {
        Corner(Prefix(), At(0), At(1));
        PixelPart(Prefix(), Option("look"));
        Picture(Prefix() + "texture_name");
        OtherOptions();
    }
    // Two pairs of rails, each with its own corner.
    void Streaks() {
        for (int i = 0; i < 4; ++i) {
            const std::string streak = "streak_menu" + std::to_string(i) + "_";
            // Streaks 0 and 2 take numbers 0 and 1, and 2 and 3; the odd ones get no corner.
            if (i % 2 == 0)
                Corner(streak, At(static_cast<std::size_t>(i)), At(static_cast<std::size_t>(i) + 1));
            PixelPart(streak, "rail");
            Key(streak + "texture_name", File("rail"));
            WholePart(streak + "wave_");
            Key(streak + "wave_texture_name", File("rail_wave"));
        }
    }
    // Pages ask for a caption by one key or the other.
    void Text() {
        OwnPlace();
        const std::string prefix = Prefix(), caption = Caption(index - first);
        if (!caption.empty()) {
            // Cuts the last character, so a prefix should end in a divider: "info_" gives the keys
            // info and info_text.
            Key(prefix.substr(0, prefix.size() - 1), caption);
            Key(prefix + "text", caption);
        }
    }
    void Button() {
        Corner(Prefix(), At(0), At(1));
        // The size is read from "_out" alone, so all states of a look must be equally large.
        PixelPart(Prefix(), Option("look", "button") + "_out");
        States(Prefix(), Option("look", "button"), "out,ovr,dwn,prs,hid");
        if (!FindFile(Option("look", "button") + "_lig").empty())
            States(Prefix(), Option("look"), "lig");
        Key(Prefix() + "text", Caption(index - first));
        Key(Prefix() + "hint", Caption(index - first, "hint"));
    }
    void Column() {
        Corner(name, At(0), At(1));
        PixelPart(name, Option("look") + "_out");
        States(name, Option("look"), "out,ovr,dwn,prs,hid");
        Key(name + "interval", Option("interval"));
        // The captions alone tell how many buttons there are. Their keys do not carry the column's
        // name, so a second column in a section would write the same keys again.
        const std::size_t buttons = Split(options["caption"]).size();
        for (std::size_t i = 0; i < buttons; ++i)
            Key("button" + std::to_string(i) + "_text", Caption(static_cast<int>(i)));
    }
    void CheckBox() {
        Corner(Prefix(), At(0), At(1));
        PixelPart(Prefix(), "check_out");
        States(Prefix(), "check", "out,ovr,dwn,prs,hid");
    }
    void RadioButton() {
        Corner(Prefix(), At(0), At(1));
        PixelPart(Prefix(), Option("look", "radio") + "_out");
        States(Prefix(), Option("look", "radio"), "out,ovr,dwn,prs,hid");
        Key(Prefix() + "text", Caption(index - first));
        Key(Prefix() + "hint", Caption(index - first, "hint"));
    }
    // The picture "arrows" holds the four directions, the thumb and the track in six columns.
    void ArrowPart(const std::string& prefix, int column) {
        // Leaves out 0.03 of a column on each side, close to the one pixel in 32 that
        // Painter::Arrows leaves round its plates. Column 2 runs from 2.03 / 6 to 2.97 / 6, which
        // is 0.3383 to 0.495.
        Part(prefix, (column + 0.03) / 6, 0.03, (column + 0.97) / 6, 0.97);
    }
    void Slider() {
        OwnPlace();
        WholePart(Prefix());
        ArrowPart(Prefix() + "button_left_", 2);
        ArrowPart(Prefix() + "button_right_", 3);
        ArrowPart(Prefix() + "scroller_", 4);
        // Both widths follow from the height: a slider 20 high gets 10 and 15.
        Key(Prefix() + "scroller_width", At(3) * 0.5);
        Key(Prefix() + "buttons_width", At(3) * 0.75);
        States(Prefix() + "buttons_", "arrows", "out,ovr,dwn");
        Key(Prefix() + "texture_name", File("track"));
    }
    void List() {
        OwnPlace();
        WholePart(Prefix());
        Key(Prefix() + "texture_name", File("list"));
        ArrowPart(Prefix() + "button_up_", 0);
        ArrowPart(Prefix() + "button_down_", 1);
        ArrowPart(Prefix() + "scroller_", 4);
        ArrowPart(Prefix() + "scroll_", 5);
        States(Prefix() + "buttons_", "arrows", "out,ovr,dwn");
        Key(Prefix() + "scroll_bar_width", sheet.inPixels ? 14 : 2);
        Key(Prefix() + "scroll_bar_button_height", sheet.inPixels ? 14 : 2.6667);
        Key(Prefix() + "scroll_offset_x", 0);
        Key(Prefix() + "scroll_offset_y", 0);
    }
    // An arrow at each end and the texts between them.
    void Selector() {
        // At 100, with width 200 and height 20, the arrows are 15 wide: one from 100 to 115, the
        // other from 285 to 300. The texts all share the place between, from 115 to 285.
        const double arrow = At(3) * 0.75;
        for (const bool right : {false, true}) {
            const std::string button = Prefix() + (right ? "button_right_" : "button_left_");
            Place(button, right ? At(0) + At(2) - arrow : At(0), At(1), arrow, At(3));
            ArrowPart(button, right ? 3 : 2);
            States(button, "arrows", "out,ovr,dwn");
        }
        for (int i = 0; i < std::stoi(Option("texts")); ++i) {
            const std::string text = Prefix() + "text" + std::to_string(i);
            Place(text + "_", At(0) + arrow, At(1), At(2) - 2 * arrow, At(3));
            Key(text, Caption(i));
        }
    }
    // The rows of a list of keys: a title and two cells.
    void Keys() {
        Key(name + "buttons_height", At(0));
        Key(name + "buttons_space", At(1));
        for (std::size_t i = 0; i < 3; ++i) {
            Key(name + "column" + std::to_string(i) + "_width", At(i + 2));
            Key(name + "buttons" + std::to_string(i) + "_width", At(i + 2) - 1);
        }
        WholePart(name + "buttons_text_");
        Key(name + "button_text_texture", File("row"));
        WholePart(name + "buttons_entare_");
        States(name + "entare_button_", "cell", "out,ovr,dwn");
    }
    // Writes the key just as named, with no "%d" replaced. An option's own name does not reach the
    // file: "set speed mode=fast" gives speed=fast. Only look is treated apart, as a picture that
    // must exist.
    void Set() {
        if (!numbers.empty())
            Key(name, numbers[0]);
        for (const auto& [option, value] : options)
            Key(name, option == "look" ? File(value) : value);
    }

    static const std::map<std::string, std::function<void(Element&)>> writers;

    Sheet& sheet;
    std::string& ini;
    const Path& game;
    std::string kind, name;
    int first = 0, count = 1, index = 0;
    std::vector<double> numbers;
    std::map<std::string, std::string> options;
};

const std::map<std::string, std::function<void(Element&)>> Element::writers = {
    {"panel", &Element::Panel},     {"page", &Element::Page},         {"mover", &Element::Mover},
    {"streaks", &Element::Streaks}, {"text", &Element::Text},         {"button", &Element::Button},
    {"column", &Element::Column},   {"check", &Element::CheckBox},    {"radio", &Element::RadioButton},
    {"slider", &Element::Slider},   {"bar", &Element::Panel},         {"edit", &Element::Panel},
    {"list", &Element::List},       {"selector", &Element::Selector}, {"set", &Element::Set},
    {"place", &Element::OwnPlace},  {"keys", &Element::Keys},         {"window", &Element::Window},
    {"inset", &Element::Inset},     {"spot", &Element::Spot},         {"corners", &Element::Corners},
};

void WriteLines(Sheet& sheet, const Path& source) {
    std::istringstream lines(ReadText(source));
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
        // Counted before lines are skipped, so that a message gives the line's true place in its
        // source.
        ++number;
        if (line.empty() || line[0] == '#')
            continue;
        try {
            if (line[0] == '[') {
                sheet.ini += "\n" + line + "\n";
                // A section must not inherit the corner of a window from the one before.
                sheet.left = sheet.top = 0;
            } else {
                Element(sheet, line).Write();
            }
        } catch (const std::exception& error) {
            throw std::runtime_error(source.string() + ", line " + std::to_string(number) + ": " +
                                     error.what());
        }
    }
}

} // namespace

void MakeMenuLayouts(const Path& content, const Path& game) {
    const auto find = [&](const char* folder) {
        std::vector<Path> sources;
        for (const auto& entry : std::filesystem::directory_iterator(content / "text" / folder))
            if (entry.path().extension() == ".txt")
                sources.push_back(entry.path());
        // A directory's order is not fixed, and sources append to a common text, so without
        // sorting the result could differ between machines.
        std::sort(sources.begin(), sources.end());
        return sources;
    };
    Sheet menu{game, {}}, small{game, {}}, flight{game, {}, true}, interior{game, {}, true, true};
    const auto isSmall = [](const Path& source) { return source.stem().string().ends_with("_800"); };
    for (const Path& source : find("menu"))
        WriteLines(isSmall(source) ? small : menu, source);
    for (const Path& source : find("hudmenu"))
        WriteLines(flight, source);
    for (const Path& source : find("interior"))
        WriteLines(interior, source);
    // Writing starts only when all sources have been read, so a faulty line leaves the layouts of
    // an earlier run as they were.
    WriteBytes(game / "MainMenu.ini", menu.ini);
    WriteBytes(game / "MainMenu_800.ini", small.ini);
    for (const Path& folder : {game, game / FlightPictures}) { // the second: for what another layout lacks
        WriteBytes(folder / "HUDMenu.ini", flight.ini);
        WriteBytes(folder / "interior.ini", interior.ini);
    }
}
