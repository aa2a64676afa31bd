import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { addressRuns } from '../../../common/trust/addresses';
import { HostNotifier } from '../host/hostNotifier';
import { parseLinkUrl } from '../text/linkUrl';
import { type MarkExtent, markExtentAt } from './findMarks';

export function linkHrefOfNode(node: Node | null | undefined): string | undefined {
  return node?.isText ? node.marks.find(mark => mark.type.name === 'link')?.attrs.href : undefined;
}

export function canCarryLink(node: Node | null | undefined): boolean {
  if (!node) return false;
  return node.type.spec.isLinkable === true || node.type.allowsMarkType(node.type.schema.marks.link);
}

export function selectionHasLink({ doc, selection }: Pick<Transaction, 'doc' | 'selection'>): boolean {
  const { link } = doc.type.schema.marks;
  return selection.ranges.some(({ $from, $to }) => {
    let found = selection.empty && tappedLinkEnds.get(doc) === $from.pos;
    doc.nodesBetween($from.pos, $to.pos, node => {
      found ||= !!link.isInSet(node.marks);
      return !found;
    });
    return found;
  });
}

/**
 * The end of the link that was tapped last, by the note as it was then. The app shows a menu for that link, but an iPhone
 * puts the caret at the edge of the tapped word, and so maybe behind the link.
 */
export const tappedLinkEnds = new WeakMap<Node, number>();

function linkAt($pos: ResolvedPos): MarkExtent | null {
  const { doc, pos } = $pos;
  const $in = tappedLinkEnds.get(doc) === pos ? doc.resolve(pos - 1) : $pos;
  return markExtentAt($in, doc.type.schema.marks.link);
}

/** The link that holds both ends of the selection. */
export function linkAroundSelection({
  doc,
  selection,
}: Pick<Transaction, 'doc' | 'selection'>): MarkExtent | null {
  const { $from, empty } = selection;
  const extent = empty ? linkAt($from) : markExtentAt($from, doc.type.schema.marks.link);
  return extent && selection.to <= extent.to ? extent : null;
}

/** The link at a selection's start. One that ends the line above what is selected doesn't count. */
function linkAtStart($from: ResolvedPos, to: number): MarkExtent | null {
  if (to === $from.pos) return linkAt($from);
  const isBehindLine = $from.parentOffset === $from.parent.content.size;
  return isBehindLine ? null : markExtentAt($from, $from.doc.type.schema.marks.link);
}

/** Tells the host when the last link to an address is about to go from the note. */
function noticeLastLink(extent: MarkExtent | null, { state }: EditorView): void {
  const href = extent?.mark.attrs.href;
  if (!href) return;
  let count = 0;
  state.doc.descendants(node => {
    if (count < 2 && linkHrefOfNode(node) === href) count++;
    return count < 2;
  });
  if (count === 1) HostNotifier.send('removeBiDirectionalLink', { href });
}

/** A text that showed the old address follows the new one, in the same form. */
function titleFor(title: string, oldHref: string | undefined, url: { full: string; path: string }): string {
  const old = parseLinkUrl(oldHref);
  if (!old || old.full === url.full) return title;
  if (title === old.full) return url.full;
  return title === old.path ? url.path : title;
}

/** Pictures and other things without text of their own: no text takes their place. */
function holdsLeaf(doc: Node, from: number, to: number): boolean {
  let found = false;
  doc.nodesBetween(from, to, node => {
    found ||= node.isLeaf && !node.isText;
    return !found;
  });
  return found;
}

const isEmpty = (doc: Node, from: number, to: number): boolean =>
  !doc.textBetween(from, to).replaceAll('\n', '') && !holdsLeaf(doc, from, to);

interface Range {
  from: number;
  to: number;
}

/** A title takes the place of the text that was asked about; the address goes to all that is to be linked. */
function applyLink(tr: Transaction, { from, to }: Range, linked: Range, text: string, title: string): void {
  const url = parseLinkUrl(text);
  if (!url) return;
  const { link, comment, forecolor } = tr.doc.type.schema.marks;
  const $from = tr.doc.resolve(from);
  const existing = markExtentAt($from, link);
  const newTitle = title && titleFor(title, existing?.mark.attrs.href, url);
  const isComment = (type: unknown) => type === comment;
  const before = tr.steps.length;
  const current = from < to ? tr.doc.textBetween(from, to, '\n') : '';
  if (newTitle && newTitle !== current && !holdsLeaf(tr.doc, from, to)) {
    const marks = ($from.parentOffset ? ($from.nodeBefore?.marks ?? []) : []).filter(
      ({ type }) => !isComment(type),
    );
    const comments = ($from.nodeAfter?.marks ?? []).filter(({ type }) => isComment(type));
    const kept = comments.reduce(
      (set, mark) => mark.addToSet(set),
      marks as readonly (typeof marks)[number][],
    );
    tr.replaceWith(from, to, tr.doc.type.schema.text(newTitle, kept));
  } else if (isEmpty(tr.doc, from, to)) {
    tr.replaceWith(from, to, tr.doc.type.schema.text(text, $from.marks()));
  }
  const replaced = tr.mapping.slice(before);
  const start = replaced.map(linked.from, -1);
  const end = replaced.map(linked.to, 1);
  if (!existing) tr.removeMark(start, end, forecolor);
  tr.removeMark(start, end, link).addMark(start, end, link.create({ href: url.full }));
}

/** Links every range of the selection; a link that a range touches takes the new address whole. */
export function createOrUpdateLink(
  tr: Transaction,
  url: string,
  title: string,
  view: EditorView,
): Transaction {
  if (addressRuns(url)) return tr;
  const { link } = tr.doc.type.schema.marks;
  const before = tr.steps.length;
  const { ranges } = tr.selection;
  // For several lines or cells a host sends back what it was told of all of them.
  let lines = 0;
  for (const { $from, $to } of ranges)
    tr.doc.nodesBetween($from.pos, $to.pos, ({ isTextblock }) => {
      if (isTextblock) lines++;
      return !isTextblock;
    });
  // Of several cells those that are empty stay so.
  const filled = ranges.filter(({ $from, $to }) => !isEmpty(tr.doc, $from.pos, $to.pos));
  for (const { $from, $to } of filled.length ? filled : ranges) {
    const added = tr.mapping.slice(before);
    const from = added.map($from.pos, -1);
    const to = added.map($to.pos, 1);
    const first = linkAtStart(tr.doc.resolve(from), to);
    // The end counts for the text before it: a link that only follows the selection stays as it is.
    const last = to > from ? markExtentAt(tr.doc.resolve(to - 1), link) : first;
    noticeLastLink(first ?? last, view);
    const linked = { from: first?.from ?? from, to: Math.max(last?.to ?? to, to) };
    const isWithinLink = !!first && to <= first.to;
    applyLink(tr, isWithinLink ? first : { from, to }, linked, url, lines === 1 ? title : '');
  }
  return tr;
}

/** Takes off the links that the selection touches, whole. */
export function removeLink(tr: Transaction, view: EditorView): Transaction {
  const { link } = tr.doc.type.schema.marks;
  for (const { $from, $to } of tr.selection.ranges) {
    const first = linkAtStart($from, $to.pos);
    const last = $to.pos > $from.pos ? markExtentAt(tr.doc.resolve($to.pos - 1), link) : first;
    noticeLastLink(first ?? last, view);
    tr.removeMark(first?.from ?? $from.pos, last?.to ?? $to.pos, link);
  }
  return tr;
}
