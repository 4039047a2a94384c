/*
 * Shows a toggle that holds no state: a click hands the opposite of isPinned to onPin, and the
 * look changes only when the parent passes the new value back.
 */
import { IconButton } from "../../base/controls/button.tsx";
import { PinIcon, UnpinIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";

export function PinButton({
  isPinned,
  onPin,
}: {
  readonly isPinned: boolean;
  readonly onPin: (isPinned: boolean) => void;
}) {
  const { t } = useLocale();
  return (
    <IconButton
      isSmall
      label={t(isPinned ? "panel.thread.unpin" : "panel.thread.pin")}
      aria-pressed={isPinned}
      onClick={() => onPin(!isPinned)}
    >
      {isPinned ? <UnpinIcon size={13} /> : <PinIcon size={13} />}
    </IconButton>
  );
}
