/** An SSH server usually takes ten commands at once over one connection. Reading files gains nothing from more. */
const most = 8;

/** Maps the values with limited concurrency. If it rejects, no call is still running. */
export async function sideBySide<Value, Result>(
  values: readonly Value[],
  run: (value: Value) => Promise<Result>,
): Promise<readonly Result[]> {
  const results: Result[] = [];
  for (let start = 0; start < values.length; start += most) {
    for (const end of await Promise.allSettled(values.slice(start, start + most).map(run))) {
      if (end.status === "rejected") throw end.reason;
      results.push(end.value);
    }
  }
  return results;
}
