// No page or job calls these operations yet: deleting, copying and looking up many records at once,
// and the records of a calendar month.
#pragma once
