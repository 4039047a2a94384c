/*
 * Offers a choice of one value from a list, with an optional search and an optional footer action.
 * `Dropdown` draws the closed control and mounts `DropdownList` only while it is open, so the
 * query and the highlight start afresh each time. The search input or the list holds the focus,
 * and `active` counts the rows that are shown after filtering, with the footer as one more row at
 * the end. A choice goes out through `onChange`; the control shows it once the caller passes it
 * back as `value`.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from "react";
import { joinClasses } from "../join-classes.ts";
import { useLocale } from "../state/locale.tsx";
import chipStyles from "./chip.module.css";
import styles from "./dropdown.module.css";
import { CheckIcon, ChevronDownIcon, SearchIcon } from "./icons.tsx";
import { OneLine } from "./one-line.tsx";
import type { HorizontalSide, VerticalSide } from "./placement.ts";
import { Popover, usePopover } from "./popover.tsx";

export interface DropdownOption {
  /** Unique within the list. */
  readonly value: string;
  readonly label: string;
  /** A second line below the label. */
  readonly hint?: string;
  readonly disabled?: boolean;
}

export interface DropdownProps {
  readonly value: string;
  readonly options: readonly DropdownOption[];
  onChange(value: string): void;
  readonly label: string;
  readonly placeholder?: string;
  readonly icon?: ReactNode;
  readonly searchable?: boolean;
  readonly align?: HorizontalSide;
  readonly direction?: VerticalSide;
  readonly disabled?: boolean;
  /** "field" fills its row as a form control does; a chip is as wide as its text. */
  readonly look?: "chip" | "field";
  /**
   * Changes only the visible text of the chip; its accessible name still uses the label of the
   * option.
   */
  chipLabel?(selected: DropdownOption | undefined): string;
  readonly footer?: { readonly icon?: ReactNode; readonly label: string; onSelect(): void };
}

export function Dropdown(props: DropdownProps) {
  const { value, options, label, icon, align = "left", direction = "up", look = "chip" } = props;
  const { t } = useLocale();
  const { isOpen, setIsOpen, close, root, chip } = usePopover();
  // Undefined if no option has this value, in which case the placeholder stands in for the label.
  const selected = options.find((option) => option.value === value);
  const placeholder = props.placeholder ?? t("wb.dropdown.selectPlaceholder");

  return (
    <div ref={root} className={joinClasses(chipStyles.root, styles[look])}>
      <button
        ref={chip}
        type="button"
        className={chipStyles.chip}
        disabled={props.disabled}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-label={`${label}: ${selected?.label ?? placeholder}`}
        title={isOpen ? undefined : label}
        onClick={() => setIsOpen(!isOpen)}
        onKeyDown={(event) => {
          // Arrow keys open the list but leave an open one alone. Enter and the space bar need no
          // case here, since a button turns them into a click.
          if (isOpen || (event.key !== "ArrowDown" && event.key !== "ArrowUp")) return;
          event.preventDefault();
          setIsOpen(true);
        }}
      >
        {icon}
        <OneLine kind="name">{props.chipLabel?.(selected) ?? selected?.label ?? placeholder}</OneLine>
        <ChevronDownIcon size={13} className={chipStyles.chevron} />
      </button>
      {isOpen && <DropdownList {...props} align={align} direction={direction} onClose={close} />}
    </div>
  );
}

/**
 * Both sides are required here because `Dropdown` has already filled in their defaults.
 */
type ListProps = DropdownProps & {
  readonly align: HorizontalSide;
  readonly direction: VerticalSide;
  onClose(): void;
};

function DropdownList({ value, options, onChange, label, searchable, footer, ...rest }: ListProps) {
  const { t } = useLocale();
  const id = useId();
  const popover = useRef<HTMLDivElement>(null);
  // Typed as both elements because it is attached to the search input if there is one and to the
  // list otherwise.
  const focusTarget = useRef<HTMLInputElement & HTMLDivElement>(null);
  const [query, setQuery] = useState("");
  const [active, setActive] = useState(0);

  // Callers create their list on each render, so only a change of its values resets the state.
  const values = options.map((option) => option.value).join("\n");
  const selectedRow = options.findIndex((option) => option.value === value);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    setQuery("");
    // The row is counted in the unfiltered list, which fits because the query is emptied along
    // with it. A value that is not among the options gives -1, and the highlight then starts at 0.
    setActive(Math.max(0, selectedRow));
    // The cleanup cancels the frame, so a list that closes before it comes does not take the
    // focus.
    const frame = requestAnimationFrame(() => focusTarget.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, [values, selectedRow]);

  useEffect(() => {
    // Looks the row up by the `data-index` that `row` sets, which works for the footer as well.
    // With "nearest" a row that is already in view causes no scrolling.
    popover.current?.querySelector(`[data-index="${active}"]`)?.scrollIntoView({ block: "nearest" });
  }, [active]);

  // Case and outer spaces do not count. Label, hint and value are searched as one joined text, so
  // a match may also run from the end of one into the next.
  const wanted = query.trim().toLowerCase();
  const shown = wanted
    ? options.filter((option) =>
        `${option.label} ${option.hint ?? ""} ${option.value}`.toLowerCase().includes(wanted),
      )
    : options;
  // The last index that the arrow keys reach. With three options shown it is 2, or 3 with a
  // footer. With no options and no footer it is -1, which is why ArrowDown limits its result to 0
  // from below.
  const lastRow = shown.length - (footer ? 0 : 1);

  const choose = (option: DropdownOption | undefined) => {
    // There is no option if the filter leaves none. A disabled one can be highlighted, but
    // choosing it does nothing and leaves the list open.
    if (!option || option.disabled) return;
    onChange(option.value);
    rest.onClose();
  };
  const runFooter = () => {
    rest.onClose();
    footer?.onSelect();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and the arrow keys belong to it and must not
    // choose or move a row.
    if (event.nativeEvent.isComposing) return;
    if (event.key === "ArrowDown") setActive(Math.max(0, Math.min(active + 1, lastRow)));
    else if (event.key === "ArrowUp") setActive(Math.max(active - 1, 0));
    else if (event.key === "Enter") footer && active === shown.length ? runFooter() : choose(shown[active]);
    else if (event.key === "Escape") rest.onClose();
    else return;
    // Keeps the arrow keys from moving the caret in the search field, and handled keys from
    // reaching whatever surrounds the dropdown. Other keys have returned before this and can be
    // typed.
    event.preventDefault();
    event.stopPropagation();
  };

  // Used for the options and the footer alike, so that both carry the id that
  // `aria-activedescendant` names and share one numbering.
  const row = (index: number) => ({
    id: `${id}-${index}`,
    "data-index": index,
    // Reacts to movement only, so a row that scrolls under a resting pointer does not take the
    // highlight from the keys.
    onPointerMove: () => index !== active && setActive(index),
    // A press would otherwise move the focus away from the search field or list, which takes the
    // keys.
    onMouseDown: (event: React.MouseEvent) => event.preventDefault(),
  });

  return (
    <Popover
      ref={popover}
      align={rest.align}
      direction={rest.direction}
      className={styles.popover}
      onKeyDown={onKeyDown}
    >
      {searchable && (
        <div className={styles.search}>
          <SearchIcon size={14} />
          <input
            ref={focusTarget}
            value={query}
            spellCheck={false}
            role="combobox"
            aria-expanded="true"
            aria-controls={`${id}-list`}
            aria-activedescendant={`${id}-${active}`}
            aria-label={t("wb.dropdown.searchPlaceholder")}
            placeholder={t("wb.dropdown.searchPlaceholder")}
            onChange={(event) => {
              setQuery(event.currentTarget.value);
              // The old index would point at a different option in the newly filtered list, or
              // past its end.
              setActive(0);
            }}
          />
        </div>
      )}
      <div
        ref={searchable ? undefined : focusTarget}
        id={`${id}-list`}
        role="listbox"
        tabIndex={-1}
        aria-label={label}
        aria-activedescendant={`${id}-${active}`}
        className={styles.list}
      >
        {shown.map((option, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the list holds the focus and takes the keys
          <div
            key={option.value}
            {...row(index)}
            role="option"
            aria-selected={option.value === value}
            aria-disabled={option.disabled}
            className={joinClasses(
              styles.row,
              index === active && styles.active,
              option.disabled && styles.dimmed,
            )}
            onClick={() => choose(option)}
          >
            <span className={styles.texts}>
              <span>{option.label}</span>
              {option.hint && (
                <span dir="auto" className={styles.hint}>
                  {option.hint}
                </span>
              )}
            </span>
            {option.value === value && <CheckIcon size={15} />}
          </div>
        ))}
        {shown.length === 0 && <div className={styles.empty}>{t("wb.dropdown.noResults")}</div>}
      </div>
      {footer && (
        <button
          type="button"
          tabIndex={-1}
          {...row(shown.length)}
          className={joinClasses(styles.row, styles.footer, active === shown.length && styles.active)}
          onClick={runFooter}
        >
          {footer.icon}
          {footer.label}
        </button>
      )}
    </Popover>
  );
}
