#include <gtest/gtest.h>

#include "Net/GmTerritory.h"
#include "Net/NetConst.h"

TEST(Territory, TellsWhoMayEnterWhere) {
    // Rows: the account's home; columns: international, then the territories.
    constexpr const char* s_open[TERRITORIES] = {"11111100", "11111100", "11111100", "11111100",
                                                 "11111100", "00000010", "00000001"};
    for (i32 home = 0; home < TERRITORIES; ++home) {
        EXPECT_EQ(GmTerritoryIsCompatible(home, TERRITORY_INTERNATIONAL), s_open[home][0] == '1') << home;
        for (i32 territory = 0; territory < TERRITORIES; ++territory)
            EXPECT_EQ(GmTerritoryIsCompatible(home, territory), s_open[home][1 + territory] == '1')
                << home << territory;
        EXPECT_FALSE(GmTerritoryIsCompatible(home, TERRITORIES));
        EXPECT_FALSE(GmTerritoryIsCompatible(home, TERRITORY_UNKNOWN));
    }
    EXPECT_FALSE(GmTerritoryIsCompatible(TERRITORY_UNKNOWN, TERRITORY_INTERNATIONAL));
    EXPECT_FALSE(GmTerritoryIsCompatible(TERRITORIES, TERRITORY_AMERICA));
}

TEST(Territory, OnlyEuropeHasDistrictsInSeveralLanguages) {
    EXPECT_EQ(GmTerritoryGetLanguages(TERRITORY_EUROPE).size(), 7u);
    EXPECT_EQ(GmTerritoryGetLanguages(TERRITORY_INTERNATIONAL).size(), 1u);
    EXPECT_EQ(GmDistrictLanguage(TERRITORY_EUROPE, 10), 10u);
    EXPECT_EQ(GmDistrictLanguage(TERRITORY_EUROPE, 6), 0u);
    EXPECT_EQ(GmDistrictLanguage(TERRITORY_KOREA, 2), 0u);
}
