/*
 * Checks the connection form against a bridge whose replies are held back. A test starts actions
 * without awaiting them, looks at the state in between, and then releases a reply by its index.
 * That makes overlapping attempts and late answers repeatable.
 */
import { expect, test, vi } from "vitest";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { createConnectionForm, hasConnectionChanges } from "./connection-form.ts";

const settings = { gatewayUrl: "https://gateway.example" } as PublicSettings;

/** The test decides when the main process replies. */
function open() {
  // One list serves all the methods that use `ask`, so index 1 is the second call overall,
  // whichever method made it.
  const answers: ((answer: object) => void)[] = [];
  // `Promise<never>` fits whatever type a bridge method returns, so one function can stand behind
  // them all.
  const ask = () => new Promise<never>((resolve) => answers.push(resolve as (answer: object) => void));
  const connected = vi.fn();
  const orvane = {
    saveConnection: vi.fn(ask),
    switchProfile: vi.fn(ask),
    browserSignIn: vi.fn(ask),
    testConnection: vi.fn(ask),
    cancelBrowserSignIn: async () => true,
  };
  const form = createConnectionForm(settings, orvane, connected);
  const answer = async (index: number, fields: object) => {
    // An index without a call is ignored. The timer on the next line lets the form's promise
    // callbacks run before the test reads the state.
    answers[index]?.(fields);
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { form, answer, connected, orvane, state: form.store.get };
}

const signedIn = { ok: true, settings, account: { email: "ada@example.com", name: null } };

// The second call raises the attempt counter to 2. Reply 0 belongs to attempt 1, so its failure
// changes nothing; reply 1 matches the counter and ends the waiting.
test("opening the browser again drops what comes of the attempt before", async () => {
  const { form, answer, state, orvane } = open();
  void form.signIn(true);
  void form.signIn(true);
  expect(orvane.browserSignIn).toHaveBeenLastCalledWith({ gatewayUrl: settings.gatewayUrl, signup: true });
  await answer(0, { ok: false, error: "Sign-in was cancelled." });
  expect(state()).toMatchObject({ waitingFor: "signup", message: "" });
  await answer(1, signedIn);
  expect(state()).toMatchObject({ waitingFor: null, message: "Signed in — ada@example.com." });
});

// Cancelling raises the counter as well: attempt 1 fails when it stands at 2 and stays silent. The
// next attempt is number 3, cancelled at 4, yet its success still calls `connected`.
test("a cancelled attempt says nothing, but an account that has changed all the same is shown", async () => {
  const { form, answer, state, connected } = open();
  void form.signIn(false);
  form.cancelSignIn();
  expect(state().waitingFor).toBeNull();
  await answer(0, { ok: false, error: "Sign-in was cancelled." });
  expect(state()).toMatchObject({ saving: "idle", message: "" });

  void form.signIn(false);
  form.cancelSignIn();
  await answer(1, signedIn);
  expect(connected).toHaveBeenCalledOnce();
});

// The empty error in the first reply makes the form use its own text. In the second, a successful
// reply carries an `error`, which is passed on as a warning and replaces the success message.
test("a refused connection keeps what was typed, a saved one forgets the key", async () => {
  const { form, answer, state, connected, orvane } = open();
  form.edit({ gatewayUrl: "https://other.example", apiKey: "key" });
  void form.verifyAndSave();
  await answer(0, { ok: false, error: "" });
  expect(state()).toMatchObject({ saving: "error", message: "Could not verify connection.", apiKey: "key" });
  void form.verifyAndSave();
  await answer(1, { ok: true, settings, error: "Key was kept for this session only" });
  expect(orvane.saveConnection).toHaveBeenLastCalledWith({
    gatewayUrl: "https://other.example",
    apiKey: "key",
  });
  expect(connected).toHaveBeenCalledWith(settings, "Key was kept for this session only");
  expect(state()).toMatchObject({
    saving: "saved",
    apiKey: "",
    message: "Key was kept for this session only",
  });
});

// The form compares the identity of the "testing" object. Editing puts a new idle object in its
// place, so the late report is dropped.
test("a test says nothing of what was typed after it began", async () => {
  const { form, answer, state } = open();
  void form.test();
  form.edit({ apiKey: "other" });
  await answer(0, { ok: true, models: 3, latencyMs: 5, account: null, accountError: "" });
  expect(state().test.kind).toBe("idle");
});

// Outer spaces and trailing slashes are ignored, so the first address equals the saved one. The
// key is not trimmed, so a single space already counts as typed.
test.each([
  [{ gatewayUrl: " https://gateway.example// ", apiKey: "" }, false],
  [{ gatewayUrl: "https://gateway.example/base", apiKey: "" }, true],
  [{ gatewayUrl: "https://gateway.example", apiKey: " " }, true],
])("%j is unsaved: %s", (typed, isUnsaved) => {
  expect(hasConnectionChanges(typed, settings)).toBe(isUnsaved);
});
