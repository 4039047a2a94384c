/*
 * Renders the terminal panel: a bar with one tab per session, a button for a new terminal and the
 * project's action buttons, and below it a screen for each session. It keeps no session data of
 * its own: it reads the `terminals` store and the host state, and clicks call `Terminals` methods
 * whose store updates bring the next render. Screens of inactive sessions stay mounted and are
 * only hidden, so switching tabs or hiding the panel keeps each emulator's element in the page.
 * Focus follows visibility: a screen takes it on becoming visible, and a hook gives it back when
 * the panel hides.
 */
import { useEffect, useRef } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { ChevronDownIcon, CloseIcon, PlayIcon, PlusIcon, TerminalIcon } from "../../base/controls/icons.tsx";
import { keepInView } from "../../base/controls/keep-in-view.ts";
import { Notice } from "../../base/controls/notice.tsx";
import { scrollSideways } from "../../base/controls/scroll-sideways.ts";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { useCurrentKeys } from "../../base/state/use-with-shortcut.ts";
import { NoFolder } from "../no-folder.tsx";
import type { PanelHost } from "../panel.ts";
import type { Emulator } from "./emulator.ts";
import styles from "./terminal-area.module.css";
import type { TerminalSession, Terminals } from "./terminals.ts";

interface TerminalAreaProps {
  readonly host: PanelHost;
  readonly terminals: Terminals;
}

export function TerminalArea({ host, terminals }: TerminalAreaProps) {
  const { t } = useLocale();
  // `isCreating` disables the button for a new terminal, matching `Terminals.open`, which returns
  // at once during a creation. The action buttons stay enabled, because `runAction` waits for the
  // running creation before it picks a session.
  const { isShown, sessions, activeId, isCreating, error } = useStore(terminals.store, (state) => state);
  const hasFolder = useStore(host.state, (state) => state.folder !== undefined);
  const actions = useStore(host.state, (state) => state.project?.actions);
  const hideHint = useCurrentKeys(t("wb.terminal.hideShortcut"));
  useFocusBackWhenHidden(isShown);

  return (
    <section className={styles.area} aria-label={t("wb.terminal.label")} hidden={!isShown}>
      <div className={styles.bar}>
        <span className={styles.label}>
          <TerminalIcon size={14} />
          {t("wb.terminal.label")}
        </span>
        <div className={styles.scrolling} onWheel={scrollSideways}>
          {sessions.map((session, index) => (
            <SessionTab
              key={session.id}
              session={session}
              position={index + 1}
              isActive={session.id === activeId}
              terminals={terminals}
            />
          ))}
          <IconButton
            isSmall
            label={t(isCreating ? "wb.terminal.opening" : "wb.terminal.newTerminal")}
            hint={t("wb.terminal.newTerminal")}
            disabled={!hasFolder || isCreating}
            onClick={() => void terminals.open()}
          >
            {isCreating ? <Spinner size={12} /> : <PlusIcon size={14} />}
          </IconButton>
          {actions?.map((action) => (
            <Button
              key={action.id}
              isSmall
              look="quiet"
              icon={<PlayIcon size={11} />}
              title={action.shortcut ? `${action.command} (${action.shortcut})` : action.command}
              disabled={!hasFolder}
              onClick={() => void terminals.runAction(action)}
            >
              {action.name}
            </Button>
          ))}
        </div>
        <IconButton isSmall label={t("wb.terminal.hidePanel")} hint={hideHint} onClick={terminals.toggle}>
          <ChevronDownIcon size={14} />
        </IconButton>
      </div>
      {error && (
        <div className={styles.note}>
          <Notice tone="error">{error}</Notice>
        </div>
      )}
      {!hasFolder && <NoFolder host={host} text={t("wb.terminal.selectProject")} />}
      {sessions.map(({ id, emulator }) => (
        <TerminalView key={id} emulator={emulator} isVisible={isShown && id === activeId} />
      ))}
    </section>
  );
}

interface SessionTabProps {
  readonly session: TerminalSession;
  /**
   * Counted from 1 in the current list, not stored with the session. With two sessions titled
   * "Test" the tabs read "Test 1" and "Test 2"; after the first is closed, the remaining one
   * becomes "Test 1".
   */
  readonly position: number;
  readonly isActive: boolean;
  readonly terminals: Terminals;
}

function SessionTab({ session, position, isActive, terminals }: SessionTabProps) {
  const { t } = useLocale();
  const { id, title, cwd, hasExited } = session;
  // React calls a ref function when it is newly given to an element, so `keepInView` gets the tab
  // at the moment it becomes active and not on renders that leave it active.
  return (
    <span ref={isActive ? keepInView : undefined} className={styles.tab}>
      <button type="button" title={cwd} aria-pressed={isActive} onClick={() => terminals.activate(id)}>
        {`${title} ${position}${hasExited ? ` (${t("wb.terminal.exited")})` : ""}`}
      </button>
      <IconButton
        isSmall
        label={t("wb.terminal.closeTab")}
        hint={t("wb.common.close")}
        onClick={() => terminals.close(id)}
      >
        <CloseIcon size={11} />
      </IconButton>
    </span>
  );
}

function TerminalView({ emulator, isVisible }: { readonly emulator: Emulator; readonly isVisible: boolean }) {
  const screen = useRef<HTMLDivElement>(null);
  // Runs on each change to visible, so `attach` is called again whenever the tab or the panel is
  // shown anew. React has removed `hidden` from the div by then, so the emulator is attached to
  // and focused in an element that can be displayed.
  useEffect(() => {
    if (!isVisible || !screen.current) return;
    emulator.attach(screen.current);
    emulator.focus();
  }, [emulator, isVisible]);
  return <div ref={screen} dir="ltr" className={styles.screen} hidden={!isVisible} />;
}

/** The terminal takes the focus when it is shown; hiding it restores the previous focus. */
function useFocusBackWhenHidden(isShown: boolean): void {
  const before = useRef<Element | null>(null);
  // Recorded while rendering, because effects of the child `TerminalView` run before those of the
  // parent and may already have moved the focus into the emulator. The check for an empty ref
  // keeps later renders, made while the user types in the terminal, from replacing the element.
  if (isShown && !before.current) before.current = document.activeElement;
  useEffect(() => {
    if (isShown) return;
    // Hiding the panel by a click elsewhere or a shortcut can leave the focus on a visible
    // element, and then it stays there. It counts as lost when the focused element is no longer
    // visible or the focus has fallen back to the body.
    const hasLostFocus =
      !document.activeElement?.checkVisibility() || document.activeElement === document.body;
    if (hasLostFocus && before.current instanceof HTMLElement) before.current.focus();
    // Emptied so that the next showing records the element focused at that time, not the one from
    // this round.
    before.current = null;
  }, [isShown]);
}
