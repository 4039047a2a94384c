import { createHash, randomBytes } from "node:crypto";

/** What the application asks for when it sends a person to the sign-in page. */
interface SignInRequest {
  readonly port: string;
  readonly state: string;
  readonly challenge: string;
  readonly device: string;
}

/** People who sign in on the gateway's page, and the keys that their computers got for it. */
export class SignIns {
  private readonly codes = new Map<string, string>();
  private readonly keys = new Set<string>();

  isKey(key: string): boolean {
    return this.keys.has(key);
  }

  /** True when the key was one of these and now no longer works. */
  revoke(key: string): boolean {
    return this.keys.delete(key);
  }

  /** The page in which the person agrees or declines. */
  page(query: URLSearchParams): string {
    const { port, state, challenge, device } = readRequest(query);
    const fields = Object.entries({ port, state, challenge, device });
    const inputs = fields.map(
      ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
    );
    const title = query.get("signup") === "1" ? "Create an account" : "Sign in";
    return page(
      title,
      `<p>Connect Tavrino on <b>${escapeHtml(device)}</b> to the account of Ada Lovelace?</p>
      <form method="post">${inputs.join("")}
        <button name="answer" value="yes">Connect</button>
        <button name="answer" value="no">Not now</button>
      </form>`,
    );
  }

  /** Where the browser goes after the person has answered. */
  answer(form: URLSearchParams): string {
    const { port, state, challenge } = readRequest(form);
    const query = new URLSearchParams({ state });
    if (form.get("answer") === "yes") {
      const code = randomBytes(24).toString("base64url");
      this.codes.set(code, challenge);
      query.set("code", code);
    }
    return `http://127.0.0.1:${port}/callback?${query}`;
  }

  /** A code works once, and only with the PKCE verifier that matches its challenge. */
  exchange(code: string, verifier: string): string | undefined {
    const challenge = this.codes.get(code);
    this.codes.delete(code);
    if (challenge !== createHash("sha256").update(verifier).digest("base64url")) return undefined;
    const key = `desktop-${randomBytes(16).toString("hex")}`;
    this.keys.add(key);
    return key;
  }
}

function readRequest(query: URLSearchParams): SignInRequest {
  const read = (name: string) => query.get(name) ?? "";
  const port = String(Number.parseInt(read("port"), 10) || 0);
  return { port, state: read("state"), challenge: read("challenge"), device: read("device") };
}

export const page = (title: string, content: string) => `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <title>${escapeHtml(title)}</title>
  <style>body { font: 16px sans-serif; max-width: 30em; margin: 4em auto } button { font: inherit }</style>
  <h1>${escapeHtml(title)}</h1>
  ${content}
</html>`;

const entities: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (character) => entities[character] ?? character);
