import { commonPairs, gapsBetween } from '../../../common/data/commonPairs';
import { rewriteText } from '../../base/dom/changeText';
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { isElementNode, isTextNode } from '../../base/dom/nodeKinds';
import type { RealtimeHooks } from '../../base/editor/RealtimeLayer';
import { dateWords } from '../../base/styles/metadata';
import { getStyle } from '../../base/styles/styleText';
import { shownObjects } from './readPage';

export interface ReshapeOptions {
  hooks: RealtimeHooks;
  /** A line that is right as it is, and holds more than its text: a composition, or styles for the next letter. */
  spared?: Node;
}

/** They tell of the page's state: what is selected or active, and what has been drawn. */
const ownAttributes = ['class', 'data-lazy', 'data-ref'];

const isTaskList = (element: Element) => element.matches('img.tasklist');

const textOf = (node: Node) =>
  (node.textContent ?? '').replaceAll(zeroWidthSpace, '').replaceAll('\u00a0', ' ');

/** Nodes of one kind can become each other. What can't be looked into is a kind of its own. */
function kindOf(node: Node, hooks: RealtimeHooks): { kind: string; isWhole: boolean } {
  if (!isElementNode(node)) return { kind: node.nodeName, isWhole: false };
  const { localName, dataset, classList } = node;
  const hook = Object.hasOwn(hooks, dataset.hook ?? '') ? hooks[dataset.hook!] : undefined;
  if (hook) return { kind: `${dataset.hook} ${hook(node)}`, isWhole: true };
  if (localName === 'vq-adornments') return { kind: localName, isWhole: true };
  // Its tasks are drawn beside the note, and somebody may be writing in one.
  if (isTaskList(node)) return { kind: 'tasklist', isWhole: false };
  if (node.matches(shownObjects)) return { kind: node.outerHTML, isWhole: true };
  // What is being dragged stays in the hand while others write in it.
  const role = [...classList].find(name => name.startsWith('vq-') && !name.startsWith('vq-dragdrop-'));
  return { kind: `${localName} ${role ?? ''}`, isWhole: false };
}

function reshapeNode(old: Node, fresh: Node, options: ReshapeOptions): void {
  if (old === options.spared && textOf(old) === textOf(fresh)) return;
  if (isTextNode(old)) rewriteText(old, (fresh as Text).data);
  if (!isElementNode(old) || !isElementNode(fresh) || old.isEqualNode(fresh)) return;
  if (kindOf(old, options.hooks).isWhole) return;
  // While somebody writes another date over it, its moment still belongs to the words from before.
  const momentOf = (element: Element) => getStyle(element, '--vq-timestamp');
  const keepsWords = old.hasAttribute(dateWords) && momentOf(old) === momentOf(fresh);
  for (const name of new Set([...old.getAttributeNames(), ...fresh.getAttributeNames()])) {
    const value = fresh.getAttribute(name);
    if (ownAttributes.includes(name) || value === old.getAttribute(name)) continue;
    if (name === dateWords && keepsWords) continue;
    // The room that its rows take.
    if (name === 'style' && isTaskList(old)) continue;
    if (value === null) old.removeAttribute(name);
    else old.setAttribute(name, value);
  }
  // While cells are selected as wholes, the caret rests in a place of the page's own.
  const olds = [...old.childNodes].filter(child => child.nodeName !== 'CURSOR-PROXY');
  reshape(old, olds, [...fresh.childNodes], null, options);
}

/**
 * Makes children of the parent, which stand before `next`, like the fresh nodes, and answers them. All that
 * can stay does, and none of it moves: pictures don't load again, and the browser keeps what it knows.
 */
export function reshape(
  parent: Node,
  olds: readonly ChildNode[],
  fresh: readonly ChildNode[],
  next: Node | null,
  options: ReshapeOptions,
): ChildNode[] {
  const [oldKinds, newKinds] = [olds, fresh].map(nodes =>
    nodes.map(node => kindOf(node, options.hooks).kind),
  );
  // That place adds a blank to its table.
  const same = commonPairs(
    olds.map((node, i) => `${oldKinds[i]}\n${textOf(node).trimEnd()}`),
    fresh.map((node, i) => `${newKinds[i]}\n${textOf(node).trimEnd()}`),
  );
  const alike = gapsBetween(same, olds.length, fresh.length).flatMap(({ from, to, newFrom, newTo }) =>
    commonPairs(oldKinds.slice(from, to), newKinds.slice(newFrom, newTo)).map(([old, now]) => [
      from + old,
      newFrom + now,
    ]),
  );
  const partners = new Map([...same, ...alike].map(([old, now]) => [now, olds[old]]));
  const staying = new Set(partners.values());
  for (const old of olds) if (!staying.has(old)) old.remove();
  const nodes = fresh.map((node, i) => partners.get(i) ?? node);
  for (let i = nodes.length - 1; i >= 0; i--) {
    if (partners.has(i)) reshapeNode(nodes[i], fresh[i], options);
    else parent.insertBefore(nodes[i], nodes[i + 1] ?? next);
  }
  return nodes;
}
