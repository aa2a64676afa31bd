/*
 * Tells `wrapCommand` how blocks become code: `canWrap` decides from the selection whether they
 * may, and `create` builds the new node from the lines it is handed. Neither changes the note.
 */
import { NodeSelection } from 'prosemirror-state';
import { codeOf } from '../base/blocks/blockLines';
import { defaultCodeBlockMeta } from '../base/blocks/codeBlockMeta';
import { wrapCommand } from '../base/blocks/wrapCommand';
import {
  selectionFitsParents,
  selectionOutsideContainers,
  topBlocksCanBecome,
} from '../base/document/placementChecks';
import { selectionInMarkers } from '../base/schema/markerGroupFinder';
import { hasRole } from '../base/schema/nodeRoles';

const withoutCode = ['image', 'file', 'crypt', 'hr'];

export const codeBlockCommand = wrapCommand({
  name: 'codeblock',
  action: 'code-block',
  canWrap({ selection, schema }) {
    const { codeblock } = schema.nodes;
    const { $from, $to } = selection;
    const inCode = [$from, $to].some(({ parent }) => parent.type === codeblock);
    // The parent of the text block that the selection begins in. At depth 0 there is nothing
    // further up.
    const container = $from.depth ? $from.node(-1) : null;
    // A selected node is judged by its own type, since `$from.parent` would only be what holds it.
    const selected = selection instanceof NodeSelection ? selection.node : $from.parent;
    return (
      topBlocksCanBecome(selection, false, codeblock, null, true) &&
      !selectionInMarkers(selection) &&
      selectionOutsideContainers(selection, true) &&
      (inCode || !hasRole(container, 'item', 'list') || selectionFitsParents(selection, -1, codeblock)) &&
      !withoutCode.includes(selected.type.name)
    );
  },
  // The contents of all lines go into one block, which starts with the default settings.
  options: ({ schema }) => ({
    isClosed: true,
    create(lines) {
      const code = codeOf(
        lines.map(({ content }) => content),
        schema,
        () => false,
      );
      return schema.nodes.codeblock.create({ meta: defaultCodeBlockMeta() }, code);
    },
  }),
});
