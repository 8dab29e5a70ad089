#pragma once

#include <string>

// A phone without cookies carries its session in the address of each page, and tells that address
// to every site that a link of the page leads to. So its links to other sites lead to the page
// "outside", which has no session and shows the address as a link. A redirect would not do: phones
// go on naming the page before it.

// Changes those links in a page. Pictures of other sites are replaced by their addresses, since
// they are fetched at once.
void LeadLinksOutside(std::string& page);
