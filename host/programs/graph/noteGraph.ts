import type { GraphData, GraphEdge } from '../../../src/knowledgegraph/base/graphTypes';
import type { Note } from '../program';

const linkPrefix = 'corvanta:///view/';

export const noteLink = (guid: string) => linkPrefix + guid;
export const guidOfLink = (href: string) =>
  href.startsWith(linkPrefix) ? href.slice(linkPrefix.length).split(/[/?#]/)[0] : undefined;

const parse = ({ vqml }: Note) => new DOMParser().parseFromString(vqml, 'text/html').body;
const blockTexts = (body: HTMLElement) =>
  [...(body.querySelector('vq-note')?.children ?? [])].map(block => block.textContent).join(' ');

export const textOf = (note: Note) => blockTexts(parse(note));

function read(note: Note) {
  const body = parse(note);
  const linked = [...body.querySelectorAll('a')].map(link => guidOfLink(link.getAttribute('href') ?? ''));
  const text = blockTexts(body);
  return { note, text, linked: new Set(linked), tags: text.match(/(?<=#)[\p{L}\p{N}]+/gu) ?? [] };
}

/**
 * The notes with the links that their texts hold. Where a note only mentions another one's title, a
 * link is recommended, unless it is shared: a link in its file would never reach its room. Words after a
 * "#" are tags.
 */
export function noteGraph(notes: Note[]): Required<Pick<GraphData, 'nodes' | 'edges'>> {
  const texts = notes.map(read);
  const edges: GraphEdge[] = [];
  for (const { note, text, linked } of texts) {
    for (const { guid, title } of notes) {
      const isMentioned = !note.shared && title.length > 1 && text.includes(title);
      if (guid === note.guid || !(linked.has(guid) || isMentioned)) continue;
      edges.push({
        sourceNodeGuid: note.guid,
        destinationNodeGuid: guid,
        edgeType: linked.has(guid) ? '0' : '1',
      });
    }
  }
  const nodes = texts.map(({ note: { guid, title }, tags }) => ({
    nodeGuid: guid,
    nodeTitle: title || 'Untitled',
    nodeInternalUrl: noteLink(guid),
    tags: tags.map(tagTitle => ({ tagTitle })),
  }));
  return { nodes, edges };
}

/** The part of the graph that the links of one note reach. */
export function linksOf(guid: string, { nodes, edges }: ReturnType<typeof noteGraph>) {
  const own = edges.filter(
    edge => edge.edgeType === '0' && [edge.sourceNodeGuid, edge.destinationNodeGuid].includes(guid),
  );
  const reached = new Set([guid, ...own.flatMap(edge => [edge.sourceNodeGuid, edge.destinationNodeGuid])]);
  return { nodes: nodes.filter(node => reached.has(node.nodeGuid)), edges: own, currentNodeGuid: guid };
}
