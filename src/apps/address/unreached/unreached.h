// No page or job calls these operations yet: deleting many cards at once, the columns that a user
// has chosen for his lists, and the addresses that he collects for a mail.
#pragma once
