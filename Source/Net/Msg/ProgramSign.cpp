/*
 * Makes and checks signatures over a digest of the program's hash and its build number. A check
 * tries the built-in key first, then the secret of this user's realm, with which it makes the code
 * again and compares the two.
 */
#include "Net/Msg/ProgramSign.h"

#include <string>

#include "Base/Crypt.h"
#include "Base/Sites.h"
#include "Net/Msg/ServerKey.h"
#include "Platform/PlatSign.h"

// The digest of what is signed, as Sites.h says how: the program's own digest, and a line with its build number.
static std::array<u8, 32> GetDigest(const FileGreeting& program) {
    const std::string build = std::to_string(program.programBuild) + '\n';
    const std::span<const u8> parts[] = {program.programSha256,
                                         {reinterpret_cast<const u8*>(build.data()), build.size()}};
    std::array<u8, 32> digest;
    CptHashList(CPT_SHA256, digest.data(), parts);
    return digest;
}

bool ProgramIsSigned(const FileGreeting& program, std::span<const u8> signature) {
    if (PlatSignVerify(SITE_PROGRAM_KEY, GetDigest(program), signature)) return true;
    PlatCurveKey secret;
    // A check mustn't make a secret: a new one can't have signed anything yet.
    return ServerKeyGetSecret(&secret, false) &&
           std::ranges::equal(PlatSignMakeCode(secret, GetDigest(program)), signature);
}

bool ProgramSign(const FileGreeting& program, TArray<u8>* signature) {
    PlatCurveKey secret;
    // Signing may make the secret. If there is none even so, the signature stays as it was.
    const bool isOurs = ServerKeyGetSecret(&secret, true);
    if (isOurs) signature->Assign(PlatSignMakeCode(secret, GetDigest(program)));
    return isOurs;
}
