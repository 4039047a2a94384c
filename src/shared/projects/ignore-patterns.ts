/** The files that an agent never sees unless the person says otherwise. */
export const defaultIgnorePatterns: readonly string[] = [
  ".env*",
  "*.pem",
  "*.key",
  "id_rsa*",
  ".npmrc",
  ".netrc",
  "secrets/",
];
