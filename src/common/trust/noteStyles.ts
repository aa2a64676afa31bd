import { inertDocument } from '../dom/inertDocument';
import { sourceRuns } from './addresses';

/** Each name stands for its family: `font` for `font-size` too. */
const textProperties =
  'color background font text letter-spacing line-height line-break word white-space overflow-wrap hyphens ' +
  'vertical-align direction unicode-bidi tab-size quotes ruby orphans widows';

const boxProperties =
  'display cursor visibility opacity float clear width height min max aspect-ratio box-sizing margin padding border ' +
  'overflow object list-style counter table-layout caption-side empty-cells break page column columns ' +
  'writing-mode flex grid gap row-gap order align justify place box-orient line-clamp';

const families = (names: string) => new RegExp(`^(?:--|(?:-webkit-)?(?:${names.replace(/ /g, '|')})(?:-|$))`);

/**
 * What a note may set, besides its own `--` properties: on a phrase what formats text, on a block also its
 * box. Nothing that takes an element out of its place or paints outside it.
 */
const allowed = { text: families(textProperties), block: families(`${textProperties} ${boxProperties}`) };

export interface StyleRules {
  /** "block" unless said otherwise. */
  level?: keyof typeof allowed;
  /** Whether a value may name a picture. Foreign markup must not make the page fetch anything. */
  loads?: boolean;
}

const probe = inertDocument.createElement('div').style;
const harmless = /^(?:position: (?:static|relative)|(?:transform|box-shadow|filter): none)$/;

/** The browser reads the text, so no comment or escape can hide a declaration. What it ignores does no harm. */
function isAllowed(style: string, { level = 'block', loads = true }: StyleRules): boolean {
  probe.cssText = style;
  // A shorthand that uses a variable shows its value nowhere else.
  const addresses = [...probe.cssText.matchAll(/(?:url|image-set)\(\s*["']?([^"')]*)/gi)];
  if (addresses.some(([, address]) => !loads || sourceRuns(address))) return false;
  return [...probe].every(
    name => allowed[level].test(name) || harmless.test(`${name}: ${probe.getPropertyValue(name)}`),
  );
}

const declaration = /(?:"[^"]*"|'[^']*'|\([^)]*\)|[^;])+;?/g;

/** A `style` attribute without what a note may not set. The rest stays as it was written, to the letter. */
export function cleanStyle(style: string, rules: StyleRules = {}): string {
  if (isAllowed(style, rules)) return style;
  const kept = (style.match(declaration) ?? []).filter(part => isAllowed(part, rules)).join('');
  return isAllowed(kept, rules) ? kept.trim() : '';
}
