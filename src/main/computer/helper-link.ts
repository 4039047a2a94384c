/** What permissions, the end of computer use and the bench need of the computer helper. */
export interface HelperLink {
  isAvailable(): Promise<boolean>;
  call(
    method: "status" | "request_permissions" | "restore_front",
    params: Readonly<Record<string, unknown>>,
    timeoutMs?: number,
  ): Promise<unknown>;
}
