#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "foundation/text/string.h"
#include "foundation/values/properties.h"
#include "server/request.h"

struct HThrown;

// The driver of one request: reads it, runs the phases in a fixed order, commits, and only then
// sends the answer. There is one per process; whoever is special about phones derives from it.
class HServer : public HRequest {
 public:
  // Makes this the current server.
  HServer();
  ~HServer() override;

  // Serves the request of this process. The settings are read, the user directory is fixed and
  // every stored class is registered before. Nothing that is thrown leaves it.
  void Run(int argument_count, char** arguments);

  // What stands behind the program's name on a command line.
  std::span<char* const> GetCommandLine() const { return command_line_; }

  // Goes on as a GET without arguments, so that nothing of a form is carried out.
  void DropForm();
  void FinishRequest() override;

  // Throws the number that the debug settings name for this point of the request, if they do.
  void PassFaultPoint(const char* name) const;

  // Work that nobody should wait for: it is done when the answer has gone out, by a process of its
  // own, and may read the stores then. A job does it at once.
  void DoAfterAnswer(std::function<void()> work);

  // The answer has gone out, and nobody waits any more: brings what followed the commit to the
  // disk, and carries out what killed requests have left.
  void EndRequest();

  virtual HString GetDefaultPage() const = 0;
  // The folder of page files below the user directory, ending with "/".
  virtual HString GetPageDirectory() const = 0;
  // Fixes the user directory and publishes it to the whole process, ending with "/".
  virtual void InitUserDirectory();
  const HString& GetUserDirectory() const { return user_directory_; }

 protected:
  // Whoever may write first finishes what killed requests have left: he may move the very files
  // that are still to come.
  void FinishKilledRequests();

  // The phases of Run, in its order.
  virtual bool CheckUserDirectory() { return true; }
  virtual void ParseRequest(int argument_count, char** arguments);
  // Whether nobody is served now: the file "maintenance" among the data names these hours.
  virtual bool IsUnderMaintenance();
  virtual void InitLogin() {}
  // Chooses the page: sets page_, or leaves it empty for the default page.
  virtual void InitPage() {}
  virtual void RunPageScript(const HString& page, const HProperties& variables);
  virtual void OnScriptFinished() {}
  virtual void CommitSystem();
  virtual void CloseSystem();

  // Gives a request argument its value, typed when nothing of the text is lost.
  virtual void SetArgumentText(HProperty& argument, const HString& text);

  virtual void OnError(const HString& message) { LogError(message); }
  // Shows the page for an error code through OutputErrorPage.
  virtual void ShowError(int32_t code) = 0;
  // Writes the error's head line and runs the page.
  virtual void OutputErrorPage(const HString& page);
  virtual void OnErrorPageShown(const HString&) {}

  HString page_;

 private:
  // False when the answer is made already; so do the next two. Under maintenance nothing that is
  // stored may change then, so that it can be copied.
  bool Accept();
  bool Serve(int argument_count, char** arguments);
  bool Prepare(int argument_count, char** arguments);
  // Runs the page, and again as often as it restarts.
  void RunPage();
  // Notes how things stand before the first page; the answer brings them back.
  std::function<void()> SaveState();
  void Restart();
  void SetLogContext();
  void AnswerWithText(int32_t status, const char* text);
  bool SwitchPage(const HThrown& thrown);
  void ReportFailure(const HThrown& thrown);
  void DropChanges();
  // Whether the page would run once more if it could not be stored now.
  bool RunsAgainUnstored() const;
  // Lets a GET that could not be stored run once more and store nothing; false for all others.
  bool GoOnWithoutStoring(const HThrown& thrown);
  void ShowFailure(const HThrown& thrown);
  void WriteErrorText();
  void WriteRedirect();
  void SendAnswer();
  void StartWaitingWork();

  std::span<char* const> command_line_;
  std::function<void()> restore_state_;
  HString user_directory_;
  HString error_page_;
  int32_t error_code_ = 0;
  int32_t error_line_ = 0;
  int32_t page_switches_ = 0;
  bool page_commits_ = true;
  bool finished_ = false;
  bool could_restart_ = false;  // when the commit began
  bool is_answering_ = false;
  std::vector<std::function<void()>> waiting_work_;
};

// The server of the groupware, which knows who is logged in.
class HGeneralServer : public HServer {
 protected:
  void InitLogin() override;
};

// The server of this process; kErrorObjectMissing without one, kErrorInternal when it is of another
// kind.
HServer& GetCurrentServer();
HGeneralServer& GetCurrentGeneralServer();

// The runner of pages, which the page script engine registers at start-up.
struct PageRunner {
  void (*run)(const HString& page, const HProperties& variables);
  // File, line and reason of the first failure; empty when no page failed.
  HString (*get_error_text)();
};
void SetPageRunner(const PageRunner& runner);
