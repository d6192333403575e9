/*
 * Looks up a hero's texts; 0 and unlisted numbers get HeroRow's defaults.
 */
#include "Text/ConstHero.h"

HeroRow ConstHeroGetData(u32 hero) {
    constexpr HeroRow HEROES[] = {
        {}, {60526, 60527}, {60528, 60529}, {60530, 60531}, {60532, 60533}, {62002, 62003}, {62004, 62005}};
    return hero < arrsize(HEROES) ? HEROES[hero] : HeroRow{};
}
