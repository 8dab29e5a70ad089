// No page or job calls these operations yet: copying a record into another library, formats as a
// form sends them, and the markup of values for large screens. What phones show of a value is
// written by the page `db/_value.html`.
#pragma once
