#pragma once

#include "foundation/text/string.h"

// The form that the page writes now, and what the form of this request says of itself.

void WriteHiddenField(const HString& name, const HString& value);

// A form that changes something begins with a field that tells so, and ends with another: a page
// can be cut off on its way, and its form is sent all the same. In front of the last one stands the
// sample of the phone's writing.
enum class FormKind { kView, kChange };
void BeginForm(FormKind kind);
void EndForm();
// False when the form of this request had a beginning and no end.
bool IsFormWhole();

// Names a box or button that may send nothing; once in each form.
void NameShown(const HString& name);
// Lets Enter press this button, whichever comes first. While a picker shows a word, Enter only
// looks for that again.
void SetMainButton(const HString& name, const HString& text);
// Lets Enter only show the form again, which goes to others. Before SetMainButton.
void SendByButtonAlone();

// The word that a picker searches for now, which the form names as listed; empty for blanks.
HString ListPickerWord(const HString& picker);
// Whether a picker has to list candidates before any button is carried out: Enter was pressed, or
// another button than the picker's own behind a word that is not listed yet.
bool OnlySearches();
// Whether that was Enter in a form which only its button sends.
bool WasEnterPressed();
