/*
 * Finds the page's font rules for the families that a snapshot uses and rewrites them so that the
 * font data stands inside the rule. Rules are collected from the style sheets in their order,
 * loaded side by side and joined. Formula fonts come from a module that is loaded only when the
 * sheets gave none.
 */
import { toDataUrl } from './dataUrls';

const nameOf = (family: string) => family.trim().replace(/^["']|["']$/g, '');

function* fontFaces(rules: CSSRuleList): Generator<CSSFontFaceRule> {
  for (const rule of rules) {
    if (rule instanceof CSSFontFaceRule) yield rule;
    else if (rule instanceof CSSGroupingRule) yield* fontFaces(rule.cssRules);
  }
}

/** Sheets from local files are closed to scripts. */
function rulesOf(sheet: CSSStyleSheet): CSSRuleList | [] {
  try {
    return sheet.cssRules;
  } catch {
    return [];
  }
}

/**
 * By the rule's text. The promise is kept, not its result, so snapshots made at the same time
 * share one request.
 */
const written = new Map<string, Promise<string>>();

async function fontFace(rule: CSSFontFaceRule, base: string | null): Promise<string> {
  const source = /url\(["']?([^"')]+)["']?\)/.exec(rule.style.getPropertyValue('src'))?.[1];
  // An address in a sheet is relative to that sheet; one written into the page has no address and
  // uses the page's base.
  const data = source && (await toDataUrl(new URL(source, base ?? document.baseURI).href));
  return data ? rule.cssText.replace(/src:[^;]*;/, `src: url("${data}");`) : '';
}

/** The page's own fonts among these families, as rules that bring their font along. */
export async function fontRules(families: ReadonlySet<string>): Promise<string> {
  const names = new Set([...families].flatMap(list => list.split(',').map(nameOf)));
  const rules: Promise<string>[] = [];
  for (const sheet of document.styleSheets) {
    for (const rule of fontFaces(rulesOf(sheet) as CSSRuleList)) {
      if (!names.has(nameOf(rule.style.getPropertyValue('font-family')))) continue;
      if (!written.has(rule.cssText)) written.set(rule.cssText, fontFace(rule, sheet.href));
      rules.push(written.get(rule.cssText)!);
    }
  }
  const found = (await Promise.all(rules)).join('\n');
  const isMathMissing = [...names].some(name => name.startsWith('KaTeX')) && !found.includes('KaTeX');
  return isMathMissing ? `${found}\n${(await import('./mathFonts')).mathFontRules(names)}` : found;
}
