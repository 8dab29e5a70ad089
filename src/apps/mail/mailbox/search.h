#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"
#include "objectdb/search/page_cutter.h"
#include "objectdb/search/search.h"

class HMyFolder;

// One element that a search has found: its child "HitElement", and that one's "ElementType".
class HMailHit : public HObject {
 public:
  explicit HMailHit(HObject* element) : element_(element) {}

  // HServerException 10204 when the element is gone.
  HValue GetProperty(const char* name) override;
  HObject* GetObject(const char* name) override;

 private:
  HObjectPointer element_;
};

// The search through a user's mail and notes, a page of hits at a time. Pages set
//
//   "SearchText"     words, each of which must occur in one of the fields that are added to the
//                    child "SearchItems": "SB" (subject), "DT" (text), "FR", "TO", "CC" and "BCC"
//   "FID"            one folder, with those below unless "SubFolder" is 0; or "ElementMode" for all
//                    elements as one list; else it goes through all folders, the trash last
//   "Flagged", "Unread", "MailAccountID", "NoContents", "MA" (0 finds nothing)
//   "Sort"           "Size" or "Modify" instead of the time of creation; "Reverse" for the
//                    least first
//   "Rows"           how many hits a page has; 0 for all
//   "SearchNum"      how many elements are looked at, 1000 at the start; 0 for all
//   "From"           how many elements earlier requests have looked at, which are left out
//   "Head", "HFID"   where the page begins: the number of an element in that folder
//
// and read "Size", the number of hits, and where the pages around begin: "Prev" and "PFID", "Next"
// and "NFID"; -1 and 0 for none. Where "SearchNum" has ended the search, "Rest" is the "From" with
// which another request goes on, and else 0. It runs at the first reading, and again after one of
// the last five was set.
class HMailSearchCollection : public HObject, public HCollection, public HIterator, public HSearch {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;

  // HServerException 101.
  bool Add(HObject* object) override;
  // Forgets the result.
  void RemoveAll() override;

  HIterator* GetIterator() override;
  bool HasNext() override { return next_hit_ < hits_.size(); }
  HObject* Next() override;

  // Runs unless it has. HServerException 501 for a folder that is not the user's.
  void Search();

 protected:
  bool MatchProperty(HObject* element, const HString& code, const HString& word) override {
    return MatchField(*element, code, word);
  }

 private:
  struct Place {
    int32_t number = -1;
    int32_t folder = 0;
  };

  std::vector<HMyFolder*> ListFolders() const;
  // The map that a folder is walked by; null when it has none such.
  HObject* ChooseRelation(HMyFolder& folder) const;
  // All three answer false when the search has come to its end.
  bool FillPage(HObject* map, int32_t folder_id);
  template <class Walk>
  bool Examine(Walk walk, int32_t folder_id);
  bool TakeMatch(HObject& element, Place place);

  bool IsCandidate(HObject& element) const;
  bool MatchField(HObject& element, const HString& code, const HString& word) const;

  int32_t folder_id_ = 0;
  int32_t with_subfolders_ = 1;
  int32_t element_mode_ = 0;
  int32_t only_flagged_ = 0;
  int32_t only_unread_ = 0;
  int32_t may_match_ = 1;
  int32_t account_id_ = 0;
  int32_t no_contents_ = 0;
  int32_t reverse_ = 0;
  int32_t rows_ = 0;
  int32_t most_examined_ = 1000;
  int32_t examined_before_ = 0;
  int32_t head_ = -1;
  int32_t head_folder_ = 0;
  HString sort_;

  bool has_searched_ = false;
  int32_t old_account_id_ = 0;
  int32_t passed_over_ = 0;
  int32_t examined_ = 0;
  // Whether there are elements that this search may not look at any more.
  bool has_rest_ = false;
  // While the head is sought: whether its folder has come.
  bool seeks_head_ = false;
  bool in_head_folder_ = false;
  PageCutter<Place> cutter_{0};
  std::deque<HMailHit> hits_;
  size_t next_hit_ = 0;
};
