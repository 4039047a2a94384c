/*
 * Puts an editor on the page for the active tab, as code or as a diff. React owns only the
 * surrounding elements; the editor objects are created in layout effects on an empty div, driven
 * by method calls and disposed in the effects' cleanups. The code editor reports back through a
 * store, from which the bar, the go-to-line field and the error are rendered. The diff editor
 * reports only a failure to open.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { errorMessage } from "../../../shared/errors.ts";
import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { CodeEditor, createCodeEditorStore } from "./code-editor.ts";
import { DiffEditor } from "./diff-editor.ts";
import { EditorBar } from "./editor-bar.tsx";
import { type EditorPlace, fileKey } from "./editor-place.ts";
import type { EditorServices } from "./editor-services.ts";
import styles from "./editor-tab.module.css";
import { GoToLineBar } from "./go-to-line-bar.tsx";

/** The library's colours are defined for this class, and its context menu stands outside the editor itself. */
const editorClasses = `${styles.editor} monaco-component`;

interface EditorTabProps {
  readonly services: EditorServices;
  readonly place: EditorPlace;
}

/** One code editor serves all file tabs in a row; each diff tab gets an editor of its own. */
export function EditorTab(props: EditorTabProps) {
  // The key makes React mount a new diff tab for each file, so an old error doesn't carry over.
  // The code tab has no key and stays mounted from file to file, which lets its editor live on.
  const { kind, root, path } = props.place;
  return kind === "file" ? (
    <CodeEditorTab {...props} />
  ) : (
    <DiffEditorTab key={fileKey(root, path)} {...props} />
  );
}

function CodeEditorTab({ services, place }: EditorTabProps) {
  const { t } = useLocale();
  const element = useRef<HTMLDivElement>(null);
  // Passed as an initializer, so the store is made once and outlives each rendering; a new one
  // would run the effect below again and replace the editor.
  const [store] = useState(createCodeEditorStore);
  const [editor, setEditor] = useState<CodeEditor>();
  const { line, error, goToLine } = useStore(store, (state) => state);

  // A layout effect ends while the element is still in the page, so the scroll position can be read.
  useLayoutEffect(() => {
    if (!element.current) return;
    const created = new CodeEditor(element.current, services, store);
    // Kept in state rather than a ref: setting it renders again, and the effects below, which
    // found no editor the first time, then run with one.
    setEditor(created);
    return () => created.dispose();
  }, [services, store]);

  // The fields are compared one by one, so a new place record with the same contents doesn't show
  // the file again. A new jump record does, even to the same line, because it is compared by
  // identity.
  const { root, path, jump } = place;
  useLayoutEffect(() => void editor?.show({ kind: "file", root, path, jump }), [editor, root, path, jump]);
  // Runs again when `t` changes, so that the menu follows the language. What `addMenuEntries`
  // returns becomes the effect's cleanup.
  useEffect(
    () =>
      editor?.addMenuEntries({
        askAgent: t("wb.editor.askSelection"),
        goToLine: t("wb.editor.goToLineEllipsis"),
      }),
    [editor, t],
  );

  return (
    <section className={styles.tab} aria-label={path}>
      <EditorBar services={services} place={place} line={line} />
      {goToLine && <GoToLineBar request={goToLine} onClose={(target) => editor?.closeGoToLine(target)} />}
      <div ref={element} dir="ltr" className={editorClasses} />
      <OpenError text={error} />
    </section>
  );
}

function DiffEditorTab({ services, place: { root, path } }: EditorTabProps) {
  const { t } = useLocale();
  const element = useRef<HTMLDivElement>(null);
  const [error, setError] = useState("");

  useLayoutEffect(() => {
    if (!element.current) return;
    const editor = new DiffEditor(element.current, services);
    // Opening is asynchronous and an effect can't await it, so a rejection is turned into text for
    // the notice here.
    editor.show(root, path).catch((failure: unknown) => setError(errorMessage(failure)));
    return () => editor.dispose();
  }, [services, root, path]);

  return (
    <section className={styles.tab} aria-label={path}>
      <div dir="ltr" className={styles.legend}>
        <span>{t("wb.editor.lastCommitHead")}</span>
        <span>{t("wb.editor.workingCopy")}</span>
      </div>
      <div ref={element} dir="ltr" className={editorClasses} />
      <OpenError text={error} />
    </section>
  );
}

function OpenError({ text }: { readonly text: string }) {
  // The empty string stands for no error, which is also how the diff tab's state starts.
  if (!text) return null;
  return (
    <div className={styles.error}>
      <Notice tone="error">{text}</Notice>
    </div>
  );
}
