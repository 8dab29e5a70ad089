#pragma once

#include <cstdint>
#include <vector>

#include "apps/objects/folder_search.h"

class HMyFolder;

// The search through a user's mail and notes (see HFolderSearch). Pages also set
//
//   "SearchText"     words, each of which must occur in one of the fields that are added to the
//                    child "SearchItems": "SB" (subject), "DT" (text), "FR", "TO", "CC" and "BCC"
//   "FID"            one folder, with those below unless "SubFolder" is 0; or "ElementMode" for all
//                    elements as one list; else it goes through all folders, the trash last
//   "Flagged", "Unread", "MailAccountID", "NoContents", "MA" (0 finds nothing)
//   "Sort"           "Size" or "Modify" instead of the time of creation; "Reverse" for the
//                    least first
//
// kErrorObjectMissing for a folder that is not the user's.
class HMailSearchCollection : public HFolderSearch {
 public:
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

 protected:
  std::vector<Folder> ListFolders() override;
  std::vector<Hit> FindHits(HObject& element) override;
  bool MatchProperty(HObject* element, const HString& code, const HString& word) override {
    return MatchField(*element, code, word);
  }

 private:
  std::vector<HMyFolder*> ChooseFolders() const;
  // The map that a folder is walked by; null when it has none such.
  HObject* ChooseRelation(HMyFolder& folder) const;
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
  HString sort_;
  int32_t old_account_id_ = 0;
};
