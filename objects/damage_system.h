#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <vector>

class IDirect3DTexture9;
class LiveObject;
class N5tNode;
struct DamageNode;

// Damage in its place. An object has nodes, spheres in its model, each with a condition from 0 (intact) to 1
// (destroyed) that the owner works out from its armour. Where the condition reaches the threshold of a level,
// the level's effects go on: smoke, lights that go dark, other textures. They go off when the node is
// repaired. An ini file says it all:
//
//   [Damage]
//   Node0PositionX=0                 the list ends with the first node that has no place
//   Node0PositionY=0.5
//   Node0PositionZ=-4
//   Node0Radius=3
//   Node0Model=left wing             what it belongs to; with Node0Binded=1 it moves with that
//   Node0Effect=energy part          what happens when it is destroyed
//   Node0Damage0=0.4                 a level, lower ones first
//   Node0Damage0Effect=smoke light   what it does
//   Node0Damage0Effectlight=2        a parameter of one effect
//
// The hit points are in the model's own frame, as the nodes are.
class DamageSystem {
public:
    class Node;

    class Effect {
    public:
        virtual ~Effect() = default;

        // Breaks a system of the owner. Wherever it is listed, it goes on when its node is destroyed.
        virtual bool IsSystemEffect() const { return false; }

        // Its parameters; their keys begin with the given one.
        virtual void Read(const N5String& /*file*/, const N5String& /*section*/, const N5String& /*key*/) {}

        virtual void SwitchOn(const N5mVector& /*hitPoint*/) {}
        virtual void SwitchOff() {}

        virtual void Update(float /*time*/) {}             // these four while it is on
        virtual void ShapeModel(bool /*damaged*/) const {} // or as it was; see Shape
        virtual void BeginRender() {}                      // before the owner's model is drawn; see Cover
        virtual void Render() {}                           // what it draws besides, once a frame

        virtual void BindModel() {}   // the owner's model is there
        virtual void UnbindModel() {} // and goes

        LiveObject& GetOwnerObject() const;
        N5tNode* GetModelNode() const; // of its node; null without a model

        Node* node = nullptr; // set before Read

        // A whole number that says which of the owner's things is meant, counted from 0. The log tells of one
        // that he doesn't have.
        static bool ReadIndex(int& index, int count, const N5String& file, const N5String& section,
                              const N5String& key);
    };

    // An effect that the ini file can name. Whatever begins with a kind's name is of that kind, so that a
    // level may have smoke1 and smoke2; the first one in the list that fits is taken.
    struct EffectKind {
        const char* name;
        std::unique_ptr<Effect> (*create)();
    };
    template <class E>
    static std::unique_ptr<Effect> Create() {
        return std::make_unique<E>();
    }

    struct Level {
        float threshold = 0;
        std::vector<std::unique_ptr<Effect>> effects;
    };

    class Node {
    public:
        explicit Node(DamageSystem& system)
            : system(system) {}
        Node(const Node&) = delete;
        Node& operator=(const Node&) = delete;

        void SetCondition(float newCondition, const N5mVector& hitPoint = {});
        float GetCondition() const { return condition; }
        bool IsDestroyed() const { return condition > 0.999f; }
        unsigned GetActiveLevels() const { return activeLevels; } // from the first one on
        int GetIndex() const;

        // All effects of a class, on or off.
        template <class E, class Do>
        void ForEach(Do action) {
            for (const Level& level : levels)
                ForEach<E>(level, action);
            ForEach<E>(destroyedLevel, action);
        }

        DamageSystem& system;
        N5mVector position;
        float radius = 0;
        N5tNode* modelNode = nullptr;
        std::vector<Level> levels;
        Level destroyedLevel;

        enum Kind : int { Plain = 0, CarriesSystem = 1, CarriesWeapon = 2 };
        int kind = Plain; // set by the system effects of stations

    private:
        friend class DamageSystem;
        template <class E, class Do>
        static void ForEach(const Level& level, Do& action) {
            for (const auto& effect : level.effects)
                if (E* found = dynamic_cast<E*>(effect.get()))
                    action(*found);
        }

        float condition = 0;
        unsigned activeLevels = 0;
        N5String modelNodeName;
        bool followsModel = false;
        N5mVector localPosition;
    };

    // All objects of a type share one model. As long as this lives, it has the shape of one of them: what
    // that has lost isn't there. Code that draws a model, or asks what is met there, holds one.
    class Shape {
    public:
        explicit Shape(const LiveObject& object);
        ~Shape();
        Shape(const Shape&) = delete;
        Shape& operator=(const Shape&) = delete;

    private:
        const DamageSystem* const system;
    };

    explicit DamageSystem(LiveObject& owner)
        : owner(owner) {}
    DamageSystem(const DamageSystem&) = delete;
    DamageSystem& operator=(const DamageSystem&) = delete;

    // Instead of the nodes that it had. Damage that is there already is set afterwards.
    void ReadNodes(const N5String& newFile, const N5String& newSection, std::span<const EffectKind> kinds);

    int GetNodeCount() const { return static_cast<int>(nodes.size()); }
    Node& GetNode(int index) { return *nodes[static_cast<std::size_t>(index)]; }
    const Node& GetNode(int index) const { return *nodes[static_cast<std::size_t>(index)]; }

    // The node that a hit goes to: large ones draw it from further away. 0 without nodes.
    int FindNearestNode(const N5mVector& point) const;
    bool HasLost(const N5mVector& point) const; // what was there has broken off, with the node next to it
    // The nearest one that is accepted; the nearest of all when none is.
    int FindNearestNodeIf(const N5mVector& point, const std::function<bool(const Node&)>& accepts) const;

    // ---- Every frame

    void Update(float time);
    void UpdateNodePositions(); // of those that follow the model
    void BeginRender();
    // Until the model is drawn. With `from` only where that belongs, whatever covers it already.
    void Cover(IDirect3DTexture9*& place, IDirect3DTexture9* texture, const IDirect3DTexture9* from);
    void EndRender();
    void Render();

    // ---- As the owner's model comes and goes

    void BindModel();
    void UnbindModel();

    unsigned GetMaxActiveLevel() const; // how many levels are on where it is worst
    bool IsAnyDestroyed() const;

    LiveObject& owner;
    bool applyEffects = true; // false: only what happens to destroyed nodes is shown

private:
    void ReadLevel(Node& node, Level& level, const N5String& file, const N5String& section,
                   const std::string& prefix, std::span<const EffectKind> kinds);
    template <class Do>
    void ForEachActive(Do action) const;
    void ShapeModel(bool damaged) const;
    template <class Do>
    void ForEachEffect(Do action);

    N5String file, section;
    std::map<IDirect3DTexture9**, IDirect3DTexture9*> covered; // places, and what belongs there
    std::vector<std::unique_ptr<Node>> nodes;
    mutable int shapes = 0; // that live
};

// How far gone a node is, 0 to 1 and beyond: what it has taken of what its energy armour and armour can take.
// One that can take nothing is whole until it is hit.
float GetDamageFraction(const DamageNode& taken, float energyArmour, float armour);
