/*
 * Offers the place where a task runs: this computer, a separate copy on it, or one of the servers.
 * The chip sums up the current choice, and its popover holds the menu. Nothing is stored here:
 * each choice goes out through a callback, and the new state comes back as props. The picker looks
 * up the chosen server once and hands it to the menu, so both agree on it.
 */
import { useEffect, useRef } from "react";
import { LayersIcon, MonitorIcon, ServerIcon } from "../../base/controls/icons.tsx";
import { focusFirstMenuItem } from "../../base/controls/menu-keys.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ChipPopover } from "./chip-popover.tsx";
import styles from "./environment-picker.module.css";
import { MenuHeading, MenuNote, MenuRow, MenuSeparator } from "./menu-rows.tsx";

export interface EnvironmentPickerProps {
  /** "local", or the id of a server. */
  readonly environment: string;
  readonly servers: readonly Server[];
  onEnvironment(id: string): void;
  onManageServers(): void;
  /**
   * Decides whether the copy is offered at all. `worktree` alone isn't enough for the chip to show
   * a copy.
   */
  readonly canWorktree: boolean;
  readonly worktree: boolean;
  onWorktree(value: boolean): void;
  /** Whether a separate copy can be made; null while it is not known. */
  readonly gitReady: boolean | null;
  /**
   * Without it, the menu only notes that Git is needed and offers no row to set it up.
   */
  readonly onInitGit?: (() => void) | undefined;
}

interface Server {
  readonly id: string;
  readonly name: string;
  readonly address: string;
}

/** Chooses where a new task runs. */
export function EnvironmentPicker(props: EnvironmentPickerProps) {
  const { environment, servers, canWorktree, worktree } = props;
  const { t } = useLocale();
  // An id that isn't in the list, "local" included, finds nothing, and both chip and menu then
  // show this computer.
  const server = servers.find(({ id }) => id === environment);
  const isCopy = worktree && canWorktree;
  // A server wins over the copy: `worktree` may still be true while a server is chosen, but then
  // neither the icon nor the text shows it.
  const Icon = server ? ServerIcon : isCopy ? LayersIcon : MonitorIcon;
  const text =
    server?.name ?? t(isCopy ? "panel.environment.chipWorktree" : "panel.environment.thisComputer");
  const name = t("panel.environment.label");
  return (
    <ChipPopover
      icon={<Icon size={14} />}
      text={text}
      label={`${name}: ${text}`}
      hint={name}
      popup="menu"
      popupLabel={name}
      className={styles.menu}
    >
      {(close) => <EnvironmentMenu {...props} server={server} onClose={close} />}
    </ChipPopover>
  );
}

type MenuProps = EnvironmentPickerProps & { readonly server: Server | undefined; onClose(): void };

/**
 * The copy row is there only while no server is chosen. Only a `gitReady` of false disables it;
 * with null, while the answer is pending, it can be clicked.
 */
function EnvironmentMenu({ server, servers, onClose, onManageServers, ...props }: MenuProps) {
  const { t } = useLocale();
  const content = useRef<HTMLDivElement>(null);
  // The empty list makes this run once when the menu appears. Later renders, such as the one after
  // ticking the copy row, leave the focus where it is.
  useEffect(() => focusFirstMenuItem(content.current), []);

  // Closes the menu before reporting the choice, and reports it even if that place was chosen
  // already.
  const choose = (id: string) => {
    onClose();
    props.onEnvironment(id);
  };
  // Returns a click handler, so calling it while rendering runs nothing yet. The copy row goes
  // without it and therefore leaves the menu open, so that the tick can be seen to change.
  const run = (action: () => void) => () => {
    onClose();
    action();
  };
  return (
    <div ref={content}>
      <MenuRow
        role="menuitemradio"
        aria-checked={!server}
        icon={<MonitorIcon size={15} />}
        label={t("panel.environment.thisComputer")}
        note={t("panel.environment.thisComputerHint")}
        isChosen={!server}
        onClick={() => choose("local")}
      />
      {!server && props.canWorktree && (
        <>
          <MenuRow
            isIndented
            role="menuitemcheckbox"
            aria-checked={props.worktree}
            label={t("panel.environment.worktree")}
            note={t("panel.environment.worktreeHint")}
            isChosen={props.worktree}
            disabled={props.gitReady === false}
            onClick={() => props.onWorktree(!props.worktree)}
          />
          {props.gitReady === false && (
            <div className={styles.needsGit}>
              <MenuNote>{t("panel.environment.needsGit")}</MenuNote>
              {props.onInitGit && (
                <MenuRow label={t("panel.environment.initGit")} onClick={run(props.onInitGit)} />
              )}
            </div>
          )}
        </>
      )}
      <MenuSeparator />
      <MenuHeading>{t("panel.environment.serversHeading")}</MenuHeading>
      {servers.map(({ id, name, address }) => (
        <MenuRow
          key={id}
          role="menuitemradio"
          aria-checked={id === server?.id}
          icon={<ServerIcon size={15} />}
          label={name}
          note={<span className={styles.address}>{address}</span>}
          isChosen={id === server?.id}
          onClick={() => choose(id)}
        />
      ))}
      {servers.length === 0 && <MenuNote>{t("panel.environment.noServers")}</MenuNote>}
      <MenuRow
        label={t(servers.length > 0 ? "panel.environment.manageServers" : "panel.environment.addServer")}
        onClick={run(onManageServers)}
      />
    </div>
  );
}
