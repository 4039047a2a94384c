/*
 * Takes pictures by running screencapture into a new file and reading that file back. A screenshot
 * covers the main display and comes with its size in points, since input uses points and not
 * pixels. A region is selected by the person, and its file goes to the trash once it is read. When
 * no picture comes out, the access state and the program's error text decide between a missing
 * permission and a cancelled selection.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../../shared/errors.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import { pictureSize } from "../../screen/pictures.ts";
import { type ComputerSystem, regionTimeoutMs } from "../computer-system.ts";
import type { ProcessResult, RunProcess } from "../run-process.ts";
import { runAutomation } from "./automation.ts";
import type { MacPrivacy, MediaAccess } from "./privacy.ts";
import { readScreenSize } from "./programs.ts";

export interface MacCaptureParts {
  readonly run: RunProcess;
  readonly privacy: MacPrivacy;
  readonly screensDir: () => Promise<string>;
  trash(path: string): Promise<void>;
}

/** Pictures through the program screencapture. Screenshots stay in the screens folder, regions don't. */
export function createMacCapture(
  parts: MacCaptureParts,
): Pick<ComputerSystem, "captureScreen" | "captureRegion"> {
  const { run, privacy, screensDir, trash } = parts;
  const newFile = async (prefix: string) => {
    // Colons and dots in the time become hyphens: 10:15:30.250Z turns into 10-15-30-250Z.
    return join(await screensDir(), `${prefix}-${new Date().toISOString().replace(/[:.]/g, "-")}.png`);
  };
  return {
    async captureScreen() {
      const file = await newFile("ekran");
      // `-m` limits the picture to the main display, which is why the area below starts at 0, 0.
      const { code, stderr } = await run("screencapture", ["-x", "-C", "-m", "-t", "png", file], {
        timeoutMs: 20_000,
      });
      const picture = code === 0 ? await readIfThere(file) : undefined;
      if (!picture) {
        const detail = stderr || translate("core.computer.screenshotFailed");
        throw new Error(translate("core.computer.screenRecordingRequired", { detail }));
      }
      const asking = runAutomation(run, readScreenSize, undefined, { timeoutMs: 10_000, fallback: "" });
      // If the size can't be read, a picture of 2880 by 1800 pixels counts as 1440 by 900 points.
      const size = await asking.catch(async () => {
        // Most Macs have two pixels for each point.
        const { width, height } = await pictureSize(picture);
        return { width: width / 2, height: height / 2 };
      });
      return { picture, area: { x: 0, y: 0, ...size } };
    },

    async captureRegion(whileSelecting) {
      // Checked first, so that nobody selects a region in vain. States other than a refusal go on
      // to the selection.
      if (isRefused(await privacy.screenAccess(false))) return { permissionNeeded: true };
      const file = await newFile("alan-secimi");
      const result = await whileSelecting(() =>
        run("screencapture", ["-i", "-x", "-t", "png", file], { timeoutMs: regionTimeoutMs }),
      );
      // Read whatever the exit code was, because a missing file is the sign that nothing was
      // captured.
      const picture = await readIfThere(file);
      if (!picture) {
        return lacksPermission(result, await privacy.screenAccess(false))
          ? { permissionNeeded: true }
          : { cancelled: true };
      }
      // Comes before the check of the exit code, so a failed run leaves no file either. If the
      // trash fails, the picture is still returned.
      await trash(file).catch((error: unknown) => console.error("A screen region stays on the disk.", error));
      if (result.code !== 0) throw new Error(result.stderr || translate("core.screenCapture.captureFailed"));
      return { picture };
    },
  };
}

const isRefused = (access: MediaAccess) => access === "denied" || access === "restricted";

/**
 * The error text counts too, as the access state alone may not show a refusal.
 */
const lacksPermission = ({ stderr }: ProcessResult, access: MediaAccess) =>
  isRefused(access) || /could not create image|not authorized|screen recording|permission/i.test(stderr);

const readIfThere = (file: string) =>
  readFile(file).catch((error: unknown) => {
    // Only a missing file means "no picture"; other read errors are passed on.
    if (errorCode(error) !== "ENOENT") throw error;
    return undefined;
  });
