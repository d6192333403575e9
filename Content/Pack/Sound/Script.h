#pragma once
#include <string>
#include <vector>

#include "Sound/SndScriptOp.h"

// Writes a program for the client's sound engine, instruction by instruction. The arguments of one stand behind it, in
// the order in which it takes them:
//
//   CSoundScript script;
//   const u32 again = script.Here();
//   script.Do(SND_OP_CATEGORY, SoundCategory(u"steps")).Do(SND_OP_PLAY, script.Name(FILE_STEP));
//   script.Do(SND_OP_WAIT, 2000).Jump(SND_OP_JUMP, again);
//   PackStore(FILE_WALKER, script.Write());

inline i32 SoundCategory(const char16_t* name) {  // of Content/Settings/SoundCategories.txt
    return static_cast<i32>(SndCategoryGetKey(name));
}

class CSoundScript {
public:
    i32 Name(u32 fileId);  // the number by which the program calls that file

    CSoundScript& Push(i32 value);
    template <class... Args>
    CSoundScript& Do(ESndOp op, Args... args) {
        const i32 values[] = {0, static_cast<i32>(args)...};
        for (std::size_t i = sizeof...(args); i; --i)
            Push(values[i]);
        m_code.push_back(op);
        return *this;
    }
    CSoundScript& Set(u8 number) { return Register(SND_OP_SET, number); }  // a register, to the top of the stack
    CSoundScript& Get(u8 number) { return Register(SND_OP_GET, number); }

    // ---- Places in the program ----
    u32 Here();
    u32 Later() { return AddPlace(0); }  // it is set with Place
    void Place(u32 place);
    CSoundScript& Jump(ESndOp op, u32 place);

    std::vector<u8> Write() const;  // the file

private:
    CSoundScript& Register(ESndOp op, u8 number);
    u32 AddPlace(std::size_t offset);

    std::u16string m_names;
    std::vector<u32> m_fileIds;
    std::vector<u8> m_code;
    std::vector<std::size_t> m_places;
    struct Jumped {
        std::size_t offset;  // of its target in the code
        u32 place;
    };
    std::vector<Jumped> m_jumps;
};
