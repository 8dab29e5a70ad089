/*
 * Sets up a private mail system for a test in a temporary directory. The constructor makes the
 * certificate, writes the configuration and folders, starts the sink and then Dovecot, and returns
 * once the ports answer. Tests then put mails into the mailbox through the file system, connect to
 * the reserved ports, and read from the directory what the sink has stored.
 */
#pragma once

#include <unistd.h>

#include <memory>
#include <string>
#include <vector>

#include "../foundation/temp_directory.h"
#include "../local_servers.h"
#include "platform/environment.h"
#include "platform/process.h"

// Debian's own, which finds its packages.
constexpr char kPython[] = "/usr/bin/python3";

// A file that lies beside the tests.
inline std::string GetTestFile(const std::string& name) {
  return platform::ProgramDirectory() + "/../../tests/mailnet/" + name;
}

// Real mail servers on this machine, for as long as it lives: Dovecot for fetching, and for sending
// with log-in, which it relays to a sink that also takes mail directly. The user is "hanako" with
// the password "himitsu". Their certificate is for "localhost" only, and trusted.
class MailServers {
 public:
  MailServers() {
    const std::string key = directory / "key.pem";
    const std::string certificate = directory / "certificate.pem";
    RunProgram({"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt",
                "ec_paramgen_curve:prime256v1", "-nodes", "-subj", "/CN=localhost", "-addext",
                "subjectAltName=DNS:localhost", "-days", "2", "-keyout", key, "-out", certificate});
    // The certificate is signed by itself, so OpenSSL in this process accepts it only through this
    // variable. It must be set before a client connects.
    platform::SetEnvironment("SSL_CERT_FILE", certificate);

    directory.Write("sink/.keep", "");
    sink_process_ =
        StartServer({kPython, GetTestFile("smtp_sink.py"), sink.ToString(), directory / "sink"});
    // Dovecot gives up root's rights for whoever the mailbox belongs to.
    for (const char* folder :
         {"home", "mail/hanako", "mail/hanako/new", "mail/hanako/cur", "mail/hanako/tmp"}) {
      directory.Write(std::string(folder) + "/.keep", "");
      // When the tests run as root, Dovecot works on the mailbox as user 65534, who must be able
      // to write here.
      std::filesystem::permissions(directory / folder, std::filesystem::perms::all);
    }
    // The password is stored in the clear because APOP builds its digest from the password itself.
    directory.Write("users", "hanako:{PLAIN}himitsu\n");
    directory.Write("dovecot.conf", MakeConfiguration());
    // With -F Dovecot stays in the foreground, so the process started here is the server itself.
    dovecot_process_ = StartServer({"dovecot", "-F", "-c", directory / "dovecot.conf"});
    for (const uint16_t port : std::initializer_list<uint16_t>{pop3, pop3s, smtp, smtps, sink})
      WaitForServer(port);
  }

  // Puts a mail into the mailbox.
  void Deliver(const std::string& name, const std::string& text) const {
    // A Maildir holds one mail per file and takes new ones from "new", so the text becomes the
    // mail byte for byte.
    directory.Write("mail/hanako/new/" + name, text);
  }

  const TempDirectory directory;
  // The ports are reserved before the constructor's body runs, since the configuration and the
  // sink's arguments need their numbers.
  const ReservedPort pop3, pop3s, smtp, smtps, sink;

 private:
  std::string MakeConfiguration() const {
    const bool root = getuid() == 0;
    const std::string user = std::to_string(root ? 65534 : getuid());
    const std::string group = std::to_string(root ? 65534 : getgid());
    // Ends in a slash, so that file names can be appended directly.
    const std::string own = directory / "";
    // Only a listener with ssl speaks TLS from the first byte; the others offer it by command,
    // through the general "ssl = yes".
    const auto listener = [](const char* name, uint16_t port, bool ssl) {
      return std::string("  inet_listener ") + name + " {\n    port = " + std::to_string(port) +
             (ssl ? "\n    ssl = yes" : "") + "\n  }\n";
    };
    // Log-in without encryption is allowed for the tests that use none. The delay after a failed
    // log-in and the penalty kept by anvil are turned off, so that refused passwords don't slow
    // the tests down.
    std::string text =
        "protocols = pop3 submission\nlisten = 127.0.0.1\nbase_dir = " + own +
        "run\nstate_dir = " + own + "run\nlog_path = " + own +
        "dovecot.log\nssl = yes\nssl_cert = <" + own + "certificate.pem\nssl_key = <" + own +
        "key.pem\ndisable_plaintext_auth = no\nauth_failure_delay = "
        "0\nauth_mechanisms = plain login cram-md5 apop\n"
        "mail_location = maildir:" +
        own +
        "mail/%u\nfirst_valid_uid = 0\nfirst_valid_gid = 0\n"
        "passdb {\n  driver = passwd-file\n  args = " +
        own +
        "users\n}\n"
        "userdb {\n  driver = static\n  args = uid=" +
        user + " gid=" + group + " home=" + own +
        "home\n}\nsubmission_relay_host = 127.0.0.1\nsubmission_relay_port = " + sink.ToString() +
        "\nservice anvil {\n  unix_listener anvil-auth-penalty {\n    mode = 0\n  "
        "}\n}\nservice pop3-login {\n" +
        listener("pop3", pop3, false) + listener("pop3s", pop3s, true) +
        "}\nservice submission-login {\n" + listener("submission", smtp, false) +
        listener("submissions", smtps, true) + "}\n";
    // Without root Dovecot can neither change to its own users nor use chroot, so it gets the
    // current user and empty chroot settings. The output of id ends in a line break, which is what
    // ends each of these lines.
    if (!root) {
      const std::string name = RunProgram({"id", "-un"});
      text += "default_internal_user = " + name + "default_login_user = " + name +
              "default_internal_group = " + RunProgram({"id", "-gn"});
      for (const char* service : {"anvil", "pop3-login", "submission-login", "stats"})
        text += std::string("service ") + service + " {\n  chroot =\n}\n";
    }
    return text;
  }

  // Declared last and therefore destroyed first, before the ports and the directory that the
  // servers use.
  std::unique_ptr<platform::Process> sink_process_, dovecot_process_;
};
