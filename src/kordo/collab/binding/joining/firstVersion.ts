import { Fragment, type Node, type Schema } from 'prosemirror-model';
import {
  applyUpdate,
  ContentFormat,
  Doc,
  type ID,
  type Item,
  Map as SharedMap,
  XmlElement,
  XmlText,
} from 'yjs';
import { deepEqual } from '../../../../common/data/deepEqual';
import { type TextEdit, tellingRuns, textEdits } from '../../../base/text/textEdits';
import { wordsIn } from '../../../base/text/words';
import { vqmlWriter } from '../../../base/vqml/vqmlWriter';
import { isLive, Lines, lettersOfText, sharedId } from '../../moves/letters';
import { MoveLedger } from '../../moves/MoveLedger';
import { Mover } from '../../moves/Mover';
import { recordWrite } from '../../moves/recordWrite';
import { numberOf } from '../../steadyNames';
import { adoptEnds } from '../adoptShown';
import { renderDoc } from '../renderShared';
import { sharedNodeAttrs } from '../sharedAttrs';
import { commentsAttribute, formatsAttribute, hiddenAttributes } from '../sharedMarks';
import { hiddenElementsOf, isGroupOfText, Mapping, noteFragment } from '../sharedTypes';
import { buildSharedType, writeFragment, writeSharedText } from '../writeShared';
import { namesOfBlocks, plainBlocks, sharedForm } from './plainBlocks';
import { type AddedLetters, noteVersion, sharedVersions } from './sharedVersions';

interface Draft {
  version: number;
  mapping: Mapping;
  /** What its blocks are in the note that the host has. */
  blocks: readonly Node[];
}

/** The same for all pages that read the same note. */
const versionOf = (plain: readonly Node[]): number =>
  numberOf(new TextEncoder().encode(JSON.stringify([vqmlWriter.hiddenElementString, plain.map(sharedForm)])));

/** Equal notes make equal documents, down to the names of their letters. */
function writeSaved(doc: Doc, { children: blocks }: Node): Draft {
  const hidden = vqmlWriter.hiddenElementString;
  const plain = plainBlocks(blocks);
  const mapping = new Mapping();
  const built = plain.map(block => buildSharedType(block, mapping));
  const { clientID } = doc;
  const version = versionOf(plain);
  doc.clientID = version;
  try {
    doc.transact(() => {
      noteFragment(doc).insert(0, built);
      if (hidden) hiddenElementsOf(doc).set('elements', hidden);
    });
  } finally {
    doc.clientID = clientID;
  }
  return { version, mapping, blocks };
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

function readSent(doc: Doc, state: Uint8Array, schema: Schema): Draft {
  applyUpdate(doc, state);
  renameFormat(doc, commentsAttribute, waitingComments);
  const mapping = new Mapping();
  return {
    version: sharedVersions(doc)[0]?.version ?? 0,
    mapping,
    blocks: renderDoc(noteFragment(doc), { schema, mapping, useFallback: true }).children,
  };
}

/** Another page may have written in a line that this one has made another: its words go where the line went. */
function writeChanges(doc: Doc, note: Node, mapping: Mapping): void {
  doc.transact(transaction => {
    writeFragment(doc, noteFragment(doc), note, mapping);
    const mover = new Mover(transaction, new MoveLedger(doc), new Lines(note.type.schema));
    recordWrite(mover, {
      isHidden: element => mapping.leftOut.has(element),
      hiddenFormats: formats => hiddenAttributes(note.type.schema, formats),
      isLock: 'perhaps',
    });
    mover.finish();
  });
}

/** The letters that can be read in some of a note's blocks, in their order, with the writer of the text they stand in. */
function lettersIn(
  doc: Doc,
  start: number,
  end?: number,
): (ID & { writer?: number; text: string; at: number })[] {
  const blocks = noteFragment(doc).toArray().slice(start, end) as XmlElement[];
  const texts = blocks.flatMap(block => [...block.createTreeWalker(type => type instanceof XmlText)]);
  return [...new Set(texts.map(({ parent }) => parent as XmlElement))].flatMap(line => {
    const texts = line.toArray().filter(part => part instanceof XmlText);
    const letters = texts.flatMap(text =>
      lettersOfText(text, isLive).map(letter => ({ ...letter, writer: text._item?.id.client })),
    );
    const all = letters.map(({ text }) => text).join('');
    return letters.map(({ id, writer }, at) => ({ ...sharedId(id), writer, text: all, at }));
  });
}

function linesIn(note: Node): Set<string> {
  const lines = new Set<string>();
  note.descendants(({ isTextblock, textContent }) => {
    if (isTextblock) lines.add(textContent);
  });
  return lines;
}

/** What is new in the lines that have come since. One that was made of another, which has gone, holds words of that. */
function editsIn(now: Node, then: Node): Map<string, TextEdit[]> {
  const [lines, known] = [now, then].map(linesIn);
  const runsIn = (text: string) => tellingRuns(wordsIn(text));
  const gone = [...known].filter(text => !lines.has(text));
  const sources = gone.map(text => new Set(runsIn(text)));
  /** Several lines may begin with the same word: it was made of the one that it has most in common with. */
  const sourceOf = (text: string) => {
    const runs = runsIn(text);
    const shared = sources.map(known => runs.filter(run => known.has(run)).length);
    const most = Math.max(0, ...shared);
    return most ? gone[shared.indexOf(most)] : '';
  };
  const come = [...lines].filter(text => !known.has(text));
  return new Map(come.map(text => [text, textEdits(sourceOf(text), text)]));
}

/** So many blocks are compared in some hundredths of a second. */
const mostCompared = 100;

/** Which letters of the version in `doc` an older one lacks. Of those that went since, nothing is told. */
function addedLetters(doc: Doc, saved: Node, older: Node, version: number): AddedLetters[] {
  const most = Math.min(saved.childCount, older.childCount);
  const isSame = (one: Node, other: Node) => one.type === other.type && one.textContent === other.textContent;
  let [start, end] = [0, 0];
  while (start < most && isSame(saved.child(start), older.child(start))) start++;
  while (start + end < most && isSame(saved.children.at(-1 - end)!, older.children.at(-1 - end)!)) end++;
  const [now, then] = [saved, older].map(note =>
    note.copy(Fragment.from(note.children.slice(start, note.childCount - end))),
  );
  if (Math.max(now.childCount, then.childCount) > mostCompared) return [];
  const changed = new Doc();
  const draft = writeSaved(changed, then);
  adoptEnds(noteFragment(changed), draft.blocks, now, draft.mapping);
  writeFragment(changed, noteFragment(changed), now, draft.mapping);
  const [letters, sources] = [lettersIn(doc, start, saved.childCount - end), lettersIn(changed, 0)];
  if (letters.length !== sources.length) return [];
  const edits = editsIn(now, then);
  const added: AddedLetters = [version];
  for (const [i, { clock }] of letters.entries()) {
    // A heading that was made of a line is written anew, with letters that were there, and so is what stands behind a lock.
    const { client, writer, text, at } = sources[i];
    const isNew =
      writer === draft.version || edits.get(text)?.some(({ newFrom, newTo }) => newFrom <= at && at < newTo);
    if (client === draft.version || !isNew) continue;
    if (added.length > 1 && added.at(-2)! + added.at(-1)! === clock) added[added.length - 1]++;
    else added.push(clock, 1);
  }
  return [added];
}

const hasOwnName = ({ attrs, marks }: Node): boolean =>
  marks.some(({ attrs }) => attrs.guid) ||
  namesOfBlocks.some(name => attrs[name] !== undefined && attrs[name] !== null);

/** The note's blocks, cells and links are known to the others by the names that they have here. */
function writeOwnNames(doc: Doc, mapping: Mapping): void {
  doc.transact(() => {
    for (const [type, shown] of [...mapping]) {
      if (type._item?.deleted) continue;
      if (isGroupOfText(shown)) {
        if (shown.some(hasOwnName)) writeSharedText(type as XmlText, shown, mapping);
      } else if (type instanceof XmlElement && hasOwnName(shown)) {
        const shared = type.getAttributes();
        for (const [name, value] of Object.entries(sharedNodeAttrs(shown)))
          if (!deepEqual(shared[name], value)) type.setAttribute(name, value);
      }
    }
  });
}

/**
 * What pages tell each other of their changes is deleted as soon as it is written. By its first formats one sees
 * whether a text has been changed, or only its links named.
 */
const isForgotten = ({ parent, parentSub, content }: Item) =>
  !(parent instanceof SharedMap || content instanceof ContentFormat || parentSub === formatsAttribute);

/**
 * Writes an ordinary note into its new shared document. The same note may be shared on another device at this
 * moment, or have been shared before by a page that never heard the answer: the blocks of `saved`, which each page
 * reads from the host's copy, are the same ones every time, and what this page has changed since is an edit of them.
 * `sent` is what an earlier page has sent, and `older` what this one had read, or saved, before. Answers
 * what stands for what, unless that has brought comments along.
 */
export function writeFirstVersion(
  doc: Doc,
  note: Node,
  saved: Node,
  sent?: Uint8Array,
  older: readonly Node[] = [],
): Mapping | undefined {
  const { gc, gcFilter } = doc;
  // What was deleted before anybody else saw the note is nobody's to find.
  Object.assign(doc, { gc: true, gcFilter: isForgotten });
  try {
    const draft = sent ? readSent(doc, sent, note.type.schema) : writeSaved(doc, saved);
    const { mapping } = draft;
    const versions = sent ? [] : older.map(({ children }) => versionOf(plainBlocks(children)));
    const added = versions.flatMap((version, i) => addedLetters(doc, saved, older[i], version));
    adoptEnds(noteFragment(doc), draft.blocks, note, mapping);
    writeChanges(doc, note, mapping);
    writeOwnNames(doc, mapping);
    noteVersion(doc, draft.version, versions, added);
    if (!sent) return mapping;
    renameFormat(doc, waitingComments, commentsAttribute);
  } finally {
    Object.assign(doc, { gc, gcFilter });
  }
}
