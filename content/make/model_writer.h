/*
 * Builds a model file in one string, as nested nodes of a tag and fields. The constructor opens
 * the outermost node and Finish closes it, so each Open in between needs its own Close first. In
 * the binary encoding the type of an argument decides how many bytes it takes, and callers cast
 * where that matters.
 */
#pragma once

#include "engine/core/matrix.h"

#include <charconv>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// Writes a model file in either encoding:
//
//     ModelWriter model(ModelWriter::Text);
//     model.Open("GROP", "hull", N5mVector(), 10.0f, N5mMatrix());
//     model.Close();
//     WriteWholeFile("ship.n5t", model.Finish());
//
// Fields are ints, floats, shorts, bytes, texts, vectors, matrices and colours.
struct ModelColour {
    std::uint8_t r, g, b, a;
};

class ModelWriter {
public:
    enum Encoding { Text, Binary };

    explicit ModelWriter(Encoding encoding)
        : binary(encoding == Binary) {
        Open(binary ? "N5FB" : "N5FT");
    }

    template <class... Fields>
    ModelWriter& Open(const char* tag, const Fields&... fields) {
        if (binary) {
            // Nodes nest, so the start of each open one is kept until its Close fills in the
            // length.
            starts.push_back(out.size());
            out += std::string(tag) + "????"; // the length
        } else {
            out += "{ " + std::string(tag) + " ";
        }
        return Add(fields...);
    }

    template <class... Fields>
    ModelWriter& Add(const Fields&... fields) {
        (Write(fields), ...);
        return *this;
    }

    ModelWriter& Close() {
        if (binary) {
            // Counts the tag and the length itself, so an empty node has 8. The length is expected
            // 4 bytes after the start, which calls for tags of exactly four letters.
            const auto length = static_cast<std::uint32_t>(out.size() - starts.back());
            std::memcpy(&out[starts.back() + 4], &length, 4);
            starts.pop_back();
        } else {
            out += "}\r\n";
        }
        return *this;
    }

    // To be called once, after the last inner Close, since it closes the outermost node.
    std::string Finish() {
        Close();
        return out;
    }

private:
    template <class Number>
    static std::string Shortest(Number number) { // that is read as the same number
        char text[32];
        return {text, std::to_chars(text, text + sizeof text, number).ptr};
    }

    template <class Number>
    requires std::is_arithmetic_v<Number>
    void Write(Number number) {
        // The bytes go out in the machine's own order.
        if (binary)
            out.append(reinterpret_cast<const char*>(&number), sizeof number);
        else
            out += Shortest(number) + " ";
    }
    void Write(std::string_view text) {
        if (binary)
            out.append(text).append(1, '\0');
        else
            out.append("\"").append(text).append("\" ");
    }
    void Write(const char* text) { Write(std::string_view(text)); }
    // Goes through Add for its parts, so both encodings are handled in the overloads for numbers
    // and texts.
    void Write(const N5mVector& v) { Add(v.x, v.y, v.z); }
    void Write(const N5mMatrix& m) { Add(m.x, m.y, m.z, m.t); }
    void Write(const ModelColour& c) { Add(c.r, c.g, c.b, c.a); }

    const bool binary;
    std::string out;
    std::vector<std::size_t> starts;
};
