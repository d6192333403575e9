/*
 * Follows objects behind typed handles: a handle is created for an object under an access key,
 * duplicated, resolved with that key and closed. Closing the last handle deletes the object, which
 * the test class reports through a flag. Wrong keys and stale handles end the program, so they run
 * as death tests.
 */
#include "Base/Handle.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

class CThing : public CRefObject {
public:
    explicit CThing(bool* isGone) : m_isGone(isGone) {}
    ~CThing() override { *m_isGone = true; }

private:
    bool* m_isGone;
};
using HThing = THandle<struct HThingTag>;
constexpr u32 KEY = HANDLE_KEY("thng");

}  // namespace

TEST(Handle, DeletesItsObjectWithTheLastReference) {
    bool isGone = false;
    CThing* thing = new CThing(&isGone);
    const HThing first = HandleCreate<HThing>(thing, "HThing", KEY);
    // The duplicate holds a reference of its own, so the object outlives the closing of first.
    const HThing second = HandleDuplicate(first);
    EXPECT_NE(first, second);
    EXPECT_EQ(HandleGet<CThing>(first, KEY), thing);
    HandleClose(first);
    EXPECT_FALSE(isGone);
    EXPECT_EQ(HandleGet<CThing>(second, KEY), thing);
    HandleClose(second);
    EXPECT_TRUE(isGone);
    // Reading or closing safely accepts the null handle; plain HandleClose does not, as the death
    // test below shows.
    EXPECT_EQ(HandleGet<CThing>(HThing(), KEY), nullptr);
    HandleCloseSafe(HThing());
}

TEST(Handle, IsNotReusedWhileOthersAreFree) {
    bool isGone;
    std::vector<HThing> handles;
    for (u32 i = 0; i < 257; ++i)
        handles.push_back(HandleCreate<HThing>(new CThing(&isGone), "HThing", KEY));
    const HThing closed = handles.back();
    HandleClose(closed);
    // Handing out the handle just closed would let a stale copy of it reach the new object.
    handles.back() = HandleCreate<HThing>(new CThing(&isGone), "HThing", KEY);
    EXPECT_NE(handles.back(), closed);
    for (const HThing handle : handles)
        HandleClose(handle);
}

TEST(HandleDeathTest, StopsOnAWrongOrStaleHandle) {
    bool isGone;
    const HThing kept = HandleCreate<HThing>(new CThing(&isGone), "HThing", KEY);
    const HThing closed = HandleCreate<HThing>(new CThing(&isGone), "HThing", KEY);
    HandleClose(closed);
    // The key packs its letters with the first in the highest byte: othr gives 6f 74 68 72.
    EXPECT_DEATH(HandleGet<CThing>(kept, HANDLE_KEY("othr")), R"(accessKey \(0x6f746872\) != rec->accessKey)");
    EXPECT_DEATH(HandleGet<CThing>(closed, KEY), "rec->object");
    EXPECT_DEATH(HandleClose(HThing()), "handle");
    HandleClose(kept);
}
