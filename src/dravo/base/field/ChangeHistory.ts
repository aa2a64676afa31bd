import { rewriteText } from '../dom/changeText';
import { closest } from '../dom/walkNodes';
import { currentRange, fromInfo, type RangePoint, selectRange } from '../range/rangePoints';
import { hasEffect } from './hasEffect';

type Caret = { start: RangePoint; end: RangePoint } | null;

interface Step {
  records: MutationRecord[];
  /** The caret to show once the step is taken back. */
  caret: Caret;
  /** Whether the content then has the colours of a dark page. */
  isDark: boolean;
}

const depth = 300;

/** Stands in the field for a moment, and is no part of the note: nothing in it or about it is a step. */
export const asideTag = 'mobile-cursor-parking';

const isAside = (node: Node) => closest(node, asideTag) !== null;

function isOfNote({ target, addedNodes, removedNodes }: MutationRecord): boolean {
  const nodes = [...addedNodes, ...removedNodes];
  return !isAside(target) && !(nodes.length && nodes.every(isAside));
}

function invert(record: MutationRecord): void {
  const { type, target, oldValue } = record;
  if (type === 'attributes') {
    const element = target as Element;
    const { attributeName, attributeNamespace } = record;
    if (oldValue === null) element.removeAttributeNS(attributeNamespace, attributeName!);
    else element.setAttributeNS(attributeNamespace, attributeName!, oldValue);
  } else {
    for (const node of record.addedNodes) if (node.parentNode === target) target.removeChild(node);
    const { nextSibling, previousSibling } = record;
    const before = previousSibling?.parentNode === target ? previousSibling.nextSibling : null;
    const place = nextSibling?.parentNode === target ? nextSibling : before;
    for (const node of record.removedNodes) target.insertBefore(node, place);
  }
}

export const allChanges: MutationObserverInit = {
  subtree: true,
  childList: true,
  characterData: true,
  characterDataOldValue: true,
  attributes: true,
  attributeOldValue: true,
};

/** Makes the document what it was before these changes, with the nodes that it had. */
export function takeBack(records: MutationRecord[]): void {
  const texts = new Map<CharacterData, string>();
  for (const record of [...records].reverse())
    if (record.type === 'characterData') texts.set(record.target as Text, record.oldValue ?? '');
    else invert(record);
  // Each at once, however many letters it has taken: so who was in one stays there.
  for (const [text, data] of texts) rewriteText(text, data);
}

/**
 * The field's undo steps: the changes of the document themselves, which the browser reports and
 * which are taken back one by one. So a step costs what changed, however long the note is, and
 * every node stays the one that it was.
 */
export class ChangeHistory {
  /** Whether the content has the colours of a dark page; a step brings back those of its own time. */
  isDark = false;
  private readonly observer = new MutationObserver(records => this.keep(records));
  private pending: MutationRecord[] = [];
  private isChanged = false;
  private caret: Caret = null;
  private undoSteps: Step[] = [];
  private redoSteps: Step[] = [];

  constructor(private readonly field: HTMLElement) {
    this.observer.observe(field, allChanges);
  }

  /** What has changed since the last step is the user's doing, and will be a step. */
  markChanged(): void {
    this.isChanged = true;
  }

  /** Where the next step begins; once it has begun, that stays. `atEnd`: not a person has selected this. */
  noteCaret(atEnd = false): void {
    if (this.isChanged) return;
    const range = currentRange();
    if (range && isAside(range.startContainer)) return;
    const isInside = range && this.field.contains(range.commonAncestorContainer);
    if (!isInside) {
      this.caret = null;
      return;
    }
    const end = { container: range.endContainer, offset: range.endOffset };
    this.caret = { start: atEnd ? end : { container: range.startContainer, offset: range.startOffset }, end };
  }

  /** Ends the running step. */
  record(): void {
    this.keep(this.observer.takeRecords());
    const records = this.pending;
    this.pending = [];
    if (this.isChanged && hasEffect(records)) {
      this.undoSteps.push({ records, caret: this.caret, isDark: this.isDark });
      if (this.undoSteps.length > depth) this.undoSteps.shift();
      this.redoSteps = [];
    } else {
      // The editor's own marks are no step, nor is what leaves all as it was; yet what lies below them can only be reached through them.
      for (const steps of [this.undoSteps, this.redoSteps])
        for (const record of records) steps.at(-1)?.records.push(record);
    }
    this.isChanged = false;
    this.noteCaret();
  }

  /** The attributes that the function sets are the page's own drawing: no step takes them back. */
  unrecorded(draw: () => void): void {
    this.keep(this.observer.takeRecords());
    draw();
    this.keep(this.observer.takeRecords().filter(({ type }) => type !== 'attributes'));
  }

  /** What the editor tidies up by itself belongs to what came before it: alone it is no step. */
  tidyUp(change: () => void): void {
    this.keep(this.observer.takeRecords());
    const isStepRunning = hasEffect(this.pending);
    change();
    if (isStepRunning) return;
    this.isChanged = false;
    this.record();
  }

  /** The content as it is now is where the history begins. */
  clear(): void {
    this.observer.takeRecords();
    this.pending = [];
    this.undoSteps = [];
    this.redoSteps = [];
    this.isChanged = false;
    this.noteCaret();
  }

  canUndo(): boolean {
    this.keep(this.observer.takeRecords());
    return this.undoSteps.length > 0 || (this.isChanged && hasEffect(this.pending));
  }

  canRedo(): boolean {
    this.keep(this.observer.takeRecords());
    return this.redoSteps.length > 0 && !(this.isChanged && hasEffect(this.pending));
  }

  undo(): boolean {
    this.record();
    return this.step(this.undoSteps, this.redoSteps);
  }

  redo(): boolean {
    this.record();
    return this.step(this.redoSteps, this.undoSteps);
  }

  stop(): void {
    this.observer.disconnect();
    this.clear();
  }

  private keep(records: MutationRecord[]): void {
    for (const record of records)
      if ((record.type !== 'attributes' || record.target !== this.field) && isOfNote(record))
        this.pending.push(record);
  }

  private step(from: Step[], to: Step[]): boolean {
    const step = from.pop();
    if (!step) return false;
    const { caret } = this;
    takeBack(step.records);
    // Taking back is a change like any other: what the browser reports of it leads the other way.
    to.push({ records: this.observer.takeRecords(), caret, isDark: this.isDark });
    this.isDark = step.isDark;
    if (step.caret) this.select(step.caret);
    this.noteCaret();
    return true;
  }

  private select({ start, end }: NonNullable<Caret>): void {
    try {
      selectRange(fromInfo(start, end));
    } catch {
      // The place is gone; the caret stays where the browser left it.
    }
  }
}
