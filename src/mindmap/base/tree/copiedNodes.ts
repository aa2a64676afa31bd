import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import {
  COPIED_NODES_ATTRIBUTE as attribute,
  COPY_PLACEHOLDER,
  writeList,
} from '../../../common/text/mindMapMarks';
import { isNodeRecord } from './nodeRecords';
import type { MindMapNode } from './treeRecord';

/** Nodes for the clipboard: other programs take the list of their names, and a map takes them whole. */
export const writeCopiedNodes = (nodes: MindMapNode[]): string =>
  writeList(nodes).replace('<ul>', () => `<ul ${attribute}="${escapeMarkup(JSON.stringify(nodes))}">`);

/** The words of markup, a line for each of its lines. Windows puts a head before it. */
export function textOfMarkup(html: string): string {
  const markup = parseInert(html.replace(/^(?:(?:Version|(?:Start|End)\w+|SourceURL):.*\s+)+/, ''));
  for (const unseen of markup.querySelectorAll('style, script, title')) unseen.remove();
  for (const line of markup.querySelectorAll('p, div, li, br, tr, h1, h2, h3')) line.after('\n');
  return (markup.textContent ?? '').replace(/\s*\n\s*/g, '\n').trim();
}

/** What stands behind our mark, without what clipboards and hosts put around it. */
export function copiedMarkup(html: string): string {
  const quoted = /^\s*"(.*)"\s*$/s.exec(html)?.[1].replaceAll('\\"', '"') ?? html;
  const behindMark = quoted.slice(quoted.indexOf(COPY_PLACEHOLDER) + COPY_PLACEHOLDER.length);
  return behindMark
    .replace(/^(?:[^<>]*>|<\/(?:p|span)>)/, '')
    .replace(/\s*(?:<!--EndFragment-->|<\/body>).*$/s, '');
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The records that an outline's list came from; none if it is another one. */
function readCopiedNodes(html: string): MindMapNode[] {
  if (!html.includes(attribute)) return [];
  const nodes = parse(parseInert(html).querySelector(`[${attribute}]`)?.getAttribute(attribute) ?? '');
  return Array.isArray(nodes) && nodes.every(isNodeRecord) ? nodes : [];
}

/**
 * A service's answer, say, that a browser shows, has ids and names too. It comes with itself as its words, and nodes
 * come with their names.
 */
const isOtherData = (markup: string, words: string): boolean =>
  textOfMarkup(markup).replace(/\s/g, '') === words.replace(/\s/g, '') &&
  !/"(?:html|parent|children)":/.test(words);

/** The records that a copy or cut of nodes has left in the clipboard's texts. A sentence around them makes them words. */
export function readNodeRecords(html: string, plain = ''): unknown {
  const rows = readCopiedNodes(html);
  if (rows.length) return rows;
  const markup = html.replaceAll(COPY_PLACEHOLDER, '');
  // A full stop would end at the line separators that such records hold as they are.
  const written = /\[?\{[^\r\n]*\}\]?/.exec(markup)?.[0];
  const marked = plain.includes(COPY_PLACEHOLDER) ? plain.replaceAll(COPY_PLACEHOLDER, '') : '';
  const standsAlone = written && /^[\s"]*$/.test(textOfMarkup(markup.replace(written, '')));
  const text = standsAlone && !isOtherData(markup, plain) ? written : '';
  // Some clients hand the text over with its quotes escaped once more.
  return [text, text.replaceAll('\\"', '"'), marked, marked.replaceAll('\\"', '"')].map(parse).find(Boolean);
}
