/**
 * Run in a page, it names what that browser gives to scripts: `URL` is a global, `URL.parse` belongs to it,
 * and `URL#toJSON` is a method of its objects.
 */
export function platformNames(): string[] {
  const names: string[] = [];
  const ownNames = (owner: object) => Object.getOwnPropertyNames(owner);
  const ownValue = (owner: object, name: string) => Object.getOwnPropertyDescriptor(owner, name)?.value;
  for (const global of ownNames(window)) {
    if (/^(?:on|_|webkit)/i.test(global)) continue;
    names.push(global);
    const value = ownValue(window, global);
    if (!/^[A-Z]/.test(global) || Object(value) !== value) continue;
    for (const name of ownNames(value))
      if (typeof ownValue(value, name) === 'function') names.push(`${global}.${name}`);
    for (const name of ownNames(value.prototype ?? {}))
      if (name !== 'constructor' && typeof ownValue(value.prototype, name) === 'function')
        names.push(`${global}#${name}`);
  }
  for (const name in navigator) names.push(`navigator.${name}`);
  return names;
}

/** Run ahead of a page's scripts, it takes those names away. */
export function removeNames(names: string[]): void {
  const owners = names.map(name => {
    const [global, member] = name.split(/[.#]/);
    const value = member && Reflect.get(window, global);
    if (global === 'navigator') return [Navigator.prototype, member];
    return member ? [name.includes('#') ? value.prototype : value, member] : [window, global];
  });
  for (const [owner, name] of owners) Reflect.deleteProperty(owner, name);
}
