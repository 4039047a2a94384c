import { useEffect, useState } from "react";
import type { Orvane } from "../../../bridge/orvane.ts";
import type { SearchResult } from "../../../shared/projects/files.ts";
import { usePreference } from "../../base/state/preferences.ts";

const minQueryLength = 2;
const debounceMs = 250;

export interface SearchState {
  readonly status: "idle" | "searching" | "done" | "error";
  /** The last successful result, which stays listed while the next is pending or has failed. */
  readonly found?: (SearchResult & { readonly root: string; readonly query: string }) | undefined;
  readonly error?: string;
}

export function useSearch(orvane: Orvane, root: string | undefined, query: string): SearchState {
  const [state, setState] = useState<SearchState>({ status: "idle" });
  const maxResults = usePreference("searchMaxResults");
  const excludedFolders = usePreference("excludedFolders");

  // biome-ignore lint/correctness/useExhaustiveDependencies: the main process searches by these two preferences
  useEffect(() => {
    if (!root || query.trim().length < minQueryLength) {
      setState({ status: "idle" });
      return;
    }
    let isCurrent = true;
    const search = async () => {
      const answer = await orvane.search(root, query);
      if (!isCurrent) return;
      if (answer.ok) setState({ status: "done", found: { ...answer, root, query } });
      else setState(({ found }) => ({ status: "error", found, error: answer.error }));
    };
    setState(({ found }) => ({ status: "searching", found }));
    const timer = setTimeout(() => void search(), debounceMs);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [orvane, root, query, maxResults, excludedFolders]);

  // Hits of another folder would open the wrong files.
  return state.found && state.found.root !== root ? { ...state, found: undefined } : state;
}
