#pragma once

// Lets the row sets of libraries, the access check, conditional formats and notification rules
// reach the conditions of this folder, as HDBLibraryRules.
void RegisterLibraryRules();
