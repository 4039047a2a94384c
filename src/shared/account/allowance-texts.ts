/*
 * Turns allowances, and the blocks and alerts that concern them, into translated text. The small
 * functions each give one part, such as a name, an amount, the usage or the reset time, and
 * `blockMessage` and `alertMessage` join these into sentences. A part that doesn't apply comes
 * back empty or false and is dropped when joining. The current time and the money format are
 * passed in, so nothing here reads the clock or the currency itself.
 */
import { formatCount, formatPercent } from "../texts/numbers.ts";
import { formatClockTime, formatDayMonth } from "../texts/times.ts";
import { translate } from "../texts/translate.ts";
import type { Allowance } from "./account.ts";
import {
  type AllowanceAlert,
  type AllowanceBlock,
  isMonthlyAllowance,
  isWalletAllowance,
} from "./allowances.ts";

/** Shows an amount of US dollars in the person's currency. */
export type Money = (amountUsd: number) => string;

const minuteMs = 60_000;
const dayMinutes = 24 * 60;

/** "in 2h 5m (14:05)"; empty without a reset time. */
export function resetText(resetsAt: number | null, now: number): string {
  if (resetsAt === null) return "";
  const distance = resetsAt - now;
  // The reset time has passed, but the allowance at hand still carries it.
  if (distance <= 0) return translate("core.allowances.resetNow");
  // Up to here rounding would give 0 or 1 minute. From 90 seconds on it gives at least 2, so the
  // texts below never speak of a single minute.
  if (distance < 1.5 * minuteMs) return translate("core.allowances.resetSeconds");
  const minutes = Math.round(distance / minuteMs);
  const time = formatClockTime(resetsAt);
  if (minutes < 60) return translate("core.allowances.resetMinutes", { minutes, time });
  // Compares the rounded minutes: 47 h 59 min is 2879 and still told in hours, while 47 h 59 min
  // 40 s rounds to 2880 and gets a date. A clock time alone would not tell which day is meant.
  if (minutes >= 2 * dayMinutes)
    return translate("core.allowances.resetDate", { date: formatDayMonth(resetsAt) });
  // 125 minutes become 2 hours and a rest of 5; 120 leave no rest and use the shorter text.
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  return rest === 0
    ? translate("core.allowances.resetHours", { hours, time })
    : translate("core.allowances.resetHoursMinutes", { hours, minutes: rest, time });
}

/**
 * The period matters for requests and tokens, where "month" and "none" share the general name.
 * Percent and images are named by the month whatever their period is.
 */
export function allowanceName(allowance: Allowance): string {
  const { kind, period } = allowance;
  switch (kind) {
    case "percent":
      return translate("core.allowances.name.monthUsage");
    case "usd":
      return translate(`core.allowances.name.${isMonthlyAllowance(allowance) ? "monthUsage" : "wallet"}`);
    case "images":
      return translate("core.allowances.name.monthImages");
    case "requests":
      if (period === "minute") return translate("core.allowances.name.minuteRequests");
      return translate(`core.allowances.name.${period === "day" ? "dayRequests" : "requests"}`);
    case "tokens":
      if (period === "minute") return translate("core.allowances.name.minuteTokens");
      return translate(`core.allowances.name.${period === "day" ? "dayTokens" : "tokens"}`);
  }
}

/**
 * Amounts of money and percentages bring their own sign; the other kinds get their unit from the
 * translated text, which receives a count that is already formatted.
 */
export function formatAmount(value: number, kind: Allowance["kind"], money: Money): string {
  switch (kind) {
    case "usd":
      return money(value);
    case "percent":
      return formatPercent(value);
    case "images":
      return translate("core.allowances.unitImages", { count: formatCount(value) });
    case "requests":
      return translate("core.allowances.unitRequests", { count: formatCount(value) });
    case "tokens":
      return translate("core.allowances.unitTokens", { count: formatCount(value) });
  }
}

/**
 * In each pair the first text is for a known use, the second for an unknown one. `as const` keeps
 * the keys as literal types instead of plain strings.
 */
const usageKeys = {
  requests: ["core.allowances.usageRequests", "core.allowances.usageUnknownRequests"],
  tokens: ["core.allowances.usageTokens", "core.allowances.usageUnknownTokens"],
  images: ["core.allowances.usageImages", "core.allowances.usageUnknownImages"],
} as const;

/** "120 / 500 requests"; what is unknown is a dash. */
export function allowanceUsage({ kind, used, limit }: Allowance, money: Money): string {
  // Has to come before the check of the limit, since a percentage can be shown without one.
  if (kind === "percent") {
    return used === null ? "—" : translate("core.allowances.usagePercent", { percent: formatPercent(used) });
  }
  // This also covers a wallet, whose balance does not appear in this text.
  if (limit === null) return "—";
  if (kind === "usd") return `${used === null ? "—" : money(used)} / ${money(limit)}`;
  // Percent and USD have returned by now, so `kind` can just be one of the keys of `usageKeys`. A
  // new kind without an entry there would not compile.
  const [known, unknown] = usageKeys[kind];
  return used === null
    ? translate(unknown, { limit: formatCount(limit) })
    : translate(known, { used: formatCount(used), limit: formatCount(limit) });
}

/** Why new work can't start, and from when on it can. */
export function blockMessage({ allowance, reason }: AllowanceBlock, now: number, money: Money): string {
  // An empty wallet doesn't refill at a set time, so no reset is mentioned. An unknown balance is
  // shown as 0.
  if (reason === "wallet") {
    return translate("core.allowances.block.wallet", { amount: money(allowance.remaining ?? 0) });
  }
  // For other allowances this is false, and the note on credits falls out of the joined text.
  const isDailyLimit = allowance.enforcement === "hard" && allowance.period === "day";
  return sentences(
    usedUpText(allowance, money),
    resetSentence(allowance, now),
    isDailyLimit && translate("core.allowances.addingCreditsNote"),
  );
}

/**
 * Without `money` the text leaves out the amount, as in the alert for a full allowance. `word` is
 * part of the translation key: a hard daily limit of 1500 uses "limitWithLimit" when `money` is
 * given and "limit" when it is not.
 */
function usedUpText(allowance: Allowance, money?: Money): string {
  const name = allowanceName(allowance);
  const word = allowance.enforcement === "hard" ? "limit" : "quota";
  // A percentage is left without an amount even if it has a limit.
  if (!money || allowance.limit === null || allowance.kind === "percent") {
    return translate(`core.allowances.block.${word}`, { name });
  }
  const limit = formatAmount(allowance.limit, allowance.kind, money);
  return translate(`core.allowances.block.${word}WithLimit`, { name, limit });
}

/** `warnPercent` is the threshold that the person chose, not the measured share. */
export function alertMessage(
  { allowance, level }: AllowanceAlert,
  now: number,
  money: Money,
  warnPercent: number,
): string {
  const isOverflowing = allowance.enforcement === "overflow_to_wallet";
  // Comes first, because the wallet has texts of its own and neither a quota nor a reset to speak
  // of.
  if (isWalletAllowance(allowance)) {
    return level === "full"
      ? translate("core.allowances.alert.walletEmpty")
      : translate("core.allowances.alert.walletLow", { amount: money(allowance.remaining ?? 0) });
  }
  // Work goes on past an overflowing quota, so the person is told who pays before hearing when it
  // resets.
  if (level === "full") {
    return sentences(
      usedUpText(allowance),
      isOverflowing && translate("core.allowances.alert.overflowToWallet"),
      resetSentence(allowance, now),
    );
  }
  // The threshold stands beside the real numbers: with 80 chosen and 1300 of 1500 used, it reads
  // 80% and then "1,300 / 1,500 requests".
  const warning = translate(`core.allowances.alert.${isOverflowing ? "quotaWarn" : "limitWarn"}`, {
    percent: warnPercent,
    name: allowanceName(allowance),
    usage: allowanceUsage(allowance, money),
  });
  return sentences(warning, resetSentence(allowance, now));
}

/**
 * Passes on the empty string when there is no reset time, so that `sentences` can drop it.
 */
function resetSentence({ resetsAt }: Allowance, now: number): string {
  const when = resetText(resetsAt, now);
  return when && translate("core.allowances.resetsSentence", { when });
}

/**
 * Filtering first avoids doubled or trailing blanks where a part is missing.
 */
const sentences = (...parts: readonly (string | false)[]): string => parts.filter(Boolean).join(" ");
