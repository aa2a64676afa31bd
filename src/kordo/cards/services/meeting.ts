/*
 * Carries out what is asked for a note's meetings and supplies the plugin for their cards.
 * updateWemeetBlock picks an operation by the value's type and hands it a fresh transaction to
 * fill; the operation's answer tells whether to dispatch it. Update and delete find their cards by
 * guid through cardsOf, so copies of one meeting change together. A query leaves the note alone
 * and sends the host a message.
 */
import type { Node as DocNode } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { insertBlock, textBelow } from '../../base/blocks/insertBlock';
import type { CommandModule } from '../../base/commands/commandModule';
import { findDescendants, isInGroup } from '../../base/document/findNodes';
import { HostNotifier } from '../../base/host/hostNotifier';
import { meetingValueCodec } from '../../base/schema/meetingValueCodec';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { serviceCardPlugin } from './serviceCardPlugin';

export interface MeetingCommandValue {
  type: 'insert' | 'update' | 'del' | 'query';
  guid?: string;
  name?: string;
  startTime?: string;
  endTime?: string;
  meetingCode?: string;
  meetingLink?: string;
}

const fieldsOf = ({ guid, name, startTime, endTime, meetingCode, meetingLink }: MeetingCommandValue) => ({
  guid,
  name,
  startTime,
  endTime,
  meetingCode,
  meetingLink,
});

/** The cards of a meeting; a card that was pasted keeps its guid encoded. */
function cardsOf({ doc }: EditorState, guid: string | undefined) {
  // Without this, a missing guid could match cards that have none, and "del" would remove them.
  if (!guid) return [];
  return findDescendants(
    doc,
    node => isInGroup(node, 'wemeet') && meetingValueCodec.decode(node.attrs.guid) === guid,
  );
}

function insertMeeting(tr: Transaction, state: EditorState, value: MeetingCommandValue): true {
  const card = state.schema.nodes.wemeet.create(fieldsOf(value));
  // The card is inserted first, since textBelow looks for the caret's line in the changed
  // transaction.
  tr.setSelection(textBelow(tr, insertBlock(tr, state, card)));
  return true;
}

function updateMeeting(tr: Transaction, state: EditorState, value: MeetingCommandValue): boolean {
  // Only undefined counts as left out: a value with just guid and name changes the name and keeps
  // the card's times.
  const given = Object.entries(fieldsOf(value)).filter(([, field]) => field !== undefined);
  const cards = cardsOf(state, value.guid);
  for (const { pos, nodeAfter } of cards)
    tr.step(new SetAttrsStep(pos, { ...(nodeAfter as DocNode).attrs, ...Object.fromEntries(given) }));
  // Undo wouldn't change the meeting back.
  tr.setMeta('addToHistory', false);
  return cards.length > 0;
}

function deleteMeeting(tr: Transaction, state: EditorState, { guid }: MeetingCommandValue): boolean {
  const cards = cardsOf(state, guid);
  // Positions come from the old document, and each deletion shifts what follows: once a card at 6
  // is gone, one at 10 is deleted at 9.
  for (const { pos } of cards) tr.delete(tr.mapping.map(pos), tr.mapping.map(pos + 1));
  return cards.length > 0;
}

function openMeetingService(state: EditorState): false {
  let meetingId: string | undefined;
  state.doc.forEach(node => {
    // Looks at top-level blocks only and keeps the first guid found, passing over cards without
    // one.
    if (node.type.name === 'wemeet') meetingId ??= node.attrs.guid ?? undefined;
  });
  const place = { name: 'tencent-wemeet', path: 'tencent-meeting/main/meeting', version: '1.0' };
  HostNotifier.send('openThirdPartyBlock', meetingId ? { ...place, meetingId } : place);
  return false;
}

/** The host makes, changes, removes and opens a note's meetings. */
export const updateWemeetBlock: CommandModule<MeetingCommandValue> = {
  execCommand({ value, state, dispatch }) {
    const operations = {
      insert: insertMeeting,
      update: updateMeeting,
      del: deleteMeeting,
      query: (_tr: Transaction, current: EditorState) => openMeetingService(current),
    };
    // An own-property check, so that inherited names such as "toString" are refused.
    if (!value || !Object.hasOwn(operations, value.type)) return false;
    // Must come before the operation runs, as a query sends its message at once. The answer says
    // that the type is known, not that a card was found.
    if (!dispatch) return true;
    const { tr } = state;
    // When no card matches, nothing is dispatched, though the command still answers true.
    if (operations[value.type](tr, state, value)) dispatch(tr.scrollIntoView());
    return true;
  },
};

export const meetingCardPlugin = () =>
  serviceCardPlugin({
    type: 'wemeet',
    containerClass: 'wemeet-container',
    innerClass: 'wemeet-inner-container',
    linkOf: ({ meetingLink }) => meetingLink,
  });
