#pragma once

#include <cstdint>
#include <span>

#include "foundation/values/properties.h"

class HProject;

// A document hangs under a project, a theme or a task. It has a "Name", "Contents" and at most one
// file, "FileName", which is stored under the document's id. The users in its "Notify" are told of
// changes and comments. A document or a parent that is missing is kErrorObjectMissing.
namespace HProjectLogic {

HObject& GetDocument(uint32_t project_id, uint32_t document_id);
// Whether no comment has followed its last change.
bool IsDocumentContentsNotify(uint32_t project_id, uint32_t document_id);

// Both post the login user's draft; `group` is the one in whose name he writes. Answers the id.
uint32_t EntryDocument(uint32_t project_id, uint32_t parent_id, const HString& group);
// It ends the edit mark too.
void ModifyDocument(uint32_t project_id, uint32_t document_id, uint32_t parent_id,
                    const HString& group);
// One that is gone is no error.
void DeleteDocument(uint32_t project_id, uint32_t document_id);
// For a document that is about to go: its files and those of its comments are removed, and it is
// new to nobody any more.
void RemoveDocumentData(HProject& project, HObject& document);

// Of the project's members exactly these are told from now on; who was not, sees it as new. The
// form names them as fields, by their ids.
void SetDocumentNotify(uint32_t project_id, uint32_t document_id, const HProperties& form);
void SetDocumentNotifyUsers(uint32_t project_id, uint32_t document_id,
                            std::span<const uint32_t> user_ids);

// The mark ("EID", "ETime") that the login user is editing it. It keeps nobody out.
void LockDocument(uint32_t project_id, uint32_t document_id);
void UnlockDocument(uint32_t project_id, uint32_t document_id);

}  // namespace HProjectLogic

namespace projects {

// Null too when the project is missing.
HObject* FindDocument(uint32_t project_id, uint32_t document_id);
void RemoveDocument(HProject& project, HObject& document);

}  // namespace projects
