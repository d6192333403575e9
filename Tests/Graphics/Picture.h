#pragma once
#include <string>
#include <vector>

#include "Graphics/GrDevice.h"

// A device that draws in memory, and pictures to compare with what it has drawn. They lie in the room's folder
// Pictures. With QZ_PICTURES=new in the environment tests write those that differ anew: look at them before you commit.

bool PicturesAreNew();
bool PictureIsKept(const char* room, const std::string& name);

struct PicturePart {  // from the top left corner; nothing: all of it
    u32 left = 0, top = 0, right = 0, bottom = 0;
};

// Whether what the default device has drawn looks like the picture of that name. Small differences between drivers
// don't matter.
bool PictureLooksLike(const char* room, const std::string& name, const Coord2u& dims);
// The same of a part in which nothing moves: there not even a line of text may. What isn't a fault yet may be looked at
// again.
bool PictureStillLooksLike(const char* room, const std::string& name, const Coord2u& dims, bool isFault,
                           const PicturePart& part);
// The same of a screenshot.
bool PictureFileLooksLike(const char* room, const std::string& name, const std::string& path, bool isFault,
                          const PicturePart& part = {});

class CPictureDevice {
public:
    explicit CPictureDevice(const Coord2u& dims, const char* room = "Graphics");  // a unit is a pixel, y upwards
    ~CPictureDevice();
    CPictureDevice(const CPictureDevice&) = delete;
    CPictureDevice& operator=(const CPictureDevice&) = delete;

    std::vector<GrColor> Read() const;  // rows from the top
    bool LooksLike(const std::string& name) const { return PictureLooksLike(m_room, name, m_dims); }

    const Coord2u m_dims;

private:
    const char* const m_room;
    HGrDevice m_device;
};

// The default device draws what a camera sees. The field of view is that of the height, in radians; heights grow
// downwards.
void PictureLookFrom(const Coord3f& eye, const Coord3f& target, f32 fieldOfView, f32 farDistance = 20000);

std::u16string TestFilePath(const char* path);  // of a file in Tests
