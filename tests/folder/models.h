#pragma once

#include <string>

// The models that the folder's texts name: boxes, written as text.
void BuildModels(const std::string& folder);
