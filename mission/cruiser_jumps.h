#pragma once

class LiveObjects;
class dmWorld;

// Every frame: cruisers whose jump has begun are taken to where they want to go.
void LeadCruisersOn(LiveObjects& objects, const dmWorld& world);
