#pragma once

// What one person does reaches the others.
//
// A request that changes an item posts an alert. After its commit the alert is a file in the spool
// folder of each recipient ("xn5/data/notify/USER"), so no request writes another user's store. The
// recipient's own next request reads the files and hands each to its application. A mention becomes
// a notification, which waits until its item is opened and then moves into a history.
//
// This folder includes no application: each fills its row of application_table.h.
//
// All that is stored lies in the user's "Personal" store:
//
//   Mention          notifications, the mention history, the users whom he mentioned last
//   Notice           the history of what he has opened
//   PrivateAlert     alerts that no application took, and as SimpleReply the reactions to his items
//   ExternalNotify   notifications that other systems sent by mail

// Enters the stored classes, the steps of the commit and this folder's own spool handlers.
void RegisterNotify();
