#pragma once
#include "Pack/People/Sheets.h"
#include "Text/ConstFile.h"
#include "Text/ConstLook.h"

// What the people of the sample world are put together from, and where it lies in the archive.

constexpr u32 PEOPLE_FACES = 4, PEOPLE_HAIR = 4;  // for each sex, as many as can be chosen

enum EBodyPart : u32 { BODY_TRUNK, BODY_FEET, BODY_HANDS, BODY_LEGS, BODY_PARTS };  // composites of types 3 to 6
enum EPicture : u32 { PICTURE_COLOR, PICTURE_DYE, PICTURE_SKIN, PICTURES };         // as composites name them

constexpr u32 GetSkeletonModel(u32 sex) {
    return FILE_PEOPLE + sex;
}
constexpr u32 GetBodyModel(u32 sex, u32 part) {
    return FILE_PEOPLE + 2 + BODY_PARTS * sex + part;
}
constexpr u32 GetFaceModel(u32 sex, u32 face) {
    return FILE_PEOPLE + 10 + PEOPLE_FACES * sex + face;
}
constexpr u32 GetHairModel(u32 sex, u32 hair) {
    return FILE_PEOPLE + 18 + PEOPLE_HAIR * sex + hair;
}
constexpr u32 GetCapeModel(u32 sex) {
    return FILE_PEOPLE + 26 + sex;
}
constexpr u32 GetPresentedSkeletonModel(u32 sex) {  // for the choice of characters: it only stands there
    return FILE_PEOPLE + 28 + sex;
}
constexpr u32 GetArmorModel(u32 sex, u32 suit, u32 piece) {
    return FILE_PEOPLE + 30 + (ARMOR_SUITS * sex + suit) * ARMOR_PIECES + piece;
}

// Behind each picture lies its half size.
constexpr u32 GetBodyTexture(u32 sex, u32 part, EPicture picture) {
    return FILE_CHARACTER_TEXTURES + 2 * (PICTURES * (BODY_PARTS * sex + part) + picture);
}
constexpr u32 GetFaceTexture(u32 sex, u32 face, EPicture picture) {
    return FILE_CHARACTER_TEXTURES + 100 + 2 * (PICTURES * (PEOPLE_FACES * sex + face) + picture);
}
constexpr u32 GetHairTexture(u32 sex, u32 hair) {
    return FILE_CHARACTER_TEXTURES + 200 + 2 * (PEOPLE_HAIR * sex + hair);
}
constexpr u32 GetArmorTexture(u32 sex, u32 suit, u32 piece, EPicture picture) {
    return FILE_CHARACTER_TEXTURES + 300 +
           2 * (PICTURES * ((ARMOR_SUITS * sex + suit) * ARMOR_PIECES + piece) + picture);
}

constexpr u32 FILE_SALT_FACE = FILE_HOUND + 1, FILE_SALT_GLITTER = FILE_HOUND + 2, FILE_PUP = FILE_HOUND + 3;

constexpr u32 GetBeastTexture(u32 beast) {
    return FILE_CHARACTER_TEXTURES + 600 + 2 * beast;
}

void PackBodies();
void PackArmor();
void PackSkeletons();
void PackCapes();
void PackBeasts();
void PackSaltFace();
