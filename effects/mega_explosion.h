#pragma once

#include "engine/core/task.h"
#include "engine/core/vector.h"

#include <memory>
#include <string>
#include <vector>

class ExplosionElement;
class N5aApplication;
class N5sSoundBuffer;

// Every explosion of the game: at a place, so and so large, of one of the kinds that the settings describe
// (see [Explosion] in tarn.ini). It shows, sounds, shakes the player's view and goes, all by itself:
//
//   MegaExplosion::Start(game, position, 40, velocity, MegaExplosion::OfCharge);
class MegaExplosion : public N5aTask {
public:
    // Those that the game starts by itself, as the settings count them.
    enum Kind : unsigned {
        OfPiece = 0, // that comes off; and hits
        OfShip = 1,
        OfCharge = 2,
        OfMeteor = 4,
        OfStation = 5,
        OfAsteroid = 7
    };
    static constexpr Kind Kinds[] = {OfPiece, OfShip, OfCharge, OfMeteor, OfStation, OfAsteroid};

    // Metres and metres per second. In local space it belongs to a room and stands in the room's coordinates:
    // then nothing shakes and sounds.
    MegaExplosion(N5aApplication& game, const std::string& file, const std::string& section,
                  const TVector<double>& position, float scale, const N5mVector& velocity, unsigned kind,
                  bool localSpace);
    ~MegaExplosion() override;

    static void Start(N5aApplication& game, const TVector<double>& position, float scale,
                      const N5mVector& velocity = {}, unsigned kind = OfPiece, bool localSpace = false);

    void Update() override;

private:
    struct Description; // what the settings say about its kind

    void Show(ExplosionElement* element);
    void ShowParts(const Description& description);
    void ShowPart(float start, std::uint32_t priority);
    void ShowPieces(const Description& description);
    void ShowFlash(const Description& description);
    void ShowRing(const Description& description);
    void ShowSmokeOverLand();
    void StartSound(const Description& description);
    void PlaceSound(int apply);
    void Burst();

    N5aApplication& game;
    TVector<double> position;
    const N5mVector velocity;
    const float scale;
    const bool localSpace;
    std::vector<std::string> textures; // of its parts
    std::string colourTexture;
    std::unique_ptr<N5sSoundBuffer> sound;
    float age = 0;            // seconds, as those below
    float burstCountdown = 0; // until more parts come
    float sinceBurst = 0;
    int partsToCome = 0;
};
