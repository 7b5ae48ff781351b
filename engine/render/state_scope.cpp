/*
 * Changes device states for as long as an object lives and puts the old values back at its end.
 * The helpers for depth, blending and textures all come down to Render or Sampler, which ask the
 * device for the current value, keep it in a slot and then set the new one.
 */
#include "engine/render/state_scope.h"

#include "engine/render/device.h"

StateScope::~StateScope() {
    IDirect3DDevice9& device = *DevGetDevice();
    // Last change first, which matters when a state was changed twice: going from 1 to 2 to 3
    // keeps 1 and then 2, and undoing them backwards ends at 1.
    while (count > 0) {
        const Slot& slot = slots[--count];
        if (slot.sampler == RenderState)
            device.SetRenderState(slot.state, slot.before);
        else
            device.SetSamplerState(slot.sampler, slot.state, slot.before);
    }
}

void StateScope::Keep(DWORD sampler, DWORD state, DWORD before) {
    // When the slots are used up, at throws before the count grows and before the device is
    // changed, so the destructor still undoes just what was done.
    slots.at(count) = {sampler, state, before};
    ++count;
}

void StateScope::Render(DWORD state, DWORD value) {
    DWORD before = 0;
    DevGetDevice()->GetRenderState(state, &before);
    // A state that already has the value costs no slot and no call to set it.
    if (before == value)
        return;
    Keep(RenderState, state, before);
    DevGetDevice()->SetRenderState(state, value);
}

void StateScope::Sampler(DWORD sampler, DWORD state, DWORD value) {
    DWORD before = 0;
    DevGetDevice()->GetSamplerState(sampler, state, &before);
    if (before == value)
        return;
    Keep(sampler, state, before);
    DevGetDevice()->SetSamplerState(sampler, state, value);
}

void StateScope::SetDepth(Depth depth) {
    // A depth that is neither DepthOff nor DepthWritten tests against the buffer but leaves it
    // unchanged.
    Render(D3DRS_ZENABLE, depth != DepthOff);
    Render(D3DRS_ZWRITEENABLE, depth == DepthWritten);
    Render(D3DRS_ZFUNC, depth == DepthOff ? D3DCMP_ALWAYS : D3DCMP_LESSEQUAL);
}

void StateScope::Blend(DWORD source, DWORD destination) {
    Render(D3DRS_ALPHABLENDENABLE, 1);
    Render(D3DRS_SRCBLEND, source);
    Render(D3DRS_DESTBLEND, destination);
}

void StateScope::Plain() {
    Render(D3DRS_CULLMODE, D3DCULL_NONE);
    Render(D3DRS_FOGENABLE, 0);
}

void StateScope::Clamp(DWORD sampler) {
    Sampler(sampler, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    Sampler(sampler, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
}

void StateScope::Wrap(DWORD sampler) {
    Sampler(sampler, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
    Sampler(sampler, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP);
}

void StateScope::Filter(DWORD sampler, DWORD filter, DWORD mipFilter) {
    Sampler(sampler, D3DSAMP_MINFILTER, filter);
    Sampler(sampler, D3DSAMP_MAGFILTER, filter);
    Sampler(sampler, D3DSAMP_MIPFILTER, mipFilter);
}
