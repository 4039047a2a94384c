/*
 * Runs connection tests and keeps their state by connection id, next to a queue of unknown host
 * keys. A test that meets such a key adds it to the queue; `trust` stores it, takes it off the
 * queue and tests again.
 */
import { useRef, useState } from "react";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { Result } from "../lists/list-page.tsx";

export type TestState = "testing" | Result;

export interface UnknownHostKey {
  readonly connection: SshConnection;
  readonly fingerprints: readonly string[];
}

/** Tests connections, several at once if need be, and queues the host keys that await the person's trust. */
export function useConnectionTests() {
  const [states, setStates] = useState<Readonly<Record<string, TestState>>>({});
  const [unknownKeys, setUnknownKeys] = useState<readonly UnknownHostKey[]>([]);
  // A ref, because a finished test must see the newest token at once, not the one from its own
  // render.
  const latestTests = useRef(new Map<string, symbol>());
  const setState = (id: string, state: TestState) => setStates((all) => ({ ...all, [id]: state }));
  // Removes all entries of this connection, including those that repeated tests have added.
  const dismiss = ({ id }: SshConnection) =>
    setUnknownKeys((all) => all.filter(({ connection }) => connection.id !== id));

  const test = async (connection: SshConnection) => {
    const { id } = connection;
    const token = Symbol();
    latestTests.current.set(id, token);
    setState(id, "testing");
    const result = await window.orvane
      .sshTest(id)
      .catch(() => ({ ok: false, error: translate("settings.ssh.testFailed") }) as const);
    // A mistyped host can take long to fail; by then it may have been corrected and tested again.
    if (latestTests.current.get(id) !== token) return;
    if (!result.ok) return setState(id, { tone: "error", text: result.error });
    // `result.ok` says whether the test could run, `outcome.ok` whether the connection worked.
    const outcome = result.test;
    if (outcome.ok)
      return setState(id, { tone: "ok", text: translate("settings.ssh.testOk", { home: outcome.home }) });
    // Set before the key is queued, so the card still shows the error if the person dismisses the
    // question.
    setState(id, { tone: "error", text: outcome.message });
    const { failure, fingerprints = [] } = outcome;
    if (failure === "host-key-unknown" && fingerprints.length > 0) {
      setUnknownKeys((all) => [...all, { connection, fingerprints }]);
    }
  };

  const trust = async (connection: SshConnection) => {
    const result = await window.orvane.sshTrust(connection.id);
    // Must come before the new test; afterwards it could remove a key which that test has just
    // queued.
    dismiss(connection);
    if (result.ok) void test(connection);
    else setState(connection.id, { tone: "error", text: result.error });
  };

  return { states, unknownKeys, test, trust, dismiss };
}
