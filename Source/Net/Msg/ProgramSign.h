#pragma once
#include "Base/Array.h"
#include "Net/FileWire.h"

// Who has made the version of the program that a file server offers: the makers of this one, whose key is built in
// (Base/Sites.h), or this user, whose own realm signs with a key that nobody else can read. A signature covers the
// program and its build number, so that no old version can pass for a new one.

[[nodiscard]] bool ProgramIsSigned(const FileGreeting& program, std::span<const u8> signature);
[[nodiscard]] bool ProgramSign(const FileGreeting& program, TArray<u8>* signature);  // as this user's realm
