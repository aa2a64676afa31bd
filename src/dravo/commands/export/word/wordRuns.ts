import {
  type Property,
  properties,
  property,
  textColor,
  textSize,
  wordColor,
} from '../../../../common/word/properties';
import { escapeXml, xml } from '../../../../common/word/xml';
import type { Mark } from './ExportNode';

const interfaceFont = '微软雅黑';

/** What a font of the page is called where the document is read. */
const fonts: Record<string, string> = {
  'sans-serif': interfaceFont,
  '-apple-system': interfaceFont,
  Serif: 'Times New Roman',
  'Helvetica Neue': interfaceFont,
  'Courier New': 'Courier New',
};

function fontOf(families = ''): Property | null {
  const font = fonts[families.split(',')[0].replace(/["']/g, '').trim()];
  if (!font) return null;
  const eastAsia = font === 'Courier New' ? interfaceFont : font;
  return property('rFonts', { ascii: font, hAnsi: font, eastAsia, cs: font });
}

function propertyOf({ type, attrs = {} }: Mark): (Property | null)[] {
  if (type === 'forecolor') {
    // On paper nobody would see it.
    const isWhite = wordColor(attrs.color)?.toLowerCase() === 'ffffff';
    return isWhite ? [] : [textColor(attrs.color)];
  }
  if (type === 'highlight') {
    const fill = wordColor(attrs.bgColor);
    return fill ? [property('shd', { val: 'clear', color: 'auto', fill })] : [];
  }
  if (type === 'underline') return [property('u', { val: 'single' })];
  if (type === 'italic') return [property('i')];
  if (type === 'strikethrough') return [property('strike')];
  if (type === 'bold') return [property('b')];
  if (type === 'fontsize') return textSize(attrs.value);
  return type === 'fontname' ? [fontOf(attrs.fontname)] : [];
}

/** A piece of text that looks the same throughout; `after` follows the text. */
export function textRun(text = '', marks: Mark[] = [], { isLink = false, after = '' } = {}): string {
  const style = isLink && property('rStyle', { val: 'a5' });
  const looks = properties('rPr', [style, ...marks.flatMap(propertyOf)]);
  return xml('w:r', {}, looks, `<w:t xml:space="preserve">${escapeXml(text)}</w:t>`, after);
}
