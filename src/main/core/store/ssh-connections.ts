/*
 * Keeps the SSH connections in the settings document. Lookups read the document's current record
 * each time, and changes hand it new lists, so no copy is held here that could go stale. Input is
 * validated before anything is changed.
 */
import { randomUUID } from "node:crypto";
import {
  type SshConnection,
  type SshConnectionInput,
  validateSshConnection,
} from "../../../shared/projects/ssh.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { keepOnly } from "./projects.ts";
import { replaceEntry } from "./replace-entry.ts";
import type { SettingsDocument } from "./settings-document.ts";

export interface SshConnectionStore {
  sshConnection(id: string): SshConnection | null;
  /** Throws the text for the first field that can't be used. */
  saveSshConnection(input: SshConnectionInput): Promise<SshConnection>;
  /** The projects on that server go with it. */
  removeSshConnection(id: string): Promise<void>;
}

export function createSshConnectionStore(document: SettingsDocument): SshConnectionStore {
  const find = (id: string | undefined) => document.current.sshConnections.find((entry) => entry.id === id);
  return {
    sshConnection: (id) => find(id) ?? null,
    async saveSshConnection(input) {
      // An empty field means no port, while Number("") would give 0. Text such as "22" becomes 22
      // before validation.
      const port =
        input.port === "" || input.port === undefined || input.port === null ? null : Number(input.port);
      const wrongField = validateSshConnection({ ...input, port });
      if (wrongField) throw new Error(translate(`core.ssh.errors.invalid.${wrongField}`));
      // Blank text becomes "", which the spreads below leave out, so the stored entry has no empty
      // fields.
      const user = input.user?.trim();
      const identityFile = input.identityFile?.trim();
      // An id that isn't in the list is not taken over; the entry gets a new one.
      const connection: SshConnection = {
        id: find(input.id)?.id ?? randomUUID().slice(0, 8),
        name: input.name.trim(),
        host: input.host.trim(),
        ...(user && { user }),
        ...(port !== null && { port }),
        ...(identityFile && { identityFile }),
      };
      await document.change({ sshConnections: replaceEntry(document.current.sshConnections, connection) });
      return connection;
    },
    async removeSshConnection(id) {
      const { sshConnections, projects } = document.current;
      // Local projects have no `remote`, so they compare as undefined and stay.
      const others = projects.filter((project) => project.remote?.connectionId !== id);
      // One change for both lists, so that no state exists in which a project refers to a removed
      // connection.
      await document.change({
        sshConnections: sshConnections.filter((entry) => entry.id !== id),
        ...keepOnly(others, document),
      });
    },
  };
}
