/*
 * Copies a text and shows for a short time whether that worked. A click stores the result, which
 * changes the words and the icon, and the effect clears it after 1.6 seconds.
 */
import { useEffect, useState } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { CheckIcon, CopyIcon } from "../../base/controls/icons.tsx";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import { useLocale } from "../../base/state/locale.tsx";

const resultShownMs = 1600;

export interface CopyButtonProps {
  /** Asked for the text at the moment of the click. */
  readonly getText: () => string;
  readonly label?: string;
  readonly isIconOnly?: boolean;
}

export function CopyButton({ getText, label, isIconOnly }: CopyButtonProps) {
  const { t } = useLocale();
  // Undefined while there is nothing to report. Each click stores a new object, so a second copy
  // within the 1.6 seconds starts the time again, even with the same outcome.
  const [result, setResult] = useState<{ readonly isCopied: boolean }>();
  useEffect(() => {
    if (!result) return undefined;
    const timer = setTimeout(() => setResult(undefined), resultShownMs);
    return () => clearTimeout(timer);
  }, [result]);

  const own = label ?? t("panel.thread.copy");
  const name = result?.isCopied ? t("panel.thread.copied") : own;
  // A failure shows in the hint, while the name and the icon stay as they were.
  const hint = result && !result.isCopied ? t("panel.thread.copyFailed") : own;
  const icon = result?.isCopied ? <CheckIcon size={13} /> : <CopyIcon size={13} />;
  const copy = async () => setResult({ isCopied: await copyToClipboard(getText()) });
  return isIconOnly ? (
    <IconButton isSmall label={name} hint={hint} onClick={copy}>
      {icon}
    </IconButton>
  ) : (
    <Button look="quiet" isSmall icon={icon} aria-label={name} title={hint} onClick={copy}>
      {result ? (result.isCopied ? name : hint) : own}
    </Button>
  );
}
