#pragma once

#include <atomic>
#include <utility>

// Weak references: for whatever a script value, a task or another object may outlive.
//
//   class Ship : public WeakTarget { ... };
//   WeakReference<Ship> target = ship;
//   if (Ship* alive = target.Get()) ...
//
// A reference never keeps its target alive. Once the target is gone, Get answers null for good, even when
// another object has come to stand at the same address. References may be copied and dropped on any thread;
// that the target lives on while another thread uses it is for its owner to see to.

class WeakTarget {
public:
    WeakTarget() = default;
    WeakTarget(const WeakTarget&) {} // a copy is an object of its own: nobody refers to it yet
    WeakTarget& operator=(const WeakTarget&) { return *this; }

    // Ends all references now. For classes whose destructors run game code, as their first step.
    void ForgetReferences() {
        if (Life* old = life.exchange(nullptr)) {
            old->ended.store(true, std::memory_order_release);
            old->Drop();
        }
    }

protected:
    ~WeakTarget() { ForgetReferences(); }

private:
    template <class T>
    friend class WeakReference;

    // Outlives the target as long as anybody asks for it.
    struct Life {
        std::atomic<int> holders{1};
        std::atomic<bool> ended{false};

        void Hold() { holders.fetch_add(1, std::memory_order_relaxed); }
        void Drop() {
            if (holders.fetch_sub(1, std::memory_order_acq_rel) == 1)
                delete this;
        }
    };

    Life* HoldLife() const {
        Life* current = life.load(std::memory_order_acquire);
        if (!current) {
            Life* made = new Life;
            if (life.compare_exchange_strong(current, made))
                current = made;
            else
                delete made;
        }
        current->Hold();
        return current;
    }

    mutable std::atomic<Life*> life{nullptr};
};

template <class T>
class WeakReference {
public:
    WeakReference() = default;
    WeakReference(T* target)
        : target(target)
        , life(target ? target->HoldLife() : nullptr) {}
    WeakReference(const WeakReference& other)
        : target(other.target)
        , life(other.life) {
        if (life)
            life->Hold();
    }
    WeakReference(WeakReference&& other) noexcept { swap(other); }
    ~WeakReference() {
        if (life)
            life->Drop();
    }
    WeakReference& operator=(WeakReference other) noexcept {
        swap(other);
        return *this;
    }

    // Null when there is none or it has gone.
    T* Get() const { return life && !life->ended.load(std::memory_order_acquire) ? target : nullptr; }

    explicit operator bool() const { return Get() != nullptr; }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }

    // True for a reference whose target has gone; one that never had a target is not lost.
    bool IsLost() const { return life && !Get(); }

    friend bool operator==(const WeakReference& a, const WeakReference& b) { return a.Get() == b.Get(); }
    friend bool operator==(const WeakReference& a, const T* b) { return a.Get() == b; }

private:
    void swap(WeakReference& other) noexcept {
        std::swap(target, other.target);
        std::swap(life, other.life);
    }

    T* target = nullptr;
    WeakTarget::Life* life = nullptr;
};
