import { type Realm, type ReplacedBuiltin, realm, shared } from './realm';

/**
 * While the clipper works, the built-ins that the page has replaced are the browser's own; the page
 * finds its versions back when it is on again. Everything here runs before that, so it calls no method
 * of an object.
 */
const { apply, defineProperty, getOwnPropertyDescriptor, ownKeys } = realm.Reflect;
const { bind, toString: sourceOf } = realm.Function.prototype;

const isFunction = (value: unknown): value is () => unknown => typeof value === 'function';

/** Built-ins tell their name and nothing else when they are written out. */
function isReplaced(pages: unknown, own: unknown): boolean {
  if (!isFunction(own)) return false;
  return !isFunction(pages) || apply(sourceOf, pages, []) !== apply(sourceOf, own, []);
}

function compare(holder: object, clean: object, found: ReplacedBuiltin[]): void {
  const keys = ownKeys(clean);
  for (let i = 0; i < keys.length; i++) {
    const name = keys[i];
    if (name === 'constructor') continue;
    const own = getOwnPropertyDescriptor(clean, name) as PropertyDescriptor;
    const pages = getOwnPropertyDescriptor(holder, name);
    if (!pages || isReplaced(pages.value, own.value) || isReplaced(pages.get, own.get)) {
      if (pages) found[found.length] = { holder, name, pages, own };
      else if (defineProperty(holder, name, own)) found[found.length] = { holder, name, pages: own, own };
    }
  }
}

function findReplaced(): ReplacedBuiltin[] {
  const found: ReplacedBuiltin[] = [];
  const page = globalThis as unknown as Realm;
  const names = ownKeys(realm) as (keyof Realm)[];
  for (let i = 0; i < names.length; i++) {
    const name = names[i];
    const clean = realm[name] as (typeof globalThis)['Object'];
    const pages = page[name] as typeof clean;
    if (clean === pages) continue;
    if (isReplaced(pages, clean)) {
      const descriptor = getOwnPropertyDescriptor(page, name);
      if (!descriptor) continue;
      // Without a window to work on, a function would take that of the frame, which has gone.
      const value = clean.prototype ? clean : apply(bind, clean, [globalThis]);
      found[found.length] = { holder: page, name, pages: descriptor, own: { ...descriptor, value } };
    } else {
      compare(pages, clean, found);
      if (clean.prototype && pages.prototype) compare(pages.prototype, clean.prototype, found);
    }
  }
  return found;
}

function put(which: 'own' | 'pages'): void {
  const list = shared.replaced ?? [];
  for (let i = 0; i < list.length; i++) {
    const { holder, name } = list[i];
    // What the page has locked stays as it is.
    defineProperty(holder, name, list[i][which]);
  }
}

/** Puts the browser's own built-ins in place until `returnBuiltins`. */
export function borrowBuiltins(): void {
  if (shared.borrowers++ > 0) return;
  shared.replaced ??= findReplaced();
  put('own');
}

export function returnBuiltins(): void {
  if (--shared.borrowers === 0) put('pages');
}

/** The function, run with the browser's own built-ins. */
export function withOwnBuiltins<A extends unknown[], R>(work: (...args: A) => R): (...args: A) => R {
  return (...args) => {
    borrowBuiltins();
    try {
      return work(...args);
    } finally {
      returnBuiltins();
    }
  };
}
