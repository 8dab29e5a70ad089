#pragma once

// What every program of the phones does first, before its server object is made.
class HMobileServer;

// Enters every persistent class of the system, so that stored records become objects again.
struct PersistentClassRegisters {
  PersistentClassRegisters();
};

// The program: serves the one request that started it, and ends. With "-v" on a command line it
// prints the number of its build instead. The answer is the exit code, which is always 0: the
// answer of the request tells how it went.
int MobileEntryPoint(int argument_count, char** arguments);
