#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/ground_map.h"
#include "planets/square_painter.h"
#include "platform/threads.h"

#include <array>
#include <functional>
#include <memory>
#include <string>

// A picture of a planet's surface, or of its clouds, for a camera not far from it, the finer, the nearer a
// place is to the point below the camera. It is painted beside the game, and anew when the camera has left
// its middle.
class PlanetPlanes {
public:
    // Of a surface that shows them. Lines of the pixel shader that end in "before" are about the old picture:
    // they are left out as long as there is only one. Others may always be left out.
    class Shaders {
    public:
        Shaders() = default;
        Shaders(const char* vertexPath, const char* pixelPath, const D3DVERTEXELEMENT9* layout,
                const std::string& without = {})
            : changing(ShaderPair::FromFiles(vertexPath, pixelPath, layout, without))
            , alone(ShaderPair::FromFiles(vertexPath, pixelPath, layout, without + " before")) {}

        explicit operator bool() const { return changing && alone; }
        void Bind(const PlanetPlanes& planes) const { (planes.IsChanging() ? changing : alone).Bind(); }

    private:
        ShaderPair changing, alone;
    };

    struct Subject {
        // The first job asks for it.
        std::function<std::unique_ptr<const SquarePainter>()> makePainter;
        // What it is painted from: a later game finds its pictures by that. May be empty.
        std::function<std::string()> describe;
        // Heights of squares: that for a camera one radius high, as one for its own height would have more
        // pixels than the screen at the horizon, and fewer below; and the least, below which it gets no
        // finer.
        double wanted, lowest;
        // Kilometres of height: from lower down nothing of it is seen but coasts. It may have none.
        double coastsBelow = 0;
    };
    static constexpr double GroundTakesOver = 58; // kilometres, see planets/landscape.h
    static Subject Ground(const std::string& folder, const GroundMap& map, double radius);

    // The radius in kilometres; the size in pixels, of which the picture has twice as many along each side.
    PlanetPlanes(Subject subject, double radius, int size);
    ~PlanetPlanes();

    // Once a frame, which took so many seconds.
    void Follow(const BodyView& view, float time);
    // All that is wanted there is painted at once, or found where an earlier game has left it. From far away
    // there is nothing until it is followed.
    void Finish(const BodyView& view);
    void Release();
    // Makes what a flight needs, which takes longer than a frame has time. False without memory for it.
    bool MakePictures();
    bool IsReady() const { return pictures[1].texture != nullptr; } // to be drawn with
    // How much of it is seen, 0 to 1: it takes the globe's place little by little.
    float GetPart(const BodyView& view) const;
    double GetCameraHeight() const; // for which the picture is painted; kilometres
    // How many pixels of the screen are covered by one of the picture, straight below the camera.
    double GetPixelSize(const BodyView& view) const;
    // The cameras for which the new picture and the one before are painted: how high they are, and how far
    // the places below them and below this camera lie apart; kilometres.
    struct Eye {
        double height, aside;
    };
    std::array<Eye, 2> GetEyes(const BodyView& view) const;

    // A new picture takes the old one's place little by little, too. Shaders get both, the new one first, and
    // how much of it is seen.
    std::array<IDirect3DTexture9*, 2> GetPictures() const;
    float GetNewPart() const { return static_cast<float>(fresh); }
    bool IsChanging() const { return fresh < 1; }
    // While a picture takes the other's place, and later: shaders differ.
    template <class Draw>
    void DrawInBothStates(Draw draw) {
        const double before = fresh;
        for (const double part : {0.5, 1.0}) {
            fresh = part;
            draw();
        }
        fresh = before;
    }
    // Where a place lies on both: four vertex constants, for places so far from an origin, of which a radius
    // is so many units. Shaders divide what they get by 1 and the root of 1 and its square: -1 to 1 is the
    // picture.
    void SetVertexConstants(UINT firstRegister, const TVector<double>& origin = {}, double unit = 1) const;

private:
    struct Picture {
        TextureHolder texture;
        SquarePainter::Square square;
        bool isPainted = false;
    };
    struct Job;

    bool IsPainted() const { return pictures[shown].isPainted; }
    double GetHeight(const BodyView& view) const { return view.camera.Length() - radius; }
    bool IsFar(const BodyView& view) const;
    double GetWantedHeight(const BodyView& view) const; // of a square
    bool ShowsCoastsOnly(const BodyView& view) const;
    void LookAhead(const BodyView& view, float time);
    double GetReach(const SquarePainter::Square& square) const;
    SquarePainter::Square FindWanted(const BodyView& view) const;
    // In this light, and not farther from its middle than so many radii.
    bool IsPaintedFor(const SquarePainter::Square& square, const BodyView& view, double reach) const;
    bool Suits(const SquarePainter::Square& square, const BodyView& view) const;
    bool IsFinerThanShown(const SquarePainter::Square& whole, const BodyView& view) const;
    bool Covers(const SquarePainter::Square& square, const BodyView& view) const;
    bool IsBusy() const;
    void EndJob(); // waits for the painter
    void PutAway();
    void Begin(const BodyView& view);
    void Paint(Job& job, int threads);
    bool Keep(Job& job, int strips); // says whether that is all of it
    void Show(const SquarePainter::Square& square);

    const Subject subject;
    const double radius; // kilometres
    const int size;

    std::unique_ptr<const SquarePainter> painter;
    std::array<Picture, 2> pictures;
    std::size_t shown = 0;
    double fresh = 1, arrived = 0;     // how much is seen of the shown one, and of both, as time goes by
    double heightBefore = 0, rise = 0; // in the last frame; what will be added in a second, as a part of it
    std::unique_ptr<Job> job;          // paints the other one
    std::unique_ptr<Job> lastWhole;    // for a camera that turns back where only coasts are painted
    std::atomic<bool> stop{false};
    std::unique_ptr<Thread> worker; // for a job that has yet to be painted
};
