/*
 * Turns the bytes of a baseline JPEG into an RGB24 image. Decode walks from marker to marker, and
 * ReadSegment gives tables, frame and scans to their readers; the tables and the frame must come
 * before the scan that uses them. The first scan makes the planes, and DecodeScan then goes unit
 * by unit: Huffman codes become scaled coefficients, the inverse transform makes samples of them,
 * and WriteRows turns these into pixels. A picture read in one scan is written as it goes, while
 * one with several scans waits for the end of the file.
 */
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
    // 0xC2, for one, is refused. 0xC4, 0xC8 and 0xCC lie in the range but start no frame;
    // ReadSegment passes over the last two by their length.
    return marker == HierarchicalFrame || (marker > ExtendedFrame && marker <= 0xCF &&
                                           marker != HuffmanTables && marker != 0xC8 && marker != 0xCC);
}

struct Component {
    std::uint8_t id, across, down, table;
    JpegPlane plane;
    // The stream holds each mean as a difference from the one before: 5 and then -2 stand for 5
    // and 3.
    int lastMean = 0;
    // Set once a scan header names the component, even if the scan's data then ends early.
    bool decoded = false;
};

struct ScanComponent {
    Component* component;
    const JpegHuffmanTable *means, *others;
};

// Rounds up: 17 by 16 gives 32 / 16 = 2.
std::uint32_t DivideUp(std::uint32_t value, std::uint32_t by) { return (value + by - 1) / by; }

class JpegDecoder {
public:
    JpegDecoder(std::span<const std::uint8_t> file, TextureImage& image)
        : data(file)
        , file(file)
        , image(image) {}

    bool Decode() {
        if (NextMarker() != StartOfImage)
            return false;
        // A file that stops without an end marker gives -1 here and is refused, even when all its
        // rows were decoded.
        for (int marker = NextMarker(); marker != EndOfImage; marker = NextMarker())
            if (marker < 0 || !ReadSegment(static_cast<std::uint8_t>(marker)))
                return false;
        if (!IsComplete())
            return false;
        // Writes the whole picture after several scans. After a single full scan the last row of
        // units has already made this same call, so nothing is left to do.
        WriteRows(rows);
        return true;
    }

private:
    // Passes over everything up to the next marker; -1 at the end of the file.
    int NextMarker() {
        std::uint8_t before = 0;
        while (file.Left() > 0) {
            const std::uint8_t byte = file.Byte();
            // FF 00 is a data byte of 0xFF within a scan, and a run of FF is padding: FF FF D8
            // gives D8.
            if (before == 0xFF && byte != 0xFF && byte != 0)
                return byte;
            before = byte;
        }
        return -1;
    }

    bool ReadSegment(std::uint8_t marker) {
        // These markers stand alone; reading a length after them would swallow the bytes that
        // follow.
        if (marker == Temporary || marker == StartOfImage ||
            (marker >= FirstRestart && marker <= LastRestart))
            return true;
        if (IsOtherProcess(marker))
            return false;
        const std::size_t length = BigWord(file);
        // The length counts its own two bytes, so less than 2 is impossible and 4 leaves two bytes
        // of content.
        if (length < 2 || length - 2 > file.Left())
            return false;
        // A reader of its own keeps a damaged table from running into the next segment. The file
        // now stands behind the segment, which for a scan header is the first coded byte.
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
        // Read in a statement of its own, because the operands of | have no fixed order of
        // evaluation.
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
                // With the transform's scale multiplied in here, each coefficient later needs a
                // single multiplication. Place 17 is row 2, column 1.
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
            // The checks before Build keep both indices in range and the counts and values whole.
            // A kind of 0x11 fills huffman[1][1].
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
        // A second frame is refused too, so components no longer changes once planes and scans
        // point into it.
        if (!components.empty() || precision != 8 || !width || !height || count < 1 || count > 3)
            return false;
        for (std::size_t i = 0; i < count; ++i) {
            Component component = {};
            component.id = segment.Byte();
            const std::uint8_t factors = segment.Byte();
            // The upper half is the horizontal factor: 0x21 means two blocks across and one down
            // in each unit.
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
        if (count == 1) // alone, its factors mean nothing
            components[0].across = components[0].down = mostAcross = mostDown = 1;
        // Counts units that are only partly covered: at a width of 100 and a factor of 2, units
        // are 16 wide and 7 are needed.
        columns = DivideUp(width, BlockSide * mostAcross);
        rows = DivideUp(height, BlockSide * mostDown);
        // The shortest block takes two bits. A frame that the rest of the file can't fill is a damaged one.
        std::size_t blocks = 0;
        for (const Component& component : components)
            blocks += std::size_t(columns) * component.across * rows * component.down;
        // At two bits a block, a byte brings at most four. The planes are sized from the same
        // numbers, so this also bounds the memory that a short file can ask for.
        return !segment.Overrun() && blocks <= file.Left() * 4;
    }

    // A picture whose only scan brings all components is written while it is read: its planes hold no more
    // than two rows of units.
    void MakePlanes() {
        for (Component& component : components) {
            JpegPlane& plane = component.plane;
            // Width counts real samples and pitch whole units. For a width of 101 and a component
            // at half resolution that is 51 samples, but 7 columns * 8 = 56 a row.
            plane.width = DivideUp(width * component.across, mostAcross);
            plane.height = DivideUp(height * component.down, mostDown);
            plane.pitch = std::size_t(columns) * component.across * BlockSide;
            // Two rows of units are needed because WriteRows may hold back pixel rows until the
            // next units arrive, and these still use samples of the units before. Row is asked for
            // row numbers of the full height even then.
            plane.keptRows = (inOneScan ? std::min(2u, rows) : rows) * component.down * BlockSide;
            plane.samples.resize(plane.pitch * plane.keptRows);
        }
        // A second loop, because RowsOf hands over the plane and must find it with its final size.
        for (const Component& component : components)
            stretched.push_back(RowsOf(component));
        image.pixels.resize(std::size_t(width) * 3 * height);
        image.width = width;
        image.height = height;
        image.mipCount = 1;
        image.code = ImageRGB24;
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
            // The upper half picks the table for means, the lower one that for the others: 0x01
            // gives huffman[0][0] and huffman[1][1].
            part = {&*found, &huffman[0][tables >> 4], &huffman[1][tables & 3]};
            if (!part.means->IsBuilt() || !part.others->IsBuilt() || !quantisation[found->table].defined)
                return false;
            found->decoded = true;
        }
        // Only the first scan decides on the size of the planes; later scans fill the same ones.
        if (stretched.empty()) {
            inOneScan = scan.size() == components.size();
            MakePlanes();
        }
        // Once rows have been written, a further scan is not decoded. NextMarker then passes over
        // its data, and ReadSegment ignores the restart markers in it.
        if (writtenRows == 0)
            DecodeScan(scan);
        return true;
    }

    // Damaged data ends a scan early; what is missing stays grey.
    void DecodeScan(const std::vector<ScanComponent>& scan) {
        // A lone component is coded without the blocks that only pad a unit. At a width of 101 and
        // factor 2 of 2 it has 13 blocks a row, though 7 columns hold 14.
        const bool alone = scan.size() == 1;
        const std::uint32_t unitsAcross =
            alone ? DivideUp(scan[0].component->plane.width, BlockSide) : columns;
        const std::uint32_t unitsDown = alone ? DivideUp(scan[0].component->plane.height, BlockSide) : rows;
        JpegBits bits(data, file.Position());
        ForgetMeans();
        bool sound = true;
        std::size_t unit = 0;
        // After damage a one-scan picture still runs through its remaining rows, to clear and
        // write them. Full planes start out as zeros and need no more work.
        for (std::uint32_t y = 0; y < unitsDown && (sound || inOneScan); ++y) {
            // The storage still holds samples of earlier units, which would show again wherever
            // decoding stops.
            if (inOneScan)
                ClearUnits(y);
            for (std::uint32_t x = 0; x < unitsAcross && sound; ++x, ++unit) {
                // No marker stands before the first unit: an interval of 4 expects one before
                // units 4, 8 and so on.
                if (restartInterval && unit && unit % restartInterval == 0)
                    sound = Restart(bits);
                sound = sound && DecodeUnit(bits, scan, x, y);
            }
            if (inOneScan)
                WriteRows(y + 1);
        }
        // The search for the next marker goes on where the bits ended. After a failed Restart this
        // also steps back in front of the marker it had read.
        file.Seek(bits.Position());
    }

    void ForgetMeans() {
        for (Component& component : components)
            component.lastMean = 0;
    }

    void ClearUnits(std::uint32_t y) {
        for (Component& component : components) {
            const std::size_t height = component.down * BlockSide;
            std::fill_n(component.plane.Row(y * height), component.plane.pitch * height, std::int16_t(0));
        }
    }

    // Any other marker ends the scan and is read again behind it.
    bool Restart(JpegBits& bits) {
        file.Seek(bits.Position());
        const int marker = NextMarker();
        if (marker < FirstRestart || marker > LastRestart)
            return false;
        // A new bit reader drops the bits that filled up the last byte before the marker.
        bits = JpegBits(data, file.Position());
        ForgetMeans();
        return true;
    }

    // A unit holds one block of a lone component, or as many of each as their factors say.
    bool DecodeUnit(JpegBits& bits, const std::vector<ScanComponent>& scan, std::size_t x, std::size_t y) {
        if (scan.size() == 1)
            return DecodeBlock(bits, scan[0], x, y);
        // Blocks come component by component, and row by row within each. For factors of 2 by 2,
        // the unit at x = 3, y = 0 fills block columns 6 and 7 in block rows 0 and 1.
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
        // The cast keeps the sum within 16 bits, however many differences a damaged stream adds
        // up.
        component.lastMean = static_cast<std::int16_t>(component.lastMean + coefficient);
        coefficients[0] = static_cast<float>(component.lastMean) * factors[0];

        std::size_t last = 0;
        const bool sound = DecodeOthers(bits, *part.others, factors, last) && !bits.Overrun();
        // Samples are written only for a whole block, so a broken one leaves zeros in the plane,
        // which come out grey.
        if (sound) {
            std::int16_t* samples = component.plane.Row(y * BlockSide) + x * BlockSide;
            JpegInverseTransform(coefficients, last == 0, samples, component.plane.pitch);
        }
        // Clears no more than was used. As last moves with each stored coefficient, this also
        // holds for a block that broke off.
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
            // A lower half of 0 ends the block, and the rest stays 0.
            if ((code & 15) == 0 && code != SixteenZeros)
                return true;
            // Code 0x21 at i = 1 skips two places and stores at i = 3, which is place 16. For
            // sixteen zeros this adds 15 and the loop's own step the last one.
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
        // all_of is true for an empty list, so a file without a frame has to be caught first.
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

    // Writes what can be written when so many rows of units are there.
    void WriteRows(std::uint32_t unitRows) {
        const std::size_t rowBytes = std::size_t(width) * 3;
        for (; writtenRows < height; ++writtenRows) {
            // Stops at the first row that needs samples not yet decoded; writtenRows keeps the
            // place for the next call. With down = 1, one row of units offers sample rows 0 to 7.
            for (std::size_t i = 0; i < components.size(); ++i)
                if (stretched[i].LastSource(writtenRows) >= unitRows * components[i].down * BlockSide)
                    return;
            // The image starts with its bottom row: at a height of 10, row 0 goes to row 9.
            std::uint8_t* target = image.pixels.data() + (height - 1 - writtenRows) * rowBytes;
            const std::int16_t* luma = stretched[0].Row(writtenRows);
            if (components.size() < 3)
                JpegGreyRow(luma, width, target);
            else
                JpegColorRow(luma, stretched[1].Row(writtenRows), stretched[2].Row(writtenRows), width,
                             target);
        }
    }

    struct QuantisationTable {
        std::array<float, BlockSize> factors = {}; // with the transform's scale, in natural order
        bool defined = false;
    };

    // Spans the same bytes as file, so that positions can pass between file and a JpegBits in both
    // directions.
    const std::span<const std::uint8_t> data;
    ByteReader file;
    TextureImage& image;
    QuantisationTable quantisation[4];
    float coefficients[BlockSize] = {}; // of the block at hand, all 0 between blocks
    JpegHuffmanTable huffman[2][4];     // for means (DC), for all other coefficients (AC)
    std::vector<Component> components;
    // Empty until the first scan, which ReadScan takes as the sign that the planes are still to be
    // made.
    std::vector<JpegRows> stretched; // of each component
    bool inOneScan = false;
    std::uint32_t writtenRows = 0;
    std::uint32_t width = 0, height = 0;
    std::uint32_t columns = 0, rows = 0; // units of the whole frame
    std::uint8_t mostAcross = 1, mostDown = 1;
    // In units; 0 means that no restart markers are expected.
    std::size_t restartInterval = 0;
};

} // namespace

// When this gives false, the image may already hold part of the picture, and the caller has to
// discard it.
bool ReadJpegImage(ByteReader file, TextureImage& image) {
    return JpegDecoder(file.Take(file.Left()), image).Decode();
}
