// The settings that the older product kept in its catalogue and the groupware keeps in its main
// store. Each of these notes in the results what it has taken over.
#pragma once

class HTarget;

namespace dbapp {

// The rules for passwords, the way to log in, and the server for the system's mail, whose passwords
// are sealed on the way.
void TakeOverSystemSettings(HTarget& catalogue);
// Whom users are told to ask for help.
void TakeOverSupportUsers(HTarget& catalogue);
// The address for links in mails, the links for everybody, and the extra white list.
void TakeOverAddresses(HTarget& catalogue);

// Removes from the catalogue what it no longer keeps, whether that was taken over or not.
void RemoveOlderSettings(HTarget& catalogue);

}  // namespace dbapp
