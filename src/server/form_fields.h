#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "foundation/text/string.h"

// What the form of a POST says, as against the address that it was sent to. Forms go to the address
// that they were opened by, and anybody can have made that.

// The field in which a form names the check boxes and buttons that it has shown. Cleared boxes and
// buttons that are not pressed send nothing themselves.
inline constexpr char kShown[] = "Shown";

// The field that stands for ticked boxes where a small page has no room for them: "UID 12 34" is
// taken as "UID=12" and "UID=34".
inline constexpr char kTickedBoxes[] = "TickedBoxes";

// The field that shows how a phone has written the form: a kanji for the charset, and "¥" behind
// it. Forms in Shift_JIS bring a backslash for that, and so for each "¥" that was typed or only
// stood in them. A form that shows a real backslash sends the kanji alone, and keeps all as it
// comes. Behind them stand the signs of kTwins that the form shows, unless it shows the twin too.
inline constexpr char kSample[] = "_Sample";
inline constexpr char kSampleKanji[] = "漢";
// Makes "¥" of each backslash, but for those of a path, which some browsers send for a file.
void RestoreYenSigns(HString& text);

// The minus and the wave dash of newer keyboards, and those that older phones have and get.
struct SignAndTwin {
  const char* sign;
  const char* twin;
};
inline constexpr SignAndTwin kTwins[] = {{"\u2212", "\uFF0D"}, {"\u301C", "\uFF5E"}};

// No form is taken with a longer title, since other people's lists show it too.
inline constexpr int kMostTitleCharacters = 1000;

// Lets the arguments of the request from that place on, those of the form, replace all that the
// address says of the same names, and of those that the form has shown. A date that is sent in
// parts replaces a whole one. Fields for files are no arguments, but have names too.
void LetFormPrevail(int32_t first_of_form, std::span<const HString> file_fields);

// Whether the form has sent the name or shown it. Whether a button was pressed is asked here.
bool IsFromForm(std::string_view name);
