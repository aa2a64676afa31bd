import { isCodeBlock, isHr, isLi, isList, isTable, isVqnote, isVqtable, matches } from '../dom/nodeKinds';
import { EditorLogger } from '../log/editorLog';
import { nodesIn } from '../range/nodesIn';
import { normalize } from '../range/normalize';

const log = new EditorLogger('dravo.util.structure');

/** Kinds of content, and commands that make some. */
const structuretypes =
  'TEXT CODE CRYPTO EMOTICON HR LIST RESOURCE TABLE TODO CMD_CODE CMD_CRYPTO CMD_HR CMD_INDENT CMD_LIST ' +
  'CMD_TODO TYPE_LIST';

/** What may stand in what. */
const allowed = {
  NOTE: structuretypes,
  LIST: 'CRYPTO EMOTICON HR LIST RESOURCE TEXT TODO CMD_CRYPTO CMD_HR CMD_INDENT CMD_LIST CMD_TODO',
  TABLE: 'CRYPTO EMOTICON LIST RESOURCE TEXT TODO CMD_CRYPTO CMD_INDENT CMD_LIST CMD_TODO TYPE_LIST',
  CODE: 'TEXT CMD_CODE',
  CRYPTO: 'TEXT',
  HR: 'CMD_HR',
  TODO: 'CMD_INDENT CMD_LIST CMD_TODO',
  TEXT: '',
  RESOURCE: '',
};

type Container = keyof typeof allowed;

function typeOf(node: Node): Container | undefined {
  if (isLi(node) || isList(node)) return 'LIST';
  if (isTable(node) || isVqtable(node)) return 'TABLE';
  if (isHr(node)) return 'HR';
  if (isCodeBlock(node)) return 'CODE';
  if (matches(node, '.vq-crypt, .vq-crypt-revealed')) return 'CRYPTO';
  if (matches(node, '.vq-todo')) return 'TODO';
  if (matches(node, 'vq-media, .vq-media, img')) return 'RESOURCE';
  if (isVqnote(node)) return 'NOTE';
}

const structures =
  'li, ol, ul, table, vq-table, hr, .vq-code, [data-vq-codeblock], .vq-crypt, .vq-crypt-revealed, .vq-todo, vq-media, .vq-media';

const isContainer = (name: string): name is Container => Object.hasOwn(allowed, name);
const allows = (container: Container, item: string) => allowed[container].split(' ').includes(item);

function containerOf(node: Node): Container {
  let container: Container | undefined;
  for (let at: Node | null = node; at && !container; at = at.parentNode) container = typeOf(at);
  return container ?? 'NOTE';
}

/** Whether the content may stand in that kind of structure, or at a node by the nearest structure around it. */
export function itemAllowed(item: string, place: string | Node): boolean {
  const container = typeof place === 'string' ? place : containerOf(place);
  if (!allows('NOTE', item)) log.severe(`structure.itemAllowed: unknown item type ${item}`);
  if (isContainer(container)) return allows(container, item);
  log.severe(`structure.itemAllowed: unknown container type ${container}`);
  return false;
}

export const itemsAllowed = (items: readonly string[], node: Node): boolean =>
  items.every(item => itemAllowed(item, node));

/** The kinds of structure in the content; what stands within a structure is that one's matter. */
export function getTypes(node: Node): Set<string> {
  const own = typeOf(node);
  return new Set(own && own !== 'NOTE' ? [own] : [...node.childNodes].flatMap(child => [...getTypes(child)]));
}

/** Whether it may stand wherever something is selected; `containerOnly` saves looking at each place. */
export function itemAllowedInRange(item: string, given: Range, containerOnly = false): boolean {
  const range = normalize(given);
  const container = range.commonAncestorContainer;
  if (!itemAllowed(item, container)) return false;
  if (range.collapsed || containerOnly || !(container instanceof Element)) return true;
  // All that stands in no structure of its own is answered for by the container.
  for (const node of nodesIn(range))
    if (matches(node, structures) && !itemAllowed(item, typeOf(node)!)) return false;
  return true;
}
