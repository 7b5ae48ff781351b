#pragma once

// Who calls whom, and the player's end of the line.

class ATS {
public:
    virtual ~ATS() = default;

    virtual void Update() = 0;
};

class PlayerClient {
public:
    virtual ~PlayerClient() = default;

    virtual void Update() = 0;
};
