/*
 * Checks the key agreement and public key derivation of Platform/PlatCurve.h against fixed
 * answers. The cases go from two single agreements through one derived public value to a chain of
 * 1000 agreements, in which an early error would spread to the end. The last test makes sure that
 * a degenerate public value is refused whatever the secret is.
 */
#include "Platform/PlatCurve.h"

#include <gtest/gtest.h>

#include "Platform/Hex.h"

TEST(PlatCurve, AgreesAsTheStandardSays) {
    const struct {
        const char *secret, *publicValue, *shared;
    } s_cases[] = {
        {"a546e36bf0527c9d3b16154b82465edd62144c0ac1fc5a18506a2244ba449ac4",
         "e6db6867583030db3594c1a424b15f7c726624ec26b3353b10a903a6d0ab1c4c",
         "c3da55379de9c6908e94ea4df28d084f32eccf03491c71f754b4075577a28552"},
        {"4b66e9d4d1b4673c5ad22691957d6af5c11b6421e0ea01d42ca4169e7918ba0d",
         "e5210f12786811d3f4b7959d0538ae2c31dbe7106fc03c3efc4cd549c715a493",
         "95cbde9476e8907d7aade45cb4b873f88b595a68799fa152e6f8f7647aac7957"},
    };
    for (const auto& row : s_cases) {
        PlatCurveKey shared;
        EXPECT_TRUE(PlatCurveAgree(FromHex<32>(row.secret), FromHex<32>(row.publicValue), &shared));
        EXPECT_EQ(shared, FromHex<32>(row.shared));
    }

    const PlatCurveKey secret = FromHex<32>("5dafade0eaed6963904de9d7bc9a6208e7f665b912b9747ce6c2049c571ebee6");
    const PlatCurveKey publicKey = FromHex<32>("de9edb7d7b7dc1b4d35b61c2ece435373f8343c85b78674dadfc7e146f882b4f");
    EXPECT_EQ(PlatCurveGetPublic(secret), publicKey);

    // Each result becomes the next factor, and the factor the next point.
    PlatCurveKey factor{9}, point{9};
    // The first round works on 9 and 9. The second takes the first result as factor and 9 as
    // point, so point must be set from factor before factor is overwritten.
    for (u32 i = 0; i < 1000; ++i) {
        PlatCurveKey shared;
        EXPECT_TRUE(PlatCurveAgree(factor, point, &shared));
        point = factor;
        factor = shared;
    }
    EXPECT_EQ(factor, FromHex<32>("684cf59ba83309552800ef566f2f4d3c1c3887c49360e3875f2eb94d99532c51"));
}

TEST(PlatCurve, RefusesValuesThatGiveTheSecretAway) {
    // Zero, one, and the modulus, which is zero.
    PlatCurveKey modulus = FromHex<32>("edffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff7f");
    PlatCurveKey shared;
    // Each value meets a fresh secret, so the refusal must come from the public value alone.
    for (const PlatCurveKey& value : {PlatCurveKey{}, PlatCurveKey{1}, modulus})
        EXPECT_FALSE(PlatCurveAgree(PlatCurveMakeSecret(), value, &shared));
}
