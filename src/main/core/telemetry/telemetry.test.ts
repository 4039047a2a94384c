/*
 * Drives the telemetry client against a gateway opened for each test and compares the batches that
 * arrive there. The tests steer the client through a shared state object, which its callbacks read
 * on each call, and through the status or delay that the gateway is told to answer with. Each
 * request becomes one inner array, so the expected values show both the content of the batches and
 * how they were split.
 */
import { expect, onTestFinished, test } from "vitest";
import { Gateway } from "../../../../tools/gateway/gateway.ts";
import { TelemetryClient } from "./telemetry-client.ts";
import type { TelemetryEvent } from "./telemetry-events.ts";

const path = "/api/v1/telemetry/desktop";

async function openClient() {
  const gateway = await Gateway.open();
  onTestFinished(() => gateway.close());
  // The cast widens the type so that a test can set the key to null, as the backlog test does.
  const state = { isOn: true, key: gateway.key as string | null };
  const client = new TelemetryClient({
    installId: "id",
    facts: { app_version: "1.0.0", os: "linux", arch: "x64", os_version: "6", locale: "en" },
    startedAt: Date.now(),
    isEnabled: () => state.isOn,
    connection: { gatewayUrl: () => gateway.url, apiKey: () => state.key },
  });
  return {
    gateway,
    client,
    state,
    track: (feature: string) => client.track("feature_used", { feature }),
    // The flag changes before the client is told, so that a client that reads isEnabled during the
    // notification finds the new value.
    switchTo(isOn: boolean) {
      state.isOn = isOn;
      client.preferencesChanged(["telemetry", "telemetryAsked"]);
    },
    /** Features by their own name, other events by theirs. */
    batches: () =>
      gateway.requests.map(({ body }) =>
        (body as { events: TelemetryEvent[] }).events.map(({ event, properties }) =>
          "feature" in properties ? properties.feature : event,
        ),
      ),
  };
}

test("what happens while telemetry is off is never sent, and a feature is reported once", async () => {
  const { client, switchTo, batches } = await openClient();
  client.channelUsed("termCreate");
  switchTo(false);
  client.channelUsed("gitStatus");
  await client.flush();
  expect(batches()).toEqual([]);

  switchTo(true);
  await client.flush();
  // Only git_panel is expected from these four calls. The two git operations share one feature,
  // and termCreate was counted before the switch-off although its event was discarded. The
  // gitStatus call made while telemetry was off did not use up git_panel, and ping has no feature.
  for (const operation of ["gitStatus", "gitPush", "termCreate", "ping"] as const)
    client.channelUsed(operation);
  await client.shutdown();
  expect(batches()).toEqual([
    ["telemetry_enabled", "app_started"],
    ["git_panel", "app_session_ended"],
  ]);
});

// A 503 puts the batch back ahead of newer events, while a 400 gives it up, so that a refused
// batch does not come round again.
test.each([
  [503, ["first", "second"]],
  [400, ["second"]],
])("after status %i the next upload holds %j", async (status, expected) => {
  const { gateway, client, track, batches } = await openClient();
  gateway.answerAt(path, { status });
  track("first");
  const upload = client.flush();
  // This is tracked while the first upload is under way, so it has to wait for the next batch.
  track("second");
  await upload;
  await client.flush();
  expect(batches()).toEqual([["first"], expected]);
});

test("a failed upload is dropped when telemetry was switched off meanwhile", async () => {
  const { gateway, client, track, switchTo, batches } = await openClient();
  gateway.answerAt(path, { status: 503 });
  track("private");
  const upload = client.flush();
  // Both switches happen before the upload can settle, so the flag is on again when the 503 is
  // handled. Looking at the present flag alone would therefore bring "private" back.
  switchTo(false);
  switchTo(true);
  await upload;
  await client.flush();
  expect(batches()).toEqual([["private"], ["telemetry_enabled", "app_started"]]);
});

test("the twentieth event starts an upload", async () => {
  const { gateway, track, batches } = await openClient();
  const arrived = gateway.nextRequest(path);
  // The loop does not yield, and five more events follow the twentieth. The first batch still
  // holds 20, so its content is fixed when the upload starts.
  for (let count = 0; count < 25; count++) track(String(count));
  await arrived;
  expect(batches()[0]).toHaveLength(20);
});

test("a backlog keeps the newest 200 events and goes out in batches of 50", async () => {
  const { client, state, track, batches } = await openClient();
  const { key } = state;
  state.key = null;
  for (let count = 0; count < 260; count++) track(String(count));
  await client.flush();
  state.key = key;
  for (let count = 0; count < 5; count++) await client.flush();
  // Of 260 events the oldest 60 are dropped, so the batches start at 60, 110, 160 and 210. The
  // flush without a key sends nothing and loses nothing, and the fifth flush with a key finds an
  // empty queue and makes no request.
  expect(batches().map(([first]) => first)).toEqual(["60", "110", "160", "210"]);
});

test("quitting does not wait for a gateway that hangs", async () => {
  const { gateway, client, track } = await openClient();
  gateway.answerAt(path, { waitMs: Number.POSITIVE_INFINITY });
  track("last");
  const first = await Promise.race([
    client.flush().then(() => "upload"),
    client.shutdown().then(() => "shutdown"),
  ]);
  expect(first).toBe("shutdown");
});
