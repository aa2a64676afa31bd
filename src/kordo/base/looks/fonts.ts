import type { Attrs, Node, Schema } from 'prosemirror-model';
import { browserChecks } from '../../../common/dom/browserChecks';
import { getLogger } from '../../../common/log/loggers';
import { pixelsIn } from '../../../common/text/pixelsIn';
import { platform } from '../config/platform';
import { kordoL10n } from '../l10n/localizer';
import type { HostFont } from '../store/actions';

const log = getLogger('fonts');

function builtIn(): readonly string[] {
  const names = ['sans-serif', 'Courier New', 'Serif', '默认字体'];
  if (browserChecks.isMac) {
    names.unshift('');
    // The language may change after the page has loaded.
    Object.defineProperty(names, 0, { get: () => kordoL10n.t('System Font'), enumerable: true });
  }
  return names;
}

export const builtInFontNames = builtIn();

/** The size of a font mark in pixels, where a relative one stands in text of the usual size. */
export const fontPixels = ({ value, unit }: Attrs): number =>
  value * (unit === '%' ? 0.16 : (pixelsIn[unit] ?? 1));

/** The custom font families of a document, as they first occur. */
export function usedFontIds({ doc, schema }: { doc: Node; schema: Schema }): string[] {
  const used = new Set<string>();
  const add = (families: unknown) => {
    if (typeof families !== 'string') return;
    for (const family of families.split(',')) used.add(family.trim().replaceAll("'", ''));
  };
  const table = schema.nodes.smarttable;
  doc.descendants(node => {
    if (node.isText) for (const mark of node.marks) add(mark.attrs.fontname);
    else if (node.type === table) for (const head of headsOf(node)) add(head?.style?.fontFamily);
  });
  used.delete('');
  for (const name of builtInFontNames) used.delete(name);
  return [...used];
}

function headsOf(smartTable: Node): { style?: { fontFamily?: unknown } }[] {
  const { headInfos } = smartTable.attrs;
  return Array.isArray(headInfos) ? headInfos : [];
}

function insertFontFace({ fontGuid, fontUrl }: HostFont): void {
  const text = (value: string) =>
    `"${String(value).replace(/["\\\n]/g, found => `\\${found.codePointAt(0)?.toString(16)} `)}"`;
  const rule = `@font-face {font-family: ${text(fontGuid)};src: url(${text(fontUrl)});font-display: swap;}`;
  try {
    const sheet = [...document.styleSheets].find(candidate => {
      try {
        return candidate.cssRules !== null;
      } catch {
        return false;
      }
    });
    const target = sheet ?? document.head.appendChild(document.createElement('style')).sheet!;
    target.insertRule(rule, target.cssRules.length);
  } catch (error) {
    log.warn('[LOAD FONT] Failed to insert font rule:', error);
  }
}

const hasFace = (family: string) =>
  [...document.fonts].some(face => face.family.replace(/^(["'])(.*)\1$/, '$2') === family);

/** The font set's own check says yes to any name: a family is installed when text in it differs from its stand-in. */
function isInstalled(family: string): boolean {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) return false;
  const width = (families: string) => {
    context.font = `72px ${families}`;
    return context.measureText('mmwwiil 019 汉字').width;
  };
  return ['monospace', 'serif'].some(
    standIn => width(`${JSON.stringify(family)}, ${standIn}`) !== width(standIn),
  );
}

/** Whether text can be shown in the family. */
export const isFontAvailable = (family: string): boolean => hasFace(family) || isInstalled(family);

/** Makes a font of the host's known to the page, unless it is already. */
export function loadFont(font: HostFont): void {
  try {
    if ((platform.getIsWin() ? isFontAvailable : hasFace)(font.fontGuid)) return;
  } catch (error) {
    log.warn('low safari err:', error instanceof Error ? error.message : error);
  }
  insertFontFace(font);
}

export function loadFonts(fonts: readonly HostFont[]): void {
  for (const font of fonts) {
    try {
      loadFont(font);
    } catch (error) {
      log.error(error instanceof Error ? error.message : error);
    }
  }
}

function dotsPerInch(): number {
  const { dpi, deviceXDPI } = window.screen as Screen & { dpi?: number; deviceXDPI?: number };
  return dpi || deviceXDPI || 96;
}

/** The Windows client speaks of font sizes in points. */
export const pxToPt = (pixels: number): number => Math.round((72 * pixels) / dotsPerInch());
export const ptToPx = (points: number): number => Math.round((points * dotsPerInch()) / 72);
