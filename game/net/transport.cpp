/*
 * Keeps a copy of the platform's list of service providers and looks them up by index, which is
 * invalid until the list has been fetched.
 */
#include "game/net/transport.h"

HRESULT N5nServiceProviders::EnumServiceProviders() {
    providers = ::EnumServiceProviders();
    return S_OK;
}

HRESULT N5nServiceProviders::GetServiceProviderName(DWORD index, std::string& name, GUID* guid) const {
    if (index >= providers.size())
        return E_INVALIDARG;
    name = providers[index].name;
    if (guid)
        *guid = providers[index].guid;
    return S_OK;
}
