import { Doc } from 'yjs';
import type { LetterId } from '../../common/collab/letterIds';
import { runBrowserCommand } from '../../common/dom/runBrowserCommand';
import { isBlockNode, isElementNode } from '../base/dom/nodeKinds';
import { closest, getAncestor } from '../base/dom/walkNodes';
import type { Editor } from '../base/editor/Editor';
import type { ChangeKind } from '../base/editor/RealtimeLayer';
import { createParagraph } from '../base/paragraphs/paragraph';
import { currentRange, type RangePoint } from '../base/range/rangePoints';
import { type Alignment, alignBlocks, alignUnits } from './alignUnits';
import { followMoves, keepLines, keepStarts, keepTasks, recordMoves, updateMoved } from './moves';
import { drawUnits } from './page/drawUnits';
import { changedInnerLines, type InnerLine, innerLineOf, readInnerLine } from './page/innerLines';
import { indexAt } from './page/places';
import { type Group, type PageUnit, readPage } from './page/readPage';
import { reshape } from './page/reshape';
import { type Anchor, joined, type Part, ShownNote } from './ShownNote';
import { selectionPoints } from './selectionPoints';
import { ownChange, SharedHistory } from './shared/SharedHistory';
import { isSameUnit, SharedText, type SharedUnit } from './shared/SharedText';
import { lineBounds, type Unit } from './units';
import { type Change, writeChanges } from './writeChanges';

type Anchors = [anchor: Anchor, focus: Anchor];

/** Parts that no longer show the shared note, and what belongs in their place. */
interface Outdated {
  parts: Part[];
  units: SharedUnit[];
  next?: Part;
}

/** What the page had, and what stands there now. */
interface Stretch {
  olds: PageUnit[];
  nows: PageUnit[];
}

/** The origin of changes that are nobody's to undo. */
const lastingChange = Symbol('lasting change');

/** Of a longer list or table only the changed lines are drawn for a save, or writing in it would falter. */
const mostLines = 200;

/** More of them are drawn faster at once. */
const mostInnerLines = 20;

const replaced = <Each>(all: Each[], from: number, to: number, fresh: Each[]) =>
  all.slice(0, from).concat(fresh, all.slice(to));

const lastUnitOf = (parts: readonly Part[]) => parts.findLast(({ shared }) => shared.length)?.shared.at(-1);

/** A shared document that holds these nodes of a note. */
export function firstVersionOf(editor: Editor, nodes: readonly ChildNode[]): Doc {
  const doc = new Doc();
  const nows = joined(readPage(editor, nodes)).units;
  doc.transact(() => writeChanges(new SharedText(doc), { olds: [], nows, alignment: alignUnits([], nows) }));
  return doc;
}

/** Whether a child of the field would end before this unit. */
function isBetweenBlocks(units: readonly SharedUnit[], index: number): boolean {
  if (index === 0 || index === units.length) return true;
  const { kind, path } = units[index - 1];
  if (kind !== 'end') return false;
  let end = index;
  while (end < units.length - 1 && units[end].kind !== 'end') end++;
  const [next] = units[end].path;
  // Lists that stand side by side are drawn as one.
  return !path.length || (path[0] !== next && !(path[0].tag === 'ul' && next?.tag === 'ul'));
}

/** Tells the page's units which shared ones they show. */
function link(shown: readonly PageUnit[], units: readonly SharedUnit[]): Alignment {
  const alignment = alignUnits<Unit>(units, shown);
  for (const [i, unit] of shown.entries()) unit.shared = units[alignment[i]];
  for (const [block, shared] of alignBlocks(units, shown, alignment)) block.shared = shared;
  return alignment;
}

const isAsShared = ({ kind, value, formats, path, shared }: PageUnit) =>
  formats === shared?.formats &&
  (kind === 'letter' || value === shared.value) &&
  path.length === shared.path.length &&
  path.every((block, i) => block.shared?.id === shared.path[i].id && block.looks === shared.path[i].looks);

/**
 * Keeps the live page and the shared note in step. A change of the user's is what a save would write now
 * beside what it would have written before; a change of somebody else's is drawn as a load would draw it.
 */
export class DomBinding {
  readonly text: SharedText;
  readonly history: SharedHistory<Anchors>;
  /** What the next change writes over: none of it is what comes, though it may read the same. */
  readonly replaced = new Set<PageUnit>();
  /** Others' changes have been drawn into these children of the field. */
  onDrawn: (nodes: ChildNode[]) => void = () => {};
  onMutation: () => void = () => {};
  /** The page has something to draw. */
  onBehind: () => void = () => {};
  /** Others have changed what isn't drawn yet, like the line of a word that is being composed. */
  isBehind = false;
  private readonly shown: ShownNote;
  private readonly observer = new MutationObserver(records => {
    this.note(records);
    this.onMutation();
  });
  private readonly predecessors = new WeakMap<Node, Node>();
  private isDirty = false;
  private latest?: Change['latest'];
  /** Where the caret was before others wrote over the word before it: it stays behind all that they write there. */
  private overwritten?: Anchor;

  constructor(
    private readonly editor: Editor,
    doc: Doc,
  ) {
    this.text = new SharedText(doc);
    this.history = new SharedHistory(this.text);
    this.shown = new ShownNote(editor.field, this.text);
  }

  /** What the user has made of the nodes that the host handed over goes into the shared note. */
  start(loaded: readonly ChildNode[]): void {
    const { editor, shown } = this;
    const { units } = joined(readPage(editor, loaded));
    link(units, this.text.read().units);
    shown.setParts([{ nodes: [], units, shared: [], isDirty: true }]);
    this.isDirty = true;
    this.write();
    // The host's copy may be older than the shared note.
    for (const part of shown.parts) {
      part.isHandmade = false;
      if (!part.units.every(isAsShared)) part.shared = [];
    }
    this.observer.observe(editor.field, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
    });
  }

  destroy(): void {
    this.observer.disconnect();
    this.history.destroy();
  }

  switchAssociation(old: Element, fresh: Element): void {
    this.predecessors.set(fresh, this.predecessors.get(old) ?? old);
  }

  // From the page to the shared note

  /** What the node stands for has changed, though the node hasn't. */
  touch(node: Node): void {
    this.markDirty(this.shown.partAround(node));
  }

  private markDirty(part: Part | undefined, block?: Node): void {
    if (!part) return;
    part.dirtyBlock = part.isDirty && part.dirtyBlock !== block ? undefined : block;
    part.isDirty = this.isDirty = true;
  }

  private note(records: MutationRecord[]): void {
    for (const { target, type, attributeName, removedNodes } of records) {
      if (target !== this.editor.field) {
        const isMarkerStyle = attributeName === 'class' && target.nodeName === 'VQ-COMMENT';
        if (isMarkerStyle || (isElementNode(target) && target.closest('vq-adornments'))) continue;
        this.markDirty(this.shown.partAround(target), getAncestor(target, isBlockNode, true) ?? undefined);
      } else if (type === 'childList') {
        this.isDirty = true;
        for (const node of removedNodes) this.markDirty(this.shown.ownerOf(node));
      }
    }
  }

  /** Writes what has changed in the page. */
  write(kind: ChangeKind = 'step'): void {
    this.note(this.observer.takeRecords());
    if (!this.isDirty) return;
    this.isDirty = false;
    if (kind === 'step') this.overwritten = undefined;
    this.latest = this.isBehind
      ? new Map(this.text.read().units.map(({ id, formats }) => [id, formats]))
      : undefined;
    const { shown } = this;
    const parts: Part[] = [];
    const fresh: Part[] = [];
    const written: Stretch[] = [];
    let changed: Part[] = [];
    let at = this.editor.field.firstChild;
    const catchUp = (next: Node | null) => {
      const nodes: ChildNode[] = [];
      for (; at && at !== next; at = at.nextSibling) nodes.push(at);
      if (!nodes.length && !changed.length) return;
      const groups = readPage(this.editor, nodes);
      const stretch = { olds: joined(changed).units, nows: joined(groups).units };
      if (kind === 'own looks')
        link(
          stretch.nows,
          changed.flatMap(({ shared }) => shared),
        );
      else this.writeStretch(stretch, nodes, lastUnitOf(parts), kind);
      const isHandmade = kind !== 'own looks' || changed.some(part => part.isHandmade);
      const handmadeLines = [
        ...changed.flatMap(part => [...(part.handmadeLines ?? [])]),
        ...changedLines(stretch),
      ];
      for (const part of partsOfWritten(groups)) {
        if (isHandmade) markHandmade(part, handmadeLines);
        parts.push(fresh[fresh.push(part) - 1]);
      }
      written.push(stretch);
      changed = [];
    };
    this.text.doc.transact(
      () => {
        for (const [i, part] of shown.parts.entries()) {
          const { nodes } = part;
          const next = shown.parts[i + 1];
          // Text may have come from the neighbours, or gone to them.
          const isAlone =
            !changed.length &&
            at === nodes[0] &&
            !next?.isDirty &&
            nodes[nodes.length - 1].nextSibling === (next?.nodes[0] ?? null);
          if (part.dirtyBlock && kind !== 'own looks' && isAlone)
            written.push(...this.writeInnerLine(part, part.dirtyBlock, lastUnitOf(parts), kind));
          if (part.isDirty || nodes.some((node, i) => i && node.previousSibling !== nodes[i - 1]))
            changed.push(part);
          else {
            if (changed.length || at !== nodes[0]) catchUp(nodes[0]);
            parts.push(part);
            at = nodes[nodes.length - 1].nextSibling;
          }
        }
        catchUp(null);
        if (kind === 'step')
          recordMoves(
            this.text,
            written.flatMap(({ olds }) => olds),
            written.flatMap(({ nows }) => nows),
          );
      },
      kind === 'step' ? ownChange : lastingChange,
    );
    shown.setParts(parts, fresh);
    this.replaced.clear();
  }

  replaceSelected(): void {
    this.replaced.clear();
    for (const unit of this.shown.selectedUnits()) if (unit.kind === 'letter') this.replaced.add(unit);
  }

  private writeStretch(
    { olds, nows }: Stretch,
    nodes: ChildNode[],
    before: SharedUnit | undefined,
    kind: ChangeKind,
  ): void {
    const alignment = this.align(olds, nows, nodes);
    const keepsThreads = kind === 'step';
    const { latest } = this;
    if (writeChanges(this.text, { olds, nows, alignment, before, keepsThreads, latest })) this.onBehind();
  }

  /** Leaves the part dirty if the block isn't a line that can be read alone. */
  private writeInnerLine(
    part: Part,
    block: Node,
    before: SharedUnit | undefined,
    kind: ChangeKind,
  ): Stretch[] {
    const line = innerLineOf(part.units, block);
    if (!line) return [];
    const olds = part.units.slice(line.from, line.to);
    const place = part.shared.findIndex(({ id }) => id === olds[0].shared?.id);
    const isInStep = place >= 0 && olds.every(({ shared }, i) => shared?.id === part.shared[place + i]?.id);
    const nows = isInStep && readInnerLine(this.editor, line);
    if (!nows) return [];
    this.writeStretch({ olds, nows }, [line.element], part.units[line.from - 1]?.shared ?? before, kind);
    const written = nows.flatMap(({ shared }) => shared ?? []);
    part.units = replaced(part.units, line.from, line.to, nows);
    part.shared = replaced(part.shared, place, place + olds.length, written);
    part.isDirty = false;
    part.dirtyBlock = undefined;
    part.handmadeLines = (part.handmadeLines ?? new Set()).add(line.element);
    return [{ olds, nows }];
  }

  private align(olds: PageUnit[], nows: PageUnit[], nodes: ChildNode[]): Alignment {
    const numbers = new Map<Node | undefined, number>();
    const numberOf = (node?: Node) => numbers.get(node) ?? numbers.set(node, numbers.size).size - 1;
    const oldObjects = new Map(
      olds.filter(({ kind }) => kind === 'object').map(unit => [unit.node, unit.value]),
    );
    const [, caret] = selectionPoints() ?? [];
    const isHere = caret && nodes.some(node => node.contains(caret.container));
    return alignUnits(olds, nows, {
      lineKey: ({ path }) => String(numberOf(path.at(-1)?.element)),
      // A box that is ticked, or a picture that is resized, stays the same unit.
      objectKey: ({ node, value }) =>
        value.startsWith('<vq-todo')
          ? '<vq-todo>'
          : ((node && (oldObjects.get(node) ?? oldObjects.get(this.predecessors.get(node) ?? node))) ??
            value),
      isReplaced: unit => this.replaced.has(unit),
      caret: isHere ? indexAt(nows, caret) : undefined,
    });
  }

  // From the shared note to the page

  /** Draws what the page doesn't show yet, and answers whether that has changed it. */
  draw(): boolean {
    this.write();
    const { editor, shown, text } = this;
    const { units, doubles } = text.read();
    if (doubles.length) text.doc.transact(() => text.erase(doubles), lastingChange);
    const outdated = this.findOutdated(units);
    this.isBehind = false;
    if (!outdated.length) return false;
    // What is being composed follows once it is done.
    if (!editor.context.isComposing) {
      const stale = outdated.flatMap(({ parts }) => parts).flatMap(({ shared }) => shared);
      const follow = () =>
        [followMoves, updateMoved, keepStarts, keepLines, keepTasks].some(each => each(text, stale, units));
      if (text.doc.transact(follow, lastingChange)) return this.draw();
    }
    const selection = this.lastingAnchors();
    const offset = document.getSelection()?.focusOffset;
    const caret = this.caretLine();
    const replacements = new Map<Part | undefined, Part[]>();
    const gone = new Set<Part>();
    for (const stretch of outdated) {
      const hasCaret = caret && stretch.parts.includes(caret.part);
      const first = hasCaret ? stretch.units.findIndex(({ id }) => id === caret.units[0]?.id) : -1;
      const isLineSame =
        hasCaret &&
        first >= 0 &&
        (stretch.units[first - 1]?.kind ?? 'end') === 'end' &&
        caret.units.every((unit, i) => isSameUnit(unit, stretch.units[first + i]));
      // An input method holds on to the very text that it writes in: that line waits until it is done.
      if (hasCaret && !isLineSame && editor.context.isComposing) {
        this.isBehind = true;
        continue;
      }
      const spared = isLineSame ? caret.element : undefined;
      replacements.set(stretch.next, this.redrawInnerLines(stretch) ?? this.redraw(stretch, spared));
      for (const part of stretch.parts) gone.add(part);
    }
    if (!replacements.size) return false;
    const fresh = [...replacements.values()].flat();
    const staying = shown.parts.filter(part => !gone.has(part));
    shown.setParts(
      [...staying, undefined].flatMap(part => [...(replacements.get(part) ?? []), ...(part ? [part] : [])]),
      fresh,
    );
    if (!this.observer.takeRecords().length) return false;
    if (selection) this.select(selection);
    const isMoved = selection && offset !== document.getSelection()?.focusOffset;
    if (isMoved && !editor.context.isComposing) endTyping();
    this.overwritten = selection && this.findOverwritten(selection);
    this.onDrawn(fresh.flatMap(({ nodes }) => nodes));
    return true;
  }

  private findOutdated(units: SharedUnit[]): Outdated[] {
    const starts = new Map(lineBounds(units).map(index => [units[index]?.id, index]));
    const found: Outdated[] = [];
    let parts: Part[] = [];
    let at = 0;
    for (const part of this.shown.parts) {
      const { shared } = part;
      const start = shared.length ? (starts.get(shared[0].id) ?? -1) : -1;
      const isRight =
        start >= at &&
        shared.every((unit, i) => unit === units[start + i] || isSameUnit(unit, units[start + i])) &&
        isBetweenBlocks(units, start) &&
        isBetweenBlocks(units, start + shared.length);
      if (!isRight) parts.push(part);
      else {
        if (parts.length || start > at) found.push({ parts, units: units.slice(at, start), next: part });
        [parts, at] = [[], start + shared.length];
      }
    }
    if (parts.length || at < units.length) found.push({ parts, units: units.slice(at) });
    return found;
  }

  /** Nothing, if the stretch has to be drawn as a whole. */
  private redrawInnerLines({ parts: [part, other], units }: Outdated): Part[] | undefined {
    const changed = part && !other ? changedInnerLines(part, units) : undefined;
    if (!changed?.length || changed.length > mostInnerLines) return;
    let shown = part.units;
    for (const [line, shared] of changed) {
      const read = this.redrawLine(line, shared);
      if (!read) return;
      shown = replaced(shown, line.from, line.to, read);
    }
    const { nodes, isHandmade, handmadeLines } = part;
    return [{ nodes, units: shown, shared: units, isHandmade, handmadeLines }];
  }

  private redrawLine(line: InnerLine, shared: SharedUnit[]): PageUnit[] | undefined {
    const { editor } = this;
    const { element } = line;
    const alone = shared.map(unit => ({ ...unit, path: unit.path.slice(-1) }));
    const [drawn, more] = drawUnits(editor, alone);
    if (more || !isElementNode(drawn) || drawn.localName !== element.localName) return;
    const options = { hooks: editor.context.realtime.hooks };
    reshape(element, [...element.childNodes], [...drawn.childNodes], null, options);
    const read = readInnerLine(editor, line);
    if (read) link(read, shared);
    return read;
  }

  /**
   * Draws what was written here as all others have drawn it. The browser and the commands say the same in other
   * elements: two people's copies of one note would never be equal. For a page that has nothing else to draw.
   */
  settle(): void {
    const { shown, text } = this;
    if (!shown.parts.some(({ isHandmade, handmadeLines }) => isHandmade || handmadeLines?.size)) return;
    const selection = this.selectionAnchors();
    const byId = new Map(text.read().units.map(unit => [unit.id, unit]));
    const present = (units: readonly { id: LetterId }[]) => units.flatMap(({ id }) => byId.get(id) ?? []);
    const parts: Part[] = [];
    const fresh: Part[] = [];
    let stretch: Part[] = [];
    for (const part of [...shown.parts, undefined]) {
      if (part?.isHandmade) {
        stretch.push(part);
        continue;
      }
      if (stretch.length) {
        const units = present(stretch.flatMap(({ shared }) => shared));
        for (const drawn of this.redraw({ parts: stretch, units, next: part }))
          parts.push(fresh[fresh.push(drawn) - 1]);
        stretch = [];
      }
      if (!part) break;
      for (const element of part.handmadeLines ?? []) {
        const line = innerLineOf(part.units, element);
        const shared =
          line && present(part.units.slice(line.from, line.to).flatMap(unit => unit.shared ?? []));
        const read = shared && this.redrawLine(line, shared);
        if (read) part.units = replaced(part.units, line.from, line.to, read);
      }
      part.handmadeLines = undefined;
      parts.push(part);
    }
    shown.setParts(parts, fresh);
    if (this.observer.takeRecords().length && selection) this.select(selection);
  }

  private redraw({ parts, units, next }: Outdated, spared?: Node): Part[] {
    const { editor } = this;
    const { field, context } = editor;
    const olds = joined(parts).nodes;
    const drawn = drawUnits(editor, units);
    if (!drawn.length && olds.length === field.childNodes.length) drawn.push(createParagraph());
    const nodes = reshape(field, olds, drawn, next?.nodes[0] ?? null, {
      hooks: context.realtime.hooks,
      spared,
    });
    const groups = readPage(editor, nodes);
    const alignment = link(joined(groups).units, units);
    const fresh: Part[] = [];
    let [from, read, first] = [0, 0, 0];
    groups.forEach((group, i) => {
      read += group.units.length;
      const isLast = i === groups.length - 1;
      const to = isLast ? units.length : alignment[read - 1] + 1;
      if (!isLast && !(to > from && to < units.length && isBetweenBlocks(units, to))) return;
      const part: Part = { ...joined(groups.slice(first, i + 1)), shared: units.slice(from, to) };
      if (spared && part.nodes.some(node => node.contains(spared))) markHandmade(part, [spared]);
      fresh.push(part);
      [from, first] = [to, i + 1];
    });
    return fresh;
  }

  // The selection

  private caretLine(): { part: Part; units: SharedUnit[]; element?: Node } | undefined {
    const [, caret] = selectionPoints() ?? [];
    const { part, index = 0 } = (caret && this.shown.locate(caret)) ?? {};
    if (!part) return;
    const bounds = lineBounds(part.units);
    const to = bounds.findIndex(bound => bound > index);
    const line = part.units.slice(bounds[to - 1], bounds[to]);
    const block = line.at(-1)!.path.at(-1);
    const isAlone = block && part.units.filter(({ path }) => path.includes(block)).length === 1;
    return {
      part,
      units: line.flatMap(({ shared }) => shared ?? []),
      element: isAlone ? block.element : undefined,
    };
  }

  /** Holds only while all that the page has is written. `atEnd`: as a caret behind what is selected. */
  selectionAnchors(atEnd = false): Anchors | undefined {
    const points = selectionPoints();
    const range = currentRange();
    // Selected cells have no caret to keep.
    if (!points || !range || closest(range.startContainer, 'cursor-proxy')) return;
    const { startContainer, startOffset, endContainer, endOffset, collapsed } = range;
    if (atEnd) points.fill({ container: endContainer, offset: endOffset });
    const isStart = ({ container, offset }: RangePoint) =>
      container === startContainer && offset === startOffset;
    const edgeOf = (point: RangePoint) => (isStart(point) ? 'start' : 'end');
    const [anchor, focus] = points.map(point =>
      this.shown.anchorAt(point, atEnd || collapsed ? undefined : edgeOf(point)),
    );
    return anchor && focus && [anchor, focus];
  }

  lastingAnchors(): Anchors | undefined {
    const { overwritten } = this;
    const anchors = this.selectionAnchors();
    const isThere = anchors?.every(({ id, side }) => side === 'left' && id === overwritten?.behind);
    return overwritten && isThere && currentRange()?.collapsed ? [overwritten, overwritten] : anchors;
  }

  private findOverwritten([, { id, side, next }]: Anchors): Anchor | undefined {
    const { text } = this;
    const [, now] = (currentRange()?.collapsed && this.selectionAnchors()) || [];
    if (side !== 'left' || now?.side !== 'left' || text.originOf(now.id) === text.originOf(id)) return;
    return { id, side, next, behind: now.id };
  }

  select(anchors: Anchors): void {
    if (JSON.stringify(anchors) === JSON.stringify(this.selectionAnchors())) return;
    const [anchor, focus] = anchors.map(each => this.shown.pointOf(each));
    if (anchor && focus)
      document
        .getSelection()
        ?.setBaseAndExtent(anchor.container, anchor.offset, focus.container, focus.offset);
  }
}

/** An Enter goes on where the browser has typed last, though letters have come before that: a selection ends this. */
function endTyping(): void {
  const selection = document.getSelection();
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
  if (!selection || !anchorNode || !focusNode) return;
  // What a key has chosen for the next letter would end with it.
  const formats = selection.isCollapsed ? ['bold', 'italic', 'underline'] : [];
  const chosen = formats.map(name => document.queryCommandState(name));
  selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
  formats.forEach((name, i) => {
    if (document.queryCommandState(name) !== chosen[i]) runBrowserCommand(name);
  });
}

function markHandmade(part: Part, lines: Iterable<Node>): void {
  part.isHandmade = lineBounds(part.units).length <= mostLines;
  part.handmadeLines = new Set(lines);
}

/** The blocks whose own text has changed. */
function changedLines({ olds, nows }: Stretch): Node[] {
  const formats = new Map(olds.map(unit => [unit.shared?.id, unit.formats]));
  const found: Node[] = [];
  let isChanged = false;
  for (const { kind, shared, formats: now, path } of nows) {
    isChanged ||= formats.get(shared?.id) !== now;
    if (kind !== 'end') continue;
    const element = path.at(-1)?.element;
    if (isChanged && element) found.push(element);
    isChanged = false;
  }
  return found;
}

/** One part for each group; one that shows nothing shared goes with its neighbour. */
function partsOfWritten(groups: readonly Group[]): Part[] {
  const parts: Part[] = [];
  for (const group of groups) {
    const shared = group.units.flatMap(unit => unit.shared ?? []);
    const last = parts.at(-1);
    if (last && !(last.shared.length && shared.length))
      parts[parts.length - 1] = { ...joined([last, group]), shared: [...last.shared, ...shared] };
    else parts.push({ ...group, shared });
  }
  return parts;
}
