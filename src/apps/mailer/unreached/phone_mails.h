#pragma once

#include <cstdint>
#include <span>

// The mails that bring a user's phone to the system. They go to the address of his phone, from the
// system's own account where the settings allow that, and else from his first account.
//
// They are sent at once, so the request commits and closes its stores before each. An error ends
// the round, and those before it have their mail: kErrorNobodyLoggedIn when nobody is logged in,
// kErrorObjectMissing for an unknown user or one without settings for phones, kErrorNoMailModule
// without any way to send, kErrorNoPhoneAddress for a user without that address, kErrorNoSmtpServer
// without a sender, and the errors of sending.
namespace mailer {

// The settings file of the client application, with instructions. Nothing is sent when the request
// does not tell where this server is.
void SendClientSetupMail(std::span<const uint32_t> user_ids);
// The address that he logs in at; also raises what SmartLogic::GetLoginURL does.
void SendLoginURLMail(std::span<const uint32_t> user_ids);

}  // namespace mailer
