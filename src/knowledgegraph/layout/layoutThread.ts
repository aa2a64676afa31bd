/*
 * Turns notes and edges into numbered arrays, steps placeNodes through them and posts the
 * progress, then the notes with their places. The work is cut into turns, and between them the
 * thread can hear new orders. A start or stop changes `current`, which ends the older layout
 * without a further answer.
 */
import type { GraphEdge, GraphNode } from '../base/graphTypes';
import { placeNodes } from './placeNodes';

/** What the page tells the layout thread. `run` numbers the layouts, and comes back with each answer. */
export type LayoutOrder =
  | { type: 'start'; run: number; nodes: GraphNode[]; edges: GraphEdge[]; width: number; height: number }
  | { type: 'stop' };

export type LayoutAnswer =
  | { type: 'tick'; run: number; progress: number }
  | { type: 'complete'; run: number; nodes: GraphNode[]; edges: GraphEdge[] };

/** So long the thread works at one go, in milliseconds: then it hears whether it is to stop. */
const turn = 30;
/**
 * The run that may go on; 0 is none, as LayoutWorker counts from 1.
 */
let current = 0;

const answer = (message: LayoutAnswer) => postMessage(message);

/** Half the width of the dot and of the title below it, of which 20 characters show. */
const halfWidthOf = (node: GraphNode) => {
  // Six narrow characters give 40.8, so 25.4 in the end; three give 20.4, which is raised to 30
  // and yields 20.
  let width = 0;
  for (const character of Array.from(String(node.nodeTitle ?? '').slice(0, 40)).slice(0, 20))
    width += character.codePointAt(0)! > 0x2e7f ? 12 : 6.8;
  return Math.max(width, 30) / 2 + 5;
};

const start = ({ run, nodes, edges, width, height }: Extract<LayoutOrder, { type: 'start' }>) => {
  const numbers = new Map(nodes.map((node, number) => [node.nodeGuid, number]));
  const links: number[] = [];
  for (const edge of edges) {
    const source = numbers.get(edge.sourceNodeGuid);
    const target = numbers.get(edge.destinationNodeGuid);
    if (source !== undefined && target !== undefined) links.push(source, target);
  }
  // Groups are numbered from 0 as they appear: communities 7, 3, 7 become 0, 1, 0. Notes without
  // one share a group.
  const groupNumbers = new Map<number, number>();
  const groups = nodes.map(({ community = -1 }) => {
    if (!groupNumbers.has(community)) groupNumbers.set(community, groupNumbers.size);
    return groupNumbers.get(community)!;
  });
  const placing = placeNodes({
    halfWidths: Float64Array.from(nodes, halfWidthOf),
    links: Int32Array.from(links),
    groups: Int32Array.from(groups),
    width,
    height,
  });

  // Places count from the middle: in a width of 400, an x of -50 becomes 150.
  const finish = (x: Float64Array, y: Float64Array) => {
    nodes.forEach((node, i) => {
      node.x = x[i] + width / 2;
      node.y = y[i] + height / 2;
    });
    for (const edge of edges) {
      edge.source = nodes[numbers.get(edge.sourceNodeGuid)!];
      edge.target = nodes[numbers.get(edge.destinationNodeGuid)!];
    }
    answer({ type: 'complete', run, nodes, edges });
  };

  // A message to itself queues the next turn behind orders already waiting; a plain loop would
  // never let them in.
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    const end = performance.now() + turn;
    // A step is never interrupted, so a long one can outlast the turn.
    while (run === current) {
      const step = placing.next();
      if (step.done) return finish(step.value.x, step.value.y);
      if (performance.now() < end) continue;
      answer({ type: 'tick', run, progress: step.value });
      return port2.postMessage(null);
    }
  };
  port2.postMessage(null);
};

addEventListener('message', ({ data }: MessageEvent<LayoutOrder>) => {
  if (data.type === 'start') {
    current = data.run;
    start(data);
  } else current = 0;
});
