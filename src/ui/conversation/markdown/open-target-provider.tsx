import { type ReactNode, useMemo, useState } from "react";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { showHiddenCharacters } from "../tools/show-hidden-characters.ts";
import {
  fileUrlToPath,
  isWebAddress,
  type OpenTarget,
  OpenTargetContext,
  projectFileOf,
} from "./open-target.ts";

export interface OpenTargetProviderProps extends Pick<OpenTarget, "open" | "root"> {
  /** Opens a file of the working folder in the editor. */
  readonly openFile: (path: string, line?: number) => unknown;
  /** The files are on a server. One on this computer may have the same path, and must not be taken for it. */
  readonly isRemote: boolean;
  readonly children: ReactNode;
}

/** Lets everything inside it open addresses and files. What an agent has named opens only with consent. */
export function OpenTargetProvider(props: OpenTargetProviderProps) {
  const { open, openFile, isRemote, root, children } = props;
  const [asked, setAsked] = useState<string>();
  const value = useMemo<OpenTarget>(
    () => ({
      open,
      root: isRemote ? undefined : root,
      openNamed: (target) => {
        if (isWebAddress(target)) void open(target);
        // It tells the person why it can't.
        else if (isRemote) openFile(target);
        else setAsked(target);
      },
    }),
    [open, openFile, isRemote, root],
  );
  return (
    <OpenTargetContext value={value}>
      {children}
      {asked !== undefined && (
        <LocalFileDialog
          target={asked}
          isOfProject={projectFileOf(asked, root) !== undefined}
          onCancel={() => setAsked(undefined)}
          onConfirm={async () => {
            setAsked(undefined);
            const file = projectFileOf(asked, root);
            if (file) openFile(file.path, file.line);
            else await open(asked);
          }}
        />
      )}
    </OpenTargetContext>
  );
}

const marker = "\0";

function LocalFileDialog(props: {
  readonly target: string;
  readonly isOfProject: boolean;
  onConfirm(): Promise<unknown>;
  onCancel(): void;
}) {
  const { t } = useLocale();
  // The path is put in last: with line breaks of its own it could look like a part of the question.
  const [title = "", ...paragraphs] = t("panel.thread.confirmLocalFile", { path: marker }).split("\n\n");
  const path = <bdi dir="ltr">{showHiddenCharacters(fileUrlToPath(props.target))}</bdi>;
  // The note about other applications is not true of a file that opens in the editor.
  const shown = props.isOfProject ? [marker] : paragraphs;
  return (
    <ConfirmDialog
      title={title}
      body={shown.map((text) => <p key={text}>{text === marker ? <strong>{path}</strong> : text}</p>)}
      confirmLabel={t("core.main.dialogs.ok")}
      onConfirm={props.onConfirm}
      onCancel={props.onCancel}
    />
  );
}
