// No page or job calls these operations yet: searching and paging all projects at once, and lists
// in an order that their users choose. Pages list projects through `projects/tree`.
#pragma once
