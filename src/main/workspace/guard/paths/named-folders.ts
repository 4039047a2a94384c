/** The folders that a person names in a message. In auto mode the agent reads there without asking. */
import { resolve } from "node:path";
import { fullPath, type Place } from "../place.ts";
import { sensitivePaths } from "./guarded-paths.ts";

const maxFolders = 20;

const folder = "\\s*(?:klasör|folder)";
/** Behind the name comes the end, no letter, a word for "folder", or a Turkish case ending. */
const ending = `(?:$|\\P{L}|\\s*(?:klasör|folder|dizin)|['’]?(?:${[
  "de|da|te|ta|deki|daki|teki|taki|den|dan|ten|tan|i|ı|e|a|in|ın|ndeki|nde|ne|nü|ndaki",
]})(?!\\p{L}))`;

const homeFolders = [
  ["Downloads", `(?:[Dd]ownloads|DOWNLOADS|[İi]ndirilenler|İNDİRİLENLER|[İi]ndirmeler)${ending}`],
  ["Desktop", `(?:[Dd]esktop|[Mm]asaüstün?|[Mm]asa üstü)${ending}`],
  [
    "Documents",
    `(?:Documents|Belgeler(?!\\p{L}*\\s*(?:ekle|yaz|hazırla|oluştur))|(?:belgeler|documents)${folder})`,
  ],
  ["Pictures", `(?:Pictures|Resimler|(?:resimler|pictures)${folder})`],
  ["Movies", `(?:Movies|Filmler|(?:filmler|videolar|movies)${folder})`],
  ["Music", `(?:[Mm]üzik|MÜZİK|[Mm]usic|MUSIC)\\s*(?:[Kk]lasör|KLASÖR|[Ff]older|FOLDER)`],
].map(([name, words]) => ({ name, pattern: new RegExp(`(?<![\\p{L}/~.])${words}`, "u") }));

export function namedPathsFromText(message: string, place: Place): readonly string[] {
  const text = message.normalize("NFC");
  const runs = text.match(/(?<![\w/~.:])(?:~\/|\/(?:home|Users|Volumes|tmp|private)\/)[^\s'"`<>|]*/g) ?? [];
  // Without the marks that end a sentence.
  const written = runs.map((run) => fullPath(/^.*[^.,;:!?)\]]/.exec(run)?.[0] ?? run, place));
  const named = homeFolders.filter(({ pattern }) => pattern.test(text));
  const paths = [...written, ...named.map(({ name }) => `${place.home}/${name}`)].map((path) =>
    resolve(path),
  );
  const isSensitive = sensitivePaths(place);
  return [...new Set(paths)].filter((path) => !isSensitive({ path, isPattern: false })).slice(0, maxFolders);
}
