#pragma once

#include "foundation/text/string.h"

// What the session remembers of the forms that it got, so that none is carried out twice.
//
// Each form carries a number. A button that is pressed twice sends the same form before anybody has
// seen its answer: the second one gets that answer. Who goes back to a form that was carried out
// and sends it again sends the same number, whatever he has changed in the form.

// The field of the number, and a new one.
inline constexpr char kFormNumber[] = "_Number";
HString MakeFormNumber();

// Notes that this form was carried out, and which target it has led to. Its number is kept only
// when WasFormSent was asked before: who has saved a draft may go back and send it.
void RememberAnswer(const HString& target);
// A page is shown.
void ForgetAnswer();
// The target of the same form before; empty once a page was shown.
HString FindAnswer();
// Whether a form of this number was carried out. To be asked for each button that sends or makes
// something. The last hundred are known.
bool WasFormSent();
// Keeps a text without blanks for when the form of that number comes again, if this one is carried
// out. Only the latest are known.
HString GetSentFormNumber();
void KeepForForm(const HString& number, const HString& text);
HString FindKeptForForm();
