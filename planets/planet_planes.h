#pragma once

#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/planet_painter.h"
#include "platform/threads.h"

#include <atomic>
#include <memory>
#include <string>
#include <vector>

// Pictures of a planet's surface for whoever is not far from it: one of all that is seen, and planes round
// the point below the camera, each finer than the one before. They are painted beside the game, and anew when
// the camera has left their middle.
class PlanetPlanes {
public:
    // The radius in kilometres; the size of each picture in pixels.
    PlanetPlanes(const std::string& folder, const GroundMap& map, double radius, int size);
    ~PlanetPlanes();

    // Once a frame, which took so many seconds. From far away they are given back.
    void Follow(const BodyView& view, float time);
    // All that is wanted there is painted at once, or found where an earlier game has left it. From far away they are empty until they are followed.
    void Finish(const BodyView& view);
    void Release();
    // Makes what a flight needs, which takes longer than a frame has time. Only while something is drawn.
    void MakePictures();
    bool IsReady() const { return shown != nullptr; }
    // How much of them is seen, 0 to 1: they take the globe's place little by little.
    float GetPart(const BodyView& view) const;

    // What shaders need to find a place on them: four vertex constants, for places so far from an origin, of
    // which a radius is so many units; and six pixel constants.
    void SetVertexConstants(const BodyView& view, UINT firstRegister, const TVector<double>& origin = {},
                            double unit = 1) const;
    void SetPixelConstants(const BodyView& view, UINT firstRegister) const;
    // Where vertices themselves say what lies on which plane: nine vertex constants, and two pixel constants.
    void SetGlobeConstants(const BodyView& view, UINT firstVertexRegister, UINT firstPixelRegister) const;
    IDirect3DTexture9* GetPicture() const;

private:
    static constexpr int Count = 6, Columns = 3; // in one texture
    struct Atlas;
    struct Job;
    struct Plane {
        double half;  // of a side, in radii
        double pixel; // kilometres
    };

    static constexpr std::size_t MostShown = 5;
    struct ShownPlane {
        float scale, u, v; // where it lies in the picture
        float fade;        // how soon it passes into the one before
        float reach;       // squared; the first one has no end
    };
    // Those that are seen, from the one that reaches the horizon to the finest.
    std::array<ShownPlane, MostShown> FindShown(const BodyView& view) const;

    bool IsFar(const BodyView& view) const;
    bool IsBusy() const;
    void EndJob(); // waits for the painter
    double GetHeight(const BodyView& view) const { return view.camera.Length() - radius; }
    // How far from the point below the camera a plane is of use, in radii.
    double GetReach(int index, double height) const;
    bool AddAtlas();
    std::shared_ptr<Atlas> MakeAtlas(const TVector<double>& towards);
    std::unique_ptr<Job> FindJob(const std::shared_ptr<Atlas>& atlas, const BodyView& view) const;
    void Paint(Job& job, int threads);
    void Keep(Job& job);
    class Sender;
    void Spread(const BodyView& view, float time);

    const std::string folder;
    const GroundMap& map;
    const double radius; // kilometres
    const int size;
    std::array<Plane, Count> planes; // the first one is all that is seen

    std::unique_ptr<const Sender> sender;
    std::unique_ptr<const PlanetPainter> painter; // made by the first job
    std::vector<std::shared_ptr<Atlas>> atlases;  // all of them: they serve again and again
    std::shared_ptr<Atlas> shown, next;           // the latter while the former is still needed
    double arrived = 0;                           // how much of what is shown is seen, as time goes by
    std::unique_ptr<Job> job;
    std::atomic<bool> stop{false};
    std::unique_ptr<Thread> worker; // while there is a job
};
