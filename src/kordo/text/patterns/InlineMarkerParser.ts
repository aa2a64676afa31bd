/** What a pair of markers around text makes of it. */
export interface MarkedText {
  /** The offset of the opening marker. */
  start: number;
  /** Behind the closing marker. */
  end: number;
  name: 'italic' | 'bold' | 'strikethrough' | 'highlight' | 'subscript' | 'superscript';
  /** The length of each marker. */
  size: 1 | 2;
}

type Name = MarkedText['name'];
type Plain = 'text' | 'italic' | 'bold' | 'highlight' | 'highlight2' | 'sub' | 'sub2' | 'sup';

interface MarkerNode {
  type: Plain | 'opens' | 'closes';
  content: string;
  /** Of a marker that has its partner. */
  name?: Name;
}

const kinds: { readonly [token: string]: Plain } = {
  '*': 'italic',
  '=': 'highlight',
  '~': 'sub',
  '^': 'sup',
};

/** A marker right behind one of the same kind becomes the second half of a double one. */
const doubled: { readonly [type: string]: { type: Plain; name: Name } } = {
  italic: { type: 'bold', name: 'bold' },
  highlight: { type: 'highlight2', name: 'highlight' },
  sub: { type: 'sub2', name: 'strikethrough' },
};

/** What is left over of a double marker can open a single one. */
const single: { readonly [type: string]: { opening: readonly string[]; name: Name } } = {
  italic: { opening: ['italic', 'bold'], name: 'italic' },
  sub: { opening: ['sub', 'sub2'], name: 'subscript' },
  sup: { opening: ['sup'], name: 'superscript' },
};

/** The nearest node before the index that can open a pair: text stands between the two. */
function findOpening(chain: readonly MarkerNode[], index: number, types: readonly string[]): number {
  let hasText = false;
  for (let i = index - 1; i >= 0; i--) {
    if (hasText && types.includes(chain[i].type)) return i;
    hasText ||= chain[i].type === 'text';
  }
  return -1;
}

function pair(opening: MarkerNode, closing: MarkerNode, name: Name): void {
  Object.assign(opening, { type: 'opens', name });
  Object.assign(closing, { type: 'closes', name });
}

/** The text as a chain of markers and what stands between them; a paired double marker is one node. */
function chainOf(text: string): MarkerNode[] {
  const chain: MarkerNode[] = [];
  for (const content of text.match(/[^*=~^\n]+|[*=~^\n]/g) ?? []) {
    const node: MarkerNode = { type: kinds[content] ?? 'text', content };
    const before = chain.at(-1);
    const double = doubled[node.type];
    chain.push(node);
    if (!double || !before || ![node.type, double.type].includes(before.type as Plain)) continue;
    node.type = double.type;
    const last = chain.length - 1;
    const opening = findOpening(chain, last, [double.type]);
    if (opening < 0) continue;
    pair(chain[opening], node, double.name);
    chain.splice(last - 1, 1);
    chain.splice(opening - 1, 1);
  }
  return chain;
}

function pairSingleMarkers(chain: readonly MarkerNode[]): void {
  chain.forEach((node, index) => {
    const row = single[node.type];
    const opening = row ? findOpening(chain, index, row.opening) : -1;
    if (opening >= 0) pair(chain[opening], node, row.name);
  });
}

/** The pairs, in the order in which they close. */
function toArray(chain: readonly MarkerNode[]): MarkedText[] {
  const open = new Map<Name, MarkedText[]>();
  const found: MarkedText[] = [];
  let offset = 0;
  for (const { type, name, content } of chain) {
    if (!name) {
      offset += content.length;
      continue;
    }
    const size = ['bold', 'strikethrough', 'highlight'].includes(name) ? 2 : 1;
    const waiting = open.get(name) ?? [];
    open.set(name, waiting);
    if (type === 'opens') waiting.push({ start: offset, end: offset, name, size });
    offset += size;
    const opened = type === 'closes' && waiting.pop();
    if (opened) found.push({ ...opened, end: offset });
  }
  return found;
}

/** Finds text between inline markers, such as a word in double asterisks. */
export const InlineMarkerParser = {
  /** Nothing for a text that doesn't end with a marker. */
  parse(text: string): MarkedText[] {
    if (!/[*=~^\n]$/.test(text)) return [];
    const chain = chainOf(text);
    pairSingleMarkers(chain);
    return toArray(chain);
  },
};
