#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

namespace dbapp {

// Raised as HServerException.
inline constexpr int32_t kErrorInvalidDateTime = 10415;

// Names that are taken. These are thrown as plain numbers.
inline constexpr int32_t kErrorNameTakenInFolder = 13701;
inline constexpr int32_t kErrorFieldNameTaken = 13717;
inline constexpr int32_t kErrorTemplateNameTaken = 13920;
inline constexpr int32_t kErrorSortNameTaken = 13970;
inline constexpr int32_t kErrorFeedNameTaken = 13630;
inline constexpr int32_t kErrorViewNameTaken = 13750;
inline constexpr int32_t kErrorFormViewNameTaken = 13850;
inline constexpr int32_t kErrorScriptNameTaken = 13880;
inline constexpr int32_t kErrorRuleNameTaken = 13895;
inline constexpr int32_t kErrorCopierNameTaken = 13941;

// All others are raised as HQXException. The settings of a field:
inline constexpr int32_t kErrorUnknownFieldType = 13702;
inline constexpr int32_t kErrorInvalidSize = 13703;
inline constexpr int32_t kErrorInvalidMaxLength = 13704;
inline constexpr int32_t kErrorDefaultIsNoOption = 13705;
inline constexpr int32_t kErrorSchemeNotAllowed = 13707;
inline constexpr int32_t kErrorInvalidMax = 13710;
inline constexpr int32_t kErrorInvalidMin = 13711;
inline constexpr int32_t kErrorMaxBelowMin = 13712;
inline constexpr int32_t kErrorInvalidDefaultNumber = 13713;
inline constexpr int32_t kErrorInvalidDecimals = 13714;
inline constexpr int32_t kErrorInvalidThumbnailSize = 13719;
inline constexpr int32_t kErrorRelationNameTaken = 13830;
inline constexpr int32_t kErrorKeyTypeMismatch = 13831;
inline constexpr int32_t kErrorLookupTypeMismatch = 13832;
inline constexpr int32_t kErrorLookupFieldMissing = 13833;
inline constexpr int32_t kErrorRelationFieldMissing = 13834;
inline constexpr int32_t kErrorRelationTypeMismatch = 13835;
inline constexpr int32_t kErrorConstantMissing = 13860;
inline constexpr int32_t kErrorDivisionByZero = 13861;
inline constexpr int32_t kErrorEmptySum = 13862;
inline constexpr int32_t kErrorSumFieldsMissing = 13863;
inline constexpr int32_t kErrorConstantIsNoNumber = 13864;
inline constexpr int32_t kErrorInvalidTimeOperation = 13865;
inline constexpr int32_t kErrorInvalidMomentConstant = 13866;
inline constexpr int32_t kErrorInvalidSpanConstant = 13867;
inline constexpr int32_t kErrorSummedFieldIsNoSpan = 13868;
inline constexpr int32_t kErrorInvalidDateSpanConstant = 13869;
inline constexpr int32_t kErrorInvalidNumberingStart = 13900;
inline constexpr int32_t kErrorNoTimeUnit = 13910;
inline constexpr int32_t kErrorEndYearBeforeStart = 13953;
inline constexpr int32_t kErrorCommaInOption = 13988;

// Records:
inline constexpr int32_t kErrorInvalidNumber = 13715;
inline constexpr int32_t kErrorExtensionNotAllowed = 13716;
inline constexpr int32_t kErrorLockedByAnother = 13720;
inline constexpr int32_t kErrorLockNotHeld = 13721;
inline constexpr int32_t kErrorRecordMissing = 13726;
inline constexpr int32_t kErrorOutOfRecordNumbers = 13727;
inline constexpr int32_t kErrorOutOfRunningNumbers = 13728;
inline constexpr int32_t kErrorInvalidLink = 13729;  // to a company or a shared file
inline constexpr int32_t kErrorInvalidSpan = 13911;
inline constexpr int32_t kErrorExistingDuplicates = 13951;
inline constexpr int32_t kErrorDuplicateValue = 13952;  // the argument "DuplicateField" names it
inline constexpr int32_t kErrorDuplicateRunningNumbers = 13954;
inline constexpr int32_t kErrorTextIsNoNumber = 13955;
inline constexpr int32_t kErrorTooManyRecords = 13994;

// Folders, views and form views:
inline constexpr int32_t kErrorFolderDenied = 13790;
inline constexpr int32_t kErrorTargetFolderDenied = 13791;
inline constexpr int32_t kErrorQueryDenied = 13741;
inline constexpr int32_t kErrorNoUsableQuery = 13742;
inline constexpr int32_t kErrorViewDenied = 13751;
inline constexpr int32_t kErrorNoUsableView = 13753;
inline constexpr int32_t kErrorCategoryMissing = 13755;
inline constexpr int32_t kErrorCategoryNotSortable = 13756;
inline constexpr int32_t kErrorRequiredFieldLeftOut = 13851;
inline constexpr int32_t kErrorFormViewDenied = 13852;
inline constexpr int32_t kErrorNoUsableFormView = 13853;

// Totalings and graphs:
inline constexpr int32_t kErrorGroupIsTotaledField = 13843;
inline constexpr int32_t kErrorTotaledFieldMissing = 13846;
inline constexpr int32_t kErrorTotalingFieldType = 13847;
inline constexpr int32_t kErrorGraphTotalType = 13991;
inline constexpr int32_t kErrorGraphGroupType = 13992;
inline constexpr int32_t kErrorGraphCrossType = 13993;

// Comments and notices:
inline constexpr int32_t kErrorMayNotComment = 13736;
inline constexpr int32_t kErrorNotOwnComment = 13738;
inline constexpr int32_t kErrorCommentsOff = 13739;
inline constexpr int32_t kErrorTooManyRecipients = 13894;
inline constexpr int32_t kErrorNoMailSubject = 13897;
inline constexpr int32_t kErrorTooManyRemindingLibraries = 13916;

// Copying records:
inline constexpr int32_t kErrorMayNotCopy = 13876;
inline constexpr int32_t kErrorCopyTypeMismatch = 13940;
inline constexpr int32_t kErrorFieldPairedTwice = 13943;
inline constexpr int32_t kErrorDestinationGone = 13944;
inline constexpr int32_t kErrorSourceFieldGone = 13945;
inline constexpr int32_t kErrorDestinationFieldGone = 13946;
inline constexpr int32_t kErrorDestinationNotEditable = 13947;

// Mails as records: a field of the wrong type for a part of the mail, whom they are taken from, and
// the mailbox:
inline constexpr int32_t kErrorMailSenderField = 13681;
inline constexpr int32_t kErrorMailSubjectField = 13682;
inline constexpr int32_t kErrorMailDateField = 13683;
inline constexpr int32_t kErrorMailHeaderField = 13684;
inline constexpr int32_t kErrorMailBodyField = 13685;
inline constexpr int32_t kErrorMailFilesField = 13686;
inline constexpr int32_t kErrorMailSourceField = 13687;
inline constexpr int32_t kErrorSenderWithoutAddress = 13688;
inline constexpr int32_t kErrorEmptySenderAddress = 13689;
inline constexpr int32_t kErrorMailboxUnusable = 13893;

// Libraries as a whole:
inline constexpr int32_t kErrorNewerFormat = 13766;
inline constexpr int32_t kErrorTaskInputFieldsMissing = 13950;
inline constexpr int32_t kErrorSortFieldTwice = 13971;
inline constexpr int32_t kErrorCannotMoveAttachments = 13982;
inline constexpr int32_t kErrorTooManyTaskLibraries = 13995;

}  // namespace dbapp
