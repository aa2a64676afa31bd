import type { LetterId } from '../../common/collab/letterIds';
import { guid } from '../base/text/guid';
import { type Alignment, alignBlocks } from './alignUnits';
import type { PageBlock, PageUnit } from './page/readPage';
import { changeBetween } from './shared/FormatLog';
import type { SharedBlock, SharedText, SharedUnit } from './shared/SharedText';
import { tasksIn } from './shared/taskLists';
import { type Formats, formatKinds, lineBounds, noPath, pack, plain, unpack } from './units';

/** A stretch of the page as it was when it was last in step with the shared note, and as it is. */
export interface Change {
  olds: readonly PageUnit[];
  nows: readonly PageUnit[];
  alignment: Alignment;
  /** The last shared unit before the stretch. */
  before?: SharedUnit;
  /** Letters that stay keep their threads: the browser drops markers as it joins lines. */
  keepsThreads?: boolean;
  /** The formats that others have given to what the page still shows as it was. */
  latest?: ReadonlyMap<LetterId, Formats>;
}

function withThreadsOf(before: Formats, formats: Formats): Formats {
  const threads = Object.entries(unpack(before)).filter(([name]) => name.startsWith(formatKinds.comment));
  return pack({ ...Object.fromEntries(threads), ...unpack(formats) });
}

const isSolid = (unit: PageUnit | undefined) => unit && unit.kind !== 'end' && unit.value.trim() !== '';

/** Blanks are shared as blanks: the page that draws them knows which must not collapse. */
const sharedValue = (units: readonly PageUnit[], i: number) =>
  units[i].value === '\u00a0' && !(isSolid(units[i - 1]) && isSolid(units[i + 1])) ? ' ' : units[i].value;

/** Letters that are new between these units are formatted as the text is by now in which they were written. */
function formatsBetween(
  { formats }: PageUnit,
  beside: readonly (PageUnit | undefined)[],
  latest: NonNullable<Change['latest']>,
): Formats {
  const [left, right] = beside.map(unit =>
    unit?.kind === 'letter' && unit.formats === formats && unit.shared
      ? latest.get(unit.shared.id)
      : undefined,
  );
  return left && right && left !== right ? formats : (left ?? right ?? formats);
}

/**
 * Writes what the user has changed, and nothing else, into the shared note, and links the new units with it.
 * Units are named by their ids, so it doesn't matter what others have done since the page was drawn.
 * True: the page lacks something that it has to draw again.
 */
export function writeChanges(text: SharedText, change: Change): boolean {
  const { olds, nows, alignment } = change;
  const formerly = alignBlocks(olds, nows, alignment);
  for (const [block, old] of formerly) {
    block.shared = old.shared;
    if (!old.shared || block.looks === old.looks) continue;
    block.shared = { ...old.shared, looks: block.looks };
    text.looks.set(old.shared.id, block.looks);
  }
  const share = (block: PageBlock): SharedBlock => {
    if (block.shared) return block.shared;
    block.shared = { tag: block.tag, looks: block.looks, id: guid().slice(-12) };
    if (block.looks !== plain) text.looks.set(block.shared.id, block.looks);
    return block.shared;
  };
  const hasMoved = ({ path }: PageUnit, old: PageUnit) =>
    path.length !== old.path.length ||
    path.some((block, i) => {
      const { shared, looks } = old.path[i];
      return formerly.get(block) !== old.path[i] || (!shared && looks !== block.looks);
    });
  const renewed = new Map([...formerly].map(([block]) => [block.shared?.id, block.shared]));

  const reformatted = new Map<string, LetterId[]>();
  const changes = new Map<string, string>();
  let lacksThreads = false;
  nows.forEach((unit, i) => {
    const old: PageUnit | undefined = olds[alignment[i]];
    let shared = old?.shared;
    if (!old || !shared) return;
    if (unit.formats !== old.formats) {
      const key = shared.formats + unit.formats;
      if (!changes.has(key)) {
        const formats = change.keepsThreads ? withThreadsOf(shared.formats, unit.formats) : unit.formats;
        lacksThreads ||= formats !== unit.formats;
        changes.set(key, changeBetween(shared.formats, formats));
      }
      const made = changes.get(key)!;
      reformatted.get(made)?.push(shared.origin) ?? reformatted.set(made, [shared.origin]);
      shared = { ...shared, formats: unit.formats };
    }
    if (unit.kind === 'object' ? unit.value !== old.value : hasMoved(unit, old)) {
      shared = { ...shared, value: unit.value, path: unit.path.map(share) };
      text.update(shared, old.value);
    } else if (unit.kind === 'end')
      shared = { ...shared, path: shared.path.map(block => renewed.get(block.id) ?? block) };
    unit.shared = shared;
  });
  for (const [made, origins] of reformatted) if (made !== plain) text.formats.change(origins, made);

  const isNew = unitsToInsert(change, hasMoved);
  let beside: (PageUnit | undefined)[] = [];
  for (const [i, unit] of nows.entries()) {
    if (!isNew[i]) continue;
    if (!isNew[i - 1]) beside = [nows[i - 1], nows[isNew.indexOf(false, i)]];
    const { kind, path } = unit;
    const value = sharedValue(nows, i);
    const formats = change.latest ? formatsBetween(unit, beside, change.latest) : unit.formats;
    unit.shared = { kind, value, formats, path: path.length ? path.map(share) : noPath, id: -1, origin: -1 };
  }
  insertAndDelete(text, change, isNew);
  return lacksThreads;
}

/** The new units; and the ends of lines that only this page had, once the user has written in or behind them. */
function unitsToInsert(
  { olds, nows, alignment }: Change,
  hasMoved: (end: PageUnit, old: PageUnit) => boolean,
): boolean[] {
  const isNew = Array.from(alignment, old => old < 0);
  const bounds = lineBounds(nows);
  let isNeeded = false;
  for (let line = bounds.length - 1; line > 0; line--) {
    const [from, end] = [bounds[line - 1], bounds[line] - 1];
    const isTouched = isNew.slice(from, end + 1).includes(true);
    if (!isNew[end] && !nows[end].shared) {
      const isOutdated = nows.slice(from, end).some(({ shared }) => !shared);
      isNew[end] = isTouched || hasMoved(nows[end], olds[alignment[end]]) || (isNeeded && !isOutdated);
    }
    isNeeded = isNew[end];
  }
  return isNew;
}

function insertAndDelete(
  text: SharedText,
  { olds, nows, alignment, before }: Change,
  isNew: boolean[],
): void {
  const kept = new Set(alignment);
  const runs: { left?: SharedUnit; right?: SharedUnit; replaced?: SharedUnit; units: SharedUnit[] }[] = [];
  const openers = new Set<SharedUnit>();
  /** The first of several letters that are deleted there. */
  const replacedAfter = (old: number) => {
    const letters = [old + 1, old + 2].filter(at => !kept.has(at) && olds[at]?.kind === 'letter');
    return letters.length === 2 ? olds[old + 1].shared : undefined;
  };
  let left = before;
  let run: (typeof runs)[number] | undefined;
  let isNewLine = true;
  nows.forEach(({ shared, kind }, i) => {
    if (!shared) return;
    if (isNew[i]) {
      run ??= runs[runs.push({ left, replaced: replacedAfter(alignment[i - 1] ?? -1), units: [] }) - 1];
      run.units.push(shared);
      if (kind === 'end' && isNewLine) openers.add(shared);
    } else {
      if (run) run.right = shared;
      [run, left, isNewLine] = [undefined, shared, false];
    }
    if (kind === 'end') isNewLine = true;
  });
  const gone = olds.flatMap(({ shared }, i) => (shared && !kept.has(i) ? [shared.id] : []));
  if (!runs.length && !gone.length) return;
  const beside = runs.flatMap(({ left, right }) => [left?.id ?? [], right?.id ?? []].flat());
  const places = text.placesOf([...gone, ...beside]);
  const insertions = runs.map(({ left, right, replaced, units }) => {
    // Amid the old word the new one is on the right side of a break that somebody else puts before or behind it.
    const within = replaced && places.get(replaced.id);
    if (within?.isAlive) return { index: within.index + 1, units };
    // What begins a line holds to that line, whatever has come between it and the one before.
    const beginsLine = (left?.kind ?? 'end') === 'end' && units.at(-1)!.kind !== 'end';
    if (beginsLine && right) return { index: places.get(right.id)!.index, units };
    const place = left && places.get(left.id);
    return { index: place ? place.index + Number(place.isAlive) : 0, units };
  });
  const deleted = gone.map(id => places.get(id)!).filter(({ isAlive }) => isAlive);
  text.splice(
    deleted.map(({ index }) => index),
    insertions,
    end => openers.has(end),
  );
  text.noteRemovedTasks(olds.flatMap(({ value }, i) => (kept.has(i) ? [] : (tasksIn(value) ?? []))));
  text.noteRemovals(
    olds.flatMap(({ kind, shared }, i) => (kind === 'end' && shared && !kept.has(i) ? [shared.id] : [])),
  );
}
