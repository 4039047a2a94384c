import { randomBytes } from "node:crypto";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { sideBySide } from "../../../shared/side-by-side.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { RemoteResult, SshClient } from "./ssh-client.ts";

export interface RemoteChange {
  /** Absolute. */
  readonly path: string;
  /** Undefined removes the file. */
  readonly content: Uint8Array | undefined;
  /** The file was moved from here, and keeps its mode. */
  readonly movedFrom?: string;
}

const readMs = 60_000;
const writeMs = 120_000;
/** A short timeout, because the server may be gone. */
const discardMs = 10_000;
const missing = 3;

const readScript = `[ -e "$1" ] || exit ${missing}
cat -- "$1"`;

/** A link stays, and the file that it leads to is changed. "$t" is a place beside that file. */
const locate = `locate() {
  f=$1 n=0
  while [ -L "$f" ]; do
    n=$((n + 1))
    if [ $n -gt 40 ]; then echo "Too many levels of symbolic links" >&2; return 1; fi
    l=$(readlink -- "$f") || return 1
    case $l in /*) f=$l;; *) f=$(dirname -- "$f")/$l;; esac
  done
  t=$(dirname -- "$f")/$2
}`;

/**
 * Path, temporary name, size, and the file whose mode and owner are taken over. A connection that breaks off
 * looks to the server like the end of the file. Messages then reach nobody, and must not end the script.
 */
const uploadScript = `trap "" PIPE
${locate}
locate "$1" "$2" && mkdir -p -- "$(dirname -- "$f")" || exit 1
if [ -e "$4" ]; then cp -p -- "$4" "$t" || exit 1; fi
if cat > "$t"; then
  [ "$(wc -c < "$t")" -eq "$3" ] && exit 0
  echo "The file arrived incomplete." >&2
fi
rm -f -- "$t"
exit 1`;

/** Pairs of path and temporary name, "--", and the files to remove. */
const placeScript = `${locate}
while [ "$1" != -- ]; do
  locate "$1" "$2" && mv -f -- "$t" "$f" || exit 1
  shift 2
done
shift
[ $# -eq 0 ] || rm -f -- "$@"`;

const discardScript = `${locate}
while [ $# -gt 0 ]; do locate "$1" "$2" && rm -f -- "$t"; shift 2; done`;

/** Whole files of a server. */
export class RemoteFiles {
  private readonly client: SshClient;
  private readonly connection: SshConnection;

  constructor(client: SshClient, connection: SshConnection) {
    this.client = client;
    this.connection = connection;
  }

  /** Returns undefined if there is no such file. */
  async read(path: string, signal: AbortSignal): Promise<Buffer | undefined> {
    const result = await this.run(readScript, [path], { signal, timeoutMs: readMs });
    if (result.code === missing) return undefined;
    // A part of a file must never be taken for all of it.
    if (result.code !== 0 || result.ended !== "exit") {
      throw new Error(translate("core.ssh.errors.readFailed", { path }));
    }
    return result.stdout;
  }

  /** Uploads all files first, and moves them into place only when all have arrived. */
  async change(changes: readonly RemoteChange[], signal: AbortSignal): Promise<void> {
    const uploaded: string[] = [];
    try {
      await sideBySide(changes, async ({ path, content, movedFrom = path }) => {
        if (!content) return;
        const temporary = `.${randomBytes(8).toString("hex")}.orvane-tmp`;
        uploaded.push(path, temporary);
        const values = [path, temporary, String(content.length), movedFrom];
        const options = { signal, timeoutMs: writeMs, input: content };
        requireSuccess(path, await this.run(uploadScript, values, options));
      });
    } catch (error) {
      await this.run(discardScript, uploaded, { timeoutMs: discardMs }).catch(() => {});
      throw error;
    }
    const removed = changes.filter(({ content }) => !content).map(({ path }) => path);
    // From here on the change can't be aborted.
    const result = await this.run(placeScript, [...uploaded, "--", ...removed], { timeoutMs: writeMs });
    requireSuccess(changes.map(({ path }) => path).join(", "), result);
  }

  private run(
    script: string,
    values: readonly string[],
    options: { signal?: AbortSignal; timeoutMs: number; input?: Uint8Array },
  ): Promise<RemoteResult> {
    return this.client.runScript(this.connection, script, values, options);
  }
}

function requireSuccess(path: string, { code, stderr }: RemoteResult): void {
  if (code === 0) return;
  throw new Error(translate("core.ssh.errors.writeFailed", { path, detail: stderr.trim().slice(0, 300) }));
}
