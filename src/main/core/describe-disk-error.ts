import { errorCode, errorMessage } from "../../shared/errors.ts";
import { translate } from "../../shared/texts/translate.ts";

/** Describes a full disk for the person, whether Node or git reported it. */
export function describeDiskError(error: unknown): string {
  const message = errorMessage(error);
  const isFull =
    ["ENOSPC", "EDQUOT"].includes(errorCode(error) ?? "") || /No space left on device/i.test(message);
  return isFull ? translate("core.engine.errors.diskFull") : message;
}
