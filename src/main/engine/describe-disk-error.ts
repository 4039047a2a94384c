import { errorCode, errorMessage } from "../../shared/errors.ts";
import { translate } from "../../shared/texts/translate.ts";

/** A full disk is named in the person's words, whether Node or git ran into it. */
export function describeDiskError(error: unknown): string {
  const message = errorMessage(error);
  const isFull =
    ["ENOSPC", "EDQUOT"].includes(errorCode(error) ?? "") || /No space left on device/i.test(message);
  return isFull ? translate("core.engine.errors.diskFull") : message;
}
