#pragma once

// The workflow: somebody fills in a form and sends it along a route, whose members approve, reject,
// send back or confirm it. What is sent is called a work.
//
//   forms/    what managers design: folders, forms, their items and routes, and the import
//   drafts/   a work while its applicant composes it: values, calculations, attachments, sending
//   works/    a work on its route: the rules, actions, delivery, boxes, notices, searches
//
// The root of the store "WorkFlow" holds:
//
//   Collection         every work, by its id
//   Forms, Folders     the forms; a folder's "Forms" and a form's "Folder" are one relation
//   Titles             the names that steps can have
//   Managers           user ids; they count only while "Authorize" is set, else everybody manages
//   AllowChangeRoute   members of running works may be added and replaced
//   SerialNo           the last serial number given
//   WorkBoxes          by user id: his boxes "Sent", "Recept", "Handle" and "Verify"
//   Users              by user id: where he wants to be told by mail
//
// A user's "Personal" store holds "WorkFlow" with his saved "DraftWorks". The work that he is just
// composing lies in the request draft, as "Draft" "Work".
void RegisterWorkFlow();
