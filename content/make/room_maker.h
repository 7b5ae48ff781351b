#pragma once

#include "content/make/pictures.h"
#include "content/make/shapes.h"

#include <string>
#include <vector>

// The inside of a building, in metres: z up, and from the middle of the room y towards the viewer. Nothing in
// it moves, so its light is worked out here, once for each corner of each surface, with shadows and with what
// the walls throw back.

struct RoomSurface {
    std::string texture; // in Models/Textures
    Colour tint{1, 1, 1};
    float tile = 2; // metres for each repeat
    float glow = 0; // light of its own
};

class RoomMaker {
public:
    // The floor, walls and ceiling, seen from inside.
    void SetHall(const N5mVector& low, const N5mVector& high, const RoomSurface& floor,
                 const RoomSurface& walls, const RoomSurface& ceiling);
    void AddBox(const N5mVector& low, const N5mVector& high, const RoomSurface& surface);
    // For what is small or thin: it throws no shadow.
    void AddShape(const Shape& shape, const RoomSurface& surface, double crease = 40);
    // One repeat of a texture, from the left lower corner as somebody in front of it sees it.
    void AddPicture(const N5mVector& corner, const N5mVector& across, const N5mVector& up,
                    const RoomSurface& surface);
    // A box that shines, as brightly as so many candles.
    void AddLamp(const N5mVector& low, const N5mVector& high, const Colour& colour, float candles);

    // What is added from here on belongs to a node of this name, until the next one.
    void BeginPart(const std::string& name) { part = name; }
    void EndPart() { part.clear(); }

    std::string WriteModel(const std::string& name);

private:
    struct Corner {
        N5mVector position, normal;
        float u, v;
        Colour tint;
        float glow;
        Colour light{0, 0, 0};
    };
    struct Mesh {
        std::string part, texture;
        std::vector<Corner> corners;
        std::vector<std::array<std::uint16_t, 3>> triangles;
    };
    struct Block {
        N5mVector low, high;
        Colour colour;
    };
    struct Lamp {
        N5mVector low, high;
        Colour colour;
        float candles;
    };
    struct Hit {
        float distance;
        N5mVector normal;
        Colour colour;
    };

    Mesh& GetMesh(const RoomSurface& surface);
    void AddFace(const N5mVector& corner, const N5mVector& across, const N5mVector& up,
                 const RoomSurface& surface, bool wholePicture = false);
    void AddBoxFaces(const N5mVector& low, const N5mVector& high, const RoomSurface& surface);
    void LightMeshes();
    // What is nearer than the nearest counts as being there: few samples would else make spots.
    Colour GetLampLight(const N5mVector& place, const N5mVector& normal, int samples, float nearest) const;
    Colour GetThrownLight(const N5mVector& place, const N5mVector& normal) const;
    Hit FindHit(const N5mVector& from, const N5mVector& direction) const;
    bool IsHidden(const N5mVector& from, const N5mVector& to) const;

    std::string part;
    std::vector<Mesh> meshes;
    std::vector<Block> blocks;
    std::vector<Lamp> lamps;
    Block hall{};
    float cellSize = 0.4f; // metres between two corners that are lit; more in large halls
    Colour floorColour, ceilingColour;
};
