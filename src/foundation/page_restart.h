#pragma once

// The page of a web request starts again when it may not wait for a store that it needs, or has
// opened one for reading that it turns out to write. All that it has done is dropped, the stores
// are opened in their order, and the request's first page runs anew. Nobody can tell, as long as
// nothing has been sent or stored.

// What is thrown to that end. It is no HException and no std::exception; a `catch (...)` must pass
// it on, and a destructor must not open a store.
struct PageRestart {};

// Whether a page is running that may still start again.
bool CanRestart();

// Something has happened that a second run of the page could neither take back nor repeat: a file
// was written at once, a server was spoken to. From here on the request waits for stores, and a
// mark for writing comes too late for a store that is open for reading.
void ForbidRestart();

// The server's word that a page begins which may start again.
void AllowRestart();
