const marker = "[gizli]";

const tokenStarts = [
  // Many words begin with these, such as skipLibCheck. Without a separator only what holds a digit is a key.
  "(?:sk|pk|rk)(?:[-_]|(?=[A-Za-z_-]*\\d))",
  "(?:ghp|gho|ghs|github_pat|glpat|xox[abposr]|AKIA|ASIA)[-_]?",
].join("|");

const keyNames = "api[_-]?key|token|secret|password|passwd|pwd";
const value = `(?:"[^"]*"|'[^']*'|[^\\s&;|]+)`;

/** The program's name and what stands between it and the option, in the same command. */
const after = (program: string): string =>
  `(?<![\\w-])(?:${program})(?![\\w-])(?:\\\\\\r?\\n|&(?!&)|[^;|&\\n]){0,500}?\\s`;

const secrets: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\b(bearer|token|basic)\s+[\w.~+/=-]{8,}/gi, `$1 ${marker}`],
  [new RegExp(`\\b(?:${tokenStarts})[\\w-]{8,}`, "g"), marker],
  [new RegExp(`((?:${keyNames}|auth)\\s*[=:]\\s*)${value}`, "gi"), `$1${marker}`],
  // "--db-password x"; another option behind it means that the program asks for the password.
  [new RegExp(`((?<![\\w-])--?[\\w-]{0,50}(?:${keyNames})\\s+)(?!-)${value}`, "gi"), `$1${marker}`],
  // With a blank behind "-p", these ask for the password.
  [new RegExp(`(${after("(?:mysql|mariadb)[\\w-]*")}-p)${value}`, "g"), `$1${marker}`],
  [new RegExp(`(${after("sshpass|login")}-p\\s*)${value}`, "g"), `$1${marker}`],
  [
    new RegExp(
      `(${after("curl")}(?:-[a-zA-Z]*[uU]\\s*|--(?:proxy-)?user[\\s=]+)["']?[^\\s:"']{0,256}:)[^\\s"']+`,
      "g",
    ),
    `$1${marker}`,
  ],
  [/(\/\/[^\s/:@]{1,256}:)[^\s/@]{1,512}@/g, `$1${marker}@`],
];

/**
 * The text without what looks like a credential, for logs and notices. Cut it afterwards, not before: half a
 * key is no longer recognised.
 */
export function redactSecrets(text: string): string {
  return secrets.reduce((redacted, [pattern, replacement]) => redacted.replace(pattern, replacement), text);
}
