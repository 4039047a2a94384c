import type { Emitter } from "../../../shared/emitter.ts";
import type { PanelHost } from "../panel.ts";
import type { CodePreloader } from "./code-preloader.ts";
import type { EditorNavigation } from "./editor-navigation.ts";
import type { OpenFiles } from "./open-files.ts";

/** Commands of the window that the shown editor carries out. */
export type EditorRequest = "go-to-line" | "go-to-definition" | "find-references" | "ask-selection";

/** Services that outlive a single editor. */
export interface EditorServices {
  readonly host: PanelHost;
  readonly files: OpenFiles;
  readonly preloader: CodePreloader;
  readonly navigation: EditorNavigation;
  readonly requests: Emitter<[request: EditorRequest]>;
}
