/*
 * Offers what can be added to a message or set for its task, in a popover with a main page and two
 * further pages, for the budget and for comparing models. Pages holds the current page and moves
 * the focus at each change. The values belong to the caller: the pages show them and report
 * changes through callbacks. Attaching, capturing, mentioning and choosing a budget close the
 * menu, while the worktree switch and the choice of models leave it open.
 */
import { useEffect, useRef, useState } from "react";
import { BudgetInput } from "../../base/controls/budget-input.tsx";
import { Button } from "../../base/controls/button.tsx";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import {
  AtIcon,
  ChevronRightIcon,
  ColumnsIcon,
  CropIcon,
  DollarIcon,
  LayersIcon,
  PaperclipIcon,
  PlusIcon,
} from "../../base/controls/icons.tsx";
import { KeyCap } from "../../base/controls/marks.tsx";
import { focusFirstMenuItem } from "../../base/controls/menu-keys.ts";
import { noBudget } from "../../base/format/task-options.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ChipPopover } from "./chip-popover.tsx";
import { filterOptions } from "./filter-options.ts";
import { MenuNote, MenuRow, MenuSeparator } from "./menu-rows.tsx";
import styles from "./plus-menu.module.css";
import { SearchField } from "./search-field.tsx";

export interface PlusMenuProps {
  readonly disabled: boolean;
  onAttach(): void;
  /**
   * Without this callback its row isn't drawn. The same goes for onMention, worktree and compare.
   */
  readonly onCaptureRegion?: (() => void) | undefined;
  readonly onMention?: (() => void) | undefined;
  /**
   * The value is either noBudget or an amount in dollars written as text, which the budget page
   * turns into a number for its input.
   */
  readonly budget: Choice<string>;
  /**
   * Just on or off, so there are no options to list.
   */
  readonly worktree?: Omit<Choice<boolean>, "options"> | undefined;
  readonly compare?: ModelComparison | undefined;
}

/**
 * The menu keeps no copy of the value: unless the caller passes the new one back after onChange,
 * the rows go on showing the old one.
 */
interface Choice<Value> {
  readonly value: Value;
  readonly options: readonly DropdownOption[];
  onChange(value: Value): void;
}

interface ModelComparison {
  /** Model ids in the order in which they were chosen. */
  readonly values: readonly string[];
  readonly options: readonly DropdownOption[];
  /**
   * Kept by disabling the rows that aren't chosen yet. A longer list from the caller isn't cut.
   */
  readonly max: number;
  onChange(ids: readonly string[]): void;
}

/**
 * "compare" draws nothing unless the caller passes a comparison, and the main page offers it only
 * in that case.
 */
type Page = "main" | "budget" | "compare";

export function PlusMenu(props: PlusMenuProps) {
  const { t } = useLocale();
  return (
    <ChipPopover
      icon={<PlusIcon size={17} />}
      label={t("panel.composerMenu.plusAria")}
      hint={t("panel.composerMenu.plusTitle")}
      disabled={props.disabled}
      popup="menu"
      popupLabel={t("panel.composerMenu.optionsAria")}
      className={styles.menu}
    >
      {(close) => <Pages {...props} onClose={close} />}
    </ChipPopover>
  );
}

/**
 * What the pages share: onClose shuts the whole popover, onPage swaps the page within it.
 */
type PageProps = PlusMenuProps & { onClose(): void; onPage(page: Page): void };

function Pages(props: PlusMenuProps & { onClose(): void }) {
  const [page, setPage] = useState<Page>("main");
  // Wraps whichever page is shown, so that the effect below finds the first item of the new page.
  // The effect has to depend on the page, or the focus would be lost with the row that was just
  // clicked.
  const content = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each page takes the focus when it appears
  useEffect(() => focusFirstMenuItem(content.current), [page]);

  return (
    <div ref={content} className={styles.page}>
      {page === "main" && <MainPage {...props} onPage={setPage} />}
      {page === "budget" && <BudgetPage {...props} onPage={setPage} />}
      {page === "compare" && props.compare && (
        <ComparePage {...props} compare={props.compare} onPage={setPage} />
      )}
    </div>
  );
}

function MainPage({ budget, worktree, compare, onClose, onPage, ...actions }: PageProps) {
  const { t } = useLocale();
  // Closes the menu first and then acts. Rows that should leave it open, such as the worktree
  // switch and those that lead to other pages, don't go through this.
  const run = (action: () => void) => () => {
    onClose();
    action();
  };
  // Zero also when there is no comparison. The row shows the number only above zero, otherwise
  // just the arrow.
  const count = compare?.values.length ?? 0;
  return (
    <>
      <MenuRow
        icon={<PaperclipIcon size={15} />}
        label={t("panel.composerMenu.attachFileOrImage")}
        onClick={run(actions.onAttach)}
      />
      {actions.onCaptureRegion && (
        <MenuRow
          icon={<CropIcon size={15} />}
          label={t("panel.composerMenu.captureScreenRegion")}
          onClick={run(actions.onCaptureRegion)}
        />
      )}
      {actions.onMention && (
        <MenuRow
          icon={<AtIcon size={15} />}
          label={t("panel.composerMenu.mentionProjectFile")}
          end={<KeyCap>@</KeyCap>}
          onClick={run(actions.onMention)}
        />
      )}
      <MenuSeparator />
      {worktree && (
        <MenuRow
          role="menuitemcheckbox"
          aria-checked={worktree.value}
          icon={<LayersIcon size={15} />}
          label={t("panel.composerMenu.runInWorktree")}
          title={t("panel.composer.worktreeHint")}
          isChosen={worktree.value}
          onClick={() => worktree.onChange(!worktree.value)}
        />
      )}
      {compare && (
        <MenuRow
          icon={<ColumnsIcon size={15} />}
          label={t("panel.composerMenu.compareModels")}
          title={t("panel.composerMenu.compareHint")}
          aria-haspopup="menu"
          end={<Onward text={count > 0 ? t("panel.composerMenu.modelCount", { count }) : ""} />}
          onClick={() => onPage("compare")}
        />
      )}
      <MenuRow
        icon={<DollarIcon size={15} />}
        label={t("panel.composerMenu.budgetCap")}
        aria-haspopup="menu"
        end={<Onward text={budget.options.find(({ value }) => value === budget.value)?.label ?? ""} />}
        onClick={() => onPage("budget")}
      />
    </>
  );
}

/** Leads to another page of the menu, with what is chosen there. */
const Onward = ({ text }: { readonly text: string }) => (
  <span className={styles.onward}>
    {text}
    <ChevronRightIcon size={13} />
  </span>
);

/**
 * A menu row like the options below it, so the way back works with the same keys. The style turns
 * the same arrow icon into one for going back.
 */
function BackRow({ label, onBack }: { readonly label: string; onBack(): void }) {
  return (
    <MenuRow
      className={styles.back}
      icon={<ChevronRightIcon size={14} className={styles.backIcon} />}
      label={label}
      onClick={onBack}
    />
  );
}

function BudgetPage({ budget, onClose, onPage }: PageProps) {
  const { t } = useLocale();
  const name = t("panel.composerMenu.budgetCap");
  // Serves the listed budgets and the person's own amount alike. An own amount of 12.5 is passed
  // on as "12.5", and Number gives 12.5 back to the input the next time the page is drawn.
  const choose = (value: string) => {
    onClose();
    budget.onChange(value);
  };
  return (
    <>
      <BackRow label={name} onBack={() => onPage("main")} />
      <MenuNote>{t("panel.composerMenu.budgetNote")}</MenuNote>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of menu items, not of form fields */}
      <div role="group" aria-label={name} className={styles.list}>
        {budget.options.map(({ value, label, hint }) => (
          <MenuRow
            key={value}
            role="menuitemradio"
            aria-checked={value === budget.value}
            label={label}
            title={hint}
            isChosen={value === budget.value}
            onClick={() => choose(value)}
          />
        ))}
      </div>
      <MenuSeparator />
      <MenuNote>{t("panel.composerMenu.budgetCustomPrompt")}</MenuNote>
      <div className={styles.ownBudget}>
        <BudgetInput
          isCompact
          valueUsd={budget.value === noBudget ? null : Number(budget.value)}
          onApply={(amountUsd) => choose(String(amountUsd))}
        />
      </div>
    </>
  );
}

function ComparePage({ compare, onClose, onPage }: PageProps & { readonly compare: ModelComparison }) {
  const { t } = useLocale();
  // Lives as long as this page does, so going back to the main page and returning starts with an
  // empty search.
  const [query, setQuery] = useState("");
  const { values, options, max, onChange } = compare;
  // The search narrows only the rows. Chosen models that it hides stay in values and still count
  // towards the maximum and the number in the footer.
  const shown = filterOptions(options, query);
  const count = values.length;
  return (
    <>
      <BackRow label={t("panel.composerMenu.compareModels")} onBack={() => onPage("main")} />
      <MenuNote>{t("panel.composerMenu.compareNote", { max })}</MenuNote>
      <SearchField
        value={query}
        placeholder={t("panel.composerMenu.searchModelPlaceholder")}
        aria-label={t("panel.composerMenu.searchModelAria")}
        onChange={(event) => setQuery(event.currentTarget.value)}
      />
      {/* biome-ignore lint/a11y/useSemanticElements: a group of menu items, not of form fields */}
      <div role="group" aria-label={t("panel.composerMenu.modelsToCompareAria")} className={styles.list}>
        {shown.map(({ value, label, hint }) => {
          // A click on a chosen model takes it out, and a click on another puts it at the end,
          // which keeps the order of choice: from a, b a click on c gives a, b, c, and then one on
          // a gives b, c. The checkbox in the row is only a picture of this state; the row itself
          // is the control. Each click is reported at once, so the button at the bottom has
          // nothing to save and just closes.
          const isChosen = values.includes(value);
          // With a maximum of three and three chosen, the other rows are disabled, but the chosen
          // ones stay active so that one can be given up.
          const isBeyondMax = !isChosen && count >= max;
          return (
            <MenuRow
              key={value}
              role="menuitemcheckbox"
              aria-checked={isChosen}
              disabled={isBeyondMax}
              title={isBeyondMax ? t("panel.composerMenu.maxModelsTitle", { max }) : undefined}
              icon={<input type="checkbox" tabIndex={-1} aria-hidden checked={isChosen} readOnly />}
              label={label}
              note={hint}
              onClick={() => onChange(isChosen ? values.filter((id) => id !== value) : [...values, value])}
            />
          );
        })}
        {shown.length === 0 && <MenuNote>{t("panel.composerMenu.noResults")}</MenuNote>}
      </div>
      <div className={styles.footer}>
        <span className={styles.count}>
          {count < 2
            ? t("panel.composerMenu.selectAtLeastTwo")
            : t("panel.composerMenu.selectedModelCount", { count })}
        </span>
        {count > 0 && (
          <Button look="link" onClick={() => onChange([])}>
            {t("panel.composerMenu.clear")}
          </Button>
        )}
        <Button isSmall onClick={onClose}>
          {t("panel.composerMenu.done")}
        </Button>
      </div>
    </>
  );
}
