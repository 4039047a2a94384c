/*
 * Tells the person that the server of a task is out of reach and lets them connect again. A press
 * runs one attempt, during which the button is off; its outcome goes to onDone either way, and a
 * failure also stays in the banner until the next attempt.
 */
import { useState } from "react";
import { errorMessage } from "../../../shared/errors.ts";
import { Button } from "../../base/controls/button.tsx";
import { RefreshIcon, ServerIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./remote-lost-banner.module.css";

export interface RemoteLostBannerProps {
  readonly threadId: string;
  /** Empty when the connection is no longer in the settings. */
  readonly serverName: string;
  /** What came of connecting again, for the person to read. */
  onDone(ok: boolean, text: string): void;
}

/** The task's server can't be reached. */
export function RemoteLostBanner({ threadId, serverName, onDone }: RemoteLostBannerProps) {
  const { t } = useLocale();
  const [isReconnecting, setIsReconnecting] = useState(false);
  // Empty means that there is no failure to show.
  const [failure, setFailure] = useState("");

  const reconnect = async () => {
    setIsReconnecting(true);
    setFailure("");
    // A rejected call is turned into the same shape as a refused one, so the lines below handle
    // both, and the button is freed in either case.
    const answer = await window.orvane.reconnectThread(threadId).catch((error: unknown) => ({
      ok: false as const,
      error: errorMessage(error),
    }));
    setIsReconnecting(false);
    if (!answer.ok) setFailure(answer.error);
    onDone(answer.ok, answer.ok ? t("wb.app.remoteLost.reconnected", { name: serverName }) : answer.error);
  };

  return (
    <div role="status" className={styles.banner}>
      <ServerIcon size={15} />
      <span className={styles.text}>
        {t("wb.app.remoteLost.body", { name: serverName })}
        {failure && ` ${failure}`}
      </span>
      <Button
        isSmall
        icon={<RefreshIcon size={12} />}
        aria-busy={isReconnecting}
        isBusy={isReconnecting}
        disabled={isReconnecting}
        onClick={reconnect}
      >
        {t(isReconnecting ? "wb.app.remoteLost.reconnecting" : "wb.app.remoteLost.reconnect")}
      </Button>
    </div>
  );
}
