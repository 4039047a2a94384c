/*
 * Lets the person choose the agent's mode from a chip that opens a listbox. The chip shows the
 * current mode, and the list inside keeps only the active row as its state, which arrow keys and
 * pointer share. Clicks, Enter and number keys all end in one choose function, which asks for a
 * refusal first. Only then does the popover close and the new mode reach the caller.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { CheckIcon } from "../../base/controls/icons.tsx";
import { Tag } from "../../base/controls/marks.tsx";
import { modeOptions, modeText } from "../../base/format/mode-options.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePolicy } from "../../base/state/policy.ts";
import { ChipPopover } from "./chip-popover.tsx";
import { MenuHeading } from "./menu-rows.tsx";
import styles from "./mode-picker.module.css";

export interface ModePickerProps {
  readonly value: AgentMode;
  /**
   * Not called for a refused mode, nor for the one that is already set.
   */
  onChange(mode: AgentMode): void;
  /** The person, or their organisation, has locked full access. */
  readonly lockFull: boolean;
  readonly look?: "chip" | "text";
}

export function ModePicker({ value, onChange, lockFull, look = "chip" }: ModePickerProps) {
  const { t } = useLocale();
  // A value that isn't among the options leaves the chip without an icon and without the dangerous
  // look.
  const option = modeOptions.find((mode) => mode.value === value);
  const Icon = option?.icon;
  return (
    <ChipPopover
      icon={Icon && <Icon size={look === "text" ? 13 : 14} />}
      text={modeText(value, "short")}
      label={t("panel.mode.chipAria", { mode: modeText(value, "label") })}
      hint={t("panel.mode.title")}
      look={look}
      isDangerous={option?.isDangerous}
      popup="listbox"
      className={styles.popover}
    >
      {(close) => (
        <ModeList
          value={value}
          lockFull={lockFull}
          onChoose={(mode) => {
            // Choosing the current mode again just closes the popover.
            close();
            if (mode !== value) onChange(mode);
          }}
        />
      )}
    </ChipPopover>
  );
}

function ModeList({
  value,
  lockFull,
  onChoose,
}: Pick<ModePickerProps, "value" | "lockFull"> & { onChoose(mode: AgentMode): void }) {
  const { t } = useLocale();
  const refusalOf = useRefusals(lockFull);
  // Ties aria-activedescendant to the ids of the rows. The focus stays on the list, so this is how
  // a screen reader learns which row is active.
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  // Starts on the current mode. If that isn't in the list, findIndex gives -1, which Math.max
  // turns into the first row.
  const [active, setActive] = useState(() =>
    Math.max(
      0,
      modeOptions.findIndex((mode) => mode.value === value),
    ),
  );

  // The list takes the focus one frame after it appears, since the keys are handled there. If it
  // goes away sooner, the cleanup cancels the request.
  useEffect(() => {
    const frame = requestAnimationFrame(() => list.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, []);

  useEffect(() => {
    list.current?.children[active]?.scrollIntoView({ block: "nearest" });
  }, [active]);

  const choose = (index: number) => {
    // An index past the end gives undefined and does nothing. The refusal has to be checked here,
    // because aria-disabled on a div only informs and stops neither clicks nor keys.
    const mode = modeOptions[index]?.value;
    if (mode && !refusalOf(mode)) onChoose(mode);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // The arrows stop at both ends and don't wrap. They can rest on a refused mode, so that its
    // reason can be read, but Enter does nothing there.
    if (event.key === "ArrowDown") setActive(Math.min(active + 1, modeOptions.length - 1));
    else if (event.key === "ArrowUp") setActive(Math.max(active - 1, 0));
    else if (event.key === "Enter") choose(active);
    else if (/^[1-7]$/.test(event.key)) choose(Number(event.key) - 1);
    else return;
    // Reached only by the keys handled above; others, such as Escape, go on to the elements around
    // the list.
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <>
      <MenuHeading>{t("panel.mode.heading")}</MenuHeading>
      <div
        ref={list}
        role="listbox"
        tabIndex={-1}
        aria-label={t("panel.mode.title")}
        aria-activedescendant={`${id}-${active}`}
        className={styles.list}
        onKeyDown={onKeyDown}
      >
        {modeOptions.map(({ value: mode, icon: Icon, isRecommended, isDangerous }, index) => {
          // The reason replaces the hint of the row. aria-selected marks the mode in force, not
          // the active row, and the number shown is the key to press: "3" chooses index 2.
          const refusal = refusalOf(mode);
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the list holds the focus and takes the keys
            <div
              key={mode}
              id={`${id}-${index}`}
              role="option"
              aria-selected={mode === value}
              aria-disabled={refusal !== undefined}
              className={joinClasses(
                styles.row,
                index === active && styles.active,
                isDangerous && styles.dangerous,
                refusal && styles.refused,
              )}
              onPointerMove={() => index !== active && setActive(index)}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => choose(index)}
            >
              <Icon size={17} className={styles.icon} />
              <span className={styles.texts}>
                <span className={styles.label}>
                  {modeText(mode, "label")}
                  {isRecommended && <Tag>{t("panel.mode.auto.badge")}</Tag>}
                </span>
                <span className={styles.hint}>{refusal ?? modeText(mode, "hint")}</span>
              </span>
              {mode === value ? (
                <CheckIcon size={15} className={styles.check} />
              ) : (
                <span className={styles.number}>{index + 1}</span>
              )}
            </div>
          );
        })}
      </div>
    </>
  );
}

/** Why a mode can't be chosen, in the person's words. */
function useRefusals(lockFull: boolean): (mode: AgentMode) => string | undefined {
  const { t } = useLocale();
  const { allowedModes, locked } = usePolicy();
  return (mode) => {
    // Comes first, so a mode outside the allowed list is always put down to the administrator.
    // Without such a list, only the lock on full access can refuse.
    if (allowedModes && !allowedModes.includes(mode)) return t("panel.mode.offByAdmin");
    if (mode !== "full" || !lockFull) return undefined;
    // Looks only at whether the key is present in the policy's locks, not at its value, to tell
    // the administrator's lock from the person's own setting.
    return t("fullAccessLocked" in locked ? "panel.mode.offByAdmin" : "panel.mode.lockedInSettings");
  };
}
