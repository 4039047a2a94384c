/*
 * Lists the hooks of a chosen project and lets the user add, edit, switch and remove them.
 * `HooksManager` owns the filter, the open form and the hook awaiting confirmation; cards report
 * edit and remove requests through callbacks and handle their switch themselves. Changes go
 * through `window.orvane`, and the settings that come back are given to `take`. Because the form
 * is keyed by `form.key`, a new key mounts it afresh with the fields of the newly opened hook.
 */
import { useState } from "react";
import { hookEventLabel } from "../../../shared/settings/hook-event-label.ts";
import { type HookEntry, type HookInput, hookTimeoutRange } from "../../../shared/settings/hooks.ts";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { Dot, Tag } from "../../base/controls/marks.tsx";
import { Switch } from "../../base/controls/switch.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Card, CardCode, CardList, EditButton, RemoveButton } from "../lists/card-list.tsx";
import { AddButton, EmptyState, Stack } from "../lists/list-page.tsx";
import { ScopeBar, useProjectScope } from "../lists/scope-bar.tsx";
import { useOpenForm } from "../lists/use-form.ts";
import { useSetting, useSettings } from "../settings-context.ts";
import { HookForm } from "./hook-form.tsx";

/**
 * A hook without an `id`, which `HookForm` takes as new. The default applies when no project is
 * chosen: an undefined filter gives "*", meaning all projects.
 */
const newHook = (projectPath = "*"): HookInput => ({
  projectPath,
  event: "after_edit",
  command: "",
  timeoutSec: hookTimeoutRange.default,
  enabled: true,
});

export function HooksManager() {
  const { t } = useLocale();
  const { take, toast } = useSettings();
  const [filter, setFilter] = useProjectScope("first-project");
  // Hooks for all projects stay in the list of a single project, as they apply there too. With the
  // filter "/a", hooks of "/a" and "*" are kept and one of "/b" is dropped; without a filter
  // nothing is dropped.
  const hooks = useSetting("hooks").filter(
    ({ projectPath }) => !filter || projectPath === filter || projectPath === "*",
  );
  const { form, open, close } = useOpenForm<HookInput>();
  // The hook whose removal is being confirmed; the dialog is shown while this is set.
  const [removing, setRemoving] = useState<HookEntry>();

  const remove = async ({ id }: HookEntry) => {
    // If the call rejects, the steps below do not run: the dialog stays open and no success is
    // announced.
    take(await window.orvane.hooksRemove(id));
    setRemoving(undefined);
    // An open form for the removed hook would otherwise still offer to save an entry that is gone.
    // A form for another hook, or for a new one, stays open.
    if (form?.item.id === id) close();
    toast("ok", t("settings.hooks.removedToast"));
  };

  return (
    <Stack>
      <ScopeBar
        label={t("settings.hooks.projectFilter")}
        projectPath={filter}
        globalOption={{ label: t("settings.hooks.allProjects") }}
        projectLabel={(name) => t("settings.hooks.projectPrefix", { name })}
        onChange={setFilter}
      >
        <AddButton onClick={() => open(newHook(filter))}>{t("settings.hooks.addHook")}</AddButton>
      </ScopeBar>
      {form && <HookForm key={form.key} hook={form.item} onClose={close} />}
      {hooks.length === 0 && !form && <EmptyState>{t("settings.hooks.empty")}</EmptyState>}
      {hooks.length > 0 && (
        <CardList label={t("settings.hooks.title")}>
          {hooks.map((hook) => (
            <HookCard
              key={hook.id}
              hook={hook}
              onEdit={() => open(hook)}
              onRemove={() => setRemoving(hook)}
            />
          ))}
        </CardList>
      )}
      {removing && (
        <ConfirmDialog
          danger
          title={t("settings.hooks.removeDialogTitle")}
          body={t("settings.hooks.removeDialogBody", { command: removing.command })}
          confirmLabel={t("settings.hooks.removeTitle")}
          onConfirm={() => remove(removing)}
          onCancel={() => setRemoving(undefined)}
        />
      )}
    </Stack>
  );
}

/**
 * Editing and removing are left to the parent because its form and dialog are shared by the whole
 * list.
 */
interface HookCardProps {
  readonly hook: HookEntry;
  onEdit(): void;
  onRemove(): void;
}

function HookCard({ hook, onEdit, onRemove }: HookCardProps) {
  const { t } = useLocale();
  const { take } = useSettings();
  const { id, projectPath, enabled } = hook;
  // Finds nothing when the hook belongs to a project that is no longer in the settings, hence the
  // fallback for the name.
  const project = useSetting("projects").find(({ path }) => path === projectPath);
  // The fallback is the last part of the path, split at either kind of slash: "C:\work\app" gives
  // "app". A path that ends in a slash has an empty last part, so "/work/app/" is shown whole;
  // this is why `||` is used there and not `??`.
  const projectName = project?.name ?? (projectPath.split(/[\\/]/).at(-1) || projectPath);
  const event = hookEventLabel(hook.event);
  return (
    <Card
      icon={<Dot state={enabled ? "on" : "off"} />}
      title={event}
      isDimmed={!enabled}
      badges={
        <>
          <Tag>{projectPath === "*" ? t("settings.hooks.allProjects") : projectName}</Tag>
          <Tag>{t("settings.hooks.secondsTag", { sec: hook.timeoutSec })}</Tag>
        </>
      }
      details={<CardCode>{hook.command}</CardCode>}
      actions={
        <>
          <EditButton
            label={t("settings.hooks.editRegionAria")}
            hint={t("settings.hooks.editTitle")}
            onClick={onEdit}
          />
          <RemoveButton
            label={t("settings.hooks.removeAria")}
            hint={t("settings.hooks.removeTitle")}
            onClick={onRemove}
          />
          <Switch
            label={t("settings.hooks.enableAria", { event })}
            checked={enabled}
            onChange={async (isOn) => take(await window.orvane.hooksToggle({ id, enabled: isOn }))}
          />
        </>
      }
    />
  );
}
