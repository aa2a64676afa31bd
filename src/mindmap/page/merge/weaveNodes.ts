import type { MindMapNode } from '../../base/tree/treeRecord';
import type { Deed } from '../../base/unsavedChanges';
import type { NodeText } from './letters';
import { type Changes, type Woven, weaveTexts } from './weaveTexts';

type Nodes = Map<string, MindMapNode>;

/** Gives the texts and remarks of both trees what either person has written. */
export function weaveNodes(
  { known, here, there }: Record<'known' | 'here' | 'there', Nodes>,
  hasDone: (id: string, deed: Deed) => boolean,
  changes: Changes,
): Woven {
  // A node that was brought back is known from the newer tree.
  const former = new Map([...[...there].filter(([id]) => here.has(id)), ...known]);
  const weave = (read: (node: MindMapNode) => NodeText, ...deeds: Deed[]) => {
    const readAll = (nodes: Nodes) => new Map([...nodes].map(([id, node]) => [id, read(node)]));
    // What the user hasn't written is as it was given.
    const own = [...here].map(([id, node]): [string, MindMapNode] => {
      const isWritten = deeds.some(deed => hasDone(id, deed));
      return [id, (!isWritten && former.get(id)) || node];
    });
    return weaveTexts([former, new Map(own), there].map(readAll), changes);
  };
  const woven = weave(({ name = '', html }) => ({ name, html }), 'name', 'html');
  const remarks = weave(({ remark }) => ({ html: remark?.htmlContent ?? '' }), 'remark').texts;
  for (const node of [...here.values(), ...there.values()]) {
    Object.assign(node, woven.texts.get(node.id));
    const htmlContent = remarks.get(node.id)?.html;
    if (htmlContent !== undefined) node.remark = htmlContent ? { ...node.remark, htmlContent } : undefined;
  }
  return woven;
}
