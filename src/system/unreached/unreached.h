// No page or job calls these operations yet: the words that a stored top page may hold.
#pragma once
