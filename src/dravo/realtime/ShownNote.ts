import type { LetterId } from '../../common/collab/letterIds';
import { currentRange, type RangePoint } from '../base/range/rangePoints';
import { indexAt, pointAt } from './page/places';
import type { Group, PageUnit } from './page/readPage';
import type { SharedText, SharedUnit } from './shared/SharedText';

/** Children of the field, and the stretch of the shared note that they show. */
export interface Part extends Group {
  shared: SharedUnit[];
  /** The page has changed here since the units were read. */
  isDirty?: boolean;
  /** The one block within which it has, if there is such a one. */
  dirtyBlock?: Node;
  /** Its elements are as this user's keys and commands have made them, and not as the others draw it. */
  isHandmade?: boolean;
  /** The same of single lines within it. */
  handmadeLines?: Set<Node>;
}

/** A place that stays with a unit, whatever others write. */
export interface Anchor {
  id: LetterId;
  side: 'left' | 'right';
  /** Behind the first letter of a line: what another writes over that comes to stand between the two. */
  next?: LetterId;
  /** At a line's start: the end of the line above, if there is one. What others write here comes behind the caret. */
  above?: LetterId | null;
  /** The caret stands behind this one by now, which others have put there. */
  behind?: LetterId;
}

export const joined = (groups: readonly Group[]): Group => ({
  nodes: groups.flatMap(({ nodes }) => nodes),
  units: groups.flatMap(({ units }) => units),
});

/** What the page shows of the shared note, part by part. */
export class ShownNote {
  parts: Part[] = [];
  private readonly owners = new WeakMap<Node, Part>();

  constructor(
    private readonly field: HTMLElement,
    private readonly text: SharedText,
  ) {}

  setParts(parts: Part[], fresh: readonly Part[] = parts): void {
    this.parts = parts;
    for (const part of fresh) for (const node of part.nodes) this.owners.set(node, part);
  }

  /** The part that holds a child of the field, or held it. */
  ownerOf(child: Node): Part | undefined {
    return this.owners.get(child);
  }

  partAround(node: Node): Part | undefined {
    let child: Node | null = node;
    while (child && child.parentNode !== this.field) child = child.parentNode;
    return child ? this.owners.get(child) : undefined;
  }

  /** The part at a point, and the index of its first unit behind that. */
  locate(point: RangePoint): { part: Part; index: number } | undefined {
    const { field } = this;
    const node =
      point.container === field ? (field.childNodes[point.offset] ?? field.lastChild) : point.container;
    const part = node && this.partAround(node);
    if (!part?.units.length) return;
    return { part, index: Math.min(indexAt(part.units, point), part.units.length - 1) };
  }

  selectedUnits(): PageUnit[] {
    const range = currentRange();
    if (!range || range.collapsed) return [];
    const { startContainer, startOffset, endContainer, endOffset } = range;
    const start = this.locate({ container: startContainer, offset: startOffset });
    const end = this.locate({ container: endContainer, offset: endOffset });
    if (!start || !end) return [];
    const [from, to] = [this.parts.indexOf(start.part), this.parts.indexOf(end.part)];
    return this.parts
      .slice(from, to + 1)
      .flatMap(({ units }, i) => units.slice(i ? 0 : start.index, from + i === to ? end.index : undefined));
  }

  /**
   * A caret holds to the letter before it, so two people who write at one place don't weave their words. The edges
   * of a selection hold to what is selected: the next key replaces it, and nothing that others write beside it.
   */
  anchorAt(point: RangePoint, edge?: 'start' | 'end'): Anchor | undefined {
    const { part, index = 0 } = this.locate(point) ?? {};
    if (!part) return;
    const before = part.units[index - 1] ?? this.parts[this.parts.indexOf(part) - 1]?.units.at(-1);
    const behind = part.units[index];
    const startsLine = !index || before.kind === 'end';
    const left: Anchor | undefined =
      before?.shared && (edge === 'end' || !startsLine) ? { id: before.shared.id, side: 'left' } : undefined;
    const isFirst = (part.units[index - 2]?.kind ?? 'end') === 'end';
    if (left && !edge && isFirst) left.next = behind.shared?.id;
    const right: Anchor | undefined = behind.shared && { id: behind.shared.id, side: 'right' };
    if (right && !edge && startsLine) right.above = before ? before.shared?.id : null;
    return edge === 'start' ? (right ?? left) : (left ?? right);
  }

  /** The start of the line in which the letter stands, if that is still the one below the other line. */
  private startBelow(above: LetterId | null, id: LetterId): RangePoint | undefined {
    const { parts, text } = this;
    const origin = text.originOf(id);
    for (const [i, { units }] of parts.entries()) {
      let index = units.findIndex(({ shared }) => shared?.origin === origin);
      if (index < 0) continue;
      while (index && units[index - 1].kind !== 'end') index--;
      const last = units[index - 1] ?? parts[i - 1]?.units.at(-1);
      const isThere = above === null ? !last : last?.shared?.origin === text.originOf(above);
      return isThere ? pointAt(units, index) : undefined;
    }
  }

  pointOf({ id, side, behind, next, above }: Anchor): RangePoint | undefined {
    const { text } = this;
    const start = above !== undefined && this.startBelow(above, id);
    if (start) return start;
    const find = (wanted: LetterId | undefined, step: number) => {
      const origin = wanted === undefined ? undefined : text.originOf(wanted);
      for (const [i, { units }] of this.parts.entries()) {
        const index = units.findIndex(({ shared }) => shared && shared.origin === origin);
        if (index < 0) continue;
        if (index + step < units.length) return pointAt(units, index + step);
        return i + 1 < this.parts.length ? pointAt(this.parts[i + 1].units, 0) : pointAt(units, index);
      }
    };
    const left = () =>
      behind === undefined
        ? (find(next, 0) ?? find(text.neighbourOf(id, 'left'), 1))
        : find(text.lastInPlaceOf(next ?? id, behind), 1);
    const right = () => find(text.neighbourOf(id, 'right'), 0);
    return side === 'left' ? (find(id, 1) ?? left() ?? right()) : (find(id, 0) ?? right() ?? left());
  }
}
