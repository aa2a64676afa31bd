import type { Node } from 'prosemirror-model';
import { XmlElement, XmlText } from 'yjs';
import type { Attrs } from '../../base/schema/specTypes';
import { sameAttrs, sharedNodeAttrs } from './sharedAttrs';
import { commentIdsIn } from './sharedMarks';
import { type Group, groupChildren, isGroupOfText, type Mapping, type SharedChild } from './sharedTypes';

/** Whether a shared text reads as these text nodes do. */
export function sameTextRuns(text: XmlText, nodes: readonly Node[]): boolean {
  const runs = text.toDelta() as { insert: unknown; attributes?: Attrs }[];
  if (runs.length !== nodes.length) return false;
  return runs.every(({ insert, attributes = {} }, i) => {
    const { marks, text: written } = nodes[i];
    const names = new Set(marks.map(({ type }) => type.name));
    if (insert !== written || Object.keys(attributes).length !== names.size) return false;
    // One of two threads on the same letters may have gone.
    const threads = marks.filter(({ type }) => type.name === 'comment');
    if (commentIdsIn(attributes).length !== threads.length) return false;
    return marks.every(({ type, attrs }) =>
      type.spec.excludes === ''
        ? type.name === 'comment' && commentIdsIn(attributes).includes(attrs.id)
        : type.name in attributes && sameAttrs(attributes[type.name] ?? {}, attrs),
    );
  });
}

export function sameTypeAndNode(type: SharedChild, content: Group): boolean {
  if (isGroupOfText(content)) return type instanceof XmlText && sameTextRuns(type, content);
  if (!(type instanceof XmlElement) || type.nodeName !== content.type.name) return false;
  const groups = groupChildren(content);
  const children = shownIn(type);
  return (
    children.length === groups.length &&
    sameAttrs(type.getAttributes(), sharedNodeAttrs(content)) &&
    children.every((child, i) => sameTypeAndNode(child, groups[i]))
  );
}

/** An emptied text stays, so that what another types into it at the same time stays too. */
const shownIn = (element: XmlElement): SharedChild[] =>
  (element.toArray() as SharedChild[]).filter(child => !(child instanceof XmlText && child.length === 0));

/** How well a shared element fits a node: how many children it could keep at its two ends. */
export function childMatchScore(element: XmlElement, node: Node, mapping: Mapping): number {
  const children = shownIn(element);
  const groups = groupChildren(node);
  const count = Math.min(children.length, groups.length);
  // The very node that stood there tells more than one that reads the same, as all empty cells do.
  const worth = (child: SharedChild, group: Group) =>
    mapping.get(child) === group ? 2 : Number(sameTypeAndNode(child, group));
  let [score, left] = [0, 0];
  for (; left < count && worth(children[left], groups[left]); left++)
    score += worth(children[left], groups[left]);
  for (let right = 1; left + right <= count; right++) {
    const found = worth(children.at(-right)!, groups.at(-right)!);
    if (!found) break;
    score += found;
  }
  return score;
}
