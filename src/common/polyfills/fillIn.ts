/** Adds the members that the object lacks, hidden from enumeration as its own are. */
export function fillIn<Target extends object>(
  target: Target | undefined,
  members: Record<string, unknown> & ThisType<Target>,
): void {
  for (const [name, value] of Object.entries(members))
    if (target && !(name in target))
      Object.defineProperty(target, name, { value, writable: true, configurable: true });
}
