// What changed between the releases of the older product, from Lumbrix to Zelto 8. Whatever a
// library lacks is passed over.
#pragma once

#include "dbapp/search/conversion/step.h"

namespace dbapp {

// Rights became bits, and the one view and form view became lists of them.
extern const ConversionStep kToZelto3;
// Formats went into the fields, defaults into an object, the notification into rules.
extern const ConversionStep kToZelto4;
// Operators in rules, conditional formats, and copying records.
extern const ConversionStep kToZelto5;
// Feeds.
extern const ConversionStep kToZelto51;
// These three store everything as the release before them did.
extern const ConversionStep kToZelto6;
extern const ConversionStep kToZelto61;
extern const ConversionStep kToZelto7;
// The details of a library got a switch of their own.
extern const ConversionStep kToZelto8;

}  // namespace dbapp
