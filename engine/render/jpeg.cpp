#include "engine/render/image_readers.h"
#include "engine/render/jpeg_huffman.h"
#include "engine/render/jpeg_samples.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::size_t BlockSide = 8;
constexpr std::size_t BlockSize = 64;

// Where the coefficients belong that come in the order of rising frequency.
constexpr std::uint8_t NaturalOrder[BlockSize] = {
    0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33, 40, 48,
    41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23,
    30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};

enum Marker : std::uint8_t {
    BaselineFrame = 0xC0,
    ExtendedFrame = 0xC1, // the same for samples of 8 bits
    HuffmanTables = 0xC4,
    FirstRestart = 0xD0,
    LastRestart = 0xD7,
    StartOfImage = 0xD8,
    EndOfImage = 0xD9,
    StartOfScan = 0xDA,
    QuantisationTables = 0xDB,
    RestartInterval = 0xDD,
    HierarchicalFrame = 0xDE,
    Temporary = 0x01,
};

// Progressive, lossless, differential and arithmetic-coded pictures.
bool IsOtherProcess(std::uint8_t marker) {
    return marker == HierarchicalFrame || (marker > ExtendedFrame && marker <= 0xCF &&
                                           marker != HuffmanTables && marker != 0xC8 && marker != 0xCC);
}

struct Component {
    std::uint8_t id, across, down, table;
    JpegPlane plane;
    int lastMean = 0;
    bool decoded = false;
};

struct ScanComponent {
    Component* component;
    const JpegHuffmanTable *means, *others;
};

std::uint32_t DivideUp(std::uint32_t value, std::uint32_t by) { return (value + by - 1) / by; }

class JpegDecoder {
public:
    explicit JpegDecoder(std::span<const std::uint8_t> file)
        : data(file)
        , file(file) {}

    bool Decode(TextureImage& image) {
        if (NextMarker() != StartOfImage || file.Position() != 2)
            return false;
        for (int marker = NextMarker(); marker != EndOfImage; marker = NextMarker())
            if (marker < 0 || !ReadSegment(static_cast<std::uint8_t>(marker)))
                return false;
        return IsComplete() && (WritePixels(image), true);
    }

private:
    // Passes over everything up to the next marker; -1 at the end of the file.
    int NextMarker() {
        std::uint8_t before = 0;
        while (file.Left() > 0) {
            const std::uint8_t byte = file.Byte();
            if (before == 0xFF && byte != 0xFF && byte != 0)
                return byte;
            before = byte;
        }
        return -1;
    }

    bool ReadSegment(std::uint8_t marker) {
        if (marker == Temporary || marker == StartOfImage ||
            (marker >= FirstRestart && marker <= LastRestart))
            return true;
        if (IsOtherProcess(marker))
            return false;
        const std::size_t length = BigWord(file);
        if (length < 2 || length - 2 > file.Left())
            return false;
        ByteReader segment(file.Take(length - 2));
        switch (marker) {
        case BaselineFrame:
        case ExtendedFrame:
            return ReadFrame(segment);
        case HuffmanTables:
            return ReadHuffmanTables(segment);
        case QuantisationTables:
            return ReadQuantisationTables(segment);
        case RestartInterval:
            restartInterval = BigWord(segment);
            return !segment.Overrun();
        case StartOfScan:
            return ReadScan(segment);
        default:
            return true;
        }
    }

    static std::uint16_t BigWord(ByteReader& segment) {
        const int high = segment.Byte() << 8;
        return static_cast<std::uint16_t>(high | segment.Byte());
    }

    bool ReadQuantisationTables(ByteReader& segment) {
        while (segment.Left() > 0) {
            const std::uint8_t kind = segment.Byte();
            if ((kind & 15) > 3)
                return false;
            QuantisationTable& table = quantisation[kind & 3];
            for (const std::uint8_t place : NaturalOrder) {
                const int factor = kind >> 4 ? BigWord(segment) : segment.Byte();
                table.factors[place] = static_cast<float>(factor) * JpegScale(place / 8u, place % 8u);
            }
            table.defined = true;
        }
        return !segment.Overrun();
    }

    bool ReadHuffmanTables(ByteReader& segment) {
        while (segment.Left() > 0) {
            const std::uint8_t kind = segment.Byte();
            const std::span<const std::uint8_t> counts = segment.Take(16);
            std::size_t total = 0;
            for (const std::uint8_t count : counts)
                total += count;
            const std::span<const std::uint8_t> values = segment.Take(total);
            if (segment.Overrun() || total > 256 || (kind & 15) > 3 || kind >> 4 > 1 ||
                !huffman[kind >> 4][kind & 3].Build(counts, values))
                return false;
        }
        return true;
    }

    bool ReadFrame(ByteReader& segment) {
        const int precision = segment.Byte();
        height = BigWord(segment);
        width = BigWord(segment);
        const std::size_t count = segment.Byte();
        if (!components.empty() || precision != 8 || !width || !height || count < 1 || count > 3)
            return false;
        for (std::size_t i = 0; i < count; ++i) {
            Component component = {};
            component.id = segment.Byte();
            const std::uint8_t factors = segment.Byte();
            component.across = factors >> 4;
            component.down = factors & 15;
            component.table = segment.Byte();
            // Three components with other numbers are not brightness, blueness and redness.
            if (component.across < 1 || component.across > 4 || component.down < 1 || component.down > 4 ||
                component.table > 3 || (count == 3 && component.id != i + 1))
                return false;
            mostAcross = std::max(mostAcross, component.across);
            mostDown = std::max(mostDown, component.down);
            components.push_back(std::move(component));
        }
        return !segment.Overrun() && MakePlanes();
    }

    bool MakePlanes() {
        columns = DivideUp(width, BlockSide * mostAcross);
        rows = DivideUp(height, BlockSide * mostDown);
        // The shortest block takes two bits. A frame that the rest of the file can't fill is a damaged one.
        if (std::size_t(columns) * rows > file.Left() * 4)
            return false;
        for (Component& component : components) {
            component.plane.width = DivideUp(width * component.across, mostAcross);
            component.plane.height = DivideUp(height * component.down, mostDown);
            component.plane.pitch = std::size_t(columns) * component.across * BlockSide;
            component.plane.samples.resize(component.plane.pitch * rows * component.down * BlockSide);
        }
        return true;
    }

    bool ReadScan(ByteReader& segment) {
        std::vector<ScanComponent> scan(segment.Byte());
        if (scan.empty() || scan.size() > components.size())
            return false;
        for (ScanComponent& part : scan) {
            const std::uint8_t id = segment.Byte(), tables = segment.Byte();
            const auto found = std::find_if(components.begin(), components.end(),
                                            [&](const Component& component) { return component.id == id; });
            if (found == components.end() || (tables >> 4) > 3 || (tables & 15) > 3)
                return false;
            part = {&*found, &huffman[0][tables >> 4], &huffman[1][tables & 3]};
            if (!part.means->IsBuilt() || !part.others->IsBuilt() || !quantisation[found->table].defined)
                return false;
            found->decoded = true;
        }
        DecodeScan(scan);
        return true;
    }

    // Damaged data ends a scan early; what is missing stays grey.
    void DecodeScan(const std::vector<ScanComponent>& scan) {
        std::uint32_t unitsAcross = columns, unitsDown = rows;
        if (scan.size() == 1) {
            unitsAcross = DivideUp(scan[0].component->plane.width, BlockSide);
            unitsDown = DivideUp(scan[0].component->plane.height, BlockSide);
        }
        const std::size_t units = std::size_t(unitsAcross) * unitsDown;
        const std::size_t interval = restartInterval ? restartInterval : units;
        for (std::size_t first = 0; first < units; first += interval) {
            if (first > 0 && !PassRestart())
                return;
            for (Component& component : components)
                component.lastMean = 0;
            JpegBits bits(data, file.Position());
            bool sound = true;
            for (std::size_t unit = first; sound && unit < std::min(units, first + interval); ++unit)
                sound = DecodeUnit(bits, scan, unit % unitsAcross, unit / unitsAcross);
            file.Seek(bits.Position());
            if (!sound)
                return;
        }
    }

    bool PassRestart() {
        const int marker = NextMarker();
        if (marker >= FirstRestart && marker <= LastRestart)
            return true;
        if (marker >= 0)
            file.Seek(file.Position() - 2);
        return false;
    }

    // A unit holds one block of a lone component, or as many of each as their factors say.
    bool DecodeUnit(JpegBits& bits, const std::vector<ScanComponent>& scan, std::size_t x, std::size_t y) {
        if (scan.size() == 1)
            return DecodeBlock(bits, scan[0], x, y);
        for (const ScanComponent& part : scan) {
            const std::size_t across = part.component->across, down = part.component->down;
            for (std::size_t row = 0; row < down; ++row)
                for (std::size_t column = 0; column < across; ++column)
                    if (!DecodeBlock(bits, part, x * across + column, y * down + row))
                        return false;
        }
        return true;
    }

    bool DecodeBlock(JpegBits& bits, const ScanComponent& part, std::size_t x, std::size_t y) {
        Component& component = *part.component;
        const float* factors = quantisation[component.table].factors.data();
        int coefficient = 0;
        bits.Fill();
        if (const int code = part.means->Next(bits, coefficient); code < 0 || code > 15)
            return false;
        component.lastMean = static_cast<std::int16_t>(component.lastMean + coefficient);
        coefficients[0] = static_cast<float>(component.lastMean) * factors[0];

        std::size_t last = 0;
        const bool sound = DecodeOthers(bits, *part.others, factors, last) && !bits.Overrun();
        if (sound) {
            JpegPlane& plane = component.plane;
            std::int16_t* samples = plane.samples.data() + y * BlockSide * plane.pitch + x * BlockSide;
            JpegInverseTransform(coefficients, last == 0, samples, plane.pitch);
        }
        for (std::size_t i = 0; i <= last; ++i)
            coefficients[NaturalOrder[i]] = 0;
        return sound;
    }

    // Each code brings a number of zeros and the coefficient after them.
    bool DecodeOthers(JpegBits& bits, const JpegHuffmanTable& table, const float* factors,
                      std::size_t& last) {
        constexpr int SixteenZeros = 0xF0;
        for (std::size_t i = 1; i < BlockSize; ++i) {
            int coefficient = 0;
            bits.Fill();
            const int code = table.Next(bits, coefficient);
            if (code < 0)
                return false;
            if ((code & 15) == 0 && code != SixteenZeros)
                return true;
            i += static_cast<std::size_t>(code >> 4);
            if (code == SixteenZeros)
                continue;
            if (i >= BlockSize)
                return false;
            const std::size_t place = NaturalOrder[i];
            coefficients[place] = static_cast<float>(coefficient) * factors[place];
            last = i;
        }
        return true;
    }

    bool IsComplete() const {
        return !components.empty() &&
               std::all_of(components.begin(), components.end(),
                           [](const Component& component) { return component.decoded; });
    }

    JpegRows RowsOf(const Component& component) const {
        // Ratios that are not 1 or 2 are all treated alike.
        const auto ratio = [](unsigned most, unsigned own) {
            return most == own ? 1u : most == 2 * own ? 2u : 3u;
        };
        return {component.plane, width, height, ratio(mostAcross, component.across),
                ratio(mostDown, component.down)};
    }

    void WritePixels(TextureImage& image) const {
        const std::size_t rowBytes = std::size_t(width) * 3;
        image.pixels.resize(rowBytes * height);
        image.width = width;
        image.height = height;
        image.mipCount = 1;
        image.code = ImageRGB24;
        std::uint8_t* target = image.pixels.data() + rowBytes * height;
        JpegRows luma = RowsOf(components[0]);
        if (components.size() < 3) {
            for (std::uint32_t y = 0; y < height; ++y)
                JpegGreyRow(luma.Row(y), width, target -= rowBytes);
            return;
        }
        JpegRows blueness = RowsOf(components[1]), redness = RowsOf(components[2]);
        for (std::uint32_t y = 0; y < height; ++y)
            JpegColorRow(luma.Row(y), blueness.Row(y), redness.Row(y), width, target -= rowBytes);
    }

    struct QuantisationTable {
        std::array<float, BlockSize> factors = {}; // with the transform's scale, in natural order
        bool defined = false;
    };

    const std::span<const std::uint8_t> data;
    ByteReader file;
    QuantisationTable quantisation[4];
    float coefficients[BlockSize] = {}; // of the block at hand, all 0 between blocks
    JpegHuffmanTable huffman[2][4];     // for means (DC), for all other coefficients (AC)
    std::vector<Component> components;
    std::uint32_t width = 0, height = 0;
    std::uint32_t columns = 0, rows = 0; // units of the whole frame
    std::uint8_t mostAcross = 1, mostDown = 1;
    std::size_t restartInterval = 0;
};

} // namespace

bool ReadJpegImage(ByteReader file, TextureImage& image) {
    return JpegDecoder(file.Take(file.Left())).Decode(image);
}
