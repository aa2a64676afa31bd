/*
 * Builds the parts of the package around the body: styles, numbering, fonts, content types, the
 * package relationships and the document's frame. Small helpers compose the markup, and the
 * exported functions return whole parts as strings. Just the numbering, the content types and the
 * document depend on their arguments; the rest comes out the same for every note. Style ids and
 * numbering ids are agreed with the code that writes paragraph properties, so they have to change
 * on both sides together.
 */
import { xmlDeclaration } from '../../../common/word/wordRelationshipsPart';
import { xml } from '../../../common/word/xml';
import { levelIndent } from './wordParagraphProperties';

const wordNamespace = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const main = { 'xmlns:w': wordNamespace };
/**
 * Declares the `w` prefix on the root, which the elements inside rely on.
 */
const part = (name: string, ...content: string[]) => xmlDeclaration + xml(name, main, ...content);
const value = (name: string, val: string | number) => xml(`w:${name}`, { 'w:val': val });
/**
 * In half points, for usual and for complex scripts: 24 is twelve points.
 */
const size = (val: number) => value('sz', val) + value('szCs', val);

const textFont = xml('w:rFonts', {
  'w:ascii': 'Helvetica Neue',
  'w:hAnsi': 'Helvetica Neue',
  'w:eastAsia': '微软雅黑',
  'w:cs': 'Helvetica Neue',
});

/**
 * What `style` needs to write one entry of the styles part.
 */
interface Style {
  type: 'paragraph' | 'character' | 'table';
  id: string;
  name: string;
  /**
   * The id of another style, not its name.
   */
  basedOn?: string;
  /**
   * Marks the style that applies to its type where none is named.
   */
  isDefault?: boolean;
  /**
   * Finished markup of the properties, put in as it is.
   */
  content?: string;
}

/**
 * The schema fixes the order of the children: name, then base, then properties.
 */
const style = ({ type, id, name, basedOn, isDefault, content = '' }: Style) =>
  xml(
    'w:style',
    { 'w:type': type, 'w:default': isDefault ? 1 : undefined, 'w:styleId': id },
    value('name', name),
    basedOn ? value('basedOn', basedOn) : '',
    content,
  );

/** Half points of the six levels of headings. */
const headingSizes = [42, 36, 30, 27, 24, 24];

/**
 * The id is the bare level, because paragraphs name their style by the heading's `level`. Outline
 * levels count from 0: the first heading has id "1", outline level 0 and 42 half points, which is
 * 21 points.
 */
const heading = (halfPoints: number, index: number) =>
  style({
    type: 'paragraph',
    id: String(index + 1),
    name: `heading ${index + 1}`,
    basedOn: 'a',
    content:
      xml('w:pPr', {}, '<w:keepNext/>', value('outlineLvl', index)) +
      xml('w:rPr', {}, '<w:b/><w:bCs/>', size(halfPoints)),
  });

/**
 * Borders are measured in eighths of a point, so 4 is half a point.
 */
const line = (side: string) =>
  xml(`w:${side}`, { 'w:val': 'single', 'w:sz': 4, 'w:space': 0, 'w:color': 'D9D9D9' });
/**
 * `dxa` is a twentieth of a point, so 108 leaves 5.4 points beside the text.
 */
const cellMargin = (side: string) => xml(`w:${side}`, { 'w:w': 108, 'w:type': 'dxa' });

/**
 * The defaults for the whole document have to stand before the styles. `tablepar` is the style
 * that paragraphs in `td` cells name, and `Table Grid` takes its cell margins from the `Normal
 * Table` it is based on.
 */
export const wordStylesPart = (): string =>
  part(
    'w:styles',
    xml('w:docDefaults', {}, xml('w:rPrDefault', {}, xml('w:rPr', {}, textFont, size(24)))),
    style({ type: 'paragraph', id: 'a', name: 'Normal', isDefault: true }),
    ...headingSizes.map(heading),
    style({
      type: 'paragraph',
      id: 'tablepar',
      name: 'Table Paragraph',
      basedOn: 'a',
      content: xml('w:pPr', {}, xml('w:spacing', { 'w:before': 60, 'w:after': 60 })),
    }),
    style({ type: 'character', id: 'a0', name: 'Default Paragraph Font', isDefault: true }),
    style({
      type: 'character',
      id: 'a5',
      name: 'Hyperlink',
      basedOn: 'a0',
      content: xml('w:rPr', {}, value('color', '3377DD'), value('u', 'single')),
    }),
    style({
      type: 'table',
      id: 'a1',
      name: 'Normal Table',
      isDefault: true,
      content: xml('w:tblPr', {}, xml('w:tblCellMar', {}, ...['left', 'right'].map(cellMargin))),
    }),
    style({
      type: 'table',
      id: 'ad',
      name: 'Table Grid',
      basedOn: 'a1',
      content: xml(
        'w:tblPr',
        {},
        xml('w:tblBorders', {}, ...['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(line)),
      ),
    }),
  );

/**
 * A numbering definition holds at most nine levels, 0 to 8; paragraph levels are capped to match.
 */
const levels = Array.from({ length: 9 }, (_, level) => level);

/**
 * How one level of a list marks its items.
 */
interface LevelForm {
  format: string;
  /**
   * Either the symbol itself or a pattern in which `%1` stands for the count of the first level.
   */
  text: string;
  /**
   * Set for symbols, whose code has its glyph in that font alone; numbers take the font of the
   * text.
   */
  font?: string;
}

const symbol = (code: number): LevelForm => ({
  format: 'bullet',
  text: String.fromCharCode(code),
  font: 'Wingdings',
});

/**
 * Repeats after three levels. With an offset of 1, levels 0 and 1 are decimal, 2 has letters, 3
 * roman numerals and 4 is decimal again. The pattern `%3.` on level 2 shows that level's own
 * count.
 */
const numberForms = ['decimal', 'lowerLetter', 'lowerRoman'];

/** Numbers count by the depth in lists of their kind, which begin `offset` levels in. */
const numbers =
  (offset: number) =>
  (level: number): LevelForm => ({
    format: numberForms[Math.max(level - offset, 0) % numberForms.length],
    text: `%${level + 1}.`,
  });

/** How the levels of the four kinds of lists are marked: bullets, numbers, open and ticked boxes. */
const forms: ((level: number) => LevelForm)[] = [
  level => symbol([0xf06c, 0xf0a1, 0xf06e][level % 3]),
  numbers(0),
  () => symbol(0xf0a8),
  () => symbol(0xf0fe),
];

/** An ordered list that counts for itself. */
export interface OwnNumbering {
  /**
   * Begins at 5, behind the four fixed instances, and has to equal the `numId` that the list's
   * paragraphs name.
   */
  numId: number;
  /** How many lists of another kind it stands in. */
  offset: number;
  /**
   * What the first item counts as, on the level `offset`.
   */
  start: number;
}

/**
 * Writes one definition with its nine levels. The hanging indent equals one step of `levelIndent`,
 * so each mark stands one step left of its text: on level 2 the text begins at 1260 and the mark
 * at 840. As a callback of `map`, it gets the index as its id.
 */
function abstractNumbering(form: (level: number) => LevelForm, id: number): string {
  const written = levels.map(level => {
    const { format, text, font } = form(level);
    const fonts = font && xml('w:rFonts', { 'w:ascii': font, 'w:hAnsi': font, 'w:hint': 'default' });
    return xml(
      'w:lvl',
      { 'w:ilvl': level },
      value('start', 1),
      value('numFmt', format),
      value('lvlText', text),
      value('lvlJc', 'left'),
      xml('w:pPr', {}, xml('w:ind', { 'w:left': levelIndent(level), 'w:hanging': 420 })),
      fonts ? xml('w:rPr', {}, fonts) : '',
    );
  });
  return xml(
    'w:abstractNum',
    { 'w:abstractNumId': id },
    value('multiLevelType', 'hybridMultilevel'),
    ...written,
  );
}

/** The instances 1 to 4, and those of lists that count for themselves. */
export function wordNumberingPart(own: readonly OwnNumbering[]): string {
  // Lists with the same offset share a definition. Offsets 0, 2 and 0 need two, with the ids 4 and
  // 5 behind the fixed 0 to 3.
  const offsets = [...new Set(own.map(({ offset }) => offset))];
  const formOf = (offset: number) => forms.length + offsets.indexOf(offset);
  // Instances of one definition would go on counting from each other, so each level is told where
  // to start. With offset 1 and start 5, level 1 begins at 5 and the others at 1.
  const starts = ({ offset, start }: OwnNumbering) =>
    levels.map(level =>
      xml('w:lvlOverride', { 'w:ilvl': level }, value('startOverride', level === offset ? start : 1)),
    );
  // The schema wants the definitions ahead of the instances that refer to them. Instance ids are
  // one higher than the fixed definitions: 1 refers to 0, and 4 to 3.
  return part(
    'w:numbering',
    ...forms.map(abstractNumbering),
    ...offsets.map(offset => abstractNumbering(numbers(offset), formOf(offset))),
    ...forms.map((_, index) => xml('w:num', { 'w:numId': index + 1 }, value('abstractNumId', index))),
    ...own.map(list =>
      xml('w:num', { 'w:numId': list.numId }, value('abstractNumId', formOf(list.offset)), ...starts(list)),
    ),
  );
}

/**
 * `02` is the character set of symbol fonts, which Wingdings needs for its codes to be found.
 */
export const wordFontTablePart = (): string =>
  part(
    'w:fonts',
    ...['Helvetica Neue', '微软雅黑', 'Times New Roman', 'Courier New', 'Wingdings'].map(name =>
      xml('w:font', { 'w:name': name }, value('charset', name === 'Wingdings' ? '02' : '00')),
    ),
  );

/** Types whose name isn't the extension. */
const imageTypes: { readonly [extension: string]: string } = { jpg: 'jpeg', svg: 'svg+xml' };

/**
 * Completed by a name and `+xml`, as in `document.main+xml`.
 */
const contentTypes = 'application/vnd.openxmlformats-officedocument.wordprocessingml.';

/**
 * Pictures are typed by extension: `png` gives `image/png`, `jpg` gives `image/jpeg`. An extension
 * may have one default in a package, so the list must not hold duplicates. The overrides are
 * needed because the default for `xml` would otherwise apply to the four parts.
 */
export const contentTypesPart = (imageExtensions: readonly string[]): string =>
  xmlDeclaration +
  xml(
    'Types',
    { xmlns: 'http://schemas.openxmlformats.org/package/2006/content-types' },
    xml('Default', {
      Extension: 'rels',
      ContentType: 'application/vnd.openxmlformats-package.relationships+xml',
    }),
    xml('Default', { Extension: 'xml', ContentType: 'application/xml' }),
    ...imageExtensions.map(extension =>
      xml('Default', {
        Extension: extension,
        ContentType: `image/${imageTypes[extension] ?? extension}`,
      }),
    ),
    ...[
      ['document', 'document.main'],
      ['styles', 'styles'],
      ['numbering', 'numbering'],
      ['fontTable', 'fontTable'],
    ].map(([name, type]) =>
      xml('Override', { PartName: `/word/${name}.xml`, ContentType: `${contentTypes}${type}+xml` }),
    ),
  );

/**
 * Where a reader of the package starts. The target has to be the path under which the document
 * part is stored.
 */
export const packageRelationshipsPart = (): string =>
  xmlDeclaration +
  xml(
    'Relationships',
    { xmlns: 'http://schemas.openxmlformats.org/package/2006/relationships' },
    xml('Relationship', {
      Id: 'rId1',
      Type: 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument',
      Target: 'word/document.xml',
    }),
  );

/** An A4 page with margins of two centimetres around the body. */
export const wordDocumentPart = (body: string): string =>
  xmlDeclaration +
  xml(
    'w:document',
    {
      ...main,
      'xmlns:r': 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
      'xmlns:wp': 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing',
    },
    xml(
      'w:body',
      {},
      body,
      xml(
        'w:sectPr',
        {},
        xml('w:pgSz', { 'w:w': 11906, 'w:h': 16838 }),
        xml('w:pgMar', {
          'w:top': 1134,
          'w:right': 1134,
          'w:bottom': 1134,
          'w:left': 1134,
          'w:header': 720,
          'w:footer': 720,
          'w:gutter': 0,
        }),
      ),
    ),
  );
