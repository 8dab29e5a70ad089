#pragma once

#include <cstdint>

#include "apps/files/shared_folder.h"

// Running counts of bytes, so that no page reads every file to tell a size. A folder counts the
// stored sizes of its own live files, the root folder also those of the trash. A count is kept in
// two halves of 32 bits; a folder also keeps it as "TotalSize", cut to the largest long, and one
// without the halves is read from that.

enum class CabinetSizeChange { kAdd, kSubtract };
enum class CabinetFolderScope { kFolderAlone, kWithSubfolders };

// The file's "Size" and those of its kept versions.
uint64_t CabinetGetFileStoredSize(HObject& file);

bool CabinetHasSizeParts(HSharedFolder& folder);
uint64_t CabinetGetFolderFileSize(HSharedFolder& folder);
void CabinetSetFolderFileSize(HSharedFolder& folder, uint64_t size);
// No count falls below 0. A root folder without the halves gets them only from a recount. A change
// of the acting user's own hidden folder is noted as "FTime" of his own folders' root.
void CabinetAdjustFolderSize(HSharedFolder& folder, uint64_t bytes, CabinetSizeChange change);

uint64_t CabinetGetTrashSize();
void CabinetSetTrashSize(uint64_t size);
void CabinetAdjustTrashSize(uint64_t bytes, CabinetSizeChange change);

// With all folders below it. The root folder's also takes in the groups' trees and the trash.
uint64_t CabinetGetFolderTreeSize(HSharedFolder& folder);

// These count anew from the files, the only repair for a count that has drifted.
void CabinetRecountFolderSize(HSharedFolder& folder);
void CabinetRecountFolderTree(HSharedFolder& folder);
// Every visible folder and the trash. It commits, and closes all stores.
void CabinetRecountAllSizes();

// Whole megabytes, rounded up ("3MB"); from one gigabyte on two decimals ("1.50GB").
HString FormatStorageSize(uint64_t bytes);
HString CabinetFolderSizeText(uint32_t folder_id, CabinetFolderScope scope);
HString CabinetTrashSizeText();
