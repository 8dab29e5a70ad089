#pragma once

#include "foundation/text/string.h"
#include "foundation/values/properties.h"

class HObject;

// What every application notes on its objects.

// Who made the object and when: "CTime", "UID", "Creator" and, if he is in that group, "Group".
// kErrorNobodyLoggedIn when nobody is logged in.
void StampCreator(HObject& object, const HString& group = {});
// Who changed it last and when: "MTime", "MID", "Modifier" and "ModifierGroup", in the same way.
void StampModifier(HObject& object, const HString& group = {});

// Who may do what with the object, as its child of class "Access" keeps it: "All" is what everybody
// may, and the id of a user or group is the name of what they may.
//
// Replaces the settings by these. Other names, and ids without a value, are passed over.
void StoreAccessSettings(HObject* object, const HProperties& settings, const char* name = "Access");
// Adds the stored settings to these; without any, "All" is 100: everybody may do everything.
void LoadAccessSettings(HObject* object, HProperties& settings, const char* name = "Access");
