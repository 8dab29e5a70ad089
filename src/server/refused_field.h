#pragma once

#include "server/arguments.h"

// Names the field of the form to which the refusal that follows is due, so that the form can say it
// there when it comes back.
inline void NameRefusedField(const HString& name) {
  HCGIArgs::GetInstance().SetValue("RefusedField", name);
}
