import type { Orvane } from "../../../bridge/orvane.ts";
import type { DirEntry } from "../../../shared/projects/files.ts";
import { createStore } from "../../base/state/store.ts";

/** Folders are named by their path in the project; the root is the empty path. */
export interface TreeState {
  readonly listings: ReadonlyMap<string, readonly DirEntry[]>;
  readonly errors: ReadonlyMap<string, string>;
  readonly expanded: ReadonlySet<string>;
  /** The files of the pending review. */
  readonly changed: ReadonlySet<string>;
  readonly isRefreshing: boolean;
}

export interface TreeRow extends DirEntry {
  readonly depth: number;
  readonly parent: string;
}

export type FolderTree = ReturnType<typeof createFolderTree>;

/**
 * The tree of one root. Another root gets a new one, so a late result can't end up under the wrong folder.
 */
export function createFolderTree(orvane: Pick<Orvane, "listDir" | "getReview">, root: string) {
  const store = createStore<TreeState>({
    listings: new Map(),
    errors: new Map(),
    expanded: new Set([""]),
    changed: new Set(),
    isRefreshing: false,
  });

  const load = async (folder: string) => {
    const answer = await orvane.listDir(root, folder);
    store.set((state) => {
      const errors = new Map(state.errors);
      if (!answer.ok) return { errors: errors.set(folder, answer.error) };
      errors.delete(folder);
      return { errors, listings: new Map(state.listings).set(folder, answer.entries) };
    });
  };

  const loadChanged = async () => {
    const { files } = await orvane.getReview(root);
    store.set({ changed: new Set(files.map(({ path }) => path)) });
  };

  return {
    store,

    async toggle(folder: string): Promise<void> {
      const expanded = new Set(store.get().expanded);
      if (!expanded.delete(folder)) expanded.add(folder);
      store.set({ expanded });
      if (expanded.has(folder) && !store.get().listings.has(folder)) await load(folder);
    },

    /** Reads the expanded folders again. Collapsed ones are read when they are next opened. */
    async refresh(): Promise<void> {
      const { expanded, listings } = store.get();
      store.set({
        isRefreshing: true,
        errors: new Map(),
        listings: new Map([...listings].filter(([folder]) => expanded.has(folder))),
      });
      try {
        await Promise.all([...[...expanded].map(load), loadChanged()]);
      } finally {
        store.set({ isRefreshing: false });
      }
    },
  };
}

/** The rows that can be seen, top to bottom. */
export function treeRows({
  listings,
  expanded,
}: Pick<TreeState, "listings" | "expanded">): readonly TreeRow[] {
  const rows: TreeRow[] = [];
  const addFolder = (parent: string, depth: number) => {
    for (const entry of listings.get(parent) ?? []) {
      rows.push({ ...entry, depth, parent });
      if (entry.dir && expanded.has(entry.path)) addFolder(entry.path, depth + 1);
    }
  };
  addFolder("", 0);
  return rows;
}

/** A folder that was deleted while it was expanded has left the tree, and its error with it. */
export const shownError = (errors: TreeState["errors"], rows: readonly TreeRow[]): string | undefined =>
  [...errors].find(([folder]) => folder === "" || rows.some(({ path }) => path === folder))?.[1];

/** The paths and every folder above them. */
export function withAncestors(paths: Iterable<string>): ReadonlySet<string> {
  const all = new Set<string>();
  for (const path of paths) {
    for (let end = path.length; end > 0; end = path.lastIndexOf("/", end - 1)) all.add(path.slice(0, end));
  }
  return all;
}
