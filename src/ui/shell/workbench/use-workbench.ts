import { createContext, useContext } from "react";
import { useStore } from "../../base/state/store.ts";
import type { WorkbenchState } from "./state.ts";
import type { Workbench } from "./workbench.ts";

export const CurrentWorkbench = createContext<Workbench | undefined>(undefined);

/** The operations of this window. */
export function useWorkbench(): Workbench {
  const workbench = useContext(CurrentWorkbench);
  if (!workbench) throw new Error("There is no workbench around this component.");
  return workbench;
}

/**
 * A part of the window's state. Select with a function that stays the same, such as those of
 * derived.ts, and that answers something in the state or a simple value.
 */
export const useWorkbenchState = <Part>(select: (state: WorkbenchState) => Part): Part =>
  useStore(useWorkbench().store, select);
