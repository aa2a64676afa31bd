/*
 * Carries out the host's media commands along three paths. Inserting an online video and setting a
 * flag on a resource change the document through a transaction; audio durations, upload progress
 * and the video popover go to the editor store; wave data goes to the audio data entries. The
 * selection query changes nothing and reads the page as well as the editor state. Called without
 * dispatch, the commands that act only say whether they could run and must leave everything
 * untouched.
 */
import { NodeSelection, TextSelection } from 'prosemirror-state';
import { parseInert } from '../../../../common/dom/inertDocument';
import { analyticsHelper } from '../../../base/analytics/analyticsPlugin';
import { isInCodeBlckTool } from '../../../base/blocks/codeBlocks';
import type { CommandModule } from '../../../base/commands/commandModule';
import { platform } from '../../../base/config/platform';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { anchorChildNode } from '../../../base/page/domUtils';
import { findTextInput, isInsideTextInput } from '../../../base/page/inputHelpers';
import { setAudioWaveEntry } from '../../../base/resources/audioDataRequests';
import {
  deleteResourceUploadProgress,
  setAudioDuration,
  setResourceUploadProgress,
  showVideoPopover,
} from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { SetAttrsStep } from '../../../base/views/SetAttrsStep';
import { playerAddress } from '../../tools/embeds/embedAddresses';

const iframeOf = (markup: string) => parseInert(markup).querySelector('iframe');

/** On a phone the host hands over embedding code: its address, with the size that the code asks for. */
function addressOf(source: string): string | undefined {
  if (!platform.getIsMobile()) return source;
  const iframe = iframeOf(source);
  // getAttribute returns the address as written, not resolved against the page, so one that begins
  // with "//" is still recognisable to the caller.
  let address = iframe?.getAttribute('src');
  if (!iframe || !address) return;
  for (const name of ['width', 'height'] as const) {
    const size = iframe.getAttribute(name) ?? '';
    // Only plain digits count, so "100%" adds nothing. An address ending in "a?id=1" with width
    // 640 and height 360 ends in "a?id=1&videowidth=640&videoheight=360"; without a query of its
    // own, the first size brings the "?".
    if (/^\d+$/.test(size)) address += `${address.includes('?') ? '&' : '?'}video${name}=${size}`;
  }
  return address;
}

const sourceOf = (value: unknown) =>
  typeof value === 'string' ? value : (value as { source?: string } | undefined)?.source;

export const onlineVideoCommand: CommandModule<string | { source?: string; videoType?: string }> = {
  execCommand({ value, state: { tr, schema, selection }, dispatch, view }) {
    if (!dispatch) return true;
    const source = sourceOf(value);
    // No source is not a failure: the user is asked for one in the popover, and the document stays
    // as it is.
    if (!source) {
      dispatchToStore(showVideoPopover({ videoType: (typeof value === 'object' && value?.videoType) || '' }));
      return true;
    }
    const href = addressOf(source)
      ?.replace(/^\/\//, 'https://')
      .replace(/^file:\/\//, 'https://');
    // Relative paths and other schemes are refused here, before anything in the transaction has
    // changed.
    if (!href || !/^https?:\/\//i.test(href)) return false;
    tr.replaceSelectionWith(schema.nodes.onlinevideo.create({ href }));
    // The old end of the selection is out of date once the video is in, so it is mapped through
    // the replacement. The empty paragraph goes there to give the caret a place for text.
    const after = tr.mapping.map(selection.to);
    tr.insert(after, schema.nodes.p.create());
    tr.setSelection(TextSelection.near(tr.doc.resolve(after + 1))).scrollIntoView();
    dispatch(tr);
    view.focus();
    if (platform.getIsMobile()) analyticsHelper('video_insert_block_online_suc', 'note_editor_block');
    return true;
  },
  queryCommandValue: ({ state: { selection } }) =>
    selection instanceof NodeSelection && selection.node.type.name === 'onlinevideo',
  queryCommandEnabled({
    value,
    state: {
      selection: { $from, $to },
    },
  }) {
    // Both ends must lie in paragraphs directly under the document, which rules out list items and
    // table cells. A missing source is fine, as the command then opens the popover; a given one
    // must also yield a player address.
    const fits = [$from, $to].every(({ depth, parent }) => depth === 1 && parent.type.name === 'p');
    const source = sourceOf(value);
    return fits && (!source || (!!addressOf(source) && !!playerAddress(source)));
  },
};

/** Sets one attribute of the resource at `pos` to what the host says. */
const attributeCommand = (
  attribute: string,
): CommandModule<{ pos: number; [attribute: string]: unknown }> => ({
  execCommand({ value, state: { tr, doc }, dispatch }) {
    if (!dispatch) return true;
    const node = value && doc.nodeAt(value.pos);
    if (!node) return false;
    // The step takes a full set of attributes, so the others are copied along; passing just the
    // one would lose them.
    tr.step(new SetAttrsStep(value.pos, { ...node.attrs, [attribute]: value[attribute] }));
    // No markup holds it: nothing to save, nothing to undo.
    dispatch(tr.setMeta(pluginKeys.changes, { ignoreChanged: true }).setMeta('addToHistory', false));
    return true;
  },
});

/**
 * The value's key must match the attribute: { pos: 12, playing: true } sets playing on the node at
 * 12.
 */
export const playAudioCommand = attributeCommand('playing');
export const attachmentStatusCommand = attributeCommand('viewAsAttachment');

export const audioWaveDataCommand: CommandModule<{ hash: string; data?: number[] }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    if (!value) return false;
    // Anything but an array is stored as null, so the hash gets an entry even when no data came.
    setAudioWaveEntry(value.hash, { data: Array.isArray(value.data) ? value.data : null });
    return true;
  },
};

export const audioDurationCommand: CommandModule<{ hash: string; duration: number }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    if (!value) return false;
    dispatchToStore(setAudioDuration({ [value.hash]: value.duration }));
    return true;
  },
};

/** Names of attachments change in the note; the host's own renaming needs nothing here. */
export const renameAttachmentCommand: CommandModule = { execCommand: () => false };

export const uploadProgressCommand: CommandModule<{ hash?: string; progress?: unknown }> = {
  execCommand({ value, dispatch }) {
    const { hash, progress } = value ?? {};
    // Unusable progress, such as NaN or a negative number, is ignored but still counts as handled.
    if (!dispatch || !hash || !(typeof progress === 'number' && progress >= 0)) return true;
    dispatchToStore(setResourceUploadProgress(hash, progress));
    // The finished state stays for one second before its entry goes; only exactly 100 starts this.
    if (progress === 100) setTimeout(() => dispatchToStore(deleteResourceUploadProgress(hash)), 1000);
    return true;
  },
};

/** Whether anything is selected, in the note or in a field of the page. */
export const hasSelectionCommand: CommandModule = {
  queryCommandValue({ state }) {
    const selection = document.getSelection();
    const anchor = anchorChildNode(selection) ?? document.activeElement;
    // The order matters: a text field's selection is not reliably part of the document's, so
    // fields are compared by their own start and end, and the editor state decides only when
    // neither case applies.
    if (isInCodeBlckTool(selection)) return !!selection?.toString();
    if (isInsideTextInput(anchor)) {
      const field = findTextInput(anchor);
      return !!field && field.selectionStart !== field.selectionEnd;
    }
    return !state.selection.empty;
  },
};
