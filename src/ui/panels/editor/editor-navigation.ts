import { createStore } from "../../base/state/store.ts";
import {
  type EditorLocation,
  newEditorHistory,
  pushEditorLocation,
  stepEditorHistory,
} from "./editor-history.ts";
import type { EditorPlace } from "./editor-place.ts";

export type EditorNavigation = ReturnType<typeof createEditorNavigation>;

/** Back and forward through the places where the person has been, across all file tabs. */
export function createEditorNavigation(openEditor: (place: EditorPlace) => void) {
  const history = createStore(newEditorHistory());
  const open = ({ root, path, line, column }: EditorLocation) =>
    openEditor({ kind: "file", root, path, jump: { line, column } });
  const record = (location: EditorLocation) => history.set(pushEditorLocation(history.get(), location));
  return {
    history,
    record,
    goTo(location: EditorLocation) {
      record(location);
      open(location);
    },
    step(direction: "back" | "forward") {
      const stepped = stepEditorHistory(history.get(), direction);
      history.set(stepped.history);
      if (stepped.target) open(stepped.target);
    },
    /** Arriving at the current entry is no new move; recording it would drop the way forward. */
    recordArrival(location: EditorLocation) {
      const { entries, index } = history.get();
      const current = entries[index];
      const isCurrent =
        current?.root === location.root && current.path === location.path && current.line === location.line;
      if (!isCurrent) record(location);
    },
  };
}
