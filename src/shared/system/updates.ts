export interface UpdateOffer {
  readonly version: string;
  readonly downloadUrl: string;
  readonly notesUrl: string | null;
  /** Where the application fetches the update by itself; null when the person has to. */
  readonly feedUrl: string | null;
  /** An older version takes the place of a withdrawn one. */
  readonly rollback?: true;
  readonly beta?: true;
}

export type UpdateStatus =
  | { readonly phase: "idle" }
  | { readonly phase: "downloading"; readonly version: string; readonly percent: number }
  | {
      readonly phase: "ready";
      readonly version: string;
      /** How many running tasks the restart waits for; absent while none was asked for. */
      readonly waitingFor?: number;
    }
  | { readonly phase: "failed"; readonly version: string };

export type UpdateCheck =
  /** "store": a store keeps this copy up to date. */
  | { readonly status: "store" | "failed" | "current"; readonly current: string }
  | {
      readonly status: "available";
      readonly current: string;
      readonly update: UpdateOffer;
      /** The application installs it itself. */
      readonly automatic: boolean;
    };

export type InstallAnswer = "unavailable" | "restarting" | "waiting";
