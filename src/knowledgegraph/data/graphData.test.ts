/*
 * Checks parsing, filtering, clean-up and edge changes on small graphs written as text. `edges`
 * reads a notation such as "A>B B~A" and `written` turns a result back into it, with "!" for an
 * edge that also stands for its opposite, so a case compares two short strings. A stub host, new
 * for each test, collects notifications in `sent` for the tests of failures.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { GraphData, GraphEdge } from '../base/graphTypes';
import { changeEdgeType } from './changeGraph';
import { dedupeGraphEdges, pairKey } from './dedupeGraphEdges';
import { filterGraphData } from './filterGraphData';
import { parseGraphData } from './parseGraphData';

const host = globalThis as any;
let sent: { name: string; info: any }[];

beforeEach(() => {
  sent = [];
  host.corvantaClient = {
    // Info arrives as JSON text, so `sent` holds what survives the writing: an `Error` becomes
    // `{}`, and undefined members vanish.
    postNotification: (name: string, info: string) => sent.push({ name, info: JSON.parse(info) }),
  };
});
afterEach(() => delete host.corvantaClient);

/** "A>B" is a link, "A~B" a recommended one. */
const edges = (text: string): GraphEdge[] =>
  text
    .split(' ')
    .filter(Boolean)
    .map(link => ({
      sourceNodeGuid: link[0],
      destinationNodeGuid: link[2],
      edgeType: link[1] === '>' ? '0' : '1',
    }));
const nodes = (guids: string) => [...guids].map(nodeGuid => ({ nodeGuid, nodeTitle: `title ${nodeGuid}` }));
const written = (data: GraphData) =>
  data
    .edges!.map(
      edge =>
        `${edge.sourceNodeGuid}${Number(edge.edgeType) ? '~' : '>'}${edge.destinationNodeGuid}${edge.hasReverseLink ? '!' : ''}`,
    )
    .join(' ');

// In the case of equal links, each edge looks only for its reverse key, so the second A>B stays
// and replaces the first under "A/B"; B>A then marks that second one. For A>A both keys are "A/A",
// so the second link finds the first as its opposite.
test.each([
  ['opposite links become one', 'A>B B>A', 'A>B!'],
  ['a recommendation gives way to a link against it', 'A~B B>A', 'B>A'],
  ['also when the link comes first', 'A>B B~A', 'A>B'],
  ['opposite recommendations become one', 'A~B B~A', 'A~B!'],
  ['equal links stay, and the later one takes the opposite', 'A>B A>B B>A', 'A>B A>B!'],
  ['a link to itself is its own opposite', 'A>A A>A', 'A>A!'],
  ['links to missing notes go', 'A>X X>A X>Y A>B', 'A>B'],
])('clean-up: %s', (_case, given, expected) => {
  expect(written(dedupeGraphEdges({ nodes: nodes('AB'), edges: edges(given) }))).toBe(expected);
});

test('a graph without lists is an empty one', () => {
  const data: any = { edges: 'none', currentNodeGuid: 'A' };
  expect(dedupeGraphEdges(data)).toEqual({ nodes: [], edges: [], currentNodeGuid: 'A' });
});

test('parsing names the ends once, and says when it can not', () => {
  const data: GraphData = { nodes: nodes('AB'), edges: edges('A>B') };
  expect(parseGraphData(data)).toBe(data);
  expect(data.nodes![0].id).toBe('A');
  // An edge that has a source is skipped whole, so ends that the layout has replaced by node
  // records survive another parse.
  data.edges![0].source = 'kept';
  parseGraphData(data);
  expect(data.edges![0]).toMatchObject({ source: 'kept', target: 'B' });

  // Missing nodes give null and send nothing. Missing edges throw inside the loop, which accounts
  // for the single event below.
  expect(parseGraphData({ edges: [] })).toBeNull();
  expect(() => parseGraphData({ nodes: [] })).toThrow('Can`t parse data!');
  expect(sent).toEqual([
    {
      name: 'analytics',
      info: { category: 'bidi', action: 'error', label: 'error_data_parse', segments: { error: {} } },
    },
  ]);
});

test('the filter keeps titles with the keywords, and the kinds of link that are switched on', () => {
  const titled = ['cab', 'ab', 'AB', 'a b', undefined].map((nodeTitle, i) => ({
    nodeGuid: `${i}`,
    nodeTitle,
  }));
  // Type 7 is neither kind of link, so no setting shows it. The ends A and B match none of the
  // guids 0 to 4, yet the links stay: the filter doesn't look at ends.
  const data = { nodes: titled, edges: [...edges('A>B A~B'), { ...edges('A>B')[0], edgeType: 7 }] };
  const shown = (settings: object) => filterGraphData(data, settings)!;
  expect(shown({ keywords: 'ab' }).nodes!.map(node => node.nodeTitle)).toEqual(['cab', 'ab']);
  // Every title contains the empty text, and a missing title counts as empty, so all five stay.
  expect(shown({ keywords: '' }).nodes).toHaveLength(5);
  expect(written(shown({ enableRecommend: true }))).toBe('A~B');
  expect(written(shown({ enableBiDirectionLink: true }))).toBe('A>B');
  expect(() => filterGraphData({ nodes: [] }, {})).toThrow('Can`t filter data!');
  expect(sent[0].info.segments).toEqual({ error: {}, nodes: 0, cfg: {} });
});

test('an accepted recommendation takes the direction of the new link', () => {
  // Both edges start with the reverse mark, so that its removal from the changed one can be seen.
  const [ab, bc] = edges('A~B B~C').map(edge => ({
    ...edge,
    source: edge.sourceNodeGuid,
    hasReverseLink: true,
  }));
  const [changed] = edges('B>A');
  // `bc` stands first but joins other notes. `ab` matches B>A by its reversed key, goes from type
  // 1 to 0 and has its ends swapped.
  expect(changeEdgeType([bc, ab], changed)).toBe(ab);
  expect(pairKey(ab)).toBe('B/A');
  expect(ab).not.toHaveProperty('hasReverseLink');
  // The same change again finds type 0 already there, and A>C finds no edge: both give undefined.
  expect(changeEdgeType([bc, ab], changed)).toBeUndefined();
  expect(changeEdgeType([bc, ab], edges('A>C')[0])).toBeUndefined();
});
