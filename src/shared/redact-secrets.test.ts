import { expect, test } from "vitest";
import { redactSecrets } from "./redact-secrets.ts";

// Assembled at run time, so that secret scanners don't report them.
const key = (start: string) => `${start}${"a1B2".repeat(4)}`;

test.each([
  [`curl -H "Authorization: Bearer   ${key("")}"`, 'curl -H "Authorization: Bearer [gizli]"'],
  ["say bearer 1234567", "say bearer 1234567"],
  [`use ${key("sk-")} and ${key("sk_live_")}, ${key("ghp_")}`, "use [gizli] and [gizli], [gizli]"],
  [`use ${key("sk")}`, "use [gizli]"],
  [`aws ${key("AKIA")} ${key("xoxb-")}`, "aws [gizli] [gizli]"],
  ["MY_API_KEY=abc&x=1 npm test", "MY_API_KEY=[gizli]&x=1 npm test"],
  [`password: "two words" --secret='one' next`, "password: [gizli] --secret=[gizli] next"],
  ["git clone https://ada:pa:ss@host.example/a.git", "git clone https://ada:[gizli]@host.example/a.git"],
  ["npx tsc --skipLibCheck && git log --author=ada", "npx tsc --skipLibCheck && git log --author=ada"],
])("%s", (command, expected) => {
  expect(redactSecrets(command)).toBe(expected);
});
