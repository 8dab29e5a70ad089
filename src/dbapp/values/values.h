// The values of a library's records on their way in and out: editing a record, reading a field for
// a search or a list, and showing it. What a library is made of is the business of dbapp/schema.
#pragma once

// Once, at start-up.
void RegisterRecordValues();
