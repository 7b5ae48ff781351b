#pragma once

#include <string>

class N5tNode;

// For effects that draw people and other models with bones by vertex shaders of their own.

constexpr int MostBones = 8; // that move one vertex

// Assembly that leaves the vertex v0 in r5, as its bones have moved it. It defines c11 and reads the bones
// from c20 on, where meshes put them.
std::string MoveByBones(int bones);

int CountBones(N5tNode& mesh); // that move each of its vertices
