#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "apps/objects/folder_search.h"

class HFolder;

// A search for text in the login user's folders (see HFolderSearch): Inbox, Sent, Unsent, his own
// folders, the trash. "SearchItems" names the fields: "SB" the subject, "DT" the text with the
// follows, "FR" the writer, "TO" the receivers. Pages also set:
//
//   "MS", "MM"              whether messages and memos are searched; "Unread" only unread messages
//   "FID", "SubFolder" (1)  only that folder, and whether with those below it
//   "ElementMode"           all elements as one list, by their creation
//   "WN" (1), "Reverse"     a folder's elements by change or by creation; the oldest first
//   "IFLW" (1)              each matching follow is a hit of its own
//   "NoContents", "NoFollow"   "DT" leaves out the elements' texts, or the follows
//
// "IsPartial" tells that the store of some messages is away, of which only what the folders keep
// was searched.
class HMyFolderSearchCollection : public HFolderSearch {
 public:
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override { SetProperty(name, value); }

 protected:
  std::vector<Folder> ListFolders() override;
  std::vector<Hit> FindHits(HObject& element) override;
  bool MatchProperty(HObject* object, const HString& field, const HString& word) override;

 private:
  void AddFolder(std::vector<Folder>& folders, HFolder* folder) const;
  // Reads from the message behind the element that is searched. Once its store is away, it is not
  // asked again for this element: each attempt may wait.
  void ReadMessage(const std::function<void()>& read);
  std::vector<Hit> FindFollows(HObject& element);
  bool TakesPart(HObject& element) const;
  bool MatchElementField(HObject& element, const HString& field, const HString& word);
  bool MatchFollowData(HObject& follow);

  bool in_messages_ = false;
  bool in_memos_ = false;
  bool unread_only_ = false;
  bool with_subfolders_ = true;
  bool as_one_list_ = false;
  bool by_change_ = true;
  bool follows_are_hits_ = true;
  bool without_contents_ = false;
  bool without_follows_ = false;
  int32_t folder_id_ = 0;

  bool is_partial_ = false;
  bool is_message_away_ = false;
  bool is_in_follows_ = false;
};

// The page's one search.
HMyFolderSearchCollection& GetPersonalFolderSearch();
