/** For a reply's `endsAfter`: the test decides when the answer ends. */
export function closedGate(): { readonly opened: Promise<void>; open(): void } {
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { opened, open };
}
