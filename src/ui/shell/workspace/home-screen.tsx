import { useLocale } from "../../base/locale.tsx";
import { Composer } from "../../conversation/composer/composer.tsx";
import { homeDraftKey } from "../workbench/context.ts";
import { workingFolder } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./composer-column.module.css";
import { SendError } from "./send-error.tsx";

/** Where a new task is written. */
export function HomeScreen({ tabKey }: { readonly tabKey: string }) {
  const { t } = useLocale();
  const { conversation } = useWorkbench();
  const models = useWorkbenchState((state) => state.models);
  const modelId = useWorkbenchState((state) => state.modelId);
  const mode = useWorkbenchState((state) => state.mode);
  const effort = useWorkbenchState((state) => state.effort);
  const budget = useWorkbenchState((state) => state.budget);
  const root = useWorkbenchState(workingFolder);
  const hasKey = useWorkbenchState((state) => state.settings?.hasKey === true);
  return (
    <section className={styles.home}>
      <h1 className={styles.title}>{t("wb.app.homeTitle")}</h1>
      <div className={styles.column}>
        <Composer
          key={tabKey}
          layout="home"
          draftKey={homeDraftKey(tabKey)}
          models={models}
          modelId={modelId}
          onModelChange={conversation.chooseHomeModel}
          mode={mode}
          onModeChange={conversation.changeMode}
          effort={effort}
          onEffortChange={conversation.chooseHomeEffort}
          budget={budget}
          onBudgetChange={conversation.chooseHomeBudget}
          running={false}
          disabled={!hasKey}
          placeholder={t("wb.app.homeComposerPlaceholder")}
          root={root}
          onSubmit={(text, parts) => conversation.startTask(text, parts)}
          onSubmitBackground={(text, parts) => conversation.startTask(text, parts, true)}
          onStop={async () => {}}
          autoFocus
        />
        <SendError />
      </div>
    </section>
  );
}
