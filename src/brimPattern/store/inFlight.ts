/** Who asks while the answer for that key is on its way gets the same one. */
export function inFlight<Value>(
  pending: Map<string, Promise<Value>>,
  key: string,
  start: () => Promise<Value>,
): Promise<Value> {
  const answer = pending.get(key) ?? start().finally(() => pending.delete(key));
  pending.set(key, answer);
  return answer;
}
