/**
 * The clipper runs in windows whose scripts may have replaced any built-in, and in documents where
 * a form field called "childNodes" hides the property of that name. So it reads the page through
 * functions taken from a fresh frame, which no script of the page has seen.
 */
const names = [
  'Document',
  'Element',
  'Function',
  'HTMLAnchorElement',
  'HTMLElement',
  'Node',
  'Object',
  'Reflect',
  'getComputedStyle',
] as const;
type Realm = Pick<typeof globalThis, (typeof names)[number]>;

/** A frame's window is empty once the frame has gone; what was taken from it stays. */
const take = (from: typeof globalThis): Realm =>
  Object.fromEntries(names.map(name => [name, from[name]])) as unknown as Realm;

const key = Symbol.for('corvanta.clipper.realm');

function freshRealm(): Realm | undefined {
  let frame: HTMLIFrameElement | undefined;
  try {
    frame = document.createElement('iframe');
    frame.style.display = 'none';
    document.documentElement.appendChild(frame);
    return take(frame.contentWindow as unknown as typeof globalThis);
  } catch {
    // A sandboxed page's frames are closed to it: its own built-ins have to do.
    return undefined;
  } finally {
    frame?.parentNode?.removeChild(frame);
  }
}

function sharedRealm(): Realm {
  const page = globalThis as unknown as Record<symbol, Realm | undefined>;
  const known = page[key];
  if (known) return known;
  const realm = freshRealm() ?? take(globalThis);
  try {
    // The clipper's scripts are evaluated one by one; the first makes the frame for all.
    Object.defineProperty(globalThis, key, { value: realm });
  } catch {}
  return realm;
}

export const realm: Realm = sharedRealm();

const { apply } = realm.Reflect;
const { bind, call } = realm.Function.prototype;

/** The method as a function that takes its `this` first. */
export function uncurry<T, A extends unknown[], R>(method: (this: T, ...args: A) => R) {
  return apply(bind, call, [method]) as (self: T, ...args: A) => R;
}

/** The getter of `name` in a prototype, as a function of the object. */
export function reader<T, K extends keyof T & string>(owner: { prototype: T }, name: K): (self: T) => T[K] {
  let prototype: object | null = owner.prototype as object;
  while (prototype) {
    const get = realm.Object.getOwnPropertyDescriptor(prototype, name)?.get;
    if (get) return uncurry(get) as (self: T) => T[K];
    prototype = realm.Object.getPrototypeOf(prototype);
  }
  throw new TypeError(`no property ${name}`);
}
