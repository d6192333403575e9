/*
 * Holds a graph's texts, colours and range for the back ends to read.
 */
#pragma once
#include <string>
#include <vector>

#include "Graphics/GrInternal.h"

class CGrPerfGraph : public CGrIdObject {
public:
    CGrPerfGraph() : CGrIdObject(DDI_ID_PERF_GRAPH) {}

    std::u16string m_title;
    std::vector<std::u16string> m_seriesNames, m_toggleNames;
    // Pointers into the names go stale when a name changes or its vector reallocates.
    std::vector<const char16_t*> m_seriesTexts, m_toggleTexts;  // the same, as the back ends want them
    std::vector<GrColor> m_seriesColors;
    Coord2f m_range;
    u32 m_toggles = 0;
};
