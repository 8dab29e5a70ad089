#include "server/resources.h"

#include <string>
#include <vector>

#include "foundation/files/config_file.h"
#include "platform/file_system.h"

namespace {

HString resource_directory;
HString fallback_directory;

const HConfigFile& GetResources() {
  static const HConfigFile* const resources = [] {
    auto* file = new HConfigFile;
    if (!file->Load(resource_directory + "/resource.ini") && !fallback_directory.IsEmpty()) {
      file->Load(fallback_directory + "/resource.ini");
    }
    return file;
  }();
  return *resources;
}

}  // namespace

void SetResourceDirectory(const HString& directory, const HString& fallback) {
  resource_directory = directory;
  fallback_directory = fallback;
}

HString FindResourceText(const HString& name) {
  const int32_t dot = name.ReverseFindChar('.');
  if (dot < 0) return "0";
  const HString section = name.Left(dot);
  const HValue text = GetResources().GetValue(section, name.GetText() + dot + 1);
  return text.IsEmpty() ? HString("0") : text.GetString();
}

HString FindErrorText(int32_t code) {
  const HString key = HValue(code).GetString();
  for (const HString& directory : {resource_directory, fallback_directory}) {
    std::vector<platform::DirectoryEntry> files;
    if (directory.IsEmpty() || platform::ListDirectory((directory + "/errors").GetText(), files)) {
      continue;
    }
    for (const platform::DirectoryEntry& file : files) {
      HConfigFile texts;
      if (!file.path.ends_with(".ini") || !texts.Load(file.path)) continue;
      const HValue text = texts.GetValue("Errors", key);
      if (!text.IsEmpty()) return text.GetString();
    }
  }
  return HString();
}

HString HResourceNode::GetString(const char* key) const {
  return FindResourceText(HString::Formatted("%s.%s", name_, key));
}
