// No page or job calls these operations yet: paths below the installation's files, made of the
// parts that a page names.
#pragma once
