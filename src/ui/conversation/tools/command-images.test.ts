/*
 * Checks which paths in a command count as pictures it made. Each row gives a command, its output
 * and the expected paths in order.
 */
import { expect, test } from "vitest";
import { imagesFromCommand } from "./command-images.ts";

test.each([
  ["a plotting call", "python -c \"plt.savefig('out/chart.png')\"", "", ["out/chart.png"]],
  ["a program that writes pictures", "magick a.svg b.png", "", ["a.svg", "b.png"]],
  ["an output option", "tool -o ./chart.webp", "", ["./chart.webp"]],
  ["a redirection", "cat x > chart.gif", "", ["chart.gif"]],
  ["a picture that is only mentioned", "git add logo.png", "", []],
  ["a picture that the output names", "node draw.js logo.png", "wrote logo.png", ["logo.png"]],
  ["each picture once", "magick x.png x.png", "", ["x.png"]],
  ["a name that only begins like a picture", "magick x.pngs", "", []],
])("%s", (_, command, output, expected) => {
  // `logo.png` appears in two rows without a writing program, and counts only where the output
  // names it.
  expect(imagesFromCommand(command, output)).toEqual(expected);
});
