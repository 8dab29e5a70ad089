#pragma once

#include <cstdint>
#include <optional>

#include "foundation/text/string.h"
#include "foundation/values/properties.h"

// How a request came in. Without a web server the program runs from a command line.
enum class RequestMethod : int32_t { kCommandLine = 0, kPost = 1, kGet = 2, kHead = 3 };

// Nothing for a method that this system does not serve.
std::optional<RequestMethod> ReadRequestMethod();

// A variable of the web server; empty when it is not set.
HString GetRequestVariable(const char* name);

// Whether the browser says that a page of another site has sent this, be it one of the same domain.
// Not all browsers tell.
bool IsFromOtherSite();

// The length of the request's body. kErrorBadForm when it is no number, or as large as the largest
// 32-bit one.
int32_t GetContentLength();

// What the web server and the settings tell about the request, beside its arguments. The server
// that drives the request derives from it.
class HRequest {
 public:
  // Makes this the current request.
  HRequest();
  virtual ~HRequest();
  HRequest(const HRequest&) = delete;
  HRequest& operator=(const HRequest&) = delete;

  // Settings. Both apply only the keys that the file holds; a missing file changes nothing.
  void LoadMainConfig(const HString& path);
  void LoadDebugConfig(const HString& path);
  // The value of a key of the settings; the empty value without one.
  HValue GetSetting(const char* section, const char* key) const;
  // A limit by its key, such as "ScheduleCount"; kErrorInternal for an unknown one.
  int32_t GetLimit(const char* key) const;
  // One installation that serves many tenants: other error answers, no operation log.
  bool IsHosted() const;
  // For whoever writes pages, by "CheckPages" in the section "Debug": where a page makes a slip
  // that would pass unseen, this logs it and raises kErrorObjectMissing.
  void ReportPageSlip(const HString& slip);
  // The folder that shares page files and texts between installations, ending with "/"; may be
  // empty.
  const HString& GetSharedFileDirectory() const { return shared_file_directory_; }
  // Where the traffic of a user's mail account is logged; empty unless the settings ask for it.
  HString GetMailLogPath(uint32_t user_id) const;

  RequestMethod GetMethod() const { return method_; }
  bool IsCommandLine() const { return method_ == RequestMethod::kCommandLine; }
  bool IsPost() const { return method_ == RequestMethod::kPost; }

  // The program's name in links, such as "mobigate.exe".
  const HString& GetProgramName() const { return program_name_; }
  // What stands before "?page=" in links: the program's name, so that they work behind any proxy.
  const HString& GetScriptAddress() const { return program_name_; }
  // The address of the directory that the program is reached in, ending with "/"; false when
  // neither the settings nor the request tell it.
  bool GetBaseURL(HString& address) const;
  // Base address and program name; empty without a base.
  HString GetOwnURL() const;
  // The client's address; true when it is known.
  bool GetRemoteAddress(HString& address) const;
  bool IsHttps() const;

  // Finishes the request early, before raw bytes go out: commits, closes every store and the
  // session. A failed commit raises kErrorCannotCommit, and nothing has been sent then. The second
  // call does nothing.
  virtual void FinishRequest() = 0;

  // Writes one line to the error log.
  void LogError(const HString& message);

 protected:
  void SetMethod(RequestMethod method) { method_ = method; }

  HString program_name_;
  HString user_directory_setting_;
  HString shared_file_directory_;

 private:
  void ApplySettings(const HString& path);
  bool IsForwarded() const;

  RequestMethod method_ = RequestMethod::kCommandLine;
  HProperties settings_;  // named "section.key"
};

// The request that this process serves; kErrorObjectMissing without one.
HRequest& GetCurrentRequest();
