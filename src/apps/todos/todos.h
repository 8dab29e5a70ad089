#pragma once

// Everybody's own list of things to do. It lies below "ToDo" of his personal store, so nobody else
// can reach it:
//
//   "Elements"      the set that owns every to-do
//   "Current"       the open ones
//   "Histories"     the finished ones, by the day on which they were finished
//   "Categories"    the names of his categories, in his order
//   "Draft"/"TIDs"  ids that he has chosen
//
// A to-do is in exactly one of "Current" and "Histories".

// Registers the stored classes.
void RegisterToDos();
