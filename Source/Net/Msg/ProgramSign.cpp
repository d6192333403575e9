#include "Net/Msg/ProgramSign.h"

#include <string>

#include "Base/Crypt.h"
#include "Base/Sites.h"
#include "Net/Msg/ServerKey.h"

// The digest of what is signed, as Sites.h says how: the program's own digest, and a line with its build number.
static std::array<u8, 32> GetDigest(const FileGreeting& program) {
    const std::string build = std::to_string(program.programBuild) + '\n';
    const std::span<const u8> parts[] = {program.programSha256,
                                         {reinterpret_cast<const u8*>(build.data()), build.size()}};
    std::array<u8, 32> digest;
    CptHashList(CPT_SHA256, digest.data(), parts);
    return digest;
}

static std::array<u8, 32> MakeCode(const CurveKey& realmSecret, const FileGreeting& program) {
    const std::array<u8, 32> digest = GetDigest(program);
    const std::span<const u8> parts[] = {digest};
    std::array<u8, 32> code;
    CptMac(code.data(), realmSecret, parts);
    return code;
}

bool ProgramIsSigned(const FileGreeting& program, std::span<const u8> signature) {
    if (CptVerify(SITE_PROGRAM_KEY, GetDigest(program), signature)) return true;
    CurveKey secret;
    return ServerKeyGetSecret(&secret, false) && std::ranges::equal(MakeCode(secret, program), signature);
}

bool ProgramSign(const FileGreeting& program, TArray<u8>* signature) {
    CurveKey secret;
    const bool isOurs = ServerKeyGetSecret(&secret, true);
    if (isOurs) signature->Assign(MakeCode(secret, program));
    return isOurs;
}
