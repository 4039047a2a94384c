/*
 * Shows the model and the effort in one chip and lets the person change both in its popover. The
 * effort scale is there in either case; below it stands a searchable list of models or, while
 * several are compared, a note with their number. Model and effort belong to the caller, and only
 * the search text is kept here. Choosing a model closes the popover, while changing the effort
 * leaves it open.
 */
import { useEffect, useRef, useState } from "react";
import type { EffortLevel } from "../../../shared/settings/preferences.ts";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import { menuItem } from "../../base/controls/menu-keys.ts";
import { effortOptions } from "../../base/format/task-options.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ChipPopover } from "./chip-popover.tsx";
import { filterOptions } from "./filter-options.ts";
import { MenuNote, MenuRow } from "./menu-rows.tsx";
import styles from "./model-picker.module.css";
import { SearchField } from "./search-field.tsx";

export interface ModelPickerProps {
  readonly models: readonly DropdownOption[];
  /**
   * Undefined, or an id that isn't among the models, makes the chip show a general text in place
   * of a name.
   */
  readonly modelId: string | undefined;
  onModel(id: string): void;
  readonly effort: EffortLevel;
  onEffort(effort: EffortLevel): void;
  /** How many models are compared; absent for a task on one model. */
  readonly comparing?: number | undefined;
}

export function ModelPicker(props: ModelPickerProps) {
  const { models, modelId, effort, comparing } = props;
  const { t } = useLocale();
  // The fallback depends on why there is no name: either nothing is selected yet, or there are no
  // models to select.
  const none = t(models.length > 0 ? "panel.composerMenu.selectModel" : "panel.composerMenu.noModels");
  const model =
    comparing === undefined
      ? (models.find(({ value }) => value === modelId)?.label ?? none)
      : t("panel.composerMenu.modelCount", { count: comparing });
  // Part of the accessible name at any effort, though the chip's visible text leaves it out for
  // "auto".
  const effortLabel = effortOptions().find(({ value }) => value === effort)?.label ?? "";
  const name = t("panel.composerMenu.modelAndEffort");
  return (
    <ChipPopover
      text={
        <>
          {model}
          {effort !== "auto" && <small className={styles.effort}>{effortLabel}</small>}
        </>
      }
      label={t("panel.composerMenu.modelChipAria", { model, effort: effortLabel })}
      hint={name}
      align="right"
      popup="dialog"
      popupLabel={name}
      className={styles.popover}
    >
      {(close) => <ModelPopover {...props} onClose={close} />}
    </ChipPopover>
  );
}

function ModelPopover({
  models,
  modelId,
  onModel,
  effort,
  onEffort,
  comparing,
  onClose,
}: ModelPickerProps & { onClose(): void }) {
  const { t } = useLocale();
  const [query, setQuery] = useState("");
  const content = useRef<HTMLDivElement>(null);
  // Worked out anew at each render from the current query, so the Enter key below acts on the same
  // list that the person sees.
  const shown = filterOptions(models, query);

  useEffect(() => {
    // Waits a frame before it looks for the field, and the cleanup drops the request if the
    // popover closes before that.
    const frame = requestAnimationFrame(() => {
      const find = (selector: string) => content.current?.querySelector<HTMLElement>(selector);
      // The search field comes first. While models are compared there is none, so the focus goes
      // to the checked effort instead.
      (find("input[type=text]") ?? find("input:checked"))?.focus();
    });
    return () => cancelAnimationFrame(frame);
  }, []);

  const choose = (id: string) => {
    // Also reports the model that is already selected; the caller gets the id before the popover
    // closes.
    onModel(id);
    onClose();
  };

  return (
    <div ref={content} className={styles.content}>
      <Efforts effort={effort} onEffort={onEffort} />
      {comparing === undefined ? (
        <>
          <SearchField
            value={query}
            placeholder={t("panel.composerMenu.searchModelPlaceholder")}
            aria-label={t("panel.composerMenu.searchModelAria")}
            onChange={(event) => setQuery(event.currentTarget.value)}
            onKeyDown={(event) => {
              // Enter takes the first match, but only after something other than blanks was typed.
              // Without that condition, Enter in an empty field would switch to the first model of
              // the whole list.
              const [first] = shown;
              if (event.key !== "Enter" || !query.trim() || !first) return;
              event.preventDefault();
              choose(first.value);
            }}
          />
          <div role="listbox" aria-label={t("panel.composerMenu.modelListAria")} className={styles.list}>
            {shown.map(({ value, label, hint }) => (
              <MenuRow
                key={value}
                role="option"
                aria-selected={value === modelId}
                label={label}
                note={hint}
                isChosen={value === modelId}
                onClick={() => choose(value)}
              />
            ))}
            {shown.length === 0 && <MenuNote>{t("panel.composerMenu.noResults")}</MenuNote>}
          </div>
        </>
      ) : (
        <MenuNote>{t("panel.composerMenu.comparingNote", { count: comparing })}</MenuNote>
      )}
    </div>
  );
}

/**
 * Each change goes straight to the caller, and the checked radio follows from the effort that
 * comes back. The attributes of menuItem are spread before checked and onChange, so they can't
 * override these two.
 */
function Efforts({ effort, onEffort }: Pick<ModelPickerProps, "effort" | "onEffort">) {
  const { t } = useLocale();
  const options = effortOptions();
  const name = t("panel.composerMenu.effortLabel");
  return (
    <fieldset className={styles.efforts} aria-label={name}>
      <div className={styles.effortHead}>
        <span>{name}</span>
        <span className={styles.effortHint}>{options.find(({ value }) => value === effort)?.hint}</span>
      </div>
      <div className={styles.scale}>
        {options.map(({ value, label, hint }) => (
          <label key={value} title={hint} className={joinClasses(value === effort && styles.current)}>
            <input
              type="radio"
              name="effort"
              {...menuItem}
              checked={value === effort}
              onChange={() => onEffort(value as EffortLevel)}
            />
            {label}
          </label>
        ))}
      </div>
    </fieldset>
  );
}
