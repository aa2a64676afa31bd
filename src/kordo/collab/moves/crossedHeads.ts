import { XmlElement } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { headsByColumn, writeHeadList } from '../binding/columnHeads';
import { knownWith } from './crossedFields';
import type { Merge } from './crossedRows';
import { isGone, type LetterId, letterId, parentOf, type SharedType } from './letters';

/**
 * The list of a table's heads lacks what another has changed at the same time. Who wrote it writes it anew, and so does
 * whose own list has gone unread. Answers what is to be written.
 */
export function crossedHeads({ changed, isNew }: Merge, isOwn: (id: LetterId) => boolean): (() => void)[] {
  const touched = [...changed.keys()].flatMap(type => [type, parentOf(type as SharedType)]);
  return [...new Set(touched)].flatMap(table => {
    if (!(table instanceof XmlElement) || isGone(table)) return [];
    const winner = table._map.get('headInfos');
    let mine = winner;
    while (mine?.left && isNew(mine)) mine = mine.left;
    if (!winner || !mine || !isOwn(letterId(mine.lastId))) return [];
    // Who knew this user's list, and wrote another, may know more than this page does.
    if (mine !== winner && knownWith(winner).has(letterId(mine.lastId))) return [];
    const write = () => {
      const heads = headsByColumn(table);
      if (heads && !deepEqual(heads, table.getAttribute('headInfos'))) writeHeadList(table, heads);
    };
    const heads = headsByColumn(table);
    return heads && !deepEqual(heads, table.getAttribute('headInfos')) ? [write] : [];
  });
}
