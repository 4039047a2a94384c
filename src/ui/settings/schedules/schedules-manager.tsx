/*
 * Lists the schedules from the settings and decides which form and which history are open. Both
 * choices are kept here and not in the cards, so there is at most one of each at a time. Creating
 * and editing share one form, which differs by whether a schedule is handed to it.
 */
import { useState } from "react";
import type { ScheduleEntry } from "../../../shared/settings/schedules.ts";
import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { CardList } from "../lists/card-list.tsx";
import { AddButton, EmptyState, FinePrint, Stack, Toolbar } from "../lists/list-page.tsx";
import { useOpenForm } from "../lists/use-form.ts";
import { useSetting } from "../settings-context.ts";
import { ScheduleCard } from "./schedule-card.tsx";
import { ScheduleForm } from "./schedule-form.tsx";

/** The list needs no reloading: the scheduler pushes it after every change. */
export function SchedulesManager() {
  const { t } = useLocale();
  const schedules = useSetting("schedules");
  // A schedule needs a project, so without one the add button is disabled and a note says why.
  // Existing schedules stay listed.
  const hasProject = useSetting("projects").length > 0;
  // An undefined form means that none is open, while an open form with an undefined item is for a
  // new schedule. Tests for an open form must therefore look at form and not at form.item.
  const { form, open, close } = useOpenForm<ScheduleEntry | undefined>();
  // With "a" unfolded, pressing the button of "b" stores "b" and so folds "a"; pressing it again
  // stores undefined.
  const [unfoldedId, setUnfoldedId] = useState<string>();

  // The key on ScheduleForm makes React mount a new form when it changes, so the starting values
  // are read afresh and typed text does not carry over to another schedule.
  return (
    <Stack>
      <Notice tone="info">
        <strong>{t("settings.schedules.appClosedNoteLead")}</strong>{" "}
        {t("settings.schedules.appClosedNoteBody")}
      </Notice>
      <Toolbar
        title={t("settings.schedules.savedCountHeading", { count: schedules.length })}
        intro={t("settings.schedules.savedCountDesc")}
      >
        <AddButton disabled={!hasProject || form !== undefined} onClick={() => open(undefined)}>
          {t("settings.schedules.newBtn")}
        </AddButton>
      </Toolbar>
      {!hasProject && <FinePrint>{t("settings.schedules.needProjectNote")}</FinePrint>}
      {form && <ScheduleForm key={form.key} schedule={form.item} onClose={close} />}
      {schedules.length === 0 && !form && <EmptyState>{t("settings.schedules.empty")}</EmptyState>}
      {schedules.length > 0 && (
        <CardList label={t("settings.schedules.title")}>
          {schedules.map((schedule) => (
            <ScheduleCard
              key={schedule.id}
              schedule={schedule}
              isUnfolded={unfoldedId === schedule.id}
              onFold={() => setUnfoldedId(unfoldedId === schedule.id ? undefined : schedule.id)}
              onEdit={() => open(schedule)}
            />
          ))}
        </CardList>
      )}
    </Stack>
  );
}
