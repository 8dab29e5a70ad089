// The databases that users design for themselves, called libraries: what they are made of, how they
// are stored, and who may do what with them. What all of it stands on is dbapp/core: libraries,
// rights, fields, records and indexes. The values of records on their way in and out are the
// business of dbapp/values, searches and notices that of dbapp/search; what the schema needs of the
// latter it asks of HDBLibraryRules.
//
// The store "DB" is the catalogue:
//
//   Databases      an entry for every library, also for those in the trash       core/library.h
//   Folders, Root  the tree of folders that they lie in                          folders/
//   Templates      libraries without records, to make new ones from              catalogue/
//   System         who may create libraries, and how long the trash keeps them   core/access/
//   TaskWorkers    the libraries in which a user or group works on tasks         tasks/
//   RemindDBs      the libraries that have reminders                             notices/
//
// Every library and template has a store of its own, "db/ID.lmbx", with the root "Database":
//
//   Fields, FieldRelations                                                       core/fields/
//   Records        by number; a record keeps its values under the fields' ids    core/records/
//   WhatsNew, CreateTimeIndex, CommentTimeIndex, Sorts, CreatorIndex             core/indexes/
//   Access, AdvancedAccess, AllAccess                                            core/access/
//   TaskRoot       process management                                            tasks/
//   Views, Queries, Scripts, Default                                             views/, formats/
//   FormViews                                                                    forms/
//   Totalings, Graphs                                                            totals/
//   Notification   rules for notices and reminders                               notices/
//   RecordCopiers, Feeds, MailRecord                                             exchange/
//   Customize, Design                                                            display/
//
// What people add to a record without editing it, comments and presses of a button, is in
// reactions/.
#pragma once

// The stored classes, the access check and the set-up; once, at start-up.
void RegisterLibrarySchema();
