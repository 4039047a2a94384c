/*
 * Draws the file dialog inside its own page and turns clicks, keys and typing into one path in a
 * text field. The page never reads the disk: it sends the field's text and the current folder to
 * the host with "look" and "accept", and redraws from the reply. `view` holds the last reply,
 * `shown` the entries left after filtering, and the list, the keyboard handlers and the selection
 * all work from these two. The first look must finish before the field's text is selected and the
 * dialog is shown.
 */
import type { DialogTexts } from "./dialog-texts.ts";
import type { DialogPage } from "./dialogs.ts";
import type { PickerEntry, PickerOptions, PickerOutcome, PickerView } from "./file-picker.ts";
import type { createElement } from "./page-elements.ts";

export interface FileQuestion {
  readonly kind: PickerOptions["kind"];
  /** The initial folder. Like all folders here it ends with a separator. */
  readonly folder: string;
  /** The suggested path, or a name in the folder. */
  readonly path: string;
  readonly places: readonly string[];
  readonly canCreateFolders: boolean;
  readonly showHidden: boolean;
  readonly isMultiple: boolean;
  readonly texts: DialogTexts;
}

/**
 * Draws a file dialog. Its one field holds the chosen path, which is typed (the list shows completions) or
 * built by clicks. The function is serialised into the page.
 */
export async function drawFileDialog(page: DialogPage, create: typeof createElement): Promise<void> {
  const question = (await page.question()) as FileQuestion;
  const { kind, texts } = question;
  let { showHidden } = question;
  let view: PickerView = { folder: question.folder, name: "", entries: [] };
  let shown: readonly PickerEntry[] = [];
  let lastLook = 0;
  /** Files of the shown folder that are selected in addition to the one in the field. */
  const further = new Set<string>();

  const style = create("style", {
    textContent: `
      body { display: grid; grid-template: auto minmax(0, 1fr) auto / 150px minmax(0, 1fr); height: 100vh; }
      header, footer { grid-column: 1 / -1; display: flex; align-items: center; gap: 8px; padding: 12px 14px; }
      header { border-bottom: 1px solid var(--line); }
      footer { border-top: 1px solid var(--line); }
      input {
        flex: 1; min-width: 0; height: 30px; padding: 0 10px; border: 1px solid var(--line); border-radius: 8px;
        background: transparent; user-select: text;
      }
      input:focus { border-color: var(--accent); outline: none; }
      .up { min-width: 0; width: 30px; padding: 0; }
      nav, [role=listbox] { padding: 8px; overflow: auto; }
      nav { border-inline-end: 1px solid var(--line); }
      nav button, [role=option] {
        display: flex; align-items: center; gap: 8px; width: 100%; height: 28px; padding: 0 8px; border: 0;
        border-radius: 6px; background: none; font-weight: 400; text-align: start;
      }
      nav button:hover, [role=option]:hover { background: var(--hover); }
      [role=listbox]:focus-visible { outline: none; }
      [role=option] { content-visibility: auto; contain-intrinsic-height: 28px; }
      [role=option] span, nav span { overflow: hidden; text-overflow: ellipsis; white-space: pre; }
      [aria-selected=true], [aria-selected=true]:hover { background: var(--chosen); }
      svg { flex: none; color: var(--muted); }
      [role=status] { flex: 1; min-width: 0; color: var(--error); }
    `,
  });
  // Appending the returned fragment empties it, so each place that shows an icon needs a new call.
  const icon = (isFolder: boolean) => {
    const paths = isFolder
      ? "M1.5 4.5v7a1 1 0 0 0 1 1h9a1 1 0 0 0 1-1v-6a1 1 0 0 0-1-1H7L5.5 3h-3a1 1 0 0 0-1 1z"
      : "M3.5 1.5h4l3 3v8h-7zM7.5 1.5v3h3";
    const holder = create("template", {
      innerHTML: `<svg width="14" height="14" viewBox="0 0 14 14" fill="none" stroke="currentColor"><path d="${paths}"/></svg>`,
    });
    return holder.content;
  };

  const field = create("input", { spellcheck: false, dir: "ltr", ariaLabel: texts.path });
  const list = create("div", { role: "listbox", tabIndex: 0, ariaLabel: texts.path });
  const status = create("div", { role: "status" });
  // Places end with a separator, so the last character of the first one tells which the system
  // uses.
  const separator = question.places[0]?.slice(-1) ?? "/";

  const markChosen = () => {
    // Rows are matched by their text, which is the bare name because the icon contributes none.
    for (const row of list.querySelectorAll("[role=option]")) {
      const isChosen = row.textContent === view.name;
      row.ariaSelected = String(isChosen || further.has(row.textContent ?? ""));
      if (isChosen) row.scrollIntoView({ block: "nearest" });
    }
  };
  const choose = (entry: PickerEntry | undefined, isAdded = false) => {
    if (!entry) return;
    // The file that was in the field until now, looked up before `view` changes. Example with
    // several files allowed: with a.txt in the field, adding b.txt puts a.txt into `further` and
    // b.txt into the field. Adding a.txt again only removes it from `further`.
    const before = shown.find(({ name, isFolder }) => name === view.name && !isFolder);
    if (!isAdded || !question.isMultiple || entry.isFolder) further.clear();
    else if (further.delete(entry.name)) return markChosen();
    else if (before && before !== entry) further.add(before.name);
    view = { ...view, name: entry.name };
    field.value = view.folder + entry.name;
    markChosen();
  };
  const look = async (isTyped: boolean) => {
    const number = ++lastLook;
    const found = (await page.ask("look", field.value, view.folder)) as PickerView;
    // Replies may overtake each other while the user types; only the one to the latest request is
    // drawn.
    if (number !== lastLook) return;
    view = found;
    // These names are joined to `view.folder` on acceptance, so they must not outlive the folder's
    // view.
    further.clear();
    status.textContent = view.problem ? texts[view.problem] : "";
    // Only typing narrows the list; after a click, or when saving, the whole folder stays visible.
    // Typing "re" leaves both "README.md" and "core".
    const typed = isTyped && kind !== "save" ? view.name.toLowerCase() : "";
    shown = view.entries.filter(
      ({ name }) =>
        (showHidden || !name.startsWith(".") || typed.startsWith(".")) && name.toLowerCase().includes(typed),
    );
    list.replaceChildren(
      ...shown.map((entry) => {
        const { name, isFolder } = entry;
        const row = create("div", { role: "option" }, icon(isFolder), create("span", {}, name));
        row.onclick = (event) => choose(entry, event.ctrlKey || event.metaKey);
        row.ondblclick = () => open(entry);
        return row;
      }),
    );
    markChosen();
  };
  const go = (path: string) => {
    field.value = path;
    return look(false);
  };
  const goUp = () => {
    // "/home/docs/" becomes "/home/", while "/" and "C:\" become empty, which means there is
    // nothing above.
    const parent = view.folder.slice(0, -1).replace(/[^/\\]*$/, "");
    if (parent) void go(parent);
  };
  const accept = async () => {
    // The host decides what the path means: a finished choice, a folder to enter or a missing
    // file. Without an outcome the dialog stays as it is.
    const outcome = (await page.ask("accept", field.value, view.folder)) as PickerOutcome | undefined;
    if (outcome?.kind === "picked")
      page.answer([...[...further].map((name) => view.folder + name), outcome.path]);
    else if (outcome?.kind === "enter") await go(outcome.folder);
    else if (outcome?.kind === "missing") status.textContent = texts.missing;
  };
  const open = (entry: PickerEntry | undefined) => {
    choose(entry);
    if (entry?.isFolder) void go(view.folder + entry.name + separator);
    else if (entry) void accept();
  };

  const createFolder = () => {
    const name = create("input", { placeholder: texts.newFolder, ariaLabel: texts.newFolder });
    const row = create("div", { role: "option" }, icon(true), name);
    const leave = () => {
      row.remove();
      field.focus();
    };
    name.onkeydown = async (event) => {
      // Otherwise the list would take typed characters for the path field, and Escape would close
      // the whole dialog.
      event.stopPropagation();
      if (event.key === "Escape") leave();
      if (event.key !== "Enter" || name.value === "") return;
      const folder = (await page.ask("createFolder", view.folder, name.value)) as string | undefined;
      // No folder came back, so the row stays and its name is selected for another try.
      if (folder === undefined) return name.select();
      leave();
      await go(folder);
    };
    list.prepend(row);
    name.focus();
  };

  field.oninput = () => void look(true);
  field.onkeydown = (event) => {
    const [first] = shown;
    if (event.key === "ArrowDown") {
      event.preventDefault();
      list.focus();
      // Moving into the list keeps an entry that the field already names.
      if (!shown.some(({ name }) => name === view.name)) choose(first);
    } else if (event.key === "Tab" && !event.shiftKey && first && view.name && first.name !== view.name) {
      // Tab completion, as in a shell.
      event.preventDefault();
      if (first.isFolder) void go(view.folder + first.name + separator);
      else choose(first);
    } else if (event.key === "Enter") void accept();
  };
  list.onkeydown = (event) => {
    // This is -1 when the field names no shown entry, so both arrows then go to the first row. In
    // an empty list the target may be -1 too, and `choose` ignores the undefined entry.
    const at = shown.findIndex(({ name }) => name === view.name);
    const last = shown.length - 1;
    const targets: Record<string, number> = {
      ArrowDown: Math.min(at + 1, last),
      ArrowUp: Math.max(at - 1, 0),
      Home: 0,
      End: last,
    };
    // Alt with the up arrow belongs to the window's listener, which opens the parent folder.
    const target = event.altKey ? undefined : targets[event.key];
    if (target !== undefined) {
      event.preventDefault();
      choose(shown[target], event.shiftKey);
    } else if (event.key === "Enter") open(shown[at]);
    else if (event.key === "Backspace") goUp();
    else if (event.key.length === 1 && !event.ctrlKey && !event.altKey) {
      // Further typing continues the path.
      field.value = view.folder;
      // Focus moves during keydown, before the character is inserted, so the field receives it and
      // its input event starts a new look.
      field.focus();
    }
  };
  window.addEventListener("keydown", (event) => {
    if (event.key === "Escape") page.answer(undefined);
    else if (event.altKey && event.key === "ArrowUp") goUp();
    else if (event.ctrlKey && event.key === "h") {
      showHidden = !showHidden;
      void look(false);
    }
  });

  // "/home/docs/" gives "docs"; "/" would give nothing, so the path itself is used.
  const baseName = (path: string) => path.slice(0, -1).split(/[/\\]/).at(-1) || path;
  document.head.append(style);
  document.body.append(
    create(
      "header",
      {},
      create("button", { className: "up", title: texts.parent, ariaLabel: texts.parent, onclick: goUp }, "↑"),
      field,
    ),
    create(
      "nav",
      {},
      ...question.places.map((path) =>
        create("button", { onclick: () => void go(path) }, icon(true), create("span", {}, baseName(path))),
      ),
    ),
    list,
    create(
      "footer",
      {},
      question.canCreateFolders ? create("button", { onclick: createFolder }, texts.newFolder) : "",
      status,
      create("button", { onclick: () => page.answer(undefined) }, texts.cancel),
      create(
        "button",
        { className: "primary", onclick: () => void accept() },
        kind === "save" ? texts.save : texts.open,
      ),
    ),
  );
  // Fills `view`, from which the field's text and the selection below are computed.
  await go(question.path);
  // Typing right away enters a new name, or another path.
  field.value = view.folder + view.name;
  field.focus();
  // When saving, only the name without its extension is selected: for "/tmp/report.pdf" that is 5
  // to 15 - 4 = 11, or "report". Otherwise the whole path is selected, so typing replaces it.
  const extension = kind === "save" ? (/\.[^.]*$/.exec(view.name)?.[0] ?? "") : "";
  const start = kind === "save" ? view.folder.length : 0;
  field.setSelectionRange(start, field.value.length - extension.length);
  // Comes last, so the window appears complete; passing the current height keeps its size.
  page.show(innerHeight);
}
