/*
 * Shows the state of the managed policy, lets the person fetch it again, and lists what it
 * restricts and adds. The policy is read from the setting `managed`. The check button passes the
 * settings it receives to `take`, and the panel follows from there, so the button hands no result
 * to its parent. The details appear only while a policy is active.
 */
import { useEffect, useState } from "react";
import type { PolicySummary } from "../../../shared/settings/policy.ts";
import { formatRelativeTime } from "../../../shared/texts/times.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { CheckIcon, ShieldIcon } from "../../base/controls/icons.tsx";
import { modeText } from "../../base/format/mode-options.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { FinePrint } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { ActionRow } from "../rows/action-row.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import styles from "./security.module.css";

/**
 * How long the outcome of a check stays on the button before its usual label returns.
 */
const outcomeMs = 2500;

/** Whether an organisation manages the application, and what its policy allows and adds. */
export function PolicyPanel() {
  const { t, bcp47 } = useLocale();
  const policy = useSetting("managed");
  const { fetchedAt, stale, device } = policy;
  // A device policy counts even when the revision is "none", so either source alone makes the
  // policy active.
  const isActive = policy.revision !== "none" || device;
  return (
    <>
      <ActionRow
        icon={<ShieldIcon size={14} />}
        title={t("settings.managed.title")}
        description={
          isActive
            ? t("settings.managed.activeDesc", { count: Object.keys(policy.locked).length })
            : t("settings.managed.noneDesc")
        }
        action={<CheckPolicyButton />}
      >
        <FinePrint>
          {fetchedAt === null
            ? t("settings.managed.neverChecked")
            : t("settings.managed.checkedAt", { when: formatRelativeTime(fetchedAt, Date.now(), bcp47) })}
          {stale && (
            <>
              {" · "}
              <span className={styles.warning}>{t("settings.managed.stale")}</span>
            </>
          )}
          {device && ` · ${t("settings.managed.deviceFile")}`}
        </FinePrint>
      </ActionRow>
      {isActive && <PolicyDetails policy={policy} />}
    </>
  );
}

function CheckPolicyButton() {
  const { t } = useLocale();
  const { take } = useSettings();
  // The state names are also the last part of the text keys for the button's label, so renaming
  // one means renaming its text.
  const [state, setState] = useState<"checkNow" | "checking" | "checked" | "checkFailed">("checkNow");

  useEffect(() => {
    // Only the two outcomes fade. "checking" has to last as long as the request does, and
    // "checkNow" is already the resting state.
    if (state !== "checked" && state !== "checkFailed") return;
    const timer = setTimeout(() => setState("checkNow"), outcomeMs);
    return () => clearTimeout(timer);
  }, [state]);

  const check = async () => {
    setState("checking");
    // Stays false if the request throws, so `finally` then shows the failure and the button
    // doesn't remain on "checking". The error itself still passes on to the caller.
    let isFetched = false;
    try {
      const { ok, settings } = await window.orvane.refreshPolicy();
      // The settings are applied even when `ok` is false, since they come with the answer either
      // way.
      take(settings);
      isFetched = ok;
    } finally {
      setState(isFetched ? "checked" : "checkFailed");
    }
  };

  return (
    <ActionButton aria-live="polite" icon={state === "checked" && <CheckIcon size={13} />} action={check}>
      {t(`settings.managed.${state}`)}
    </ActionButton>
  );
}

function PolicyDetails({ policy }: { readonly policy: PolicySummary }) {
  const { t } = useLocale();
  const lists = policyLists(policy);
  const hasRules = policy.orgRules.trim() !== "";
  // An active policy may have nothing to list, and rules made up only of whitespace count as none.
  // Returning null avoids an empty list element.
  if (lists.length === 0 && !hasRules) return null;
  return (
    <ul className={`${styles.details} selectable`}>
      {lists.map(([label, items]) => (
        <li key={label}>
          <strong>{label}</strong> <bdi>{items.join(", ")}</bdi>
        </li>
      ))}
      {hasRules && (
        <li>
          <strong>{t("settings.managed.rules")}</strong> <pre dir="auto">{policy.orgRules}</pre>
        </li>
      )}
    </ul>
  );
}

/** An empty list of allowed models or modes is shown: it allows none. */
function policyLists({ allowedModels, allowedModes, added }: PolicySummary) {
  // Turns an empty list into null, which the filter below drops. The added lists need this because
  // adding nothing isn't worth a line, whereas an empty list of allowed items is a restriction.
  const unlessEmpty = (items: readonly string[]) => (items.length > 0 ? items : null);
  const lists = [
    ["models", allowedModels],
    ["modes", allowedModes?.map((mode) => modeText(mode, "short"))],
    ["blockedCommands", unlessEmpty(added.blockedCommands)],
    ["blockedSites", unlessEmpty(added.browserBlockedSites)],
    ["ignored", unlessEmpty(added.orvaneIgnorePatterns)],
  ] as const;
  // Drops the lists that are null or undefined; an empty array is truthy and stays. With
  // `allowedModels` as [], no `allowedModes` and one blocked command, the result has two entries:
  // the models with no items, and the blocked commands with one.
  return lists.flatMap(([name, items]) =>
    items ? [[translate(`settings.managed.${name}`), items] as const] : [],
  );
}
