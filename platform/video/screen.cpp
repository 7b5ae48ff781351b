/*
 * Puts decoded pictures on the device's back buffer and presents them. Show writes a picture into
 * a texture in system memory, has it copied to a render target of the same size and stretches that
 * onto the back buffer. MakeTextures keeps both textures until a picture of another size comes.
 * When a step up to the back buffer's description fails, this picture is left out and the next one
 * tries again.
 */
#include "platform/video/screen.h"

#include "platform/graphics/fit_picture.h"

using graphics::Held;

VideoScreen::VideoScreen(IDirect3DDevice9& device)
    : device(&device) {}

bool VideoScreen::MakeTextures(UINT newWidth, UINT newHeight) {
    if (surface && newWidth == width && newHeight == height)
        return true;
    width = newWidth;
    height = newHeight;
    // The surface is the sign that everything was made. It is emptied first and set last, so after
    // a failure the same size doesn't pass the test above.
    surface = {};
    IDirect3DTexture9 *inMemory = nullptr, *onCard = nullptr;
    IDirect3DSurface9* level = nullptr;
    device->CreateTexture(width, height, 1, 0, D3DFMT_X8R8G8B8, D3DPOOL_SYSTEMMEM, &inMemory, nullptr);
    device->CreateTexture(width, height, 1, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT, &onCard,
                          nullptr);
    memory = Held<IDirect3DTexture9>::Adopt(inMemory);
    card = Held<IDirect3DTexture9>::Adopt(onCard);
    if (!memory || !card || FAILED(card->GetSurfaceLevel(0, &level)))
        return false;
    surface = Held<IDirect3DSurface9>::Adopt(level);
    return true;
}

void VideoScreen::Show(const MediaFile::Picture& picture) {
    D3DLOCKED_RECT locked;
    if (!MakeTextures(UINT(picture.RowWidth()), UINT(picture.Height())) ||
        FAILED(memory->LockRect(0, &locked, nullptr, 0)))
        return;
    picture.Draw(static_cast<BYTE*>(locked.pBits), locked.Pitch);
    memory->UnlockRect(0);

    IDirect3DSurface9* target = nullptr;
    D3DSURFACE_DESC size;
    if (FAILED(device->UpdateTexture(memory.Get(), card.Get())) ||
        FAILED(device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &target)))
        return;
    const auto backBuffer = Held<IDirect3DSurface9>::Adopt(target);
    if (FAILED(backBuffer->GetDesc(&size)))
        return;
    // The textures are RowWidth() wide, but just the real width is shown, so the padding stays out
    // of sight.
    const RECT shown{0, 0, picture.Width(), picture.Height()},
        place = FitPicture(UINT(shown.right), UINT(shown.bottom), size.Width, size.Height);
    // Blackens the borders that the fitted picture leaves free.
    device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
    device->StretchRect(surface.Get(), &shown, backBuffer.Get(), &place, D3DTEXF_LINEAR);
    device->Present(nullptr, nullptr, nullptr, nullptr);
}
