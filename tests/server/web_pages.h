#pragma once

#include "request_process.h"

// The pages that browsers ask this program for, when a web server starts it.
extern const Pages kWebPages;
