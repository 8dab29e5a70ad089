// No page or job calls these operations yet: a private alert about a message that the user keeps.
#pragma once
