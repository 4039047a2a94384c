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
 * Selects a part of the window's state. Use a stable selector, such as those of derived.ts, that returns
 * something in the state or a primitive.
 */
export const useWorkbenchState = <Part>(select: (state: WorkbenchState) => Part): Part =>
  useStore(useWorkbench().store, select);
