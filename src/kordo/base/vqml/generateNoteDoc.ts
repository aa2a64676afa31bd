import type { Node, Schema } from 'prosemirror-model';
import { ResourceManager } from '../resources/ResourceManager';
import { normalizeDoc } from './markupNormalizer';
import { normalizeIrregularBlocks, readMarkup } from './readMarkup';
import { cutHiddenElements } from './staging/hiddenElements';
import { spreadBlockStyles } from './staging/spreadBlockStyles';
import { stageNote } from './staging/stageNote';
import { VqmlParser } from './vqmlParser';
import { vqmlWriter } from './vqmlWriter';

export interface NoteReadOptions {
  /** The note's resource records, by which its media elements are told apart. */
  resources?: unknown;
  /** Sets every block aside as foreign content: for notes that can't be read otherwise. */
  forceForeign?: boolean;
}

function readStaged(container: Element, schema: Schema): Node {
  normalizeIrregularBlocks(container);
  spreadBlockStyles(container);
  return VqmlParser.fromSchema(schema).parse(container, { preserveWhitespace: 'full' });
}

/** The document of a stored note. */
export function generateNoteDoc(
  markup: string,
  schema: Schema,
  { resources, forceForeign = false }: NoteReadOptions = {},
): Node {
  const { markup: visible, hidden } = cutHiddenElements(markup);
  vqmlWriter.setHiddenElementString(hidden);
  const container = stageNote(visible);
  ResourceManager.setResourceMap(resources);
  if (forceForeign) return readMarkup(container, schema, structure => normalizeDoc(structure, true, false));
  return readStaged(container, schema);
}

/** Notes of this length take noticeably long to build. */
const longNote = 100_000;
/** More than fills a screen. */
const firstScreen = 10_000;

/** The first blocks of a long note, to be shown while the rest is built; null for a note that needs none. */
export function readFirstScreen(
  markup: string,
  schema: Schema,
  { resources }: Pick<NoteReadOptions, 'resources'> = {},
): Node | null {
  if (markup.length < longNote) return null;
  const { markup: visible } = cutHiddenElements(markup.slice(0, 4 * firstScreen));
  const container = stageNote(visible.slice(0, visible.lastIndexOf('<', firstScreen)));
  // The last block is cut somewhere.
  container.lastChild?.remove();
  if (!container.firstChild) return null;
  ResourceManager.setResourceMap(resources);
  return readStaged(container, schema);
}

/** The blocks of a piece of markup that goes into the open note. */
export function readBlocks(markup: string, schema: Schema): Node {
  const container = stageNote(markup);
  return readStaged(container, schema);
}
