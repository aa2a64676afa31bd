import type { Node as DocNode } from 'prosemirror-model';
import { type EditorState, Selection, type Transaction } from 'prosemirror-state';
import { placeBelow } from '../../base/blocks/leaveBlock';
import type { CommandModule } from '../../base/commands/commandModule';
import { findDescendants, isInGroup } from '../../base/document/findNodes';
import { HostNotifier } from '../../base/host/hostNotifier';
import { markerRecord } from '../../base/schema/markerGroupFinder';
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
  if (!guid) return [];
  return findDescendants(
    doc,
    node => isInGroup(node, 'wemeet') && meetingValueCodec.decode(node.attrs.guid) === guid,
  );
}

function insertMeeting(
  tr: Transaction,
  { selection, schema }: EditorState,
  value: MeetingCommandValue,
): true {
  const card = schema.nodes.wemeet.create(fieldsOf(value));
  const below = placeBelow(selection);
  if (below !== undefined) tr.insert(below, card);
  else if (selection.empty && selection.$from.nodeBefore) tr.insert(selection.from, card);
  else tr.replaceSelectionWith(card, false);
  const [$card] = findDescendants(tr.doc, node => node === card);
  let $after = tr.doc.resolve($card.pos + card.nodeSize);
  let depth = $after.depth;
  while (depth > 0 && !$after.node(depth).type.spec.isolating) depth--;
  // A card at the end leaves no place to go on writing.
  if ($after.node(depth).lastChild === card || markerRecord($after.nodeAfter)) {
    tr.insert($after.pos, schema.nodes.p.create());
    $after = tr.doc.resolve($after.pos + 1);
  }
  tr.setSelection(Selection.findFrom($after, 1, true) ?? Selection.near($after));
  return true;
}

function updateMeeting(tr: Transaction, state: EditorState, value: MeetingCommandValue): boolean {
  const given = Object.entries(fieldsOf(value)).filter(([, field]) => field !== undefined);
  const cards = cardsOf(state, value.guid);
  for (const { pos, nodeAfter } of cards)
    tr.step(new SetAttrsStep(pos, { ...(nodeAfter as DocNode).attrs, ...Object.fromEntries(given) }));
  return cards.length > 0;
}

function deleteMeeting(tr: Transaction, state: EditorState, { guid }: MeetingCommandValue): boolean {
  const cards = cardsOf(state, guid);
  for (const { pos } of cards) tr.delete(tr.mapping.map(pos), tr.mapping.map(pos + 1));
  return cards.length > 0;
}

function openMeetingService(state: EditorState): false {
  let meetingId: string | undefined;
  state.doc.forEach(node => {
    if (node.type.name === 'wemeet') meetingId ??= node.attrs.guid ?? undefined;
  });
  const place = { name: 'tencent-wemeet', path: 'tencent-meeting/main/meeting', version: '1.0' };
  HostNotifier.send('openThirdPartyBlock', meetingId ? { ...place, meetingId } : place);
  return false;
}

/** The host makes, changes, removes and opens a note's meetings. */
export const updateWemeetBlock: CommandModule<MeetingCommandValue> = {
  execCommand({ value, state, dispatch, view }) {
    const operations = {
      insert: insertMeeting,
      update: updateMeeting,
      del: deleteMeeting,
      query: (_tr: Transaction, current: EditorState) => openMeetingService(current),
    };
    if (!value || !Object.hasOwn(operations, value.type)) return false;
    if (!dispatch) return true;
    const { tr } = state;
    if (operations[value.type](tr, state, value)) view.dispatch(tr.scrollIntoView());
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
