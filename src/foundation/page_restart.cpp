/*
 * Keeps one process-wide flag, which is false until AllowRestart is called.
 */
#include "foundation/page_restart.h"

namespace {

bool can_restart = false;

}  // namespace

bool CanRestart() { return can_restart; }

void ForbidRestart() { can_restart = false; }

void AllowRestart() { can_restart = true; }
