#pragma once

// What every application shares whose items people answer: numbered follows, simple replies,
// mentions, enquetes, the files of a comment, and the message database in which personal messages
// and the follows of events lie. Projects and reports also share their comment thread and their
// unread lists.
//
// Nothing here knows an application. Rights and alert keys are the caller's.

// Registers the manager of the message database.
void RegisterComments();
