// Who hears of a change to a record: the library's activity log, and those whom its rules notify.
// Both lie in dbapp/search, which registers them at start-up. Until then nobody hears of anything.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/values/value.h"

// Records go by their numbers. A form view is 0 when the change went through none.
class RecordLog {
 public:
  virtual ~RecordLog() = default;

  virtual void OnAdded(uint32_t /*library*/, uint32_t /*record*/, uint32_t /*form_view*/) {}
  virtual void OnEdited(uint32_t /*library*/, uint32_t /*record*/, uint32_t /*form_view*/) {}
  virtual void OnDeleted(uint32_t /*library*/, uint32_t /*record*/) {}
  // Here a comment goes by its number within the record, and not by its key.
  virtual void OnCommentAdded(uint32_t /*library*/, uint32_t /*record*/, int32_t /*number*/) {}
  virtual void OnCommentDeleted(uint32_t /*library*/, uint32_t /*record*/, int32_t /*number*/) {}

  static RecordLog& Get();
  // The log must outlive every request. Null takes it back.
  static void Register(RecordLog* log);
};

// A record that was added or edited.
struct RecordChange {
  uint32_t library = 0;
  uint32_t record = 0;
  // Of an edit: the fields that have another value now.
  std::span<const uint32_t> changed_fields = {};
  // Whether it has handed a task to a new worker.
  bool is_worker_assigned = false;
  // The key of the comment that came with it, or 0.
  uint32_t comment = 0;
};

// What is left to tell of a record that is gone.
struct RecordDeletion {
  uint32_t library = 0;
  uint32_t record = 0;
  uint32_t creator = 0;
  HString creator_name = {};
  HValue creation_time = {};
  uint32_t worker = 0;
};

// A comment that was written or deleted.
struct RecordCommentChange {
  uint32_t library = 0;
  uint32_t record = 0;
  // The key of the new comment; after a deletion that of the latest one left, or 0.
  uint32_t comment = 0;
  bool is_deletion = false;
  // The users whom the written or the deleted comment mentions.
  std::span<const uint32_t> mentioned = {};
};

// None of these saves the library: what they post waits for the request's commit.
class RecordNotifier {
 public:
  virtual ~RecordNotifier() = default;

  virtual void OnAdded(const RecordChange&) {}
  virtual void OnEdited(const RecordChange&) {}
  virtual void OnDeleted(const RecordDeletion&) {}
  virtual void OnCommentChanged(const RecordCommentChange&) {}

  // A new comment's mentions are alerted even where the comment comes
  // with a change and has no notice of its own. `comment` is its key, and `number` its number.
  virtual void OnMentioned(uint32_t /*library*/, uint32_t /*record*/, uint32_t /*comment*/,
                           std::span<const uint32_t> /*users*/) {}
  virtual void OnMentionsWithdrawn(uint32_t /*library*/, uint32_t /*record*/, uint32_t /*comment*/,
                                   uint32_t /*number*/, std::span<const uint32_t> /*users*/) {}

  static RecordNotifier& Get();
  // The notifier must outlive every request. Null takes it back.
  static void Register(RecordNotifier* notifier);
};
