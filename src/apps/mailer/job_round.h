#pragma once

#include <cstdint>
#include <optional>

#include "apps/mailer/servers.h"

// What somebody who speaks to many servers has learned about them, such as the job that receives
// for everybody. One that is silent must not hold up the mail of the others: once a round has begun,
// a server has 30 seconds for an answer, and after a silence it is not asked again. Outside of a
// round nothing is remembered.

namespace mailer {

void BeginRound();

// For one answer, in milliseconds.
int32_t GetPatience();

// How that server has failed in this round.
std::optional<SendFailure> FindSilence(const HString& host, uint16_t port);
void NoteSilence(const HString& host, uint16_t port, const SendFailure& failure);

// Whether the next conversation would only wait for the same server again. Silence during a TLS
// handshake is reported as a failure of TLS.
bool IsSilence(const SendFailure& failure);

}  // namespace mailer
