import { ErrorBoundary } from "../../base/controls/error-boundary.tsx";
import { useWorkbench } from "../workbench/use-workbench.ts";

type SlotName = "topBarButton" | "workspace" | "bottom" | "overlay" | "detailHeader";

/** What the panels show in one place of the window. */
export function PanelSlot({ name }: { readonly name: SlotName }) {
  return useWorkbench().panels.map(({ [name]: view }, row) =>
    view ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the table never changes
      <ErrorBoundary key={row}>{view}</ErrorBoundary>
    ) : null,
  );
}
