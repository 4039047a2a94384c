import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "../../shared/node/write-file.ts";

const maxLines = 50;

/** How long each step of a start took, so that a slow one can be found later. */
export class StartupLog {
  private readonly marks: string[] = [];

  get markCount(): number {
    return this.marks.length;
  }

  mark(name: string): void {
    this.marks.push(`${name}=${process.uptime().toFixed(2)}s`);
  }

  /** Appends a line with all marks. A failure to write is ignored. */
  async write(logsFolder: string): Promise<void> {
    const path = join(logsFolder, "startup.log");
    try {
      await mkdir(logsFolder, { recursive: true, mode: 0o700 });
      const earlier = await readFile(path, "utf8").catch(() => "");
      const lines = earlier.split("\n").filter((line) => line.trim() !== "");
      const line = `${new Date().toISOString()} ${this.marks.join(" · ")}`;
      await writeFileAtomic(path, `${[...lines.slice(1 - maxLines), line].join("\n")}\n`);
    } catch {}
  }
}
