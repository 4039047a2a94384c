import { randomBytes } from "node:crypto";
import { createReadStream } from "node:fs";
import { parse } from "node:path";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SshClient } from "./ssh-client.ts";

export interface Attachment {
  /** Where it lies on this computer. */
  readonly path: string;
  readonly name: string;
  readonly size: number;
}

const attachmentsFolder = ".orvane/attachments";

/** Recordings are large and lines may be slow. */
const timeoutMs = 3_600_000;

/**
 * Folder, temporary name, size, and the file's name in two parts. A connection that breaks off looks to the
 * server like the end of the file. Where the same file is there already, it is taken; another one keeps its name.
 */
const script = `cd -- "$1" || exit 1
for d in .orvane ${attachmentsFolder}; do
  if [ -L "$d" ]; then echo "$d is a link." >&2; exit 1; fi
  [ -d "$d" ] || mkdir "$d" || exit 1
done
cd ${attachmentsFolder} || exit 1
[ -e .gitignore ] || echo '*' > .gitignore
if ! cat > "$2" || [ "$(wc -c < "$2")" -ne "$3" ]; then
  rm -f "$2"
  echo "The file arrived incomplete." >&2
  exit 1
fi
n=1
f=./$4$5
while [ -e "$f" ] || [ -L "$f" ]; do
  if [ ! -L "$f" ] && cmp -s "$2" "$f"; then
    rm -f "$2"
    printf %s "$f"
    exit
  fi
  n=$((n + 1))
  f=./$4-$n$5
done
mv "$2" "$f" && printf %s "$f"`;

export async function addAttachment(
  client: SshClient,
  connection: SshConnection,
  folder: string,
  { path, name, size }: Attachment,
  signal?: AbortSignal,
): Promise<string> {
  const temporary = `./.${randomBytes(8).toString("hex")}.orvane-tmp`;
  const { name: stem, ext } = parse(name);
  const { code, stdout, stderr } = await client.runScript(
    connection,
    script,
    [folder, temporary, String(size), stem, ext],
    { input: createReadStream(path), signal, timeoutMs },
  );
  if (code !== 0) {
    const detail = stderr.trim().slice(0, 300);
    throw new Error(translate("core.ssh.errors.writeFailed", { path: name, detail }));
  }
  return `${attachmentsFolder}/${stdout.toString().slice("./".length)}`;
}
