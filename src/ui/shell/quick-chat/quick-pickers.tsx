/*
 * Shows the pickers of the quick chat: project, mode and, when there are models, model. Each value
 * is read from the chat's store through a selector and each choice goes back with store.set, so
 * the component keeps no state of its own. When the project list is empty, a button that calls
 * chat.openInMain takes the place of the project dropdown.
 */
import { Button } from "../../base/controls/button.tsx";
import { Dropdown } from "../../base/controls/dropdown.tsx";
import { FolderIcon, ShieldIcon, SparkIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import styles from "./quick-chat.module.css";
import type { QuickChatOperations } from "./quick-chat-operations.ts";
import { availableModes, type QuickChatMode, targetProject } from "./quick-chat-state.ts";

export function QuickPickers({ chat }: { readonly chat: QuickChatOperations }) {
  const { t } = useLocale();
  const { store } = chat;
  // While this is undefined, the test for an empty project list is false, so the project dropdown
  // shows without options instead of the add button.
  const settings = useStore(store, (state) => state.settings);
  // targetProject is itself the selector, so the dropdown shows what it derives from the whole
  // state, not necessarily the raw project field that onChange writes.
  const project = useStore(store, targetProject);
  // Only the presence of a thread state counts. It locks the project dropdown, while mode and
  // model can still be changed.
  const hasTask = useStore(store, (state) => state.threadState !== undefined);
  const mode = useStore(store, (state) => state.mode);
  const models = useStore(store, (state) => state.models);
  const modelId = useStore(store, (state) => state.modelId);
  return (
    <div className={styles.pickers}>
      {settings?.projects.length === 0 ? (
        <Button isSmall look="add" icon={<FolderIcon size={13} />} onClick={() => chat.openInMain()}>
          {t("wb.quickChat.addProjectInMain")}
        </Button>
      ) : (
        <Dropdown
          label={t("wb.common.project")}
          icon={<FolderIcon size={13} />}
          direction="down"
          // A task stays in its project.
          disabled={hasTask}
          value={project ?? ""}
          options={
            settings?.projects.map(({ path, name }) => ({ value: path, label: name, hint: path })) ?? []
          }
          onChange={(path) => store.set({ project: path, error: "" })}
        />
      )}
      <Dropdown
        label={t("wb.quickChat.modeLabel")}
        icon={<ShieldIcon size={13} />}
        direction="down"
        value={mode}
        options={availableModes(settings).map((value) => ({
          value,
          label: t(`core.quickChat.modes.${value}.label`),
          hint: t(`core.quickChat.modes.${value}.hint`),
        }))}
        onChange={(value) => store.set({ mode: value as QuickChatMode })}
      />
      {models.length > 0 && (
        <Dropdown
          label={t("wb.quickChat.modelLabel")}
          icon={<SparkIcon size={13} />}
          direction="down"
          align="right"
          value={modelId ?? ""}
          options={models.map(({ id, name, provider }) => ({ value: id, label: name, hint: provider }))}
          onChange={(id) => store.set({ modelId: id })}
        />
      )}
    </div>
  );
}
