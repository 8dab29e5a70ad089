// The lines of a library's activity log, a class for each action. Make one, set what else is known
// and call Write:
//
//   HDBRecordViewLogWriter(library, record, form_view).Write();
//
// A line has eight quoted fields: date, time, the client's address, the user's id and name, the
// action, its detail, and the extra column that "Extend" of the log settings describes.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HDBView;
class HTarget;

class HDBLibraryLogWriter {
 public:
  virtual ~HDBLibraryLogWriter() = default;

  // Builds the line from the library as it is now, unless its settings leave this action out. The
  // line reaches its file when the request has committed.
  void Write() const;

  uint32_t GetDatabaseId() const { return library_; }
  bool IsSkipped() const;
  HString GetAction() const { return action_.word; }
  virtual HString GetDetail() const = 0;
  virtual HString GetExtra() const { return {}; }

 protected:
  struct Action {
    const char* word;
    const char* setting;  // the switch of HDBLibraryLogConf
  };

  HDBLibraryLogWriter(uint32_t library, Action action) : library_(library), action_(action) {}
  HTarget& GetRoot() const;

  // The parts of a detail, each a label, "=" and a value. For 0 and for what is gone, these two
  // have AllText as their value,
  HString FilterText(uint32_t query) const;
  HString ViewText(uint32_t form_view) const;
  static HString AllText() { return "(すべて)"; }
  // these are empty for 0 or an empty text,
  static HString QuickSearchText(const HString& text);
  static HString RecordIdText(uint32_t record);
  static HString FieldIdText(uint32_t field);
  static HString RecordCountText(int32_t count);
  static HString FileNameText(const HString& name);
  HString TotalingText(uint32_t graph_or_totaling) const;
  // and this one never is.
  static HString CommentNumberText(int32_t number);

  // "Extend" with the record's values, each on one line and cut to 20 characters.
  HString FieldValuesText(uint32_t record) const;

 private:
  uint32_t library_;
  Action action_;
};

namespace dbapp {

// Once, at start-up. From then on the record editors log what they do.
void RegisterLibraryLogs();

// An action on the records that a stored query or a search text finds, or on all.
class FoundRecordsLogWriter : public HDBLibraryLogWriter {
 public:
  uint32_t query = 0;
  HString quick_search;

 protected:
  using HDBLibraryLogWriter::HDBLibraryLogWriter;
  HString SearchText() const;
};

// An action on one record that may have gone through a form view.
class RecordLogWriter : public HDBLibraryLogWriter {
 public:
  HString GetDetail() const override;
  HString GetExtra() const override { return FieldValuesText(record_); }

 protected:
  RecordLogWriter(uint32_t library, Action action, uint32_t record, uint32_t form_view)
      : HDBLibraryLogWriter(library, action), record_(record), form_view_(form_view) {}

  uint32_t record_;
  uint32_t form_view_;
};

// An action on a comment, which the log knows by the number that users see.
class CommentLogWriter : public HDBLibraryLogWriter {
 public:
  HString GetDetail() const override;
  HString GetExtra() const override { return FieldValuesText(record_); }

 protected:
  CommentLogWriter(uint32_t library, Action action, uint32_t record, int32_t number)
      : HDBLibraryLogWriter(library, action), record_(record), number_(number) {}

 private:
  uint32_t record_;
  int32_t number_;
};

}  // namespace dbapp

class HDBRecordListLogWriter : public dbapp::FoundRecordsLogWriter {
 public:
  HDBRecordListLogWriter(uint32_t library, uint32_t view)
      : FoundRecordsLogWriter(library, {"レコード一覧", "RecordList"}), view_(view) {}
  HString GetDetail() const override;

  // The id of a field or a sort definition, "m" for the time of the last change, else the number.
  HString sort_key;
  bool ascending = false;

 private:
  HDBView* GetView() const;
  HString ViewNameText() const;
  HString SortText() const;

  uint32_t view_;
};

class HDBRecordViewLogWriter : public dbapp::RecordLogWriter {
 public:
  HDBRecordViewLogWriter(uint32_t library, uint32_t record, uint32_t form_view = 0)
      : RecordLogWriter(library, {"レコード閲覧", "RecordView"}, record, form_view) {}
};

class HDBAddRecordLogWriter : public dbapp::RecordLogWriter {
 public:
  HDBAddRecordLogWriter(uint32_t library, uint32_t record, uint32_t form_view = 0)
      : RecordLogWriter(library, {"レコード登録", "AddRecord"}, record, form_view) {}
};

class HDBEditRecordLogWriter : public dbapp::RecordLogWriter {
 public:
  HDBEditRecordLogWriter(uint32_t library, uint32_t record, uint32_t form_view = 0)
      : RecordLogWriter(library, {"レコード編集", "EditRecord"}, record, form_view) {}
  HString GetDetail() const override;
};

class HDBDeleteRecordLogWriter : public HDBLibraryLogWriter {
 public:
  HDBDeleteRecordLogWriter(uint32_t library, uint32_t record)
      : HDBLibraryLogWriter(library, {"レコード削除", "DeleteRecord"}), record_(record) {}
  HString GetDetail() const override { return RecordIdText(record_); }

 private:
  uint32_t record_;
};

class HDBDeleteAllLogWriter : public dbapp::FoundRecordsLogWriter {
 public:
  explicit HDBDeleteAllLogWriter(uint32_t library)
      : FoundRecordsLogWriter(library, {"レコード一括削除", "DeleteRecord"}) {}
  HString GetDetail() const override { return SearchText(); }
};

class HDBReLookupLogWriter : public dbapp::FoundRecordsLogWriter {
 public:
  HDBReLookupLogWriter(uint32_t library, uint32_t relation)
      : FoundRecordsLogWriter(library, {"再ルックアップ", "ReLookup"}), relation_(relation) {}
  HString GetDetail() const override;

 private:
  HString RelationText() const;

  uint32_t relation_;
};

class HDBAddRecordCommentLogWriter : public dbapp::CommentLogWriter {
 public:
  HDBAddRecordCommentLogWriter(uint32_t library, uint32_t record, int32_t number)
      : CommentLogWriter(library, {"レコードコメント書き込み", "AddRecordComment"}, record,
                         number) {}
};

class HDBDeleteRecordCommentLogWriter : public dbapp::CommentLogWriter {
 public:
  HDBDeleteRecordCommentLogWriter(uint32_t library, uint32_t record, int32_t number)
      : CommentLogWriter(library, {"レコードコメント削除", "DeleteRecordComment"}, record, number) {
  }
};
