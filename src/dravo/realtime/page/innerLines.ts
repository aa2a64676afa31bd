import { isElementNode, matches } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { isSameUnit, type SharedUnit } from '../shared/SharedText';
import { lineBounds } from '../units';
import { keepsBlanks, type PageBlock, type PageUnit, readPage } from './readPage';

/**
 * A line with a block of its own, within a list, a table or a clipped page. It can be read and drawn alone, so
 * that a key doesn't cost as much as all that stands around it.
 */
export interface InnerLine {
  element: HTMLElement;
  path: readonly PageBlock[];
  /** Its place among the units. */
  from: number;
  to: number;
}

/**
 * The editor's own classes mark the blocks whose lines the filters treat in a way of their own. With its text a
 * smart table's cell changes its date or number.
 */
const isPlain = ({ element, looks }: PageBlock) =>
  isElementNode(element) &&
  !element.className.includes('vq-') &&
  !keepsBlanks.test(looks) &&
  !looks.includes('--vq-cellValue');

/** The line that this unit ends, if it is such a one and all of it is shared. */
function innerLineAt(units: readonly PageUnit[], end: number): InnerLine | undefined {
  const path = units[end]?.path ?? [];
  const block = path.at(-1);
  const element = block?.element;
  if (!block || path.length < 2 || !matches(element, 'div, p') || !path.every(isPlain)) return;
  let [from, next] = [end, end + 1];
  while (from && units[from - 1].kind !== 'end') from--;
  while (next < units.length && units[next].kind !== 'end') next++;
  if ([units[from - 1], units[next]].some(other => other?.path.includes(block))) return;
  if (!units.slice(Math.max(from - 1, 0), end + 1).every(({ shared }) => shared)) return;
  return { element, path, from, to: end + 1 };
}

export const innerLineOf = (units: readonly PageUnit[], element: Node): InnerLine | undefined =>
  innerLineAt(
    units,
    units.findIndex(({ kind, path }) => kind === 'end' && path[path.length - 1]?.element === element),
  );

/** Nothing, if more has become of it than other text. */
export function readInnerLine(editor: Editor, { element, path }: InnerLine): PageUnit[] | undefined {
  const [{ units }] = readPage(editor, [element]);
  const ends = units.filter(({ kind }) => kind === 'end');
  const isSame = ({ path: [block, within] }: PageUnit) =>
    !within && block?.element === element && block.looks === path[path.length - 1].looks;
  if (!ends.length || !ends.every(isSame)) return;
  for (const end of ends) end.path = path;
  return units;
}

/** The lines that have another text now, the last first, each with that text. Nothing, if more has changed. */
export function changedInnerLines(
  { units, shared }: { units: readonly PageUnit[]; shared: readonly SharedUnit[] },
  nows: readonly SharedUnit[],
): [InnerLine, SharedUnit[]][] | undefined {
  const [shown, was, is] = [lineBounds(units), lineBounds(shared), lineBounds(nows)];
  if (was.length !== is.length || was.length !== shown.length) return;
  const changed: [InnerLine, SharedUnit[]][] = [];
  for (let i = is.length - 1; i > 0; i--) {
    const [old, now] = [shared.slice(was[i - 1], was[i]), nows.slice(is[i - 1], is[i])];
    if (old.length === now.length && old.every((unit, at) => unit === now[at] || isSameUnit(unit, now[at])))
      continue;
    const end = now[now.length - 1];
    const line = isSameUnit(end, old.at(-1)) && innerLineAt(units, shown[i] - 1);
    if (!line || units[line.to - 1].shared?.id !== end.id) return;
    changed.push([line, now]);
  }
  return changed;
}
