import { type Property, properties, property } from './properties';
import { escapeXml, xml } from './xml';

const interfaceFont = '微软雅黑';

/** What a font of the page is called where the document is read. */
const fonts = new Map([
  ['sans-serif', interfaceFont],
  ['-apple-system', interfaceFont],
  ['Serif', 'Times New Roman'],
  ['Helvetica Neue', interfaceFont],
  ['Courier New', 'Courier New'],
]);

/** By the first of a list of families. */
export function textFont(families: unknown): Property | null {
  const [family] = String(families ?? '').split(',', 1);
  const font = fonts.get(family.replace(/["']/g, '').trim());
  if (!font) return null;
  return property('rFonts', {
    ascii: font,
    eastAsia: font === 'Courier New' ? interfaceFont : font,
    cs: font,
  });
}

/** Blanks at the ends of a text count, and a tab is an element of its own. */
export function wordText(text: unknown): string {
  return String(text ?? '')
    .split('\t')
    .map(piece => piece && xml('w:t', { 'xml:space': 'preserve' }, escapeXml(piece)))
    .join('<w:tab/>');
}

/** Hebrew, Arabic, Hindi, Thai and their like: word processors have properties of their own for bold and italic there. */
const complexScripts = /[\u0590-\u109f\u1780-\u17ff\ufb1d-\ufdff\ufe70-\ufefc]/;

export function wordRun(list: readonly (Property | null)[], ...content: string[]): string {
  const isComplex = complexScripts.test(content.join(''));
  const own = ['b', 'i'].filter(name => isComplex && list.some(each => each?.name === name));
  return xml('w:r', {}, properties('rPr', [...list, ...own.map(name => property(`${name}Cs`))]), ...content);
}

export const linkStyle = property('rStyle', { val: 'a5' });

export const hyperlink = (id: string, ...runs: string[]): string =>
  xml('w:hyperlink', id ? { 'r:id': id } : {}, ...runs);

export const checkBoxRuns = (isChecked: unknown): string =>
  wordRun([], xml('w:sym', { 'w:font': 'Wingdings', 'w:char': isChecked ? 'F0FE' : 'F0A8' })) +
  wordRun([], wordText(' '));
