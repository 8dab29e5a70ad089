#include "apps/files/files.h"

#include "apps/files/cabinet.h"
#include "apps/files/file_list.h"
#include "apps/files/history.h"
#include "apps/files/shared_file.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"

void RegisterFiles() {
  RegisterClasses<HSharedFolder, HFileList>();
  notify::GetRow(notify::Application::kFile) = {.add_history = AddFileHistory};
  GetSystemHooks().may_read_file.push_back({cabinet::kStore, [](uint32_t id, uint32_t second_id) {
                                              return second_id == 0 && CabinetMayReadFile(id);
                                            }});
}
