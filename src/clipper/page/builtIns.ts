import { builtInNames } from './builtInNames';

type Name = (typeof builtInNames)[number];
type BuiltIns = Pick<typeof globalThis, Name>;

/** Operations that pages have replaced alone, each with the name that it belongs to. */
const replaceable: Partial<Record<Name, string>> = {
  Array: 'from',
  CSS: 'supports',
  JSON: 'stringify',
  Math: 'max',
  Reflect: 'get',
};

const isNative = (value: unknown) =>
  typeof value === 'function' && /\[native code\]/.test(Function.prototype.toString.call(value));

function isWhole(name: Name, value: unknown): boolean {
  const operation = replaceable[name];
  return isNative(operation ? (value as Record<string, unknown> | undefined)?.[operation] : value);
}

/** What a window has that no script of the page has touched. */
function fromFreshWindow(): Partial<BuiltIns> {
  const frame = Document.prototype.createElement.call(document, 'iframe') as HTMLIFrameElement;
  frame.style.display = 'none';
  document.documentElement.appendChild(frame);
  const { contentWindow } = frame;
  const found: Partial<Record<Name, unknown>> = {};
  // Once the frame has gone, its window makes nothing more.
  for (const name of builtInNames) found[name] = (contentWindow as unknown as BuiltIns)[name];
  frame.remove();
  return found as BuiltIns;
}

/**
 * A page may have things of its own by these names: `function Map() {}` is an old way to make a table. A host
 * whose page may look into no other window keeps them aside before the page's scripts run.
 */
function collect(): BuiltIns {
  const page = globalThis as unknown as BuiltIns & { corvantaBuiltIns?: Partial<BuiltIns> };
  const found: Partial<Record<Name, unknown>> = {};
  let fresh = page.corvantaBuiltIns;
  for (const name of builtInNames) {
    found[name] = page[name];
    if (isWhole(name, page[name])) continue;
    try {
      fresh ??= fromFreshWindow();
      if (isWhole(name, fresh[name])) found[name] = fresh[name];
    } catch {
      // The page's own has to do.
    }
  }
  return found as BuiltIns;
}

/** The build puts these in place of their names, everywhere in the clipper's scripts. */
export const builtIns = collect();
