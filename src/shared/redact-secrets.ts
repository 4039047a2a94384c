const marker = "[gizli]";

const tokenStarts = [
  // Many words begin with these, such as skipLibCheck. Without a separator only what holds a digit is a key.
  "(?:sk|pk|rk)(?:[-_]|(?=[A-Za-z_-]*\\d))",
  "(?:ghp|gho|ghs|github_pat|glpat|xox[abposr]|AKIA|ASIA)[-_]?",
].join("|");

const secrets: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\b(bearer|token|basic)\s+[\w.~+/=-]{8,}/gi, `$1 ${marker}`],
  [new RegExp(`\\b(?:${tokenStarts})[\\w-]{8,}`, "g"), marker],
  [
    /((?:api[_-]?key|token|secret|password|passwd|pwd|auth)\s*[=:]\s*)(?:"[^"]*"|'[^']*'|[^\s&;|]+)/gi,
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
