import { addressRuns } from '../trust/addresses';
import { xml } from './xml';

export interface Relationship {
  id: string;
  type: 'hyperlink' | 'image';
  target: string;
}

/** What the walk through the note adds to. */
export interface WordExportParts {
  bodyContent: string;
  relsArray: Relationship[];
}

/** Adds a link or a picture, and gives its id. An address that runs gets none: its text leads nowhere. */
export function relate(relsArray: Relationship[], type: Relationship['type'], target: unknown): string {
  if (addressRuns(String(target))) return '';
  const id = `rId${relsArray.length + 1}`;
  relsArray.push({ id, type, target: String(target ?? '') });
  return id;
}

const typeBase = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/';
const namespace = 'http://schemas.openxmlformats.org/package/2006/relationships';
export const xmlDeclaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';

/** The parts that every document has, by their type's name. */
const fixedParts = [
  ['styles', 'styles.xml'],
  ['numbering', 'numbering.xml'],
  ['fontTable', 'fontTable.xml'],
];

/** Lists every link and picture, and the parts that the body refers to by name. */
export function wordRelationshipsPart(relsArray: readonly Relationship[]): string {
  const own = relsArray.map(({ id, type, target }) =>
    xml('Relationship', {
      Id: id,
      Type: typeBase + type,
      Target: target,
      TargetMode: type === 'hyperlink' ? 'External' : undefined,
    }),
  );
  const fixed = fixedParts.map(([type, target], index) =>
    xml('Relationship', { Id: `rId${relsArray.length + index + 1}`, Type: typeBase + type, Target: target }),
  );
  return xmlDeclaration + xml('Relationships', { xmlns: namespace }, ...own, ...fixed);
}
