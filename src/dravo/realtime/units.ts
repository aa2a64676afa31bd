/**
 * A shared note is one row of units: letters, objects, and behind each line its end, which says in which
 * blocks the line stands. So splitting, joining, or making a list or a heading of a line moves no letter, and
 * what somebody else writes there meanwhile has its place.
 */
export interface Unit<InBlock extends Block = Block> {
  kind: 'letter' | 'object' | 'end';
  /** A code point, or an object's stored markup. */
  value: string;
  formats: Formats;
  /** Of an end: the blocks around its line, the outermost first. */
  path: readonly InBlock[];
}

export interface Block {
  tag: string;
  /** Its attributes, as `pack` writes them. */
  looks: string;
}

export type Texts = Record<string, string>;

/** Packed, so that equal formats are one value. */
export type Formats = string;

export const plain = '{}';
export const noPath: readonly never[] = [];

export const pack = (texts: Texts): string =>
  JSON.stringify(Object.fromEntries(Object.entries(texts).sort(([a], [b]) => (a < b ? -1 : 1))));

/** It may come from a peer: all that isn't a text by a name is left out. */
export function unpack(packed: unknown): Texts {
  try {
    const entries = Object.entries(JSON.parse(packed as string));
    return Object.fromEntries(
      entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
    );
  } catch {
    return {};
  }
}

/** The names of formats begin with their kind. */
export const formatKinds = { comment: 'comment ', element: 'element ', style: 'style ' } as const;

/** Under this name a table's looks hold its columns, which have no lines. */
export const columnsName = 'columns';

/** Elements that stand in a line as one unit. */
export const objectSelector = 'img, map, vq-media, vq-todo, vq-crypt, a[name]:empty';

/** Where each line begins, and where the last one stops. */
export function lineBounds(units: readonly Unit[]): number[] {
  const bounds = [0];
  for (let i = 0; i < units.length; i++)
    if (units[i].kind === 'end' || i === units.length - 1) bounds.push(i + 1);
  return bounds;
}
