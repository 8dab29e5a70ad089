// No page or job calls these operations yet: deleting many cards at once, the columns that a user
// has chosen for his lists, the addresses that he collects for a mail, and parts of the question
// who may read a person.
#pragma once
