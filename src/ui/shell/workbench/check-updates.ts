/*
 * Runs an update check and reports it by toast, first that it has begun and then its one outcome.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { WorkbenchContext } from "./context.ts";

/** The menu's "Check for Updates…". */
export async function checkUpdates({
  orvane,
  toast,
}: Pick<WorkbenchContext, "orvane" | "toast">): Promise<void> {
  toast("ok", translate("wb.update.checking"));
  const check = await orvane.checkForUpdate();
  if (check.status === "failed") return toast("error", translate("wb.update.checkFailed"));
  // Leaves "available" as the only status below, so check.update can be read.
  if (check.status !== "available") {
    const key = check.status === "store" ? "wb.update.viaStore" : "wb.update.upToDate";
    return toast("ok", translate(key, { version: check.current }));
  }
  const { version, downloadUrl } = check.update;
  // An automatic update needs no browser; otherwise the download page opens in a new window.
  if (!check.automatic) window.open(downloadUrl, "_blank", "noreferrer");
  toast(
    "ok",
    translate(check.automatic ? "wb.update.downloadingToast" : "wb.update.availableOpened", { version }),
  );
}
