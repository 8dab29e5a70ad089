// No page or job calls these operations yet: fetching a page of another server, and showing stored
// rich text.
#pragma once
