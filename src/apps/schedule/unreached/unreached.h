// No page or job calls these operations yet: removing all events of a deleted user, marks that a
// user puts on events, and readers for forms that phones do not have.
#pragma once
