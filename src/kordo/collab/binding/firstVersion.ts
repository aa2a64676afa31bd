import { Fragment, type Node, type Schema } from 'prosemirror-model';
import { applyUpdate, Doc, encodeStateAsUpdate, XmlElement, XmlText } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { getVQML, vqmlWriter } from '../../base/vqml/vqmlWriter';
import { numberOf } from '../steadyNames';
import { adoptShown } from './adoptShown';
import { renderDoc } from './renderShared';
import { sharedNodeAttrs } from './sharedAttrs';
import { commentsAttribute, sharedAttrsOf } from './sharedMarks';
import { isGroupOfText, Mapping, noteFragment } from './sharedTypes';
import { buildSharedType, writeFragment, writeSharedText } from './writeShared';

/** What each page makes up for itself, or is told by its host: two that read one note differ in these. */
const ownAttributes = 'reference filename filesize mime type uploadstate'.split(' ');

/** The blocks as every page reads them. */
function plainBlocks(blocks: readonly Node[]): Node[] {
  let count = 0;
  const plain = (node: Node): Node => {
    const marks = node.marks.map(mark =>
      mark.attrs.guid ? mark.type.create({ ...mark.attrs, guid: null }) : mark,
    );
    if (node.isText) return node.mark(marks);
    const attrs = { ...node.attrs };
    for (const name of ownAttributes) if (name in attrs) attrs[name] = null;
    if ('blockId' in attrs) attrs.blockId = String(++count);
    return node.type.create(attrs, node.children.map(plain), marks);
  };
  return blocks.map(plain);
}

/** All that the shared document says of a node. */
const sharedForm = (node: Node): unknown[] => [
  node.type.name,
  node.isText ? sharedAttrsOf(node) : sharedNodeAttrs(node),
  node.text ?? node.children.map(sharedForm),
];

interface Draft {
  doc: Doc;
  mapping: Mapping;
  /** What its blocks are in the note that the host has. */
  blocks: readonly Node[];
}

function write(blocks: readonly Node[], hidden: string, clientID: number): Omit<Draft, 'blocks'> {
  // What was deleted before anybody else saw the note is nobody's to find.
  const doc = new Doc({ gc: true });
  const mapping = new Mapping();
  const ownID = doc.clientID;
  doc.clientID = clientID;
  doc.transact(() => {
    const built = blocks.map(block => buildSharedType(block, mapping));
    noteFragment(doc).insert(0, built);
    if (hidden) doc.getMap('hidden').set('elements', hidden);
  });
  doc.clientID = ownID;
  return { doc, mapping };
}

/** Equal notes make equal documents, down to the names of their letters. */
function draftOf({ children: blocks }: Node): Draft {
  const hidden = vqmlWriter.hiddenElementString;
  const plain = plainBlocks(blocks);
  const read = new TextEncoder().encode(JSON.stringify([hidden, plain.map(sharedForm)]));
  return { ...write(plain, hidden, numberOf(read)), blocks };
}

/** Where the comments wait while a copy of the note is written that knows nothing of them. */
const waitingComments = 'waiting comments';

function renameFormat(doc: Doc, from: string, to: string): void {
  doc.transact(() => {
    for (const text of noteFragment(doc).createTreeWalker(type => type instanceof XmlText)) {
      let at = 0;
      for (const { insert, attributes } of (text as XmlText).toDelta()) {
        const value = attributes?.[from];
        if (value) (text as XmlText).format(at, insert.length, { [from]: null, [to]: value });
        at += insert.length;
      }
    }
  });
}

function draftFrom(state: Uint8Array, schema: Schema): Draft {
  const doc = new Doc({ gc: true });
  applyUpdate(doc, state);
  renameFormat(doc, commentsAttribute, waitingComments);
  const mapping = new Mapping();
  return {
    doc,
    mapping,
    blocks: renderDoc(noteFragment(doc), { schema, mapping, useFallback: true }).children,
  };
}

/** Blocks that are stored alike stand for each other, from both ends of the note. */
function adoptEnds({ doc, mapping, blocks }: Draft, note: Node): void {
  const children = mapping.shownChildren(noteFragment(doc));
  const stored = (block: Node) => getVQML(Fragment.from(block), note.type.schema);
  const adopt = (old: number, now: number) =>
    (blocks[old] === note.child(now) || stored(blocks[old]) === stored(note.child(now))) &&
    adoptShown(children[old] as XmlElement, note.child(now), mapping);
  const most = Math.min(blocks.length, note.childCount);
  let [left, right] = [0, 0];
  while (left < most && adopt(left, left)) left++;
  while (left + right < most && adopt(blocks.length - 1 - right, note.childCount - 1 - right)) right++;
}

/** The note's blocks, cells and links are known to the others by the names that they have here. */
function writeOwnNames({ doc, mapping }: Draft): void {
  doc.transact(() => {
    for (const [type, shown] of [...mapping]) {
      if (type._item?.deleted) continue;
      if (isGroupOfText(shown)) writeSharedText(type as XmlText, shown, mapping);
      else if (type instanceof XmlElement) {
        const shared = type.getAttributes();
        for (const [name, value] of Object.entries(sharedNodeAttrs(shown)))
          if (!deepEqual(shared[name], value)) type.setAttribute(name, value);
      }
    }
  });
}

/**
 * The shared document of an ordinary note, as an update. The same note may be shared on another device at this
 * moment, or have been shared before by a page that never heard the answer: the blocks of `saved`, which each
 * page reads from the host's copy, are the same ones every time, and what this page has changed since is an edit
 * of them. `sent` is what an earlier page has sent.
 */
export function firstVersionOf(note: Node, saved: Node, sent?: Uint8Array): Uint8Array {
  const { schema } = note.type;
  const draft = sent ? draftFrom(sent, schema) : draftOf(saved);
  adoptEnds(draft, note);
  writeFragment(draft.doc, noteFragment(draft.doc), note, draft.mapping);
  writeOwnNames(draft);
  if (sent) renameFormat(draft.doc, waitingComments, commentsAttribute);
  return encodeStateAsUpdate(draft.doc);
}
