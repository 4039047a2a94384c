/*
 * Renders the bar above the editor: history buttons, the path, the cursor's line, blame and code
 * navigation. The bar does not touch the editor itself; its buttons step through the shared
 * navigation history or emit requests that the editor subscribes to. The line comes in from
 * outside and doubles as the sign that a file is shown. Blame for that line is fetched separately,
 * after a short pause, and only while the preference is on.
 */
import { useEffect, useState } from "react";
import type { BlameInfo } from "../../../shared/projects/git-status.ts";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { ArrowLeftIcon, ArrowRightIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import { useStore } from "../../base/state/store.ts";
import { useCurrentKeys, useShortcutLabel, useWithShortcut } from "../../base/state/use-with-shortcut.ts";
import type { PanelHost } from "../panel.ts";
import { isCodeNavigable } from "./code-files.ts";
import styles from "./editor-bar.module.css";
import { canHistoryGoBack, canHistoryGoForward, type EditorLocation } from "./editor-history.ts";
import type { EditorPlace } from "./editor-place.ts";
import type { EditorServices } from "./editor-services.ts";

/**
 * Holding an arrow key that moves a line every 30 ms starts no blame call until the cursor has
 * rested for 120 ms.
 */
const blameDelayMs = 120;

interface EditorBarProps {
  readonly services: EditorServices;
  readonly place: EditorPlace;
  /** The cursor's line; none while the file is not shown. */
  readonly line: number | undefined;
}

export function EditorBar({ services: { host, navigation, requests }, place, line }: EditorBarProps) {
  const { t } = useLocale();
  // Subscribes to the outcome of the check, so the button follows the history as places are
  // recorded or stepped through.
  const canGoBack = useStore(navigation.history, canHistoryGoBack);
  const canGoForward = useStore(navigation.history, canHistoryGoForward);
  // The blame button writes the opposite value through the host and keeps no state here; the bar
  // changes when the preference does.
  const showsBlame = usePreference("editorBlame");
  const shortcut = useShortcutLabel("go-to-line");
  const backHint = useWithShortcut(t("wb.editor.backLabel"), "editor-back");
  const forwardHint = useWithShortcut(t("wb.editor.forwardLabel"), "editor-forward");
  const definitionHint = useCurrentKeys(t("wb.editor.goToDefinitionTitle"));
  const referencesHint = useCurrentKeys(t("wb.editor.findReferencesTitle"));
  const { root, path } = place;
  // Depends on the path alone, so the note about supported files can appear before the file is
  // shown. The navigation buttons need both this and a shown file.
  const isCode = isCodeNavigable(path);
  const isShown = line !== undefined;
  return (
    <div className={styles.bar}>
      <IconButton
        isSmall
        label={t("wb.editor.backLabel")}
        hint={backHint}
        disabled={!canGoBack}
        onClick={() => navigation.step("back")}
      >
        <ArrowLeftIcon size={14} className="mirrored" />
      </IconButton>
      <IconButton
        isSmall
        label={t("wb.editor.forwardLabel")}
        hint={forwardHint}
        disabled={!canGoForward}
        onClick={() => navigation.step("forward")}
      >
        <ArrowRightIcon size={14} className="mirrored" />
      </IconButton>
      <OneLine kind="path" className={styles.path}>
        {path}
      </OneLine>
      <Button
        isSmall
        look="quiet"
        className={styles.line}
        title={shortcut ? t("wb.editor.goToLineWithShortcut", { shortcut }) : t("wb.editor.goToLineTitle")}
        disabled={!isShown}
        onClick={() => requests.emit("go-to-line")}
      >
        {t("wb.editor.lineIndicator", { line: line ?? 1 })}
      </Button>
      <div className={styles.blame}>
        {showsBlame && isShown && <LineBlame host={host} root={root} path={path} line={line} />}
      </div>
      {!isCode && <span className={styles.note}>{t("wb.editor.tsJsOnly")}</span>}
      <Button
        isSmall
        look="quiet"
        title={isCode ? definitionHint : t("wb.editor.unsupportedCodeNav")}
        disabled={!isCode || !isShown}
        onClick={() => requests.emit("go-to-definition")}
      >
        {t("wb.editor.goToDefinition")}
      </Button>
      <Button
        isSmall
        look="quiet"
        title={isCode ? referencesHint : t("wb.editor.unsupportedCodeNav")}
        disabled={!isCode || !isShown}
        onClick={() => requests.emit("find-references")}
      >
        {t("wb.editor.findReferences")}
      </Button>
      <Button
        isSmall
        look="quiet"
        title={t("wb.editor.blameTitle")}
        aria-pressed={showsBlame}
        onClick={() => void host.setPreferences({ editorBlame: !showsBlame })}
      >
        {t("wb.editor.blameLabel")}
      </Button>
    </div>
  );
}

/**
 * Asks for the blame of one line whenever the project, path or line changes. Nothing is rendered
 * until the first answer, or when the answer is null.
 */
function LineBlame({
  host,
  root,
  path,
  line,
}: { readonly host: PanelHost } & Omit<EditorLocation, "column">) {
  const { bcp47 } = useLocale();
  const [blame, setBlame] = useState<BlameInfo | null>(null);
  useEffect(() => {
    // Belongs to this run of the effect. Clearing the timer stops a call that has not started, but
    // one already under way still answers, and its result for the old line must be dropped.
    let isCurrent = true;
    const load = async () => {
      const answer = await host.orvane.gitBlameLine({ root, path, line });
      if (isCurrent) setBlame(answer);
    };
    const timer = setTimeout(() => void load(), blameDelayMs);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [host, root, path, line]);
  // The state is not reset when the line changes, so the previous answer stays visible until the
  // next one arrives.
  if (!blame) return null;

  const { author, authorTime, shortCommit, summary } = blame;
  // Empty parts are left out of the tooltip together with their separator: without an author it
  // reads "1a2b3c4 · Fix typo". A null time leaves out the date in the same way.
  return (
    <span title={[author, shortCommit, summary].filter(Boolean).join(" · ")}>
      <strong>{author}</strong>
      {authorTime !== null && ` · ${new Date(authorTime).toLocaleDateString(bcp47)}`}{" "}
      <code>{shortCommit}</code> {summary}
    </span>
  );
}
