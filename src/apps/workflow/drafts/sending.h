#pragma once

#include <cstdint>

class HObject;

// What becomes of the draft of the logged-in user. Each of the three ends it, and the saved draft
// that it was filled from. kErrorFormWithdrawn when its form has been withdrawn meanwhile.

// Makes it a work with the next serial number, delivers that, and answers its id. Members who are
// no users any more are dropped. It raises what the checks of the route, the subject and the values
// raise, and kErrorTooManyWorks when the installation holds as many works as it may.
uint32_t WorkFlowSendWork();
// Makes it the content of the work that was sent back, whose route begins again. It leaves the
// "Recept" box of those who have no part in it any more. kErrorNotPermitted for another than its
// applicant, kErrorNotNow when it is not back with him any more.
void WorkFlowResendWork();
// Keeps its values and attachments for later, and answers the id of what is kept.
uint32_t WorkFlowSaveDraftWork();

// kErrorStepWithoutMember for a step without members, kErrorNoDecider when nobody decides.
void WorkFlowCheckDraftRoute();
// An id that names no saved draft of his is passed over.
void WorkFlowRemoveDraftWork(uint32_t saved_id);

// Gives the target the source's subject and items, and moves the attachments there. It keeps its
// own general ones. With kRoute it also gets the route: its own steps and members stay where the
// source continues them, with their earlier results.
enum class WorkFlowContents { kValues, kRoute };
void WorkFlowCopyWorkContents(HObject& target, HObject& source, WorkFlowContents contents);
