#pragma once

#include <vector>

// Enters the stored classes, hooks and handlers of every application, in the order of the layers.
void RegisterApplications();

// The modules that this program has an application for. A new installation switches them all on.
std::vector<const char*> GetBuiltModules();
