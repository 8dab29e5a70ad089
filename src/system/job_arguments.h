#pragma once

class HArgs;

// The gate of a job, System.Access("Job", "Account", "Tel="): names what the command takes, each
// once. Whatever else it was given ends it with PageError kErrorBadValue, which says so: a misspelt
// name would be passed over, and let the command do something else. So would a name without a
// value, such as an empty variable of a shell; only one that is listed with a "=" may have none,
// and is an empty text then.
//
// What stands before the page's name is chronod's.
void CheckJobArguments(const HArgs& access);
