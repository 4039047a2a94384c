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
  [
    "x --db-password 'two words' -token one --token two",
    "x --db-password [gizli] -token [gizli] --token [gizli]",
  ],
  ["x --password --token-file a --secret; ls", "x --password --token-file a --secret; ls"],
  [
    "mysql -u root -pone shop && mysqldump -p'two' shop",
    "mysql -u root -p[gizli] shop && mysqldump -p[gizli] shop",
  ],
  ["mysql -P3306 -p shop; mkdir -pv a", "mysql -P3306 -p shop; mkdir -pv a"],
  [
    "sshpass -p one ssh a; docker login -u me -p two",
    "sshpass -p [gizli] ssh a; docker login -u me -p [gizli]",
  ],
  [
    "docker login a.example && mkdir -p b\ndocker login\nmkdir -p b",
    "docker login a.example && mkdir -p b\ndocker login\nmkdir -p b",
  ],
  ["curl 'https://a.example/?b&c' \\\n -u me:one", "curl 'https://a.example/?b&c' \\\n -u me:[gizli]"],
  ['curl -su "me:one" a && curl --user=me:two b', 'curl -su "me:[gizli]" a && curl --user=me:[gizli] b'],
  ["curl -u me a.example; docker run -u 1000:1000 b", "curl -u me a.example; docker run -u 1000:1000 b"],
  ["npx tsc --skipLibCheck && git log --author=ada", "npx tsc --skipLibCheck && git log --author=ada"],
])("%s", (command, expected) => {
  expect(redactSecrets(command)).toBe(expected);
});

test("a long text is read in a time that grows only with its length", () => {
  for (const word of ["curl -u ", "mysql ", "--password", "sshpass -p", "login &", "//a:"]) {
    redactSecrets(word.repeat(100_000 / word.length));
  }
});
