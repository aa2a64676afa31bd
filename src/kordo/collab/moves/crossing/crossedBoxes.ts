import { type Item, type Transaction, XmlElement } from 'yjs';
import { areAtOnePlace } from '../../../../common/collab/areAtOnePlace';
import { indexOf, isLive, itemsOf, type Lines, typeIn } from '../letters';

const isBox = (item: Item) => (typeIn(item) as XmlElement | undefined)?.nodeName === 'todo';

/** Two people who make a task of one line at once have put a box each before it. Answers what takes the others away. */
export const crossedBoxes = ({ changed }: Transaction, lines: Lines): (() => void)[] =>
  [...changed].flatMap(([line, names]) => {
    if (!(line instanceof XmlElement) || !names.has(null) || !lines.holdsText(line)) return [];
    const children = [...itemsOf(line)].filter(isLive);
    const isSecond = (item: Item, i: number) =>
      i > 0 && [item, children[i - 1]].every(isBox) && areAtOnePlace(item, children[i - 1]);
    return children.filter(isSecond).map(item => () => line.delete(indexOf(item), 1));
  });
