/*
 * Draws the navigation buttons and the address field above the page. The buttons pass commands to
 * the parent, and a submitted address goes to `onOpen`. What the field shows is derived from three
 * pieces of local state and the tab's own address, so that loading and redirects do not disturb a
 * person who is using it.
 */
import { type FormEvent, type KeyboardEvent, type RefObject, useState } from "react";
import type { BrowserCommand, BrowserTabInfo } from "../../../shared/system/browser.ts";
import { IconButton } from "../../base/controls/button.tsx";
import {
  ArrowLeftIcon,
  ArrowRightIcon,
  CloseIcon,
  CodeIcon,
  ExternalLinkIcon,
  RefreshIcon,
} from "../../base/controls/icons.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./browser-view.module.css";

export interface BrowserToolbarProps {
  readonly tab: BrowserTabInfo | undefined;
  readonly addressField: RefObject<HTMLInputElement | null>;
  /** Resolves when the page has begun or failed. */
  onOpen(address: string): Promise<void>;
  onCommand(command: BrowserCommand): void;
}

export function BrowserToolbar({ tab, addressField, onOpen, onCommand }: BrowserToolbarProps) {
  const { t } = useLocale();
  // Undefined means that nothing has been typed since the field was last left. An empty string is
  // a real edit and keeps the field empty.
  const [typed, setTyped] = useState<string>();
  const [opening, setOpening] = useState<{ readonly address: string; readonly tabId?: string }>();
  // What the field showed when it got the focus. A new text would undo the selection, and typing would add to it.
  const [selected, setSelected] = useState<{ readonly address: string; readonly tabId?: string }>();
  // Drops a stored address once another tab is shown. With no tab both ids are undefined and
  // match, so an address submitted from the empty browser shows until the new tab becomes the
  // active one.
  const ofThisTab = (stored: typeof opening) => (stored?.tabId === tab?.id ? stored?.address : undefined);
  // A blank page counts as no address, which lets the placeholder show.
  const tabAddress = tab && tab.url !== "about:blank" ? tab.url : "";
  // The first defined value wins. Typing "docs" shows `typed`; after Enter the blur clears it and
  // `opening` keeps "docs" visible; when `onOpen` resolves, the tab's address takes over.
  const text = typed ?? ofThisTab(selected) ?? ofThisTab(opening) ?? tabAddress;

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const submitted = { address: text.trim(), tabId: tab?.id };
    if (submitted.address === "") return;
    // Leaving the field runs `onBlur`, which clears `typed` and `selected`. Otherwise they would
    // go on hiding `opening` and the tab's address.
    addressField.current?.blur();
    setOpening(submitted);
    await onOpen(submitted.address);
    // Compares by identity, so an earlier request that ends late does not clear the address of a
    // newer one.
    setOpening((current) => (current === submitted ? undefined : current));
  };
  const leaveOnEscape = (event: KeyboardEvent<HTMLInputElement>) => {
    // During text composition Escape belongs to the input method, not to the field.
    if (event.key !== "Escape" || event.nativeEvent.isComposing) return;
    event.stopPropagation();
    event.currentTarget.blur();
  };

  return (
    <form className={styles.toolbar} onSubmit={submit}>
      <IconButton
        label={t("panel.browser.back")}
        disabled={!tab?.canGoBack}
        onClick={() => onCommand("back")}
      >
        <ArrowLeftIcon className="mirrored" />
      </IconButton>
      <IconButton
        label={t("panel.browser.forward")}
        disabled={!tab?.canGoForward}
        onClick={() => onCommand("forward")}
      >
        <ArrowRightIcon className="mirrored" />
      </IconButton>
      <IconButton
        label={t(tab?.loading ? "panel.composer.stop" : "panel.common.refresh")}
        disabled={!tab}
        onClick={() => onCommand(tab?.loading ? "stop" : "reload")}
      >
        {tab?.loading ? <CloseIcon /> : <RefreshIcon />}
      </IconButton>
      <TextField
        ref={addressField}
        className={styles.address}
        value={text}
        dir={text === "" ? undefined : "ltr"}
        placeholder={t("panel.browser.addressPlaceholder")}
        aria-label={t("panel.browser.addressAria")}
        spellCheck={false}
        autoCapitalize="off"
        autoCorrect="off"
        autoComplete="off"
        onChange={(event) => setTyped(event.target.value)}
        onFocus={(event) => {
          event.target.select();
          setSelected({ address: text, tabId: tab?.id });
        }}
        // The field keeps its text while the person is in another window, to copy an address for instance.
        onBlur={(event) => {
          // When only the window loses focus, the field remains `document.activeElement`. That
          // tells this case from a real move to another element.
          if (document.activeElement === event.target) return;
          setTyped(undefined);
          setSelected(undefined);
        }}
        onKeyDown={leaveOnEscape}
      />
      <IconButton
        label={t("panel.browser.openExternal")}
        disabled={!/^https?:/.test(tab?.url ?? "")}
        onClick={() => onCommand("external")}
      >
        <ExternalLinkIcon />
      </IconButton>
      <IconButton label={t("panel.browser.devTools")} disabled={!tab} onClick={() => onCommand("devtools")}>
        <CodeIcon />
      </IconButton>
    </form>
  );
}
