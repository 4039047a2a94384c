/*
 * Pins down which commands the parser finds in shell text, and in which order. One table compares
 * short texts with the exact commands expected; a second feeds it huge, mostly unclosed input,
 * where only getting an answer counts.
 */
import { expect, test } from "vitest";
import { shellCommands } from "./shell-commands.ts";

/**
 * Redirects come after the words wherever they stood, and ">>" shows as ">". Word borders are
 * lost: `a 'b c'` gives "a b c".
 */
const commandsIn = (text: string) =>
  shellCommands(text).map(({ words, redirects }) =>
    [
      ...words.map((word) => word.text),
      ...redirects.map(({ writes, target }) => `${writes ? ">" : "<"}${target.text}`),
    ].join(" "),
  );

// Order matters: a command in "$(…)" ends before the one around it, so it comes first, while
// backquoted text is parsed after the whole pass, which puts "c" last in the `c` row.
test.each<[string, readonly string[]]>([
  ["a b; c && d | e & f", ["a b", "c", "d", "e", "f"]],
  ["a 'b c' \"d $E\" f\\ g h''i", ["a b c d ${E} f g hi"]],
  ["a >b 2>>c <d &>e >|f 2>&1 >&2 <&-", ["a >b >c <d >e >f"]],
  ["a # it's\nb", ["a", "b"]],
  ["a#b", ["a#b"]],
  ["(a; (b)) c", ["a", "b", "c"]],
  ['a $(b `c`) "$(d)"', ["b $()", "d", "a $() $()", "c"]],
  ["a <(b) >(c)", ["b", "c", "a $() $()"]],
  ["a\\\n b", ["a b"]],
  ["a {b,c{d,e}} f{1..3} {} {g}", ["a b cd b ce f1 f2 f3 {} {g}"]],
  ["a $'\\x2eenv' $'it\\'s' $\"b\"", ["a .env it's b"]],
  [`a \${B:-c} \${D# } e; f`, ["c", `a \${B:-c} \${D# } e`, "f"]],
  ["cat <<E\nit's $(a)\nE\nb", ["cat", "a", "b"]],
  ["cat <<'E'\n$(a)\nE\nb", ["cat", "b"]],
  ["cat <<-E\n\tx\n\tE\nb", ["cat", "b"]],
  // A joined line can end a here-document.
  ["cat <<EF\nE\\\nF\na\nEF", ["cat", "a", "EF"]],
  ["a $((1<<2))\nb\n2", ["2", "a $()", "b", "2"]],
  ["((1<<2))\nb\n2", ["2", "b", "2"]],
  ['"$(case x in x) a;; esac)"', ["case x in x", "a", "esac", "$()"]],
  ["sh -c 'a b; c'", ["sh -c a b; c", "a b", "c"]],
  ["sudo bash <<E\na b\nE", ["sudo bash", "a b"]],
  ["echo 'a b' | /bin/sh", ["echo a b", "/bin/sh", "a b"]],
  ["echo 'a b'", ["echo a b"]],
  ["ls .e(nv)", ["nv", "ls .e*"]],
  ["f() { a; }", ["f", "{ a", "}"]],
  ["function f { a; }", ["function f", "{ a", "}"]],
  ["a 'b", ["a b"]],
  ["", []],
])("%s runs %j", (text, expected) => {
  expect(commandsIn(text)).toEqual(expected);
});

test.each([
  "$(",
  "((",
  "*(D)",
  "sed 's/[",
  "(cd a; ",
  "`\\`",
  "${a:-",
  "{a,b}",
  "sh -c '",
  "x <<E\n$(",
  "'",
  '"$(',
  "case a in ",
  "\\",
])("any number of %j can be read", (part) => {
  // Any list passes; a stack overflow or a timeout fails.
  expect(shellCommands(part.repeat(20_000))).toBeDefined();
});
