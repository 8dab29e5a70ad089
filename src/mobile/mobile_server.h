#pragma once

#include <vector>

#include "foundation/values/properties.h"
#include "mobile/mobile_system.h"
#include "server/server.h"
#include "server/uploads.h"

// The driver of requests that come from phones.
class HMobileServer : public HGeneralServer {
 public:
  HMobileServer();

  // Reads the settings, first those beside the program and then those of the installation, and
  // serves the request.
  void RunMobileServer(int argument_count, char** arguments);
  // The settings, the user directory and the resource texts.
  void LoadSettings();

  HMobileSystem& GetSystem() { return system_; }

  // The arguments of a POST as they came, before pages and commands changed them.
  const std::vector<HProperty>& GetSentForm() const { return sent_form_; }
  const std::vector<HFileItemHead>& GetSentFiles() const { return sent_files_; }
  // The draft files that its uploads have become, as fields that name them. They are committed, and
  // hold even when the form is refused.
  std::vector<HProperty>& GetKeptFiles() { return kept_files_; }
  // The field for which the page has refused its form, and the error's code.
  HProperty& GetRefusal() { return refusal_; }

  // Undoes the arguments "r" and "rall" for all stores but the main one. A form that is sent with
  // "r=Cabinet" would else commit half of a change.
  void TakeBackReadModes();

  HString GetDefaultPage() const override { return "i"; }
  // Pages of timed jobs lie apart from those that a browser can ask for.
  HString GetPageDirectory() const override;
  // The environment decides, then the settings.
  void InitUserDirectory() override;

 protected:
  bool CheckUserDirectory() override;
  void ParseRequest(int argument_count, char** arguments) override;
  // Nor is anybody while the data has an older form than the program's.
  bool IsUnderMaintenance() override;
  void InitLogin() override;
  void InitPage() override;
  void OnScriptFinished() override;
  void SetArgumentText(HProperty& argument, const HString& text) override;
  // Phones have one page for every error.
  void ShowError(int32_t code) override;
  void OutputErrorPage(const HString& page) override;
  void OnErrorPageShown(const HString& page) override;

 private:
  void SetStoreModes();
  // Lets a name of "alias.ini" stand for its page, and renames the arguments that it lists.
  void ApplyAlias(const HString& name);

  HMobileSystem system_;
  std::vector<HProperty> sent_form_;
  std::vector<HFileItemHead> sent_files_;
  std::vector<HProperty> kept_files_;
  HProperty refusal_;
};

// The server of this process; kErrorInternal when it is of another kind.
HMobileServer& GetMobileServer();
