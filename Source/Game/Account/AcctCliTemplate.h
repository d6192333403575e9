#pragma once
#include "Game/Account/AcctTemplate.h"

// The player's templates: text files below the folder of the program's user data, "Templates/Skills" and
// "Templates/Equipment". Paths count from there, with a '\' at their beginning and between folders: "\Name",
// "\Folder\Name". Templates and folders have ids, 0 is none. Results are EAccountTemplateResult.

enum EAccountTemplateStore : u32 { ACCOUNT_TEMPLATE_STORE_LOCAL = 0, ACCOUNT_TEMPLATE_STORES = 1 };

void AccountCliTemplateLoad(u32 type);  // scans the folders, once
void AccountCliTemplateUnload(u32 type);
bool AccountCliTemplateIsReady(u32 type);

// What lies directly in a folder: "\" or "\Folder\". The id starts at 0, and is 0 at the end.
u32 AccountCliTemplateEnum(u32 type, const char16_t* filter, u32* templateId);
u32 AccountCliTemplateDirEnum(u32 type, const char16_t* filter, u32* dirId);
const char16_t* AccountCliTemplateDirGetPath(u32 dirId);
void AccountCliTemplateGetFolder(u32 type, u32 store, char16_t* path);  // PATH_CHARS

const char16_t* AccountCliTemplateGetName(u32 templateId);  // without its folders
u32 AccountCliTemplateGetType(u32 templateId);
u32 AccountCliTemplateGetStore(u32 templateId);

bool AccountCliTemplateLoadSkills(u32 templateId, AccountTemplateDataSkill* data, u32* error);
bool AccountCliTemplateLoadEquip(u32 templateId, AccountTemplateDataEquip* data, u32* error);
bool AccountCliTemplateSaveSkills(u32 store, const char16_t* name, const AccountTemplateDataSkill& data, bool overwrite,
                                  u32* error);
bool AccountCliTemplateSaveEquip(u32 store, const char16_t* name, const AccountTemplateDataEquip& data, bool overwrite,
                                 u32* error);
bool AccountCliTemplateRename(u32 templateId, const char16_t* name, u32* error);
bool AccountCliTemplateDelete(u32 templateId, u32* error);
