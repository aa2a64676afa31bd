import type { CSSProperties, ReactNode } from 'react';
import { isTablet } from '../../gallery/deviceKind';
import cards from '../cards/cards.module.css';
import { classNames } from '../controls/classNames';
import classes from './loading.module.css';

/**
 * Calls `make` with 0 up to count - 1, so `times(3, …)` passes 0, 1 and 2. These lists never
 * reorder, so the index will do as a React key.
 */
const times = (count: number, make: (key: number) => ReactNode) =>
  Array.from({ length: count }, (_, key) => make(key));

/** A block with a moving highlight. */
const Shimmer = (size: CSSProperties) => <span className={classes.shimmer} style={size} />;

/**
 * React reads the plain numbers handed to `Shimmer` as pixels, here 96px by 18px, but leaves
 * `flex` without a unit.
 */
const Heading = () => (
  <div className={cards.sectionHeader}>
    <Shimmer width={96} height={18} />
  </div>
);

/**
 * It renders an `li`, so the caller must supply the list around it.
 */
export const CardPlaceholder = ({ type }: { type?: 'large' }) => (
  <li className={classNames(cards.card, type && cards.large, classes.card)}>
    <Shimmer aspectRatio="4 / 5" />
    <Shimmer width="80%" height={14} />
    <Shimmer width="50%" height={12} />
  </li>
);

export const RecommendRowPlaceholder = () => (
  <section className={cards.section} aria-busy>
    <Heading />
    <div className={cards.tiles}>
      {times(3, key => (
        <Shimmer key={key} aspectRatio="4 / 5" borderRadius="0.04rem" />
      ))}
    </div>
  </section>
);

export const SectionPlaceholder = ({ className }: { className?: string }) => (
  <section className={classNames(cards.section, className)} aria-busy>
    <Heading />
    <ul className={cards.row}>
      {times(5, key => (
        <CardPlaceholder key={key} />
      ))}
    </ul>
  </section>
);

export const ListPlaceholder = () => (
  <div className={classNames(classes.list, isTablet && classes.tablet)} aria-busy>
    {times(10, key => (
      <div key={key} className={classes.listRow}>
        <Shimmer width={18} height={18} />
        <Shimmer flex={1} height={14} />
      </div>
    ))}
  </div>
);

/**
 * A tablet gets two blocks and other devices one, with equal `flex` so that neither outgrows the
 * other.
 */
export const BlockPlaceholder = () => (
  <div className={classes.blocks} aria-busy>
    {times(isTablet ? 2 : 1, key => (
      <Shimmer key={key} flex={1} height={126} borderRadius="var(--radius-large)" />
    ))}
  </div>
);
