#pragma once

// What every program of the phones does first, before its server object is made: enters every
// persistent class, so that stored records become objects again, and with them the page language,
// the commands and the applications' hooks. Only the first of a process does anything.
struct PersistentClassRegisters {
  PersistentClassRegisters();
};

// The program: serves the one request that started it, and ends. With "-v" on a command line it
// prints the number of its build instead. The answer is the exit code, which is always 0: the
// answer of the request tells how it went.
int MobileEntryPoint(int argument_count, char** arguments);
