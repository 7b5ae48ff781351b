#pragma once

// A forward engine and the reverse one that works against it. A pilot who has braked waits for a moment
// before he accelerates again: else he would do both in turn.
class ThrottlePair {
public:
    void Update(float time) { sinceChange += time; }

    bool MayAccelerate() { // and does so, if the answer is yes
        if (!accelerates && sinceChange <= Rest)
            return false;
        accelerates = true;
        sinceChange = 0;
        return true;
    }

    void Brake() {
        accelerates = false;
        sinceChange = 0;
    }

private:
    static constexpr float Rest = 2; // seconds

    bool accelerates = false;
    float sinceChange = Rest;
};
