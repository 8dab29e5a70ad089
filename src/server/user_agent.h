#pragma once

#include <string_view>

// What the browser says of itself. All answers are no when it says nothing.

bool UserAgentIsAndroid();
bool UserAgentIsIOS();
bool UserAgentIsMac();
// The clients that the phone application brings along.
bool UserAgentIsPlexonMobile();
bool UserAgentIsRavik();
// Any browser of that family.
bool UserAgentIsSafari();
// Version 5.0, and with the flag later ones too.
bool UserAgentIsMSIE5(bool or_later);
// Version 4, and with the flag later ones too; today's browsers call themselves "Mozilla/5.0"
// without being any of them.
bool UserAgentIsNetscape4(bool or_later);

// The attributes by which the input of a number asks for the keys of one. Without them an iPhone
// shows all its keys: those for numbers lack the minus.
std::string_view GetNumberKeys();
