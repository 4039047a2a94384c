import { StringDecoder } from "node:string_decoder";
import type { SearchHit } from "../../../shared/projects/files.ts";
import type { FilePreferences, ShownFiles } from "../files/shown-files.ts";

interface Search {
  readonly project: string;
  readonly query: string;
  readonly prefs: FilePreferences;
  readonly shown: ShownFiles;
  readonly hits: HitCollector;
}

/** Searches and returns true, or returns false if this way of searching is not available here. */
export type SearchEngine = (search: Search) => Promise<boolean>;

const maxTextLength = 300;

/** Takes hits, or the output of a program that finds them, until there are enough. */
export class HitCollector {
  readonly all: SearchHit[] = [];
  /** Aborted as soon as there are enough. */
  private readonly enough = new AbortController();
  private readonly shown: ShownFiles;
  private readonly limit: number;
  private readonly decoder = new StringDecoder();
  private rest = "";
  /** Of a file's name that holds line breaks, the lines before the last one. */
  private nameStart = "";
  private lastFile = { path: "", isWanted: false };

  constructor(shown: ShownFiles, limit: number) {
    this.shown = shown;
    this.limit = limit;
  }

  get isFull(): boolean {
    return this.all.length >= this.limit;
  }

  get signal(): AbortSignal {
    return this.enough.signal;
  }

  add(path: string, line: number, text: string): void {
    if (this.isFull || !this.isWanted(path)) return;
    this.all.push({ path, line, text: text.slice(0, maxTextLength).replace(/\r$/, "") });
    if (this.isFull) this.enough.abort();
  }

  /** Lines of path, NUL, line number, another NUL or ":", and text. */
  addOutput(chunk: Buffer): void {
    if (this.isFull) return;
    const lines = (this.rest + this.decoder.write(chunk)).split("\n");
    this.rest = lines.pop() ?? "";
    for (const line of lines) this.addLine(line);
  }

  private addLine(line: string): void {
    const [start, end, number] = /^([^\0]*)\0(\d+)[:\0]/.exec(line) ?? [];
    if (start === undefined || end === undefined) {
      this.nameStart += `${line}\n`;
      return;
    }
    // Ripgrep also reports skipped files, but only real hits begin with the folder.
    const path = end.startsWith("./") ? end.slice(2) : (this.nameStart + end).replace(/^\.\//, "");
    this.nameStart = "";
    this.add(path, Number(number), line.slice(start.length));
  }

  /** The hits of one file follow each other. */
  private isWanted(path: string): boolean {
    if (this.lastFile.path !== path) {
      this.lastFile = { path, isWanted: !this.shown.isExcluded(path) && !this.shown.isPrivate(path) };
    }
    return this.lastFile.isWanted;
  }
}
