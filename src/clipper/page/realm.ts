/**
 * The clipper runs in windows whose scripts may have replaced any built-in, and in documents where
 * a form field called "childNodes" hides the property of that name. So it reads the page through
 * functions taken from a fresh frame, which no script of the page has seen.
 */
const names = [
  'Array',
  'Date',
  'Document',
  'Element',
  'EventTarget',
  'Function',
  'HTMLAnchorElement',
  'HTMLElement',
  'JSON',
  'Map',
  'Math',
  'Node',
  'Number',
  'Object',
  'Performance',
  'Promise',
  'Reflect',
  'RegExp',
  'Set',
  'String',
  'WeakMap',
  'clearInterval',
  'clearTimeout',
  'getComputedStyle',
  'matchMedia',
  'setInterval',
  'setTimeout',
] as const;
export type Realm = Pick<typeof globalThis, (typeof names)[number]>;

/** What the clipper's scripts, each with a copy of these modules, have in common. */
interface Shared {
  realm: Realm;
  /** The built-ins that the page has replaced, once somebody has looked. */
  replaced?: ReplacedBuiltin[];
  /** How many calls are at work with the browser's own. */
  borrowers: number;
}

export interface ReplacedBuiltin {
  holder: object;
  name: PropertyKey;
  pages: PropertyDescriptor;
  own: PropertyDescriptor;
}

/** A frame's window is empty once the frame has gone; what was taken from it stays. */
function take(from: typeof globalThis): Realm {
  const realm = {} as Record<string, unknown>;
  for (let i = 0; i < names.length; i++) realm[names[i]] = from[names[i]];
  return realm as Realm;
}

/** Two ways to make a frame: a page that has replaced the one may have left the other. */
const makeFrame = [
  () => {
    const frame = document.createElement('iframe');
    frame.style.display = 'none';
    document.documentElement.appendChild(frame);
    return frame;
  },
  () => {
    document.documentElement.insertAdjacentHTML('beforeend', '<iframe style="display:none"></iframe>');
    return document.documentElement.lastElementChild as HTMLIFrameElement;
  },
];

const timers = ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] as const;

/**
 * A page may have put its own functions in the place of the timers. The frame's run only while it is
 * there, so then it stays, out of sight.
 */
function borrowTimers(realm: Realm, frame: Window): boolean {
  const { apply } = realm.Reflect;
  const { bind, toString: sourceOf } = realm.Function.prototype;
  let borrowed = false;
  for (let i = 0; i < timers.length; i++) {
    const [own, pages] = [realm[timers[i]], globalThis[timers[i]]];
    if (typeof pages !== 'function' || apply(sourceOf, pages, []) !== apply(sourceOf, own, []))
      borrowed = true;
  }
  if (borrowed) {
    for (let i = 0; i < timers.length; i++) {
      (realm as Record<string, unknown>)[timers[i]] = apply(bind, realm[timers[i]], [frame]);
    }
  }
  return borrowed;
}

function freshRealm(): Realm | undefined {
  for (let i = 0; i < makeFrame.length; i++) {
    try {
      const frame = makeFrame[i]();
      const inner = frame.contentWindow as Window & typeof globalThis;
      const realm = take(inner);
      if (!borrowTimers(realm, inner)) frame.remove();
      return realm;
    } catch {
      // A sandboxed page's frames are closed to it: its own built-ins have to do.
    }
  }
}

const key = Symbol.for('corvanta.clipper.realm');

function findShared(): Shared {
  const page = globalThis as unknown as Record<symbol, Shared | undefined>;
  const known = page[key];
  if (known) return known;
  const value: Shared = { realm: freshRealm() ?? take(globalThis), borrowers: 0 };
  // The scripts are evaluated one by one; the first makes the frame for all.
  value.realm.Reflect.defineProperty(globalThis, key, { value });
  return value;
}

export const shared = findShared();
export const { realm } = shared;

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
    const get = realm.Reflect.getOwnPropertyDescriptor(prototype, name)?.get;
    if (get) return uncurry(get) as (self: T) => T[K];
    prototype = realm.Reflect.getPrototypeOf(prototype);
  }
  throw new TypeError(`no property ${name}`);
}
