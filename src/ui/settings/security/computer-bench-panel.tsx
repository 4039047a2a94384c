/*
 * Starts, follows and stops a benchmark that runs in the main process, and shows a table of its
 * results. The panel first checks whether the desktop can be controlled at all. `SpeedTest` then
 * reads the suite, while `useBenchRun` holds a copy of the run's status, which drives the progress
 * text, the stop button and the table. Stopping only sends a request; the panel learns of the end
 * through the next status that it reads.
 */
import { useEffect, useState } from "react";
import type {
  BenchSummary,
  ComputerBenchStatus,
  ComputerBenchSuite,
} from "../../../shared/system/computer-bench.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { Button } from "../../base/controls/button.tsx";
import { RefreshIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ButtonRow, FinePrint, Stack } from "../lists/list-page.tsx";
import { useSettings } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";
import { FileSummary } from "./file-summary.tsx";
import styles from "./security.module.css";

const pollMs = 2000;

/** Runs the computer-use speed test and shows how each model did. */
export function ComputerBenchPanel() {
  const { t } = useLocale();
  const { value: permissions } = useQuery(window.orvane.computerPermissions);
  // Only macOS has a permission to grant; elsewhere its absence means that the desktop can't be controlled.
  const isUnavailable = detectPlatform() !== "darwin" && permissions?.accessibility === false;
  // While the permissions are still being read, `isUnavailable` is false, so the speed test is
  // shown until the answer says otherwise.
  return isUnavailable ? <FinePrint>{t("settings.unavailable.computerUse")}</FinePrint> : <SpeedTest />;
}

function SpeedTest() {
  const { t } = useLocale();
  const { value: suite } = useQuery(window.orvane.computerBenchSuite);
  const { status, run } = useBenchRun();
  // The suite arrives separately from the status, so a run that is already going can show its
  // progress and rows before the suite has loaded.
  const { running, done, total, rows } = status;
  return (
    <Stack>
      {suite?.ok === false ? <Notice tone="warning">{suite.error}</Notice> : <SuiteSummary suite={suite} />}
      <ButtonRow>
        <Button
          isSmall
          icon={<RefreshIcon size={13} />}
          isBusy={running}
          disabled={!suite?.ok || running}
          onClick={() => suite?.ok && void run(suite)}
        >
          {running ? t("settings.security.bench.running", { done, total }) : t("settings.security.bench.run")}
        </Button>
        {running && (
          <Button isSmall onClick={() => void window.orvane.computerBenchStop()}>
            {t("settings.security.bench.stop")}
          </Button>
        )}
      </ButtonRow>
      {rows.length > 0 && <Results rows={rows} />}
    </Stack>
  );
}

/** A run outlives the panel, so the status is read on mount and polled while a run is going. */
function useBenchRun() {
  const { t } = useLocale();
  const { toast } = useSettings();
  const [status, setStatus] = useState<ComputerBenchStatus>({ running: false, done: 0, total: 0, rows: [] });

  // `void` discards the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => void window.orvane.computerBenchStatus().then(setStatus), []);
  useEffect(() => {
    // The effect depends on `running` alone, so the timer isn't restarted by each new count of
    // finished runs. It is cleared when a status with `running` false arrives or the panel
    // unmounts.
    if (!status.running) return;
    const timer = setInterval(async () => setStatus(await window.orvane.computerBenchStatus()), pollMs);
    return () => clearInterval(timer);
  }, [status.running]);

  const run = async ({ tasks, models, repeats }: ComputerBenchSuite) => {
    // Shows the run as started before the main process has answered, which also starts the
    // polling. The total is one run per task, model and repeat: 4 tasks, 3 models and 2 repeats
    // give 24. The old rows stay, so earlier results remain visible for now.
    setStatus(({ rows }) => ({
      running: true,
      done: 0,
      total: tasks.length * models.length * repeats,
      rows,
    }));
    const result = await window.orvane.computerBenchRun();
    // Replaces the assumed status with the real one whether or not the call succeeded. After a
    // refusal this is what takes back the assumed start, or shows the run that is already going.
    setStatus(await window.orvane.computerBenchStatus());
    if (!result.ok)
      toast("error", result.error === "busy" ? t("settings.security.bench.busy") : result.error);
  };
  return { status, run };
}

function SuiteSummary({ suite }: { readonly suite: ComputerBenchSuite | undefined }) {
  const { t } = useLocale();
  // The suite is undefined until its query has finished. A suite that failed to load never gets
  // here, since `SpeedTest` shows a notice instead.
  if (!suite) return <FileSummary path={undefined}>…</FileSummary>;
  const { path, tasks, models, repeats } = suite;
  return (
    <div>
      <FileSummary path={path}>
        {t("settings.security.bench.suite", { tasks: tasks.length, models: models.length, repeats })}
      </FileSummary>
      <FinePrint>
        <bdi>{models.join(" · ")}</bdi>
      </FinePrint>
    </div>
  );
}

/**
 * The row key joins model and effort, so one model can appear with several efforts. Times come in
 * milliseconds and are shown in seconds with one decimal: 12340 becomes "12.3 s".
 */
function Results({ rows }: { readonly rows: readonly BenchSummary[] }) {
  const { t } = useLocale();
  return (
    <table className={styles.results}>
      <thead>
        <tr>
          {(["model", "correct", "median", "calls"] as const).map((column) => (
            <th key={column} scope="col">
              {t(`settings.security.bench.${column}`)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ model, effort, correct, runs, medianMs, meanToolCalls }) => (
          <tr key={`${model} ${effort}`}>
            <td>
              {model} <span>({effort})</span>
            </td>
            <td>{`${correct}/${runs}`}</td>
            <td>{`${(medianMs / 1000).toFixed(1)} s`}</td>
            <td>{meanToolCalls}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
