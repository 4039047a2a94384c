import { realpath } from "node:fs/promises";
import { basename, dirname, join, parse } from "node:path";
import { existingPath, exists } from "../open-targets.ts";
import type { Win32 } from "./win32/win32.ts";

const fixedDrive = 3;
const deleteOperation = 3;
/** With the last one Windows asks before it deletes what is too large for the Recycle Bin. */
const flags = {
  silent: 0x4,
  noConfirmation: 0x10,
  allowUndo: 0x40,
  noErrorUi: 0x400,
  wantNukeWarning: 0x4000,
};

/** Moves to the Recycle Bin. Network and removable drives have none, and Windows would delete for good there. */
export async function trash(path: string, { call, callAsync, addressOf }: Win32): Promise<void> {
  // That it exists also rules out "*" and "?", which the operation would expand.
  const named = await existingPath(path);
  const target = join(await realpath(dirname(named)), basename(named));
  if (call.GetDriveTypeW(parse(target).root) !== fixedDrive) throw new Error("This drive has no Recycle Bin");

  const paths = Buffer.from(`${target}\0\0`, "utf16le");
  // SHFILEOPSTRUCTW
  const operation = Buffer.alloc(56);
  operation.writeUInt32LE(deleteOperation, 8);
  operation.writeBigUInt64LE(addressOf(paths), 16);
  operation.writeUInt16LE(
    Object.values(flags).reduce((all, flag) => all | flag),
    32,
  );
  const code = await callAsync.SHFileOperationW(operation);
  // This use keeps the buffer alive until the operation has ended.
  paths.fill(0);
  if (await exists(target)) throw new Error(`${target} was not moved to the Recycle Bin (code ${code})`);
}
