import { join } from "node:path";

export interface CodexRelease {
  readonly version: string;
  /** Of the archive, below the address of the package registry. */
  readonly path: string;
  /** "sha512-" and the archive's digest in base64. */
  readonly integrity: string;
}

const version = "0.172.0";

/** As `npm view @openai/codex@VERSION-PLATFORM dist.integrity` prints them. */
const integrities: Readonly<Record<string, string>> = {
  "darwin-arm64":
    "sha512-B239wE7pGeOmjylfqLymDIwuL4QgQR7pQZc5phHpZ3t8UVkno9AS3dNPEprm7AzZHw3kf2I6Uf+uOFfjGegELQ==",
  "darwin-x64":
    "sha512-hrL9NQwH9E0WqK8Yofqe6fipE1XDSXx/C2fwSOagXdTRcjYXOrfQ9fSCKaKZXr/xm43ATdsRSjGGAn8IJhGmhA==",
  "win32-x64":
    "sha512-48pULjlTwpBZ/TfbOnpnmloHaTQAYELbaiKHEX7qmrtLFIcnPigaNN3omyetPdAuvrRXrmNFRlKfvQme19ZmRA==",
  "win32-arm64":
    "sha512-lO+hS8rLV3xS5ZZZCBVfPTAqpI1VENId12qhzZ1jNPUBSzKQBOGKs+GHNplak1RHXXXpgK9UHkPQ3A2IvQ8lJg==",
};

const targetTriples: Readonly<Record<string, string>> = {
  "darwin-arm64": "aarch64-apple-darwin",
  "darwin-x64": "x86_64-apple-darwin",
  "linux-arm64": "aarch64-unknown-linux-musl",
  "linux-x64": "x86_64-unknown-linux-musl",
  "win32-arm64": "aarch64-pc-windows-msvc",
  "win32-x64": "x86_64-pc-windows-msvc",
};

export const platformKey = `${process.platform}-${process.arch}`;

/** Undefined where the application doesn't download Codex. */
export function codexReleaseFor(key: string): CodexRelease | undefined {
  const integrity = integrities[key];
  return integrity ? { version, path: `@openai/codex/-/codex-${version}-${key}.tgz`, integrity } : undefined;
}

/** The program within the package of a platform. */
export function codexProgramIn(packageFolder: string): string {
  const name = process.platform === "win32" ? "codex.exe" : "codex";
  return join(packageFolder, "vendor", targetTriples[platformKey] ?? platformKey, "bin", name);
}
