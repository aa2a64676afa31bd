import type { Schema } from 'prosemirror-model';
import type { Doc } from 'yjs';
import { CutWords } from '../moves/CutWords';
import { MergeMender } from '../moves/crossing/MergeMender';
import { Lines } from '../moves/letters';
import { MoveLedger } from '../moves/MoveLedger';
import { TypedWords } from '../moves/TypedWords';
import { KnownThreads } from './threads/lostThreads';
import { MadeComments } from './threads/MadeComments';

/** What a page knows of a shared document, beside what stands in it. */
export class DocumentMemory {
  readonly lines: Lines;
  readonly ledger: MoveLedger;
  readonly typed: TypedWords;
  readonly threads = new KnownThreads();
  readonly madeComments: MadeComments;
  readonly cutWords: CutWords;
  readonly mender: MergeMender;

  constructor(doc: Doc, schema: Schema) {
    this.lines = new Lines(schema);
    this.ledger = new MoveLedger(doc);
    this.typed = new TypedWords(this.ledger, this.lines);
    this.madeComments = new MadeComments(this.ledger);
    this.cutWords = new CutWords(this.ledger);
    this.mender = new MergeMender(this.ledger, this.lines, this.typed, this.cutWords);
  }
}

const memories = new WeakMap<Doc, DocumentMemory>();

/** A text that the host hands over binds the view anew: what was deleted, cut or commented before stays known. */
export function memoryOf(doc: Doc, schema: Schema): DocumentMemory {
  const memory = memories.get(doc) ?? new DocumentMemory(doc, schema);
  memories.set(doc, memory);
  return memory;
}
