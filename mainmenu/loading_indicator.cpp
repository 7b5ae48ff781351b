#include "mainmenu/loading_indicator.h"

std::unique_ptr<LoadingIndicator> MakeLoadingIndicator(const std::string&) { return nullptr; }
