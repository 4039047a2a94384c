/*
 * Drives the pixel tools through openServices, which supplies a fake desktop, and checks both the
 * answers and what reached the screen. use runs a tool by name and act runs the action tool;
 * screen.requests records the input that was sent. The hook screen.meanwhile changes the desktop
 * in the middle of a request, which is how the races with focus, windows and Stop are staged. Most
 * expected texts are compared literally, so a changed message has to be changed here as well.
 */
import { expect, test } from "vitest";
import { openServices } from "../testing/open-services.ts";

/**
 * Actions with coordinates are refused until a picture exists, so tests that are not about this
 * start here.
 */
async function afterScreenshot() {
  const services = await openServices({ platform: "linux" });
  await services.use("computer_screenshot");
  return services;
}

// The mapping is checked through the pointer requests, since the answer repeats only the picture's
// own coordinates.
test("a screenshot is scaled for the model, and its pixels lead back to the main display", async () => {
  const { use, act, screen } = await openServices({ platform: "linux" });
  await expect(act({ action: "move", x: 1, y: 1 })).rejects.toThrow("Önce computer_screenshot");
  expect(await use("computer_screenshot")).toMatchObject([
    { text: "Ekran\nEkran görüntüsü 1366×768. Koordinatları bu görüntüye göre verin." },
    { type: "image", mediaType: "image/jpeg" },
  ]);
  // Asks for the picture explicitly; the other act calls in these tests come back as plain text.
  expect(await act({ action: "move", x: 100, y: 50.3, screenshot: true })).toMatchObject([
    { text: expect.stringMatching(/^Fare \(100, 50.3\) noktasına taşındı.\nEkran görüntüsü/) },
    { type: "image" },
  ]);
  await act({ action: "move", x: 1366, y: 768 });
  // The picture is half the display's size, and the display starts at x 1000. So (100, 50.3)
  // becomes 1000 + 200 = 1200 and 100.6, rounded to 101. The far corner (1366, 768) would give
  // (3732, 1536), one past the last pixel, and is held at (3731, 1535).
  expect(screen.requests).toMatchObject([[{ x: 1200, y: 101 }], [{ x: 3731, y: 1535 }]]);
});

test("results and refusals of actions", async () => {
  const { act, screen } = await afterScreenshot();
  // Row 769 is the first one refused, as the test above accepts 768. The chord "ctrl+a, hyper+a"
  // has a valid first part on purpose.
  const refusals: [object, string][] = [
    [{}, 'Bilinmeyen işlem "".'],
    [{ action: "click", x: 1 }, "click için x ve y gerekli."],
    [{ action: "click", x: 1, y: 769 }, "Koordinat görüntünün dışında (görüntü 1366×768)."],
    [{ action: "drag", x: 1, y: 1 }, "drag için to_x ve to_y gerekli."],
    [{ action: "type" }, "type için text gerekli."],
    [{ action: "key", keys: " , " }, "key için keys gerekli"],
    [{ action: "key", keys: "ctrl+a, hyper+a" }, 'Unknown modifier "hyper". Use ctrl, shift, alt or win.'],
    [{ action: "key", keys: "a+b" }, 'Unknown modifier "a"'],
    [{ action: "key", keys: "f13" }, 'Unknown key "f13"'],
  ];
  for (const [input, text] of refusals) await expect(act(input)).rejects.toThrow(text);
  // No refusal may leave a trace, which proves that ctrl+a was not pressed before hyper+a was
  // found wrong.
  expect(screen.requests).toEqual([]);

  const results: [object, string][] = [
    [{ action: "right_click", x: 1, y: 2 }, "Sağ tıklandı (1, 2)."],
    [{ action: "drag", x: 1, y: 2, to_x: 3, to_y: 4 }, "Sürüklendi (1, 2) → (3, 4)."],
    [{ action: "scroll", amount: 0 }, "Kaydırıldı: down 1 satır."],
    [{ action: "scroll", direction: "left", amount: 100 }, "Kaydırıldı: left 50 satır."],
    [{ action: "type", text: "hi" }, "2 karakter yazıldı."],
    [
      { action: "type", text: "a".repeat(6000) },
      "5000 karakter yazıldı (pano ile; panonun önceki içeriği geri yüklendi).",
    ],
    [{ action: "key", keys: "cmd+s,,return" }, "Basıldı: cmd+s, return."],
    [{ action: "key", keys: "a,".repeat(25) }, `Basıldı: ${"a, ".repeat(19)}a.`],
    [{ action: "wait", seconds: 0 }, "0.1 sn beklendi."],
  ];
  for (const [input, text] of results) expect(await act(input)).toBe(text);
});

test("the pointer stays away from our windows, and from the menu bar while that is ours", async () => {
  const { act, desktop } = await afterScreenshot();
  // The window starts at screen x 1206, yet picture x 100, which is screen x 1200, is still
  // refused. x 99.5 becomes 1199 and passes, so the guard keeps a margin of a few pixels around
  // the window.
  desktop.ownWindows.areas = [{ x: 1206, y: 100, width: 100, height: 100 }];
  const refusal = "Bu nokta Tavrino'in kendi penceresinde.";
  await expect(act({ action: "click", x: 100, y: 60 })).rejects.toThrow(refusal);
  await expect(act({ action: "drag", x: 1, y: 1, to_x: 120, to_y: 60 })).rejects.toThrow(refusal);
  expect(await act({ action: "click", x: 99.5, y: 60 })).toContain("Tıklandı");

  // The work area starts at y 24, and picture point (5, 5) lies at screen y 10, in the bar above
  // it. The same click passes while another app has the focus and is refused once ours has it.
  desktop.screen.workAreaNear = async () => ({ x: 1000, y: 24, width: 2732, height: 1512 });
  expect(await act({ action: "click", x: 5, y: 5 })).toContain("Tıklandı");
  desktop.ownWindows.isFocused = true;
  await expect(act({ action: "click", x: 5, y: 5 })).rejects.toThrow(refusal);
});

// Approval lets the guard hide our windows but does not let keys reach them. While the focus stays
// with us even the approved call is refused.
test("no key goes to our windows, also not after a chord that switches to one", async () => {
  const { act, desktop, screen } = await afterScreenshot();
  const { ownWindows } = desktop;
  const refusal = "Tavrino şu an öndeki uygulama";
  // Runs while alt+tab is being sent, as if that chord had switched to our window. The check
  // before return must catch it.
  screen.meanwhile = () => {
    ownWindows.isFocused = true;
  };
  await expect(act({ action: "key", keys: "alt+tab, return" })).rejects.toThrow(refusal);
  await expect(act({ action: "type", text: "y" })).rejects.toThrow(refusal);
  await expect(act({ action: "type", text: "y" }, { toolCallId: "approved" })).rejects.toThrow(refusal);
  // Only alt+tab got through; return and both typed texts were stopped.
  expect(screen.requests).toHaveLength(1);

  // The guard first hears that we have the keyboard and then, after hiding, that we do not. The
  // approved call may go on, and its answer says that the app was hidden.
  const focusAnswers = [true, false];
  ownWindows.hasKeyboard = async () => focusAnswers.shift() ?? false;
  expect(await act({ action: "type", text: "y" }, { toolCallId: "approved" })).toBe(
    "1 karakter yazıldı. Tavrino, tuşların arkadaki uygulamaya gitmesi için gizlendi.",
  );
});

test("a window of ours that appears ends an action, and never gets into a picture", async () => {
  const { use, act, desktop, screen } = await afterScreenshot();
  // The window appears during the first chord, so return is never sent.
  screen.meanwhile = () => desktop.ownWindows.show();
  await expect(act({ action: "key", keys: "a, return" })).rejects.toThrow("işlem yarıda kesildi");
  expect(screen.requests).toHaveLength(1);

  const wasShowing: boolean[] = [];
  screen.meanwhile = () => {
    if (wasShowing.length === 0) desktop.ownWindows.show();
    wasShowing.push(desktop.ownWindows.areShowing);
  };
  await use("computer_screenshot");
  // Two pictures were taken: the first while the window was showing, the second after it had been
  // hidden again.
  expect(wasShowing).toEqual([true, false]);
});

// An open approval holds back hiding, and so the screenshot too. Aborting a waiting call must end
// it at once and leave the windows showing; the other call goes on when the approval ends.
test("while another task waits for the person's answer, our windows stay in place", async () => {
  const { use, desktop, approvals } = await afterScreenshot();
  approvals.begin("one");
  desktop.ownWindows.show();
  // Not awaited yet, because it cannot finish before approvals.end.
  const shot = use("computer_screenshot");
  const stop = new AbortController();
  // The expectation is attached before the abort, so the rejection is already handled when it
  // comes.
  const stopped = expect(use("computer_screenshot", {}, stop)).rejects.toThrow("aborted");
  stop.abort();
  await stopped;
  expect(desktop.ownWindows.areShowing).toBe(true);
  approvals.end("one");
  await shot;
  expect(desktop.ownWindows.areShowing).toBe(false);
});

test("after Stop no further chord is pressed, a wait ends, and our windows stay", async () => {
  const { use, act, screen, desktop } = await afterScreenshot();
  const stop = new AbortController();
  // Started first and left running, so that one Stop has to end both the wait and the key call.
  const waiting = expect(act({ action: "wait", seconds: 30 }, stop)).rejects.toThrow("aborted");
  screen.meanwhile = () => stop.abort();
  await expect(act({ action: "key", keys: "a, b" }, stop)).rejects.toThrow("aborted");
  await waiting;
  desktop.ownWindows.show();
  await expect(use("computer_screenshot", {}, stop)).rejects.toThrow("aborted");
  // One request means that b was not pressed. The windows still show because a call that was
  // already stopped hides nothing.
  expect([screen.requests.length, desktop.ownWindows.areShowing]).toEqual([1, true]);
});

test("on Linux addresses, paths and applications each go their own way", async () => {
  const { use, desktop } = await openServices({ platform: "linux" });
  const open = (input: object) => use("open_on_computer", input);
  // The target is trimmed before it is opened and reported.
  expect(await open({ app: "Notes", target: " /a.txt" })).toBe("Opened Notes → /a.txt.");
  for (const target of ["mailto:a@b", "~/b.txt", "Calculator"]) await open({ target });
  await expect(open({ app: " " })).rejects.toThrow("Provide a target, an app, or both.");
  await expect(open({ target: "-aTerminal" })).rejects.toThrow('must not begin with "-"');
  await expect(open({ app: "Notes", target: "a.txt" })).rejects.toThrow("absolute path");
  // An app with a target goes to the applications, mailto: to the addresses and ~/ to the paths
  // with the home folder filled in. The bare name Calculator counts as an application.
  expect([desktop.openedApplications, desktop.openedAddresses, desktop.openedPaths]).toEqual([
    [{ name: "Notes", target: "/a.txt" }, { name: "Calculator" }],
    ["mailto:a@b"],
    [`${desktop.facts.folders.home}/b.txt`],
  ]);
});

// All three routes to the screen must fail with the same explanation, while the permission status
// still answers instead of throwing.
test("without X11 everything says what is missing", async () => {
  const { use, act, captureRegion, permissions, desktop } = await openServices({ platform: "linux" });
  desktop.screenControl = undefined;
  for (const attempt of [
    () => use("computer_screenshot"),
    () => act({ action: "key", keys: "a" }),
    captureRegion,
  ]) {
    await expect(attempt()).rejects.toThrow("needs an X11 desktop session");
  }
  expect(await permissions.computerStatus()).toEqual({ accessibility: false, screen: "unknown" });
});
