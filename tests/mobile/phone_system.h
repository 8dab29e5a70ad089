#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>

#include "foundation/exception.h"
#include "mobile/mobile_server.h"
#include "mobile/new_installation.h"
#include "mobile/start_up.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database_manager.h"
#include "platform/environment.h"
#include "server/arguments.h"
#include "support/temp_directory.h"
#include "system/smart_logic.h"

// The system object of phones within the test itself, on an installation of its own with two users.
class PhoneSystemTest : public testing::Test {
 protected:
  PhoneSystemTest() {
    const PersistentClassRegisters registers;
    MakeInstallation(directory_.Path(), platform::ProgramDirectory() + "/../installation",
                     {{"Taro", "taro", "secret-1", {}}, {"Hana", "hana", "secret-2", {}}},
                     "http://phone.example/cgi/");
    setenv("X_TARVEX_PLEXON_USER_DIR", directory_.Path().c_str(), 1);
    setenv("HTTP_HOST", "phone.example", 1);
    setenv("SCRIPT_NAME", "/cgi/mobigate.exe", 1);
    server_ = std::make_unique<HMobileServer>();
    server_->LoadSettings();
    server_->GetSystem().SetStoreMode("Plexon", HDatabaseEntry::kWrite);
    taro_ = SmartLogic::FindUserByMobileAccount("taro");
    hana_ = SmartLogic::FindUserByMobileAccount("hana");
  }
  ~PhoneSystemTest() override {
    server_->GetSystem().Close();
    HCGIArgs::GetInstance().RemoveAll();
    for (const char* name : {"X_TARVEX_PLEXON_USER_DIR", "HTTP_HOST", "SCRIPT_NAME"})
      unsetenv(name);
  }

  // The number of the error; 0 without one.
  template <class Action>
  static int32_t GetError(Action action) {
    try {
      action();
      return 0;
    } catch (const HToolsException& exception) {
      return exception.GetCode();
    }
  }
  HString GetHash(HTarget* user) { return server_->GetSystem().GetPasswordHash(*user); }

  const TempDirectory directory_;
  std::unique_ptr<HMobileServer> server_;
  HTarget* taro_ = nullptr;
  HTarget* hana_ = nullptr;
};
