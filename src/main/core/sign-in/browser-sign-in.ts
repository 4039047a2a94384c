import { translate } from "../../../shared/texts/translate.ts";
import { signOutDesktop } from "../gateway/sign-out-desktop.ts";
import { type CallbackServer, openCallbackServer } from "./callback-server.ts";
import { exchangeCode, type SignedIn } from "./exchange-code.ts";
import { newProof, type SignInPage, signInAddress } from "./sign-in-page.ts";

export interface BrowserSignInOptions {
  /** Opens an address in the person's browser; rejects when that fails. */
  openAddress(address: string): Promise<void>;
  /** How long the person may take in the browser. */
  readonly timeoutMs?: number;
  readonly exchangeTimeoutMs?: number;
}

/** Signs people in on the gateway's page in their browser. One attempt at a time: a new one ends the last. */
export class BrowserSignIn {
  private readonly options: BrowserSignInOptions;
  private current: AbortController | undefined;

  constructor(options: BrowserSignInOptions) {
    this.options = options;
  }

  /**
   * `tryOut` checks that the new key works, and `persist` makes it the current one. The attempt can be
   * cancelled until `persist` is called. A key that is not kept is revoked. Rejects with a message for the
   * person.
   */
  async run<Tried, Kept>(
    page: SignInPage,
    tryOut: (signedIn: SignedIn) => Promise<Tried>,
    persist: (signedIn: SignedIn, tried: Tried) => Promise<Kept>,
  ): Promise<Kept> {
    this.cancel();
    const attempt = new AbortController();
    this.current = attempt;
    const stopped = rejectWhenAborted(attempt.signal);
    const proof = newProof();
    let server: CallbackServer | undefined;
    let signingIn: Promise<SignedIn> | undefined;
    let isKept = false;
    try {
      server = await openCallbackServer(proof.state);
      const opening = this.options.openAddress(signInAddress(page, proof, server.port));
      const code = await this.waitForCode(server, opening, stopped);
      signingIn = exchangeCode(page.gatewayUrl, { code, ...proof }, this.options.exchangeTimeoutMs);
      const signedIn = await Promise.race([signingIn, stopped]);
      const tried = await Promise.race([tryOut(signedIn), stopped]);
      attempt.signal.throwIfAborted();
      isKept = true;
      this.end(attempt);
      return await persist(signedIn, tried);
    } finally {
      this.end(attempt);
      server?.close();
      // The gateway may still be making the key when the person cancels.
      if (!isKept) signingIn?.then(({ apiKey }) => signOutDesktop({ ...page, apiKey })).catch(() => {});
    }
  }

  /** Returns false if there was nothing to cancel. */
  cancel(): boolean {
    const attempt = this.current;
    this.current = undefined;
    attempt?.abort(new Error(translate("core.signIn.errors.cancelled")));
    return attempt !== undefined;
  }

  private end(attempt: AbortController): void {
    if (this.current === attempt) this.current = undefined;
  }

  private async waitForCode(
    server: CallbackServer,
    opening: Promise<void>,
    stopped: Promise<never>,
  ): Promise<string> {
    const { timeoutMs = 5 * 60_000 } = this.options;
    let timer: NodeJS.Timeout | undefined;
    const timedOut = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error(translate("core.signIn.errors.timeout"))), timeoutMs);
    });
    const notOpened = opening.then(
      () => stopped,
      (cause) => Promise.reject(new Error(translate("core.signIn.errors.openFailed"), { cause })),
    );
    try {
      const code = await Promise.race([server.code, notOpened, timedOut, stopped]);
      if (code === null) throw new Error(translate("core.signIn.errors.denied"));
      return code;
    } finally {
      clearTimeout(timer);
    }
  }
}

function rejectWhenAborted(signal: AbortSignal): Promise<never> {
  const stopped = new Promise<never>((_, reject) => {
    signal.addEventListener("abort", () => reject(signal.reason));
  });
  // It may be aborted just when nobody waits for this.
  stopped.catch(() => {});
  return stopped;
}
