/*
 * Lays out the start page of a tab, with the stored prompts above a composer and send errors below
 * it. Both ways of writing a task read the workbench state through selectors and end in
 * conversation.startTask: a clicked prompt passes its text alone, while the composer also passes
 * parts, and true as a third argument for a background start. An edited prompt list goes out
 * through orvane.setPreferences, and the settings that come back are handed to
 * startup.applySettings. The tab key serves only to build the key of the composer's draft.
 */
import type { Ref } from "react";
import { quickPromptsForDisplay } from "../../base/format/default-quick-prompts.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { Composer, type ComposerHandle } from "../../conversation/composer/composer.tsx";
import { homeDraftKey } from "../workbench/context.ts";
import { workingFolder } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./composer-column.module.css";
import { PlacePickers } from "./place-pickers.tsx";
import { QuickPromptsStrip } from "./quick-prompts/quick-prompts-strip.tsx";
import { SendError } from "./send-error.tsx";

export interface HomeScreenProps {
  readonly tabKey: string;
  readonly composer?: Ref<ComposerHandle>;
}

/** Where a new task is written. */
export function HomeScreen({ tabKey, composer }: HomeScreenProps) {
  const { t } = useLocale();
  return (
    <section className={styles.home}>
      <h1 className={styles.title}>{t("wb.app.homeTitle")}</h1>
      <div className={styles.column}>
        <QuickPrompts />
        <HomeComposer ref={composer} tabKey={tabKey} />
        <SendError />
      </div>
    </section>
  );
}

/**
 * Kept outside the component so that the fallback is the same array on each render.
 */
const noPrompts: readonly string[] = [];

function QuickPrompts() {
  const { conversation, startup, orvane } = useWorkbench();
  const stored = useWorkbenchState((state) => state.settings?.quickPrompts) ?? noPrompts;
  // A project is needed, plus one chosen model or at least two race models. With no modelId, one
  // race model gives false and two give true.
  const canStart = useWorkbenchState(
    ({ selectedProject, modelId, raceModels }) =>
      selectedProject !== undefined && (modelId !== undefined || raceModels.length >= 2),
  );
  const save = async (quickPrompts: readonly string[]): Promise<boolean> => {
    try {
      const settings = await orvane.setPreferences({ quickPrompts });
      startup.applySettings(settings);
      // Compares texts and order. The returned settings have been applied by now, so false can
      // also mean that a different list came back, not just that the call failed.
      return JSON.stringify(settings.quickPrompts) === JSON.stringify(quickPrompts);
    } catch {
      return false;
    }
  };
  return (
    <QuickPromptsStrip
      prompts={quickPromptsForDisplay(stored)}
      disabled={!canStart}
      onRun={(text) => void conversation.startTask(text)}
      onSave={save}
    />
  );
}

function HomeComposer({ tabKey, ref }: { readonly tabKey: string; readonly ref?: Ref<ComposerHandle> }) {
  const { t } = useLocale();
  const { store, conversation } = useWorkbench();
  const models = useWorkbenchState((state) => state.models);
  const modelId = useWorkbenchState((state) => state.modelId);
  const mode = useWorkbenchState((state) => state.mode);
  const effort = useWorkbenchState((state) => state.effort);
  const budget = useWorkbenchState((state) => state.budget);
  const raceModels = useWorkbenchState((state) => state.raceModels);
  const root = useWorkbenchState(workingFolder);
  const hasKey = useWorkbenchState((state) => state.settings?.hasKey === true);
  // A request aimed at another target is ignored here. The selector hands on the stored object
  // itself, so its identity changes only with the request.
  const draft = useWorkbenchState(({ draftRequest }) =>
    draftRequest?.target === "home" ? draftRequest : undefined,
  );

  // Follows the same minimum of two as canStart: no race models give no hint, one asks for a
  // second, and three show the count 3.
  const raceHint = () => {
    const count = raceModels.length;
    if (count === 0) return undefined;
    return count === 1 ? t("wb.app.raceNeedTwoModels") : t("wb.app.raceHintCount", { count });
  };

  return (
    <Composer
      ref={ref}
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
      draft={draft}
      race={{ values: raceModels, onChange: (ids) => store.set({ raceModels: ids }) }}
      modelHint={raceHint()}
      below={<PlacePickers />}
    />
  );
}
