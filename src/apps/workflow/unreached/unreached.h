// No page or job calls these operations yet: removing finished works for good.
#pragma once
