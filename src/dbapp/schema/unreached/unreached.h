// No page or job calls these operations yet: totals, graphs and feeds, a library's colours and
// icon, and the table that a wide screen makes of a form view. Their classes are registered, so
// that stores which hold them can be read and converted.
#pragma once
