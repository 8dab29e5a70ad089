// No page or job calls these operations yet: deleting a folder with all that it holds.
#pragma once
