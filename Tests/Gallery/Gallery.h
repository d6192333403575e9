#pragma once
#include "Frame/FrApi.h"

// Every stock control in every state, on pages of a tabbed window. What the controls tell is written at the bottom, and
// a dashed line shows who has the focus.

enum EGalleryPage : i32 {
    GALLERY_BUTTONS,
    GALLERY_TEXTS,
    GALLERY_MARKUP,
    GALLERY_BARS,
    GALLERY_EDITS,
    GALLERY_LISTS,
    GALLERY_SCREEN,
    GALLERY_PAGES,
};

FrameId GalleryCreate();  // covers the screen
void GallerySelectPage(FrameId galleryId, i32 page);

u32 GalleryScreenProc(const FrameHdr* hdr, const void* msg, void* out);  // a form to fill in

// Skins, to be added with FrameSubclass.
u32 GalleryPanelProc(const FrameHdr* hdr, const void* msg, void* out);  // a background with an edge
u32 GalleryCheckProc(const FrameHdr* hdr, const void* msg, void* out);  // the box of check boxes and radio buttons
