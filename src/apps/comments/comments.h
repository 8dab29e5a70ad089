#pragma once

// What every application shares whose items people answer: numbered follows, simple replies,
// mentions, enquetes, the files of a comment, and the message database in which personal messages
// and the follows of events lie.
//
// Nothing here knows an application. Rights, alert keys and the alerts themselves are the caller's.

// Registers the manager of the message database.
void RegisterComments();
