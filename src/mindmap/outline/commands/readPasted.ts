import {
  COPIED_NODES_ATTRIBUTE,
  COPY_MUTI_NODE_TEXT,
  COPY_PLACEHOLDER,
  namesOf,
} from '../../../common/text/mindMapMarks';
import { parseJson } from '../../../common/text/parseJson';
import type { RichTextValue } from '../../base/richText/RichTextEditor';
import { copiedMarkup, readNodeRecords, textOfMarkup } from '../../base/tree/copiedNodes';
import { isNodeRecord, readTree } from '../../base/tree/nodeRecords';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { asParagraphs, isTextAlone, markupOf } from '../tree/nodeText';

/** The clipboard as the host sends it: whole, or one of its forms by `type`. */
export interface Clipboard {
  html?: string;
  htmltext?: string;
  plain?: string;
  plaintext?: string;
  type?: string;
  value?: string;
}

export interface Pasted {
  /** For a field without formats. */
  text: string;
  /** For the node being written; empty when there is nothing to insert. */
  markup: string;
  /** The texts of further nodes. */
  others: RichTextValue[];
  /** Whole rows of an outline, or branches of a map. */
  rows: MindMapNode[];
}

/** Only what was copied from a node keeps its formats: of other markup the words are taken. */
export function readPasted(given: Clipboard | string): Pasted {
  const record: Clipboard = typeof given === 'string' ? parseJson(given) : given;
  const { html, htmltext, plain, plaintext }: Clipboard = record.type
    ? { [record.type]: record.value }
    : record;
  const source = String(html || htmltext || '');
  const words = String(plain || plaintext || '');
  const records = [readNodeRecords(source, words)].flat();
  const nodes = records.every(isNodeRecord) ? records : [];
  // Of nodes in a map that are nothing but texts, the texts are wanted.
  if (source.includes(COPIED_NODES_ATTRIBUTE) ? nodes.length : !nodes.every(isTextAlone))
    return { text: namesOf(nodes).join('\n'), markup: source || words, others: [], rows: nodes };
  const copied = source.includes(COPY_PLACEHOLDER) ? copiedMarkup(source) : '';
  const hasNames = words.includes(COPY_MUTI_NODE_TEXT);
  if (hasNames || nodes.length > 0) {
    const given: RichTextValue[] =
      nodes.length > 0
        ? nodes.map(readTree).map(node => ({ plain: node.name ?? '', html: markupOf(node, false) }))
        : words.split(COPY_MUTI_NODE_TEXT).map(plain => ({ plain, html: asParagraphs(plain) }));
    // An empty node has nothing to paste, and keeps none of the others away.
    const texts = given.filter(({ plain }) => plain);
    return {
      text: texts.map(({ plain }) => plain).join('\n'),
      markup: texts.at(-1)?.html ?? '',
      others: texts.slice(0, -1),
      rows: [],
    };
  }
  const text = words.replace(COPY_PLACEHOLDER, '') || textOfMarkup(copied || source);
  return { text, markup: copied || (text && asParagraphs(text)), others: [], rows: [] };
}
