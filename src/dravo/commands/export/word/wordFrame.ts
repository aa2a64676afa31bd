/*
 * Wraps the finished body markup into the XML of a Word main document part: declaration,
 * namespaces, background and page settings. The page measures are kept here once, and both the
 * section settings and the room exported for pictures are derived from them.
 */
import { xmlDeclaration } from '../../../../common/word/wordRelationshipsPart';
import { xml } from '../../../../common/word/xml';

const office = 'http://schemas.microsoft.com/office/word';
const open = 'http://schemas.openxmlformats.org';

/**
 * The prefixes named in mc:Ignorable below have to be among these, as a prefix that isn't declared
 * makes the document invalid.
 */
const namespaces = {
  wpc: `${office}/2010/wordprocessingCanvas`,
  cx: 'http://schemas.microsoft.com/office/drawing/2014/chartex',
  mc: `${open}/markup-compatibility/2006`,
  o: 'urn:schemas-microsoft-com:office:office',
  r: `${open}/officeDocument/2006/relationships`,
  m: `${open}/officeDocument/2006/math`,
  v: 'urn:schemas-microsoft-com:vml',
  wp14: `${office}/2010/wordprocessingDrawing`,
  wp: `${open}/drawingml/2006/wordprocessingDrawing`,
  w10: 'urn:schemas-microsoft-com:office:word',
  w: `${open}/wordprocessingml/2006/main`,
  w14: `${office}/2010/wordml`,
  w15: `${office}/2012/wordml`,
  w16se: `${office}/2015/wordml/symex`,
  wpg: `${office}/2010/wordprocessingGroup`,
  wpi: `${office}/2010/wordprocessingInk`,
  wne: `${office}/2006/wordml`,
  wps: `${office}/2010/wordprocessingShape`,
};

const declared = Object.fromEntries(
  Object.entries(namespaces).map(([prefix, name]) => [`xmlns:${prefix}`, name]),
);

/**
 * In twentieths of a point, like the margin, so 1440 is an inch.
 */
const paper = { width: 11905, height: 16837 };
const margin = 1440;
/**
 * What the margins leave for content: 9025 by 13957, in the same unit.
 */
export const room = { width: paper.width - 2 * margin, height: paper.height - 2 * margin };

/**
 * Has to be the last child of the body, where WordprocessingML expects the settings of the final
 * section.
 */
const section = xml(
  'w:sectPr',
  {},
  xml('w:pgSz', { 'w:w': paper.width, 'w:h': paper.height, 'w:orient': 'portrait' }),
  xml('w:pgMar', {
    'w:top': margin,
    'w:right': margin,
    'w:bottom': margin,
    'w:left': margin,
    'w:header': 708,
    'w:footer': 708,
    'w:gutter': 0,
  }),
  '<w:pgNumType/>',
  xml('w:titlePg', { 'w:val': 'false' }),
  xml('w:docGrid', { 'w:linePitch': 360 }),
);

/** The main part around its body: an A4 page with margins of an inch. */
export const documentFileContent = (body: string): string =>
  xmlDeclaration +
  xml(
    'w:document',
    { ...declared, 'mc:Ignorable': 'w14 w15 w16se wp14' },
    '<w:background w:color="FFFFFF"/>',
    xml('w:body', {}, body, section),
  );
