#include <cmath>
#include <numbers>

#include "Base/Log.h"
#include "Model/MdlDecompInternal.h"

// Animation keys change little from one to the next. Times are stored as the change of the step between them, angles as
// the change of the angle, both in as few bytes as the number needs: seven bits each, the highest one says that another
// byte follows. Bit 6 of the first byte is the sign, with opposite meanings in the two codings.

namespace {

constexpr u8 MORE = 0x80;
constexpr u8 SIGN = 0x40;

struct Code {
    u32 magnitude = 0;
    bool sign = false;
    i32 errorLevel = -1;  // how far it got when it is broken: 0 without any byte
};

// At most `maxBytes` bytes, the last of which holds `lastBits` bits.
Code ReadCode(CByteReader& reader, u32 maxBytes, u32 lastBits) {
    Code code;
    const auto fail = [&](u32 level) {
        code.errorLevel = static_cast<i32>(level);
        reader.Fail();
        return code;
    };
    if (!reader.Left()) return fail(0);
    u8 byte = reader.Read<u8>();
    code.sign = byte & SIGN;
    code.magnitude = byte & 0x3F;
    for (u32 i = 1; byte & MORE; ++i) {
        if (!reader.Left()) return fail(i);
        byte = reader.Read<u8>();
        if (i == maxBytes - 1 && byte >> lastBits) return fail(i + 1);
        code.magnitude |= u32{byte & 0x7Fu} << (7 * i - 1);
    }
    return code;
}

struct Quaternion {
    f32 x = 0, y = 0, z = 0, w = 0;
};
struct Matrix3 {
    f32 m[3][3];
};

Matrix3 operator*(const Matrix3& a, const Matrix3& b) {
    Matrix3 product;
    for (u32 row = 0; row < 3; ++row)
        for (u32 column = 0; column < 3; ++column)
            product.m[row][column] =
                a.m[row][0] * b.m[0][column] + a.m[row][1] * b.m[1][column] + a.m[row][2] * b.m[2][column];
    return product;
}

Matrix3 MatrixFromAngles(const u16 (&words)[3]) {
    constexpr f32 SCALE = static_cast<f32>(2 * std::numbers::pi / 65535), HALF_TURN = std::numbers::pi_v<f32>;
    f32 cosine[3], sine[3];
    for (u32 i = 0; i < 3; ++i) {
        const f32 angle = static_cast<f32>(words[i] * f64{SCALE} - HALF_TURN);
        cosine[i] = static_cast<f32>(std::cos(f64{angle}));
        sine[i] = static_cast<f32>(std::sin(f64{angle}));
    }
    const Matrix3 x = {{{1, 0, 0}, {0, cosine[0], sine[0]}, {0, -sine[0], cosine[0]}}};
    const Matrix3 y = {{{cosine[1], 0, -sine[1]}, {0, 1, 0}, {sine[1], 0, cosine[1]}}};
    const Matrix3 z = {{{cosine[2], sine[2], 0}, {-sine[2], cosine[2], 0}, {0, 0, 1}}};
    return x * y * z;
}

Quaternion QuaternionFromMatrix(const Matrix3& matrix) {
    const auto& m = matrix.m;
    const f32 trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0) {
        const f32 s = std::sqrt(trace + 1), f = 0.5f / s;
        return {(m[1][2] - m[2][1]) * f, (m[2][0] - m[0][2]) * f, (m[0][1] - m[1][0]) * f, s / 2};
    }
    // The longest axis comes first, the others follow in turn.
    u32 i = 2;
    if (m[0][0] > m[1][1] && m[0][0] > m[2][2])
        i = 0;
    else if (m[1][1] > m[2][2])
        i = 1;
    const u32 j = (i + 1) % 3, k = (i + 2) % 3;
    const f32 s = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1), f = s == 0 ? 0 : 0.5f / s;
    f32 axis[3];
    axis[i] = s / 2;
    axis[j] = (m[j][i] + m[i][j]) * f;
    axis[k] = (m[k][i] + m[i][k]) * f;
    return {axis[0], axis[1], axis[2], (m[j][k] - m[k][j]) * f};
}

}  // namespace

bool ExpandUnsignedDeltaDeltaVLEToDword(CByteReader& reader, u32 count, TArray<u8>* out) {
    u32 previous = 0, beforePrevious = 0;
    const u32 place = out->Count();
    out->Append(count * sizeof(u32));
    for (u32 i = 0; i < count; ++i) {
        const Code code = ReadCode(reader, 5, 5);
        if (code.errorLevel >= 0) {
            if (code.errorLevel)
                LogMsg(LOG_ERROR, "ExpandUnsignedDeltaDeltaVLEToDword() parse error lvl(%d)", code.errorLevel - 1);
            return false;
        }
        const u32 step = previous - beforePrevious;
        const u32 value = previous + step + (code.sign ? code.magnitude : 0 - code.magnitude);
        if (value < previous) {
            LogMsg(LOG_ERROR, "ExpandUnsignedDeltaDeltaVLEToDword() decomp error %u %u %u %u", value, previous,
                   beforePrevious, code.magnitude);
            LogMsg(LOG_ERROR, "ExpandUnsignedDeltaDeltaVLEToDword() parse error lvl(%d)", 5);
            return reader.Fail();
        }
        std::memcpy(out->Data() + place + i * sizeof value, &value, sizeof value);
        beforePrevious = previous;
        previous = value;
    }
    return true;
}

bool ExpandSignedDeltaVLEToWord(CByteReader& reader, u16 previous, u16* value) {
    const Code code = ReadCode(reader, 3, 3);
    if (code.errorLevel >= 0) {
        LogMsg(LOG_ERROR, "ExpandSignedDeltaVLEToWord() parse error lvl(%d)", code.errorLevel);
        return false;
    }
    *value = static_cast<u16>(code.sign ? previous - code.magnitude : previous + code.magnitude);
    return true;
}

bool ExpandRotationKeys(CByteReader& reader, u32 count, TArray<u8>* out) {
    if (!ExpandUnsignedDeltaDeltaVLEToDword(reader, count, out)) return false;
    const u32 place = out->Count();
    out->Append(count * sizeof(Quaternion));
    u16 angles[3] = {};
    Quaternion previous = {0, 0, 0,
                           1};  // the first key has a positive w, the others keep to the side of the one before
    for (u32 i = 0; i < count; ++i) {
        for (u16& angle : angles)
            if (!ExpandSignedDeltaVLEToWord(reader, angle, &angle)) return false;
        Quaternion q = QuaternionFromMatrix(MatrixFromAngles(angles));
        if (q.x * previous.x + q.y * previous.y + q.z * previous.z + q.w * previous.w < 0) q = {-q.x, -q.y, -q.z, -q.w};
        std::memcpy(out->Data() + place + i * sizeof q, &q, sizeof q);
        previous = q;
    }
    return true;
}
