#pragma once

class Mission;
class N5cVM;

// The global `scenario`, through which a mission's scripts reach the running game.
void RegisterScenario(N5cVM& vm, Mission& mission);
