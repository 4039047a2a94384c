import { expect, test } from "vitest";
import type { Account, Allowance } from "../../../shared/account/account.ts";
import { type AllowanceScope, shownAllowances } from "./shown-allowances.ts";

const allowance = (kind: Allowance["kind"], period: Allowance["period"], limit: number | null = 10) => ({
  id: `${period} ${kind}`,
  kind,
  period,
  limit,
});
const account = {
  allowances: [
    allowance("requests", "day"),
    allowance("tokens", "minute"),
    allowance("usd", "none", null),
    allowance("images", "month"),
    allowance("percent", "month"),
  ],
} as unknown as Account;

test.each<[AllowanceScope | undefined, readonly string[]]>([
  [undefined, ["month percent", "month images", "day requests", "minute tokens", "none usd"]],
  ["plan", ["month percent", "month images", "none usd"]],
  ["wallet", ["none usd"]],
  ["api", ["day requests", "minute tokens"]],
])("for %s the account shows %j", (scope, ids) => {
  expect(shownAllowances(account, scope).map(({ id }) => id)).toEqual(ids);
});
