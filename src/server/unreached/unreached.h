// No page or job calls these operations yet: fetching a page of another server, showing stored rich
// text, and telling browsers apart.
#pragma once
