/*
 * Keeps a stack of names for each thread and joins it into one text, outermost first: pushing a,
 * then b gives "a: b: ".
 */
#include "engine/render/device.h"
#include "platform/system.h"

namespace {

thread_local std::vector<std::string> scopes;

} // namespace

HRESULT DevPushScope(const char* name) {
    scopes.emplace_back(name);
    return S_OK;
}

HRESULT DevPopScope(const char* name) {
    if (scopes.empty())
        MessageBox(name, name);
    else
        scopes.pop_back();
    return S_OK;
}

std::string DevGetScopeText() {
    std::string text;
    for (const std::string& scope : scopes)
        text += scope + ": ";
    return text;
}
