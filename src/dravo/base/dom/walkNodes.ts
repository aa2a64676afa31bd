import { getTagName, isBlockNode, isInlineNode, isTextNode, isVqnote } from './nodeKinds';

export const index = (node: Node): number =>
  node.parentNode ? Array.prototype.indexOf.call(node.parentNode.childNodes, node) : 0;

export const getNodeLength = (node: Node): number =>
  isTextNode(node) ? node.length : node.childNodes.length;

/** The way down from the note to the node, which a copy of the note has too. */
export function pathOf(node: Node): number[] {
  const path: number[] = [];
  for (let at: Node | null = node; at?.parentNode && !isVqnote(at); at = at.parentNode)
    path.unshift(index(at));
  return path;
}

export const nodeAt = (note: Node, path: readonly number[]): Node =>
  path.reduce((node, at) => node.childNodes[at], note);

type NodeTest = (node: Node) => boolean;

/** The nearest ancestor that passes the test; `includeNode` asks the node itself first. */
export function getAncestor(node: Node | null, test: NodeTest, includeNode = false): HTMLElement | null {
  let at = includeNode ? node : (node?.parentNode ?? null);
  while (at && !test(at)) at = at.parentNode;
  return at as HTMLElement | null;
}

/** The nearest element that matches, the node itself included. */
export function closest(node: Node | null | undefined, selector: string): HTMLElement | null {
  const element = node instanceof Element ? node : node?.parentElement;
  return (element?.closest(selector) as HTMLElement | null | undefined) ?? null;
}

/** Outermost first, without the node itself. */
export function ancestors(node: Node): Node[] {
  const found: Node[] = [];
  for (let at = node.parentNode; at; at = at.parentNode) found.unshift(at);
  return found;
}

/** The first node after the node's subtree, in document order. */
export function nextNodeDescendants(node: Node, root?: Node | null): Node | null {
  for (let at: Node | null = node; at && at !== root; at = at.parentNode)
    if (at.nextSibling) return at.nextSibling;
  return null;
}

export const nextNode = (node: Node, root?: Node | null): Node | null =>
  node.firstChild ?? nextNodeDescendants(node, root);

export function previousNode(node: Node, root?: Node | null): Node | null {
  if (node === root) return null;
  let at = node.previousSibling;
  if (!at) return node.parentNode;
  while (at.lastChild) at = at.lastChild;
  return at;
}

/**
 * Texts, elements without children, and elements of the tags in `leafTags`, in document order.
 */
export function getNodeLeaves(root: Node | null, leafTags: readonly string[] = []): Node[] {
  const leaves: Node[] = [];
  const visit = (node: Node) => {
    for (let child = node.firstChild; child; child = child.nextSibling)
      if (!child.firstChild || leafTags.includes(getTagName(child))) leaves.push(child);
      else visit(child);
  };
  if (root) visit(root);
  return leaves;
}

/** The first content leaf: where a caret at the start of the node stands. */
export function startContent(node: Node): Node {
  let at = node;
  while (at.firstChild) at = at.firstChild;
  return at;
}

export function endContent(node: Node): Node {
  let at = node;
  while (at.lastChild) at = at.lastChild;
  return at;
}

/** The run of inline siblings that the node belongs to. */
export function contiguousInlineSiblings(node: Node): Node[] {
  const run = [node];
  for (let at = node.previousSibling; at && isInlineNode(at); at = at.previousSibling) run.unshift(at);
  for (let at = node.nextSibling; at && isInlineNode(at); at = at.nextSibling) run.push(at);
  return run;
}

export const blockAncestor = (node: Node): HTMLElement | null => getAncestor(node, isBlockNode);

/** The inline elements from the node's line down to the node itself, the outermost first. */
export function inlineAncestors(node: Node): HTMLElement[] {
  const found: HTMLElement[] = [];
  for (let at = closest(node, '*'); at && isInlineNode(at); at = at.parentElement) found.unshift(at);
  return found;
}

/** The texts in the node, or the text that it is. */
export function textsIn(root: Node): Text[] {
  const texts: Text[] = [];
  for (let at: Node | null = root; at; at = nextNode(at, root)) if (isTextNode(at)) texts.push(at);
  return texts;
}

/** What stands beside the node in its line, or in a block beside that. */
export function beside(node: Node, side: 'previousSibling' | 'nextSibling'): Node | null {
  let at = node;
  while (!at[side] && isInlineNode(at.parentNode)) at = at.parentNode!;
  return at[side];
}
