import { NodeSelection, type Transaction } from 'prosemirror-state';
import { addressRuns } from '../../common/trust/addresses';
import { isCodeblock } from '../base/blocks/codeBlocks';
import type { CommandModule } from '../base/commands/commandModule';
import { platform } from '../base/config/platform';
import { rangesShareMarks } from '../base/document/findMarks';
import { childrenText, findInSelection, isInGroup } from '../base/document/findNodes';
import {
  canCarryLink,
  createOrUpdateLink,
  linkAroundSelection,
  linkHrefOfNode,
} from '../base/document/linkMarks';
import { besideBox } from '../base/document/places';
import { pluginKeys } from '../base/editor/pluginKeys';
import { leaveText } from '../base/writer/leaveSelection';
import {
  LINK_CREATE_HREF_ONLY,
  LINK_CREATE_TEXT_AND_HREF,
  LINK_EDIT_EXISTING,
  type LinkMeta,
} from './linkPopoverPlugin';

/** Whether the selection can be asked about a link: it lies in one, or one can stand there. */
function takesLink(tr: Transaction): boolean {
  const { selection, doc } = tr;
  if (linkAroundSelection(tr)) return true;
  if (selection.empty) return selection.$from.parent.type.allowsMarkType(doc.type.schema.marks.link);
  return selection.ranges.every(({ $from, $to }) => {
    let takes = true;
    doc.nodesBetween($from.pos, $to.pos, node => {
      takes &&= linkHrefOfNode(node) === undefined && canCarryLink(node);
      return takes;
    });
    return takes;
  });
}

/** The form in which the popover opens: the text can be edited where all of it lies in one block. */
function popoverKind(tr: Transaction): string {
  const { selection } = tr;
  if (linkAroundSelection(tr)) return LINK_EDIT_EXISTING;
  if (selection.empty) return LINK_CREATE_TEXT_AND_HREF;
  const blocks = new Set(
    findInSelection(selection, node => isInGroup(node, 'section')).map(({ pos }) => pos),
  );
  return blocks.size === 1 && rangesShareMarks(selection.ranges)
    ? LINK_CREATE_TEXT_AND_HREF
    : LINK_CREATE_HREF_ONLY;
}

interface LinkFields {
  url: string;
  title: string;
}

export const createLinkCommand: CommandModule<string | Partial<LinkFields>> = {
  execCommand({ value, state, dispatch, view }) {
    const { url, title } = typeof value === 'string' ? { url: value, title: '' } : (value ?? {});
    const { tr } = state;
    const selection = besideBox(tr.selection);
    if (selection !== tr.selection) tr.setSelection(selection);
    const refused = url
      ? addressRuns(url) || (selection instanceof NodeSelection && !canCarryLink(selection.node))
      : !takesLink(tr);
    // Code is saved as its text alone.
    const inCode = [selection.$from, selection.$to].some(({ parent }) => isCodeblock(parent));
    if (refused || inCode) return false;
    if (!dispatch) return true;
    if (platform.getIsIos()) view.focus();
    if (url) leaveText(createOrUpdateLink(tr, url, title || '', view)).scrollIntoView();
    else {
      const createLink = popoverKind(tr);
      if (createLink !== LINK_EDIT_EXISTING && !selection.empty) tr.scrollIntoView();
      tr.setMeta(pluginKeys.link, { createLink } satisfies LinkMeta);
    }
    dispatch(tr);
    return true;
  },
  queryCommandValue({ state }): LinkFields {
    const { selection, doc } = state;
    const link = linkAroundSelection(state);
    // All of its text, also where part of it is bold: what the host sends back takes the place of all.
    if (link) return { title: doc.textBetween(link.from, link.to), url: link.mark.attrs.href ?? '' };
    if (selection.empty) return { title: '', url: '' };
    return { title: childrenText(doc.copy(selection.content().content)), url: '' };
  },
};
