#pragma once
#include "Pack/StoredModel.h"

// The sounds that models keep under the keys of Text/ConstSound.h.

enum EVoice : u32 { VOICE_MAN, VOICE_WOMAN, VOICE_BOAR, VOICE_HOUND, VOICES };
void SoundAddToBody(StoredModel* model, EVoice voice);        // its steps and its cries
void SoundAddKeyed(StoredModel* model, u32 key, u32 fileId);  // in the order of the keys
