/*
 * Turns the device state of a draw into a line of text, and such a line back into device calls.
 * DrawRecorder::Record passes the state through the Add functions, which write what differs from a
 * new device and matters to the draw, and appends lines it hasn't met to a file. DrawList holds
 * the listed lines that the done file lacks. AddShader tells it which shader texts exist, and
 * DrawNext picks a line whose shaders are there, feeds its words to SetShader and KindOfDraw,
 * draws, and notes it as done. Writer and reader must agree on letters and on the order of
 * numbers.
 */
#include "platform/graphics/draw_list.h"

#include "platform/files.h"
#include "platform/graphics/renderer.h"
#include "platform/graphics/text_hash.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

namespace graphics {
namespace {

// A line is made of words, a letter with numbers each:
//     p  points 1, lines 2, triangles 4              c, d  formats of the target and of its depth
//     V, P  the shaders' texts, as HashText has them   r  a render state and its value
//     g, s  a stage or sampler, a state, its value     t  a sampler, and what its texture is like
//     e  an element of the vertices                    v  a stream and its stride
//     l  a light's type
// What isn't there is as on a new device.

constexpr const char *ListFile = "Resources/Draws.txt", *DoneFile = "ShaderCache/Draws.txt";

// These bits are the fifth number of a t word, so their values belong to the file format, and
// lines already written change their meaning with them. A texture of 16 x 12 with one level gives
// 1, one of 16 x 16 with several gives 7.
constexpr unsigned EvenWidth = 1, EvenHeight = 2, WithLevels = 4; // of a texture. Even: a power of two

// Takes the lowest set bit away and looks whether anything remains: 16 & 15 is 0, but 12 & 11 is
// 8.
bool IsPowerOfTwo(unsigned edge) { return (edge & (edge - 1)) == 0; }

// Some screens are as wide as a power of two, none is as high. Lines have the others, and stand for both.
bool IsLikeTheScreen(DWORD usage, DWORD facts) { return usage && !(facts & EvenHeight); }

// DrawNext finds the code for a V or P word by this number, so it must be the hash that Record
// writes for the same text. Which text counts depends on the code's stage.
std::uint64_t HashCode(const ShaderCode& code) {
    return HashText(code.stage == ShaderCode::Stage::Vertex ? code.vertex.text : code.pixel.text);
}

std::vector<std::string> ReadLines(const std::string& file) {
    std::vector<std::string> lines;
    // A file that can't be read gives no lines, just like an empty one.
    std::istringstream text(ReadWholeText(file).value_or(""));
    for (std::string line; std::getline(text, line);)
        if (!line.empty() && line[0] != ';')
            lines.push_back(line);
    return lines;
}

// Which state must be on for another one to count; 0 for none.
DWORD SwitchOf(DWORD state) {
    // The states listed first are exceptions to the rule by groups further down. The switches must
    // give 0: if one needed itself to be on, switching off what a new device has on, such as
    // lighting, would never get into a line.
    switch (state) {
    case D3DRS_ALPHAFUNC:
        return D3DRS_ALPHATESTENABLE;
    case D3DRS_FOGTABLEMODE:
    case D3DRS_FOGVERTEXMODE:
    case D3DRS_RANGEFOGENABLE:
        return D3DRS_FOGENABLE;
    case D3DRS_LIGHTING:
    case D3DRS_NORMALIZENORMALS:
    case D3DRS_POINTSCALEENABLE:
    case D3DRS_ALPHABLENDENABLE:
    case D3DRS_COLORWRITEENABLE:
    case D3DRS_ZENABLE:
    case D3DRS_STENCILENABLE:
        return 0;
    default:
        break;
    }
    // What isn't named above follows its group, so a depth state needs D3DRS_ZENABLE and a stencil
    // state D3DRS_STENCILENABLE.
    switch (ChangeOfRenderState(state)) {
    case ChangedBlending:
        return D3DRS_ALPHABLENDENABLE;
    case ChangedDepth:
        return D3DRS_ZENABLE;
    case ChangedStencil:
        return D3DRS_STENCILENABLE;
    case ChangedVertexStage:
        return D3DRS_LIGHTING;
    default:
        return 0;
    }
}

// True when the device itself transforms and lights the vertices: there is no vertex shader, and
// the positions aren't transformed already. Without a vertex shader the layout must be there.
bool HasFixedGeometry(const DeviceState& state) {
    return !state.vertexShader && !state.layout->IsTransformed();
}

// Tells whether a render state makes a draw one of another kind. A state without effect is
// dropped, so that draws which differ just in it share a line: D3DRS_ALPHAFUNC counts only while
// the alpha test is on. The blend factor and the stencil reference are left out even when they are
// in use, so their values don't multiply the lines.
bool Counts(const DeviceState& device, DWORD state) {
    if (state == D3DRS_DITHERENABLE || state == D3DRS_ANTIALIASEDLINEENABLE)
        return true;
    const std::uint32_t change = ChangeOfRenderState(state);
    constexpr std::uint32_t counting =
        ChangedBlending | ChangedDepth | ChangedStencil | ChangedVertexStage | ChangedPixelStage;
    const DWORD needed = SwitchOf(state);
    return (change & counting) && state != D3DRS_BLENDFACTOR && state != D3DRS_STENCILREF &&
           (change != ChangedVertexStage || HasFixedGeometry(device)) && (!needed || device.IsOn(needed));
}

// Collects the text of one kind. Words are parted by spaces and the numbers in a word by dots,
// which is how ReadWords takes them apart.
class Line {
public:
    // Add('r', 7, 0) appends "r7.0". A word may have five numbers at most, as Word has room for no
    // more; the e and t words use all five.
    template <typename... Number>
    void Add(char letter, Number... numbers) {
        text += text.empty() ? "" : " ";
        text += letter;
        const char* separator = "";
        ((text += separator + std::to_string(std::uint64_t(numbers)), separator = "."), ...);
    }
    std::string text;
};

// Coordinates count in stages that are off, too: the vertex stage makes them all.
void AddStages(Line& line, const DeviceState& state, const DeviceState& start) {
    // With both shaders set, the fixed stages take no part in the draw.
    if (state.vertexShader && state.pixelShader)
        return;
    bool isOn = true;
    for (unsigned i = 0; i < stageCount; ++i)
        for (DWORD k = 0; k < state.stages[i].size(); ++k) {
            // The first stage whose colour operation is D3DTOP_DISABLE ends the chain, and from
            // there on just these two states are written.
            const bool isCoordinate = k == D3DTSS_TEXCOORDINDEX || k == D3DTSS_TEXTURETRANSFORMFLAGS;
            if (state.stages[i][k] != start.stages[i][k] && (isOn || isCoordinate) &&
                ChangeOfStageState(k) != ChangedStageConstants)
                line.Add('g', i, k, state.stages[i][k]);
            // This comes after the state was compared, so the disabling operation itself still
            // gets into the line. If stage 0 is switched off, the line has "g0.1.1" and the
            // drawing side ends the chain at the same place.
            if (k == D3DTSS_COLOROP && state.stages[i][k] == D3DTOP_DISABLE)
                isOn = false;
        }
}

// Writes nothing for an empty sampler, not even its sampler states. The exact size is left out, as
// MakeTexture needs no more than the facts, and of the usage just the two target bits remain.
void AddTexture(Line& line, unsigned sampler, const DeviceState& state, const DeviceState& start) {
    const TextureStorage* const texture = StorageOf(state.textures[sampler].Get());
    if (!texture)
        return;
    const TextureStorage::Size size = texture->LevelSize(0);
    const DWORD usage =
        texture->Describe(0, D3DRTYPE_TEXTURE).Usage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL);
    unsigned facts = (IsPowerOfTwo(size.width) ? EvenWidth : 0) |
                     (IsPowerOfTwo(size.height) ? EvenHeight : 0) | (texture->Levels() > 1 ? WithLevels : 0);
    // Both widths of a screen must give the same text, or the file would depend on the resolution
    // it was recorded with. DrawOnScreens brings the other width back.
    if (IsLikeTheScreen(usage, facts))
        facts &= ~EvenWidth;
    line.Add('t', sampler, unsigned(texture->Kind()), texture->Format().format, usage, facts);
    for (DWORD k = 0; k < state.samplers[sampler].size(); ++k)
        if (state.samplers[sampler][k] != start.samplers[sampler][k] && k != D3DSAMP_BORDERCOLOR)
            line.Add('s', sampler, k, state.samplers[sampler][k]);
}

// A stride is written just for streams that an element reads and that have a buffer, so a stream
// left over from an earlier draw doesn't make a new kind. The layout must be set.
void AddVertices(Line& line, const DeviceState& state) {
    std::uint32_t streams = 0;
    for (const D3DVERTEXELEMENT9& element : state.layout->elements) {
        line.Add('e', element.Stream, element.Offset, element.Type, element.Usage, element.UsageIndex);
        streams |= 1u << element.Stream;
    }
    for (unsigned i = 0; i < streamCount; ++i)
        if (streams >> i & 1 && state.streams[i].buffer)
            line.Add('v', i, state.streams[i].stride);
}

} // namespace

// ---- Recording

DrawRecorder::DrawRecorder() {
    // Without the variable the file name stays empty and IsOn is false. Lines from earlier runs
    // are read first, so recording adds to the file rather than repeating it.
    const char* const given = std::getenv("TARN_DRAWS");
    if (!given)
        return;
    file = given;
    for (const std::string& line : ReadLines(file))
        known.insert(line);
}

// Builds the line in a fixed order of words, because kinds are compared as text: the same state
// must give the same characters. A colour target and a vertex layout must be set, since both are
// used unchecked.
void DrawRecorder::Record(const DeviceState& state, const Targets& targets, D3DPRIMITIVETYPE type,
                          std::uint32_t samplers) {
    static const DeviceState start;
    Line line;
    // Strips and fans count as their lists: a triangle strip, 5, becomes 4 and a line strip, 3,
    // becomes 2.
    line.Add('p', type > D3DPT_LINESTRIP ? D3DPT_TRIANGLELIST : std::min(type, D3DPT_LINELIST));
    line.Add('c', targets.colour->Storage().Format().format);
    if (targets.depth && state.UsesDepth())
        line.Add('d', targets.depth->Storage().Format().format);
    if (state.vertexShader)
        line.Add('V', HashText(static_cast<VertexShader&>(*state.vertexShader).Source().text));
    if (state.pixelShader)
        line.Add('P', HashText(static_cast<PixelShader&>(*state.pixelShader).Source().text));
    for (DWORD i = 0; i < state.render.size(); ++i)
        if (state.render[i] != start.render[i] && Counts(state, i))
            line.Add('r', i, state.render[i]);
    AddStages(line, state, start);
    for (unsigned i = 0; i < samplerCount; ++i)
        if (samplers >> i & 1)
            AddTexture(line, i, state, start);
    AddVertices(line, state);
    if (HasFixedGeometry(state) && state.IsOn(D3DRS_LIGHTING)) {
        unsigned lights = 0;
        // Counts enabled lights and stops writing at lightCount. Their types matter, but not their
        // places in the list.
        for (const Light& light : state.lights)
            if (light.enabled && lights++ < lightCount)
                line.Add('l', light.values.Type);
    }
    // The insertion succeeds just the first time a text comes, so repeated draws cost a look-up
    // and no writing.
    if (known.insert(line.text).second)
        AppendToFile(file, line.text + "\n");
}

// ---- Drawing

namespace {

// Numbers that the text doesn't have stay 0. They have 64 bits because the hash of a shader's text
// needs them; for the other words Take cuts them down to DWORD.
struct Word {
    char letter;
    std::array<std::uint64_t, 5> numbers;
};

std::vector<Word> ReadWords(const std::string& line) {
    std::vector<Word> words;
    std::istringstream text(line);
    for (std::string part; text >> part;) {
        Word& word = words.emplace_back(Word{part[0], {}});
        const char* at = part.c_str() + 1;
        // Reads until a number isn't followed by a dot: "r7.0" gives the letter r, then 7 and 0.
        // Anything behind a fifth number is ignored.
        for (std::uint64_t& number : word.numbers) {
            char* end = nullptr;
            number = std::strtoull(at, &end, 10);
            if (*end != '.')
                break;
            at = end + 1;
        }
    }
    return words;
}

bool IsShader(const Word& word) { return word.letter == 'V' || word.letter == 'P'; }

// Draws one triangle without any size, as a line describes it. A damaged one at most draws something else.
class KindOfDraw {
public:
    // Takes the depth surface away, so that a line without a d word is drawn without one first.
    // Other states stay as they are: a line leaves out what equals a new device, so the device
    // must come in with those states and without shaders.
    explicit KindOfDraw(IDirect3DDevice9& device)
        : device(device) {
        device.SetDepthStencilSurface(nullptr);
        D3DMATRIX projection; // with depth, as fog may need
        D3DXMatrixIdentity(&projection);
        // With this, w becomes z + 1 instead of a constant 1.
        projection._34 = 1;
        device.SetTransform(D3DTS_PROJECTION, &projection);
    }

    // Applies one word to the device at once, except for the primitive type and the vertex
    // elements, which wait for Draw. V and P words must go to SetShader instead, since their
    // hashes would lose their upper half here.
    void Take(const Word& word) {
        Numbers n{};
        std::transform(word.numbers.begin(), word.numbers.end(), n.begin(),
                       [](std::uint64_t number) { return DWORD(number); });
        switch (word.letter) {
        case 'p':
            // A number out of range becomes the nearest valid type, 0 a point list for instance.
            type = D3DPRIMITIVETYPE(std::clamp<DWORD>(n[0], D3DPT_POINTLIST, D3DPT_TRIANGLEFAN));
            break;
        case 'c':
            SetTarget(D3DFORMAT(n[0]));
            break;
        case 'd':
            SetDepth(D3DFORMAT(n[0]));
            break;
        case 'r':
            device.SetRenderState(n[0], n[1]);
            break;
        case 'g':
            device.SetTextureStageState(n[0], n[1], n[2]);
            break;
        case 's':
            device.SetSamplerState(n[0], n[1], n[2]);
            break;
        case 't':
            // Recorded without EvenWidth, a texture like the screen is first made with the uneven
            // width. It is kept in the list so that DrawOnScreens can swap it for the other one.
            SetTexture(n);
            if (IsLikeTheScreen(n[3], n[4]))
                screens.push_back(n);
            break;
        case 'e':
            // The 0 is the default method, which lines don't record.
            elements.push_back({WORD(n[0]), WORD(n[1]), BYTE(n[2]), 0, BYTE(n[3]), BYTE(n[4])});
            break;
        case 'v':
            SetStream(n[0], n[1]);
            break;
        case 'l':
            AddLight(D3DLIGHTTYPE(n[0]));
            break;
        default:
            break;
        }
    }

    // To be called once, after the last word, as it closes the list of elements. Without a target
    // of the line's format or without a valid declaration nothing is drawn; DrawNext notes the
    // line as done all the same, so such a kind isn't tried at the next start.
    void Draw() {
        elements.push_back(D3DDECL_END());
        IDirect3DVertexDeclaration9* made = nullptr;
        if (!hasTarget || FAILED(device.CreateVertexDeclaration(elements.data(), &made)))
            return;
        const auto declaration = Held<IDirect3DVertexDeclaration9>::Adopt(made);
        device.SetVertexDeclaration(declaration.Get());
        DrawOnScreens();
        if (hasDepth)
            return;
        // A target keeps the depth surface that draws before it have used, and needs other code then.
        SetDepth(D3DFMT_D24S8);
        device.Clear(0, nullptr, D3DCLEAR_ZBUFFER, 0, 1, 0);
        DrawOnScreens();
    }

private:
    using Numbers = std::array<DWORD, 5>;
    // One edge is a power of two and the other isn't, which is the difference that the facts
    // record. Targets and depth surfaces both use the first, so the depth surface is never smaller
    // than its target.
    static constexpr UINT edge = 16, unevenEdge = 12;

    // Draws with the textures as they are, then flips the width of those like the screen and draws
    // again. A second call starts with the widths the first one ended with and flips them back, so
    // it covers both as well, in the opposite order.
    void DrawOnScreens() {
        device.DrawPrimitive(type, 0, 1);
        for (Numbers& screen : screens) {
            screen[4] ^= EvenWidth;
            SetTexture(screen);
        }
        if (!screens.empty())
            device.DrawPrimitive(type, 0, 1);
    }

    void SetTexture(const Numbers& n) {
        // The texture made here is held just for this call, so the device must keep a reference of
        // its own.
        device.SetTexture(n[0], MakeTexture(TextureKind(n[1]), D3DFORMAT(n[2]), n[3], n[4]).Get());
    }

    // hasTarget stays false when a step fails, which keeps Draw from drawing into whatever target
    // was set before.
    void SetTarget(D3DFORMAT format) {
        const Held<IDirect3DBaseTexture9> texture =
            MakeTexture(TextureKind::Plane, format, D3DUSAGE_RENDERTARGET, EvenWidth | EvenHeight);
        IDirect3DSurface9* surface = nullptr;
        if (!texture || FAILED(static_cast<IDirect3DTexture9&>(*texture).GetSurfaceLevel(0, &surface)))
            return;
        hasTarget = !FAILED(device.SetRenderTarget(0, surface));
        surface->Release();
    }

    // If the surface can't be made, hasDepth stays false and Draw goes on as for a line without
    // depth.
    void SetDepth(D3DFORMAT format) {
        IDirect3DSurface9* surface = nullptr;
        if (FAILED(device.CreateDepthStencilSurface(edge, edge, format, D3DMULTISAMPLE_NONE, 0, false,
                                                    &surface, nullptr)))
            return;
        device.SetDepthStencilSurface(surface);
        surface->Release();
        hasDepth = true;
    }

    Held<IDirect3DBaseTexture9> MakeTexture(TextureKind kind, D3DFORMAT format, DWORD usage, DWORD facts) {
        // 0 levels asks for the whole chain down to 1 x 1, which is five levels for an edge of 16.
        const UINT width = facts & EvenWidth ? edge : unevenEdge,
                   height = facts & EvenHeight ? edge : unevenEdge, levels = facts & WithLevels ? 0 : 1;
        IDirect3DTexture9* plane = nullptr;
        IDirect3DCubeTexture9* cube = nullptr;
        IDirect3DVolumeTexture9* volume = nullptr;
        switch (kind) {
        case TextureKind::Plane:
            device.CreateTexture(width, height, levels, usage, format, D3DPOOL_DEFAULT, &plane, nullptr);
            return Held<IDirect3DBaseTexture9>::Adopt(plane);
        case TextureKind::Cube:
            device.CreateCubeTexture(width, levels, usage, format, D3DPOOL_DEFAULT, &cube, nullptr);
            return Held<IDirect3DBaseTexture9>::Adopt(cube);
        // Any other number in a line, a damaged one too, ends up here as a volume.
        default:
            device.CreateVolumeTexture(width, height, edge, levels, usage, format, D3DPOOL_DEFAULT, &volume,
                                       nullptr);
            return Held<IDirect3DBaseTexture9>::Adopt(volume);
        }
    }

    void SetStream(DWORD stream, DWORD stride) {
        // One primitive reads three vertices at most, so 2048 * 3 = 6144 bytes are enough for
        // strides up to 2048.
        constexpr UINT longestStride = 2048, corners = 3;
        IDirect3DVertexBuffer9* buffer = nullptr;
        device.CreateVertexBuffer(longestStride * corners, 0, 0, D3DPOOL_MANAGED, &buffer, nullptr);
        device.SetStreamSource(stream, buffer, 0, stride);
        buffer->Release();
    }

    void AddLight(D3DLIGHTTYPE kind) {
        D3DLIGHT9 light{};
        light.Type = kind;
        // A directional light or a spotlight needs a direction that isn't zero; the other values
        // may stay 0.
        light.Direction = {0, 0, 1};
        device.SetLight(lights, &light);
        device.LightEnable(lights++, true);
    }

    IDirect3DDevice9& device;
    std::vector<D3DVERTEXELEMENT9> elements;
    std::vector<Numbers> screens;
    D3DPRIMITIVETYPE type = D3DPT_TRIANGLELIST;
    DWORD lights = 0;
    bool hasTarget = false, hasDepth = false;
};

} // namespace

// Compares the list with the done file, whose first line names the driver. A different name or a
// missing file starts the file again with just that line, so the whole list is due. Without a list
// nothing is written, and AddShader and DrawNext have nothing to do.
DrawList::DrawList(const std::string& driver) {
    const std::vector<std::string> listed = ReadLines(ListFile);
    if (listed.empty())
        return;
    std::vector<std::string> done = ReadLines(DoneFile);
    if (done.empty() || done[0] != driver) {
        CreateFolder("ShaderCache");
        WriteWholeFile(DoneFile, driver + "\n");
        done.clear();
    }
    // Sorting is for the binary search below. It has to come after the driver was compared, as the
    // first line loses its place here.
    std::sort(done.begin(), done.end());
    for (const std::string& line : listed) {
        if (std::binary_search(done.begin(), done.end(), line))
            continue;
        Kind& kind = kinds.emplace_back(Kind{line, {}});
        for (const Word& word : ReadWords(line))
            if (IsShader(word))
                kind.shaders.push_back(word.numbers[0]);
    }
}

// Keeps a weak reference, so the list doesn't hold a shader in memory that the game has released.
// While the first code of a text lives, later ones with the same text are ignored; once it is
// gone, the next one takes its place.
void DrawList::AddShader(const std::shared_ptr<const ShaderCode>& code) {
    // Needed even for looking whether there are kinds, since DrawNext takes them out on its own
    // thread.
    const std::lock_guard guard(mutex);
    if (kinds.empty())
        return;
    std::weak_ptr<const ShaderCode>& known = codes[HashCode(*code)];
    if (known.expired())
        known = code;
}

// The caller must hold the mutex. A line without shaders is loaded from the start, as there is
// nothing to wait for.
bool DrawList::IsLoaded(const Kind& kind) const {
    return std::all_of(kind.shaders.begin(), kind.shaders.end(), [&](std::uint64_t shader) {
        const auto code = codes.find(shader);
        return code != codes.end() && !code->second.expired();
    });
}

// Draws one kind and returns how many could be drawn, this one included: 3 means that two more are
// ready. 0 means that nothing was drawn, though kinds may still wait for their shaders. The made
// shaders are used outside the mutex, so calls must stay on one thread.
std::size_t DrawList::DrawNext(IDirect3DDevice9& device) {
    Kind next;
    std::size_t left = 0;
    {
        const std::lock_guard guard(mutex);
        const auto isLoaded = [&](const Kind& kind) { return IsLoaded(kind); };
        const auto found = std::find_if(kinds.begin(), kinds.end(), isLoaded);
        if (found == kinds.end()) {
            // Nothing can be drawn now, so the made shaders go. Should more code be loaded later,
            // SetShader makes what it needs again.
            vertexShaders.clear();
            pixelShaders.clear();
            return 0;
        }
        // Counting can start at the one found, since none before it is loaded.
        left = static_cast<std::size_t>(std::count_if(found, kinds.end(), isLoaded));
        // The kind leaves the list under the mutex, and the slow part follows without it, so
        // threads that add shaders don't wait for the driver.
        next = std::move(*found);
        kinds.erase(found);
    }
    KindOfDraw draw(device);
    for (const Word& word : ReadWords(next.line))
        if (IsShader(word))
            SetShader(device, word.numbers[0]);
        else
            draw.Take(word);
    draw.Draw();
    // Written after the draw: if the program ends in the middle, the kind is still due at the next
    // start.
    AppendToFile(DoneFile, next.line + "\n");
    return left;
}

void DrawList::SetShader(IDirect3DDevice9& device, std::uint64_t shader) {
    std::shared_ptr<const ShaderCode> code;
    {
        const std::lock_guard guard(mutex);
        // The strong reference keeps the code alive while the shader is made, even if the game
        // releases it meanwhile.
        code = codes[shader].lock();
    }
    if (!code)
        return; // released a moment ago
    if (code->stage == ShaderCode::Stage::Vertex) {
        Held<IDirect3DVertexShader9>& made = vertexShaders[shader];
        IDirect3DVertexShader9* fresh = nullptr;
        // Made once for each hash and then shared by the kinds that follow. A failure leaves the
        // entry empty, so the next kind with this shader tries again.
        if (!made && !FAILED(device.CreateVertexShader(code, &fresh)))
            made = Held<IDirect3DVertexShader9>::Adopt(fresh);
        device.SetVertexShader(made.Get());
    } else {
        Held<IDirect3DPixelShader9>& made = pixelShaders[shader];
        IDirect3DPixelShader9* fresh = nullptr;
        if (!made && !FAILED(device.CreatePixelShader(code, &fresh)))
            made = Held<IDirect3DPixelShader9>::Adopt(fresh);
        device.SetPixelShader(made.Get());
    }
}

} // namespace graphics
