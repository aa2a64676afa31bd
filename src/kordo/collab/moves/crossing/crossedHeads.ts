import { XmlElement } from 'yjs';
import { deepEqual } from '../../../../common/data/deepEqual';
import { headsByColumn, isMarkedList, writeHeadList } from '../../binding/columnHeads';
import { isGone, type LetterId, letterId, parentOf, type SharedType } from '../letters';
import { knownWith } from './crossedFields';
import type { Merge } from './crossedRows';

/**
 * The list of a table's heads lacks what another has changed at the same time. Who wrote it writes it anew, and so does
 * whose own list has gone unread. Answers the tables for which this page has to do so.
 */
export function tablesToFollow(
  { changed, isNew }: Merge,
  isOwn: (id: LetterId) => boolean,
): readonly XmlElement[] {
  const touched = [...changed.keys()].flatMap(type => [type, parentOf(type as SharedType)]);
  return [...new Set(touched)].filter((table): table is XmlElement => {
    if (!(table instanceof XmlElement) || isGone(table)) return false;
    const winner = table._map.get('headInfos');
    let mine = winner;
    while (mine?.left && isNew(mine)) mine = mine.left;
    if (!winner || !mine || !isOwn(letterId(mine.lastId))) return false;
    // Who knew this user's list, and wrote another, may know more than this page does.
    return mine === winner || !knownWith(winner).has(letterId(mine.lastId));
  });
}

/** The list as it should be, if it isn't. */
function nextHeadList(table: XmlElement, isBack = false): unknown[] | undefined {
  const heads = headsByColumn(table, isBack);
  const isRight = isMarkedList(table) && deepEqual(heads, table.getAttribute('headInfos'));
  return isRight ? undefined : heads;
}

export const hasOldHeads = (table: XmlElement): boolean => nextHeadList(table) !== undefined;

export function renewHeadList(table: XmlElement, isBack = false): void {
  const heads = nextHeadList(table, isBack);
  if (heads) writeHeadList(table, heads);
}
