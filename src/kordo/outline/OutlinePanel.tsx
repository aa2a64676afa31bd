/*
 * Draws a heading tree as nested lists whose groups can be folded, with one button that folds or
 * unfolds them all. The outer component owns the set of folded headings and hands it down with a
 * toggle callback; rows draw their own children and hold no fold state. A press on a heading leads
 * to the editor through `goToHeading`, while the current heading comes in as a position and makes
 * its row scroll into the list.
 */
import type { Node } from 'prosemirror-model';
import { useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../common/ui/icons/commonIcons';
import { Icon } from '../../common/ui/icons/Icon';
import { defineIcon } from '../../common/ui/icons/iconSprite';
import type { HeadingTree, HeadingTreeNode } from '../base/document/HeadingTree';
import { kordoL10n } from '../base/l10n/localizer';
import { preventFlings } from '../base/page/preventFlings';
import { goToHeading } from './goToHeading';

const foldAllIcon = defineIcon('outline-fold-all', '<path d="M8 5.5l4 4 4-4M8 18.5l4-4 4 4"/>');
const unfoldAllIcon = defineIcon('outline-unfold-all', '<path d="M8 9.5l4-4 4 4M8 14.5l4 4 4-4"/>');

/** The headings directly below an entry: a level that was skipped has no row. */
const below = (entry: HeadingTreeNode | undefined): HeadingTreeNode[] =>
  entry?.children.flatMap(child => (child.node ? [child] : below(child))) ?? [];

/**
 * Collects the entries that have something below them, at each depth, with a parent before its
 * children. For one heading with a subheading that has a third heading below it, the result is the
 * first two.
 */
const groupsIn = (entries: readonly HeadingTreeNode[]): HeadingTreeNode[] =>
  entries.flatMap(entry => (entry.children.length ? [entry, ...groupsIn(below(entry))] : []));

/** By their headings, which stay the same while others write above them. */
type Folded = ReadonlySet<Node | null>;

interface ItemProps {
  entry: HeadingTreeNode;
  /**
   * Starts at 1 for the outermost rows. Each further level indents the fold button by 12 pixels,
   * so depth 3 gives 24.
   */
  depth: number;
  currentPosAt: number | null;
  /**
   * Handed on to `goToHeading` as the height below which the chosen heading is to come to rest.
   */
  drawerTop: number;
  folded: Folded;
  onFold: (heading: Node | null) => void;
}

/**
 * What is in `shared` goes down unchanged through all levels, and only `entry` and `depth` differ.
 * The keys can be plain order numbers because a row keeps no state that could end up at another
 * heading.
 */
function OutlineItem({ entry, depth, ...shared }: ItemProps) {
  const pos = Number(entry.pos);
  const children = below(entry);
  // The set compares node objects, not texts: when a tree brings a new node for a heading, that
  // group shows open again.
  const isFolded = shared.folded.has(entry.node);
  const isCurrent = pos === shared.currentPosAt;
  const row = useRef<HTMLDivElement>(null);
  // Runs when this row becomes the current one, not at each render, so a list that the reader has
  // scrolled by hand stays where it is.
  useEffect(() => {
    const list = row.current?.closest('.drawer-list');
    if (!isCurrent || !row.current || !list) return;
    // `scrollIntoView` would move the page, too, while the drawer is on its way up.
    const { offsetTop, offsetHeight } = row.current;
    // Moves the list just as far as needed. With a list 300 high and a row of 30 at 400, a scroll
    // position of 0 becomes 130; a row at 50 brings 200 back to 50; a row already in view changes
    // nothing. The sums need `offsetTop` to count from the list, so the list has to stay the row's
    // offset parent.
    list.scrollTop = Math.min(
      Math.max(list.scrollTop, offsetTop + offsetHeight - list.clientHeight),
      offsetTop,
    );
  }, [isCurrent]);
  return (
    <li className={`item-pos-${pos}`}>
      <div ref={row} className="outline-row" aria-current={isCurrent ? 'location' : undefined}>
        <span className="outline-dot" />
        <span className="outline-fold" style={{ marginInlineStart: 12 * (depth - 1) }}>
          {children.length > 0 && (
            <button
              type="button"
              aria-expanded={!isFolded}
              aria-label={kordoL10n.t(isFolded ? 'Unfold' : 'Collapse')}
              onClick={() => shared.onFold(entry.node)}
            >
              <Icon icon={isFolded ? commonIcons.chevronRight : commonIcons.chevronDown} size={18} />
            </button>
          )}
        </span>
        <button type="button" className="outline-heading" onClick={() => goToHeading(pos, shared.drawerTop)}>
          {entry.node?.textContent.trim() || '…'}
        </button>
      </div>
      {!isFolded && children.length > 0 && (
        <ul>
          {children.map((child, order) => (
            <OutlineItem key={`${depth}-${String(order)}`} entry={child} depth={depth + 1} {...shared} />
          ))}
        </ul>
      )}
    </li>
  );
}

/** The note's headings, in groups that fold. */
export function OutlinePanel({
  tree,
  ...shared
}: {
  tree: HeadingTree | null;
  currentPosAt: number | null;
  drawerTop: number;
}) {
  const [folded, setFolded] = useState<Folded>(new Set());
  const entries = below(tree?.root);
  const groups = groupsIn(entries).map(({ node }) => node);
  // Looks at the outermost entries only, since a folded one hides whatever is below it. The check
  // of `groups` is needed because `every` is true for an empty list.
  const allFolded =
    groups.length > 0 && entries.every(({ node, children }) => !children.length || folded.has(node));
  // `delete` tells whether the heading was in the set, which makes this a toggle. It works on a
  // copy because React skips an update that hands it the same object.
  const fold = (heading: Node | null) => {
    const next = new Set(folded);
    if (!next.delete(heading)) next.add(heading);
    setFolded(next);
  };
  return (
    <>
      <header ref={preventFlings}>
        <h2>{kordoL10n.t('Note Outline')}</h2>
        <button
          type="button"
          aria-label={kordoL10n.t(allFolded ? 'outline unfold all' : 'outline fold all')}
          disabled={!groups.length}
          onClick={() => setFolded(new Set(allFolded ? [] : groups))}
        >
          <Icon icon={allFolded ? unfoldAllIcon : foldAllIcon} size={28} />
        </button>
      </header>
      {entries.length ? (
        <ul className="drawer-list">
          {entries.map((entry, order) => (
            <OutlineItem
              key={`0-${String(order)}`}
              entry={entry}
              depth={1}
              folded={folded}
              onFold={fold}
              {...shared}
            />
          ))}
        </ul>
      ) : (
        <p>{kordoL10n.t('Empty Tip')}</p>
      )}
    </>
  );
}
